// The tail of markers (route points, effect markers, zones, spawn markers) and of the waypoint markers that
// players set.
#pragma once
#include "world/objects/dcb/dcb.h"

struct MarkerDcb : DCB {
    int32_t wait = 0;   // route points: ticks to stay
    int32_t waypoint_value = 0;
    int16_t completing_event = 0;   // the mission event that completes this waypoint, 0 = none
    bool chained = false;           // completes together with the next one
    bool completed = false;

    char effect_name[32] = {};   // effect markers: what to play ...
    int32_t effect_key = 0;      // ... and the number that starts it

    int32_t location = -1;       // location markers: index among the location names
    uint8_t derived_order = 0;   // vehicle markers: nearness to the front
    DCB* sender = nullptr;       // player-set waypoints
    int32_t label = 0;           // not 0: `name` is drawn above it
};
