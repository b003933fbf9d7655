// The pictures that repeat over the ground every few metres. Their mean is middle grey, so that they only add grain:
// the colour comes from the island's own map.
#include "island.h"

static constexpr int N = DETAIL_SIDE;

static float Tiling(int x, int y, int bumps, int octaves, uint32_t seed) {
    float sum = 0, strength = 0.5f;
    for (int i = 0; i < octaves; ++i, strength /= 2, bumps *= 2)
        sum += strength * Noise(x * bumps / static_cast<float>(N), y * bumps / static_cast<float>(N), seed + i, bumps);
    return sum;
}

// Blades drawn one over the other, dark at the root and light at the tip.
static Grid Blades(int count, uint32_t seed) {
    Grid grid(N, 0.32f);
    for (int n = 0; n < count; ++n) {
        float x = Random(n, 0, seed) * N, y = Random(n, 1, seed) * N, turn = Random(n, 2, seed) * 6.283f;
        float length = 9 + 15 * Random(n, 3, seed), bend = 0.12f * (Random(n, 4, seed) - 0.5f),
              tone = 0.75f + 0.5f * Random(n, 5, seed);
        for (float t = 0; t < length; t += 0.5f, turn += bend * 0.5f) {
            x += 0.5f * std::cos(turn), y += 0.5f * std::sin(turn);
            float& cell = grid.At(static_cast<int>(x + N) % N, static_cast<int>(y + N) % N);
            cell = Mix(cell, tone * (0.3f + 0.42f * t / length), 0.8f);
        }
    }
    return grid;
}

static float Stones(int x, int y, uint32_t seed) {   // distance between the two nearest of scattered points
    constexpr int CELLS = 17;
    float px = x * CELLS / static_cast<float>(N), py = y * CELLS / static_cast<float>(N), first = 9, second = 9;
    for (int j = -1; j <= 1; ++j)
        for (int i = -1; i <= 1; ++i) {
            int cx = static_cast<int>(px) + i, cy = static_cast<int>(py) + j, wx = (cx + CELLS) % CELLS,
                wy = (cy + CELLS) % CELLS;
            float d = std::hypot(cx + Random(wx, wy, seed) - px, cy + Random(wy, wx, seed + 1) - py);
            if (d < first)
                second = first, first = d;
            else
                second = std::min(second, d);
        }
    return second - first;
}

std::vector<uint8_t> island_Detail(Detail kind) {
    Grid grid = kind == DETAIL_GRASS ? Blades(9000, 5) : Grid(N);
    for (int y = 0; y < N; ++y)
        for (int x = 0; x < N; ++x) {
            float grain = Random(x, y, kind) - 0.5f,
                  soft = Tiling(x, y, 12, 4, 20 + kind);   // nothing broad: it would show as a pattern from afar
            float& v = grid.At(x, y);
            if (kind == DETAIL_SAND) {
                float ripple = std::sin((y * 10 + 26 * Tiling(x, y, 3, 2, 50)) * 6.2832f / N);
                v = 0.5f + 0.022f * ripple + 0.13f * grain + 0.12f * soft;
            } else if (kind == DETAIL_GRASS)
                v = 0.5f + 0.6f * (v * (1 + 0.3f * soft) - 0.5f);
            else
                v = 0.5f + 0.45f * soft -
                    0.12f * (1 - Smooth(0, 0.13f, Stones(x, y, 7) + 0.25f * Tiling(x, y, 8, 3, 70))) + 0.08f * grain;
        }
    float mean = 0;
    for (float v : grid.cells) mean += v / (N * N);
    std::vector<uint8_t> pixels;
    for (float v : grid.cells) pixels.push_back(static_cast<uint8_t>(std::clamp(128 * v / mean, 0.0f, 255.0f)));
    return pixels;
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
            if (cell == 0) {
                bool joint = y % 4 == 0 || (cx + (y / 4 % 2) * 2) % 4 == 0;
                light *= (joint ? 0.72f : 1) * (0.88f + 0.22f * Random((cx + (y / 4 % 2) * 2) / 4, y / 4, 12));
                r = 148, g = 138, b = 122;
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
