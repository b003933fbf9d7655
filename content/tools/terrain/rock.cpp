// Draws the detail picture of rock.
#include "detail.h"

// Stone broken along planes that lean every way: of all that are near, the highest shows. So it has edges and hollows,
// but neither steps nor a joint all round, which would make it cobbles.
static float Planes(float x, float y, int cells, uint32_t seed) {
    constexpr float ACROSS = DetailPicture::SIDE, ROUND = 0.55f;
    x *= cells / ACROSS, y *= cells / ACROSS;
    int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    float highest = -9;
    for (int i = 0; i < 25; ++i) {
        int cx = column + i % 5 - 2, cy = row + i / 5 - 2;
        int number = (cy + cells) % cells * cells + (cx + cells) % cells;
        auto dice = [&](int what) { return Random(number, what, seed) - 0.5f; };
        float dx = x - cx - 0.5f - dice(0), dy = y - cy - 0.5f - dice(1);
        highest =
            std::max(highest, 0.5f * dice(2) + 1.5f * (dice(3) * dx + dice(4) * dy) - ROUND * (dx * dx + dy * dy));
    }
    return highest * ACROSS / cells;
}

static void DrawPixel(DetailPicture* picture, int x, int y) {
    float bent = 30 * detail_Noise(x, y, 8, 4, 110), twisted = 30 * detail_Noise(x, y, 8, 4, 120);
    float grain = Random(x, y, 19) - 0.5f, fine = detail_Noise(x, y, 60, 4, 130),
          rough = detail_Noise(x, y, 14, 5, 140);
    float crack = std::abs(detail_Noise(x, y, 6, 3, 150));   // runs where the noise passes zero
    float open = (1 - Smooth(0.0f, 0.03f, crack)) * Smooth(0.0f, 0.25f, detail_Noise(x, y, 5, 3, 160));
    picture->HeightAt(x, y) = 0.55f * Planes(x + bent, y + twisted, 6, 21) +
                              0.5f * Planes(x + twisted, y + bent, 17, 22) + 8 * rough + 4 * fine + 0.6f * grain -
                              2.5f * open;

    float lichen = Smooth(0.14f, 0.3f, detail_Noise(x, y, 18, 4, 170)) * (0.6f + 0.8f * grain);
    float tone = (1 + 0.20f * rough + 0.16f * fine + 0.10f * grain) * (1 - 0.2f * open);
    float warm = 0.05f * detail_Noise(x, y, 6, 3, 180);
    picture->At(x, y) = Mix(Tint{tone * (1 + warm), tone, tone * (1 - warm)}, Tint{1.2f, 1.2f, 1.04f}, 0.4f * lichen);
}

void detail_DrawRock(DetailPicture* picture) {
    for (int y = 0; y < DetailPicture::SIDE; ++y)
        for (int x = 0; x < DetailPicture::SIDE; ++x) DrawPixel(picture, x, y);
    picture->Light(/*slope=*/0.075f, /*hollow=*/0.035f);
}
