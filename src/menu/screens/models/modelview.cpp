#include "menu/screens/models/modelview.h"
#include "game/settings/settings.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/pools.h"
#include "gfx/system/camera.h"
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "menu/ingame.h"
#include "platform/system/timer.h"
#include "render/lights/lights.h"
#include "render/models/graphics.h"
#include "render/queue/queue.h"
#include "render/screen/screen.h"
#include "world/models/models.h"
#include "world/objects/classes/ctrlreg.h"
#include <algorithm>
#include <cmath>
#include <limits>

static constexpr float PI = 3.14159265f;
static constexpr uint32_t GROUND = 0x000018;
static constexpr float GROUND_DEPTH = 0.999f;

void modelview_Open(int farDistance) {
    gsys_Init(farDistance);
    gsys_SetViewport(0, 0, scr_Main.width, scr_Main.height);   // the aspect is taken from it
    gsys_SetAspectType(cfg_Settings.display_16x9 > 0 ? cfg_Settings.display_16x9 : -1);
    modelgpm_UnloadAll(0);
    gsys_CreateCubeMaps();
    gsys_LoadEnvCubeMap("HwmCube.dds");
    gsys_CreateLookupTextures();
    light_ClearAll();
}

void modelview_Close() {
    modelgpm_FreeChecksumList();
    modelgpm_FreeAll();
    light_Release();
    gsys_Shutdown();
}

static SceneLighting Light() {
    SceneLighting light{.on = true, .sun = {0.4f, 0.4f, 0.3f, 1}, .direction = {0, -0.707f, 0.707f}};
    constexpr float ABOVE[] = {0.2f, 0.25f, 0.3f, 1}, BELOW[] = {0.2f, 0.15f, 0.1f, 1};
    for (int i = 0; i < 4; ++i) {
        light.sky[i] = light.ceiling[i] = ABOVE[i];
        light.ambient[i] = light.floor[i] = BELOW[i];
    }
    return light;
}

void modelview_Begin(const MenuRect& pixels, uint32_t clearFlags) {
    GpuRect rect{pixels.left, pixels.top, pixels.right, pixels.bottom};
    Ghw::SetClearColor(GROUND);
    Ghw::SetClearDepth(GROUND_DEPTH);
    Ghw::Clear(&rect, clearFlags);
    RenderQueue::Reset();
    gsys_SetFog(0, 0, FOG_TYPE_LINEAR, 0);   // a mission may have left its own
    gsys_SetColorScale(0x404040);
    gsys_ResetFog();
    gsys_ResetRenderState();
    gsys_SetViewport(pixels.left, pixels.top, pixels.Width(), pixels.Height());
    SceneLighting light = Light();
    RenderQueue::SetLighting(&light);
    light_SetDisabled(true);   // a mission's lamps have their places in the world
    if (!mainmenu_IsInGameMenuUp()) light_BeginFrame();
}

void modelview_End() {
    light_SetDisabled(false);
    if (!mainmenu_IsInGameMenuUp()) {   // else the mission's frame does this
        RenderQueue::EndFrame();
        light_EndFrame();
        pool_Tick();
    }
    gsys_DisableLighting();
    gsys_SetViewport(0, 0, scr_Main.width, scr_Main.height);
}

// ---- What turns ----

namespace {

struct Box {
    Vec3 low{1e9f, 1e9f, 1e9f}, high{-1e9f, -1e9f, -1e9f};

    void Take(Vec3 p) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)};
    }
};

Box BoxOf(std::span<const ShownModel> models) {
    Box box;
    for (const ShownModel& shown : models) {
        if (!shown.model) continue;
        const FixedBox& bounds = shown.model->collision.bounds;
        for (FixedVec corner : {bounds.min, bounds.max}) box.Take(shown.place + math_FixedToFloatVec(corner));
    }
    return box;
}

