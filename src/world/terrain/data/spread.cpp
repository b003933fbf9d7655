// The detail pictures repeat every few metres. Laid on from straight above, they would be drawn out into streaks on
// steep ground. So they are laid on like a cloth: each place moves aside on them, until neighbours lie as far apart
// there as they do on the ground itself. A hill can't be covered without any folds; those go where it is level, and
// where nobody sees them.
#include "world/terrain/data/polydata.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>

namespace {

struct Offset {
    float right = 0, down = 0;   // metres
};
Offset operator+(Offset a, Offset b) { return {a.right + b.right, a.down + b.down}; }
Offset operator-(Offset a, Offset b) { return {a.right - b.right, a.down - b.down}; }
Offset operator*(Offset a, float f) { return {a.right * f, a.down * f}; }

// From a node to the next one: how much further it should be than seen from above, and how much that matters.
struct Span {
    Offset wanted;
    float weight = 0;
};

struct Cloth {
    explicit Cloth(int nodes) : side(nodes), offsets(nodes * nodes), right(nodes * nodes), down(nodes * nodes) {}
    int side;
    std::vector<Offset> offsets;
    std::vector<Span> right, down;
};

constexpr int FINEST = GROUND_SIDE / SPREAD_STEP;

float Rise(int column, int row, int right, int down) {
    constexpr int WITHIN = GROUND_SIDE - 1;
    int after = polytrn.heights[((row + down) & WITHIN) * GROUND_SIDE + ((column + right) & WITHIN)];
    return static_cast<float>(after - polytrn.heights[row * GROUND_SIDE + column]) / 256;
}

// A metre of the ground, along its columns or its rows.
void AddMetre(Span* span, int column, int row, bool across) {
    constexpr float LEVEL = 0.06f;   // the weight of ground that may be stretched or folded
    float right = Rise(column, row, 1, 0), down = Rise(column, row, 0, 1), steep = right * right + down * down;
    float longer = std::sqrt(1 + steep) - 1;
    if (steep > 1e-4f) span->wanted = span->wanted + Offset{right, down} * ((across ? right : down) * longer / steep);
    span->weight += (LEVEL + longer) / SPREAD_STEP;
}

Cloth Measure() {
    Cloth cloth(FINEST);
    for (int i = 0; i < FINEST * FINEST; ++i)
        for (int metre = 0; metre < SPREAD_STEP; ++metre) {
            int column = i % FINEST * SPREAD_STEP, row = i / FINEST * SPREAD_STEP;
            AddMetre(&cloth.right[i], column + metre, row, /*across=*/true);
            AddMetre(&cloth.down[i], column, row + metre, /*across=*/false);
        }
    return cloth;
}

// Every second node.
Cloth Coarser(const Cloth& fine) {
    Cloth cloth(fine.side / 2);
    for (int i = 0; i < cloth.side * cloth.side; ++i) {
        int at = i / cloth.side * 2 * fine.side + i % cloth.side * 2;
        auto join = [](const Span& a, const Span& b) { return Span{a.wanted + b.wanted, (a.weight + b.weight) / 2}; };
        cloth.right[i] = join(fine.right[at], fine.right[at + 1]);
        cloth.down[i] = join(fine.down[at], fine.down[at + fine.side]);
    }
    return cloth;
}

// Each node in turn goes where its four neighbours want it; the outermost stay, where the store repeats.
void Settle(Cloth* cloth) {
    constexpr int ROUNDS = 12;
    constexpr float HASTE = 1.6f;
    int side = cloth->side;
    std::vector<Offset>& o = cloth->offsets;
    for (int round = 0; round < ROUNDS; ++round)
        for (int row = 1; row < side; ++row)
            for (int i = row * side + 1; i < (row + 1) * side; ++i) {
                bool lastColumn = i % side == side - 1, lastRow = row == side - 1;
                const Span &left = cloth->right[i - 1], &up = cloth->down[i - side], &right = cloth->right[i],
                           &down = cloth->down[i];
                Offset sum = (o[i - 1] + left.wanted) * left.weight + (o[i - side] + up.wanted) * up.weight +
                             ((lastColumn ? Offset{} : o[i + 1]) - right.wanted) * right.weight +
                             ((lastRow ? Offset{} : o[i + side]) - down.wanted) * down.weight;
                float weight = left.weight + up.weight + right.weight + down.weight;
                o[i] = o[i] + (sum * (1 / weight) - o[i]) * HASTE;
            }
}

Offset Between(const Cloth& cloth, float column, float row) {
    int c = static_cast<int>(column), r = static_cast<int>(row);
    float fc = column - static_cast<float>(c), fr = row - static_cast<float>(r);
    auto at = [&](int x, int y) {
        return x % cloth.side && y % cloth.side ? cloth.offsets[y * cloth.side + x] : Offset{};
    };
    return (at(c, r) * (1 - fc) + at(c + 1, r) * fc) * (1 - fr) +
           (at(c, r + 1) * (1 - fc) + at(c + 1, r + 1) * fc) * fr;
}

// From afar one would see rows of the same stone: they run in curves.
Offset Wave(int column, int row) {
    auto sine = [](int waves, int along) {
        return 1.4f * std::sin(6.2831853f * static_cast<float>(waves * along) / FINEST);
    };
    return {sine(11, row), sine(12, column)};
}

}   // namespace

// From coarse to fine, as what is far away moves a place, too.
void lod_SpreadDetails() {
    constexpr int COARSEST = 8;
    bool repeats = std::ranges::any_of(polytrn.locks, [](const BlockLock& lock) { return lock.x || lock.y; });
    if (!lod.spread.empty() || polytrn.heights.empty() || repeats) return;
    std::vector<Cloth> cloths{Measure()};
    while (cloths.back().side > COARSEST) cloths.push_back(Coarser(cloths.back()));
    Settle(&cloths.back());
    for (; cloths.size() > 1; cloths.pop_back()) {
        const Cloth& coarse = cloths.back();
        Cloth& fine = cloths[cloths.size() - 2];
        for (int i = 0; i < fine.side * fine.side; ++i)
            fine.offsets[i] =
                Between(coarse, static_cast<float>(i % fine.side) / 2, static_cast<float>(i / fine.side) / 2);
        Settle(&fine);
    }
    for (int i = 0; i < FINEST * FINEST; ++i) {
        auto [right, down] = cloths[0].offsets[i] + Wave(i % FINEST, i / FINEST);
        lod.spread.emplace_back(right, down);
    }
}

std::pair<float, float> lod_GetSpread(int column, int row) {
    if (lod.spread.empty()) return {};
    constexpr int WITHIN = FINEST - 1;
    int c = column / SPREAD_STEP, r = row / SPREAD_STEP;
    float fc = static_cast<float>(column % SPREAD_STEP) / SPREAD_STEP,
          fr = static_cast<float>(row % SPREAD_STEP) / SPREAD_STEP;
    auto at = [&](int x, int y) {
        auto [right, down] = lod.spread[(y & WITHIN) * FINEST + (x & WITHIN)];
        return Offset{right, down};
    };
    Offset o =
        (at(c, r) * (1 - fc) + at(c + 1, r) * fc) * (1 - fr) + (at(c, r + 1) * (1 - fc) + at(c + 1, r + 1) * fc) * fr;
    return {o.right, o.down};
}
