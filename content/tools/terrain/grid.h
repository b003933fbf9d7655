// Square grids of values, and the noise that hills and meadows are made of. The same on every machine and every day.
#pragma once
#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

struct Grid {
    explicit Grid(int gridSide, float value = 0) : side(gridSide), cells(gridSide * gridSide, value) {}
    float& At(int column, int row) { return cells[row * side + column]; }
    float At(int column, int row) const { return cells[row * side + column]; }
    float Clamped(int column, int row) const {
        return At(std::clamp(column, 0, side - 1), std::clamp(row, 0, side - 1));
    }
    float Between(float column, float row) const {   // bilinear; beyond the edge its values go on
        column = std::clamp(column, 0.0f, side - 1.001f), row = std::clamp(row, 0.0f, side - 1.001f);
        int c = static_cast<int>(column), r = static_cast<int>(row);
        float fc = column - c, fr = row - r;
        const float* p = &cells[r * side + c];
        return (p[0] * (1 - fc) + p[1] * fc) * (1 - fr) + (p[side] * (1 - fc) + p[side + 1] * fc) * fr;
    }
    int side;
    std::vector<float> cells;
};

inline float Smooth(float from, float to, float v) {   // 0 at from, 1 at to, level at both ends
    float t = std::clamp((v - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}
inline float Mix(float a, float b, float t) { return a + (b - a) * t; }

inline uint32_t Hash(int x, int y, uint32_t seed) {
    uint32_t h = static_cast<uint32_t>(x) * 0x8da6b343u ^ static_cast<uint32_t>(y) * 0xd8163841u ^ seed * 0xcb1ab31fu;
    h ^= h >> 13, h *= 0x9e3779b1u, h ^= h >> 16, h *= 0x85ebca6bu, h ^= h >> 13;
    return h;
}
inline float Random(int x, int y, uint32_t seed) { return (Hash(x, y, seed) >> 8) / 16777216.0f; }   // 0 to 1

// Gradient noise, about -1 to 1, one bump a unit. With a period it repeats after so many units.
float Noise(float x, float y, uint32_t seed, int period = 0);
float Layers(float x, float y, int octaves, uint32_t seed);   // noise on noise, each half as wide and half as strong
float Ridges(float x, float y, int octaves, uint32_t seed);   // 0 to 1, sharp crests
Grid Blur(const Grid& grid, int radius);                      // three box passes
