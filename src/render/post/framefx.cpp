/*
 * Lays full-screen effects over the frame by sending copies of it through small targets.
 * framefx_Apply checks the settings, has the back buffer copied and reduced into frameFx.a, and
 * hands over to the effect for the kind; the glow fills that target from the alternate buffer
 * instead. An effect describes each step as a FrameFxPass and alternates between frameFx.a and
 * frameFx.b, so that no step reads what it writes; a step without a destination goes to the frame.
 * The targets are shared and overwritten, so every effect that reads them needs a fresh copy.
 * framefx_ApplyLate skips the reduction, as its effects do not read the small targets.
 */
#include "render/post/framefx.h"
#include "core/log/assert.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "platform/system/timer.h"
#include "render/post/passes.h"
#include "world/sim/view/camera.h"
#include "worldrender/effects/stages.h"
#include "worldrender/effects/trails/ribbons.h"
#include "worldrender/particles/draw/passes.h"
#include <algorithm>
#include <cmath>
#include <random>

namespace {

constexpr float HALF_TEXEL = 0.5f / SMALL_TARGET;
constexpr float SHARE = 1.0f / SMALL_TARGET;   // a texel of the small targets

// What the blending materials take as their alpha.
void SetAlpha(float alpha) {
    // All materials share register 0, so the value holds until the next call and must be set
    // before the transfer that reads it.
    const float constant[4] = {0, 0, 0, alpha};
    Ghw::GetDevice()->SetPixelShaderConstantF(0, constant, 1);
}

// The usual settings; effects change single fields of the result before they transfer it.
FrameFxPass Pass(GTexRT* from, GTexRT* to, FxMaterial material, FxShape shape, float radius) {
    return {.source = from,
            .texel = HALF_TEXEL,
            .destination = to,
            .material = material,
            .shape = shape,
            .radius = radius,
            .aspect = true};
}

bool AirShimmers() { return ptl_HasDistortEffects() || trail_AnySecondPass(); }

// Hot air shows a blurred copy of what lies behind it, moved about.
void Heat() {
    FrameFxPass blur = Pass(frameFx.a, frameFx.b, FX_DOWN, SHAPE_TAPS, 0.0027617188f);
    static std::minstd_rand random;
    // The angle follows the clock with a jitter of 0 to 15 degrees: at 1000 ms it lies between 500
    // and 515, which becomes 140 to 155. The blur thus never settles into a fixed pattern.
    blur.angle = static_cast<int>((time_TickMs() / 2 + (random() & 15)) % 360);
    SetAlpha(0.99f);
    framefx_Transfer(blur);
    Mat4& matrix = Ghw::textureMatrices[SCENE_COPY_MATRIX];
    matrix = gsys_Camera.projection;
    // Turns the projection into one that yields texture coordinates: -1 to 1 becomes 0 to 1, with
    // y reversed as textures run downwards. 0.501953125 is 0.5 + 1/512, half a texel at a width of
    // 256. The third column repeats w for the division.
    for (auto& row : matrix.m) {
        float w = row[3];
        row[0] = 0.5f * row[0] + 0.501953125f * w;
        row[1] = -0.5f * row[1] + 0.501953125f * w;
        row[2] = w;
    }
    Ghw::textureSlots[SCENE_COPY_SLOT] = frameFx.a;
    ptl_DrawDistortPass(matrix);
    Ghw::ResetStateCache();
    // The particles have read the reduced picture; the trails read the blurred one, so the slot
    // must change between the two calls.
    Ghw::textureSlots[SCENE_COPY_SLOT] = frameFx.b;
    trail_DrawSecondPass();
    gsys_DisableLighting();
    Ghw::ResetStateCache();
    gsys_ResetRenderState();
}

// Below 0.5 the reduced picture is mixed in, from then on it replaces the frame and is blurred
// more and more. Strength 0.25 gives an alpha of 127 and a constant of 0.5; strength 1 gives a
// radius of half a texel, and 2.5 or more gives two.
void Damage(float strength) {
    bool strong = strength >= 0.5f;
    FrameFxPass pass = Pass(frameFx.a, /*to=*/nullptr, strong ? FX_DOWN : FX_BLEND, SHAPE_TAPS, 0);
    if (strong)
        pass.radius = std::min(strength - 0.5f, 2.0f) * SHARE, pass.angle = 60;
    else
        pass.alpha = static_cast<int>(strength * 510);
    SetAlpha(strong ? 0.99f : 2 * strength);
    framefx_Transfer(pass);
    if (!strong || frameFx.shaders) return;
    pass.material = FX_BLEND;   // with half as many taps it takes a second one, across
    pass.alpha = 128;
    pass.angle = 150;
    framefx_Transfer(pass);
}

void Glow() {
    // The order counts: the sources must be drawn before they are copied, and if either fails the
    // frame stays as it was.
    if (!framefx_RenderGlowSources() || framefx_CopyAltBuffer() != 0) return;
    FrameFxPass down = Pass(frameFx.a, frameFx.b, FX_GLOW_ADD, SHAPE_LINE, SHARE);
    // Two lines, at 90 and 270 degrees, blur up and down; the next pass does the same at 0 and
    // 180. Two narrow passes in turn spread the light over an area.
    down.count = 2;
    down.angle = 90;
    down.angleStep = 180;
    framefx_Transfer(down);
    FrameFxPass across = down;
    across.source = frameFx.b;
    across.destination = frameFx.a;
    across.angle = 0;
    across.aspect = false;
    framefx_Transfer(across);
    SetAlpha(0.5f);
    FrameFxPass over = Pass(frameFx.a, /*to=*/nullptr, FX_AVERAGE_ADD, SHAPE_TAPS, 0.0027621093f);
    over.angle = 45;
    over.aspect = false;
    framefx_Transfer(over);
}

// Rays from all that is bright; they turn with the view.
void Streaks() {
    FrameFxPass bright = Pass(frameFx.a, frameFx.b, FX_GLOW_WEIGHT, SHAPE_TAPS, HALF_TEXEL);
    bright.angle = 60;
    framefx_Transfer(bright);
    FrameFxPass rays = Pass(frameFx.b, frameFx.a, FX_GLOW_ADD, SHAPE_LINE, 3 * HALF_TEXEL);
    rays.count = 4;
    // Yaw is shifted down before the multiplication, which would otherwise overflow. A quarter
    // turn gives 16384 * 720 >> 16 = 180, so the rays turn twice as fast as the view, and a full
    // turn brings them back without a jump.
    rays.angle = ((cam_View.pose.yaw >> 16) * 720 >> 16) + 30;
    rays.angleStep = 90;
    rays.aspect = false;
    framefx_Transfer(rays);
    SetAlpha(0.5f);
    FrameFxPass over = Pass(frameFx.a, /*to=*/nullptr, FX_AVERAGE_ADD, SHAPE_TAPS, 0.00234375f);
    over.angle = 60;
    over.aspect = false;
    framefx_Transfer(over);
}

// The farther it runs, the more passes it takes without gaps.
void Death(float strength) {
    GTexRT* from = frameFx.a;
    // Each step reads what the last one wrote. After the step to the frame `from` is null, so that
    // step must come last.
    auto step = [&](GTexRT* to, float share) {
        framefx_Transfer(Pass(from, to, to ? FX_DOWN : FX_BOX, SHAPE_RADIAL, strength * share * SHARE));
        from = to;
    };
    // Each pass reaches four times as far as the one before: strength 8 takes 0.5, 2 and 8 texels,
    // strength 4 takes 1 and 4. Below 2 a single pass is enough.
    if (strength >= 8) {
        step(frameFx.b, 0.0625f);
        step(frameFx.a, 0.25f);
    } else if (strength >= 2) {
        step(frameFx.b, 0.25f);
    }
    step(nullptr, 1);
}

void Edges(float strength) {
    // Zero and negative strengths give no blur and never reach the root. Strength 0.25 gives 0.5,
    // hence a radius of 1.75 half texels; from 1 on it stays at 3.
    float blur = strength > 0 ? std::min(std::sqrt(strength), 1.0f) : 0;
    SetAlpha(blur);
    FrameFxPass pass = Pass(frameFx.a, /*to=*/nullptr, FX_BLEND, SHAPE_EDGES, (2.5f * blur + 0.5f) * HALF_TEXEL);
    pass.texel = HALF_TEXEL / 2;
    framefx_Transfer(pass);
}

void Scanlines(uint32_t color) {
    framefx_Transfer({.source = frameFx.scanlines,
                      .texel = 1 / 128.0f,
                      .destination = nullptr,
                      .material = FX_SCANLINES,
                      .shape = SHAPE_NOISE,
                      .color = color});
}

void Thermal() {
    // Reads the full copy, not the reduced one. The side is taken as at least 1 to avoid a
    // division by zero.
    FrameFxPass pass{.source = frameFx.copy,
                     .texel = 0.5f / static_cast<float>(std::max(frameFx.copySide, 1)),
                     .destination = nullptr,
                     .material = FX_THERMAL,
                     .shape = SHAPE_TAPS};
    if (frameFx.shaders)
        pass.radius = 1 / 1024.0f, pass.angle = 30;
    else
        Ghw::SetTextureFactor(0xFF502060);
    framefx_Transfer(pass);
    // Drawn last, since the thermal picture would cover the lines.
    Scanlines(frameFx.shaders ? 0x808080 : 0x308030);
}

}   // namespace

