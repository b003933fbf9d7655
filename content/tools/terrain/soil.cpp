// Draws the detail picture of soil: grains and pebbles.
#include "detail.h"

struct Pebble {
    int x, y;
    float radius, lift, turn, flat;
    Tint tint;
};

static Pebble RandomPebble(int n, float radius, float lift, uint32_t seed) {
    auto dice = [n, seed](int what) { return Random(n, what, seed); };
    float tone = 0.78f + 0.45f * dice(4), warm = 0.08f * (dice(5) - 0.5f);
    return {.x = static_cast<int>(dice(0) * DetailPicture::SIDE),
            .y = static_cast<int>(dice(1) * DetailPicture::SIDE),
            .radius = radius,
            .lift = lift,
            .turn = 6.2832f * dice(2),
            .flat = 0.55f + 0.4f * dice(3),
            .tint = {tone + warm, tone, tone - warm}};
}

static void Put(DetailPicture* picture, const Pebble& p) {
    float along = std::cos(p.turn), across = std::sin(p.turn);
    int reach = static_cast<int>(p.radius) + 2;
    for (int dy = -reach; dy <= reach; ++dy)
        for (int dx = -reach; dx <= reach; ++dx) {
            float u = std::abs(dx * along + dy * across) / p.radius;
            float v = std::abs(dy * along - dx * across) / (p.radius * p.flat);
            float d = std::pow(u, 2.6f) + std::pow(v, 2.6f);   // rounder than a box, squarer than an egg
            if (d > 1) continue;
            float& height = picture->HeightAt(p.x + dx, p.y + dy);
            height = std::max(height, height * 0.4f + std::sqrt(1 - d) * p.radius * p.lift);
            Tint& tint = picture->At(p.x + dx, p.y + dy);
            tint = Mix(tint, p.tint, Smooth(1, 0.75f, d));
        }
}

static void DrawGrains(DetailPicture* picture) {
    for (int y = 0; y < DetailPicture::SIDE; ++y)
        for (int x = 0; x < DetailPicture::SIDE; ++x) {
            float lumps = detail_Noise(x, y, 24, 4, 20), fine = detail_Noise(x, y, 110, 3, 30);
            float grain = Random(x, y, 1) - 0.5f;
            float damp = 0.12f * Smooth(0.02f, 0.3f, detail_Noise(x, y, 30, 3, 40));
            float tone = (1 - damp) * (1 + 0.16f * grain + 0.10f * fine);
            picture->HeightAt(x, y) = 5 * lumps + 2 * fine + 0.5f * grain;
            picture->At(x, y) = {tone, tone, tone * (1 + 0.2f * damp)};
        }
}

void detail_DrawSoil(DetailPicture* picture) {
    constexpr int GRIT = 1700, PEBBLES = 130;
    DrawGrains(picture);
    for (int n = 0; n < GRIT; ++n) Put(picture, RandomPebble(n, 1.6f + 2 * Random(n, 9, 3), /*lift=*/0.7f, 60));
    for (int n = 0; n < PEBBLES; ++n) {
        float large = std::pow(Random(n, 9, 4), 3.0f);
        Put(picture, RandomPebble(n, 4 + 8 * large, /*lift=*/0.5f, 70));
    }
    picture->Light(/*slope=*/0.13f, /*hollow=*/0.07f);
}
