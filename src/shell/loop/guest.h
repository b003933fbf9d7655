// A guest is a client of another program's game. What a host reads from the mission's file they ask the server for.
// False, here: it was not to be, and the state that follows is queued.
#pragma once
#include "game/role.h"

inline bool guest_IsOne() { return game_Role.network_game && !game_Role.host; }

bool guest_AskForMission();   // first of all: what is played, and by which rules
bool guest_AskForWorld();     // once the ground is there: its objects
