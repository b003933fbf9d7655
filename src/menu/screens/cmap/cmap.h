// CMAP: the command map, which fills the picture while the mission runs on under it. What its files share.
// All that the player sends from here goes to the server (net/client/fireteams.h), and what comes back changes
// the player list, from which the screen is kept up to date.
#pragma once
#include "menu/screens/screens.h"
#include <vector>

struct ClientPlayerEntry;
struct MarkerDcb;

inline constexpr ScreenWindows CMAP{"CMAP"};

// waypoints.cpp: the two maps, and the waypoints that the player puts on them
void cmap_SetupMaps();
void cmap_RefreshMaps();
void cmap_UseMap(const char* map);   // "MAP", "ORDERS_MAP", or null: the tab has none
void cmap_ResetMap();
std::vector<MarkerDcb*> cmap_GetWaypoints();   // the local player's own, which are what the mission has of them

// orders.cpp
void cmap_SetupOrders();
void cmap_FillOrderLists();
void cmap_ClearOrders();

// players.cpp: the lists of the own fire team's side and of all players
void cmap_SetupPlayers();
void cmap_UpdateTeamList();
void cmap_UpdatePlayerList();
void cmap_ForgetVote();
bool cmap_Follows(const ClientPlayerEntry& player);   // the local player
