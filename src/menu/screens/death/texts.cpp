// What the death screen says: the spawn points and who waits there, the timers, and what to do.
#include "core/text/format.h"
#include "core/text/textres.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "hud/overlays/blips.h"
#include "menu/cache/caches.h"
#include "menu/screens/death/death.h"
#include "menu/widgets/lists/list.h"
#include "menu/widgets/text/static.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/client/world/takeovers.h"
#include "net/session/session.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/seats/places.h"
#include <algorithm>

// The usual fallback is empty, and Say hides a window whose text is empty.
static const char* Text(std::string_view key, const char* otherwise = "") {
    return text_GetGameStringOr("Overlays", key, otherwise);
}
static std::string MenuText(std::string_view key) { return mnu_LookupString("menutxt.bin", key); }
// Indices start at 0 and the strings at 1: index 0 reads STRWPNAME001.
static const char* PointName(int index) {
    return text_GetMissionString("WPNames", text_Format("STRWPNAME%03d", index + 1));
}

// Hides the window when there is nothing to say.
static void Say(std::string_view window, std::string_view text) {
    DEATH.SetText(window, text);
    DEATH.Show(window, !text.empty());
}

// ---- The list ----

struct SpawnLine {
    // A line that gets no value, as the names of waiting players and the blank line do, keeps
    // NO_SPAWN_POINT, and ComeIn ignores it.
    std::string text;
    int value = NO_SPAWN_POINT;
};

// The result points into client_State, so use it at once and do not keep it. Null means that no
// group belongs to the point.
static const ClientSpawnGroup* GroupAt(const DCB* point) {
    auto found = std::ranges::find(client_State.spawn_groups, point, &ClientSpawnGroup::point);
    return found != client_State.spawn_groups.end() ? &*found : nullptr;
}

// A point whose takeover is still running does not count: a progress of 30 with a target of 60 is
// not held. Without a status the team alone decides.
static bool IsHeldByOwnSide(const DCB* point) {
    const TakeoverStatus* status = takeover_FindStatus(point);
    return point->item && point->team == player_Local->team &&
           (!status || status->hold_progress >= status->hold_target);
}

static void ListWaiting(const ClientSpawnGroup& group, std::vector<SpawnLine>* lines) {
    // waiting may be larger than the number of members that can be listed, so the loop stops at
    // SPAWN_GROUP_MOST. Members who are not among the known players are passed over.
    for (int i = 0; i < std::min(group.waiting, SPAWN_GROUP_MOST); ++i) {
        const ClientPlayerEntry* player = client_FindPlayer(dcb_FromHandle(group.members[i]));
        if (!player) continue;
        std::string name = FontCache_Plain(player->name);
        lines->push_back({player->object == player_Local ? "<b><cFF4040>** " + name + " **" : name});
    }
    // A blank line parts the group from the next place.
    if (group.waiting) lines->emplace_back();
}

static bool HoldsInsertionPoint() {
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n)
        if (IsHeldByOwnSide(dcb_GetInsertionPoint(n))) return true;
    return false;
}

static std::vector<SpawnLine> SpawnLines() {
    std::vector<SpawnLine> lines;
    // With no_default_spawns the starting point drops out only while the player's side holds an
    // insertion point; otherwise they would be left without a place.
    if (!client_State.no_default_spawns || !HoldsInsertionPoint()) lines.push_back({MenuText("HOME"), 0});
    for (const MapBlip& blip : mapBlips) {
        const DCB* point = blip_GetObject(blip);
        // Goes from the blip to its insertion point, so the list follows the order of the blips.
        // Blips that are no insertion point, or not held by the player's side, are left out.
        int index = point ? dcb_FindInsertionPoint(point) : -1;
        if (index < 0 || !IsHeldByOwnSide(point)) continue;
        const char* name = PointName(index);   // and the letter that the map shows
        // Without a name, %s prints nothing and the letter stands alone. Index 1 with the name
        // Bridge gives "Bridge (B)" and the value 2, as 0 is kept for the starting point.
        lines.push_back({text_Format(*name ? "%s (%c)" : "%s%c", name, 'A' + index), index + 1});
        if (const ClientSpawnGroup* group = GroupAt(point)) ListWaiting(*group, &lines);
    }
    return lines;
}

