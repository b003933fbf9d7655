// The graphics at start-up and at the start and end of a mission.
#pragma once

bool main_OpenGraphics(bool firstStart);   // false: no device, as the player has read
void main_CloseGraphics();

// For a mission, while the loading screen shows: the player's options, before its models load; fonts and modules.
void main_ApplyVideoOptions();
void main_LoadMissionGraphics();
void main_FreeMissionGraphics();   // whatever is left, after the modules and the models
