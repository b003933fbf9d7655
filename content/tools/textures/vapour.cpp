/*
 * Paints smoke and fire pixel by pixel from layered noise, within the canvas's area. Both brushes
 * shape their alpha with Ease so that it reaches zero before the area's border. The flame ends by
 * premultiplying itself, so another paint_Premultiply on it would darken it again.
 */
#include "vapour.h"
#include <algorithm>
#include <cmath>

// `from` may be the larger, which makes the curve fall, but the two must differ.
static float Ease(float from, float to, float value) {
    float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}

// About -1 to 1; repeats at u and v of 1.
static float Turbulence(float u, float v, int across, int down, uint32_t seed) {
    // Each layer doubles the bumps and has 0.55 of the weight before it, with a seed of its own.
    float sum = 0, weight = 2;
    for (int layer = 0; layer < 4; ++layer, across *= 2, down *= 2, weight *= 0.55f)
        sum += weight *
               (paint_Noise(u * static_cast<float>(across), v * static_cast<float>(down), across, down, ++seed) - 0.5f);
    return sum;
}

// With u and v from 0 to 1 across the area.
template <typename Brush> static void Each(Canvas* canvas, Brush brush) {
    const Area& a = canvas->area;
    for (int y = std::max(0, -a.y); y < std::min(a.height, canvas->height - a.y); ++y)
        for (int x = std::max(0, -a.x); x < std::min(a.width, canvas->width - a.x); ++x)
            brush(canvas->At(a.x + x, a.y + y), (static_cast<float>(x) + 0.5f) / static_cast<float>(a.width),
                  (static_cast<float>(y) + 0.5f) / static_cast<float>(a.height));
}

void paint_Cloud(Canvas* canvas, Colour colour, float ragged, float relief, uint32_t seed) {
    Each(canvas, [&](Pixel& p, float u, float v) {
        // `out` is 0 in the centre and 1 at the middle of each side.
        float out = 2 * std::hypot(u - 0.5f, v - 0.5f), bulge = Turbulence(u, v, 4, 4, seed);
        float light = 1 - relief * (0.5f - std::clamp(bulge, -0.5f, 0.5f));
        p.colour = {colour.r * light, colour.g * light, colour.b * light};
        // Bulges push the first edge outwards; the second factor is 0 from 0.94 on, whatever the
        // noise does.
        p.alpha = Ease(0.95f, 0.1f, out - ragged * (bulge * 0.5f + 0.05f)) * Ease(0.94f, 0.7f, out);
    });
}

void paint_Flame(Canvas* canvas, Colour core, Colour rim, float phase) {
    constexpr float ROOT = 0.27f;    // where it is widest
    constexpr float COVER = 0.62f;   // light alone would be lost against a sunlit ground
    Each(canvas, [&](Pixel& p, float u, float v) {
        float up = std::max(v - ROOT, 0.0f) / (1 - ROOT), down = std::max(ROOT - v, 0.0f) / ROOT;
        // Subtracting the phase moves the noise from root to tip, and a whole phase brings it back
        // to its start. The sway grows with the distance from the root.
        float sway = Turbulence(u, v - phase, 3, 2, 11) * (0.06f + 0.28f * up);
        float aside = std::abs(u - 0.5f + sway) / (0.36f * (1 - 0.72f * up));
        float heat =
            1 - std::hypot(aside, down * 1.1f, up * 1.05f) + Turbulence(u, v - phase, 6, 2, 23) * (0.12f + 0.3f * up);
        float there = Ease(0, 0.35f, heat) * Ease(0.47f, 0.4f, std::max(std::abs(u - 0.5f), std::abs(v - 0.5f)));
        float hot = Ease(0.15f, 0.9f, heat);
        p.colour = {std::lerp(rim.r, core.r, hot), std::lerp(rim.g, core.g, hot), std::lerp(rim.b, core.b, hot)};
        p.alpha = there;
    });
    paint_Premultiply(canvas, COVER);
}

void paint_Premultiply(Canvas* canvas, float keptAlpha) {
    // Colours need the full alpha, so it is reduced last: alpha 0.5 with 0.62 kept halves the
    // colour and leaves 0.31.
    Each(canvas, [&](Pixel& p, float, float) {
        p.colour = {p.colour.r * p.alpha, p.colour.g * p.alpha, p.colour.b * p.alpha};
        p.alpha *= keptAlpha;
    });
}
