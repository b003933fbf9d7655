// The terrain's life in a mission: described, started, drawn, freed.
//     polytrn_LoadDescription   (data/description.h) true when there is a terrain
//     polytrn_Start             builds it; or polytrn_Restart, when the same mission begins again
//     polytrn_Free              at the mission's end
// None of this needs a window or a graphics device. What draws the terrain (its quad tree, its detail cache) is set up
// beside these calls by the mission's start and end.
#pragma once
#include <cstdint>
#include <string_view>

// A negative water override is a water level with its top bit set. Only a server reads the mission's tile data file;
// clients are sent it.
void polytrn_Start(int32_t waterOverride, std::string_view missionName, bool server);
void polytrn_Restart(int32_t waterOverride);
void polytrn_Free();

// What peers compare when a player enters a game. Always 0: other versions send 0.
inline void polytrn_GetMapCrcs(uint32_t* heights, uint32_t* colours) { *heights = *colours = 0; }
