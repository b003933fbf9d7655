// The command map's two lists of players. Their rows have the players' slots as values, and follow the player list: who
// comes, goes or changes their team does so here at once.
#include "game/role.h"
#include "game/text/gametext.h"
#include "game/ticks.h"
#include "hud/elements/elements.h"
#include "hud/overlays/blips.h"
#include "menu/screens/cmap/cmap.h"
#include "menu/widgets/table/table.h"
#include "net/client/client.h"
#include "net/client/fireteams.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/sides.h"
#include <algorithm>

static constexpr const char *TEAM_LIST = "TEAMLIST", *PLAYER_LIST = "PLAYERLIST";
static constexpr const char *BOX_EMPTY = "0", *BOX_TICKED = "1", *NO_BOX = "-";   // the page has their pictures
static constexpr int MARKER_COLOURS = 14;

// Decides whom the order lists offer and who can be put into a fire team: players in use, on the
// local player's side, with the local slot as their leader.
bool cmap_Follows(const ClientPlayerEntry& player) {
    bool isMate = player.in_use && AreComrades(player.object, player_Local);
    return isMate && player.slot != client_State.slot && player.leader == client_State.slot;
}

// ---- Both ----

// Writing a cell may load its picture.
static void SetCell(_TableWnd* table, int row, int column, const std::string& text) {
    if (table->GetCellText(row, column) != text) table->SetCellText(row, text, column);
}

static int FindRow(const _TableWnd& table, int slot) {
    for (int row = 0; row < table.GetRowCount(); ++row)
        if (table.GetRowData(row) == slot) return row;
    return TABLE_NONE;
}

// The first pass drops rows whose player is gone or no longer belongs, the second adds the missing
// ones and fills all. Rows that stay are written in place. fill gets only players that belongs has
// accepted.
static void UpdateRows(_TableWnd* table, bool (*belongs)(const ClientPlayerEntry&),
                       void (*fill)(_TableWnd*, int row, const ClientPlayerEntry&)) {
    // From the end, since a deletion moves the later rows up: after row 2 of 4 goes, the old row 3
    // is row 2, and it has been looked at already.
    for (int row = table->GetRowCount(); row-- > 0;) {
        const ClientPlayerEntry* player = client_GetPlayer(table->GetRowData(row));
        if (!player || !belongs(*player)) table->DeleteRow(row);
    }
    for (const ClientPlayerEntry& player : client_Players.entries) {
        if (!player.in_use || !belongs(player)) continue;
        int row = FindRow(*table, player.slot);
        fill(table, row == TABLE_NONE ? table->InsertRowValue("", player.slot) : row, player);
    }
}

// Null: the event is no press on a player's cell.
static ClientPlayerEntry* PressedPlayer(const _TableWnd* table, MenuEvent event, const WindowEvent& data) {
    // The kind of event is tested first, as the data is read as a TableCellEvent only for
    // EVENT_CELL.
    if (!table || event != EVENT_CELL) return nullptr;
    const auto& cell = data.As<TableCellEvent>();
    bool isPress = cell.row >= 0 && mnu_IsLeftPress(cell.mouse_event);
    return isPress ? client_GetPlayer(table->GetRowData(cell.row)) : nullptr;
}

// ---- The own side, and who follows whom in it ----

enum TeamColumn { TEAM_RECRUIT, TEAM_JOIN, TEAM_NAME, TEAM_CLASS, TEAM_COLOUR, TEAM_LEADER, TEAM_FIRE_TEAM };

static struct {
    int slot = NOBODY, until = 0;   // a tick
} asked;                            // whom they have just asked to follow them

static int OwnLeader() {
    const ClientPlayerEntry* self = client_GetPlayer(client_State.slot);
    return self ? self->leader : NOBODY;
}

static bool MayRecruit(const ClientPlayerEntry& player) {
    // Only who follows nobody can be asked. If the local player in slot 3 follows slot 5, then 5
    // is refused even without a leader, slot 7 without one is accepted, and slot 8 that follows 5
    // is not.
    return player.leader == NOBODY && player.slot != client_State.slot && player.slot != OwnLeader();
}

// To join oneself is to leave one's leader, who is joined already.
static bool MayJoin(const ClientPlayerEntry& player) {
    if (player.slot == client_State.slot) return OwnLeader() != NOBODY;
    // Own followers are refused, as two players would then lead each other, and so is the present
    // leader. Someone who follows a third player can be joined.
    return player.leader != client_State.slot && player.slot != OwnLeader();
}

