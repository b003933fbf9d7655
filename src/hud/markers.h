// Direction markers: from where the player was hurt or nearly hit in the last second, and which missiles home on them.
// The corner map shows them as slices and on its threat ring. And the target: an object that the map points out.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"
#include <span>

struct DCB;

enum DirMarkerKind {
    MARKER_HURT = 0,
    MARKER_NEAR_MISS = 1,
    MARKER_SNIPER_HURT = 2,        // by somebody of the sniper's class
    MARKER_SNIPER_NEAR_MISS = 3,   // ... with a weapon of category 3
    MARKER_OWN_HURT = 255,         // from all sides
};
// False: all 128 are in use, or the game is played without tracers.
bool hud_AddDirMarker(const DCB* source, FixedVec position, int kind);
// Once for each tick that is drawn.
void hud_AgeDirMarkers(int tick, const FixedPose& viewer);

bool hud_IsUnderFire();   // one was added within the last second

// Sectors count anticlockwise. Of twelve, 2 is ahead and 5 to the left.
inline constexpr int WIDE_SECTORS = 12, FINE_SECTORS = 24;
struct HudMarkerSectors {
    bool hurt[WIDE_SECTORS] = {}, near_miss[WIDE_SECTORS] = {};
    bool sniper_hurt[FINE_SECTORS] = {}, sniper_near_miss[FINE_SECTORS] = {};
};
const HudMarkerSectors& hud_GetMarkerSectors();
Angle hud_MapBearing(FixedVec from, FixedVec to);   // the bearing plus a quarter turn: less a heading, ahead is up
int hud_SectorOf(FixedVec position, const FixedPose& viewer, int sectors);

// A missile that homes on the local player says so in every tick; at most 64 are listed.
struct HudTrackedObject {
    const DCB* object;
    FixedVec position;
};
void hud_TrackObject(const DCB* missile);
std::span<const HudTrackedObject> hud_GetTrackedObjects();

inline constexpr int INFO_WANTS_RIDE = 1;   // DCB::info_mode of who has called for one
struct HudTargetInfo {
    DCB* object = nullptr;
    int ticks = 0;           // that it is still shown
    FixedVec position;       // where it was pointed out
    bool friendly = false;   // of the local player's side, or of none
    uint32_t colour = 0;
};
DCB* hud_SetTargetInfo(DCB* object);   // returns it; hidden objects and the local player are not taken
const HudTargetInfo& hud_GetTargetInfo();

// The life cycle, by hud.cpp.
void hud_ClearMarkers();
void hud_ClearTargetInfo();
void hud_TickMarkers();
