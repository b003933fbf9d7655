// Projection: where a place of the world lies in the picture that is being drawn, and the markers that stand on it.
#pragma once
#include "core/math/fixed.h"
#include "hud/layout.h"

enum EdgeFlag { EDGE_LEFT = 0x1, EDGE_RIGHT = 0x2, EDGE_TOP = 0x4, EDGE_BOTTOM = 0x8, EDGE_BEHIND = 0x10 };

struct HudProjection {
    HudPoint pixel;                   // outside the view: on the screen's edge at that side
    float exact_x = 0, exact_y = 0;   // the same wherever it is, and not rounded
    int edges = 0;                    // EdgeFlag; 0: in view
    Fixed depth = 0;
};
HudProjection hud_ProjectToScreen(FixedVec world);

// A point of an object as it is drawn in this frame, which lies between two ticks.
FixedVec hud_AsDrawn(const DCB* object, FixedVec point);

enum WorldMarkerStyle {
    MARKER_RING = 0,
    MARKER_HELICOPTER = 5,
    MARKER_CAR = 6,
    MARKER_BOAT = 7,
    MARKER_OTHER_POINT = 8,
    MARKER_OWN_POINT = 9,
};
// A stem that rises from a place, with a head on it.
struct HudWorldMarker {
    FixedVec position;
    int style = MARKER_RING;
    float scale = 1;
    uint32_t colour = 0, fill = 0;   // the second of a ring; 0: none
    std::string top_label, foot_label, upper_label;
};
bool hud_DrawWorldMarker(const HudWorldMarker& marker);   // false: it is out of view
