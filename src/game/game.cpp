#include "game/game.h"
#include "game/gametypes.h"
#include "game/text/gametext.h"
#include "game/ticks.h"

int32_t game_TickCount, game_WorldTicks, game_StepTicks;
uint32_t game_Flags, game_DebugFlags;
int game_ExitReason;
GameOptions game_Options;
VideoOptions game_Video;
MatchRules game_Match;
GameStartSettings game_Start;
GameSession game_Session;
ShellFacts game_Facts;

void game_ResetForNewGame() {
    int colour = game_Session.text_colour;   // the player's choice outlives the game
    game_Session = {};
    game_Session.text_colour = colour;
    game_ExitReason = EXIT_NONE;
}

bool game_IsTeamGame() { return game_Start.game_type & GAMETYPE_BIT_TEAMS; }

int game_GetTimeLimit() {
    bool hasLimit = game_Match.time_limit && !gametype_IsCoop(game_Start.game_type);
    return hasLimit ? game_Match.time_limit * TICKS_PER_MINUTE : NO_TIME_LIMIT;
}

static constexpr struct {
    int type;
    const char* code;
} GAME_TYPES[] = {{GAMETYPE_SINGLE, "COOP"}, {GAMETYPE_COOP, "COOP"},   {GAMETYPE_DM, "DM"}, {GAMETYPE_TDM, "TDM"},
                  {GAMETYPE_KOTH, "KOTH"},   {GAMETYPE_TKOTH, "TKOTH"}, {GAMETYPE_SD, "SD"}, {GAMETYPE_AD, "AD"},
                  {GAMETYPE_CTF, "CTF"},     {GAMETYPE_FB, "FB"},       {GAMETYPE_FM, "FM"}, {GAMETYPE_AAS, "AAS"},
                  {GAMETYPE_CAC, "CAC"}};

std::string game_GetGameTypeName(int gameType, int form) {
    for (const auto& row : GAME_TYPES)
        if (row.type == gameType) return form ? row.code : text_GetGameStringOr("GateTypeAbbrev", row.code, row.code);
    return {};
}
