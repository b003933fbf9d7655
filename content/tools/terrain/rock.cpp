// Draws the detail picture of rock: slabs between joints, large and small, with a surface that has broken off in
// flakes.
#include "detail.h"

static constexpr float ACROSS = DetailPicture::SIDE;

// Sharp crests with smooth hollows between them, 0 to 1.
static float Flakes(float x, float y, int bumps, uint32_t seed) {
    float u = x * bumps / ACROSS, v = y * bumps / ACROSS, sum = 0, strength = 0.5f, carry = 1;
    for (uint32_t i = 0; i < 5; ++i, strength /= 2) {
        float crest = 1 - std::abs(Noise(u, v, seed + i, bumps));
        crest *= crest * carry;
        carry = std::clamp(crest * 1.4f, 0.0f, 1.0f);
        sum += strength * crest;
        detail_Finer(&u, &v);
    }
    return sum;
}

// Each slab is longer than wide: else they would be cobbles.
DetailSlab detail_FindSlab(float x, float y, int cells, uint32_t seed) {
    const float unit = ACROSS / cells;
    x /= unit, y /= unit;
    int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    float first = 99, second = 99;
    DetailSlab found{};
    for (int i = 0; i < 25; ++i) {
        int cx = column + i % 5 - 2, cy = row + i / 5 - 2;
        int ownX = (cx % cells + cells) % cells, ownY = (cy % cells + cells) % cells;
        auto dice = [&](uint32_t what) { return Random(ownX, ownY, seed * 8 + what) - 0.5f; };
        float dx = x - cx - 0.5f - 0.9f * dice(0), dy = y - cy - 0.5f - 0.9f * dice(1), turn = 3.1416f * dice(2);
        float along = std::abs(dx * std::cos(turn) + dy * std::sin(turn)),
              aside = std::abs(dy * std::cos(turn) - dx * std::sin(turn)) * (1.45f + 0.9f * dice(3));
        float away = std::max(along + 0.35f * aside, aside + 0.35f * along) + 0.25f * dice(4);
        second = std::min(second, std::max(first, away));
        if (away < first) first = away, found = {dice(5), dice(6), dx * unit, dy * unit, 0};
    }
    found.joint = (second - first) * unit;
    return found;
}

static float HeightOf(const DetailSlab& slab, int cells) {
    return 0.5f * (slab.leanX * slab.x + slab.leanY * slab.y) * Smooth(0, 0.2f * ACROSS / cells, slab.joint);
}

static void DrawPixel(DetailPicture* picture, int x, int y) {
    constexpr int LARGE = 5, SMALL = 14;   // slabs across the picture
    float bent = 22 * detail_Noise(x, y, 7, 4, 110), twisted = 22 * detail_Noise(x, y, 7, 4, 120);
    float grain = Random(x, y, 19) - 0.5f, fine = detail_Noise(x, y, 50, 3, 130),
          rough = detail_Noise(x, y, 13, 4, 140);
    DetailSlab large = detail_FindSlab(x + bent, y + twisted, LARGE, 3),
               small = detail_FindSlab(x + twisted, y + bent, SMALL, 4);
    // Joints are open here and there.
    float wide = (1 - Smooth(0, 5, large.joint)) * Smooth(-0.1f, 0.15f, detail_Noise(x, y, 6, 3, 160)),
          narrow = (1 - Smooth(0, 3, small.joint)) * Smooth(0.0f, 0.2f, detail_Noise(x, y, 9, 3, 165));
    float open = 0.6f * std::max(wide, narrow);
    picture->HeightAt(x, y) = 0.4f * HeightOf(large, LARGE) + 0.9f * HeightOf(small, SMALL) +
                              20 * Flakes(x + bent, y + twisted, 9, 7) + 6 * rough + 3 * fine + 0.8f * grain - 2 * open;

    float lichen = Smooth(0.14f, 0.3f, detail_Noise(x, y, 18, 4, 170)) * (0.6f + 0.8f * grain);
    float stains = detail_Noise(x, y, 9, 4, 190);
    float tone = (1 + 0.33f * stains + 0.2f * rough + 0.18f * fine + 0.10f * grain) * (1 - 0.25f * open) *
                 (1 + 0.2f * small.leanX + 0.2f * large.leanY);
    picture->At(x, y) = Mix(Tint{tone, tone, tone}, Tint{1.18f, 1.18f, 1.04f}, 0.3f * lichen);
}

void detail_DrawRock(DetailPicture* picture) {
    for (int y = 0; y < DetailPicture::SIDE; ++y)
        for (int x = 0; x < DetailPicture::SIDE; ++x) DrawPixel(picture, x, y);
    picture->Light(/*slope=*/0.058f, /*hollow=*/0.035f);
    picture->Even(/*radius=*/200);
}
