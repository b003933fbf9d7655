// The states before and after a mission.
#pragma once
#include "game/state.h"

extern ProgramState menus_MainMenu;   // "MainMenu"
extern ProgramState menus_PreMenu;    // "PreMenu": joining or hosting
extern ProgramState menus_PostMenu;   // "Post Menu": why the mission ended
