// The overhead map: the round one in the HUD's corner, the views that the map key opens, the command map and the
// spawn screen's panel. One function draws them all; a request says which layers it has.
// The game itself asks for no LAYER_WAYPOINT_LEVEL.
#pragma once
#include "core/math/fixed.h"
#include "hud/layout.h"

struct MarkerDcb;

enum MapLayer : uint32_t {
    LAYER_MASK = 0x1,   // nothing shows outside the box, or outside the disc of a round map
    LAYER_BLIPS = 0x2,
    LAYER_POINT_POINTERS = 0x4,   // to the takeover points
    LAYER_POINT_LETTERS = 0x8,
    LAYER_ZONE_DOTS = 0x10,
    LAYER_PEOPLE = 0x20,
    LAYER_COMPASS = 0x40,
    LAYER_WAYPOINT = 0x80,
    LAYER_WAYPOINT_BY_HEIGHT = 0x100,   // its pointer's colour says whether it lies above or below
    LAYER_ROUND = 0x200,                // needed by compass and threats; without a grid it shows the grid reference
    LAYER_THREATS = 0x400,
    LAYER_PLACE_NAMES = 0x800,
    LAYER_GRID = 0x1000,
    LAYER_PEOPLE_NAMES = 0x2000,
    LAYER_POINT_NAMES = 0x4000,
    LAYER_POINT_LINKS = 0x8000,
    LAYER_SQUARE = 0x10000,   // the box is narrowed to its height
    LAYER_MARK_NAMES = 0x20000,
    LAYER_WAYPOINT_DISTANCE = 0x40000,
    LAYER_TARGET = 0x80000,
    LAYER_WAYPOINT_LEVEL = 0x100000,   // beside the map: whether it lies above or below
    LAYER_MARKS = 0x200000,            // the players' own waypoints
};

enum MapMode { MAP_CORNER, MAP_TURNING_BOX, MAP_BOX, MAP_FULL_SCREEN, MAP_IN_RECTANGLE };

inline constexpr Angle NORTH_UP = ANGLE_QUARTER;
inline constexpr float CORNER_MAP_RANGE = 1, MAP_VIEW_RANGE = 4;
inline constexpr float MAP_METRES_ACROSS = 65536.0f / 200;   // at a range of 1.0

// Where a network game is played, with the player: an island is large, and most of it plays no part.
struct MapArea {
    FixedVec middle;
    float width = 0, depth = 0;   // metres; 0: there is none

    explicit operator bool() const { return width > 0; }
    float RangeFor(int pixelsWide, int pixelsHigh) const;   // of a map of that size that shows all of it
};
MapArea hud_FindGameArea();

// Of several pointers, the one nearest to straight up has its distance printed.
struct MapPointerLabel {
    int best_degrees = 181;
    Fixed distance = 0;   // 0: none
    HudPoint pixel;
};

struct MapViewRequest {
    uint32_t flags = 0;           // MapLayer
    FixedVec centre, reference;   // the second is the viewer
    ScreenRect box = {};          // virtual, or as in_pixels says
    Angle rotation = NORTH_UP;    // the heading that points up
    int mode = MAP_CORNER;
    int grid_alpha = 255, people_alpha = 255, label_alpha = 255;
    float range = CORNER_MAP_RANGE;   // 1.0 shows MAP_METRES_ACROSS from side to side
    bool in_pixels = false;
    MapPointerLabel waypoint;   // set while it is drawn
};
void hud_DrawMap(MapViewRequest* request);

void hud_DrawCornerMap();

struct MapViewSetting {
    int mode = MAP_BOX;
    bool grid = true, marks = true, all_names = true;
    bool use_centre = false, use_range = false, in_pixels = false;
    FixedVec centre;
    float range = MAP_VIEW_RANGE;
    ScreenRect box = {};   // of MAP_IN_RECTANGLE
};
void hud_DrawMapView(const MapViewSetting* setting = nullptr);   // null: as the player has opened it
bool hud_MapCoversView();   // it will fill this frame, so the world and the HUD under it need not be drawn

// Where the name of a player's waypoint lies on the map that was drawn last, in pixels. Its corner is the place itself.
ScreenRect hud_GetMapMarkLabel(const MarkerDcb& mark);

// North up, with the takeover points as places to come in at.
void hud_DrawMapPanel(ScreenRect pixels, Fixed centreX, Fixed centreY, float metresPerPixel);
