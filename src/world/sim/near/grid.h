// A grid over the ground that finds the few things near a place without looking at all of them. It repeats every
// kilometre, so it covers any world; callers test what they are given. Rebuilt whole, in one pass over the positions.
#pragma once
#include "core/math/fixed.h"
#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

class GroundGrid {
public:
    static constexpr int SIDE = 32;   // cells, of 32 m each
    static constexpr int CELL_BITS = 21;

    // `place` gives the position of thing i.
    template <typename Place> void Build(size_t count, Place place) {
        starts_.fill(0);
        cells_.resize(count);
        items_.resize(count);
        for (size_t i = 0; i < count; ++i) {
            FixedVec p = place(i);
            cells_[i] = static_cast<uint16_t>(CellOf(p.x >> CELL_BITS, p.y >> CELL_BITS));
            ++starts_[cells_[i] + 1u];
        }
        for (size_t c = 1; c < starts_.size(); ++c) starts_[c] = static_cast<uint16_t>(starts_[c] + starts_[c - 1]);
        auto next = starts_;
        for (size_t i = 0; i < count; ++i) items_[next[cells_[i]]++] = static_cast<uint16_t>(i);
    }

    // Calls `visit` with the number of everything whose position may lie within the reach of a point.
    template <typename Visit> void Near(FixedVec point, Fixed reach, Visit visit) const {
        if (items_.empty()) return;
        int x0 = (point.x - reach) >> CELL_BITS, x1 = std::min((point.x + reach) >> CELL_BITS, x0 + SIDE - 1);
        int y0 = (point.y - reach) >> CELL_BITS, y1 = std::min((point.y + reach) >> CELL_BITS, y0 + SIDE - 1);
        for (int y = y0; y <= y1; ++y)
            for (int x = x0; x <= x1; ++x) {
                size_t cell = CellOf(x, y);
                for (size_t i = starts_[cell]; i < starts_[cell + 1]; ++i) visit(size_t{items_[i]});
            }
    }

private:
    static size_t CellOf(int x, int y) { return static_cast<size_t>((y & (SIDE - 1)) * SIDE + (x & (SIDE - 1))); }
    std::array<uint16_t, SIDE * SIDE + 1> starts_{};
    std::vector<uint16_t> cells_, items_;
};
