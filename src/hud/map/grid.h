// The map's grid: squares of 300 m, named by letters from west to east and numbers from south to north. They count
// from the mission's origin marker, so that all players mean the same square.
#pragma once
#include "core/math/fixed.h"
#include <string>

inline constexpr int hud_GridOriginItemId = 2043;

void hud_FindMapOrigin();        // by hud_Init
Angle hud_MapRotationOffset();   // a half turn where the mission has south up

std::string hud_FormatGridColumn(Fixed coordinate);
std::string hud_FormatGridReference(FixedVec position);   // "(B,3)"

// Of a map with north or south up. Its corner names the square of a place.
void hud_DrawMapGrid(FixedVec centre, FixedVec named, int lineAlpha, int labelAlpha);
