// Draws the detail picture of grass, blade by blade.
#include "detail.h"

struct Blade {
    float x, y, turn, bend, length, width;
    float tone, root;   // how bright it is, and how high it begins
    Tint colour;
};

static void DrawSoil(DetailPicture* picture) {
    for (int y = 0; y < DetailPicture::SIDE; ++y)
        for (int x = 0; x < DetailPicture::SIDE; ++x)
            picture->At(x, y) = Tint{1.12f, 0.96f, 0.9f} * (0.46f + 0.2f * detail_Noise(x, y, 40, 3, 5));
}

static Tint RandomGreen(float dice) {
    if (dice > 0.93f) return {1.30f, 1.16f, 0.95f};   // a dry one
    if (dice > 0.70f) return {1.10f, 1.07f, 0.86f};
    return {0.92f, 1.04f, 0.9f};
}

static Blade RandomBlade(int n, float x, float y, float lush) {
    auto dice = [n](int what) { return Random(n, what, 5); };
    return {.x = x,
            .y = y,
            .turn = 6.2832f * dice(2),
            .bend = 0.05f * (dice(4) - 0.5f),
            .length = (26 + 46 * dice(3)) * (1 + 0.8f * lush),
            .width = 1.5f + 1.6f * dice(6),
            .tone = 0.84f + 0.36f * dice(5),
            .root = 0,
            .colour = RandomGreen(dice(8))};
}

// Dark at the root, light at the tip, and one half of it catches the light.
static void Draw(DetailPicture* picture, Blade b) {
    constexpr float STEP = 0.7f;   // pixels
    for (float t = 0; t < 1; t += STEP / b.length) {
        float ahead = std::cos(b.turn), aside = std::sin(b.turn);
        b.x += STEP * ahead;
        b.y += STEP * aside;
        b.turn += b.bend * STEP;
        float half = b.width * std::pow(1 - t, 0.6f) * std::min(1.0f, 0.5f + 3 * t), top = b.root + 0.9f * t;
        for (float w = -half; w <= half; w += 0.6f) {
            int x = static_cast<int>(std::floor(b.x - aside * w)), y = static_cast<int>(std::floor(b.y + ahead * w));
            float& height = picture->HeightAt(x, y);
            if (top < height) continue;
            height = top;
            float side = w * (ahead - aside) > 0 ? 1.12f : 0.88f;
            picture->At(x, y) = b.colour * (b.tone * side * (0.40f + 0.70f * std::sqrt(t)));
        }
    }
}

void detail_DrawGrass(DetailPicture* picture) {
    constexpr int BLADES = 26000;
    constexpr float THIN = -0.16f;
    DrawSoil(picture);
    for (int n = 0; n < BLADES; ++n) {
        float x = Random(n, 0, 5) * DetailPicture::SIDE, y = Random(n, 1, 5) * DetailPicture::SIDE;
        float lush = detail_Noise(static_cast<int>(x), static_cast<int>(y), 17, 3, 90);
        if (lush < THIN && Random(n, 7, 5) > 0.25f) continue;
        Blade blade = RandomBlade(n, x, y, lush);
        blade.root = static_cast<float>(n) / BLADES;   // later ones lie over earlier ones
        Draw(picture, blade);
    }
}
