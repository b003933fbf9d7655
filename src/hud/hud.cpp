#include "hud/hud.h"
#include "core/bytes/bytes.h"
#include "game/game.h"
#include "hud/markers.h"
#include "world/objects/classes/ctrlreg.h"

// PENDING: the layout, the switches and the timers
static int waypointsShown = 1;
void hud_Init() {}
void hud_Reset() { hud_ClearMarkers(); }
void hud_TickHealth() { hud_TickMarkers(); }
void hud_ApplyDeclutterLevel(int) {}
void hud_SetElementSwitch(int, int) {}
int hud_SetWaypointsShown(int shown) { return waypointsShown = shown; }
int hud_GetWaypointsShown() { return waypointsShown; }
