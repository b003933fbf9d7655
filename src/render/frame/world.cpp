#include "render/frame/world.h"
#include "combat/player/player.h"
#include "game/game.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/gsys.h"
#include "render/frame/frame.h"
#include "render/frame/screenshot.h"
#include "render/lights/looks.h"
#include "render/objects/debris.h"
#include "render/objects/draw.h"
#include "render/optics/optics.h"
#include "render/queue/queue.h"
#include "render/screen/tints.h"
#include "render/visible/portals.h"
#include "render/visible/sets.h"
#include "render/weapon/beams.h"
#include "world/env/daytime.h"
#include "world/env/environment.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "worldrender/effects/marks/marks.h"
#include "worldrender/effects/trails/ribbons.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/env/fog.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/env/water/water.h"
#include "worldrender/particles/draw/passes.h"
#include "worldrender/terrain/draw/frame.h"
#include "worldrender/terrain/foliage/foliage.h"
#include <algorithm>

int render_Flags;
WorldView render_View;

static void SetWater(bool reflection) {
    WorldView& v = render_View;
    v.waterHeight = math_ToFloat(envState.waterLevel);
    v.reflection = reflection;
    v.waterMatrix = {};
    v.waterMatrix.m[1][0] = 1;
    v.waterMatrix.m[3][0] = 0.5f - v.waterHeight;
    v.waterMatrix.m[3][3] = 1;
    RenderQueue::SetWaterHeight(envState.waterLevel ? v.waterHeight : -1e9f);
    RenderQueue::SetWaterMatrix(v.waterMatrix);
}

void render_SetDetailScale(const CameraFrustum& camera) {
    int detail = game_Video.object_polydetail;
    float factor = detail >= 3 ? 2 : 0.33f * static_cast<float>(detail) + 0.34f;
    render_View.detailScale = factor * 640 / static_cast<float>(std::max(camera.view.width, 1));
    if (loop_IsFilming()) render_View.detailScale = 4;   // a film has all the time that it needs
}

static void BeginView(const CameraFrustum& camera) {
    SetWater(false);
    render_View.aboveWater = envState.waterLevel == 0 || camera.view.pose.position.z >= envState.waterLevel;
    render_SetDetailScale(camera);
}

static void SetColour(float out[4], uint32_t colour) {
    for (int i = 0; i < 3; ++i) out[i] = static_cast<float>(colour >> (16 - 8 * i) & 255) / 255;
    out[3] = 0;
}

// Night vision amplifies the light by its gain, and adds some of its own.
static void ApplyNightVisionGain(SceneLighting* l) {
    float gain = static_cast<float>(player_State.night_vision_gain + 1) * 0.2f;
    for (float* colour : {l->sky, l->ambient, l->floor, l->ceiling})
        for (int i = 0; i < 3; ++i) {
            auto scale = static_cast<float>(envState.Gain.current >> (16 - 8 * i) & 255);
            colour[i] = gain * (colour[i] / 4 + 0.0015625f * scale);
        }
}

// For thermal sights: one brightness from all sides, whatever the sun does. People get another than things.
static void SetUniformLighting(SceneLighting* l, float sun, float rest) {
    l->on = false;
    std::fill_n(l->sun, 4, sun);
    for (float* colour : {l->sky, l->ambient, l->floor, l->ceiling}) std::fill_n(colour, 4, rest);
}

void render_SetupLighting(bool thermal) {
    SceneLighting l;
    l.on = true;
    l.direction = math_Normalize(env_GetLightDirection()) * -1;
    SetColour(l.sun, envState.Sun.current);   // the moon's by night
    SetColour(l.sky, envState.Sky.current);
    SetColour(l.ambient, envState.Ground.current);
    SetColour(l.floor, envState.Floor.current);
    SetColour(l.ceiling, envState.Ceiling.current);
    if (player_State.night_vision && cam_View.mode == CAMERA_EYES) ApplyNightVisionGain(&l);
    if (thermal)
        SetUniformLighting(&l, 0, 0.25f);
    else if (render_IsThermalSightRaised())
        SetUniformLighting(&l, 0.1f, 0.5f);
    RenderQueue::SetLighting(&l);
}

void render_DrawUnderwaterTint(uint32_t color, int alpha, bool mainView) {
    uint32_t mode = MODE_NO_DEPTH_WRITE | (mainView ? uint32_t{MODE_NO_DEPTH_TEST} : 0);
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), mode);
    render_CoverView(static_cast<uint32_t>(alpha) << 24 | (color & 0xFFFFFF), /*depth=*/0.000004f);
}

// People on one side of the water plane; the crawling ones take on the ground's colour.
static void DrawPeople(bool underwater, bool thermal) {
    if (thermal) {
        render_SetupLighting(true);
    } else {
        render_DrawPersonList(underwater, /*crawlers=*/true);
        RenderQueue::Flush(QUEUE_OPAQUE);
    }
    render_DrawPersonList(underwater, /*crawlers=*/false);
    RenderQueue::Flush(QUEUE_OPAQUE);
    if (thermal) render_SetupLighting(false);
}

