/*
 * Turns the painted heights of a canvas into maps for lighting. relief_Add makes three: the
 * heights themselves at full size, then horizons and occlusion at half size, where the occlusion
 * is averaged from the finished horizons. relief_Normals works apart from these and takes the
 * heights without STEEPNESS. Lookups wrap around the edges, because the texture repeats.
 */
#include "relief.h"
#include "core/chunkfile.h"
#include "pictures/pictures.h"
#include <algorithm>
#include <cmath>
#include <numbers>

static constexpr int DIRECTIONS = 16;
static constexpr int COARSER = 2;          // pixels of the texture for one of the horizon and occlusion maps
static constexpr float STEEPNESS = 0.6f;   // heights are painted for the eye, which wants them too deep

// Adding one edge before the remainder allows for offsets down to minus one whole edge. Horizons
// looks up to 7 pixels away, which the least edge of 8 in relief_Add covers.
static float HeightAt(const Canvas& c, int x, int y) {
    return STEEPNESS *
           c.pixels[static_cast<size_t>((y + c.height) % c.height * c.width + (x + c.width) % c.width)].height;
}

static Bytes Heights(const Canvas& c) {
    constexpr float STEPS_A_PIXEL = 64;   // as the game reads them
    float mean = 0;
    for (const Pixel& p : c.pixels) mean += STEEPNESS * p.height / static_cast<float>(c.pixels.size());
    std::vector<uint32_t> pixels;
    for (const Pixel& p : c.pixels) {
        // The mean lands on 128, which leaves about two pixels of height either way before
        // clamping. A spot painted 1 above the mean gives 128 + 0.6 * 64 = 166.
        float level = std::clamp(128 + (STEEPNESS * p.height - mean) * STEPS_A_PIXEL, 0.0f, 255.0f);
        pixels.push_back(static_cast<uint32_t>(level) << 24 | 0xffffff);
    }
    return make_Tga(pixels, c.width, c.height);
}

// For each direction a picture of the sine of the steepest rise.
static Bytes Horizons(const Canvas& c) {
    Bytes texels;
    for (int direction = 0; direction < DIRECTIONS; ++direction) {
        float angle = static_cast<float>(direction) * 2 * std::numbers::pi_v<float> / DIRECTIONS;
        float dx = std::cos(angle), dy = std::sin(angle);
        for (int y = 0; y < c.height; y += COARSER)
            for (int x = 0; x < c.width; x += COARSER) {
                // Starting from 0 makes lower surroundings count as a level horizon.
                float rise = 0, here = HeightAt(c, x, y);
                for (float far : {2.0f, 4.0f, 7.0f}) {
                    float there = HeightAt(c, x + static_cast<int>(dx * far), y + static_cast<int>(dy * far));
                    rise = std::max(rise, (there - here) / far);
                }
                // The rise is a tangent; this turns it into a sine, which stays below 1 however
                // steep the ground. A rise of 1 gives 0.707, stored as 180.
                texels.push_back(static_cast<uint8_t>(255 * rise / std::sqrt(1 + rise * rise)));
            }
    }
    return texels;
}

static Bytes Occlusion(const Bytes& horizons) {
    Bytes texels(horizons.size() / DIRECTIONS);
    for (size_t i = 0; i < texels.size(); ++i) {
        int hidden = 0;
        // Horizons stores whole pictures one after another, so a stride of one picture visits the
        // same place in each direction.
        for (size_t at = i; at < horizons.size(); at += texels.size()) hidden += horizons[at];
        texels[i] = static_cast<uint8_t>(255 - hidden / DIRECTIONS);
    }
    return texels;
}

// The layout stands in src/gfx/variants/variants.cpp, which reads it.
static Bytes MapFile(uint32_t tag, const Canvas& c, int depth, const Bytes& texels) {
    ByteWriter w;
    w.Zeros(12);
    for (int edge : {c.width / COARSER, c.height / COARSER, depth}) w.I32(edge);
    w.Zeros(4);
    w.Put(texels);
    ChunkFile file;
    file.AddChild(nullptr, tag)->data.Set(w.Data().data(), static_cast<int>(w.Position()));
    return file.Write();
}

void relief_Add(const Canvas& canvas, const std::string& name, const MakeSource& source, MakeContent* content) {
    constexpr int LEAST_EDGE = 8;
    // Odd edges would break the header of MapFile: 9 pixels give 5 columns in Horizons, but 9 / 2
    // writes 4.
    if (std::min(canvas.width, canvas.height) < LEAST_EDGE || canvas.width % COARSER || canvas.height % COARSER)
        make_Fail(source, 0, "%s is too small or too odd for a relief", name.c_str());
    Bytes horizons = Horizons(canvas);
    content->Add(source, name + "_n.tga", Heights(canvas));
    content->Add(source, name + ".hrz", MapFile(ChunkId("HRZ8"), canvas, DIRECTIONS, horizons));
    content->Add(source, name + ".aoc", MapFile(ChunkId("AOC8"), canvas, 1, Occlusion(horizons)));
}

std::vector<uint32_t> relief_Normals(const Canvas& c) {
    std::vector<uint32_t> out = c.Finish();
    auto height = [&c](int x, int y) {
        return c.pixels[static_cast<size_t>((y + c.height) % c.height * c.width + (x + c.width) % c.width)].height;
    };
    for (int y = 0; y < c.height; ++y)
        for (int x = 0; x < c.width; ++x) {
            // Left minus right, so the normal leans towards falling ground.
            float across = (height(x - 1, y) - height(x + 1, y)) / 2, down = (height(x, y - 1) - height(x, y + 1)) / 2;
            float shrink = 1 / std::sqrt(across * across + down * down + 1);
            auto byte = [shrink](float v) { return static_cast<uint32_t>(std::lround((v * shrink + 1) * 127.5f)); };
            uint32_t& pixel = out[static_cast<size_t>(y * c.width + x)];
            // The blue of the finished pixel moves to the alpha before the rest is overwritten.
            // Level ground becomes 128, 128, 255.
            pixel = (pixel & 255) << 24 | byte(across) << 16 | byte(down) << 8 | byte(1);
        }
    return out;
}
