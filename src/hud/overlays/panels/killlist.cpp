// The kill list: who plays, for which side, and with which score. It reads the client's scoreboard.
#include "combat/player/player.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "hud/overlays/neticons.h"
#include "hud/overlays/overlays.h"
#include "hud/overlays/panels/panels.h"
#include "hud/subject.h"
#include "input/input.h"
#include "net/client/players.h"
#include "net/client/talk/console.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/objects/sides.h"

static constexpr int MIDDLE = 502, TOP = 105, HEADER_STEP = 20, ROW_STEP = 18, BOTTOM = 490;
static constexpr int LEFT = 190, RIGHT = 690, WATCHERS = 440;
static constexpr uint32_t YELLOW_TEAM = 0xFFFFFF00, VIOLET_TEAM = 0xFFFF027F;

static int page = 0;

void overlay_TurnKillList(int step) { page = step ? std::max(page + step, 0) : 0; }

// --- The header

static const char* ClientText(const char* key) { return text_GetGameString("Client", key); }
static const ClientScoreboard& Board() { return client_Players.scoreboard; }

static ClientTeamScore TeamScore(int team) {
    return team < std::ssize(Board().teams) ? Board().teams[static_cast<size_t>(team)] : ClientTeamScore{};
}

// "2 Tarnwatch (of 4)": how many of the other side's flags or targets it has.
static std::string GoalLine(int team) {
    return text_Format("%i %s %i)", TeamScore(team).result, ClientText(team == 1 ? "STRCLI07" : "STRCLI08"),
                       TeamScore(3 - team).objectives);
}

static void AddTeamLines(std::vector<std::string>* lines) {
    static constexpr const char* TEAMS[] = {"", "STRCLI05", "STRCLI06", "STRCLI17", "STRCLI18"};
    int type = game_Start.game_type, sides = std::min<int>(static_cast<int>(Board().teams.size()) - 1, 4);
    if (type == GAMETYPE_TDM || type == GAMETYPE_FB) {
        for (int team = 1; team <= sides; ++team)
            lines->push_back(text_Format("%3i %s", TeamScore(team).result, ClientText(TEAMS[team])));
    } else if (type == GAMETYPE_TKOTH) {
        for (int team = 1; team <= sides; ++team) {
            ClientTeamScore score = TeamScore(team);
            std::string line = hud_HillTime(score.result) + ' ' + ClientText(TEAMS[team]);
            lines->push_back(score.hill ? line + text_Format(" (%i)", score.hill) : line);
        }
    } else if (type == GAMETYPE_AD) {
        lines->push_back(GoalLine(TeamScore(2).objectives ? 1 : 2));   // who has targets of their own defends them
    } else if (type == GAMETYPE_CTF || type == GAMETYPE_SD) {
        for (int team : {1, 2}) lines->push_back(GoalLine(team));
    }
}

static std::vector<std::string> HeaderLines() {
    std::vector<std::string> lines;
    const char* title = text_GetMissionString("info", "title");
    if (*title) lines.push_back(text_Format("%s: %s", text_GetGameString("hud", "hud_mission"), title));
    if (game_Role.network_game) lines.push_back(overlay_GetWinConditionText(game_Start.game_type));
    lines.push_back(text_Format("%s %i", ClientText("STRCLI04"), Board().players - Board().spectators));
    if (Board().spectators) lines.push_back(text_Format("%s %i", ClientText("STRCLI23"), Board().spectators));
    AddTeamLines(&lines);
    return lines;
}

static int DrawHeader() {
    int y = TOP;
    for (const std::string& line : HeaderLines()) {
        hud_DrawText({MIDDLE, y}, line, text_Fonts.bold, game_TextColour(), ALIGN_CENTRED);
        y += HEADER_STEP;
    }
    return hud_DrawCarrierLine({MIDDLE, y}) ? y + HEADER_STEP : y;
}

// --- The rows

