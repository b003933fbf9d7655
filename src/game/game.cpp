#include "game/game.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/bytes/bytes.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "game/ticks.h"
#include "hud/hud.h"
#include "missions/missiontable.h"
#include <algorithm>
#include <iterator>

int32_t game_TickCount, game_WorldTicks, game_StepTicks;
uint32_t game_Flags, game_DebugFlags;
int game_ExitReason;
GameOptions game_Options;
VideoOptions game_Video;
MatchRules game_Match;
GameStartSettings game_Start;
GameSession game_Session;
ShellFacts game_Facts;
std::array<uint8_t, 255> game_WeaponAvailability = [] {
    std::array<uint8_t, 255> always;
    always.fill(1);
    return always;
}();

static std::vector<MissionError> missionErrors;

uint32_t game_TextColour() {
    if (game_Session.textColour == 0) return hud_GetTextColour();   // the layout's own
    int last = static_cast<int>(std::size(COLOUR_HUD_TEXTS)) - 1;
    return COLOUR_HUD_TEXTS[std::clamp(game_Session.textColour, 0, last)];
}

void game_ResetForNewGame() {
    int colour = game_Session.textColour;   // the player's choice outlives the game
    game_Session = {};
    game_Session.textColour = colour;
    game_ExitReason = EXIT_NONE;
}

bool game_IsTeamGame() { return game_Start.gameType & GAMETYPE_BIT_TEAMS; }

int game_GetTimeLimit() {
    bool hasLimit = game_Match.time_limit && !gametype_IsCoop(game_Start.gameType);
    return hasLimit ? game_Match.time_limit * TICKS_PER_MINUTE : NO_TIME_LIMIT;
}

static constexpr int WEAPONS = 255;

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

void game_ApplyWeaponAvailability(uint8_t* table, const uint8_t* list, std::string_view text) {
    for (int i = 0; i < WEAPONS; ++i) table[i] = list ? list[i] : 1;
    ByteReader in(text.data(), text.size());
    for (std::string name = in.TextZ(); !name.empty(); name = in.TextZ()) {
        uint8_t state = in.U8();
        int weapon = wpn_FindByName(name);
        if (weapon < WEAPONS && !in.Failed()) table[weapon] = state == 0xFF ? 3 : state;
    }
}

void game_ChooseWeapons() {
    int mission = mlist_Find(game_Start.missionFile);
    const std::string& wanted = mission >= 0 ? mission_Table[static_cast<size_t>(mission)].available : std::string();
    game_ApplyWeaponAvailability(game_WeaponAvailability.data(), nullptr, wanted);
    for (uint8_t& state : game_WeaponAvailability)
        if (state > 2) state = 1;           // the mission leaves it open
    if (!game_Rules.network_game) return;   // the settings are those of hosted games
    for (const auto& [name, state] : cfg_Settings.avail_wpn) {
        int weapon = wpn_FindByName(name);
        bool asTheMissionSays = state < 0 || state > 2;
        if (weapon < WEAPONS && !asTheMissionSays)
            game_WeaponAvailability[static_cast<size_t>(weapon)] = static_cast<uint8_t>(state);
    }
}

void main_AddMissionError(int code, std::string_view module, std::string_view item) {
    if (missionErrors.size() < MISSION_ERRORS) missionErrors.push_back({code, std::string(module), std::string(item)});
}
const std::vector<MissionError>& main_MissionErrors() { return missionErrors; }
void main_ClearMissionErrors() { missionErrors.clear(); }

uint32_t util_SumFirstHalf(const void* data, size_t size) {
    auto* bytes = static_cast<const uint8_t*>(data);
    uint32_t sum = 0;
    for (size_t i = 0; i < size / 2; ++i) sum += bytes[i];
    return sum;
}
