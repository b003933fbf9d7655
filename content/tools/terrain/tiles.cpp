#include "island.h"

// Cobbles, concrete, a landing place, planks.
std::vector<uint32_t> island_TileStrip() {
    constexpr int CELL = 64, CELLS = 4;
    std::vector<uint32_t> pixels(CELL * CELL * CELLS);
    for (int y = 0; y < CELL; ++y)
        for (int x = 0; x < CELL * CELLS; ++x) {
            int cell = x / CELL, cx = x % CELL;
            float grain = Random(x, y, 9) - 0.5f, broad = Noise(x / 9.0f, y / 9.0f, 11),
                  light = 1 + 0.10f * grain + 0.10f * broad;
            float r = 150, g = 144, b = 132;
            if (cell == 0) {
                light *= 0.98f + 0.2f * Noise(x / 5.0f, y / 5.0f, 12);   // the stones stand in the rock's picture
                r = 156, g = 146, b = 128;
            } else if (cell == 3) {
                light *= (y % 5 == 0 ? 0.6f : 1) * (0.85f + 0.25f * Random(y / 5, cx / 32, 13));
                r = 140, g = 116, b = 86;
            } else {
                if (y % 32 == 0 || cx % 32 == 0) light *= 0.8f;
                // A ring round an H, in broad strokes: the ground's pictures have two texels a metre at best.
                float across = std::abs(cx - 31.5f), down = std::abs(y - 31.5f), ring = std::hypot(across, down);
                bool letter = down < 13 && across < 11 && (across > 5 || down < 3);
                if (cell == 2 && (std::abs(ring - 26) < 3 || letter)) r = 222, g = 216, b = 196;
            }
            auto byte = [light](float v) { return static_cast<uint32_t>(std::clamp(v * light, 0.0f, 255.0f)); };
            pixels[y * CELL * CELLS + x] = 0xff000000 | byte(r) << 16 | byte(g) << 8 | byte(b);
        }
    return pixels;
}