// Of a name that is too long the end goes: what stands behind it has to be read, too.
static std::string RowText(const ClientScoreRow& row) {
    constexpr int WIDTH = 300;
    bool teams = game_IsTeamGame(), hasPlayed = !row.spectator || row.result || row.points;
    if (!hasPlayed) return text_Format("%s (%s)", row.name.c_str(), hud_Text("STROVER_SPECTATOR_SUFFIX"));
    std::string points = teams                ? ""
                         : Board().shows_time ? hud_HillTime(row.result) + ' '
                                              : text_Format("%3i ", row.points);
    std::string text, name = row.name;
    if (!row.squad_tag.empty()) text += ' ' + row.squad_tag;
    text += gametype_HasHill(game_Start.game_type) ? text_Format(" [%d:%02d]", row.result / 60, row.result % 60)
                                                   : text_Format(" [%02i]", row.result);
    if (client_Console.shows_extra_scores && row.extra) {
        text += " [";
        for (int bit = 0; bit < 6; ++bit)
            if (row.extra >> bit & 1) text += "9R+CTB"[bit];
        text += ']';
    }
    const DCB* object = dcb_FromHandle(row.handle);
    if (teams && AreComrades(object, player_Local)) text += text_Format(" (%s)", hud_ClassName(object));
    while (!name.empty() && hud_MeasureText(text_Literal(points + name + text), text_Fonts.plain).x > WIDTH)
        name.pop_back();
    return points + name + text;
}

struct Column {
    int x, y, number = 0;
    uint32_t colour;
};

static void DrawRow(Column* column, const ClientScoreRow& row, int top) {
    int y = column->y;
    column->y += ROW_STEP;
    ++column->number;
    if (y < top || y + ROW_STEP > BOTTOM) return;
    if (!row.spectator)
        hud_DrawText({column->x - 40, y}, text_Format("%2i.", column->number), text_Fonts.plain, COLOUR_YELLOW);
    if (const ClientPlayerEntry* entry = client_GetPlayer(row.slot)) {
        constexpr int SIZE = 16;
        net_DrawLevelFrame({column->x - 20, y, column->x - 20 + SIZE, y + SIZE}, entry->quality);
    }
    hud_DrawText({column->x, y}, text_Literal(RowText(row)), text_Fonts.plain, column->colour);
}

// Returns how many pages there are.
static int DrawRows(int top) {
    int height = std::max(BOTTOM - top, ROW_STEP);
    auto count = static_cast<int>(Board().rows.size());
    int pages = std::max((count + height / ROW_STEP - 1) / (height / ROW_STEP), 1);
    if (page >= pages) page = 0;
    int y = top - page * (height / ROW_STEP) * ROW_STEP;

    bool teams = game_IsTeamGame(), four = Board().teams.size() > 3;
    Column columns[] = {{LEFT, y, 0, teams ? COLOUR_TEAM_1 : game_TextColour()},
                        {RIGHT, y, 0, teams ? COLOUR_TEAM_2 : game_TextColour()},
                        {LEFT, y, 0, YELLOW_TEAM},
                        {RIGHT, y, 0, VIOLET_TEAM}};
    auto teamOf = [](const ClientScoreRow& row) {
        const ClientPlayerEntry* entry = client_GetPlayer(row.slot);
        return entry ? entry->team : 0;
    };
    int place = 0;
    for (int half = 0; half < (teams && four ? 2 : 1); ++half) {
        for (const ClientScoreRow& row : Board().rows) {
            int team = teamOf(row);
            if (row.spectator || (teams && (team < 1 || (team - 1) / 2 != half))) continue;
            if (!teams) columns[place % 2].number = place;   // one list in two columns
            DrawRow(&columns[teams ? team - 1 : place++ % 2], row, top);
        }
        if (half == 0) columns[2].y = columns[3].y = std::max(columns[0].y, columns[1].y) + ROW_STEP;
    }
    int below = 0;
    for (const Column& column : columns) below = std::max(below, column.number ? column.y : 0);
    Column watchers = {WATCHERS, std::max(below, y) + ROW_STEP, 0, game_TextColour()};
    for (const ClientScoreRow& row : Board().rows)
        if (row.spectator) DrawRow(&watchers, row, top);
    return pages;
}

void overlay_DrawKillList() {
    text_DrawStdBox({20, 78, 1004, 628}, hud_Text("STROVER_KILLLIST", "!Kill List"));
    if (hud_IsSpectating())   // it came by itself
        hud_DrawText({MIDDLE, 600}, txt_Fill(hud_Text("STROVER_CLOSELIST"), {inp_FormatBinding(ACTION_KILL_LIST)}),
                     text_Fonts.bold, COLOUR_YELLOW, ALIGN_CENTRED);
    if (DrawRows(DrawHeader() + 20) < 2) return;
    hud_DrawText({MIDDLE, 510}, text_GetKeyHelpString("Text", "CHANGE_SCREEN", "!PgUp and PgDn to change pages"),
                 text_Fonts.bold, COLOUR_YELLOW, ALIGN_CENTRED);
}
