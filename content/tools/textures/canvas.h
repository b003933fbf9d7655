// A picture being painted: colours, alpha and a height that light can fall on. Patterns repeat at the edges of the
// area that they fill, so that textures tile.
#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

struct Colour {
    float r = 0, g = 0, b = 0;
};
struct Pixel {
    Colour colour;
    float alpha = 1, height = 0;   // height in pixels
};
struct Area {
    int x, y, width, height;
};

struct Canvas {
    Canvas(int w, int h)
        : width(w), height(h), area{0, 0, w, h}, pixels(static_cast<size_t>(w) * static_cast<size_t>(h)) {}
    int width, height;
    Area area;   // what is painted on now
    std::vector<Pixel> pixels;

    Pixel& At(int x, int y) {
        return pixels[static_cast<size_t>(y) * static_cast<size_t>(width) + static_cast<size_t>(x)];
    }
    std::vector<uint32_t> Finish() const;   // 0xAARRGGBB
};

// What a brush leaves where it covers a pixel wholly.
struct Paint {
    Colour colour;
    bool coloured = true;
    float strength = 1, raise = 0, alpha = 1;
};

void paint_Blend(Pixel* pixel, const Paint& paint, float cover);
void paint_Halo(Canvas* canvas, float width, float alpha);   // of the whole picture

// 0 to 1, about 0.5 on average; `across` and `down` bumps fill the area.
float paint_Noise(float x, float y, int across, int down, uint32_t seed);
float paint_Chance(int x, int y, uint32_t seed);   // 0 to 1
