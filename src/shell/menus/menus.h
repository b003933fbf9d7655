// The states before and after a mission.
#pragma once
#include "game/state.h"

extern ProgramState menus_MainMenu;   // "MainMenu"
extern ProgramState menus_PreMenu;    // "PreMenu": joining or hosting
extern ProgramState menus_PostMenu;   // "Post Menu": why the mission ended

// Videos behind the menus: 0 the header, 1 the middle, 2 the footer.
void bink_ShowMenuVideo(int slot);
void bink_HideMenuVideo(int slot);
