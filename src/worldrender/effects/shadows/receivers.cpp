// Grids on the ground that are darkened where a caster's picture is dark, and the blobs of those that have none.
#include "combat/player/player.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "gfx/variants/variants.h"
#include "render/optics/optics.h"
#include "world/env/environment.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/nearer.h"
#include "worldrender/effects/shadows/parts.h"
#include "worldrender/effects/stages.h"
#include <algorithm>
#include <cmath>

static constexpr int GRID_VERTICES = (GRID_MOST + 1) * (GRID_MOST + 1);
static constexpr int GRID_LIGHT = 4;               // the device's light that takes a lamp's light away
enum { SLOT_SHADOW = 28, SLOT_BEHIND = 29 };       // of Ghw::textureSlots
enum { MATRIX_SHADOW = 12, MATRIX_BEHIND = 13 };   // of Ghw::textureMatrices

struct GridVertex {
    Vec3 position, normal;
    float unused[4];
};
static constexpr uint32_t GRID_FORMAT = FVF_XYZ | FVF_NORMAL | FVF_TEX2;
static_assert(sizeof(GridVertex) == 40);

static struct {
    GStaticVB vertices;
    GStaticIB indices;            // of a grid of each size, the smallest first
    GTexture* behind = nullptr;   // what lies before the caster stays light
    GMaterial* material = nullptr;
} receivers;

// --- Buffers

// After those of all smaller grids, 6 a cell.
static int FirstIndex(int size) { return (size - 1) * size * (2 * size - 1); }

static void FillIndices() {
    void* data = nullptr;
    if (receivers.indices.Lock(0, receivers.indices.size, &data) != 0) return;
    auto* out = static_cast<uint16_t*>(data);
    for (int size = 1; size <= GRID_MOST; ++size)
        for (int row = 0; row < size; ++row)
            for (int column = 0; column < size; ++column) {
                int s = size + 1, at = row * s + column;
                for (int index : {at, at + s + 1, at + s, at, at + 1, at + s + 1})
                    *out++ = static_cast<uint16_t>(index);
            }
    receivers.indices.Unlock();
}

void shadow_CreateBuffers() {
    shadow_ReleaseBuffers();
    if (shadowTable.level < 1 || !Ghw::GetDevice()) return;
    if (receivers.vertices.Init(SHADOW_GRIDS * GRID_VERTICES * sizeof(GridVertex), /*inSystemMemory=*/false) != 0 ||
        receivers.indices.Init(static_cast<uint32_t>(FirstIndex(GRID_MOST + 1)) * 2, /*inSystemMemory=*/false) != 0)
        return;
    FillIndices();
}

void shadow_ReleaseBuffers() {
    receivers.vertices.Release();
    receivers.indices.Release();
}

void shadow_RefillIndices() {
    if (receivers.indices.created) FillIndices();
    for (ShadowCaster& c : shadowTable.casters) c.builtSize = 0, c.target = -1;
}

void shadow_LayGrid(ShadowCaster* c) {
    FixedVec corner = shadow_GridCorner(c->ground, c->size);
    if (!receivers.vertices.created || (c->builtSize == c->size && c->builtCorner == corner)) return;
    int side = c->size + 1;
    void* data = nullptr;
    if (receivers.vertices.Lock(static_cast<uint32_t>(c->grid * GRID_VERTICES * static_cast<int>(sizeof(GridVertex))),
                                static_cast<uint32_t>(side * side) * sizeof(GridVertex), &data) != 0)
        return;
    auto* out = static_cast<GridVertex*>(data);
    float lift = 0.004f * static_cast<float>(side);
    for (int row = 0; row < side; ++row)
        for (int column = 0; column < side; ++column) {
            Fixed x = corner.x + row * FIXED_ONE, y = corner.y - column * FIXED_ONE;
            *out++ = {
                {-math_ToFloat(y), math_ToFloat(polytrn_GetSampleHeight(x, y)) + lift, math_ToFloat(x)}, {0, 1, 0}, {}};
        }
    receivers.vertices.Unlock();
    c->builtSize = c->size;
    c->builtCorner = corner;
}

// --- Materials

