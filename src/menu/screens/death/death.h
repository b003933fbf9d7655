// DEATH: where the player chooses his place to come in, when a mission with spawn points begins and after he has died.
// The game runs on under it and still gets the keys. What its three files share.
#pragma once
#include "menu/screens/screens.h"

inline constexpr ScreenWindows DEATH{"DEATH"};
inline constexpr int NO_SPAWN_POINT = -1;   // the value of a line of the list that cannot be chosen

// The map's view lasts from one visit to the next.
struct SpawnMapView {
    float zoom = 4;                 // 1.0 shows 328 m from side to side
    int32_t pan_x = 0, pan_y = 0;   // from the player, 16.16 metres
    bool panning = false, zooming = false;
    MenuPoint last_mouse;
};
extern SpawnMapView deathscr_Map;

void deathscr_FitMap();   // round the spawn points and the player
void deathscr_OnMap(MenuEvent event, const WindowEvent& data, int key);

bool deathscr_IsDeadForGood();   // in a game with one life
void deathscr_UpdateTexts();
