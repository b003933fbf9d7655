// The game server: the authority of every game, also of one for a single player, who talks to it through the loop-back.
// This is its own state and its life; docs/network.md shows the way of a request.
//
//     server_Start                      at start-up, before hosting and after leaving
//       server_Reset..., _Setup...      at every mission start
//         server_Tick                   once a tick of the game loop
//       server_ClearMissionState        when the mission is left or restarted
//     server_Cleanup                    when the session stops
#pragma once
#include "core/lists/lists.h"
#include "world/objects/dcb/dcb.h"
#include <vector>

// What lasts from one mission of a session to the next.
struct ServerSession {
    int32_t send_interval = 1;                    // ticks between two packets to a peer
    int32_t update_budget = 600;                  // bytes of a world update
    uint32_t start_tick = 0;                      // milliseconds of the system
    int32_t number = 0;                           // six digits, for the lobby
    bool locked = false;                          // takes no new players
    bool lists_players = false;                   // in the announcement to the online service
    bool has_reported = false;                    // this program's identity, to the statistics host
    uint32_t player_password_seed = 0;            // not 0: everybody needs their server_PlayerPassword. Nothing sets it
    bool last_game = false;                       // the session ends after this one
    bool cease_fire = false;                      // see server_SetCeaseFire
    int32_t games_ended = 0, team_wins[5] = {};   // the server log tells them
    int32_t last_game_type = 0;                   // of the mission before
    LabelPool squads;                             // of the lobby, by their ids: names and tags
};

// What every mission start clears: the same input then gives the same game, whatever was played before.
struct ServerMission {
    int32_t frame = 1;   // one more at the end of every server_Tick; stamps shots and fire clocks
    uint8_t frame_rate = 0, load = 0;
    bool join_steps = false;       // it runs: players may come in
    int32_t player_count = 0;      // who could be seen in the game at the last second
    int32_t start_countdown = 0;   // seconds
    int32_t end_countdown = 0;     // frames
    int32_t breath_limit = 20;     // scripts call it "breathtime"; they drown after four times as many steps
    int32_t team_flags[3] = {}, team_targets[3] = {};   // of teams 1 and 2
    int32_t spawn_turn = 0;                             // round the spawn markers
    int32_t list_turn = 0, flag_turn = 0;               // where the last second stopped
    bool checks_ammo_next = false;
    std::vector<DcbHandle> changed_sides;   // objects, each once: late joiners ask for them
};

struct ServerState : ServerSession, ServerMission {};
extern ServerState server_State;

void server_Start();
void server_ResetSession();   // before a new game
void server_Cleanup();

// At mission start, in this order, once the objects are set up.
void server_ResetSlotsForMission();
void server_ResetMissionLists();
void server_SetupMissionSlots();
void server_BeginMission();   // all is loaded

void server_Tick();
void server_PumpNetworkWhileLoading();   // so that peers do not time out

void server_ClearMissionState();
