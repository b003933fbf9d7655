#include "worldrender/effects/shadows/casters.h"
#include "game/role.h"
#include "world/env/daytime.h"
#include "world/env/environment.h"
#include "world/models/pose/person.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>

ShadowTable shadowTable;

static constexpr uint16_t HANDLE = 0x8000;

// --- Who throws one

void shadow_UpdateLight() {
    Vec3 d = env_GetLightDirection();
    shadowTable.light = {-d.x, -std::max(d.y, 0.25f), -d.z};   // low light would throw endless shadows
}

void shadow_StartMission(int level, ShadowKind kind) {
    shadowTable = {};
    shadowTable.level = level;
    shadowTable.kind = kind;
    if (level > 0) shadow_UpdateLight();
}

uint16_t shadow_AddCaster(DCB* object) {
    auto& casters = shadowTable.casters;
    if (shadowTable.level < 1 || !object) return 0;
    auto find = [&casters](const DCB* owner) {
        return std::find_if(casters.begin(), casters.end(),
                            [owner](const ShadowCaster& c) { return c.object == owner; });
    };
    auto slot = find(object);
    if (slot == casters.end())
        slot = casters.size() < SHADOW_CASTERS ? casters.emplace(casters.end()) : find(/*owner=*/nullptr);
    if (slot == casters.end()) return 0;
    if (slot->grid >= 0) shadowTable.gridTaken[slot->grid] = false;
    *slot = {};
    slot->object = object;
    slot->light = shadowTable.light;
    slot->baseSize = slot->size = std::clamp((object->size >> 15) + 1, GRID_LEAST, GRID_MOST);
    return static_cast<uint16_t>(HANDLE | (slot - casters.begin()));
}

static void GiveUpGrid(ShadowCaster* caster) {
    if (caster->grid >= 0) shadowTable.gridTaken[caster->grid] = false;
    caster->grid = caster->target = -1;
}

void shadow_ForgetCaster(const DCB* object) {
    for (ShadowCaster& caster : shadowTable.casters)
        if (object && caster.object == object) {
            GiveUpGrid(&caster);
            caster = {};
        }
}

// --- Where it falls

FixedVec shadow_FindGround(FixedVec from, Vec3 light) {
    constexpr int STEPS = GRID_MOST;
    constexpr Fixed LEAST_FALL = FIXED_ONE / 2;
    float across = std::hypot(light.x, light.z);
    Fixed below = polytrn_GetSampleHeight(from.x, from.y);
    if (across < 0.001f || from.z <= below) return {from.x, from.y, below};
    // One metre across at each step.
    FixedVec step{math_ToFixed(light.z / across), math_ToFixed(-light.x / across), -LEAST_FALL};
    if (light.y < 0) step.z = math_ToFixed(std::max(light.y / across, -1000.0f));
    FixedVec at = from;
    for (int i = 0; i < STEPS && at.z > below; ++i) {
        at = at + step;
        below = polytrn_GetSampleHeight(at.x, at.y);
    }
    return {at.x, at.y, below};
}

int shadow_GridSize(int baseSize, Vec3 light) {
    float steep = std::max(std::abs(light.y), 0.01f);
    return std::clamp(static_cast<int>((0.5f / steep + 0.5f) * static_cast<float>(baseSize)), GRID_LEAST, GRID_MOST);
}

// Holds an item's blob however it is turned. Grids move in steps, so the blob may lie off the middle by half of one.
static int BlobGridSize(const ItemDef& item) {
    constexpr float ASKEW = 0.7071f;   // its sides add up to so much when it is turned by 45 degrees
    auto across = static_cast<int>(std::ceil((item.shadow_extent[0] + item.shadow_extent[1]) * ASKEW));
    return std::min(across + (across < 9 ? 1 : 2), GRID_MOST);
}

// Larger grids move in larger steps, so that they are made anew less often.
FixedVec shadow_GridCorner(FixedVec ground, int size) {
    Fixed step = size < 10 ? FIXED_ONE : size < 16 ? 2 * FIXED_ONE : 4 * FIXED_ONE, half = size * FIXED_ONE / 2;
    auto snap = [step](Fixed v) { return (v + step / 2) & -step; };
    return {snap(ground.x - half), snap(ground.y + half), 0};
}

// How bright the sun, or the moon, makes level ground: 0 to 1, as lamps are measured.
static float SunStrength() {
    uint32_t sun = envState.Sun.current;
    auto part = [sun](int shift) { return static_cast<float>(sun >> shift & 255) / 255; };
    return (0.3f * part(16) + 0.6f * part(8) + 0.1f * part(0)) * std::abs(shadowTable.light.y);
}

// A lamp near by that outshines the sun there: an explosion by day does not. What an object carries itself throws no
// shadow of it.
static void ChooseLight(ShadowCaster* c) {
    constexpr int MOST_LAMPS = 4;
    c->light = shadowTable.light;
    c->lamp = 0;
    if (shadowTable.kind == SHADOW_BLOBS) {
        c->light = {0, -1, 0};
        return;
    }
    float best = std::max(c->object->light ? 0 : 0.1f, SunStrength());
    Fixed r = c->object->size;
    FixedVec reach{r, r, r};
    for (LightHandle lamp : light_FindInBox(c->centre - reach, c->centre + reach, MOST_LAMPS)) {
        LightShaderParams p;
        const DynLight* light = light_Get(lamp);
        if (lamp == c->object->light || !light || !light_GetShaderParams(lamp, &p)) continue;
        Vec3 way = math_FixedToFloatVec(c->centre) - math_FixedToFloatVec(light->position);
        float bright = 0.3f * p.color[0] + 0.6f * p.color[1] + 0.1f * p.color[2];
        float strength = bright / std::max(p.attenuation[0] + p.attenuation[2] * math_Dot(way, way), 0.001f);
        if (strength <= best || way == Vec3{}) continue;
        best = strength;
        c->light = math_Normalize(way);
        c->lamp = lamp;
    }
}

