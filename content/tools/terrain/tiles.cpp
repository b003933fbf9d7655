// Draws the tiles of made ground, such as roads and landing places, and says how much of a tile they cover.
#include "island.h"

float island_TileCover(int type, float right, float down) {
    constexpr float TILE = 16, ROUND = 5;   // metres
    float ragged = 0.9f * Noise(right / 1.5f, down / 1.5f, 15) +
                   0.25f * (Random(static_cast<int>(4 * right), static_cast<int>(4 * down), 16) - 0.5f);
    if (type == TILE_LANDING) return Smooth(0.4f, 1.3f, std::min({right, down, TILE - right, TILE - down}) + ragged);
    if (type != TILE_COBBLES) return 1;
    bool corner = right < ROUND && down < ROUND;
    float inside = corner ? ROUND - std::hypot(ROUND - right, ROUND - down) : std::min(right, down);
    return Smooth(0.5f, 2.2f, inside + ragged);
}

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
            if (cell == TILE_COBBLES) {
                light *= 0.98f + 0.2f * Noise(x / 5.0f, y / 5.0f, 12);   // the stones stand in a picture of their own
                r = 156, g = 146, b = 128;
            } else if (cell == TILE_PLANKS) {
                light *= (y % 5 == 0 ? 0.6f : 1) * (0.85f + 0.25f * Random(y / 5, cx / 32, 13));
                r = 140, g = 116, b = 86;
            } else {
                if (y % 32 == 0 || cx % 32 == 0) light *= 0.8f;
                // A ring round an H, in broad strokes: the ground's pictures have two texels a metre at best.
                float across = std::abs(cx - 31.5f), down = std::abs(y - 31.5f), ring = std::hypot(across, down);
                bool letter = down < 13 && across < 11 && (across > 5 || down < 3);
                // Old concrete is little brighter than the earth, and its paint is worn.
                if (cell == TILE_LANDING) {
                    float paint =
                        std::abs(ring - 23) < 2.5f || letter ? 0.85f + 0.5f * Noise(x / 4.0f, y / 4.0f, 14) : 0;
                    r = Mix(104, 176, paint), g = Mix(99, 170, paint), b = Mix(88, 150, paint);
                }
            }
            auto byte = [light](float v) { return static_cast<uint32_t>(std::clamp(v * light, 0.0f, 255.0f)); };
            pixels[y * CELL * CELLS + x] =
                static_cast<uint32_t>(255 * island_TileCover(cell, (cx + 0.5f) / 4, (y + 0.5f) / 4)) << 24 |
                byte(r) << 16 | byte(g) << 8 | byte(b);
        }
    return pixels;
}
