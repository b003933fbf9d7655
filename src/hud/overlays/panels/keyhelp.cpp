// The key help: every action that has a key, group by group, with the keys that the player has given it. Who walks
// reads nothing of a vehicle's keys, and who drives nothing of a walker's. In a match also what has none.
#include "combat/weapons/defs/carryitems.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/overlays/panels/panels.h"
#include "hud/overlays/tips.h"
#include "input/input.h"
#include <algorithm>

static constexpr int ROWS = 27, COLUMNS = 2, ROW_STEP = 21, COLUMN_STEP = 464, COLUMN_WIDTH = 424;

static constexpr struct {
    ActionGroup group;
    const char* key;
} GROUPS[] = {{AG_MOVEMENT, "GROUP_MOVEMENT"},  {AG_WEAPONS, "GROUP_WEAPONS"},
              {AG_VIEW, "GROUP_VIEW"},          {AG_MAP, "GROUP_MAP"},
              {AG_TALK, "GROUP_TALK"},          {AG_SYSTEM, "GROUP_SYSTEM"},
              {AG_SPECTATOR, "GROUP_SPECTATOR"}};

struct HelpLine {
    std::string what, keys;   // without keys: a group's heading
};

static std::string Text(std::string_view key) { return mrclippy_ExpandText(text_GetKeyHelpString("Text", key, "")); }

// An empty line before it, and none at the foot of a column.
static void AddHeading(std::vector<HelpLine>* lines, const char* key) {
    if (lines->size() % ROWS != 0) lines->emplace_back();
    while (lines->size() % ROWS > ROWS - 3) lines->emplace_back();
    lines->push_back({Text(key)});
}

static void AddAction(std::vector<HelpLine>* lines, int command) {
    const InputAction& action = inp_GetAction(command);
    std::string keys = inp_FormatBinding(command);
    if (!keys.empty()) lines->push_back({text_GetKeyHelpString("Text", action.name, action.display.c_str()), keys});
}

// They stand there in place of their groups.
static constexpr int MATCH_ACTIONS[] = {ACTION_CHAT, ACTION_TEAM_CHAT, ACTION_KILL_LIST};

// They do nothing in a match.
static constexpr int LONE_ACTIONS[] = {ACTION_SAVE, ACTION_LOAD, ACTION_PAUSE, ACTION_SCORE_PANEL};

// What others are for, what is done in menus, and what a host types.
static void AddMatchHelp(std::vector<HelpLine>* lines) {
    AddHeading(lines, "GROUP_MATCH");
    for (int command : MATCH_ACTIONS) AddAction(lines, command);
    bool hasSides = game_IsTeamGame() && !gametype_IsCoop(game_Start.game_type);
    if (hasSides) lines->push_back({Text("MATCH_SIDES"), Text("MATCH_SIDES_HOW")});
    lines->push_back({Text("MATCH_WEAPONS"), Text("MATCH_WEAPONS_HOW")});
    lines->push_back({Text("MATCH_GIVE_UP"), Text("MATCH_GIVE_UP_HOW")});
    lines->push_back({Text("MATCH_VOTE"), Text("MATCH_VOTE_HOW")});
    if (!game_Role.host) return;
    AddHeading(lines, "GROUP_HOST");
    for (int command : {ACTION_END_GAME, ACTION_LAST_GAME, ACTION_LOCK_SERVER})
        lines->push_back({Text(inp_GetAction(command).name), inp_GetAction(command).name});
}

static std::vector<HelpLine> HelpLines() {
    std::vector<HelpLine> lines;
    if (game_Role.network_game) AddMatchHelp(&lines);
    for (const auto& [group, heading] : GROUPS) {
        AddHeading(&lines, heading);
        for (int command = 1; command < INPUT_ACTIONS; ++command) {
            const InputAction& action = inp_GetAction(command);
            if (action.group != group || !inp_IsForNow(action) || !wpn_IsKeyListed(command, action.flags)) continue;
            bool leftOut = std::ranges::count(MATCH_ACTIONS, command) || std::ranges::count(LONE_ACTIONS, command);
            if (!game_Role.network_game || !leftOut) AddAction(&lines, command);
        }
    }
    return lines;
}

void overlay_DrawKeyHelp() {
    constexpr int EACH = ROWS * COLUMNS;
    std::vector<HelpLine> lines = HelpLines();
    int count = static_cast<int>(lines.size()), pages = (count + EACH - 1) / EACH;
    int& page = game_Session.key_help_page;
    page = std::clamp(page, 1, pages);   // the page keys do not know how many there are

    text_DrawStdBox({8, 72, 1016, 752}, text_GetKeyHelpString("Text", "key_help", ""));
    for (int n = 0; n < EACH && (page - 1) * EACH + n < count; ++n) {
        const HelpLine& line = lines[static_cast<size_t>((page - 1) * EACH + n)];
        HudPoint at = {68 + n / ROWS * COLUMN_STEP, 104 + n % ROWS * ROW_STEP};
        bool heading = line.keys.empty();
        hud_DrawText(at, line.what, heading ? text_Fonts.bold : text_Fonts.plain,
                     heading ? COLOUR_YELLOW : COLOUR_WHITE);
        hud_DrawText(at + HudPoint{COLUMN_WIDTH, 0}, line.keys, text_Fonts.bold, game_TextColour(), ALIGN_RIGHT,
                     FONT_TAGS_OFF);
    }
    overlay_DrawPageFooter(page, pages);
}
