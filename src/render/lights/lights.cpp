#include "render/lights/lights.h"
#include "gfx/ghw/machine/caps.h"
#include "missions/events.h"
#include "render/lights/looks.h"
#include "render/lights/projectors.h"
#include "render/lights/table.h"
#include "world/env/environment.h"
#include "world/models/values.h"
#include "world/objects/classes/ctrlreg.h"
#include <algorithm>
#include <utility>

LightTable lightTable;

static Vec3 Channels(uint32_t color, float unit) {
    auto channel = [=](int shift) { return static_cast<float>(color >> shift & 255) * unit; };
    return {channel(16), channel(8), channel(0)};
}

DynLight* light_Slot(LightHandle light) {
    int slot = light & 0x7fff;
    return light & 0x8000 && slot < MAX_LIGHTS ? &lightTable.slots[static_cast<size_t>(slot)] : nullptr;
}
const DynLight* light_Get(LightHandle light) {
    DynLight* l = light_Slot(light);
    return l && l->flags & 0xffff ? l : nullptr;
}
int light_UsedCount() { return lightTable.used; }

// ---- Making and freeing ----

static void Place(DynLight* l, FixedVec position) {
    FixedVec reach{l->radius, l->radius, l->radius};
    l->position = position;
    l->low = position - reach;
    l->high = position + reach;
}

LightHandle light_Create(FixedVec position, Fixed radius, uint32_t color, int mode, int ticks) {
    constexpr int32_t NEEDED = CAPS_TRANSFORMED | CAPS_DX6 | CAPS_DX7;
    GhwCaps caps{};
    Ghw::GetCaps(&caps);
    if ((caps.flags & NEEDED) != NEEDED || caps.multilight) return 0;
    int slot = 0;
    while (slot < lightTable.used && lightTable.slots[static_cast<size_t>(slot)].flags & 0xffff) ++slot;
    if (slot >= MAX_LIGHTS) return 0;
    lightTable.used = std::max(lightTable.used, slot + 1);
    DynLight& l = lightTable.slots[static_cast<size_t>(slot)];
    l = {};
    l.flags = LIGHT_IN_USE;
    l.radius = radius;
    Place(&l, position);
    l.color = Channels(color, 1.0f / 256);
    l.mode = mode;
    l.ticksLeft = l.duration = ticks;
    return static_cast<LightHandle>(slot | 0x8000);
}

LightHandle light_CreateProjected(FixedVec position, Fixed near, Fixed radius, const Mat4& projection, Vec3 direction,
                                  uint32_t color, int mode, int ticks) {
    LightHandle light = light_Create(position, radius, color, mode, ticks);
    if (DynLight* l = light_Slot(light)) {
        l->flags |= LIGHT_PROJECTED;
        l->projection = projection;
        l->direction = math_Normalize(direction);
        l->near = math_ToFloat(near);
        l->far = math_ToFloat(radius);
    }
    return light;
}

void light_Free(LightHandle light) {
    if (DynLight* l = light_Slot(light)) *l = {};
}

void light_Reset() {
    light_DisableAllHardwareLights();
    LightTable fresh;
    fresh.environment = lightTable.environment, fresh.colorScale = lightTable.colorScale;   // the environment's
    lightTable = std::move(fresh);
}
void light_ClearAll() {
    light_Reset();
    light_CreateDeviceObjects();
}
void light_Release() {
    light_DisableAllHardwareLights();
    lightTable.used = 0;
    lightTable.enabled = {};
    light_FreeProjectorTargets();
    light_FreeDeviceObjects();
}

// ---- Settings of one light ----

void light_SetPosition(LightHandle light, FixedVec position) {
    if (DynLight* l = light_Slot(light)) Place(l, position);
}
void light_SetFlags(LightHandle light, uint32_t value, uint32_t mask) {
    if (DynLight* l = light_Slot(light)) l->flags = (l->flags & ~(mask & 0xffff)) | (value & 0xffff);
}
void light_SetIntensity(LightHandle light, float intensity) {
    DynLight* l = light_Slot(light);
    if (!l) return;
    l->intensity = intensity;
    l->flags = (l->flags & ~LIGHT_DARK) | (intensity < 0.001f ? uint32_t{LIGHT_DARK} : 0);
}
void light_SetLifetime(LightHandle light, int mode, int ticks) {
    if (DynLight* l = light_Slot(light)) l->mode = mode, l->ticksLeft = l->duration = ticks;
}
void light_SetOwner(LightHandle light, DCB* owner, int part) {
    if (DynLight* l = light_Slot(light)) l->owner = owner, l->ownerPart = part;
}
void light_SetColorSource(LightHandle light, const ColorSource* source) {
    if (DynLight* l = light_Slot(light)) l->source = source;
}

