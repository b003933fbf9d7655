// DEATH: where the player chooses his place to come in, when a mission with spawn points begins and after he has died.
// The game runs on under it and still gets the keys. What its three files share.
#pragma once
#include "menu/screens/mapview.h"
#include "menu/screens/screens.h"

inline constexpr ScreenWindows DEATH{"DEATH"};
inline constexpr int NO_SPAWN_POINT = -1;   // the value of a line of the list that cannot be chosen

extern MapView deathscr_Map;   // lasts from one visit to the next

void deathscr_FitMap();   // round the spawn points and the player
void deathscr_OnMap(MenuEvent event, const WindowEvent& data, int key);

bool deathscr_IsDeadForGood();   // in a game with one life
void deathscr_UpdateTexts();
