// Objects on the map that is being drawn (batch.h): which icon each has, how large and in which colour, and the blips.
// An alpha of 0 counts as opaque; turns are clockwise.
#pragma once
#include "hud/map/batch.h"

struct DCB;

inline constexpr int ITEM_ID_ZONE = 6006, ITEM_ID_PLACE_NAME = 2044;

GhwPointF hud_MapPointOfObject(const DCB* object);   // the middle of its model
Angle hud_MapTurnOf(const DCB* object);

void hud_DrawMapDot(FixedVec position, Fixed radius, uint32_t colour, uint32_t fill, float leastRadius);
void hud_DrawMapZoneDot(const DCB* zone);   // in the colour of the side that has more people in it
void hud_DrawMapIcon(FixedVec position, Angle turn, int alpha, uint32_t colour, int frame, float halfSize);
void hud_DrawMapFootprint(const DCB* object, Angle turn, int alpha);
void hud_DrawMapObjectIcon(const DCB* object, Angle turn, int alpha, uint32_t colour, int frame);
void hud_DrawMapObject(const DCB* object, Angle turn, int alpha);   // chooses frame and colour itself

bool hud_GetFlagMapStyle(const DCB* object, int* frame, uint32_t* colour);   // of flags and their bays
uint32_t hud_GetModelTeamColour(const DCB* object);

void blip_DrawAll(int alpha);
void blip_DrawCategory(int category, int alpha);

void hud_DrawMapPeople(int alpha, bool names);
