// Pages to read: the server's four, the mission's briefing and objectives, and the list of saved games.
#include "combat/rules/score/gameinfo.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/feed.h"
#include "hud/overlays/overlays.h"
#include "hud/overlays/panels/panels.h"
#include "missions/events/facts/outcome.h"
#include "net/client/players.h"
#include "world/objects/mission/tables.h"

// From the page's first line on. What does not fit opens the next page.
static void DrawPageText(std::string_view text, ScreenRect box, int firstLine) {
    std::string lines;   // the wrapper ends a line only at "\r"
    for (char c : text) {
        if (c == '\n' && !lines.ends_with('\r')) lines += '\r';
        lines += c;
    }
    // The font is bold already, and drawn twice its rim would cover the letters: headings get a colour instead.
    for (auto [tag, with] : {std::pair<std::string_view, const char*>{"<b>", "<cF0D060>"}, {"<-b>", "<co>"}})
        for (size_t at; (at = lines.find(tag)) != lines.npos;) lines.replace(at, tag.size(), with);
    ScreenRect r = hud_ToPixels(box);
    int next = font_DrawWrapped(lines.c_str(), text_Fonts.bold, r.left, r.top, r.right, r.bottom, ALIGN_LEFT,
                                game_TextColour(), firstLine);
    if (overlay_Pages.index + 1 < OverlayPages::MOST) overlay_Pages.scroll[overlay_Pages.index + 1] = next;
}

void overlay_DrawPageFooter(int page, int pages) {
    int top = scr_ViewBand.virtual_top;
    hud_DrawText({512, top + 700}, txt_Fill(text_GetKeyHelpString("Text", "PAGE", "!Page %i of %i"), {page, pages}),
                 text_Fonts.bold, COLOUR_WHITE, ALIGN_CENTRED);
    hud_DrawText({512, top + 720}, text_GetKeyHelpString("Text", "CHANGE_SCREEN", "!PgUp and PgDn to change pages"),
                 text_Fonts.bold, COLOUR_WHITE, ALIGN_CENTRED);
}

// --- The server's pages

static std::string ServerLines() {
    const GameInfo& info = game_Info;
    const ClientScoreboard& board = client_Players.scoreboard;
    uint32_t seconds = gameinfo_GetUptime(&info) / 1000;
    std::string text, mission = info.mission_name;
    if (!game_Facts.expansion_name.empty()) mission += " (" + game_Facts.expansion_name + ")";
    auto line = [&text](const char* label, const std::string& value) { text += label + ("\t" + value) + "\r\n"; };
    line(hud_Text("STROVER_SERVERNAME", "!Servername:"), info.server_name);
    line(hud_Text("STROVER_MISSIONNAME", "!Missionname:"), mission);
    line(hud_Text("STROVER_UPTIME", "!Uptime:"),
         text_Format("%u %2.2u:%2.2u:%2.2u", seconds / 86400, seconds / 3600 % 24, seconds / 60 % 60, seconds % 60));
    line(hud_Text("STROVER_GAMETYPE", "!Gametype:"), overlay_GetWinConditionText(game_Start.game_type));
    line(hud_Text("STROVER_MAXPLAYERSALLOWED", "!Max Players:"), std::to_string(info.max_players));
    line(hud_Text("STROVER_NUMPLAYERS", "!Num Players:"), std::to_string(board.players - board.spectators));
    return text + "\r\n";
}

static int Points(int rule) { return gameinfo_GetRule(&game_Info, rule); }

static std::string RuleText(const char* prefix, int rule) {
    std::string key = text_Format("%s%02d", prefix, rule);
    return hud_Text(key, (Points(rule) > 0 ? "!" + key : key).c_str());
}

// The seconds between two credits mean nothing where there are no such credits.
static bool Matters(int rule) {
    if (rule == VAR_ALIVE_QUANTUM) return Points(VAR_ALIVE) != 0;
    if (rule != VAR_ZONE_QUANTUM) return true;
    if (gametype_HasHill(game_Start.game_type)) return Points(VAR_IN_ZONE) != 0;
    return Points(VAR_IN_ATTACK_ZONE) != 0 || Points(VAR_IN_DEFEND_ZONE) != 0;
}

