#include "worldrender/env/sky/surroundings.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/camera.h"
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/rules.h"
#include "world/terrain/ground.h"
#include "worldrender/env/sky/sky.h"
#include <algorithm>
#include <cmath>
#include <vector>

static constexpr int FACES = 6, REFRESH_FRAMES = 128;
static constexpr float DEGREE = 0.017453293f;

static int faces, frames;

struct GlowVertex {
    Vec3 position;
    uint32_t colour;
};

// Rings round the light's direction: a hard core, and a haze that ends at 40 degrees.
static void DrawGlow(Vec3 eye) {
    static constexpr float RINGS[] = {0, 1, 2, 3, 5, 8, 12, 18, 27, 40};
    constexpr int AROUND = 16;
    Mat4 towards = gsys_LookAlong(env_GetLightDirection());
    Vec3 light = env_GetLightDirection(), across{towards.m[0][0], towards.m[1][0], towards.m[2][0]};
    Vec3 up = math_Cross(light, across);
    auto vertex = [&](float degrees, int step) {
        float c = std::cos(degrees * DEGREE), s = std::sin(degrees * DEGREE);
        float turn = static_cast<float>(step) * 360 / AROUND * DEGREE;
        float level = std::min(1.0f, 1.4f * std::pow(c, 800.0f) + 0.08f * std::pow(c, 40.0f));
        uint32_t colour = 0xff000000;
        for (int shift : {0, 8, 16})
            colour |= std::min(255u, static_cast<uint32_t>(2 * level *
                                                           static_cast<float>(envState.Sun.current >> shift & 255)))
                      << shift;
        return GlowVertex{eye + (light * c + (across * std::cos(turn) + up * std::sin(turn)) * s) * 100, colour};
    };
    std::vector<GlowVertex> strip;
    for (size_t ring = 1; ring < std::size(RINGS); ++ring)
        for (int step = 0; step <= AROUND; ++step)
            for (float degrees : {RINGS[ring - 1], RINGS[ring]}) strip.push_back(vertex(degrees, step));

    GpuDevice& gpu = *Ghw::GetDevice();
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(2),
                        MODE_NO_DEPTH_WRITE | MODE_NO_DEPTH_TEST | MODE_NO_CULL | MODE_NO_LIGHTING);
    gpu.SetRenderState(RS_SRCBLEND, BLEND_ONE);
    gpu.SetRenderState(RS_DESTBLEND, BLEND_ONE);
    gpu.SetVertexShader(nullptr);
    gpu.SetFVF(FVF_XYZ | FVF_DIFFUSE);
    gpu.DrawPrimitiveUP(PT_TRIANGLESTRIP, static_cast<int>(strip.size()) - 2, strip.data(), sizeof(GlowVertex));
    Ghw::ResetStateCache();
}

// The sky alone, darker than the eye sees it, so that the glow stands out.
static void DrawFace(const Mat4& view, int size, Vec3 eye) {
    bool opened = Ghw::BeginScene() == 0;
    Ghw::SetClearColor(0xff000000 | envState.Fog.current);
    Ghw::SetClearDepth(FAR_DEPTH);
    Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    gsys_ResetFog();
    gsys_ResetRenderState();
    gsys_SetViewport(0, 0, size, size);
    gsys_SetCamera(view, 90, 1, 1);
    sky_Draw(false, false);
    gsys_ResetRenderState();
    gsys_DarkenScreen(size, size);
    DrawGlow(eye);
    if (opened) Ghw::EndScene();
}

static Vec3 Eye() {
    FixedVec eye = player_Local->pose.position;
    eye.z = std::max(eye.z + FIXED_ONE, polytrn_GetSampleHeight(eye.x, eye.y) + 10 * FIXED_ONE);
    return math_FixedToFloatVec(eye);
}

void surroundings_Update() {
    const GhwCaps& caps = gsys_State.caps;
    if (!player_Local || !gsys_Cubes.environment || !(caps.flags & CAPS_TRANSFORM_LIGHT) || !caps.cubeTextures) return;
    if (faces >= FACES && ++frames % REFRESH_FRAMES != 0) return;
    Vec3 eye = Eye();
    for (int i = 0; i < FACES; ++i, ++faces)
        gsys_UpdateEnvCubeMap(eye.x, eye.y, eye.z,
                              [eye](const Mat4& view, int, int size) { DrawFace(view, size, eye); });
    faces = FACES;
}

void surroundings_Invalidate() { faces = 0; }
