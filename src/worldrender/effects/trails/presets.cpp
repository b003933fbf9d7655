/*
 * Builds the looks of all trail types once, on the first request, and hands out references into
 * that table, which then stays unchanged. A few builder functions fill the colour and width lists,
 * whose index is a point's age in ticks. The number of colours thereby also sets how long a trail
 * is, while a short width list simply goes on with its last entry.
 */
#include "worldrender/effects/trails/presets.h"
#include "worldrender/effects/trails/trails.h"
#include <array>

static constexpr int RED = 16, GREEN = 8;   // shifts
static constexpr uint32_t SMOKE_GREY = 0xC0C0C0;

static TrailPreset Tracer(std::vector<uint32_t> colors) { return {.colors = std::move(colors), .widths = {0.02f}}; }

static TrailPreset FineTracer(int channel) {
    constexpr uint32_t POINTS = 32;
    TrailPreset preset{.colors = {0}, .widths = {0.006f}};
    for (uint32_t i = 1; i < POINTS; ++i) {
        // Fades evenly over 32 ticks, with one channel twice as bright as the others. For red, age
        // 1 gives 248 / 4 = 62, hence 0x7C3E3E, and age 31 gives 0x040202. The doubled channel
        // stays below 256, so nothing carries into its neighbour.
        uint32_t bright = (POINTS - i) * 256 / POINTS;
        preset.colors.push_back(bright / 4 * 0x10101 + (bright / 4 << channel));
    }
    return preset;
}

static TrailPreset HotAir(int channel) {
    TrailPreset preset{.smoke = true, .distorts = true};
    // Full alpha for four ticks, then fifteen steps from 0xF0 down to 0x10 and a last 0: 20 points
    // in all. For red the first step is 0xF0070000.
    preset.colors.assign(4, 0xFF000000 | 0x18u << channel);
    for (uint32_t left = 15; left > 0; --left) preset.colors.push_back(left << 28 | left / 2 << channel);
    preset.colors.push_back(0);
    preset.widths = {0.04f, 0.05f, 0.06f, 0.07f, 0.08f, 0.09f, 0.1f, 0.1f, 0.1f, 0.1f};
    return preset;
}

// `alpha` takes the age.
static TrailPreset Smoke(uint32_t points, float growth, float scaleU, float scaleV, uint32_t (*alpha)(uint32_t)) {
    constexpr int GROWING_TICKS = 32;
    TrailPreset preset{.fogs_to_black = false,
                       .smoke = true,
                       .material = TRAIL_SMOKY,
                       .end_color = SMOKE_GREY,
                       .scale_u = scaleU,
                       .scale_v = scaleV,
                       .scroll = 1};
    // `alpha` must stay within 255 for all ages below `points`. The end colour has alpha 0, so
    // edges and tail fade out without a change of grey.
    for (uint32_t i = 0; i < points; ++i) preset.colors.push_back(alpha(i) << 24 | SMOKE_GREY);
    // The width starts at 0 and grows for 31 ticks; with a growth of 0.0625 it ends at about 1.94
    // metres to each side.
    for (int i = 0; i < GROWING_TICKS; ++i) preset.widths.push_back(static_cast<float>(i) * growth);
    return preset;
}

static TrailPreset HotSmoke(float growth, float scaleU, float scaleV) {
    TrailPreset preset = Smoke(112, growth, scaleU, scaleV, [](uint32_t age) {
        // Unsigned, so the age may not pass 127. The 112 points end at 111, where 33 is left and
        // the alpha is 4; it starts at 254.
        uint32_t left = 255 - 2 * age;
        return left * left >> 8;
    });
    preset.distorts = true;
    return preset;
}

static TrailPreset ThinSmoke() {
    return Smoke(64, 1.0f / 128, 8, 4, [](uint32_t age) {
        uint32_t left = 255 - 3 * age;
        // The product just fits into 32 bits: at age 0 it is 192 * 255³, about 3.18 billion, and
        // the alpha 189. At age 63 it has fallen to 3.
        return 192 * left * left * left >> 24;
    });
}

// A beam's "oldest" point is at the weapon, so the old end is the bright one.
static TrailPreset Laser() {
    TrailPreset preset{.smoke = true,
                       .material = TRAIL_SMOKY_ADDED,
                       .end_color = 0xC04040,
                       .widths = {0.01f},
                       .scale_u = 2,
                       .scale_v = 2,
                       .scroll = 0.1f};
    // Alpha rises with age, from 0 to 6 * 31 = 186.
    for (uint32_t i = 0; i < 32; ++i) preset.colors.push_back(6 * i << 24 | 0xFF2020);
    return preset;
}

static auto BuildPresets() {
    // TRAIL_GREEN_FINE has to remain the highest type, as it sets the size of the array and the
    // upper limit in trail_GetPreset.
    std::array<TrailPreset, TRAIL_GREEN_FINE + 1> all;
    all[TRAIL_RED] = Tracer(
        {0, 0xE08080, 0xC08080, 0xA04040, 0x802020, 0x601010, 0x200000, 0x100000, 0x100000, 0x100000, 0x80000, 0});
    all[TRAIL_GREEN] =
        Tracer({0, 0x80A080, 0x808880, 0x407040, 0x205820, 0x104010, 0x1400, 0x800, 0x800, 0x800, 0x400, 0});
    all[TRAIL_SMOKE_WIDE] = HotSmoke(0.0625f, 1, 1);
    all[TRAIL_SMOKE] = HotSmoke(0.03125f, 2, 1.5f);
    all[TRAIL_SMOKE_THIN] = ThinSmoke();
    all[TRAIL_RED_SHORT] = Tracer({0, 0xE08080, 0xA04040, 0x200000, 0x100000, 0});
    all[TRAIL_GREEN_SHORT] = Tracer({0, 0x80A080, 0x407040, 0x1400, 0x800, 0});
    all[TRAIL_LASER] = Laser();
    all[TRAIL_HEAT_RED] = HotAir(RED);
    all[TRAIL_HEAT_GREEN] = HotAir(GREEN);
    all[TRAIL_RED_FINE] = FineTracer(RED);
    all[TRAIL_GREEN_FINE] = FineTracer(GREEN);
    return all;
}

const TrailPreset& trail_GetPreset(int type) {
    static const auto presets = BuildPresets();
    // Any number out of range gets the look of TRAIL_RED, so the index can't leave the array.
    return presets[static_cast<std::size_t>(type >= TRAIL_RED && type <= TRAIL_GREEN_FINE ? type : TRAIL_RED)];
}