static bool IsMate(const ClientPlayerEntry& player) {
    return !player.spectator && AreComrades(player.object, player_Local);
}

static void FillMate(_TableWnd* table, int row, const ClientPlayerEntry& player) {
    static constexpr const char* FIRE_TEAMS[] = {"", "STR_CMAP_FIRETEAMA", "STR_CMAP_FIRETEAMB", "STR_CMAP_FIRETEAMC"};
    // The tick stays for one second after the request, whatever comes of it. Then the box is empty
    // again if they still have no leader, and a dash if they follow someone.
    bool wasAsked = player.slot == asked.slot && game_TickCount < asked.until;
    SetCell(table, row, TEAM_RECRUIT, wasAsked ? BOX_TICKED : MayRecruit(player) ? BOX_EMPTY : NO_BOX);
    SetCell(table, row, TEAM_JOIN, player.slot == OwnLeader() ? BOX_TICKED : MayJoin(player) ? BOX_EMPTY : NO_BOX);
    SetCell(table, row, TEAM_NAME, FontCache_Plain(player.DisplayName()));
    SetCell(table, row, TEAM_CLASS, hud_ClassName(player.object));
    const ClientPlayerEntry* leader = client_GetPlayer(player.leader);
    SetCell(table, row, TEAM_LEADER, leader ? FontCache_Plain(leader->DisplayName()) : "");
    // Keeps the index within the list: -1 becomes 0, which shows no text, and 7 becomes 3, the
    // last team.
    const char* team = FIRE_TEAMS[std::clamp(player.fire_team, 0, 3)];
    SetCell(table, row, TEAM_FIRE_TEAM, *team ? text_GetGameStringOr("Menu", team, team) : "");
}

void cmap_UpdateTeamList() {
    if (auto* table = CMAP.Find<_TableWnd>(TEAM_LIST)) UpdateRows(table, IsMate, FillMate);
}

// FillMate writes nothing for TEAM_COLOUR: the square is painted from the player's entry at each
// draw, so a new colour_index needs no cell written.
static void DrawColour(_TableWnd* table, const TableDrawEvent& cell) {
    constexpr float INSET = 2;
    const ClientPlayerEntry* player = cell.row >= 0 ? client_GetPlayer(table->GetRowData(cell.row)) : nullptr;
    table->DrawCell(cell.row, cell.column, CELL_APPEARANCE | CELL_CONTENT);
    if (!player) return;
    int team = player->object ? player->object->team : 0;
    uint32_t colour = player->colour_index ? hud_SquadColour(player->colour_index) : blip_TeamColour(team);
    const MenuRect& r = cell.pixels;
    hud_FillRect({static_cast<float>(r.left) + INSET, static_cast<float>(r.top) + INSET,
                  static_cast<float>(r.right) - INSET, static_cast<float>(r.bottom) - INSET},
                 hud_Opaque(colour));
}

static void OnTeamList(MenuEvent event, const WindowEvent& data, int) {
    auto* table = CMAP.Find<_TableWnd>(TEAM_LIST);
    if (table && event == EVENT_CELL_DRAW) return DrawColour(table, data.As<TableDrawEvent>());
    ClientPlayerEntry* player = PressedPlayer(table, event, data);
    if (!player) return;
    int column = data.As<TableCellEvent>().column;
    if (column == TEAM_RECRUIT && MayRecruit(*player)) {
        client_SendRecruit(player->slot);
        asked = {player->slot, game_TickCount + TICKS_PER_SECOND};
    }
    // On the local player's own row this sends their own slot, which is how they leave their
    // leader.
    if (column == TEAM_JOIN && MayJoin(*player)) client_SendJoinFireTeam(player->slot);
    // Kept in the local entry and not sent. After 13 comes 0, which stands for the team's colour.
    if (column == TEAM_COLOUR) player->colour_index = (player->colour_index + 1) % MARKER_COLOURS;
}

// Selected rows may include the player, their leader or others' followers; these are passed over,
// and if nobody is left, nothing is sent.
static void OnAssign(MenuEvent, const WindowEvent&, int fireTeam) {
    auto* table = CMAP.Find<_TableWnd>(TEAM_LIST);
    std::vector<uint8_t> slots;
    for (int row = 0; table && row < table->GetRowCount(); ++row) {
        const ClientPlayerEntry* player =
            table->IsRowSelected(row) ? client_GetPlayer(table->GetRowData(row)) : nullptr;
        if (player && cmap_Follows(*player)) slots.push_back(static_cast<uint8_t>(player->slot));
    }
    if (!slots.empty()) client_SendFireTeamAssign(fireTeam, slots);
}

