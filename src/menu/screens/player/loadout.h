// What a player carries, chosen in lists: a weapon and its clips for each hand, grenades, and what it all weighs.
// The same windows are on PLAYER_INFO and on WEAPON. Only one of these pages is ever up, so there is one state: it is
// begun with a page and a loadout text, and gives the text back as the windows have it. A page may lack any window.
#pragma once
#include "game/settings/loadout.h"
#include "menu/screens/screens.h"

struct LoadoutCarrier {
    int side = 0;                            // 0 blue, 1 red
    int character_class = FIRST_CLASS + 3;   // others than the five may carry everything
    bool (*allows)(int weapon) = nullptr;    // what the mission has; null: everything
};

void loadout_SetUpPage(const ScreenWindows& page);

// Fills every list for them, from their loadout text.
void playerinfo_FillWeaponLists(const ScreenWindows& page, const LoadoutCarrier& carrier, const std::string& packed);
std::string playerinfo_BuildLoadoutString();
float playerinfo_ComputeWeight();   // pounds