// Built from the same lines as the list on the screen, so map, click and key offer the same
// places.
std::vector<int> deathscr_ListPlaces() {
    std::vector<int> places;
    for (const SpawnLine& line : SpawnLines())
        if (line.value != NO_SPAWN_POINT) places.push_back(line.value);
    return places;
}

// Tells whether the window shows these lines already. The texts are renewed nearly every tick, and
// filling the list each time would disturb the player's mark and scrolling for nothing.
static bool Holds(const _ListWnd& list, const std::vector<SpawnLine>& lines) {
    for (int i = 0; i < std::ssize(lines); ++i)
        if (list.GetItemText(i) != lines[i].text || list.GetItemValue(i) != lines[i].value) return false;
    return list.GetItemCount() == std::ssize(lines);
}

static void UpdateList() {
    DEATH.Show("STATIC_LIST_TITLE");
    auto* list = DEATH.Find<_ListWnd>("SPAWNPOINTS_LIST");
    if (!list) return;
    list->Show(true);
    std::vector<SpawnLine> lines = SpawnLines();
    if (Holds(*list, lines)) return;
    // Both must be read before the list is emptied. The mark is found again by its value, since
    // rows shift as players join or leave a queue; if that place has gone, the first row is
    // marked.
    int marked = list->GetSelectedValue(), firstRow = list->GetFirstRow();
    list->DeleteItem(LIST_ALL);
    for (const SpawnLine& line : lines) list->InsertItemValue(line.text, line.value);
    list->SelectItemByValue(marked);
    if (!list->CountSelected()) list->SelectItem(0);
    // A list that has shrunk may no longer reach the old row: with first row 8 and 5 items left,
    // it scrolls to 4.
    list->ScrollTo(std::min(firstRow, list->GetItemCount() - 1));
}

// ---- Timers ----

static std::string Timer(std::string_view key, int seconds) {
    // Zero seconds give an empty text, which makes Say hide the line.
    return seconds ? text_Format("%s  <cFF4040>%i", Text(key), seconds) : "";
}

// The wait of the group at the player's own spawn point, under its name or else its letter. Empty
// when there is no such group.
static std::string QueueWait() {
    const ClientSpawnGroup* group = GroupAt(client_State.own_spawn_point);
    int index = group ? dcb_FindInsertionPoint(group->point) : -1;
    if (index < 0) return "";
    if (*PointName(index)) return text_Format("'%s':  <cFF4040>%d", PointName(index), group->wait);
    return text_Format("%c:  <cFF4040>%d", 'A' + index, group->wait);
}

static void UpdateTimers() {
    const ClientWaits& waits = client_State.waits;
    // Both share one window: the respawn time comes first, and the queue shows only when that is
    // zero.
    Say("STATIC_RESPAWN_MSG1", waits.respawn ? Timer("STROVER_PENALTYTIMER", waits.respawn) : QueueWait());
    Say("STATIC_PSPRESPAWN_MSG1", Timer("STROVER_PSPRESPAWN", waits.spawn_point));
    // Somebody already revived needs no medic, so a zero here hides the timer and the hint
    // together.
    int medic = client_State.revived ? 0 : waits.medic;
    Say("STATIC_MEDIC_MSG1", Timer("STROVER_MEDICTIMER", medic));
    Say("STATIC_CALLMEDIC_MSG", medic ? txt_Fill(Text("STROVER_CALLMEDIC"), {inp_FormatBinding(ACTION_MEDIC)}) : "");
}

// ---- Instructions ----

static std::string Welcome() {
    const ClientPlayerEntry* own = client_FindPlayer(player_Local);
    // The name from the game's start stands in until the player has an entry in the client's list.
    std::string name = FontCache_Plain(own ? own->name : game_Start.player_name);
    if (own && !own->tag.empty()) name += "<ch>" + FontCache_Plain(own->tag) + "<co>";
    int team = player_Local->team;
    // Without sides, in a cooperative game or with no team yet, the greeting names no team.
    if (!game_IsTeamGame() || (game_Start.game_type & GAMETYPE_BIT_COOP) || !team)
        return txt_Fill(Text("STROVER_WELCOMESPAWN", "Welcome to the game, %s!"), {name});
    std::string side = team == 1   ? Text("STROVER_BLUETEAM", "!Tarnwatch Team")
                       : team == 2 ? Text("STROVER_REDTEAM", "!Rebel Team")
                                   : "Unknown";
    return txt_Fill(Text("STROVER_INITIALSPAWN", "%s, you have joined the %s."), {name, side});
}

