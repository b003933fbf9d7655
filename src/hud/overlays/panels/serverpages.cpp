// Pages that a server shows on a client: a player's statistics, and the list of debug messages.
#include "core/text/format.h"
#include "game/text/colours.h"
#include "hud/overlays/panels/panels.h"
#include "net/client/players.h"
#include "net/client/talk/debuglist.h"
#include "render/screen/tints.h"
#include <algorithm>

static constexpr int LEFT = 32, LIST_LEFT = 512, TOP = 100, STEP = 16;

static void DrawLine(int x, int y, const std::string& text) {
    hud_DrawText({x, y}, text, text_Fonts.plain, game_TextColour(), ALIGN_LEFT, FONT_TAGS_OFF);
}

// Two of the counters are not shown.
static int DrawCounters(int y, const StatisticsMessage::Counters& counters) {
    static constexpr const char* LABELS[] = {"experience points",   "item points",      "# suicides",
                                             "# friendly kills",    "# enemy kills",    nullptr,
                                             "# secs in zone",      "# flags captured", "# flags saved",
                                             "# targets destroyed", "# shots fired",    "# medic saves",
                                             "# revives",           "# psp attempts",   "# psp takeovers"};
    for (size_t i = 0; i < counters.size(); ++i)
        if (LABELS[i]) {
            DrawLine(LEFT, y, text_Format("%s: #%i", LABELS[i], counters[i]));
            y += STEP;
        }
    return y;
}

static std::string TeamName(int team) {
    static constexpr const char* NAMES[] = {"Neutral/Green", "Blue", "Red", "Yellow", "Violet"};
    return team < std::ssize(NAMES) ? NAMES[team] : text_Format("<%i>", team);
}

// Darkens the HUD's texts and the picture below a list.
static void DrawPlate(int left, int lines) {
    constexpr int MARGIN = 12, WIDTH = 200;
    constexpr uint32_t SHADE = 0xFF303030;
    ScreenRect r = hud_ToPixels(ScreenRect{left - MARGIN, TOP - MARGIN, left + WIDTH, TOP + lines * STEP + MARGIN});
    render_DrawScreenQuad(r.left, r.top, r.right, r.bottom, SHADE);
}

static void DrawStatistics(const StatisticsMessage& page) {
    constexpr int OWN_LINES = 17, ALL_LINES = 35;
    DrawPlate(LEFT, page.has_team ? ALL_LINES : OWN_LINES);
    DrawPlate(LIST_LEFT, static_cast<int>(std::ranges::count_if(client_Players.entries, &ClientPlayerEntry::in_use)));
    DrawLine(LEFT, TOP, text_Format("player #: %i", page.slot));
    DrawLine(LEFT, TOP + STEP, text_Format("name: \"%s\"", page.name.c_str()));
    DrawLine(LEFT, TOP + 2 * STEP, text_Format("rank: \"%s\"", page.rank.c_str()));
    DrawCounters(TOP + 3 * STEP, page.counters);
    if (page.has_team) {
        constexpr int TEAM_TOP = 380;
        DrawLine(LEFT, TEAM_TOP, text_Format("Team: %s", TeamName(page.team).c_str()));
        int y = DrawCounters(TEAM_TOP + STEP, page.team_counters);
        DrawLine(LEFT, y, text_Format("# players in zone: #%i", page.players_in_zone));
        DrawLine(LEFT, y + STEP, text_Format("# secs zone is occupied: #%i", page.hold_seconds));
    }
    int y = TOP;
    for (const ClientPlayerEntry& entry : client_Players.entries) {
        if (!entry.in_use) continue;
        DrawLine(LIST_LEFT, y,
                 text_Format("#%i : %s %s (%i)", entry.slot, entry.name.c_str(), entry.tag.c_str(), entry.team));
        y += STEP;
    }
}

void client_DrawOverlays() {
    if (client_Players.statistics) DrawStatistics(*client_Players.statistics);
    client_AgeDebugList();
    int y = TOP;
    for (const DebugMessage& message : client_DebugMessages()) {
        DrawLine(LEFT, y, text_Format("%5.5u : %s", message.number, message.text.c_str()));
        y += STEP;
    }
}
