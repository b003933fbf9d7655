// The graphics at start-up, and the modules that the graphics manager calls.
#pragma once

void main_IntroduceGraphicsModules();      // fills gfx_Modules
bool main_OpenGraphics(bool firstStart);   // false: no device, as the player has read
void main_CloseGraphics();

// For a mission, while the loading screen shows: the player's options, before its models load; fonts and modules.
void main_ApplyVideoOptions();
void main_LoadMissionGraphics();
void main_FreeMissionGraphics();   // whatever is left, after the modules and the models

// What a device reset empties is released and made again. For Ghw::SetResetCallbacks: one pair while the menus run,
// the other in a mission.
void gfxmgr_PreResetMenu();
void gfxmgr_PostResetMenu();
void gfxmgr_PreResetGame();
void gfxmgr_PostResetGame();
