// What guests have of the mission's events, which only the host runs. What a script's keyword does, too, travels as
// that keyword (missions/wac/replicate.h), the rest as lines of the commands that a client takes from its server:
//
//   EVENTACTION type a b             lamps, the waypoints' display, a flashing HUD element: ActionType
//   WAYPOINTDONE handle
//   ZONES location music reverb      where they stand: the values of the mission's zones
#pragma once
#include <string_view>

struct DCB;
struct MarkerDcb;
struct MissionAction;
struct ServerPlayerSlot;

// --- On the host

void evt_TellAction(const MissionAction& action);   // it has just run
void evt_TellWaypoint(const MarkerDcb& waypoint);   // it is completed
void evt_TellNewcomer(ServerPlayerSlot* slot);      // as they enter: all that holds by now
void evt_TellZones();                               // once a second, to whom they change

// --- On a guest

void evt_TakeLine(std::string_view word, const int (&arguments)[3]);   // anything else does nothing
