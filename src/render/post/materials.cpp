// The materials, targets and shaders of the effects on the finished picture.
#include "gfx/ghw/device/device.h"
#include "gfx/system/gsys.h"
#include "render/post/framefx.h"
#include "render/post/passes.h"
#include <random>

namespace {

// What all of them begin with: four taps of the source. Each sum stays within 0 to 1 before the next, as the looks were
// made for.
constexpr char TAPS[] = R"(
struct Taps {
    vec4 a, b, c, d;
};
Taps readTaps() {
    return Taps(texture(s0, coord[0].xy), texture(s1, coord[1].xy), texture(s2, coord[2].xy), texture(s3, coord[3].xy));
}
vec3 average(Taps t) { return (t.a.rgb + t.b.rgb + t.c.rgb + t.d.rgb) * 0.25; }
vec3 weightedSum(Taps t, vec4 weight) {
    vec3 sum = clamp(t.b.rgb * weight.y + t.a.rgb * weight.x, 0.0, 1.0);
    sum = clamp(t.c.rgb * weight.z + sum, 0.0, 1.0);
    return clamp(t.d.rgb * weight.w + sum, 0.0, 1.0);
}
)";

constexpr char DOWN[] = R"(
vec4 pixel() {
    vec3 seen = average(readTaps());
    float light = dot(seen, vec3(0.2, 0.3, 0.1));
    return vec4(seen, light * light);
}
)";
constexpr char AVERAGE[] = R"(
vec4 pixel() { return vec4(average(readTaps()), c[0].a); }
)";
constexpr char BOX[] = R"(
vec4 pixel() { return vec4(average(readTaps()), diffuse.a); }
)";
constexpr char GLOW_WEIGHT[] = R"(
vec4 pixel() {
    Taps t = readTaps();
    return vec4(weightedSum(t, vec4(t.a.a, t.b.a, t.c.a, t.d.a)) - 0.0625, diffuse.a);
}
)";
constexpr char WEIGHTED[] = R"(
vec4 pixel() { return vec4(weightedSum(readTaps(), vec4(0.5, 0.46, 0.35, 0.19)), diffuse.a); }
)";
// The picture has no temperatures: what is dark in it counts as warm, and shines green to white.
constexpr char THERMAL[] = R"(
vec4 pixel() {
    Taps t = readTaps();
    vec3 seen = mix(mix(mix(t.a.rgb, t.b.rgb, 0.5), t.c.rgb, 0.333), t.d.rgb, 0.25);
    float heat = dot(1.0 - seen, vec3(0.3, 0.6, 0.1));
    return vec4(heat * heat, heat + 0.05, heat * heat, 1.0);
}
)";

constexpr GhwBlend OPAQUE{BLEND_ONE, BLEND_ZERO, 0}, OVER{BLEND_SRCALPHA, BLEND_INVSRCALPHA, 1},
    ADDED{BLEND_ONE, BLEND_ONE, 1}, ADDED_BY_ALPHA{BLEND_SRCALPHA, BLEND_ONE, 1},
    TWICE_THE_PRODUCT{BLEND_DESTCOLOR, BLEND_SRCCOLOR, 1};

constexpr GhwStage Stage(int op, int arg1, int arg2, int arg0 = 0) {
    return {TOP_SELECTARG1, 0, TA_DIFFUSE, TA_CURRENT, op, arg0, arg1, arg2, 0};
}

struct Recipe {
    GhwBlend blend;
    const char* shader;   // behind TAPS; null: the stages do
    int stages;           // of the simple form; 0: there is none
    GhwStage stage[2];
};
constexpr GhwStage PLAIN = Stage(TOP_SELECTARG1, TA_TEXTURE, TA_CURRENT),
                   MIX = Stage(TOP_LERP, TA_CURRENT, TA_TEXTURE, TA_DIFFUSE);
constexpr Recipe RECIPES[FX_MATERIALS] = {
    {OPAQUE, DOWN, 2, {PLAIN, MIX}},
    {OVER, AVERAGE, 2, {PLAIN, MIX}},
    {OPAQUE, GLOW_WEIGHT, 0, {}},
    {ADDED, WEIGHTED, 0, {}},
    {ADDED_BY_ALPHA, AVERAGE, 0, {}},
    {OVER, BOX, 0, {}},
    {OPAQUE, THERMAL, 2, {Stage(TOP_MODULATE, TA_TEXTURE, TA_DIFFUSE), Stage(TOP_DOTPRODUCT3, TA_CURRENT, TA_TFACTOR)}},
    {TWICE_THE_PRODUCT, nullptr, 1, {Stage(TOP_MODULATE2X, TA_TEXTURE, TA_DIFFUSE)}},
};

