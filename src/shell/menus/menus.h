// The states before and after a mission.
#pragma once
#include "game/state.h"
#include <string>

extern ProgramState menus_MainMenu;   // "MainMenu"
extern ProgramState menus_PreMenu;    // "PreMenu": joining or hosting
extern ProgramState menus_PostMenu;   // "Post Menu": why the mission ended

void menus_PlayIntro();               // before the first menu
void menus_AskName(void (*then)());   // the first menu asks for the player's; `then` makes their wish
// To the player, as soon as "MainMenu" is there; "" says nothing. The heading is a key of the menus' texts.
void menus_TellWhy(const std::string& why, const char* heading);
