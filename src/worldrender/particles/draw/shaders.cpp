#include "worldrender/particles/draw/shaders.h"
#include "game/ticks.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/machine/caps.h"
#include <cmath>

ParticleShaders ptl_Shaders;

enum Register { TO_CLIP = 0, FOG = 5, WOBBLE = 8, TO_SCENE = 16 };   // of the vertex shaders

static const std::string VERTEX_COMMON = R"(
void plain() {
    oPosition = transformed(position, 0);
    oCoord[0] = coord[0];
    oFog = c[5].z - (oPosition.z - c[5].x) * c[5].y;
}
)";

static constexpr const char* PLAIN_VERTEX = "void vertex() { plain(); }\n";

static constexpr const char* DISTORT_VERTEX = R"(
void vertex() {
    plain();
    vec4 scene = transformed(position, 16);
    oCoord[1] = vec4(c[8].xy * diffuse.a, scene.x / scene.z, 1.0);
    oCoord[2] = vec4(c[8].yz * diffuse.a, scene.y / scene.z, 1.0);
}
)";

static constexpr const char* DISTORT_PIXEL = R"(
vec4 pixel() {
    vec4 page = texture(s0, coord[0].xy);
    vec3 normal = bx2(page).xyz;
    vec3 scene = texture(s2, vec2(dot(coord[1].xyz, normal), dot(coord[2].xyz, normal))).rgb;
    return vec4(scene, diffuse.a * page.a);
}
)";

static bool Create(GpuShaderKind kind, const std::string& text, GpuShaderRef* shader) {
    return Ghw::CreateShader(kind, text, shader, "particle shader");
}

void ptl_CreateShaders() {
    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    if (!(caps.flags & CAPS_VERTEX_SHADERS) || !(caps.flags & CAPS_PIXEL_SHADERS)) return;
    bool made = Create(GpuShaderKind::Vertex, VERTEX_COMMON + PLAIN_VERTEX, &ptl_Shaders.plain_vertex) &&
                Create(GpuShaderKind::Vertex, VERTEX_COMMON + DISTORT_VERTEX, &ptl_Shaders.distort_vertex) &&
                Create(GpuShaderKind::Pixel, DISTORT_PIXEL, &ptl_Shaders.distort_pixel);
    if (!made) ptl_ReleaseShaders();
}

void ptl_ReleaseShaders() { ptl_Shaders = {}; }

static void SendTransposed(Register first, const Mat4& matrix) {
    Mat4 transposed;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) transposed.m[row][column] = matrix.m[column][row];
    Ghw::GetDevice()->SetVertexShaderConstantF(first, transposed.Data(), 4);
}

void ptl_SetViewConstants() {
    GpuDevice& gpu = *Ghw::GetDevice();
    Mat4 projection = gpu.GetTransform(TS_PROJECTION);
    SendTransposed(TO_CLIP, math_MulFloatMatrix4(gpu.GetTransform(TS_VIEW), projection));
    auto clipDepth = [&](float metres) { return projection.m[2][2] * metres + projection.m[3][2]; };
    auto [start, end] = Ghw::GetFogRange();
    float depth = clipDepth(end) - clipDepth(start);
    const float fog[4] = {clipDepth(start), depth != 0 ? 1 / depth : 0, 1, end != 0 ? 6 / end : 0};
    gpu.SetVertexShaderConstantF(FOG, fog, 1);
}

void ptl_SetDistortionConstants(const Mat4& viewToScene) {
    constexpr float REACH = 0.01953125f;   // of the picture's width
    constexpr double RADIANS_PER_SECOND = 4;
    GpuDevice& gpu = *Ghw::GetDevice();
    SendTransposed(TO_SCENE, math_MulFloatMatrix4(gpu.GetTransform(TS_VIEW), viewToScene));
    double turn = RADIANS_PER_SECOND * game_StepTicks / TICKS_PER_REAL_SECOND;   // stands still in a pause
    auto sine = static_cast<float>(std::sin(turn)), cosine = static_cast<float>(std::cos(turn));
    const float wobble[4] = {REACH * sine, REACH * cosine, -REACH * sine, 0};
    gpu.SetVertexShaderConstantF(WOBBLE, wobble, 1);
}