// Each step lightens: the material's colour, then the picture, then what lies between the caster and its light.
static GMaterial* CreateReceiver() {
    GhwStageSetup setup{};
    setup.count = 2;
    setup.blend = {BLEND_DESTCOLOR, BLEND_ZERO, 1};
    setup.stage[0] = {TOP_SELECTARG1, 0, TA_DIFFUSE, TA_CURRENT, TOP_ADDSMOOTH, 0, TA_TEXTURE, TA_DIFFUSE, 0};
    setup.stage[1] = {TOP_SELECTARG1, 0, TA_CURRENT, TA_CURRENT, TOP_ADDSMOOTH, 0, TA_TEXTURE, TA_CURRENT, 0};
    GMaterial* material = Ghw::CreateCustomSlotMaterial(SLOT_SHADOW, SLOT_BEHIND, 0, 0, &setup,
                                                        MODE_FOG | MODE_NO_DEPTH_WRITE | MODE_NO_CULL);
    if (!material) return nullptr;
    material->SetLighting(1, MCS_MATERIAL, MCS_MATERIAL, MCS_MATERIAL);
    material->SetTexCoordGen(0, Ghw::COORDS_POSITION, MATRIX_SHADOW);
    material->SetTexCoordGen(1, Ghw::COORDS_POSITION, MATRIX_BEHIND);
    return material;
}

// Across: from before the caster to behind it. The last row is what lies too far behind.
static GTexture* CreateBehind() {
    constexpr int WIDTH = 32, HEIGHT = 4;
    uint32_t pixels[WIDTH * HEIGHT];
    for (int i = 0; i < WIDTH * HEIGHT; ++i) {
        int column = i % WIDTH;
        pixels[i] = column < 16 || i >= 3 * WIDTH ? 0xffffffff : column == 16 ? 0xff808080 : 0xff000000;
    }
    return Ghw::CreateTexture("shadowztex", pixels, PIXELS_A8R8G8B8, WIDTH, HEIGHT, TEX_CLAMP);
}

void shadow_LoadTextures() {
    shadow_UnloadTextures();
    if (shadowTable.level < 1 || !Ghw::GetDevice()) return;
    receivers.behind = CreateBehind();
    receivers.material = CreateReceiver();
    for (ItemDef& item : itm_Defs) {
        if (!item.enabled || !item.shadow_name[0]) continue;
        GTexture* blob = gsys_LoadTexture(item.shadow_name, 0, TEX_CLAMP);
        item.shadow_material = blob ? Ghw::CreateMaterial(blob, MODE_COLOR_TEXTURE | MODE_MULTIPLIED | MODE_FOG |
                                                                    MODE_NO_DEPTH_WRITE | MODE_NO_CULL)
                                    : nullptr;
        if (item.shadow_material) item.shadow_material->SetTexCoordGen(0, Ghw::COORDS_POSITION, MATRIX_SHADOW);
    }
}

void shadow_UnloadTextures() {
    for (ItemDef& item : itm_Defs) {
        Ghw::FreeMaterial(item.shadow_material);
        item.shadow_material = nullptr;
    }
    Ghw::FreeMaterial(receivers.material);
    Ghw::FreeTexture(receivers.behind);
    receivers.material = nullptr;
    receivers.behind = nullptr;
}

// --- Drawing

static void DrawGrid(const ShadowCaster& c) {
    GpuDevice& gpu = *Ghw::GetDevice();
    gpu.SetFVF(GRID_FORMAT);
    gpu.SetStreamSource(receivers.vertices.buffer, 0, sizeof(GridVertex));
    gpu.SetIndices(receivers.indices.buffer);
    gpu.DrawIndexedPrimitive(PT_TRIANGLELIST, c.grid * GRID_VERTICES, 0, (c.builtSize + 1) * (c.builtSize + 1),
                             FirstIndex(c.builtSize), 2 * c.builtSize * c.builtSize);
}

static void SetGrey(GpuColor ambient, GpuColor diffuse) {
    Ghw::GetDevice()->SetMaterial({.diffuse = diffuse, .ambient = ambient});
}

// What remains of the light where the sun does not reach the ground, but the sky does.
static GpuColor ShadeOfSun(float steep, float fade) {
    auto channel = [&](int shift) {
        auto byte = [shift](uint32_t c) { return static_cast<float>(c >> shift & 255); };
        float sun = byte(envState.Sun.current) * steep, sky = byte(envState.Sky.current);
        return sun + sky > 0 ? 1 - (1 - fade) * sun / (sun + sky) : 1;
    };
    return {channel(16), channel(8), channel(0), 1};
}

