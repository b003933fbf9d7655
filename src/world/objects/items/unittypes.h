// What an item's "unit_type" says of a vehicle: how it breaks, burns and is shown.
#pragma once
#include "world/objects/items/itemdef.h"

enum UnitType : int {
    UNIT_NONE = 0,
    UNIT_CAR = 1,
    UNIT_TANK = 2,
    UNIT_HELICOPTER = 3,
    UNIT_PLANE = 4,
    UNIT_BOAT = 5,   // from here to the large ship it floats
    UNIT_SMALL_SHIP = 6,
    UNIT_MEDIUM_SHIP = 7,
    UNIT_LARGE_SHIP = 8,
    UNIT_INSTALLATION = 9,
    UNIT_TRAIN = 10,
    UNIT_BRIDGE = 11,
    UNIT_BIKE = 12,
};

inline bool itm_IsBoat(const ItemDef& item) { return item.unit_type >= UNIT_BOAT && item.unit_type <= UNIT_LARGE_SHIP; }
inline bool itm_IsAircraft(const ItemDef& item) {
    return item.unit_type == UNIT_HELICOPTER || item.unit_type == UNIT_PLANE;
}