static std::string HowToComeIn(bool dead) {
    // A choice already made takes precedence: the countdown replaces all advice on how to choose.
    if (int seconds = deathscr_SecondsToReturn()) return txt_Fill(Text("STROVER_RETURNING"), {seconds});
    bool chooses = deathscr_ListPlaces().size() > 1;
    if (!chooses && client_State.waits.respawn) return "";   // the timer says so already
    // The first case that fits wins: several places, then no team, then not dead, and only for the
    // dead does a single-player game differ from the rest. All are filled with the current binding
    // of the jump key.
    const char* key = chooses                                   ? "STROVER_RESPAWN1"
                      : !player_Local->team                     ? "STROVER_SPECTATORSPAWN"
                      : !dead                                   ? "STROVER_RESPAWN4"
                      : game_Start.game_type == GAMETYPE_SINGLE ? "STROVER_RESPAWN5"
                                                                : "STROVER_RESPAWN3";
    return txt_Fill(Text(key), {inp_FormatBinding(ACTION_JUMP)});
}

static void UpdateInstructions(bool dead) {
    DEATH.Show("STATIC_INSTRUCTIONS_MSG", !gametype_IsCoop(game_Start.game_type));
    DEATH.SetText("STATIC_INSTRUCTIONS_MSG", dead ? client_State.last_notice : Welcome());
    Say("STATIC_INSTRUCTIONS2_MSG", HowToComeIn(dead));
}

// Tells whether a line already stands on this screen, in the form given or as plain text. While
// the welcome is shown, the last notice counts as said too.
bool deathscr_Says(std::string_view line) {
    if (!deathscr_CoversView() || !DEATH.IsVisible("STATIC_INSTRUCTIONS_MSG")) return false;
    bool isWelcome = !(player_Local->flags & DCB_DEAD);   // which names their new side in other words
    if (isWelcome && line == client_State.last_notice) return true;
    const std::string& said = DEATH.Find<_StaticWnd>("STATIC_INSTRUCTIONS_MSG")->GetText();
    return said == line || said == FontCache_Plain(line);
}

static void UpdateForOneLife() {
    // The host reads its own settings, while a client can only go by the flags the server has
    // sent.
    bool mayWatch =
        game_Role.host ? cfg_Settings.mpnumspectatorsmax != 0 : (client_State.server_flags & SERVER_SPECTATORS) != 0;
    Say("STATIC_INSTRUCTIONS_MSG", Text("STROVER_PERMANENTDEATH"));
    Say("STATIC_INSTRUCTIONS2_MSG", Text(mayWatch ? "STROVER_SPECTATORSPAWN" : "STROVER_NORESPAWN"));
    int seconds = game_Session.time_left / TICKS_PER_SECOND;
    // Hours, minutes and seconds: 3725 seconds become 1:02:05.
    std::string time =
        text_Format("%s <cFF4040>%i:%02i:%02i", Text("STROVER50"), seconds / 3600, seconds / 60 % 60, seconds % 60);
    std::string living =
        text_Format("%s <cFF4040>%i", text_GetGameString("Client", "STRCLI25"), client_Players.scoreboard.living);
    // A negative time_left means no time limit. Both lines are then hidden, the number of the
    // living included.
    bool timed = game_Session.time_left >= 0;
    Say("STATIC_RESPAWN_MSG1", timed ? time : "");
    Say("STATIC_PSPRESPAWN_MSG1", timed ? living : "");
}

static void UpdateScore() {
    std::string text;
    for (const HudScoreLine& line : hud_GetScoreLines()) text += (text.empty() ? "" : "      ") + line.text;
    DEATH.SetText("SCORE", text);
}

void deathscr_UpdateTexts() {
    UpdateScore();
    // With one life there is neither a list nor a timer for coming back, so the other texts are
    // skipped.
    if (deathscr_IsDeadForGood()) return UpdateForOneLife();
    bool dead = player_Local->flags & DCB_DEAD;
    if (!dead && !client_State.choosing_insertion) return;
    UpdateList();
    UpdateTimers();
    UpdateInstructions(dead);
    // Must come last: UpdateInstructions has just written to the same window, and the server's
    // notice replaces that until its time is over. Say also shows the window again where a
    // cooperative game had hidden it.
    if (game_TickCount < client_State.server_notice_until)
        Say("STATIC_INSTRUCTIONS_MSG", FontCache_Plain(client_State.server_notice));
}
