// Takeover status, the clients' half of takeovers: how far each capture has come, so that HUD and map can draw it.
// Owns one row for each object that the server has reported, 128 at most. Between two reports the meters run on by
// themselves: takeover_TickStatus, every client tick. All values are in ticks.
// The game itself does not call takeover_NearestDepth.
#pragma once
#include "core/math/fixed.h"
#include <span>

struct DCB;

struct TakeoverStatus {
    DCB* object = nullptr;
    int owner_team = 0, capture_team = 0;
    // The capture of a spawn point.
    int progress = 0, start_progress = 0;   // now, and at the last report
    int target = 0;
    int rate = 0;   // a tick: the number of occupants
    bool running = false;
    // The strength of an ordered point.
    int hold_progress = 0, hold_start = 0;
    int hold_target = 0;
    int hold_rate = 0;
    bool hold_running = false;
};

// Which rows the two searches look at.
enum TakeoverFilter : int {
    TAKEOVER_CHANGING = 0x1,
    TAKEOVER_INSIDE = 0x2,   // the position lies in the object's area
    TAKEOVER_ON_MAP = 0x4,   // it has a blip and is not locked
};

void takeover_ResetStatus();   // at mission start
void takeover_SetProgress(DCB* object, int ownerTeam, int captureTeam, int progress, int target,
                          int rate);                                              // message 83
void takeover_SetHold(DCB* object, int team, int value, int maximum, int rate);   // message 111
void takeover_TickStatus();

TakeoverStatus* takeover_FindStatus(const DCB* object);                 // null: none
TakeoverStatus* takeover_FindNearest(FixedVec position, int filters);   // null: none
Fixed takeover_NearestDepth(FixedVec position, int filters);            // in that one's area: 1.0 centre, 0 rim
