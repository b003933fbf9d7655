// How a game stands and how it ended: the score panel of a mission, the results of a network game, and who of the own
// side plays which class.
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/overlays/overlays.h"
#include "hud/overlays/panels/panels.h"
#include "hud/subject.h"
#include "input/console/prompt.h"
#include "input/input.h"
#include "menu/ingame.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "platform/system/timer.h"
#include "server/rules/missionscore.h"
#include "world/objects/sides.h"
#include <algorithm>
#include <utility>

void overlay_DrawScorePanel() {
    int top = game_Session.game_over && game_Session.result == 1 ? 140 : 280;
    text_DrawStdBox({128, top, 896, top + 340}, text_GetGameString("Score", "SCORE_TITLE"));
    auto row = [&top](const char* key, const std::string& value) {
        top += 48;
        hud_DrawText({200, top}, text_GetGameString("Epilog", key), text_Fonts.title, COLOUR_WHITE);
        hud_DrawText({620, top}, value, text_Fonts.title, COLOUR_WHITE, ALIGN_RIGHT);
    };
    row("STREPILOG_OBJECTIVEBONUS",
        text_Format("%d/%d", mission_Score.objectives.count, mission_Score.objectives_total));
    row("STREPILOG_ENEMYUNITS", text_Format("%d/%d", stats_EnemiesKilled(), mission_Score.enemy_total));
    row("STREPILOG_TEAMUNITS", std::to_string(stats_TeamLosses(1)));
    row("STREPILOG_FRIENDLYUNITS", std::to_string(stats_TeamLosses(0)));
}

// --- The end of a network game

static const GameOverResult& result = client_State.game_over;

struct WinnerTexts {
    std::array<GameType, 3> types;
    const char *no_result, *no_team_result, *tie;
    const char *won, *led;   // before time ran out, and when it did
};
static constexpr WinnerTexts WINNER_TEXTS[] = {
    {{GAMETYPE_DM, GAMETYPE_TDM, GAMETYPE_TDM}, "STROVER115", "STROVER108", "STROVER116", "STROVER106", "STROVER107"},
    {{GAMETYPE_KOTH, GAMETYPE_TKOTH, GAMETYPE_TKOTH},
     "STROVER117",
     "STROVER105",
     "STROVER118",
     "STROVER103",
     "STROVER104"},
    {{GAMETYPE_FM, GAMETYPE_CTF, GAMETYPE_FB}, "STROVER119", "STROVER111", "STROVER120", "STROVER109", "STROVER110"},
    {{GAMETYPE_AD, GAMETYPE_SD, GAMETYPE_SD}, "STROVER114", "STROVER114", "", "STROVER112", "STROVER113"},
    {{GAMETYPE_AAS, GAMETYPE_CAC, GAMETYPE_CAC}, "STROVER102", "STROVER102", "", "STROVER100", "STROVER101"},
};

static bool IsCoop() { return game_Start.game_type & GAMETYPE_BIT_COOP; }
static bool BestTwoTie() {
    return !game_IsTeamGame() && !result.names[1].empty() && result.results[0] == result.results[1];
}

// Players choose their names: no tag in them counts. Those of the texts do.
static std::string Name(size_t place) { return text_Literal(result.names[place]); }

static std::string TeamName(int team) {
    return team == 1   ? hud_Text("STROVER_BLUETEAM", "!Tarnwatch Team")
           : team == 2 ? hud_Text("STROVER_REDTEAM", "!Rebel Team")
                       : "";
}

static std::string Headline() {
    static constexpr const char* TEAM_WINS[] = {"STROVER32", "STROVER33", "STROVER61", "STROVER62"};
    if (result.tie) return hud_Text("STROVER34");
    if (BestTwoTie()) return hud_Text("STROVER35");
    if (!game_IsTeamGame()) return result.names[0].empty() ? "" : txt_Fill(hud_Text("STROVER_PLAYERWIN"), {Name(0)});
    int winner = client_FindWinner(result);
    if (winner >= 1 && winner <= 4) return hud_Text(TEAM_WINS[winner - 1]);
    return IsCoop() ? "" : hud_Text("STROVER34");
}

static std::string WinnerLine() {
    auto isOfThisGame = [](const WinnerTexts& row) { return std::ranges::count(row.types, game_Start.game_type) > 0; };
    auto texts = std::ranges::find_if(WINNER_TEXTS, isOfThisGame);
    if (texts == std::end(WINNER_TEXTS)) {
        if (!IsCoop() || result.tie || hud_IsSpectating() || !player_Local) return {};
        return hud_Text(player_Local->team == result.winner ? "STROVER1" : "STROVER2");
    }
    if (result.tie) return hud_Text(game_IsTeamGame() ? texts->no_team_result : texts->no_result);
    if (BestTwoTie()) return txt_Fill(hud_Text(texts->tie), {Name(0), Name(1)});
    std::string winner = game_IsTeamGame() ? TeamName(result.winner) : Name(0);
    return winner.empty() ? "" : txt_Fill(hud_Text(game_Session.time_left ? texts->won : texts->led), {winner});
}

static std::string ResultText(int value) {
    bool ofHill = gametype_HasHill(game_Start.game_type);   // seconds
    return ofHill ? text_Format("%d:%02d", value / 60, value % 60) : std::to_string(value);
}

