// The models of "hudfx.def": one that fills the view, such as a visor, and a small one for each kind of power that the
// player carries.
#include "combat/weapons/slots/rounds.h"
#include "game/game.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "hud/elements/elements.h"
#include "hud/subject.h"
#include "render/frame/frame.h"
#include "render/frame/world.h"
#include "render/objects/light.h"
#include "render/queue/queue.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/sim/view/frustum.h"

static constexpr float NEAR_PLANE = 0.05f, FIELD_OF_VIEW = 45;
static constexpr float AHEAD = 2.414215f;   // at which a metre to each side fills the view
static constexpr int FIRST_POWER_CLASS = 3, LOW_POWER = 40, CELLS_DOWN = 4;

// Before the camera, and turned to face it.
static Mat4 ModelMatrix() {
    Mat4 m = math_InvertFloatMatrix(render_Camera.viewMatrix);
    for (int i = 0; i < 3; ++i) {
        m.m[3][i] += AHEAD * m.m[2][i];
        m.m[0][i] = -m.m[0][i];
        m.m[2][i] = -m.m[2][i];
    }
    return m;
}

static void DrawModel(GpmModel* model, const HudBox& viewport) {
    if (!model || model->levels.empty()) return;
    gsys_SetViewportNear(viewport.x, viewport.y, viewport.width, viewport.height);
    gsys_SetCameraFov(render_Camera.viewMatrix, FIELD_OF_VIEW);
    RModel& level = model->levels[0];
    std::vector<Mat4> parts(level.subObjects.size(), ModelMatrix());
    render_QueueModel(&level, parts.data(), /*world=*/nullptr, SUBMIT_NO_GLOW);
    RenderQueue::Flush(QUEUE_ALL);
}

static void DrawPowers(const HudBox& view) {
    int width = view.width / 10, height = view.height / 10, drawn = 0;
    for (int power = 0; power < POWER_MODELS; ++power) {
        int amount = wpn_GetAmmo(FIRST_POWER_CLASS + power, hud_Subject.person);
        if (amount == 0 || (amount < LOW_POWER && !hud_InLongBlink(game_WorldTicks))) continue;
        DrawModel(hud_Layout.models[1 + power], {view.x + drawn / CELLS_DOWN * width,
                                                 view.y + (CELLS_DOWN + drawn % CELLS_DOWN) * height, width, height});
        ++drawn;
    }
}

void hud_DrawModels() {
    if (hud_IsSpectating() || !hud_Layout.models[0] || !(game_Options.show_gun & 1) || !hud_Subject.slot) return;
    const ViewRecord& v = render_Camera.view;
    HudBox view{v.left, v.top, v.right - v.left + 1, v.bottom - v.top + 1};
    float nearBefore = gsys_SetNearPlane(NEAR_PLANE);
    Ghw::Clear(/*rect=*/nullptr, CLEAR_ZBUFFER);   // the weapon in hand lies as near as they do
    gsys_ResetRenderState();
    render_SetupLighting(/*thermal=*/false);
    ctrlreg_SetHudHealth();
    ctrlreg_SetVehicleRegisters(hud_Subject.person);
    render_SetObjectLighting(hud_Subject.person);
    DrawModel(hud_Layout.models[0], view);
    DrawPowers(view);
    gsys_SetNearPlane(nearBefore);
    render_SendCamera();
    gsys_DisableLighting();
}
