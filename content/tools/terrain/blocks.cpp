// Draws the detail picture of a paved yard: setts in rows, worn round, with earth between them.
#include "detail.h"
#include <algorithm>
#include <cmath>

static constexpr int ROWS = 30, COLUMNS = 22;   // across the picture

struct Sett {
    int number;
    float x, y;   // from its middle, -1 to 1
    float edge;   // pixels to it
};

// Each row is moved along by half a sett, and no two are as long.
static Sett FindSett(float x, float y) {
    constexpr float LENGTH = 1.0f * DetailPicture::SIDE / COLUMNS, DEPTH = 1.0f * DetailPicture::SIDE / ROWS;
    float down = y / DEPTH, row = std::floor(down);
    int line = (static_cast<int>(row) + ROWS) % ROWS;
    float along = x / LENGTH + 0.5f * static_cast<float>(line % 2), column = std::floor(along);
    auto joint = [line](float at) {   // where one sett ends and the next begins
        int number = (static_cast<int>(at) + COLUMNS) % COLUMNS;
        return at + 0.4f * (Random(number, line, 7) - 0.5f);
    };
    if (along < joint(column)) --column;
    if (along >= joint(column + 1)) ++column;
    float left = joint(column), right = joint(column + 1);
    Sett sett{line * COLUMNS + (static_cast<int>(column) + COLUMNS) % COLUMNS, 2 * (along - left) / (right - left) - 1,
              2 * (down - row) - 1, 0};
    // Round at the corners.
    float toSide = (1 - std::abs(sett.x)) * (right - left) * LENGTH / 2, toEnd = (1 - std::abs(sett.y)) * DEPTH / 2;
    constexpr float ROUND = 7;
    float in = std::hypot(std::max(ROUND - toSide, 0.0f), std::max(ROUND - toEnd, 0.0f));
    sett.edge = toSide < ROUND && toEnd < ROUND ? ROUND - in : std::min(toSide, toEnd);
    return sett;
}

static void DrawPixel(DetailPicture* picture, int x, int y) {
    constexpr Tint EARTH{0.72f, 0.68f, 0.6f}, LICHEN{1.1f, 1.12f, 0.96f};
    Sett p = FindSett(x + 20 * (detail_Noise(x, y, 12, 3, 70) - 0.5f), y + 20 * (detail_Noise(x, y, 12, 3, 80) - 0.5f));
    auto dice = [&p](int what) { return Random(p.number, what, 9) - 0.5f; };

    float stone = Smooth(1.0f, 4.0f, p.edge), grain = Random(x, y, 9) - 0.5f;
    float fine = detail_Noise(x, y, 60, 4, 90), rough = detail_Noise(x, y, 22, 4, 95);
    float dome = 1 - 0.5f * (p.x * p.x + p.y * p.y), tilt = dice(1) * p.x + dice(2) * p.y;
    picture->HeightAt(x, y) = stone * (4 + 5 * dome + 2 * tilt) + 3 * rough + 2 * fine + 0.5f * grain;

    float tone = (1 + 0.5f * dice(3)) * (0.95f + 0.16f * rough + 0.08f * grain), warm = 0.1f * dice(4);
    Tint colour{tone + warm, tone, tone - warm};
    float overgrown = 0.4f * stone * Smooth(0.16f, 0.3f, detail_Noise(x, y, 26, 3, 99));
    picture->At(x, y) = Mix(Mix(EARTH, colour, stone), LICHEN, overgrown);
}

void detail_DrawBlocks(DetailPicture* picture) {
    for (int y = 0; y < DetailPicture::SIDE; ++y)
        for (int x = 0; x < DetailPicture::SIDE; ++x) DrawPixel(picture, x, y);
    picture->Light(/*slope=*/0.06f, /*hollow=*/0.04f);
}
