// Teams on the server: their names and totals, changing sides, and the scoring that looks at several players.
#pragma once
#include "combat/rules/score/stats.h"
#include <string>

struct DCB;
struct ServerPlayerSlot;

inline constexpr int TEAM_RECORDS = 70;

inline constexpr int HOLD_DECAY = 1;   // seconds that an empty hill takes off each second

struct ServerTeamRecord {
    std::string name;
    PlayerStats stats;
    int32_t players_in_zone = 0;   // at the last second
    int32_t hold_seconds = 0;      // on the hill; goes down again while nobody is there
    int32_t zone_seconds = 0;      // of all its players
};

ServerTeamRecord* server_GetTeamRecord(int team);   // record 0 for any other number
void server_LoadTeamNames();                        // at start-up
void server_ResetTeamRecords();                     // all but the names

void server_BalanceSides();                         // at mission start, before the players have objects
void server_PartFireTeams();                        // after it: nobody follows an enemy
void server_SetPlayerTeam(DCB* object, int team);   // of any object, and tells the clients
void server_LeaveFireTeam(ServerPlayerSlot* slot);
bool server_MayPlayFor(const ServerPlayerSlot& slot, int team);            // they know its password, if it has one
std::string server_DescribeNewSide(const std::string& player, int team);   // "" without sides

int server_CountSides();            // of this game: 0, 2 or 4
int server_CountOnTeam(int team);   // who play for it, with or without a connection
int server_GetTeamResult(int team);
int server_GetSlotResult(ServerPlayerSlot* slot);       // what ranks them in this game type
void server_ScoreZoneEvent(DCB* point, DCB* claimer);   // a takeover: for them, or for all of their team who are there
bool server_IsInsideZone(const DCB* point, const DCB* person);

void server_TickTeamRecords();   // once a second, after server_ScorePresence
