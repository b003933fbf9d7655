/*
 * Fills a cell's 36 places from its key alone: six rows of six, 2.6 m apart, each place shifted by
 * up to 1.8 m and turned by up to a full circle. The largest offset is 1 + 13 + 1.8 = 15.8 m, so
 * plants stay inside their cell.
 */
#include "worldrender/terrain/foliage/placement.h"
#include <bit>

void foliage_GetPlaces(uint32_t key, PlantPlace (&places)[CELL_PLANTS]) {
    uint32_t state = (key & 0x1ff01ff) + std::rotl(0xa55b1eedu, static_cast<int>(key & 31));
    auto next = [&state] {
        state = std::rotl(state + std::rotl(state, 11), 4) ^ 1;
        return static_cast<float>(state & 0xffff);
    };
    for (int j = 0; j < CELL_PLANTS; ++j) {
        PlantPlace& p = places[j];
        p.v = static_cast<float>(j % 6) * 2.6f + 1 + next() * 0.00002746582f;
        p.u = static_cast<float>(j / 6) * 2.6f + 1 + next() * 0.00002746582f;
        p.angle = next() * 0.00009587372f;
    }
}
