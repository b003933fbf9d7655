// The island Tarn on the real device, for pictures and benchmarks.
#pragma once
#include "gfx/ghw_scenes.h"
#include "support/support.h"
#include "worldrender/env/daytime.h"
#include "worldrender/env/sky.h"
#include "worldrender/terrain/data/description.h"
#include "worldrender/terrain/draw/detailcache.h"
#include "worldrender/terrain/draw/lodcache.h"
#include "worldrender/terrain/draw/textures.h"
#include "worldrender/terrain/draw/view.h"
#include "worldrender/terrain/terrain.h"

// Metres as missions count them, height above the ground (or the water); degrees, 0 east, anticlockwise.
struct Eye {
    float x, y, above, heading, pitch;
};

// Sets up terrain, sky and environment on a device of its own, so that a test needs only SetHour,
// Look and Draw, in that order. Look and Draw both read envState, so a view made before SetHour
// keeps the fog distance of the earlier hour. Check ok first: it stays false when the device or
// the terrain description fails.
class IslandScene {
public:
    explicit IslandScene(int width = 1024, int height = 768) : layer(width, height), aspect(static_cast<float>(width) / static_cast<float>(height)) {
        test_UseContent();
        if (!layer.ok || !polytrn_LoadDescription("tarn", "tarn")) return;
        polytrn_Start(0, "", true);
        env_ResetTargets();
        env_StartMission();
        polytrn_SetOptions({});
        polytrn_LoadTextures();
        polytrn_CreateDetailTargets();
        lod_SetDetailFactor(1);
        sky_Load();
        sky_CreateBuffers();
        // Read from envState, so it has to follow the env calls above.
        sky_SetHeight(math_ToFloat(envState.SkyHeight.current));
        ok = true;
    }
    ~IslandScene() {
        sky_ReleaseBuffers();
        sky_Free();
        lod_ReleaseAll();
        polytrn_ReleaseDetailTargets();
        polytrn_FreeTextures();
        polytrn_Free();
    }

    void SetHour(float hour) {
        env_SetTimeOfDay(static_cast<int32_t>(hour * CLOCK_HOUR));
        for (int i = 0; i < 20; ++i) env_Tick();
    }

    TerrainViewParams Look(const Eye& eye) const {
        Fixed x = math_ToFixed(eye.x), y = math_ToFixed(eye.y);
        // The higher of ground and water counts, so an eye over the sea stands on the surface:
        // with the bottom at -10, water at 0 and above = 2, the camera is at 2.
        float ground = math_ToFloat(std::max(polytrn_GetGroundHeight(x, y), envState.waterLevel));
        float heading = eye.heading * 0.01745329f, pitch = eye.pitch * 0.01745329f;
        TerrainViewParams view{};
        // Mission x becomes z, mission y becomes -x, and height is y. Heading 0 therefore looks
        // along +z, which is east, and heading 90 along -x, which is north.
        view.camera = {-eye.y, ground + eye.above, eye.x};
        view.view = math_FloatLookAt({-std::sin(heading) * std::cos(pitch), std::sin(pitch), std::cos(heading) * std::cos(pitch)});
        // The look-at gets a direction only, so the camera's place is put in here: minus its dot
        // product with each column, which brings the camera to the origin.
        for (int i = 0; i < 3; ++i)
            view.view.m[3][i] = -(view.camera.x * view.view.m[0][i] + view.camera.y * view.view.m[1][i] + view.camera.z * view.view.m[2][i]);
        view.angle = 80;
        view.farDistance = math_ToFloat(env_GetFogDistance(false));
        return view;
    }

    void Draw(const TerrainViewParams& view) {
        polytrn_SetLightColors(envState.Sun.current, envState.Sky.current);
        polytrn_PrepareViewCounted(view);
        Mat4 projection{};
        // The angle is the horizontal one. At 80 degrees and 1024 by 768, width is 1 / tan 40 =
        // 1.19, and the height term is 1.19 * 1.33 = 1.59, about 64 degrees from top to bottom.
        float near = 0.2f, far = 1024, width = 1 / std::tan(view.angle * 0.5f * 0.01745329f);
        projection.m[0][0] = width, projection.m[1][1] = width * aspect;
        // Depth runs from 0 at near to 1 at far, and the 1 in the third row carries the distance
        // into w for the divide.
        projection.m[2][2] = far / (far - near), projection.m[2][3] = 1, projection.m[3][2] = -near * far / (far - near);
        GpuDevice& gpu = *Ghw::GetDevice();
        gpu.SetTransform(TS_VIEW, view.view);
        gpu.SetTransform(TS_PROJECTION, projection);
        Ghw::SetFogColor(envState.Fog.current);
        Ghw::SetFogRange(view.farDistance / 2, view.farDistance, true);
        Ghw::SetFogMode(0);
        Ghw::SetClearColor(envState.SkyFog.current);
        Ghw::BeginScene();
        Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
        sky_Draw(false, false);
        polytrn_DrawTerrain(view);
        Ghw::EndScene();
    }

    // Declared first, so it is destroyed last: the destructor above still has its device while it
    // releases buffers and textures.
    RealGhw layer;
    bool ok = false;

private:
    float aspect;
};
