// Team markers: places that a player has marked for their side, for a while. One for each owner.
#pragma once
#include "core/math/fixed.h"
#include <span>

struct DCB;

enum TeamMarkerKind : uint8_t { MARK_TARGET = 1, MARK_RADIO = 3 };   // a designated target; the place of a radio call

struct TeamMarker {
    DCB* owner = nullptr;
    FixedVec position;
    int32_t frames = 0;   // left
    uint8_t radius = 0;   // whole metres
    uint8_t kind = 0;     // TeamMarkerKind
};

void server_MarkObject(DCB* owner, FixedVec position, int frames, int radius, int kind);
std::span<const TeamMarker> server_TeamMarkers();
void server_TickMarkers();
void server_ClearMarkers();