static std::string PointLines(int sign) {
    std::string text;
    for (int rule = 0; rule < SCORE_VARS; ++rule) {
        int points = Points(rule);
        std::string name = int64_t{points} * sign > 0 && Matters(rule) ? RuleText("STROVER_STATVAR", rule) : "";
        if (name.empty()) continue;
        if (rule == VAR_ZONE_QUANTUM || rule == VAR_ALIVE_QUANTUM)
            text += text_Format("%s:\t%d %s\r\n", name.c_str(), points, hud_Text("SECONDS", "!seconds"));
        else if (rule == VAR_SNIPER_DISTANCE_MIN || rule == VAR_SNIPER_DISTANCE_MAX)
            text += text_Format("%s:\t%d %s\r\n", name.c_str(), points, hud_Text("METERS", "!meters"));
        else
            text += text_Format("%s:\t%+d\r\n", name.c_str(), points);
    }
    return text;
}

static std::string PointsPage() {
    std::string text = hud_Text("STROVER_RULEPOINTS", "!Points:") + ("\r\n" + PointLines(1));
    if (std::string penalties = PointLines(-1); !penalties.empty())
        text += text_Format("\r\n%s\r\n", hud_Text("STROVER_RULEPENALTIES", "!Penalties:")) + penalties;
    return text;
}

// What earns points first, then what costs them.
static std::string Explanations(int first, int count) {
    std::string text;
    int place = 0;
    for (int sign : {1, -1})
        for (int rule = 0; rule < SCORE_VARS; ++rule) {
            if (int64_t{Points(rule)} * sign <= 0 || place++ < first || place > first + count) continue;
            if (std::string name = RuleText("STROVER_STATVAR", rule); !name.empty())
                text += "<b>" + name + "<-b>\r\n" + RuleText("STROVER_STATVAREXP", rule) + "\r\n\r\n";
        }
    return text;
}

std::string overlay_GetServerPageText(int page) {
    enum { PAGE_RULES, PAGE_POINTS, PAGE_EXPLANATIONS };
    constexpr int EXPLAINED_ON_EACH = 8;
    if (page >= PAGE_EXPLANATIONS)
        return Explanations((page - PAGE_EXPLANATIONS) * EXPLAINED_ON_EACH, EXPLAINED_ON_EACH);
    std::string text = ServerLines() + "\r\n\r\n\r\n\r\n";
    if (page == PAGE_POINTS) return text + PointsPage();
    overlay_AppendRulesText(&text, /*extended=*/false);
    return text;
}

int overlay_CountServerPages() {
    int pages = SERVER_PAGES;
    while (pages > 1 && overlay_GetServerPageText(pages - 1).empty()) --pages;
    return pages;
}

static std::string EndConditions() {
    std::string text;
    for (int i = 0; const EndCondition* condition = gameinfo_GetFlagRule(&game_Info, i); ++i)
        if (condition->value)   // a limit of 0 ends nothing
            text += (text.empty() ? hud_Text("STROVER_ENDGAMECOND_TITLEWIN", "!Win Condition:") : "") +
                    ("\t" + overlay_FormatEndCondition(condition->kind, condition->value)) + "\r\n";
    return text;
}

std::string overlay_GetServerInfoText() {
    if (!game_Info.valid) return {};
    std::string text = ServerLines() + EndConditions() + "\r\n\r\n\r\n";
    overlay_AppendRulesText(&text, /*extended=*/false);
    return text + "\r\n\r\n\r\n\r\n" + PointsPage() + "\r\n\r\n\r\n" + Explanations(0, 2 * SCORE_VARS);
}

void overlay_DrawServerInfo() {
    text_DrawStdBox({170, 76, 854, 692});
    if (!game_Info.valid) return;
    font_SetTabWidth(text_Fonts.bold, hud_ToPixels(HudPoint{240, 0}).x);
    DrawPageText(overlay_GetServerPageText(overlay_Pages.index), {212, 114, 812, 644}, /*firstLine=*/0);
    overlay_DrawPageFooter(overlay_Pages.index + 1, overlay_CountServerPages());
}

