// Vehicle spawn markers: in games with ordered takeover points, a team's destroyed vehicles come back at the free
// marker nearest to the front. Server only. Owns the teams' lists of vehicles and the list of markers.
#pragma once

struct DCB;

inline constexpr int SPAWN_MARKER_TICKS = 32;

void spawnmarker_StartMission();   // the next three, for every vehicle
void spawnmarker_Clear();
// A negative team: the vehicle's own. False: team 0, which has no list, or no team at all.
bool spawnmarker_AddVehicle(DCB* vehicle, int team);
void spawnmarker_Build();
void spawnmarker_Tick();   // every SPAWN_MARKER_TICKS: sets the spawn_pose of those that get a marker
