// Draws the detail picture of paving blocks.
#include "detail.h"

static constexpr int CELLS = 20;   // across the picture, each with one block

static void DrawPixel(DetailPicture* picture, int x, int y) {
    constexpr float CELL = 1.0f * DetailPicture::SIDE / CELLS;
    constexpr Tint EARTH{0.74f, 0.72f, 0.64f}, LICHEN{1.16f, 1.17f, 1.0f};
    DetailCell p = detail_FindCell((x + 18 * detail_Noise(x, y, 14, 3, 70)) / CELL,
                                   (y + 18 * detail_Noise(x, y, 14, 3, 80)) / CELL, CELLS, 7);
    auto dice = [&p](int what) { return Random(p.number, what, 9) - 0.5f; };

    float raised = Smooth(0.02f, 0.16f, p.joint), grain = Random(x, y, 9) - 0.5f;
    float fine = detail_Noise(x, y, 60, 4, 90), rough = detail_Noise(x, y, 22, 4, 95);
    float tilt = dice(1) * p.x + dice(2) * p.y;
    picture->HeightAt(x, y) = 4.5f * raised + 5 * tilt + 5 * rough + 3 * fine + 0.5f * grain;

    float tone = (1 + 0.24f * dice(3)) * (1 + 0.22f * rough + 0.10f * grain), warm = 0.07f * dice(4);
    Tint stone{tone + warm, tone, tone - warm};
    float overgrown = 0.5f * raised * Smooth(0.16f, 0.3f, detail_Noise(x, y, 26, 3, 99));
    picture->At(x, y) = Mix(Mix(EARTH, stone, Smooth(0, 0.09f, p.joint)), LICHEN, overgrown);
}

void detail_DrawBlocks(DetailPicture* picture) {
    for (int y = 0; y < DetailPicture::SIDE; ++y)
        for (int x = 0; x < DetailPicture::SIDE; ++x) DrawPixel(picture, x, y);
    picture->Light(/*slope=*/0.075f, /*hollow=*/0.04f);
}
