// What the map's layers draw with: icons, triangles and lines are collected and go to the device in a few draws.
// Places are pixels; polytrn_MapPoint gives them for the map that was begun last.
#pragma once
#include "gfx/clip2d.h"
#include "hud/toolkit/draw.h"

// The map that is being drawn.
struct MapCanvas {
    GhwRectF box = {};
    GhwPointF middle;
    float radius = 0;
    Angle rotation = 0;              // with the mission's half turn
    bool masked = false;             // by depth
    std::vector<ScreenRect> names;   // where some stand already
};
extern MapCanvas hud_Map;

GhwPointF hud_MapPoint(FixedVec world);
bool hud_IsOnMap(GhwPointF point, float margin);

// Turned clockwise. An unknown frame draws nothing.
void hud_AddMapIcon(GhwPointF middle, float halfWidth, float halfDepth, Angle turn, uint32_t colour, int frame);
void hud_AddMapLine(GhwPointF from, GhwPointF to, uint32_t colour);
void hud_AddMapTriangles(std::span<const GhwPointF> corners, uint32_t colour);
void hud_AddMapRing(GhwPointF middle, float radius, uint32_t colour, uint32_t fill);
void hud_FlushMapBatch();   // triangles, lines, then icons

// Over all that was collected so far.
void hud_DrawMapText(GhwPointF top, const std::string& text, uint32_t colour,
                     const FontHandle& font = text_Fonts.plain);
// Under what it belongs to, or below the names that are there already.
void hud_DrawMapName(GhwPointF top, const std::string& text, uint32_t colour,
                     const FontHandle& font = text_Fonts.plain);
// One icon at once, anywhere on the screen.
void hud_DrawMapSquare(GhwPointF middle, float halfSize, float turns, uint32_t colour, int frame);