GMaterial* Create(const Recipe& recipe) {
    GhwStageSetup setup{};
    setup.blend = recipe.blend;
    setup.count = recipe.stages;
    std::copy(std::begin(recipe.stage), std::end(recipe.stage), setup.stage);
    if (recipe.shader && frameFx.shaders) {
        std::string text = std::string(TAPS) + recipe.shader;
        if (!Ghw::CreateShader(GpuShaderKind::Pixel, text, &setup.pixelShader, "post effects")) return nullptr;
    } else if (recipe.stages == 0) {
        return nullptr;
    }
    return Ghw::CreateCustomSlotMaterial(SOURCE_SLOT, SOURCE_SLOT, SOURCE_SLOT, SOURCE_SLOT, &setup, MODE_NO_CULL);
}

GTexture* CreateScanlines() {
    constexpr int SIZE = 64;
    std::minstd_rand random;
    std::vector<uint32_t> pixels;
    for (int row = 0; row < SIZE; ++row)
        for (int column = 0; column < SIZE; ++column) {
            auto noise = static_cast<uint32_t>(random() >> 2) % 24;
            pixels.push_back((row % 2 ? 128 + noise : 96) * 0x01010101);
        }
    return Ghw::CreateTexture("ffscan", pixels.data(), PIXELS_A8R8G8B8, SIZE, SIZE, 0);
}

int PowerBelow(int size) {
    int power = 1;
    while (power * 2 < size) power *= 2;
    return power;
}

GTexRT* CreateTarget(int width, int height) {
    GTexRT* target = Ghw::CreateTargetEx(width, height, /*withDepth=*/false);
    target->SetFlags(TEX_CLAMP);
    return target;
}

}   // namespace

FrameFxState frameFx;

void framefx_Init() {
    GhwCaps caps{};
    Ghw::GetEffectiveCaps(&caps);
    FrameFxState& fx = frameFx;
    fx.shaders = caps.flags & CAPS_PIXEL_SHADERS;
    fx.off = fx.glowOff = false;
    fx.failedBackBuffers = fx.failedSurfaces = fx.failedCopies = fx.pointRetries = fx.failedSelections = 0;
    fx.filter = TEXF_LINEAR;
}

void framefx_CreateTargets() {
    framefx_DestroyTargets();
    if (!Ghw::GetDevice()) return;
    framefx_RestoreAltBuffer();
    const GpuPresentation& screen = Ghw::device.presentation;
    int width = PowerBelow(screen.width), height = PowerBelow(screen.height);
    frameFx.copySide = std::min(width, height);
    frameFx.copy = CreateTarget(width, height);
    frameFx.a = CreateTarget(SMALL_TARGET, SMALL_TARGET);
    frameFx.b = CreateTarget(SMALL_TARGET, SMALL_TARGET);
}

void framefx_DestroyTargets() {
    framefx_ReleaseAltBuffer();
    for (GTexRT** target : {&frameFx.copy, &frameFx.a, &frameFx.b}) {
        if (*target) Ghw::FreeTarget(*target);
        *target = nullptr;
    }
}

void framefx_RestoreVertexBuffer() {
    constexpr uint32_t VERTICES = 100;
    if (frameFx.shaders)
        frameFx.vertices.Init(FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX4, 52, VERTICES);
    else
        frameFx.vertices.Init(FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX2, 36, VERTICES);
}
void framefx_ReleaseVertexBuffer() { frameFx.vertices.Release(); }

void framefx_LoadShaders() {
    framefx_UnloadShaders();
    if (!Ghw::GetDevice()) return;
    for (int i = 0; i < FX_MATERIALS; ++i) frameFx.materials[i] = Create(RECIPES[i]);
    frameFx.scanlines = CreateScanlines();
}
void framefx_UnloadShaders() {
    for (GMaterial*& material : frameFx.materials) {
        if (material) Ghw::FreeMaterial(material);
        material = nullptr;
    }
    if (frameFx.scanlines) Ghw::FreeTexture(frameFx.scanlines);
    frameFx.scanlines = nullptr;
}
