// DEATH: where the player chooses their place to come in, when a mission with spawn points begins and after they have
// died. The game runs on under it and still gets the keys. What its three files share.
#pragma once
#include "menu/screens/mapview.h"
#include "menu/screens/screens.h"
#include <vector>

inline constexpr ScreenWindows DEATH{"DEATH"};
inline constexpr int NO_SPAWN_POINT = -1;   // the value of a line of the list that cannot be chosen

extern MapView deathscr_Map;   // lasts from one visit to the next

void deathscr_FitMap();   // to the game's area, or round the spawn points and the player
void deathscr_OnMap(MenuEvent event, const WindowEvent& data, int key);
bool deathscr_WasMapDragged();   // since the button went down
int deathscr_ClickedOnMap();     // the insertion point under the last click; NO_SPAWN_POINT: it met none, or was a drag

// The places among which they may choose now, as the list has them: 0 is the starting point.
std::vector<int> deathscr_ListPlaces();

bool deathscr_IsDeadForGood();    // in a game with one life
int deathscr_SecondsToReturn();   // of who has chosen, but has to wait; 0: they have not, or need not
void deathscr_UpdateTexts();
