// The large pieces that a mission's start loads, in the order in which it does. missionstart.cpp calls them.
#pragma once

// Each gets 1 when the same mission begins again: what it would load once more is still there then.
void main_LoadWeapons(int restart);   // before the mission, which names them
bool main_LoadMission();              // from its file, or from what the server told a guest
bool main_LoadTerrain(int restart);   // that its header names
void main_SetUpWorld(int restart);    // the objects
