// Texts about the running game that the overlays and the menus share: its type, its rules, its briefing, its saves.
#include "combat/rules/score/gameinfo.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "hud/feed.h"
#include "hud/overlays/overlays.h"
#include "hud/toolkit/draw.h"
#include "net/client/client.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/seats/places.h"
#include <algorithm>

struct GameTypeTexts {
    GameType type;
    const char* name;
    const char* rules;   // team games add "_B", "_R" or "_G"
};
static constexpr GameTypeTexts GAME_TYPES[] = {
    {GAMETYPE_SINGLE, "STROVER28", nullptr},
    {GAMETYPE_COOP, "STROVER28", nullptr},
    {GAMETYPE_DM, "STROVER29", "STROVER_RULES_DM"},
    {GAMETYPE_FM, "STROVER_FM", nullptr},
    {GAMETYPE_KOTH, "STROVER30", "STROVER_RULES_KOTH"},
    {GAMETYPE_TDM, "STROVER64", "STROVER_RULES_TDM"},
    {GAMETYPE_TKOTH, "STROVER48", "STROVER_RULES_TKOTH"},
    {GAMETYPE_AD, "STROVER57", "STROVER_RULES_AD"},
    {GAMETYPE_CTF, "STROVER31", "STROVER_RULES_CTF"},
    {GAMETYPE_FB, "STROVER58", "STROVER_RULES_FB"},
    {GAMETYPE_AAS, "STROVER92", "STROVER_RULES_AAS"},
    {GAMETYPE_CAC, "STROVER93", "STROVER_RULES_CAC"},
    {GAMETYPE_SD, "STROVER56", "STROVER_RULES_SD"},
};

static const GameTypeTexts* TextsOf(int type) {
    auto row = std::ranges::find(GAME_TYPES, type, &GameTypeTexts::type);
    return row != std::end(GAME_TYPES) ? row : nullptr;
}

const char* overlay_GetWinConditionText(int gameType) {
    const GameTypeTexts* row = TextsOf(gameType);
    return row ? hud_Text(row->name) : "";
}

std::string overlay_FormatEndCondition(int code, int value) {
    constexpr const char* UNKNOWN = "!?? %ld";
    bool known = code >= 0 && code < END_CONDITION_KINDS;
    return txt_Fill(known ? hud_Text(gameinfo_GetConditionKey(code), UNKNOWN) : UNKNOWN, {value});
}

// A host reads the mission itself: the message that clients get holds only the first 1024 characters.
std::string overlay_GetBriefingText(bool extended) {
    if (!game_Role.host) return client_State.briefing[extended && !client_State.briefing[1].empty()];
    for (const char* key : {extended ? "briefing3" : "briefing2", "briefing2"})
        if (const char* text = text_GetMissionStringAlt("info", key); *text) return text;
    return text_GetMissionStringAlt("info", "briefing");
}

std::string overlay_GetRulesText(int gameType, int team) {
    const GameTypeTexts* row = TextsOf(gameType);
    if (!row || !row->rules) return "";
    const char* side = !(gameType & GAMETYPE_BIT_TEAMS) ? "" : team == 1 ? "_B" : team == 2 ? "_R" : "_G";
    return hud_Text(std::string(row->rules) + side, "!");
}

void overlay_AppendRulesText(std::string* out, bool extended) {
    int type = game_Start.game_type;
    *out += overlay_GetRulesText(type, player_Local ? player_Local->team : 0);
    bool takesSpawnPoints = type == GAMETYPE_TDM || type == GAMETYPE_TKOTH || gametype_HasTargets(type);
    if (takesSpawnPoints && dcb_HasInsertionPoints())
        *out += std::string("\r\n\r\n") + hud_Text("STROVER_RULES_PSPGAMES", "!");
    if (!(type & GAMETYPE_BIT_COOP)) *out += "\r\n";
    *out += overlay_GetBriefingText(extended);
}

// --- Saved games

int overlay_CountSaves() {
    return static_cast<int>(std::ranges::count_if(hud_Feed.saves, [](const auto& save) { return save.has_value(); }));
}

std::string overlay_FormatSlotInfo(const std::optional<SaveSlotInfo>& save, int slot) {
    if (!save) return {};
    int seconds = save->clock / TICKS_PER_SECOND;
    return txt_Fill(hud_Text("STROVER_SLOTINFO"), {slot, save->label, seconds / 3600, seconds / 60 % 60, seconds % 60});
}

std::string overlay_FormatCurrentSlotInfo(int slot) {
    if (slot < 1 || slot > std::ssize(hud_Feed.saves)) return {};
    return overlay_FormatSlotInfo(hud_Feed.saves[static_cast<size_t>(slot - 1)], slot);
}