void render_DrawWorld(CameraFrustum* camera, bool mainView, bool thermal, const std::function<void()>& backdrop) {
    BeginView(*camera);
    bool above = render_View.aboveWater;
    bool terrain = !(render_Flags & RENDER_NO_TERRAIN);
    render_SetupLighting(false);
    env_ApplyFog(!above, thermal);
    render_BuildVisibleSets(camera);
    bool water = !(render_Flags & RENDER_NO_WATER) || render_Portals.waterSeen;

    render_DrawBuildingList();
    RenderQueue::Flush(QUEUE_OPAQUE);
    if (mainView) Ghw::StartDrawing();
    render_DrawObjectList();
    RenderQueue::Flush(QUEUE_OPAQUE);
    if (mainView) Ghw::StartDrawing();
    if (backdrop) backdrop();
    if (mainView) Ghw::StartDrawing();
    DrawPeople(above, thermal);
    debris_Draw();
    RenderQueue::Flush(QUEUE_OPAQUE);   // before the water, through which one sees what has sunk
    RenderQueue::Flush(above ? QUEUE_BELOW_WATER : QUEUE_ABOVE_WATER);
    trail_DrawPass(!above, HALF_FAR);
    ptl_RenderPass(!above, HALF_FAR, thermal);
    if (terrain) polytrn_DrawDetailObjects(0, !above, thermal);
    if (water && envState.waterLevel) {
        polytrn_DrawWaterPass(0, render_Portals.waterSeen);
        polytrn_DrawWaterPass(1, render_Portals.waterSeen);
    }
    DrawPeople(!above, thermal);
    if (!(game_DebugFlags & DEBUG_NO_SCARS)) scar_DrawDecals();
    if (terrain) polytrn_DrawDetailObjects(1, !above, thermal);
    RenderQueue::Flush(above ? QUEUE_ABOVE_WATER : QUEUE_BELOW_WATER);
    trail_DrawPass(!above, HALF_NEAR);
    ptl_RenderPass(!above, HALF_NEAR, thermal);
    render_DrawLaserBeams();
    weather_Draw(*camera, cam_View.mode);
    light_DrawCoronas(true);
    if (envState.waterLevel) celestial_DrawGlint();
    if (envState.waterLevel && camera->view.pose.position.z <= envState.waterLevel)
        render_DrawUnderwaterTint(envState.waterColour, 128 + static_cast<int>(96 * envState.waterMurk), mainView);
    if (mainView) {
        gsys_SetColorScale(0x404040);
        celestial_DrawGlare(/*tested=*/true, /*additive=*/true);
        gsys_SetColorScale(envState.Gain.current);
    }
    gsys_DisableLighting();
    Ghw::ResetStateCache();
    render_LogSets(mainView ? "main view" : "second view");
}

void render_DrawSmallWorld(CameraFrustum* camera) {
    BeginView(*camera);
    render_View.detailScale = 1;   // models as coarse as their few pixels allow
    bool above = render_View.aboveWater;
    render_SetupLighting(false);
    env_ApplyFog(!above, /*grey=*/false);
    render_BuildVisibleSets(camera);
    render_DrawBuildingList();
    render_DrawObjectList();
    for (bool underwater : {true, false}) render_DrawPersonList(underwater, /*crawlers=*/false);
    RenderQueue::Flush(QUEUE_OPAQUE);
    RenderQueue::Flush(above ? QUEUE_BELOW_WATER : QUEUE_ABOVE_WATER);
    ptl_RenderPass(!above, HALF_FAR, /*thermal=*/false);
    if (!(render_Flags & RENDER_NO_WATER) || render_Portals.waterSeen) water_DrawSmall();
    RenderQueue::Flush(above ? QUEUE_ABOVE_WATER : QUEUE_BELOW_WATER);
    ptl_RenderPass(!above, HALF_NEAR, /*thermal=*/false);
    if (envState.waterLevel && !above)
        render_DrawUnderwaterTint(envState.waterColour, 128 + static_cast<int>(96 * envState.waterMurk),
                                  /*mainView=*/false);
    gsys_DisableLighting();
    Ghw::ResetStateCache();
    render_LogSets("small view");
}

void render_DrawReflectedWorld(bool cameraBelow) {
    gsys_ResetRenderState();
    env_ApplyFog(/*underwater=*/false, /*grey=*/false);
    render_SetupLighting(false);
    SetWater(true);
    RenderQueue::SetCollectGlow(false);
    render_DrawBuildingList();
    render_DrawObjectList();
    for (bool underwater : {true, false}) render_DrawPersonList(underwater, /*crawlers=*/false);
    RenderQueue::Flush(QUEUE_ALL);
    if (game_Video.water_quality >= 2) {
        debris_Draw();
        RenderQueue::Flush(QUEUE_ALL);
        for (WorldHalf half : {HALF_FAR, HALF_NEAR}) ptl_RenderPass(cameraBelow, half, /*thermal=*/false);
        trail_DrawPass(/*cameraBelow=*/false, HALF_NEAR);
        light_DrawCoronas(true);
    }
    RenderQueue::SetCollectGlow(true);
    render_LogSets("the water's mirror");
    render_View.reflection = false;
    Ghw::ResetStateCache();
}
