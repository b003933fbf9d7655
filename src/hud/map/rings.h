// What lies round the rim of the map that is being drawn (batch.h): pointers to things beyond it, the compass, and
// from where danger comes.
#pragma once
#include "hud/map/batch.h"
#include "hud/map/map.h"

enum PointerPart { POINTER_LINE = 0x1, POINTER_INSIDE = 0x2, POINTER_OUTSIDE = 0x4 };
struct MapPointer {
    FixedVec target;
    uint32_t colour = 0;
    int parts = POINTER_INSIDE | POINTER_OUTSIDE;   // PointerPart: which are drawn
    Fixed offset = 0;                               // taken off its distance
};
// A mark on the target where the map shows it, else an arrow at the rim.
void hud_DrawMapPointer(const MapPointer& pointer, MapViewRequest* request);

// The object that the game has pointed out (markers.h). Without a request it counts as inside. Gives its label.
struct MapTargetLabel : MapPointerLabel {
    uint32_t colour = 0;
};
MapTargetLabel hud_DrawMapTarget(const MapViewRequest* request);

// The selected waypoint lies above the player, at their height, or below them.
enum WaypointLevel { WAYPOINT_ABOVE, WAYPOINT_BELOW, WAYPOINT_LEVEL };
struct WaypointCue {
    uint32_t colour = 0;
    WaypointLevel level = WAYPOINT_LEVEL;
};
void hud_UpdateAglColour();
const WaypointCue& hud_GetWaypointCue();

void hud_DrawDamageSlices();
void hud_DrawThreatRing(GhwPointF middle, float radius, const FixedPose& viewer);
void hud_DrawCompassRing(Angle rotation);