static bool Allows(LightHandle light, uint32_t flag) {
    DynLight* l = light_Slot(light);
    return l && !(l->flags & flag);
}
bool light_LightsTerrain(LightHandle light) { return Allows(light, LIGHT_NOT_ON_TERRAIN); }
bool light_LightsShaderObjects(LightHandle light) { return Allows(light, LIGHT_NOT_ON_MODELS); }
bool light_IsProjected(LightHandle light) {
    DynLight* l = light_Slot(light);
    return l && l->flags & LIGHT_PROJECTED;
}

// ---- Time ----

// True when the slot is free afterwards. Flashes and lights that fade keep theirs: their owners relight them.
static void TickLight(DynLight* l) {
    if (l->ticksLeft > 0 && --l->ticksLeft == 0) {
        if (l->mode != LIGHT_FADE_AND_KEEP && l->mode != LIGHT_FLASH) {
            *l = {};
            return;
        }
        l->flags |= LIGHT_DARK;
    }
    if ((l->mode == LIGHT_FADING || l->mode == LIGHT_FADE_AND_KEEP) && l->duration > 0)
        l->intensity = static_cast<float>(l->ticksLeft) / static_cast<float>(l->duration);
}

void light_Tick() {
    int used = 0;
    for (int i = 0; i < lightTable.used; ++i) {
        DynLight& l = lightTable.slots[static_cast<size_t>(i)];
        if (!(l.flags & 0xffff)) continue;
        used = i + 1;
        TickLight(&l);
    }
    lightTable.used = used;
    lightTable.environment = Channels(envState.terrainInverse, 1.0f / 128);
}

void light_BeginFrame() {
    ++lightTable.frame;
    int target = 0;
    for (int i = 0; i < lightTable.used; ++i) {
        DynLight& l = lightTable.slots[static_cast<size_t>(i)];
        if (l.flags & 0xffff && l.flags & LIGHT_PROJECTED) l.target = target < 4 ? target++ : -1;
    }
    // The first switch is the lanterns'. It follows the night, unless the mission's events have it in hand.
    bool turns = std::exchange(lightTable.night, envState.night) != envState.night;
    if (turns && !evt_SwitchesLamps(0)) light_SetSwitch(0, envState.night);
    for (int i = 0; i < 4; ++i) ctrlreg_Set(REG_LIGHTSWITCH0 + i, lightTable.switches[i]);
}

void light_EndFrame() {
    for (int i = 0; i < lightTable.used; ++i) {
        DynLight& l = lightTable.slots[static_cast<size_t>(i)];
        if (!(l.flags & 0xffff)) continue;
        if (l.mode == LIGHT_EACH_FRAME) l.flags |= LIGHT_DARK, l.intensity = 0;
        if (l.mode == LIGHT_FLASH) l.mode = LIGHT_FADE_AND_KEEP, l.duration = l.ticksLeft;
    }
}

// ---- Which lights ----

void light_SetOwnerFilter(const DCB* object, int part) { lightTable.primary = {object, part}; }
void light_SetOwnerPart(int part) { lightTable.primary.part = part; }
void light_SetSecondaryOwnerFilter(const DCB* object, int part) { lightTable.secondary = {object, part}; }

bool light_PassesOwnerFilter(LightHandle light) {
    const DynLight* l = light_Slot(light);
    const LightTable::Filter &first = lightTable.primary, &second = lightTable.secondary;
    if (!l) return false;
    if (!l->owner) return true;
    if (l->owner == first.object) return l->ownerPart == first.part || (first.part == 0 && l->ownerPart == second.part);
    return l->owner == second.object;
}

