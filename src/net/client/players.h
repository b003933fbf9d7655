// The client's player list: one entry for each slot of the server, the roster of the own side and the scoreboard.
// Filled by messages; entries never move while a session lasts.
#pragma once
#include "core/lists/lists.h"
#include "net/messages/players.h"
#include "net/messages/report.h"
#include "world/objects/dcb/dcb.h"
#include <optional>
#include <span>
#include <string>
#include <vector>

struct PersonDcb;

enum MuteBit : uint8_t { MUTE_VOICE = 0x1, MUTE_CHAT = 0x2 };

struct ClientPlayerEntry {
    bool in_use = false;
    int slot = 0;
    int team = 0;
    int person_index = 255;
    PersonDcb* object = nullptr;
    int countdown = 0;   // seconds in which they can still be revived
    bool calls_medic = false;
    std::string name, tag, connection_text, squad_tag;
    int value = 0;
    bool spectator = false;
    int leader = 255, fire_team = 0;   // a slot; 0 none, 1 to 3
    int colour_index = 0;              // how the local player has marked them on the command map; 0: not at all
    uint8_t mute = 0;                  // MuteBit
    int quality = 0;                   // 0 to 4
    int32_t squad_id = 0;

    std::string DisplayName() const { return tag.empty() ? name : tag + ' ' + name; }
};

struct ClientScoreRow {
    std::string name, squad_tag;
    int result = 0, points = 0;
    DcbHandle handle = DCB_NONE;
    int slot = 0;
    bool spectator = false;
    uint8_t extra = 0;   // bits that a server may show its players: see client_Console
};

struct ClientTeamScore {
    int result = 0;
    int hill = 0, objectives = 0;   // by the game type
};

struct ClientScoreboard {
    bool shows_time = false;
    std::vector<ClientScoreRow> rows;     // the best first
    std::vector<ClientTeamScore> teams;   // from team 0
    int players = 0, spectators = 0;      // the first holds the second
    int living = 0;                       // counted only where death is permanent
    ScoreboardMessage message;            // as it came, with rows of players who are not known yet
};

// Totals that the server counts under keys of its own: how much each has grown since it was first heard of.
struct ClientExperience {
    struct Total {
        uint32_t key = 0;
        int32_t base = 0, last = 0;
    };
    uint32_t key = 0;   // of the totals that come now
    std::vector<Total> totals;
};

struct ClientPlayers {
    std::vector<ClientPlayerEntry> entries;   // by slot
    std::vector<ClientPlayerEntry*> roster;   // of the own side
    ClientScoreboard scoreboard;
    LabelPool squads;                              // of the lobby, by their ids: names and tags
    std::optional<StatisticsMessage> statistics;   // the page that the server shows them
    GameOverReport report;                         // of the game that is over; without columns until it is complete
    ClientExperience experience;
};
extern ClientPlayers client_Players;

void client_CreatePlayerList(int slots);   // empty
void client_ForgetPlayerObjects();         // the mission is over: the entries stay, without objects

void client_AskForPlayers();   // all entries anew, and the roster
void client_RefreshSquadTag(ClientPlayerEntry* entry);

ClientPlayerEntry* client_GetPlayer(int slot);             // null: not in use
ClientPlayerEntry* client_FindPlayer(const DCB* object);   // null: no player's