// A light that darkens: as much as the lamp lights the ground.
static bool TakeLampAway(const ShadowCaster& c, float fade) {
    GpuLight light;
    if (!light_FillHardwareLight(c.lamp & 0x7fff, &light)) return false;
    GpuColor& d = light.diffuse;
    float grey = 0.3f * d.r + 0.6f * d.g + 0.1f * d.b, part = fade - 1;
    d = {part * (d.r + grey), part * (d.g + grey), part * (d.b + grey), 0};
    Ghw::GetDevice()->SetLight(GRID_LIGHT, light);
    Ghw::GetDevice()->LightEnable(GRID_LIGHT, /*on=*/true);
    return true;
}

static void DrawProjected(const ShadowCaster& c, float distance) {
    constexpr float FADE_FROM = 40, FADE = 40;
    if (distance > FADE_FROM + FADE) return;
    float fade = std::max(distance - FADE_FROM, 0.0f) / FADE;
    // Under people the darkness begins almost level with the ground, so that it reaches their feet.
    Vec3 behind = c.light;
    if (c.person) behind.y *= 4;
    gsys_SetLightProjection(c.light, c.HalfSize(), math_FixedToFloatVec(c.centre), behind);
    Ghw::textureSlots[SLOT_SHADOW] = shadow_GetPicture(c);
    Ghw::textureSlots[SLOT_BEHIND] = receivers.behind;
    Ghw::SetFogMode(FOG_TO_WHITE);
    if (c.lamp && !TakeLampAway(c, fade)) return;
    Ghw::SelectMaterial(receivers.material, 0);
    GpuColor white{1, 1, 1, 1}, none{0, 0, 0, 1};
    if (c.lamp)
        SetGrey(white, white);
    else
        SetGrey(ShadeOfSun(std::abs(c.light.y), fade), none);
    DrawGrid(c);
    Ghw::GetDevice()->LightEnable(GRID_LIGHT, /*on=*/false);
}

static void DrawBlob(const ShadowCaster& c) {
    const ItemDef& item = *c.object->item;
    if (!item.shadow_material || item.shadow_extent[0] == 0 || item.shadow_extent[1] == 0) return;
    Vec3 at = math_FixedToFloatVec(c.centre);
    float heading = static_cast<float>(sim_GetDrawPose(c.object).yaw) * (3.14159265f / 2147483648.0f);
    float s = std::sin(heading), k = std::cos(heading), u = 1 / item.shadow_extent[0], v = 1 / item.shadow_extent[1];
    Mat4 place{};   // to the object's right and forward, as parts of its extents
    place.m[0][0] = k * u, place.m[2][0] = s * u;
    place.m[0][1] = -s * v, place.m[2][1] = k * v;
    place.m[3][0] = 0.5f + item.shadow_offset[0] - at.x * place.m[0][0] - at.z * place.m[2][0];
    place.m[3][1] = 0.5f + item.shadow_offset[1] - at.x * place.m[0][1] - at.z * place.m[2][1];
    place.m[3][3] = 1;
    Ghw::textureMatrices[MATRIX_SHADOW] = math_MulFloatMatrix(gsys_Camera.viewInverse, place);
    Ghw::SetFogMode(FOG_TO_WHITE);
    Ghw::SelectMaterial(item.shadow_material, 0);
    SetGrey({1, 1, 1, 1}, {0, 0, 0, 1});
    DrawGrid(c);
}

// The player's own shadow shows from outside; through their eyes only from level 2 on, and not in night vision.
static bool IsSeen(const ShadowCaster& c) {
    if (!c.object || c.grid < 0 || c.builtSize == 0 || c.object->flags & DCB_HIDDEN) return false;
    return !c.player || cam_View.mode != CAMERA_EYES || (shadowTable.level >= 2 && !player_State.night_vision);
}

void shadow_DrawReceivers() {
    GpuDevice* gpu = Ghw::GetDevice();
    if (!gpu || shadowTable.level < 1 || !receivers.material || !receivers.vertices.created) return;
    if (render_IsThermalSightRaised()) return;   // they would shine as if they were warm
    Vec3 eye = gsys_CameraPosition();
    gsys_ResetRenderState();
    gsys_DisableLights();
    gpu->SetTransform(TS_WORLD, math_FloatIdentity());
    DrawNearer nearer(0.05f);   // the drawn ground is coarser than the grids and rises above them here and there
    for (const ShadowCaster& c : shadowTable.casters) {
        if (!IsSeen(c)) continue;
        if (shadow_GetPicture(c))
            DrawProjected(c, math_Length(math_FixedToFloatVec(c.centre) - eye));
        else
            DrawBlob(c);
    }
    Ghw::SetFogMode(0);
    gsys_ResetRenderState();
    Ghw::ResetStateCache();
}
