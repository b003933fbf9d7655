// The island Tarn on the real device, for pictures and benchmarks.
#pragma once
#include "game/game.h"
#include "gfx/ghw/ghw_scenes.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "support/support.h"
#include "world/env/daytime.h"
#include "world/sim/view/frustum.h"
#include "world/terrain/data/description.h"
#include "world/terrain/terrain.h"
#include "worldrender/env/fog.h"
#include "worldrender/env/sky/sky.h"
#include "worldrender/env/water/water.h"
#include "worldrender/terrain/draw/frame.h"
#include "worldrender/terrain/draw/pictures/detailcache.h"
#include "worldrender/terrain/draw/pictures/textures.h"
#include "worldrender/terrain/draw/view.h"
#include "worldrender/terrain/foliage/foliage.h"

// Metres as missions count them, height above the ground (or the water); degrees, 0 east, anticlockwise.
struct Eye {
    float x, y, above, heading, pitch;
};

// Owns the device and everything loaded onto it for as long as the scene lives. Callers check ok,
// pick an hour, turn an Eye into a camera with Look and pass that to Draw.
class IslandScene {
public:
    explicit IslandScene(int w = 1024, int h = 768) : layer(w, h), width(w), height(h) {
        math_Init();
        Ghw::SetShaderLimits(0x200, 0x200);
        test_UseContent();
        game_Video.water_quality = 2;
        gsys_Init(1024);
        gsys_SetViewport(0, 0, w, h);
        gsys_SetAspectType(-1);
        // Leaves ok false when there is no device or no terrain description; nothing after this
        // line has then been loaded. The destructor still runs, as the constructor has returned
        // normally.
        if (!layer.ok || !polytrn_LoadDescription("tarn", "tarn")) return;
        polytrn_Start(0, "", true);
        polytrn_BuildQuadTree();
        env_ResetTargets();
        env_StartMission();
        polytrn_SetOptions({});
        polytrn_LoadTextures();
        polytrn_CreateDetailTargets();
        polytrn_RestoreDeviceObjects();
        water_CreateTargets();
        water_Load();
        sky_Load();
        sky_CreateBuffers();
        ok = true;
    }
    ~IslandScene() {
        water_Free();
        water_FreeTargets();
        sky_ReleaseBuffers();
        sky_Free();
        polytrn_ReleaseDeviceObjects();
        polytrn_ReleaseDetailTargets();
        polytrn_FreeTextures();
        polytrn_FreeQuadTree();
        polytrn_Free();
    }

    void SetHour(float hour) {
        env_SetTimeOfDay(static_cast<int32_t>(hour * CLOCK_HOUR));
        // Twenty ticks let the environment follow the new time before a picture is taken.
        for (int i = 0; i < 20; ++i) env_Tick();
    }

    CameraFrustum Look(const Eye& eye) const {
        Fixed x = math_ToFixed(eye.x), y = math_ToFixed(eye.y);
        Fixed ground = std::max(polytrn_GetGroundHeight(x, y), eye.above < 0 ? 0 : envState.waterLevel);
        // A negative height counts from the water's surface, not from the sea bed: -2 puts the eye
        // 2 m under water. Otherwise the higher of ground and water is the base.
        if (eye.above < 0) ground = envState.waterLevel;
        // The factor is 2^32 / 360, so a full turn fills 32 bits. Going through int64_t matters
        // for large headings: 215 degrees gives about 2,565 million, beyond a signed 32-bit
        // number, and narrowing then wraps it.
        auto angle = [](float degrees) { return static_cast<Angle>(static_cast<int64_t>(degrees * 11930464.7)); };
        ViewRecord view;
        view.pose = {{x, y, ground + math_ToFixed(eye.above)}, angle(eye.heading), angle(eye.pitch), 0};
        view.width = width, view.height = height, view.right = width - 1, view.bottom = height - 1;
        // Degrees in 16.16 fixed point.
        view.fov = 80 << 16;
        CameraFrustum camera;
        geo_BuildFrustum(&camera, view);
        return camera;
    }

    // The order of the in-game frame.
    void Draw(const CameraFrustum& camera) {
        bool underwater = camera.view.pose.position.z < envState.waterLevel;
        polytrn_FramePrepare(camera);
        polytrn_PrepareFrameView(camera, false);
        Ghw::BeginScene();
        gsys_SetViewport(0, 0, width, height);
        gsys_SetCameraFov(camera.viewMatrix, math_ToFloat(camera.view.fov));
        gsys_ResetFog();
        gsys_ResetRenderState();
        env_ApplyFog(underwater, false);
        Ghw::SetClearColor(underwater ? envState.underwaterColour : envState.SkyFog.current);
        Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
        // Below the surface there is no sky; the clear colour stands in for the distance.
        if (!underwater) sky_Draw(false, false);
        // Set again because the sky has been drawn since the first call, and the ground needs the
        // scene's fog.
        env_ApplyFog(underwater, false);
        polytrn_RenderMainPass(camera, false);
        polytrn_DrawDetailObjects(0, underwater, false);
        polytrn_DrawWaterPass(0, false);
        polytrn_DrawDetailObjects(1, underwater, false);
        polytrn_DrawWaterPass(1, false);
        Ghw::EndScene();
    }

    // Declared first, so the device exists before the constructor's body uses it and is destroyed
    // only after the destructor's body has released what lies on it.
    RealGhw layer;
    bool ok = false;

private:
    int width, height;
};
