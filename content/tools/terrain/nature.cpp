// terrain/nature.txt: pictures of clouds and of marks that fire leaves, each from one line: a name, a kind, a seed.
#include "grid.h"
#include "maker.h"
#include "pictures/pictures.h"
#include <sstream>

static float Tiling(int x, int y, int side, int bumps, int octaves, uint32_t seed) {
    float sum = 0, strength = 0.5f;
    for (int i = 0; i < octaves; ++i, strength /= 2, bumps *= 2)
        sum += strength *
               Noise(x * bumps / static_cast<float>(side), y * bumps / static_cast<float>(side), seed + i, bumps);
    return sum;
}

static uint32_t Blend(uint32_t a, uint32_t b, float t) {
    uint32_t colour = 0;
    for (int shift : {0, 8, 16})
        colour |= static_cast<uint32_t>(Mix(a >> shift & 255, b >> shift & 255, std::clamp(t, 0.0f, 1.0f))) << shift;
    return colour;
}

// Repeats over the sky. "clouds" go from blue to white, "veil" from dark to light grey: the two are multiplied.
static Bytes Clouds(bool veil, uint32_t seed) {
    constexpr int SIDE = 256;
    std::vector<uint8_t> pixels;
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x) {
            float bulge = 1.3f * Tiling(x, y, SIDE, 3, 6, seed) + 0.8f * std::abs(Tiling(x, y, SIDE, 6, 4, seed + 50));
            float v = veil ? 0.5f + 1.1f * Tiling(x, y, SIDE, 4, 6, seed) : Smooth(-0.1f, 0.75f, bulge);
            pixels.push_back(static_cast<uint8_t>(std::clamp(255 * v, 0.0f, 255.0f)));
        }
    std::vector<uint32_t> palette;
    for (int i = 0; i < 256; ++i)
        palette.push_back(veil ? Blend(0x5a5a5a, 0xa8a8a8, i / 255.0f) : Blend(0x4a7ab8, 0xffffff, i / 255.0f));
    return make_Pcx(pixels, SIDE, SIDE, palette);
}

// Multiplied into the ground: middle grey leaves it as it is.
static Bytes Scorch(bool streak, uint32_t seed) {
    constexpr int SIDE = 128;
    std::vector<uint32_t> pixels;
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x) {
            float dx = (x - 63.5f) / 63.5f, dy = (y - 63.5f) / 63.5f, angle = std::atan2(dy, dx);
            float rays =
                streak ? Noise(dx * 5, dy * 2, seed) : Noise(std::cos(angle) * 3.5f, std::sin(angle) * 3.5f, seed);
            float reach = std::hypot(dx, dy) + 0.28f * rays + 0.2f * Layers(dx * 6, dy * 6, 3, seed + 5);
            float burnt =
                (1 - Smooth(0.15f, 0.8f, reach)) * (1 - Smooth(0.8f, 0.98f, std::max(std::abs(dx), std::abs(dy))));
            float ash = burnt * Smooth(0.1f, 0.3f, Layers(dx * 9, dy * 9, 3, seed + 9)) * 0.25f;
            pixels.push_back(0xff000000 | Blend(0x808080, 0x1c1814, 0.92f * burnt - ash));
        }
    return make_Tga(pixels, SIDE, SIDE);
}

void make_Nature(const MakeSource& source, MakeContent* content) {
    int number = 0;
    for (const std::string& line : make_ReadLines(source)) {
        ++number;
        std::istringstream in(line.substr(0, line.find(';')));
        std::string name, kind;
        uint32_t seed = 0;
        if (!(in >> name)) continue;
        if (!(in >> kind >> seed)) make_Fail(source, number, "a picture needs a name, a kind and a seed");
        if (kind == "clouds" || kind == "veil")
            content->Add(source, name + ".pcx", Clouds(kind == "veil", seed));
        else if (kind == "blast" || kind == "burn")
            content->Add(source, name + ".tga", Scorch(kind == "burn", seed));
        else
            make_Fail(source, number, "no such kind: %s", kind.c_str());
    }
}
