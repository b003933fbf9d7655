#include "combat/rules/score/gameinfo.h"
#include "core/bytes/bytes.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "platform/system/timer.h"
#include "server/server.h"
#include "world/objects/mission/tables.h"
#include <algorithm>
#include <cstring>

GameInfo game_Info;

static constexpr size_t SERVER_NAME_MOST = 31, MISSION_NAME_MOST = 63, CONDITIONS_MOST = 8;
static constexpr int BLUE = 1, RED = 2;   // teams

void gameinfo_Clear(GameInfo* info) { *info = {}; }

int gameinfo_AddCondition(GameInfo* info, int kind, int value) {
    if (info->conditions.size() >= CONDITIONS_MOST || kind < 0 || kind >= END_CONDITION_KINDS) return -1;
    info->conditions.push_back({kind, value});
    return 0;
}

// The host's record

static int CountObjectives() {
    auto& texts = mission_Header.win_text;
    return static_cast<int>(std::ranges::find_if(texts, [](uint8_t n) { return n == 0 || n == 255; }) - texts);
}

static void AddEndConditions(GameInfo* info) {
    auto addIfAny = [info](EndConditionKind kind, int count) {
        if (count > 0) gameinfo_AddCondition(info, kind, count);
    };
    int type = info->game_type;
    if (gametype_IsCoop(type)) addIfAny(END_OBJECTIVES, CountObjectives());
    if (type == GAMETYPE_DM || type == GAMETYPE_TDM) gameinfo_AddCondition(info, END_ENEMY_KILLS, game_Match.max_kills);
    if (gametype_HasHill(type)) gameinfo_AddCondition(info, END_ZONE_TIME, game_Match.kothlimit);
    if (gametype_HasTargets(type)) {
        addIfAny(END_BLUE_TARGETS, server_State.team_targets[BLUE]);
        addIfAny(END_RED_TARGETS, server_State.team_targets[RED]);
    }
    if (type == GAMETYPE_CTF) {
        addIfAny(END_RED_FLAGS, server_State.team_flags[RED]);
        addIfAny(END_BLUE_FLAGS, server_State.team_flags[BLUE]);
    }
    if (gametype_HasNeutralFlag(type)) gameinfo_AddCondition(info, END_FLAGS, game_Match.max_score);
    if (game_Role.network_game && !(type & GAMETYPE_BIT_COOP)) addIfAny(END_TIME_LIMIT, game_Match.time_limit);
}

void gameinfo_Build(GameInfo* info) {
    gameinfo_Clear(info);
    if (!game_Role.host) return;
    info->server_name = game_Match.game_name.substr(0, SERVER_NAME_MOST);
    info->mission_name.assign(mission_Header.name, strnlen(mission_Header.name, sizeof mission_Header.name));
    info->game_type = game_Start.game_type;
    info->rules_index = score_GetRecordIndex(info->game_type);
    info->max_players = game_Start.player_limit;
    info->stamp = time_TickMs();
    info->uptime = info->stamp - server_State.start_tick;
    if (const GameTypeRules* rules = score_GetRecord(score_GetTable(), info->rules_index)) info->points = rules->vars;
    AddEndConditions(info);
    info->valid = true;
}

// The body of message 88
//   text, NUL   server name
//   text, NUL   mission name
//   1, 1, 1     game type (its low byte), rules index, player limit
//   4           uptime
//   38 x 4      points
//   1           number of conditions, then for each: 1 kind, 4 value

int gameinfo_Write(const GameInfo* info, ByteWriter* out) {
    if (!info->valid) return -1;
    out->TextZ(info->server_name);
    out->TextZ(info->mission_name);
    for (int32_t value : {info->game_type, info->rules_index, info->max_players}) out->U8(static_cast<uint32_t>(value));
    out->U32(info->uptime);
    for (int32_t points : info->points) out->I32(points);
    out->U8(static_cast<uint32_t>(info->conditions.size()));
    for (EndCondition condition : info->conditions) {
        out->U8(static_cast<uint32_t>(condition.kind));
        out->I32(condition.value);
    }
    return 0;
}

// A name that is too long is cut, and one without its NUL ends with the body.
static std::string ReadName(ByteReader* in, size_t most) {
    std::string name;
    while (uint8_t c = in->U8())
        if (name.size() < most) name += static_cast<char>(c);
    return name;
}

void gameinfo_Parse(GameInfo* info, std::span<const uint8_t> body) {
    gameinfo_Clear(info);
    ByteReader in(body);
    info->server_name = ReadName(&in, SERVER_NAME_MOST);
    info->mission_name = ReadName(&in, MISSION_NAME_MOST);
    info->game_type = in.U8();
    info->rules_index = in.U8();
    info->max_players = in.U8();
    info->uptime = in.U32();
    for (int32_t& points : info->points) points = in.I32();
    for (int count = in.U8(); count > 0; --count) {
        int kind = in.U8();
        gameinfo_AddCondition(info, kind, in.I32());
    }
    info->stamp = time_TickMs();
    info->valid = true;
}

// Questions

uint32_t gameinfo_GetUptime(const GameInfo* info) {
    return info->valid ? info->uptime + (time_TickMs() - info->stamp) : 0;
}

int gameinfo_GetRule(const GameInfo* info, int id) {
    return info->valid && id >= 0 && id < SCORE_VARS ? info->points[static_cast<size_t>(id)] : 0;
}

const EndCondition* gameinfo_GetFlagRule(const GameInfo* info, int n) {
    return n >= 0 && n < std::ssize(info->conditions) ? &info->conditions[static_cast<size_t>(n)] : nullptr;
}

const char* gameinfo_GetConditionKey(int kind) {
    static constexpr const char* KEYS[END_CONDITION_KINDS] = {
        "STROVER_ENDGAMECOND_XP",        "STROVER_ENDGAMECOND_ENEMYKILLS", "STROVER_ENDGAMECOND_ZONETIME",
        "STROVER_ENDGAMECOND_BLUETGTS",  "STROVER_ENDGAMECOND_REDTGTS",    "STROVER_ENDGAMECOND_FLAGS",
        "STROVER_ENDGAMECOND_BLUEFLAGS", "STROVER_ENDGAMECOND_REDFLAGS",   "STROVER_ENDGAMECOND_TIMELIMIT",
        "STROVER_ENDGAMECOND_OBJECTIVES"};
    return kind >= 0 && kind < END_CONDITION_KINDS ? KEYS[kind] : "";
}
