// The client: what this program knows of the game from its server, which may be this program. Message handlers write
// it, the HUD and the menus read it. The players have a list of their own: players.h.
#pragma once
#include "core/math/fixed.h"
#include <array>
#include <string>
#include <vector>

struct DCB;

inline constexpr int SPECTATOR_NOTICE_TICKS = 186;

// The local player's waits as the last world update had them, in seconds.
struct ClientWaits {
    int start_countdown = 0, respawn = 0, medic = 0, spawn_point = 0, armory = 0;
    int breath = 0;   // steps of half a second under water
    int seat = 0;     // until a vehicle is served again
    bool seat_rearmed = false;
};

struct GameOverResult {
    int winner = 0;
    int side_results[2] = {};   // games with sides, and those for one player
    std::string names[3];       // of the others: the best three
    int results[3] = {};
    bool tie = false;
    int own_row = 255;
    uint32_t time = 0;   // milliseconds of the system when it came; 0: the game is not over
};

// The side that has won, or that led when the host ended the game: the server counts no victory then. 0: neither.
int client_FindWinner(const GameOverResult& result);

inline constexpr int SPAWN_GROUP_MOST = 8;

// Those who wait at an insertion point of the own side.
struct ClientSpawnGroup {
    DCB* point = nullptr;
    int waiting = 0;
    int wait = 0;                                          // seconds, for the local player
    std::array<uint16_t, SPAWN_GROUP_MOST> members = {};   // handles
};

struct ClientLine {
    int channel = 0;
    std::string text;
};

struct ClientVehicleLimit {
    int item_id = 0;
    int spawnable = 0, remaining = 0;   // 255: without limit
};

// What lasts from one mission of a session to the next.
struct ClientSession {
    int slot = 0, slot_count = 0;
    bool spectator = false;
    int restarts = 0;
    uint8_t server_quality = 0;
    std::string server_name, mission_title;
    std::string server_message;              // shown to whoever comes
    bool greeted = false;                    // it has been
    uint32_t server_flags = 0;               // ServerFlag
    uint16_t classes = 0xFFFF;               // bit n: class n may be played in this mission
    int fanfare_low = 0, fanfare_high = 0;   // gains of points at which the fanfare changes; 0: none plays
};

// What every mission start clears.
struct ClientMission {
    // --- entering
    std::string briefing[2];    // the text that the briefing page shows first, and the one after it
    uint32_t spawn_stamp = 0;   // the server's milliseconds
    bool entered = false;
    bool waiting_for_spawn = false;
    bool choosing_insertion = false, no_default_spawns = false;
    bool cease_fire = false;
    bool chat_blocked = false;
    bool vanished = false;   // the player is hidden here, whatever the world update says

    // --- the world update
    FixedVec world_origin;   // of its compact positions
    ClientWaits waits;
    bool welcomed = false;                            // who comes late, with a tip
    bool knows_weather = false;                       // has heard from the server what it is
    uint32_t zone_mask = 0;                           // bit z: the own side holds zone z
    int breath_limit = 20;                            // they drown at four times as many steps
    int hit_notice = 0;                               // updates for which "you have hit" still shows
    int spectator_notice = 0;                         // ticks for which the HUD names the spectator's camera
    uint8_t server_frame_rate = 0, server_load = 0;   // of a remote server; percent

    // --- life
    uint32_t net_tick = 0, net_tick_reported = 0;   // the fire clock; 0: it does not run
    bool revived = false;
    std::string last_notice;       // of their death, above all: the death screen shows it
    std::string server_notice;     // to them alone; the death screen shows it, too
    int server_notice_until = 0;   // tick
    int next_medic_call = 0;       // tick
    std::vector<ClientSpawnGroup> spawn_groups;
    std::vector<FixedVec> spawn_markers;   // of the game type, where a server tells them
    DCB* own_spawn_point = nullptr;        // at which they wait

    // --- talk
    std::vector<ClientLine> unsaid;   // they wait for their second
    uint32_t said_at = 0;             // milliseconds of the system; 0: nothing yet

    // --- the game
    int32_t score = 0;
    GameOverResult game_over;
    bool shows_results = false;   // until the server goes on
    std::string next_game;        // the title of its mission; empty: none is known, or the session ends
    uint32_t next_game_due = 0;   // milliseconds of the system; 0: not known
    std::vector<ClientVehicleLimit> vehicle_limits;
    bool vehicle_limits_ready = false;
    int quality_ticks = 0, roster_ticks = 0;
};

struct ClientState : ClientSession, ClientMission {};
extern ClientState client_State;

void client_InitGameOverStats();   // at start-up and when a game is left: nothing is known
void client_BeginMission();        // first of a mission's start
void client_EnterGame();           // last of it
void client_Tick();                // after the input actions, before server_Tick
void client_ResetLocalState();     // the local player has come back
void client_Cleanup();             // the session stops

int client_PickClass(int wanted);   // itself, or the first that may be played in this mission
// Arms the player with what they have chosen for this side and class, or for the one that takes its place.
void client_SendChosenLoadout(int team, int characterClass);

inline int net_LocalSlotNumber() { return client_State.slot; }
bool net_TargetingSuspended();   // a cease-fire: nobody shoots, and vehicles look for no targets
