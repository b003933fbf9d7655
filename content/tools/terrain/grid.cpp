#include "grid.h"

float Noise(float x, float y, uint32_t seed, int period) {
    static constexpr float SLOPES[8][2] = {{1, 0},
                                           {-1, 0},
                                           {0, 1},
                                           {0, -1},
                                           {0.7071f, 0.7071f},
                                           {-0.7071f, 0.7071f},
                                           {0.7071f, -0.7071f},
                                           {-0.7071f, -0.7071f}};
    float floorX = std::floor(x), floorY = std::floor(y);
    int ix = static_cast<int>(floorX), iy = static_cast<int>(floorY);
    float fx = x - floorX, fy = y - floorY;
    auto corner = [&](int i, int j) {
        int cx = ix + i, cy = iy + j;
        if (period) cx = (cx % period + period) % period, cy = (cy % period + period) % period;
        const float* slope = SLOPES[Hash(cx, cy, seed) & 7];
        return slope[0] * (fx - i) + slope[1] * (fy - j);
    };
    auto fade = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    float u = fade(fx), v = fade(fy);
    return 1.5f * Mix(Mix(corner(0, 0), corner(1, 0), u), Mix(corner(0, 1), corner(1, 1), u), v);
}

float Layers(float x, float y, int octaves, uint32_t seed) {
    float sum = 0, strength = 0.5f;
    for (int i = 0; i < octaves; ++i, strength /= 2) {
        sum += strength * Noise(x, y, seed + i);
        float turned = 1.6f * x + 1.2f * y;   // twice as fine, and turned so that no grid shows
        y = 1.6f * y - 1.2f * x;
        x = turned;
    }
    return sum;
}

float Ridges(float x, float y, int octaves, uint32_t seed) {
    float sum = 0, strength = 0.5f, carry = 1;
    for (int i = 0; i < octaves; ++i, strength /= 2) {
        float crest = 1 - std::abs(Noise(x, y, seed + i));
        crest *= crest * carry;
        carry = std::clamp(crest * 1.5f, 0.0f, 1.0f);
        sum += strength * crest;
        float turned = 1.6f * x + 1.2f * y;
        y = 1.6f * y - 1.2f * x;
        x = turned;
    }
    return sum;
}

Grid Blur(const Grid& grid, int radius) {
    Grid from = grid, to(grid.side);
    int side = grid.side;
    for (int pass = 0; pass < 6; ++pass) {   // three times along the rows, each time turning the grid over
        for (int row = 0; row < side; ++row) {
            float sum = 0;
            for (int i = -radius; i <= radius; ++i) sum += from.Clamped(i, row);
            for (int column = 0; column < side; ++column) {
                to.At(row, column) = sum / (2 * radius + 1);
                sum += from.Clamped(column + radius + 1, row) - from.Clamped(column - radius, row);
            }
        }
        std::swap(from, to);
    }
    return from;
}
