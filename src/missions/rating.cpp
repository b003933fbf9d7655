#include "missions/rating.h"
#include "game/ticks.h"
#include "world/objects/mission/tables.h"
#include <algorithm>

int mission_ComputeRating(int points, int ticks) {
    static constexpr int USUAL_MINUTES = 15;
    double total = 0.2 * std::max(points, 0);
    int limit = (mission_Header.time_limit > 0 ? mission_Header.time_limit : USUAL_MINUTES) * 60;
    int left = limit - ticks / TICKS_PER_SECOND;
    return left < 0 ? 0 : static_cast<int>(total * left / limit);
}