// In the order of slots, then by their distance from the middle; of equal ones the first slot's stays first.
void light_Gather(FixedVec low, FixedVec high, size_t most) {
    struct Near {
        int32_t distance;
        LightHandle light;
    };
    std::vector<Near> found;
    FixedVec middle{(low.x + high.x) >> 1, (low.y + high.y) >> 1, (low.z + high.z) >> 1};
    for (int i = 0; i < lightTable.used && found.size() < most; ++i) {
        const DynLight& l = lightTable.slots[static_cast<size_t>(i)];
        if (!l.Lit() || l.low.x > high.x || l.low.y > high.y || l.low.z > high.z || l.high.x < low.x ||
            l.high.y < low.y || l.high.z < low.z)
            continue;
        FixedVec d = l.position - middle;
        found.push_back(
            {math_Mul(d.x, d.x) + math_Mul(d.y, d.y) + math_Mul(d.z, d.z), static_cast<LightHandle>(i | 0x8000)});
    }
    std::stable_sort(found.begin(), found.end(), [](const Near& a, const Near& b) { return a.distance < b.distance; });
    lightTable.candidates.clear();
    for (const Near& n : found) lightTable.candidates.push_back(n.light);
}

std::span<const LightHandle> light_FindInBox(FixedVec low, FixedVec high, int most) {
    lightTable.candidates.clear();
    if (!lightTable.off) light_Gather(low, high, 64);
    return std::span(lightTable.candidates)
        .first(std::min(lightTable.candidates.size(), static_cast<size_t>(std::max(most, 0))));
}
std::span<const LightHandle> light_GetCandidates() { return lightTable.candidates; }

// ---- What others read and set ----

void light_SetFlickerRegister(FixedVec p) {
    int at = (p.x >> 14) + (p.y >> 14) + (p.z >> 15) + envState.ringIndex;
    ctrlreg_Set(REG_FLICKER, envState.flickerRing[at & (ENV_RING - 1)]);
}

// The colour now, with everything that changes it.
Vec3 light_ColorNow(const DynLight& l) {
    Vec3 c = l.color * l.intensity, scale = lightTable.colorScale;
    c = {c.x * scale.x, c.y * scale.y, c.z * scale.z};
    if (!l.source) return c;
    light_SetFlickerRegister(l.position);
    Vec3 s = modelgpm_EvalColor(*l.source);
    return {c.x * s.x, c.y * s.y, c.z * s.z};
}

// How the light falls off: at 1.25 radii only a sixteenth is left.
float light_Falloff(const DynLight& l, float* range) {
    *range = std::max(math_ToFloat(l.radius), 0.001f) * 1.25f;
    return 15 / (*range * *range);
}

bool light_GetShaderParams(LightHandle light, LightShaderParams* out) {
    const DynLight* l = light_Slot(light);
    if (!l || !l->Lit()) return false;
    Vec3 p = math_FixedToFloatVec(l->position), c = light_ColorNow(*l);
    if (c == Vec3{}) return false;
    float range, falloff = light_Falloff(*l, &range);
    *out = {{p.x, p.y, p.z, 1.25f / range}, {c.x, c.y, c.z, 1}, {1, 0, falloff, 1}};
    return true;
}

bool light_GetProjectedParams(LightHandle light, LightShaderParams* out, Mat4* texture, float plane[4], int* target) {
    constexpr float HALF = 0.5009765625f;   // with half a texel of a 512 target
    if (!light_GetShaderParams(light, out)) return false;
    const DynLight& l = *light_Slot(light);
    *texture = l.projection;
    for (auto& row : texture->m) row[0] = HALF * row[3] + 0.5f * row[0], row[1] = HALF * row[3] - 0.5f * row[1];
    float depth = std::max(l.far - l.near, 0.001f);
    Vec3 d = l.direction, p = math_FixedToFloatVec(l.position);
    plane[0] = d.x / depth, plane[1] = d.y / depth, plane[2] = d.z / depth;
    plane[3] = (-l.near - math_Dot(d, p)) / depth;
    *target = l.target;
    return true;
}

Vec3 light_GetEnvironmentColor() { return lightTable.environment; }
void light_SetColorScale(uint32_t color) { lightTable.colorScale = Channels(color, 1.0f / 64); }
void light_SetDisabled(bool off) { lightTable.off = off; }
bool light_IsDisabled() { return lightTable.off; }
int light_GetFrame() { return lightTable.frame; }

void light_SetSwitch(int index, bool on) {
    if (index >= 0 && index < 4) lightTable.switches[index] = on ? FIXED_ONE : 0;
}
void light_GetSwitches(int32_t out[4]) {
    if (out) std::copy_n(lightTable.switches, 4, out);
}
void light_SetSwitches(const int32_t values[4]) {
    if (values) std::copy_n(values, 4, lightTable.switches);
}
