// The sun's glow in the environment cube: a sphere round the camera that shows the specular cube, turned so that its
// highlight lies towards the light.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/camera.h"
#include "gfx/system/cubes.h"
#include "world/env/daytime.h"
#include "worldrender/env/sky/celestial.h"
#include <cmath>
#include <vector>

static constexpr int HALF_RINGS = 20, AROUND = 21;   // the last vertex of a ring repeats its first
static constexpr float RADIUS = 100;                 // metres
static constexpr int SLOT_CUBE = 1;

struct GlowVertex {
    Vec3 position, normal, coordinates;
};
static constexpr uint32_t THREE_COORDINATES = 1 << 16;
static constexpr uint32_t GLOW_FORMAT = FVF_XYZ | FVF_NORMAL | FVF_TEX1 | THREE_COORDINATES;

// Drawn six times in 128 frames, so the mesh needs no buffers of the device, and nothing after a reset.
static struct {
    std::vector<GlowVertex> vertices;
    std::vector<uint16_t> indices;
    GMaterial* material = nullptr;
} glow;

// Two caps, each from its pole to the equator; a seam through the sphere joins the poles.
static void BuildSphere() {
    for (int ring = -HALF_RINGS; ring <= HALF_RINGS; ++ring)
        for (int step = 0; step < AROUND; ++step) {
            float out = RADIUS / HALF_RINGS * static_cast<float>(ring), angle = static_cast<float>(step) * 0.31415927f;
            float up = std::sqrt(RADIUS * RADIUS - out * out);
            Vec3 at{out * std::sin(angle), ring < 1 ? -up : up, out * std::cos(angle)};
            glow.vertices.push_back({at, math_Normalize(at), at});
        }
    for (int ring = 0; ring < 2 * HALF_RINGS; ++ring)
        for (int quad = 0; quad < AROUND - 1; ++quad)
            for (int offset : {0, AROUND + 1, AROUND, 0, 1, AROUND + 1})
                glow.indices.push_back(static_cast<uint16_t>(AROUND * ring + quad + offset));
}

void celestial_LoadMedia() {
    celestial_FreeMedia();
    if (!Ghw::GetDevice()) return;
    BuildSphere();
    GhwStageSetup setup{};
    setup.count = 1;
    setup.blend = {BLEND_ONE, BLEND_ONE, 1};
    setup.stage[0] = {TOP_SELECTARG1, 0, TA_TEXTURE, TA_CURRENT, TOP_MODULATE2X, 0, TA_TEXTURE, TA_TFACTOR, 0};
    glow.material = Ghw::CreateCustomSlotMaterial(SLOT_CUBE, 0, 0, 0, &setup, 0);
}

void celestial_FreeMedia() {
    Ghw::FreeMaterial(glow.material);
    glow = {};
}

void celestial_DrawSunGlow(uint32_t colour) {
    if (!glow.material) return;
    GpuDevice& gpu = *Ghw::GetDevice();
    Vec3 eye = gsys_CameraPosition();
    gpu.SetTransform(TS_WORLD, math_MulFloatMatrix(math_InvertFloatMatrix(gsys_LookAlong(env_GetLightDirection())),
                                                   math_FloatTranslation(eye.x, eye.y, eye.z)));
    Ghw::textureSlots[SLOT_CUBE] = gsys_Cubes.specular;
    Ghw::SelectMaterial(glow.material, MODE_OVER_ALL | MODE_NO_CULL | MODE_NO_LIGHTING);
    gpu.SetRenderState(RS_TEXTUREFACTOR, colour);
    gpu.SetVertexShader(nullptr);
    gpu.SetFVF(GLOW_FORMAT);
    gpu.DrawIndexedPrimitiveUP(PT_TRIANGLELIST, 0, static_cast<int>(glow.vertices.size()),
                               static_cast<int>(glow.indices.size()) / 3, glow.indices.data(), glow.vertices.data(),
                               sizeof(GlowVertex));
    Ghw::textureSlots[SLOT_CUBE] = nullptr;
    gpu.SetTransform(TS_WORLD, math_FloatIdentity());
    Ghw::ResetStateCache();
}