// The dead lie beside the place where they stood.
static bool FindBody(const PersonDcb* person, FixedVec* centre) {
    if (!person || !(person->flags & DCB_DEAD) || !person->model || !person->body_channel) return false;
    constexpr int HIPS = 0;
    Mat4 posed[MODEL_SUB_OBJECTS];
    person_PoseCollision(*person, person->model->collision, posed);
    *centre = person_GetPartCentre(*person, posed, HIPS);
    return true;
}

void shadow_UpdateCaster(ShadowCaster* c) {
    DCB* object = c->object;
    if (!object) return;
    c->vehicle = object->item && object->item->kind == KIND_VEHICLE;
    c->person = dcb_AsPerson(object) || object->flags & DCB_PLAYER;
    FixedPose pose = sim_GetDrawPose(object);
    if (c->person) pose.pitch = pose.roll = 0;   // only the eyes look up and down
    FixedMatrix turned;
    math_AnglesToMatrix(&turned, pose);
    if (!FindBody(dcb_AsPerson(object), &c->centre)) math_TransformFixed(turned, object->center_offset, &c->centre);
    c->player = object == player_Local;
    c->radius = std::max(math_ToFloat(object->bounds_radius), 0.1f);
    if (c->grid < 0) return;
    ChooseLight(c);
    c->ground = shadow_FindGround(c->centre, c->light);
    c->size = shadow_GridSize(c->baseSize, c->light);
    if (c->target < 0 && object->item) c->size = std::max(c->size, BlobGridSize(*object->item));
}

// --- Who comes first

bool shadow_IsSeated(const DCB* person) {
    if (!person->mounted_on) return false;
    switch (person->mount_kind) {
    case MOUNT_PASSENGER:
    case MOUNT_DRIVER:
    case MOUNT_DRIVER_ONLY:
        return true;
    case MOUNT_GUNNER:
        return person->mounted_on->group != 0;
    default:
        return false;
    }
}

static int PriorityOf(const ShadowCaster& c, const FixedPose& camera) {
    constexpr int64_t TOO_FAR = 0x500001;   // in quarter metres: 320 m
    const DCB* object = c.object;
    if (!object || !object->item || object->flags & DCB_HIDDEN || (c.person && shadow_IsSeated(object)))
        return SHADOW_EXCLUDED;
    const DCB* parent = object->parent;
    if (c.vehicle && parent && parent->item && parent->item->kind == KIND_VEHICLE) return SHADOW_EXCLUDED;

    double dx = double(c.centre.x) - camera.position.x, dy = double(c.centre.y) - camera.position.y;
    double distance = std::hypot(dx, dy);
    auto d = static_cast<int64_t>(distance / 4);
    if (d >= TOO_FAR) return SHADOW_EXCLUDED;
    double ahead = distance > 0 ? (dx * math_Cos(camera.yaw) + dy * math_Sin(camera.yaw)) / distance / MATRIX_ONE : 0;
    auto priority = static_cast<int>(static_cast<double>(d) * (1.5 - ahead));
    bool own = player_Local && (object == player_Local || object == player_Local->mounted_on);
    return own ? priority / 2 : priority;
}

std::span<ShadowCaster* const> shadow_RankCasters(const FixedPose& camera) {
    static std::vector<ShadowCaster*> ranked;
    ranked.clear();
    for (ShadowCaster& c : shadowTable.casters) {
        c.priority = PriorityOf(c, camera);
        if (c.priority != SHADOW_EXCLUDED)
            ranked.push_back(&c);
        else
            GiveUpGrid(&c);
    }
    std::stable_sort(ranked.begin(), ranked.end(),
                     [](const ShadowCaster* a, const ShadowCaster* b) { return a->priority < b->priority; });
    for (size_t i = SHADOW_GRIDS; i < ranked.size(); ++i) GiveUpGrid(ranked[i]);
    ranked.resize(std::min<size_t>(ranked.size(), SHADOW_GRIDS));

    size_t pictures = shadowTable.kind == SHADOW_BLOBS ? 0 : SHADOW_TARGETS;
    for (size_t i = 0; i < ranked.size(); ++i) {
        ShadowCaster& c = *ranked[i];
        if (c.grid < 0) {
            c.grid =
                static_cast<int>(std::find(std::begin(shadowTable.gridTaken), std::end(shadowTable.gridTaken), false) -
                                 std::begin(shadowTable.gridTaken));
            shadowTable.gridTaken[c.grid] = true;
            c.builtSize = 0;
            shadow_UpdateCaster(&c);
        }
        int target = i < pictures ? static_cast<int>(i) : -1;
        c.newTarget = target != c.target && target >= 0;
        c.target = target;
    }
    return ranked;
}