void framefx_Apply(int kind, float strength) {
    ASSERT(kind >= POST_HEAT && kind <= POST_EDGES);
    int level = game_Video.fbeffects_level;
    if (level <= 0 || frameFx.off || !Ghw::GetDevice()) return;
    // Tested before the copy, so that a frame without shimmering air does not pay for one.
    if (kind == POST_HEAT && (level < 2 || !AirShimmers())) return;
    if (kind == POST_GLOW && !frameFx.glowOff) {
        if (frameFx.shaders) Glow();
        return;
    }
    if (framefx_CopyBackBuffer(true) != 0) return;
    // Damage also has a form without shaders, so it runs before the test that ends the others.
    if (kind == POST_DAMAGE) Damage(strength);
    if (!frameFx.shaders) return;
    switch (kind) {
    case POST_HEAT:
        Heat();
        break;
    case POST_STREAKS:
        Streaks();
        break;
    case POST_DEATH:
        Death(strength);
        break;
    case POST_EDGES:
        Edges(strength);
        break;
    }
}

void framefx_ApplyLate(int kind, float) {
    if (frameFx.off || kind == 0 || !Ghw::GetDevice()) return;
    // The lines do not read the frame, so no copy is made.
    if (kind == POST_MONITOR) return Scanlines(0x808080);
    if (framefx_CopyBackBuffer(false) == 0 && kind == POST_THERMAL) Thermal();
}
