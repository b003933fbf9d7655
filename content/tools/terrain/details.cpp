// What all detail pictures share: noise, cells, light, and the way down to the game's size.
#include "detail.h"
#include "island.h"

float detail_Noise(int x, int y, int bumps, int octaves, uint32_t seed) {
    constexpr float ACROSS = DetailPicture::SIDE;
    float u = x * bumps / ACROSS, v = y * bumps / ACROSS, sum = 0, strength = 0.5f;
    for (uint32_t i = 0; i < static_cast<uint32_t>(octaves); ++i) {
        sum += strength * Noise(u, v, seed + i, bumps);
        strength /= 2;
        detail_Finer(&u, &v);
    }
    return sum;
}

DetailCell detail_FindCell(float x, float y, int cells, uint32_t seed) {
    DetailCell found{};
    float first = 9, second = 9;
    int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    for (int i = 0; i < 9; ++i) {
        int cx = column + i % 3 - 1, cy = row + i / 3 - 1;
        int ownX = (cx + cells) % cells, ownY = (cy + cells) % cells;
        float dx = x - cx - 0.5f - 0.8f * (Random(ownX, ownY, seed) - 0.5f);
        float dy = y - cy - 0.5f - 0.8f * (Random(ownY, ownX, seed + 1) - 0.5f);
        float d = std::hypot(dx, dy);
        if (d < first) {
            second = first;
            first = d;
            found = {ownY * cells + ownX, dx, dy, 0};
        } else
            second = std::min(second, d);
    }
    found.joint = second - first;
    return found;
}

void DetailPicture::Light(float slope, float hollow) {
    static constexpr int AROUND[8][2] = {{7, 0}, {5, 5}, {0, 7}, {-5, 5}, {-7, 0}, {-5, -5}, {0, -7}, {5, -5}};
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x) {
            auto up = [&](int dx, int dy) { return HeightAt(x + dx, y + dy); };
            float rise = up(1, 1) - up(-1, -1) + 0.5f * (up(2, 0) - up(-2, 0) + up(0, 2) - up(0, -2));
            float depth = -up(0, 0);
            for (auto& [dx, dy] : AROUND) depth += up(dx, dy) / 8;
            At(x, y) = At(x, y) * std::clamp(1 + slope * rise - hollow * std::clamp(depth, -1.0f, 4.0f), 0.3f, 1.8f);
        }
}

void DetailPicture::Even(int radius) {
    // With a margin, as the picture goes on beyond its edges.
    int margin = 3 * radius, side = SIDE + 2 * margin;
    Grid light(side);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            Tint t = At(x - margin, y - margin);
            light.At(x, y) = 0.3f * t.r + 0.59f * t.g + 0.11f * t.b;
        }
    Grid broad = Blur(light, radius);
    for (int y = 0; y < SIDE; ++y)
        for (int x = 0; x < SIDE; ++x) At(x, y) = At(x, y) * (1 / broad.At(x + margin, y + margin));
}

// The mean of the pixels of the fine picture that lie in one of the game's.
static Tint MeanAt(DetailPicture& fine, int x, int y) {
    constexpr int STEP = DetailPicture::SIDE / DETAIL_SIDE;
    Tint sum{};
    for (int i = 0; i < STEP * STEP; ++i) sum = sum + fine.At(x * STEP + i % STEP, y * STEP + i / STEP);
    return sum * (1.0f / (STEP * STEP));
}

std::vector<Tint> island_Detail(Detail kind) {
    static constexpr void (*DRAW[DETAILS])(DetailPicture*) = {detail_DrawSoil, detail_DrawGrass, detail_DrawRock,
                                                              detail_DrawBlocks};
    DetailPicture fine;
    DRAW[kind](&fine);
    std::vector<Tint> tints;
    Tint mean{};
    for (int i = 0; i < DETAIL_SIDE * DETAIL_SIDE; ++i) {
        tints.push_back(MeanAt(fine, i % DETAIL_SIDE, i / DETAIL_SIDE));
        mean = mean + tints.back() * (1.0f / (DETAIL_SIDE * DETAIL_SIDE));
    }
    for (Tint& t : tints) t = {t.r / mean.r, t.g / mean.g, t.b / mean.b};
    return tints;
}
