// Segments and lines of sight over the ground.
#include "world/terrain/locate.h"
#include <algorithm>
#include <cstdlib>

// A walk along a line in equal steps. y runs along the rows: it is the negated world y.
struct March {
    Fixed x, y, z;
    Fixed stepX, stepY, stepZ;
    int64_t part;   // of the line that one step covers, 16.16
};

// Steps of 2^metreBits metres along the longer axis.
static March StartMarch(const FixedVec& from, const FixedVec& to, Fixed offset, int metreBits) {
    int64_t dx = int64_t{to.x} - from.x, dy = int64_t{from.y} - to.y, dz = int64_t{to.z} - from.z;
    int64_t part = (int64_t{1} << (32 + metreBits)) / std::max(std::abs(dx), std::abs(dy));
    auto step = [&](int64_t d) { return static_cast<Fixed>((d * part + 0x8000) >> 16); };
    return {from.x + offset, offset - from.y, from.z, step(dx), step(dy), step(dz), part};
}

// Tests one point after the other with over(march, first sample column, first row of its block) until one is
// blocked; false when the line is used up. The start is always tested, the end never.
template <class Over> static bool MarchIsBlocked(March* m, Over over) {
    constexpr Fixed IN_SECTOR = SECTOR_SIZE - 1;
    int64_t left = FIXED_ONE;
    for (;;) {
        int block = ground_BlockAt(m->x >> 25, m->y >> 25);
        int column = SECTOR_METRES * ((block - 1) >> 1 & 1), row = SECTOR_METRES * ((block - 1) & 1);
        Fixed x = m->x & IN_SECTOR, y = m->y & IN_SECTOR;
        do {
            if (block ? over(column, row, x, y) : m->z <= 0) return true;
            left -= m->part;
            m->x += m->stepX, m->y += m->stepY, m->z += m->stepZ;
            x += m->stepX, y += m->stepY;
            if (left <= 0) return false;
        } while (static_cast<uint32_t>(x | y) < static_cast<uint32_t>(SECTOR_SIZE));
    }
}

static bool Shorter(const FixedVec& a, const FixedVec& b, Fixed most) {
    return std::abs(int64_t{b.x} - a.x) < most && std::abs(int64_t{b.y} - a.y) < most;
}

// As polytrn_SegmentHit; a hit also leaves the steps of the march, in world axes.
static int FindSegmentHit(const FixedVec& start, const FixedVec& end, FixedVec* hit, FixedVec* steps) {
    *steps = {};
    if (Shorter(start, end, 0x1000)) {
        Fixed ground = polytrn_GetGroundHeight(start.x, start.y);
        if (hit) *hit = {start.x, start.y, ground};
        bool above = start.z > ground && end.z > ground, below = start.z < ground && end.z < ground;
        return above || below;
    }
    if (polytrn.heights.empty()) return 0;

    // Half a metre further, a truncated index picks the nearest sample.
    constexpr Fixed HALF = 0x8000;
    March m = StartMarch(start, end, HALF, 0);
    bool blocked = MarchIsBlocked(&m, [&m](int column, int row, Fixed x, Fixed y) {
        Fixed sample = polytrn.heights[(row + (y >> 16)) * GROUND_SIDE + column + (x >> 16)] << 8;
        return sample >= m.z && polytrn_GetGroundHeight(m.x - HALF, HALF - m.y) >= m.z;
    });
    if (!blocked) return 1;
    if (hit) *hit = {m.x - HALF, HALF - m.y, m.z};
    *steps = {m.stepX, -m.stepY, m.stepZ};
    return 0;
}

int polytrn_SegmentHit(const FixedVec& start, const FixedVec& end, FixedVec* hit) {
    FixedVec steps;
    return FindSegmentHit(start, end, hit, &steps);
}

int polytrn_SegmentHitRefined(const FixedVec& start, const FixedVec& end, FixedVec* hit) {
    FixedVec step;
    if (FindSegmentHit(start, end, hit, &step)) return 1;
    if (!hit || step == FixedVec{}) return 0;

    FixedVec p = *hit;
    auto above = [&p] { return p.z - polytrn_GetGroundHeight(p.x, p.y); };
    step = {step.x >> 2, step.y >> 2, step.z >> 2};
    for (int i = 0; i < 9 && above() < 0; ++i) p = p - step;
    for (int i = 0; i < 9 && above() > 0; ++i) p = p + step;
    for (int i = 0; i < 8; ++i) {
        p = above() < 0 ? p - step : p + step;
        step = {step.x >> 1, step.y >> 1, step.z >> 1};
    }
    *hit = p;
    return 0;
}

int polytrn_LineOfSight(const FixedVec& from, const FixedVec& to, FixedVec* blocked) {
    FixedVec unused;
    FixedVec& out = blocked ? *blocked : unused;
    FixedVec start = from;   // the caller may pass one record for both
    out = to;
    if (polytrn_GetSampleHeight(to.x, to.y) > to.z) {
        out = start;
        return 0;
    }
    if (Shorter(start, to, 0x20000)) {
        if (polytrn_GetSampleHeight(start.x, start.y) <= start.z) return 1;
        out = start;
        return 0;
    }
    const auto& cells = polytrn.ranges[1];   // 4 m each, 256 a row
    if (cells.empty()) return 0;

    constexpr Fixed OFFSET = 0x10000;
    March m = StartMarch(start, to, OFFSET, 2);
    if (!MarchIsBlocked(&m, [&](int column, int row, Fixed x, Fixed y) {
            return cells[(row / 4 + (y >> 18)) * 256 + column / 4 + (x >> 18)].low << 15 >= m.z;
        }))
        return 1;
    out = {m.x - OFFSET, OFFSET - m.y, m.z};
    return 0;
}

int polytrn_IsVisibleFromCamera(const FixedVec& eye, const FixedMatrix& camera, const FixedVec& point, Fixed size) {
    FixedVec from = eye + FixedVec{0, 0, FIXED_ONE};
    if (polytrn_LineOfSight(from, point + FixedVec{0, 0, size})) return 1;
    auto axis = [&camera](int row, Fixed length) {
        const int32_t* r = camera.r[row];
        return FixedVec{math_Mul(r[0], length) >> 6, math_Mul(r[1], length) >> 6, math_Mul(r[2], length) >> 6};
    };
    FixedVec side = axis(0, size), top = point + axis(1, size / 2);
    return polytrn_LineOfSight(from, top - side) || polytrn_LineOfSight(from, top + side);
}
