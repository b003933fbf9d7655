#include "server/rules/winrules.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "server/rules/places/zones.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include <algorithm>

static constexpr MatchOutcome GOES_ON = {};
static constexpr MatchOutcome NOBODY_WINS = {true, 0};
static constexpr int BLUE = 1, RED = 2;

static bool IsTimeUp() { return game_Session.time_left == 0; }
static bool Reaches(int value, int limit) { return limit > 0 && value >= limit; }
static int TeamCounter(int team, StatCounter counter) {
    return stats_GetCounter(&server_GetTeamRecord(team)->stats, counter);
}

// Each for themselves: the first at the limit ends it, and the ranking says who has won.
template <class Value> static MatchOutcome JudgePlayers(int limit, Value value) {
    bool reached = std::ranges::any_of(
        server_Slots(), [&](const ServerPlayerSlot& slot) { return slot.IsInGame() && Reaches(value(slot), limit); });
    return reached || IsTimeUp() ? NOBODY_WINS : GOES_ON;
}

// 0: several have the most.
template <class Value> static int FindBestSide(Value value) {
    int best = 1, sides = server_CountSides(), equals = 0;
    for (int team = 2; team <= sides; ++team)
        if (value(team) > value(best)) best = team;
    for (int team = 1; team <= sides; ++team) equals += value(team) == value(best);
    return equals == 1 ? best : 0;
}

template <class Value> static MatchOutcome JudgeSides(int limit, Value value) {
    for (int team = 1; team <= server_CountSides(); ++team)
        if (Reaches(value(team), limit)) return {true, team};
    return IsTimeUp() ? MatchOutcome{true, FindBestSide(value)} : GOES_ON;
}

// Nobody can catch up any more, even if the leader never came back to the hill.
static bool IsHillDecided() {
    int left = game_Session.time_left / TICKS_PER_SECOND, sides = server_CountSides();
    auto hold = [](int team) { return server_GetTeamRecord(team)->hold_seconds; };
    for (int team = 1; team <= sides; ++team) {
        bool ahead = true;
        for (int other = 1; other <= sides; ++other)
            if (other != team && hold(other) + left >= hold(team) - HOLD_DECAY * left) ahead = false;
        if (ahead) return true;
    }
    return false;
}

static MatchOutcome JudgeHill() {
    auto hold = [](int team) { return server_GetTeamRecord(team)->hold_seconds; };
    if (game_Session.time_left > 0 && IsHillDecided()) game_Session.time_left = 0;
    return JudgeSides(game_Match.kothlimit * 60, hold);
}

static MatchOutcome JudgeFlags() {
    const int* flags = server_State.team_flags;
    auto captures = [](int team) { return TeamCounter(team, STAT_FLAGS_CAPTURED); };
    for (int team : {BLUE, RED})
        if (Reaches(captures(team), flags[server_GetOpponent(team)])) return {true, team};
    if (!IsTimeUp()) return GOES_ON;
    if (!flags[BLUE]) return {true, RED};   // who has nothing to lose was to attack, and did not make it
    if (!flags[RED]) return {true, BLUE};
    return {true, FindBestSide(captures)};
}

static MatchOutcome JudgeTargets() {
    const int* targets = server_State.team_targets;
    for (int team : {BLUE, RED})
        if (Reaches(TeamCounter(team, STAT_TARGETS_DESTROYED), targets[server_GetOpponent(team)])) return {true, team};
    if (!IsTimeUp()) return GOES_ON;
    if (!targets[BLUE]) return {true, RED};   // likewise
    return {true, targets[RED] ? 0 : BLUE};
}

static MatchOutcome JudgeZones() {
    auto held = [](int team) { return server_Zones.CountTeamMembers(team); };
    if (int team; server_Zones.AllOneTeam(&team)) return team ? MatchOutcome{true, team} : GOES_ON;
    return IsTimeUp() ? MatchOutcome{true, FindBestSide(held)} : GOES_ON;
}

MatchOutcome server_JudgeMatch() {
    auto counter = [](StatCounter c) {
        return [c](const ServerPlayerSlot& slot) { return stats_GetCounter(&slot.stats, c); };
    };
    auto ofTeam = [](StatCounter c) { return [c](int team) { return TeamCounter(team, c); }; };
    switch (GameType{game_Start.game_type}) {   // no default: the compiler names a type that is missing
    case GAMETYPE_DM:
        return JudgePlayers(game_Match.max_kills, counter(STAT_ENEMY_KILLS));
    case GAMETYPE_KOTH:
        return JudgePlayers(game_Match.kothlimit * 60,
                            [](const ServerPlayerSlot& slot) { return slot.zoneCounters[ZONE_SECONDS]; });
    case GAMETYPE_FM:
        return JudgePlayers(game_Match.max_score, counter(STAT_FLAGS_CAPTURED));
    case GAMETYPE_TDM:
        return JudgeSides(game_Match.max_kills, ofTeam(STAT_ENEMY_KILLS));
    case GAMETYPE_FB:
        return JudgeSides(game_Match.max_score, ofTeam(STAT_FLAGS_CAPTURED));
    case GAMETYPE_TKOTH:
        return JudgeHill();
    case GAMETYPE_CTF:
        return JudgeFlags();
    case GAMETYPE_SD:
    case GAMETYPE_AD:
        return JudgeTargets();
    case GAMETYPE_AAS:
    case GAMETYPE_CAC:
        return JudgeZones();
    case GAMETYPE_SINGLE:
    case GAMETYPE_COOP:   // their events decide
        break;
    }
    return GOES_ON;
}
