#include "render/lights/projectors.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/target.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/lights/looks.h"
#include "render/queue/queue.h"
#include <utility>

static constexpr int TARGETS = 4, SIZE = 512, PICTURE_SLOT = 1;

static struct {
    GTexRT* target[TARGETS] = {};
    GMaterial *plain = nullptr, *alphaAsGrey = nullptr, *alphaAdded = nullptr;   // of what is in PICTURE_SLOT
    void (*scene)() = nullptr;
} projectors;

static GMaterial* CreateMaterial(int colour, int alpha, GhwBlend blend) {
    GhwStageSetup setup{.count = 1, .blend = blend};
    setup.stage[0] = {TOP_SELECTARG1, 0, alpha, 0, TOP_SELECTARG1, 0, colour, 0, 0};
    return Ghw::CreateCustomSlotMaterial(PICTURE_SLOT, 0, 0, 0, &setup, 0);
}

void light_CreateProjectorTargets() {
    constexpr GhwBlend OPAQUE{BLEND_ONE, BLEND_ZERO, 0}, ADDED{BLEND_ONE, BLEND_ONE, 1};
    if (!Ghw::GetDevice() || projectors.target[0]) return;
    for (GTexRT*& target : projectors.target) target = Ghw::CreateTarget(SIZE, SIZE);
    projectors.plain = CreateMaterial(TA_TEXTURE, TA_TEXTURE, OPAQUE);
    projectors.alphaAsGrey = CreateMaterial(TA_TEXTURE | TA_ALPHAREPLICATE, TA_TEXTURE, OPAQUE);
    projectors.alphaAdded = CreateMaterial(TA_TEXTURE | TA_ALPHAREPLICATE, TA_DIFFUSE, ADDED);
}

void light_FreeProjectorTargets() {
    if (!projectors.target[0]) return;
    for (GTexRT* target : projectors.target) Ghw::FreeTarget(target);
    for (GMaterial* material : {projectors.plain, projectors.alphaAsGrey, projectors.alphaAdded})
        Ghw::FreeMaterial(material);
    projectors = {.scene = projectors.scene};
}

void light_SetProjectorScene(void (*draw)()) { projectors.scene = draw; }

GTexture* light_GetProjectedPicture(int target) {
    GTexRT* picture = target >= 0 && target < TARGETS ? projectors.target[target] : nullptr;
    return picture ? picture : light_GetPictures().spot;
}

static void DrawPicture(GTexture* picture, GMaterial* material, uint32_t flags, const GhwRectF& place) {
    Ghw::textureSlots[PICTURE_SLOT] = picture;
    Ghw::SelectMaterial(material, flags);
    Ghw::DrawQuad({0, 0, 1, 1}, place);
}

void light_RenderProjectorTarget(LightHandle handle) {
    const DynLight* light = light_IsProjected(handle) ? light_Get(handle) : nullptr;
    GTexRT* target = light && light->target >= 0 ? projectors.target[light->target] : nullptr;
    if (!target) return;
    LightShaderParams params;
    Mat4 toPicture;
    float plane[4];
    int number;
    if (!light_GetProjectedParams(handle, &params, &toPicture, plane, &number)) return;
    if (Ghw::SelectTarget(target, 0xFF000000, FAR_DEPTH) != 0) return;
    if (Ghw::BeginScene() == 0) {
        gsys_SetViewProjection(math_FloatIdentity(), light->projection);
        RenderQueue::SetDepthMaskPlane(plane);
        RenderQueue::SetMirrored(true);
        if (projectors.scene) projectors.scene();
        RenderQueue::SetMirrored(false);
        Ghw::ClearTextureSlots();
        gsys_ResetRenderState();
        Ghw::SetColor(0);
        DrawPicture(light_GetPictures().spot, projectors.alphaAdded, MODE_OVER_ALL | MODE_NO_CULL, {0, 0, SIZE, SIZE});
        Ghw::EndScene();
    }
    Ghw::DeselectTarget(target);
}

void light_RenderProjectorTargets() {
    for (int i = 0; i < light_UsedCount(); ++i) light_RenderProjectorTarget(static_cast<LightHandle>(i | 0x8000));
}

void light_DrawProjectorTargets(int x, int y, int size) {
    auto at = [](int left, int top, int side) {
        auto f = [](int v) { return static_cast<float>(v); };
        return GhwRectF{f(left), f(top), f(left + side), f(top + side)};
    };
    for (GTexRT* target : projectors.target) {
        if (!target) return;
        DrawPicture(target, projectors.plain, MODE_OVER_ALL, at(x, y, size));
        DrawPicture(target, projectors.alphaAsGrey, MODE_OVER_ALL, at(x, y + size, size));
        x += size;
    }
}