// ---- All players: whom they hear, and whom they want to be sent away ----

enum PlayerColumn { PLAYER_NAME, PLAYER_CLASS, PLAYER_CHAT, PLAYER_VOICE, PLAYER_VOTE };

static int vote = NOBODY;

void cmap_ForgetVote() { vote = NOBODY; }

// Needed by FillPlayer, which reads the team from the object without a test.
static bool HasObject(const ClientPlayerEntry& player) { return player.object != nullptr; }

static void FillPlayer(_TableWnd* table, int row, const ClientPlayerEntry& player) {
    constexpr uint32_t COLOURS[] = {0xFF00FF00, 0xFF00AFFF, 0xFFFF0000};
    int team = player.object->team;
    // Ticked means heard, so a set mute bit empties the box. Spectators are shown as ticked
    // whatever their bits, and OnPlayerList does not let these be changed.
    auto heard = [&](MuteBit bit) { return player.spectator || !(player.mute & bit) ? BOX_TICKED : BOX_EMPTY; };
    SetCell(table, row, PLAYER_NAME, FontCache_Plain(player.DisplayName()));
    SetCell(table, row, PLAYER_CLASS,
            player.spectator ? hud_Text("STROVER_SPECTATOR_SUFFIX")
            : IsMate(player) ? hud_ClassName(player.object)
                             : "---");
    SetCell(table, row, PLAYER_CHAT, heard(MUTE_CHAT));
    SetCell(table, row, PLAYER_VOICE, heard(MUTE_VOICE));
    SetCell(table, row, PLAYER_VOTE, player.slot == vote && !client_State.spectator ? BOX_TICKED : BOX_EMPTY);
    // Teams 1 and 2 have their own entry, and any other number, such as 0 or 3, takes the first.
    table->SetRowColor(row, /*on=*/true, hud_HalfBright(COLOURS[team == 1 || team == 2 ? team : 0]));
}

void cmap_UpdatePlayerList() {
    // Without this, a player who came into the slot of one who has left would have the vote's
    // tick.
    if (!client_GetPlayer(vote)) vote = NOBODY;
    if (auto* table = CMAP.Find<_TableWnd>(PLAYER_LIST)) UpdateRows(table, HasObject, FillPlayer);
}

static void Vote(int slot) {
    if (client_State.spectator) return;
    // A second press on the same player takes the vote back: with 4 chosen, 4 again sends NOBODY,
    // and 6 replaces it.
    vote = slot == vote ? NOBODY : slot;
    client_SendVote(vote);
}

static void OnPlayerList(MenuEvent event, const WindowEvent& data, int) {
    ClientPlayerEntry* player = PressedPlayer(CMAP.Find<_TableWnd>(PLAYER_LIST), event, data);
    if (!player || player->slot == client_State.slot) return;
    int column = data.As<TableCellEvent>().column;
    // Each bit is switched by itself, in the local entry; the box follows at the next update of
    // the list.
    if (column == PLAYER_CHAT && !player->spectator) player->mute ^= MUTE_CHAT;
    if (column == PLAYER_VOICE && !player->spectator) player->mute ^= MUTE_VOICE;
    if (column == PLAYER_VOTE) Vote(player->slot);
}

void cmap_SetupPlayers() {
    CMAP.On(TEAM_LIST, HEAR_ITEMS | HEAR_CELLS, OnTeamList);
    CMAP.On(PLAYER_LIST, HEAR_ITEMS | HEAR_CELLS, OnPlayerList);
    static constexpr const char* ASSIGN[] = {"ADDTO_NO_FIRETEAM", "ADDTO_FIRETEAM_A", "ADDTO_FIRETEAM_B",
                                             "ADDTO_FIRETEAM_C"};
    // The place in ASSIGN is the number that OnAssign sends, 0 for no fire team and 1 to 3 for A
    // to C, so the order of the names matters.
    for (int team = 0; team < std::ssize(ASSIGN); ++team) CMAP.On(ASSIGN[team], HEAR_PRESS, OnAssign, team);
}
