/*
 * Measures fill rate by drawing large four-texture quads into an off-screen target and timing how
 * long the GPU takes to finish them. The constructor makes the resources, Draw submits one row of
 * quads and waits behind a fence, and MeasureSpeed repeats that with growing rows inside a fixed
 * time budget.
 */
#include "gfx/ghw/machine/speed.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/machine/adapter.h"
#include "gfx/ghw/material/material.h"
#include <algorithm>
#include <chrono>

static constexpr char SURFACE[] = R"(
vec4 pixel() {
    vec2 at = coord[0].xy;
    vec4 tile = texture(s0, at);
    vec3 weight = texture(s1, at * 0.5).rgb;
    float detail = dot(texture(s2, at * 7.0).rgb, weight);
    return vec4(4.0 * tile.rgb * detail * texture(s3, at * 3.0).rgb, tile.a);
}
)";

Ghw::SpeedTest::SpeedTest() {
    constexpr int EDGE = 512;
    std::vector<uint32_t> pixels(EDGE * EDGE);
    uint32_t noise = 1;
    // Unsigned arithmetic wraps, so this fills the texture with the same noise on every run.
    for (uint32_t& pixel : pixels) pixel = noise = noise * 1664525 + 1013904223;
    texture_ = CreateTexture("speed", pixels.data(), PIXELS_A8R8G8B8, EDGE, EDGE, TEX_MIPPED);
    GhwStageSetup setup{};
    setup.count = 4;
    setup.blend = {BLEND_SRCALPHA, BLEND_INVSRCALPHA, 1};
    // If the shader fails, material_ stays null and Draw returns false, which MeasureSpeed turns
    // into 0.
    if (CreateShader(GpuShaderKind::Pixel, SURFACE, &setup.pixelShader, "speed test"))
        material_ = CreateCustomMaterial4(texture_, texture_, texture_, texture_, &setup, 0);
    target_ = CreateTargetEx(SIDE, SIDE, /*withDepth=*/false);
}

Ghw::SpeedTest::~SpeedTest() {
    FreeMaterial(material_);
    FreeTexture(texture_);
    FreeTarget(target_);
}

bool Ghw::SpeedTest::Draw(int quads, int milliseconds) {
    if (!material_ || SelectTarget(target_, 0, 1) != 0) return false;
    bool opened = BeginScene() == 0;
    SelectMaterial(material_, MODE_OVER_ALL | MODE_NO_LIGHTING);
    // Each quad covers the whole target, which is why the speed counts SIDE x SIDE pixels for it.
    for (; opened && quads > 0; --quads) DrawQuad({0, 0, 2, 2}, {0, 0, SIDE, SIDE});
    if (opened) EndScene();
    DeselectTarget(target_);
    IssueGpuFence();
    return opened && WaitForGpu(milliseconds) != 0;
}

double Ghw::MeasureSpeed() {
    if (softwarePassesAsCard) return 10e9;   // of a usual card
    using Clock = std::chrono::steady_clock;
    auto since = [](Clock::time_point from) {
        return std::chrono::duration<double, std::milli>(Clock::now() - from).count();
    };
    constexpr int WARM_UP = 50, ALL = 100;   // milliseconds
    constexpr int MOST = 64;                 // quads in a row
    SpeedTest test;
    if (!test.Draw(1, WARM_UP)) return 0;
    // Cards rest at a low clock and take some time to leave it: the best of several rows counts.
    double best = 0, last = 0;   // quads in a millisecond; the last row's milliseconds
    auto start = Clock::now();
    // A doubled row may take twice as long as the last, so it starts only if that still fits.
    for (int quads = 4; since(start) + 2 * last < ALL; quads = std::min(2 * quads, MOST)) {
        auto row = Clock::now();
        // An unfinished row is not counted; the best of the earlier ones stands.
        if (!test.Draw(quads, ALL - static_cast<int>(since(start)))) break;
        last = since(row);
        best = std::max(best, quads / last);
    }
    // For example, 64 quads in 8 ms are 8 a millisecond, or about 8.4 billion pixels a second.
    double speed = best * 1000 * SpeedTest::SIDE * SpeedTest::SIDE;
    LogF("Draws %.0f million pixels a second\n", speed / 1e6);
    return speed;
}