// Slightly from above, and so far away that nothing leaves the window on the way round.
void SetCamera(const MenuRect& pixels, Vec3 half) {
    constexpr float FIELD_OF_VIEW = 30, YAW = 60 * PI / 180, RISE = 0.25f;
    float reach = std::hypot(half.x, half.z), slope = std::atan(RISE);
    float side = FIELD_OF_VIEW / 2 * PI / 180;
    float upright = std::tan(side) * static_cast<float>(pixels.Height()) / static_cast<float>(pixels.Width());
    float high = half.y * std::cos(slope) + reach * std::sin(slope);
    float away = 1.03f * std::max(reach / std::sin(side), high / upright + reach * std::cos(slope));
    away /= std::hypot(1.0f, RISE);
    Vec3 eye = Vec3{std::sin(YAW), RISE, -std::cos(YAW)} * away;
    Mat4 view = math_MulFloatMatrix(math_FloatTranslation(-eye.x, -eye.y, -eye.z), math_FloatLookAt(eye * -1));
    gsys_SetCameraFov(view, FIELD_OF_VIEW);
}

void MoveParts(int movingParts, uint32_t now) {
    for (int wheel = 0; wheel < 6; ++wheel) ctrlreg_Set(REG_VEHICLE_TIRE00 + wheel, 0);   // a mission left its own
    if (movingParts & PARTS_OF_CARS) {
        double swing = std::sin(now * 0.001), steer = std::copysign(std::pow(swing, 6), swing);
        ctrlreg_Set(REG_VEHICLE_WHEELS, static_cast<int32_t>((now & 0xFFF) << 4));
        ctrlreg_Set(REG_VEHICLE_STEERING, static_cast<int32_t>((steer * 0.125 + 0.005) * 0x10000) & 0xFFFF);
    }
    if (movingParts & PARTS_OF_HELICOPTERS) {
        ctrlreg_Set(REG_HELO_ROTOR, static_cast<int32_t>((now & 0x1FF) << 7));
        ctrlreg_Set(REG_HELO_TAILROTOR, static_cast<int32_t>((now & 0xFF) << 8));
    }
}

void Queue(const ShownModel& shown, const Mat4& world) {
    if (!shown.model || shown.model->levels.empty()) return;
    RModel& level = shown.model->levels[0];
    std::vector<Mat4> parts(level.subObjects.size(),
                            math_FloatTranslation(shown.place.x, shown.place.y, shown.place.z));
    for (size_t i = 0; i < parts.size() && i < 32; ++i)
        if (shown.hiddenParts >> i & 1) parts[i].m[3][3] = 0;
    render_QueueModel(&level, parts.data(), &world, SUBMIT_NO_GLOW);
}

void SetSharpness(float bias) {
    for (int stage : {0, 1}) Ghw::GetDevice()->SetSamplerStateF(stage, SAMP_MIPMAPLODBIAS, bias);
}

}   // namespace

void modelview_DrawTurning(const MenuRect& pixels, std::span<const ShownModel> models, int movingParts) {
    if (!Ghw::GetDevice() || pixels.Width() <= 0 || pixels.Height() <= 0) return;
    modelview_Begin(pixels, CLEAR_TARGET | CLEAR_ZBUFFER);
    if (std::ranges::any_of(models, [](const ShownModel& shown) { return shown.model; })) {
        uint32_t now = time_TickMs();
        MoveParts(movingParts, now);
        Box box = BoxOf(models);
        Vec3 centre = (box.low + box.high) * 0.5f;
        SetCamera(pixels, (box.high - box.low) * 0.5f);
        float turned = static_cast<float>(now << 18) * (2 * PI / 4294967296.0f);   // 2^32 is one turn
        Mat4 world =
            math_MulFloatMatrix(math_FloatTranslation(-centre.x, -centre.y, -centre.z), math_FloatRotationY(turned));
        SetSharpness(-2);
        for (const ShownModel& shown : models) Queue(shown, world);
        RenderQueue::Flush(QUEUE_ALL);
        Ghw::SendSharpness();
    }
    modelview_End();
}
