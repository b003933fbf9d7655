#include "cine/views.h"
#include "cine/player.h"
#include "game/text/colours.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/target.h"
#include "hud/toolkit/draw.h"
#include "hud/toolkit/project.h"
#include "render/frame/frame.h"
#include "render/frame/snapshot.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "worldrender/terrain/draw/frame.h"
#include <algorithm>
#include <cmath>

static constexpr int PIP_WIDTH = 64, PIP_HEIGHT = 32;
static constexpr float PICTURE_ASPECT = 9.0f / 16;

static struct {
    GTexRT* target = nullptr;
    GMaterial* material = nullptr;
} pip;

void cine_CreatePipTarget() {
    cine_FreePipTarget();
    if (!Ghw::GetDevice()) return;
    pip.target = Ghw::CreateTarget(PIP_WIDTH, PIP_HEIGHT);
    pip.material = Ghw::CreateMaterial(pip.target, MODE_COLOR_PRODUCT | MODE_ALPHA_VERTEX | MODE_BLENDED);
}

void cine_FreePipTarget() {
    if (pip.material) Ghw::FreeMaterial(pip.material);
    if (pip.target) Ghw::FreeTarget(pip.target);
    pip = {};
}

uint32_t cine_Alpha(float alpha) {
    return static_cast<uint32_t>(std::lround(std::clamp(alpha, 0.0f, 1.0f) * 255)) << 24;
}

GhwPoint cine_ToScreen(const GpuRect& view, float x, float y) {
    auto scale = [](int from, int to, float part) {
        return from + static_cast<int>(static_cast<float>(to - from) * part);
    };
    return {scale(view.left, view.right, x / HUD_WIDTH), scale(view.top, view.bottom, y / HUD_HEIGHT)};
}

CineLetterbox cine_ComputeLetterbox(const GpuRect& view) {
    int band = ((view.left - view.right) * 9 / 16 + (view.bottom - view.top)) >> 1;
    auto x0 = static_cast<float>(view.left), x1 = static_cast<float>(view.right), y0 = static_cast<float>(view.top),
         y1 = static_cast<float>(view.bottom), b = static_cast<float>(band);
    return {{x0, y0 + b, x1, y1 - b}, {x0, y0, x1, y0 + b}, {x0, y1 - b, x1, y1}};
}

static CineLetterbox Letterbox() {
    GpuRect view;
    Ghw::GetViewportRect(&view);
    return cine_ComputeLetterbox(view);
}

// --- The second view

void cine_DrawViews() {
    const CinePlayer& p = cine_Player;
    if (!p.pip_active || !pip.target) return;
    FixedPose pose = p.pip ? sim_GetDrawPose(p.cameras[p.pip].before, p.cameras[p.pip].pose) : cine_GetPlayersView();
    render_DrawSmallView(pip.target, pose, p.pip_fov, PICTURE_ASPECT);
    if (p.pip_coming) polytrn_RenderCinematicView(render_Camera);   // or its first whole frame would take long
}

// Its few pixels are stretched over the whole picture: four copies, each half a pixel beside the next, blur what would
// else be a mosaic. Together they cover as much as one would.
void cine_DrawSecondView(float alpha) {
    if (!pip.material) return;
    constexpr int COPIES = 4;
    constexpr float X = 0.5f / PIP_WIDTH, Y = 0.5f / PIP_HEIGHT;
    const float share = alpha / COPIES;
    const GhwRectF picture = Letterbox().picture;
    Ghw::SelectMaterial(pip.material, MODE_OVER_ALL | MODE_CLAMP0);
    for (int i = 0; i < COPIES; ++i) {
        float x = i & 1 ? X : -X, y = i & 2 ? Y : -Y, covered = static_cast<float>(COPIES - 1 - i) * share;
        Ghw::SetColor(cine_Alpha(share / (1 - covered)) | 0x7F7F7F);
        Ghw::DrawQuad({x, y, 1 + x, 1 + y}, picture);
    }
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), 0);
}

// --- The editor's marks

// What lies behind the eye is left out, as far as a line reaches there.
static void DrawWorldLine(FixedVec a, FixedVec b) {
    constexpr Fixed NEAR = FIXED_ONE / 2;
    Fixed depthA = geo_ToView(render_Camera, a).x, depthB = geo_ToView(render_Camera, b).x;
    if (depthA < NEAR && depthB < NEAR) return;
    auto cut = [&](FixedVec behind, Fixed depth, FixedVec ahead, Fixed aheadDepth) {
        Fixed part = math_Div(NEAR - depth, aheadDepth - depth);
        return behind + math_Scale(ahead - behind, part);
    };
    if (depthA < NEAR) a = cut(a, depthA, b, depthB);
    if (depthB < NEAR) b = cut(b, depthB, a, depthA);
    HudProjection from = hud_ProjectToScreen(a), to = hud_ProjectToScreen(b);
    auto pixel = [](float v) { return static_cast<int>(std::clamp(v, -30000.0f, 30000.0f)); };
    scr_DrawLine(scr_Main, pixel(from.exact_x), pixel(from.exact_y), pixel(to.exact_x), pixel(to.exact_y),
                 COLOUR_YELLOW);
}

void cine_DrawCameraPreview(FixedVec from, FixedVec to, const FixedPose& camera) {
    constexpr Fixed SIZE = 4 * FIXED_ONE;
    DrawWorldLine(from, to);
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, camera);
    FixedVec corners[4];
    constexpr FixedVec BASE[] = {{SIZE, SIZE, SIZE}, {SIZE, -SIZE, SIZE}, {SIZE, -SIZE, -SIZE}, {SIZE, SIZE, -SIZE}};
    for (int i = 0; i < 4; ++i) math_TransformFixed(matrix, BASE[i], &corners[i]);
    for (int i = 0; i < 4; ++i) {
        DrawWorldLine(camera.position, corners[i]);
        DrawWorldLine(corners[i], corners[(i + 1) % 4]);
    }
}

// --- Over the picture

static void DrawEvents() {
    for (bool last : {false, true})
        for (CineEvent* e = cine_Player.head; e; e = e->next)
            if (e->IsActive(cine_Player.tick) && ((e->flags & CINE_RENDER_LAST) != 0) == last) e->Draw();
}

static void DrawBars() {
    const CinePlayer& p = cine_Player;
    if (!p.bars_fading && !p.bars_shown) return;
    CineLetterbox box = Letterbox();
    uint32_t colour = cine_Alpha(p.bars_fading ? p.bars_alpha : 1);
    for (const GhwRectF& bar : {box.top, box.bottom})
        if (bar.bottom > bar.top) hud_FillRect(bar, colour);
}

void cine_DrawOverlay() {
    CinePlayer& p = cine_Player;
    if (!cine_IsPlaying() && !p.editing) return;
    if (p.editing)
        for (CineEvent* e = p.head; e; e = e->next) e->DrawPreview();
    DrawEvents();
    DrawBars();
    p.frame_drawn = true;
}