std::string overlay_GetSidesText() {
    if (!game_IsTeamGame() || IsCoop()) return {};
    return TeamName(1) + "  " + ResultText(result.side_results[0]) + " : " + ResultText(result.side_results[1]) + "  " +
           TeamName(2);
}

std::string overlay_GetNextGameText() {
    if (!client_State.next_game_due) return {};
    int left = static_cast<int>(client_State.next_game_due - time_TickMs()), seconds = std::max(left, 0) / 1000;
    std::string time = text_Format("%d:%02d", seconds / 60, seconds % 60);
    if (client_State.next_game.empty()) return txt_Fill(hud_Text("STROVER_SESSIONENDS"), {time});
    return txt_Fill(hud_Text("STROVER_NEXTGAME"), {text_Literal(client_State.next_game), time});
}

std::vector<ResultLine> overlay_GetResultLines() {
    constexpr int STEP = 32;
    std::string headline = Headline();
    if (headline.empty()) headline = IsCoop() ? hud_Text("STROVER2") : hud_Text("STROVER1", "!Mission Completed");
    std::vector<ResultLine> lines = {{300, headline}};
    int y = 350;
    auto add = [&](const std::string& text) { lines.push_back({std::exchange(y, y + STEP), text}); };
    if (std::string winner = WinnerLine(); !winner.empty() && winner != headline) add(winner);
    y += STEP;
    if (!IsCoop()) {
        for (int n = 0; n < (game_IsTeamGame() ? 2 : 3); ++n) {
            std::string name = game_IsTeamGame() ? TeamName(n + 1) : Name(static_cast<size_t>(n));
            if (!name.empty())
                add(name + " : " + ResultText(game_IsTeamGame() ? result.side_results[n] : result.results[n]));
        }
        y += STEP;
    }
    if (game_Session.time_left == NO_TIME_LIMIT) return lines;
    int seconds = game_Session.time_left / TICKS_PER_SECOND;
    add(text_Format("%s : %d:%02d:%02d", hud_Text("STROVER_GAMETIME", "!Game time"), seconds / 3600, seconds / 60 % 60,
                    seconds % 60));
    return lines;
}

void overlay_DrawResults() {
    text_DrawStdBox({8, scr_ViewBand.virtual_top + 8, 1015, scr_ViewBand.virtual_bottom - 8});
    FontHandle font = text_Fonts.banner;   // it has one size, and on a small screen its lines would touch
    font.xScale = font.yScale = std::min(hud_UnitsToPixels(1.2f), 1.0f);
    std::vector<ResultLine> lines = overlay_GetResultLines();
    lines.push_back({lines.back().y + 64, overlay_GetNextGameText()});
    for (const ResultLine& line : lines) {
        constexpr int MOST_WIDTH = 960;
        FontHandle fitting = font;
        if (int width = hud_MeasureText(line.text, font).x; width > MOST_WIDTH)
            fitting.xScale = fitting.yScale = font.xScale * MOST_WIDTH / static_cast<float>(width);
        hud_DrawText({512, line.y}, line.text, fitting, game_TextColour(), ALIGN_CENTRED);
    }
}

void overlay_DrawEndOfGame() {
    constexpr uint32_t RESULTS_MS = 6000;
    // Who is still typing keeps their line: a screen would take the keys.
    if (result.time && time_TickMs() - result.time >= RESULTS_MS && !prompt_IsOpen()) {
        if (std::exchange(overlay_EndOfGame.stats_opened, true)) return;
        mainmenu_RequestCloseInGameMenu();
        mainmenu_TickInGameMenu();
        mainmenu_OpenInGameMenu("stat.mnu", "STAT");
        overlay_DrawResults();   // the table comes with the next frame: the bare world would flash between them
        return;
    }
    if (!std::exchange(overlay_EndOfGame.results_ready, true)) {
        mainmenu_RequestCloseInGameMenu();
        inp_ClearControls();
    }
    mainmenu_TickInGameMenu();
    overlay_DrawResults();
}

// --- The class roster

void overlay_DrawClassRoster() {
    static constexpr const char* TEAMS[] = {"", "strcli05", "strcli06", "strcli17", "strcli18"};
    static constexpr const char* CLASSES[] = {"STROVR_MEDIC", "STROVR_SNIPER", "STROVR_GUNNER", "STROVR_RIFLEMAN",
                                              "STROVR_ENGINEER"};
    constexpr int FIRST_CLASS = 5, BOTTOM = 692;
    if (!game_IsTeamGame()) return;
    auto team = static_cast<size_t>(player_Local->team);
    text_DrawStdBox({24, 64, 240, 704}, text_GetGameString("client", TEAMS[team < std::size(TEAMS) ? team : 0]));
    int y = 93;
    auto line = [&y](const std::string& text, uint32_t colour, int step) {
        if (y < BOTTOM) hud_DrawText({64, y}, text_Literal(text), text_Fonts.bold, colour);
        y += step;
    };
    for (int n = 0; n < std::ssize(CLASSES); ++n, y += 10) {
        line(hud_Text(CLASSES[n]), 0xFFFFFFA0, 18);
        for (const ClientPlayerEntry& e : client_Players.entries) {
            bool isShown = e.in_use && AreComrades(e.object, player_Local) && !(e.object->flags & DCB_HIDDEN);
            if (isShown && e.object->character_class == FIRST_CLASS + n) line(e.DisplayName(), COLOUR_GREEN, 16);
        }
    }
}
