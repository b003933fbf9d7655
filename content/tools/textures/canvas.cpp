#include "canvas.h"
#include <algorithm>
#include <cmath>

std::vector<uint32_t> Canvas::Finish() const {
    std::vector<uint32_t> out;
    auto byte = [](float v) { return static_cast<uint32_t>(std::lround(std::clamp(v, 0.0f, 1.0f) * 255)); };
    for (const Pixel& p : pixels)
        out.push_back(byte(p.alpha) << 24 | byte(p.colour.r) << 16 | byte(p.colour.g) << 8 | byte(p.colour.b));
    return out;
}

void paint_Blend(Pixel* p, const Paint& paint, float cover) {
    if (cover <= 0) return;
    float t = std::min(cover, 1.0f) * paint.strength;
    if (paint.coloured) {
        p->colour.r += (paint.colour.r - p->colour.r) * t;
        p->colour.g += (paint.colour.g - p->colour.g) * t;
        p->colour.b += (paint.colour.b - p->colour.b) * t;
        p->alpha += (paint.alpha - p->alpha) * t;
    }
    p->height += paint.raise * std::min(cover, 1.0f);
}

void paint_Halo(Canvas* canvas, float width, float alpha) {
    Canvas before = *canvas;
    int reach = static_cast<int>(std::ceil(width));
    for (int y = 0; y < canvas->height; ++y)
        for (int x = 0; x < canvas->width; ++x) {
            float rim = 0;
            for (int v = std::max(y - reach, 0); v <= std::min(y + reach, canvas->height - 1); ++v)
                for (int u = std::max(x - reach, 0); u <= std::min(x + reach, canvas->width - 1); ++u) {
                    float near = before.At(u, v).alpha;
                    if (near > rim)
                        rim = std::max(rim, near * std::min(width + 0.5f - std::hypotf(u - x, v - y), 1.0f));
                }
            Pixel& p = canvas->At(x, y);
            float whole = p.alpha + rim * alpha * (1 - p.alpha), own = whole > 0 ? p.alpha / whole : 0;
            p = {{p.colour.r * own, p.colour.g * own, p.colour.b * own}, whole, p.height};
        }
}

float paint_Chance(int x, int y, uint32_t seed) {
    uint32_t h = static_cast<uint32_t>(x) * 0x8da6b343u ^ static_cast<uint32_t>(y) * 0xd8163841u ^ seed * 0xcb1ab31fu;
    h ^= h >> 13, h *= 0x9e3779b1u, h ^= h >> 16, h *= 0x85ebca6bu, h ^= h >> 13;
    return static_cast<float>(h >> 8) / 16777216;
}

float paint_Noise(float x, float y, int across, int down, uint32_t seed) {
    int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    float fx = x - static_cast<float>(column), fy = y - static_cast<float>(row);
    auto corner = [&](int dx, int dy) {
        int c = ((column + dx) % across + across) % across, r = ((row + dy) % down + down) % down;
        float angle = paint_Chance(c, r, seed) * 6.2831853f;
        return std::cos(angle) * (fx - static_cast<float>(dx)) + std::sin(angle) * (fy - static_cast<float>(dy));
    };
    auto ease = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
    float u = ease(fx), v = ease(fy);
    float top = corner(0, 0) * (1 - u) + corner(1, 0) * u, bottom = corner(0, 1) * (1 - u) + corner(1, 1) * u;
    return 0.5f + (top * (1 - v) + bottom * v) * 0.75f;
}
