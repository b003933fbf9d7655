#include "worldrender/terrain/draw/frame.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "render/optics/optics.h"
#include "world/env/daytime.h"
#include "world/sim/view/frustum.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/env/sky/envcube.h"
#include "worldrender/env/sky/sky.h"
#include "worldrender/env/water/water.h"
#include "worldrender/terrain/draw/lodcache.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include "worldrender/terrain/draw/view.h"
#include "worldrender/terrain/foliage/foliage.h"
#include <algorithm>
#include <utility>

static struct { bool needed, forced; } waterPass;

void polytrn_RestoreDeviceObjects() {
    lod_SetDetailFactor(polytrn_Options.detail);
    foliage_LoadLayers();
}
void polytrn_ReleaseDeviceObjects() {
    lod_ReleaseAll();
    foliage_FreeLayers();
}
void polytrn_OnDeviceReset() {
    polytrn_InvalidateEnvCube();
    lod_InvalidateAll();
    foliage_ResetLayers();
    polytrn_ResetDetailCache();
}
void polytrn_FlushDetailCache() { polytrn_ResetDetailCache(); }

static TerrainViewParams ViewOf(const CameraFrustum& camera, float detail, bool withFogDistance) {
    TerrainViewParams view{};
    view.view = camera.viewMatrix;
    view.camera = math_FixedToFloatVec(camera.view.pose.position);
    view.angle = math_ToFloat(camera.view.fov);
    view.detailFactor = detail;
    view.underwater = envState.waterLevel && camera.view.pose.position.z < envState.waterLevel;
    if (withFogDistance) view.farDistance = static_cast<float>(envState.FogDist.current >> 16);
    return view;
}

void polytrn_SetStartLights() {
    polytrn_SetLightColors(envState.Sun.current, envState.Sky.current);
    polytrn_InvalidateEnvCube();
}

static bool IsWaterInSight(const CameraFrustum& camera) {
    polytrn_ComputeVisibleBounds(ViewOf(camera, 1, /*withFogDistance=*/true));
    float level = math_ToFloat(envState.waterLevel);
    return polytrn_View.low <= level || polytrn_View.high <= level;
}

// The ground's light as the player's eyes, goggles or thermal sights see it.
static void LightGround() {
    uint32_t sun = envState.Sun.current, sky = envState.Sky.current;
    if (float gain = sky_GoggleGain(); gain > 0) {
        uint32_t seen = 0;
        for (int shift : {0, 8, 16}) {
            auto channel = [shift](uint32_t colour) { return static_cast<float>(colour >> shift & 255); };
            float light = gain * (channel(sky) / 4 + 0.0015625f * 255 * channel(envState.Gain.current));
            seen |= std::min(255u, static_cast<uint32_t>(light)) << shift;
        }
        sky = seen;
    } else if (render_IsThermalSightRaised()) {
        sun = 0x101010, sky = 0xf0f0f0;
    }
    polytrn_SetLightColors(sun, sky);
}

// The ground's sunlight is painted, and follows the sun tile by tile. When a script or the host has set the clock, and
// when the moon takes over, one would see two suns on it.
static void FollowLight() {
    static Vec3 last;
    constexpr float SAME = 0.995f;   // the cosine of 6 degrees: a running clock needs a minute for them
    Vec3 light = env_GetLightDirection();
    if (math_Dot(std::exchange(last, light), light) > SAME) return;
    polytrn_FlushDetailCache();
    polytrn_InvalidateEnvCube();
}

void polytrn_FramePrepare(const CameraFrustum& camera) {
    if (!Ghw::GetDevice()) return;
    FollowLight();
    shadow_RenderCasters(camera.view.pose, /*enabled=*/true);
    foliage_NextFrame();
    LightGround();
    waterPass.needed = waterPass.forced || IsWaterInSight(camera);
    if (waterPass.needed) water_RenderReflection(camera);
    polytrn_UpdateEnvCube();
}

void polytrn_DrawWaterPass(int side, bool force) {
    if (waterPass.needed) water_DrawPass(side != 0, /*highlights=*/false);
    waterPass.forced = force;
}

void polytrn_PrepareFrameView(const CameraFrustum& camera, bool zoomed) {
    polytrn_PrepareViewCounted(ViewOf(camera, zoomed ? 1.33f : 1, /*withFogDistance=*/true));
    foliage_UpdateCells();
}

void polytrn_PrepareNightView(const CameraFrustum& camera, bool zoomed) {
    polytrn_PrepareViewCounted(ViewOf(camera, zoomed ? 1.66f : 0.5f, /*withFogDistance=*/true));
    foliage_UpdateCells();
}

void polytrn_PrepareSmallView(const CameraFrustum& camera) {
    TerrainViewParams view = ViewOf(camera, 0.25f, /*withFogDistance=*/true);
    view.nearDetail = false;
    view.noLookAhead = true;
    view.coarser = COARSEST;
    polytrn_PrepareView(view);
}

void polytrn_RenderCinematicView(const CameraFrustum& camera) {
    polytrn_PrepareDetailView(ViewOf(camera, 1, /*withFogDistance=*/true));
}

static void RenderPass(const CameraFrustum& camera, const TerrainViewParams& view, const float* scales) {
    if (!Ghw::GetDevice()) return;
    const ViewRecord& v = camera.view;
    gsys_SetViewport(v.left, v.top, v.right - v.left + 1, v.bottom - v.top + 1);
    if (scales)
        gsys_SetCamera(view.view, view.angle, scales[0], scales[1]);
    else
        gsys_SetCameraFov(view.view, view.angle);
    Ghw::SetFogMode(0);
    polytrn_DrawTerrain(view);
    shadow_DrawReceivers();
}

void polytrn_RenderMainPass(const CameraFrustum& camera, bool zoomed) {
    RenderPass(camera, ViewOf(camera, zoomed ? 1.66f : 1, /*withFogDistance=*/false), /*scales=*/nullptr);
}
void polytrn_RenderSnapshotPass(const CameraFrustum& camera, float scaleX, float scaleY) {
    const float scales[] = {scaleX, scaleY};
    RenderPass(camera, ViewOf(camera, 1, /*withFogDistance=*/false), scales);
}
void polytrn_RenderCinematicPass(const CameraFrustum& camera) { polytrn_RenderMainPass(camera, /*zoomed=*/false); }
void polytrn_RenderCinematicPassScaled(const CameraFrustum& camera, float scaleX, float scaleY) {
    polytrn_RenderSnapshotPass(camera, scaleX, scaleY);
}
