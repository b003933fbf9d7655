// How the match stands, by its kind: two lines or more that stay on the display.
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "hud/overlays/overlays.h"
#include "hud/subject.h"
#include "missions/events/facts/outcome.h"
#include "net/client/client.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/seats/places.h"

// Builds the lines that tell how a network match stands, and draws them. hud_GetScoreLines picks
// one of three builders: objectives for cooperative games, sides for team games, and single
// players for the rest. The builders return text with colours and draw nothing; hud_DrawGameInfo
// places their lines below one another. The numbers come from the client's scoreboard, the match's
// rules and the mission's conditions.
static const ClientScoreboard& Board() { return client_Players.scoreboard; }

static std::string Count(int value, int goal) {
    // Without a goal only the value is shown: 12 with a goal of 50 reads 12/50, with a goal of 0
    // just 12.
    return goal > 0 ? text_Format("%i/%i", value, goal) : std::to_string(value);
}

std::string hud_HillTime(int held) {
    // With a limit, in minutes, the time left is shown and stops at 0: 70 seconds held of 5
    // minutes read 3:50. Without one the time held counts up and reads 1:10.
    int limit = game_Match.kothlimit * 60, seconds = limit ? std::max(limit - held, 0) : held;
    return text_Format("%2i:%02i", seconds / 60, seconds % 60);
}

// --- Sides

static int CountZones() {
    int zones = 0;
    // The comparison adds 1 for a point that has a zone and 0 for one that has none.
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n) zones += dcb_GetInsertionPoint(n)->zone != 0;
    return zones;
}

// What the side has to reach; 0: nothing that its guests are told.
static int GoalOf(int team) {
    switch (game_Start.game_type) {
    case GAMETYPE_TDM:
        return game_Match.max_kills;
    case GAMETYPE_CTF:
    case GAMETYPE_SD:
    case GAMETYPE_AD:
        // 3 - team swaps sides 1 and 2, so any other team must be kept out.
        return team == 1 || team == 2 ? hud_TeamScore(3 - team).objectives : 0;   // the other side's
    case GAMETYPE_AAS:
    case GAMETYPE_CAC:
        return CountZones();
    default:
        return 0;
    }
}

static std::vector<HudScoreLine> SideLines() {
    // Sides count from 1, so the first entry only fills the place of team 0.
    static constexpr const char* SIDES[] = {"", "STRCLI05", "STRCLI06", "STRCLI17", "STRCLI18"};
    std::vector<HudScoreLine> lines;
    // Team 0 is not a side, hence the 1 taken off. With an empty scoreboard this is -1 and the
    // loop does not run.
    int sides = std::min(static_cast<int>(Board().teams.size()), static_cast<int>(std::size(SIDES))) - 1;
    for (int team = 1; team <= sides; ++team) {
        ClientTeamScore score = hud_TeamScore(team);
        int goal = GoalOf(team);
        if (game_Start.game_type == GAMETYPE_AD && !goal) continue;   // who defends destroys nothing
        bool hill = game_Start.game_type == GAMETYPE_TKOTH;
        std::string text = (hill ? hud_HillTime(score.result) : Count(score.result, goal)) + "  " +
                           text_GetGameString("Client", SIDES[team]);
        if (hill && score.hill) text += text_Format(" (%i)", score.hill);   // so many stand on it
        lines.push_back({text, team <= 2 ? hud_TeamColour(team) : team == 3 ? COLOUR_YELLOW : COLOUR_MAGENTA});
    }
    return lines;
}

// --- Everybody for themselves

// The best, and the player or whoever follows them.
static std::vector<HudScoreLine> PlayerLines() {
    std::vector<const ClientScoreRow*> rows;
    for (const ClientScoreRow& row : Board().rows)
        if (!row.spectator) rows.push_back(&row);
    auto isOwn = [](const ClientScoreRow* row) { return row->slot == client_State.slot; };
    auto own = std::ranges::find_if(rows, isOwn);
    // Whoever plays from third place or lower takes the second line: from fifth place they change
    // places with the second. Only these pointers are swapped, not the scoreboard's rows. A
    // spectator is not in the list, so the first two remain.
    if (own != rows.end() && own - rows.begin() > 1) std::swap(rows[1], *own);
    std::vector<HudScoreLine> lines;
    for (const ClientScoreRow* row : rows) {
        int goal = game_Start.game_type == GAMETYPE_DM ? game_Match.max_kills : 0;
        std::string value =
            gametype_HasHill(game_Start.game_type) ? hud_HillTime(row->result) : Count(row->result, goal);
        lines.push_back({value + "  " + text_Literal(row->name), isOwn(row) ? COLOUR_YELLOW : game_TextColour()});
        if (lines.size() == 2) break;
    }
    return lines;
}

// --- Together

static std::vector<HudScoreLine> ObjectiveLines() {
    uint32_t active, met, losing;
    evt_GetActiveConditions(&active, &losing);
    evt_GetMetConditions(&met, &losing);
    int all = std::popcount(active);
    // With no active condition there is no line at all, instead of a count out of 0.
    if (!all) return {};
    // Only conditions that are both active and met count. With active 1011 and met 0110 in binary,
    // the line reads 1/3.
    std::string text = Count(std::popcount(active & met), all) + "  " + hud_Text("STROVER_MISSIONOBJECTIVES");
    return {{text, game_TextColour()}};
}

std::vector<HudScoreLine> hud_GetScoreLines() {
    if (!game_Role.network_game) return {};
    // Cooperative games are tested first, so they show objectives even if they count as team
    // games.
    return gametype_IsCoop(game_Start.game_type) ? ObjectiveLines() : game_IsTeamGame() ? SideLines() : PlayerLines();
}

void hud_DrawGameInfo() {
    HudTextPlace at = hud_Layout.game_info;
    if (at.hide) return;
    bool onHill = gametype_HasHill(game_Start.game_type) && !hud_IsSpectating() && overlay_GetZoneDepth(player_Local);
    // The notice on the hill takes its colour from side 1's lead over side 2: blue when ahead, red
    // when behind, and the plain text colour when level.
    if (onHill && hud_IsGroupShown(HUDDECLUT_TRGTCNT))
        hud_DrawAligned(hud_Layout.zone_info, hud_Text("STROVER53"), text_Fonts.bold,
                        hud_LeaderColour(hud_TeamScore(1).result - hud_TeamScore(2).result));
    for (const HudScoreLine& line : hud_GetScoreLines()) {
        hud_DrawText({at.x, at.y}, line.text, text_Fonts.bold, line.colour, at.align);
        at.y += hud_LineHeight(text_Fonts.bold);
    }
}
