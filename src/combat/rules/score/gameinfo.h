// Game information: what a client is told about the game that it has joined, in message 88.
// The host builds the record at mission start and when it is asked; a client parses what it is sent. The HUD's
// information pages read it.
#pragma once
#include "combat/rules/score/scoretable.h"
#include <string>

class ByteWriter;

// What ends the game.
enum EndConditionKind : int {
    END_POINTS,
    END_ENEMY_KILLS,
    END_ZONE_TIME,
    END_BLUE_TARGETS,
    END_RED_TARGETS,
    END_FLAGS,
    END_BLUE_FLAGS,
    END_RED_FLAGS,
    END_TIME_LIMIT,
    END_OBJECTIVES,
    END_CONDITION_KINDS,
};
struct EndCondition {
    int32_t kind = 0;
    int32_t value = 0;
    bool operator==(const EndCondition&) const = default;
};

struct GameInfo {
    bool valid = false;
    std::string server_name;    // 31 characters
    std::string mission_name;   // 63
    int32_t game_type = 0;      // on a client only its low 8 bits
    int32_t rules_index = 0;    // a ScoreRecord
    int32_t max_players = 0;
    uint32_t uptime = 0;   // of the server, in milliseconds ...
    uint32_t stamp = 0;    // ... at this time of our own clock
    std::array<int32_t, SCORE_VARS> points = {};
    std::vector<EndCondition> conditions;   // at most 8
};
extern GameInfo game_Info;
inline constexpr uint8_t GAME_INFO_MESSAGE = 88;

void gameinfo_Clear(GameInfo* info);
void gameinfo_Build(GameInfo* info);                              // stays cleared unless this program is the server
int gameinfo_AddCondition(GameInfo* info, int kind, int value);   // -1: a ninth, or an unknown kind

int gameinfo_Write(const GameInfo* info, ByteWriter* out);            // 0, or -1 for a record that is not valid
void gameinfo_Parse(GameInfo* info, std::span<const uint8_t> body);   // what a short body lacks is 0

uint32_t gameinfo_GetUptime(const GameInfo* info);                       // milliseconds, now
int gameinfo_GetRule(const GameInfo* info, int id);                      // the points of a ScoreVar
const EndCondition* gameinfo_GetFlagRule(const GameInfo* info, int n);   // null beyond the last
const char* gameinfo_GetConditionKey(int kind);                          // its text in the section "Overlays"
