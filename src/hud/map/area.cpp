// The area of a network game, which the maps show at first.
#include "game/role.h"
#include "hud/map/map.h"
#include "net/client/client.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/places.h"
#include <algorithm>

static constexpr int FIRST_GAME_MARKER = 6001, LAST_GAME_MARKER = 6099;   // where people come in, go to and hold out
static constexpr Fixed MARGIN = 20 * FIXED_ONE;

MapArea hud_FindGameArea() {
    if (!game_Role.network_game || !player_Local) return {};
    FixedVec low = {INT32_MAX, INT32_MAX, 0}, high = {INT32_MIN, INT32_MIN, 0};
    auto hold = [&](FixedVec p) {
        low = {std::min(low.x, p.x), std::min(low.y, p.y), 0};
        high = {std::max(high.x, p.x), std::max(high.y, p.y), 0};
    };
    for (const MarkerDcb& marker : dcb_Markers())
        if (marker.item && marker.item->id >= FIRST_GAME_MARKER && marker.item->id <= LAST_GAME_MARKER)
            hold(marker.pose.position);
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n)
        if (const DCB* point = dcb_GetInsertionPoint(n); point->item) hold(point->pose.position);
    if (low.x > high.x) return {};
    if (!client_State.choosing_insertion) hold(player_Local->pose.position);   // until then they are nowhere
    auto middle = [](Fixed a, Fixed b) { return a / 2 + b / 2; };
    return {{middle(low.x, high.x), middle(low.y, high.y), 0},
            math_ToFloat(high.x / 2 - low.x / 2 + MARGIN) * 2,
            math_ToFloat(high.y / 2 - low.y / 2 + MARGIN) * 2};
}

float MapArea::RangeFor(int pixelsWide, int pixelsHigh) const {
    float aspect = static_cast<float>(std::max(pixelsWide, 1)) / static_cast<float>(std::max(pixelsHigh, 1));
    return std::max(width, depth * aspect) / MAP_METRES_ACROSS;
}
