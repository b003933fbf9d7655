// What can be worked out from a picture of heights.
#include "gfx/variants/variants.h"
#include <algorithm>
#include <cmath>

// Blue is the height, alpha stays. The picture repeats at its edges.
std::vector<uint32_t> gsys_NormalMapOf(const uint32_t* pixels, int width, int height, float scale) {
    std::vector<uint32_t> out;
    auto at = [&](int x, int y) {
        x = (x + width) % width, y = (y + height) % height;
        return static_cast<float>(pixels[y * width + x] & 255);
    };
    auto byte = [](float v) { return static_cast<uint32_t>(std::clamp(static_cast<int>((v + 1) * 127.5f), 0, 255)); };
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            float nx = -scale * (at(x + 1, y) - at(x - 1, y)), ny = -scale * (at(x, y - 1) - at(x, y + 1));
            float shrink = 1 / std::sqrt(nx * nx + ny * ny + 4);
            out.push_back((pixels[y * width + x] & 0xff000000) | byte(nx * shrink) << 16 | byte(-ny * shrink) << 8 |
                          byte(2 * shrink));
        }
    return out;
}

// Alpha is the height. For each of 16 directions the sine of the steepest rise within 256 steps.
std::vector<uint32_t> gsys_HorizonMapOf(const uint32_t* pixels, int width, int height) {
    constexpr int DIRECTIONS = 16, STEPS = 256;
    int w = width / 4, h = height / 4;
    std::vector<uint32_t> out;
    out.reserve(static_cast<size_t>(w * h * DIRECTIONS));
    auto wrap = [](int v, int size) { return (v % size + size) % size; };
    for (int k = 0; k < DIRECTIONS; ++k) {
        float angle = static_cast<float>(2 * k) * 0.19634938f, dx = std::cos(angle), dy = std::sin(angle);
        float longer = std::max(std::abs(dx), std::abs(dy));
        dx /= longer, dy /= longer;
        float step = std::sqrt(dx * dx + dy * dy);
        for (int row = 0; row < h; ++row)
            for (int column = 0; column < w; ++column) {
                float x = static_cast<float>(column * width) / static_cast<float>(w),
                      y = static_cast<float>(row * height) / static_cast<float>(h), far = 0, steepest = 0;
                auto from = static_cast<float>(pixels[static_cast<int>(y) * width + static_cast<int>(x)] >> 24);
                for (int i = 0; i < STEPS; ++i) {
                    x += dx, y += dy, far += step;
                    int sx = wrap(static_cast<int>(x + 0.5f), width), sy = wrap(static_cast<int>(y + 0.5f), height);
                    steepest = std::max(steepest, (static_cast<float>(pixels[sy * width + sx] >> 24) - from) / far);
                }
                out.push_back(static_cast<uint32_t>(255 * std::sin(std::atan(0.1f * steepest))) * 0x01010101);
            }
    }
    return out;
}
