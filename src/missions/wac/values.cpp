// The system variables, and how they meet the world. Most are the very values that other modules read; the rest is
// taken from the world before each run and, where a script may write it, given back after it.
#include "missions/wac/values.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "missions/wac/language/vocabulary.h"
#include "missions/wac/program.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/hands.h"
#include "world/sim/soldier/person.h"
#include "worldrender/effects/weather/weather.h"

WacValues wac_Values;

static int32_t* KillsOf(int team) { return &server_GetTeamRecord(team)->stats.counters[STAT_ENEMY_KILLS]; }

// "Player", "Item" and "auto" are one.
static const WacSystemVariable SYSTEM_VARIABLES[] = {
    {"result", TYPE_VALUE, &wac_Values.accumulator},
    {"ticks", TYPE_VALUE, &wac_State.ticks},
    {"GameOver", TYPE_VALUE, &wac_Values.game_over},
    {"WinVar", TYPE_VALUE, &wac_Values.won},
    {"LoseVar", TYPE_VALUE, &wac_Values.lost},
    {"SquadSSN", TYPE_SSN, &wac_Values.squad_object},
    {"SquadWho", TYPE_VALUE, &wac_Values.squad_who},
    {"night", TYPE_VALUE, &envState.night},
    {"seatbelt", TYPE_VALUE, &dcb_SeatBelt},
    {"wind", TYPE_VALUE, &wac_Values.wind},
    {"breathtime", TYPE_VALUE, &server_State.breath_limit},
    {"fallmps", TYPE_VALUE, &sim_FallSpeedLimit},
    {"accuracyspread", TYPE_VALUE, &sim_AimSpread},
    {"autogain", TYPE_VALUE, &env_AutoGain},
    {"health", TYPE_VALUE, &wac_Values.health},
    {"mana", TYPE_VALUE, &wac_Values.mana},
    {"bluekills", TYPE_VALUE, KillsOf(1)},
    {"greenkills", TYPE_VALUE, KillsOf(2)},
    {"humans", TYPE_VALUE, &wac_Values.humans},
    {"RND", TYPE_VALUE, &wac_Values.random},
    {"Player", TYPE_SSN, &wac_Values.item},
    {"Item", TYPE_SSN, &wac_Values.item},
    {"auto", TYPE_SSN, &wac_Values.item},
    {"CurTOD", TYPE_HOUR, &wac_Values.clock},
};

std::span<const WacSystemVariable> wac_SystemVariables() { return SYSTEM_VARIABLES; }

int wac_FindSystemVariable(std::string_view name) {
    for (size_t i = 0; i < std::size(SYSTEM_VARIABLES); ++i)
        if (name_Same(SYSTEM_VARIABLES[i].name, name)) return static_cast<int>(i);
    return -1;
}

void wac_ReadWorld() {
    WacValues& values = wac_Values;
    values.clock = env_GetTimeOfDay() / CLOCK_MINUTE;
    values.game_over = game_Session.game_over;
    values.won = game_Session.game_over && game_Session.winner == 1;
    values.lost = game_Session.game_over && game_Session.winner == 2;
    values.item = dcb_HandleOf(player_Local);
    values.health = player_Local ? player_Local->health : 0;
    values.mana = player_Local ? player_Local->mana : 0;
    values.wind = weather_GetWindSpeed();
}

void wac_WriteWorld() {
    static constexpr int32_t HURRICANE = 200;
    int32_t wind = std::clamp(wac_Values.wind, 0, HURRICANE);
    if (wind != weather_GetWindSpeed()) weather_SetWindSpeed(wind);
}

void wac_ResetValues() {
    wac_Values = {};
    env_AutoGain = 1;
    dcb_SeatBelt = 0;
    server_State.breath_limit = 20;
    sim_FallSpeedLimit = 13;
    sim_AimSpread = AIM_SPREAD_USUAL;
}

// --- As text

static std::string ObjectName(int32_t handle) {
    const DCB* object = handle >= 0 && handle < DCB_NONE ? dcb_FromHandle(static_cast<DcbHandle>(handle)) : nullptr;
    bool known = object && dcb_GetIndex(dcb_PoolOf(object), object) < dcb_GetCount(dcb_PoolOf(object));
    return known ? "SSN_" + std::to_string(object->ssn) : "---";
}

static std::string GroupName(int32_t number) {
    bool known = number >= 0 && number < std::ssize(wac_Groups);
    return "G_" + (known ? wac_Groups[static_cast<size_t>(number)].name : "???");
}

std::string wac_FormatValue(int32_t value, int type) {
    switch (type) {
    case TYPE_DISTANCE:
        return text_Format("%1.2fm", value / double{FIXED_ONE});
    case TYPE_SECONDS:
    case TYPE_HOUR:
        return text_Format("%i:%02i", value / 60, value % 60);
    case TYPE_SSN:
        return ObjectName(value);
    case TYPE_GROUP:
        return GroupName(value);
    case TYPE_CHEAT:
        return value ? "on" : "off";
    default:
        return std::to_string(value);
    }
}
