// Spawn points: where a player is put when they enter or come back. An insertion point that they chose, or else one of
// the mission's spawn markers for their side.
#pragma once
#include "world/objects/dcb/dcb.h"

struct ServerPlayerSlot;

// Item ids of markers: until somebody of the side has died, and afterwards, or once the first are all taken.
struct SpawnMarkerTypes {
    int first, later;
};
inline constexpr SpawnMarkerTypes COOP_SPAWN_MARKERS = {6094, 6001};
inline constexpr SpawnMarkerTypes TEAM_SPAWN_MARKERS[] = {   // by team; 0 in games without sides
    {6095, 6002},
    {6096, 6003},
    {6097, 6004},
    {6098, 6090},
    {6099, 6091}};
inline constexpr int POINT_SPAWN_MARKER = 6007;   // further places round an insertion point

// Without any place for them they stay where they are, with a line in the log.
void server_PlaceSlotPlayer(ServerPlayerSlot* slot, DcbHandle spawn);
bool server_PickSpawnPoint(DCB* player, int markerType);   // the one farthest from other people; false: there is none

int server_GetSpawnTeam(const ServerPlayerSlot& slot);   // a spectator borrows one
DCB* server_GetUsableSpawn(DcbHandle spawn, int team);   // null: no insertion point, or not of that team
DCB* server_GetDefaultSpawn(int team);                   // null: none
bool server_IsSpawnOpen(const DCB* point, int team);     // of that team, and held firmly enough