// --- The mission's

void overlay_DrawBriefing() {
    const OverlayPages& pages = overlay_Pages;
    text_DrawStdBox({200, 40, 824, 728});
    DrawPageText(overlay_GetBriefingText(/*extended=*/false), {235, 75, 789, 693}, pages.scroll[pages.index]);
    bool goesOn = pages.index + 1 < OverlayPages::MOST && pages.scroll[pages.index + 1] != 0;
    if (goesOn || pages.index > 0)
        hud_DrawText({512, 696}, text_GetKeyHelpString("Text", "CHANGE_SCREEN", "!PgUp and PgDn to change pages"),
                     text_Fonts.plain, COLOUR_GREY, ALIGN_CENTRED);
}

struct Objective {
    std::string text;
    bool met;
    HudPoint size;
};

static std::vector<Objective> ActiveObjectives() {
    std::vector<Objective> list;
    uint32_t active, met, losing;
    evt_GetActiveConditions(&active, &losing);
    evt_GetMetConditions(&met, &losing);
    int bit = 1;
    for (int id : mission_Header.win_text) {
        if (id == 0 || id == 255) break;
        std::string text = text_GetMissionString("WinConditions", text_Format("STRWINCOND%03i", id));
        if (active >> bit & 1) list.push_back({text, (met >> bit & 1) != 0, hud_MeasureText(text, text_Fonts.title)});
        ++bit;
    }
    return list;
}

static void DrawCheckBox(HudPoint corner, bool crossed) {
    ScreenRect r = hud_ToPixels(ScreenRect{corner.x, corner.y, corner.x + 16, corner.y + 16});
    hud_DrawOutline(r, 0xFFE0E0E0);
    for (int shift = -1; crossed && shift <= 1; ++shift) {
        scr_DrawLine(scr_Main, r.left + shift, r.top, r.right + shift, r.bottom, 0xFFFF0000);
        scr_DrawLine(scr_Main, r.left + shift, r.bottom, r.right + shift, r.top, 0xFFFF0000);
    }
}

void overlay_DrawObjectives(int x, int y) {
    if (!gametype_IsCoop(game_Start.game_type)) return;
    int alpha = game_Session.objectives;
    uint32_t white = hud_WithAlpha(COLOUR_WHITE, alpha);
    const char* title = hud_Text("STROVER_MISSIONOBJECTIVES");
    std::vector<Objective> list = ActiveObjectives();
    HudPoint size = {hud_MeasureText(title, text_Fonts.bold).x, 0};
    for (const Objective& o : list) size = {std::max(size.x, o.size.x), size.y + o.size.y};

    text_DrawStdBox({x, y - 24, x + 72 + size.x, y + size.y + 48}, {}, white, alpha);
    scr_DrawTextAlpha(scr_Main, x + 24, y, title, text_Fonts.bold, white, ALIGN_LEFT);
    y += 24;
    for (const Objective& o : list) {
        DrawCheckBox({x + 24, y}, o.met);
        scr_DrawTextAlpha(scr_Main, x + 48, y - 2, o.text.c_str(), text_Fonts.title, o.met ? white - 0x7F7F7F : white,
                          ALIGN_LEFT);
        y += o.size.y;
    }
}

void overlay_DrawSaveSlots() {
    constexpr int STEP = 24;
    text_DrawStdBox({128, 60, 896, 140 + STEP * overlay_CountSaves()}, hud_Text("STROVER_SLOTTITLE_LOAD"));
    int y = 104;
    for (int slot = 1; slot <= std::ssize(hud_Feed.saves); ++slot) {
        std::string text = overlay_FormatCurrentSlotInfo(slot);
        if (text.empty()) continue;   // the box has no place for it
        hud_DrawText({200, y}, text, text_Fonts.bold, game_TextColour());
        y += STEP;
    }
}
