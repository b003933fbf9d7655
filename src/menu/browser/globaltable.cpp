/*
 * Shows the menu's server list as a table that a downloaded page lays out, with the details of one
 * server behind a button. The page names a field for each column; Bind turns the names into
 * numbers, and CellText turns a number and a server into text. Broadcasts drive the rest: new
 * servers get rows through Fill, while pings and sorting only set flags that Update works off.
 * Each row carries its server's index in the list, by which pings, details, joining and counting
 * find their way back, so the rows have to go when the list does.
 */
#include "menu/browser/globaltable.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/core/gamemenu.h"
#include <algorithm>
#include <utility>

// Colours of letters: half range.
static constexpr uint32_t GREY = 0xFF4C4C4C, LIGHT_GREEN = 0xFF4C7F4C;
// Bounds the count that a page can ask for.
static constexpr int MOST_DETAILS = 256;
static constexpr int LONGEST_PING = 9999;
static constexpr std::string_view SERVER_ID = "@RID@";

// ---- Reading the page ----

void _GLBTableWnd::ReadColumnFields(const MarkupNode& table, int columns, BoundFields* fields) {
    fields->resize(static_cast<size_t>(columns));
    for (const MarkupNode& column : mnu_Children(table)) {
        if (!mnu_Is(column, "COLUMN")) continue;
        for (const MarkupNode& header : mnu_Children(column)) {
            // A negative number turns into a very large index and fails the test below, as one
            // past the last column does. Columns without a header here keep the name that they
            // had.
            const auto index = static_cast<size_t>(mnu_AttributeNumber(header, "COLUMN"));
            const auto field = mnu_Attribute(header, "FIELD");
            if (mnu_Is(header, "HEADER") && field && index < fields->size()) (*fields)[index].name = *field;
        }
    }
}

static void ReplaceAll(std::string* text, std::string_view what, std::string_view with) {
    // The search goes on behind the text just put in, so a replacement that contains the pattern
    // is not replaced again. `what` must not be empty, as that would be found everywhere.
    for (size_t at = 0; (at = text->find(what, at)) != text->npos; at += with.size())
        text->replace(at, what.size(), with);
}

void _GLBTableWnd::ReadDetails(const MarkupNode& element) {
    details_.ApplyAsPart(element, this);
    for (const MarkupNode& list : mnu_Children(element)) {
        if (!mnu_Is(list, "FIELDS")) continue;
        // The count is the page's: 300 becomes 256, and -5 becomes 0.
        details_fields_.resize(static_cast<size_t>(std::clamp(mnu_AttributeNumber(list, "count"), 0, MOST_DETAILS)));
        for (const MarkupNode& child : mnu_Children(list)) {
            if (mnu_Is(child, "FORMAT")) {
                details_format_ = mnu_Text(child);
                // The page writes a backslash and a letter, two characters; the text needs the
                // control character itself.
                ReplaceAll(&details_format_, "\\r", "\r");
                ReplaceAll(&details_format_, "\\n", "\n");
            }
            // With no entries there is no first one to fall back on below, so the field is
            // skipped.
            if (!mnu_Is(child, "FIELD") || details_fields_.empty()) continue;
            const auto which = static_cast<size_t>(mnu_AttributeNumber(child, "which"));
            // A number out of range lands in the first entry: with 3 fields, 7 and -1 both go to
            // 0.
            details_fields_[which < details_fields_.size() ? which : 0].name = mnu_Text(child);
        }
    }
}

int _GLBTableWnd::ApplyAttributes(const MarkupNode& element) {
    if (int result = _Window::ApplyAttributes(element); result != MENU_OK) return result;
    lists_players_ = mnu_HasAttribute(element, "PLAYERLIST");
    for (const MarkupNode& child : mnu_Children(element)) {
        if (mnu_Is(child, "TARGET")) target_ = mnu_Text(child);
        if (mnu_Is(child, "GLB_TABLE")) {
            servers_.ApplyAsPart(child, this);
            // Comes after ApplyAsPart, which reads the table's columns: their count sets the size
            // of the bindings.
            ReadColumnFields(child, servers_.GetColumnCount(), &server_columns_);
        }
        if (mnu_Is(child, "GLB_INFO_PLAYER_DETAILS")) {
            players_.ApplyAsPart(child, this);
            ReadColumnFields(child, players_.GetColumnCount(), &player_columns_);
        }
        if (mnu_Is(child, "GLB_INFO_BUTTON")) info_button_.ApplyAsPart(child, this);
        if (mnu_Is(child, "GLB_QZ_INFO")) totals_.ApplyAsPart(child, this);
        if (mnu_Is(child, "GLB_INFO_SERVER_DETAILS")) ReadDetails(child);
    }
    return MENU_OK;
}

void _GLBTableWnd::CreateParts() {
    servers_.CreateAsPart("GLB_TABLE", this);
    info_button_.CreateAsPart("GLB_INFO_BUTTON", this);
    players_.CreateAsPart("GLB_INFO_PLAYER", this);
    details_.CreateAsPart("GLB_INFO_SERVER", this);
    totals_.CreateAsPart("GLB_QZ_INFO", this);
    // The button waits for a selected row, which OnCommand looks for. The table starts in view and
    // the details hidden, as ToggleDetails leaves them on closing.
    info_button_.Enable(false);
    players_.Show(false);
    details_.Show(false);
}

// ---- From the list into the table ----

// A name that is neither a field nor a value of our own shows the first field.
void _GLBTableWnd::Bind(const ServerList& list, int leastBinding, BoundFields* fields) {
    static constexpr std::pair<std::string_view, Binding> OWN_VALUES[] = {
        {"PING", SHOW_PING},
        {"PLAYERNAME", SHOW_PLAYER_NAME},
        {"PLAYERTOTAL", SHOW_PLAYER_TOTAL},
        {"SERVERFLAGS", SHOW_SERVER_FLAGS},
        {"FQSTATRESTRICTARRAYSTRING", SHOW_RESTRICTIONS},
        {"MISSIONNAME", SHOW_MISSION},
        {"RESTRICTSERVERSORT", SHOW_SORT_KEY},
    };
    for (BoundField& field : *fields) {
        // 0 and above are fields of the list; our own values need numbers outside that range,
        // since CellText and FormatDetails tell them apart by number alone. An own value wins over
        // a field of the same name, unless it lies below `leastBinding`.
        field.binding = std::max(list.FindField(field.name), 0);
        for (const auto& [name, binding] : OWN_VALUES)
            if (name_Same(field.name, name) && binding >= leastBinding) field.binding = binding;
    }
}

void _GLBTableWnd::BindAll(const ServerList& list) {
    Bind(list, SHOW_SORT_KEY, &server_columns_);
    Bind(list, SHOW_SERVER_FLAGS, &player_columns_);
    Bind(list, SHOW_SERVER_FLAGS, &details_fields_);
    // The order of these has to match that of the members of at_, which are filled by position.
    at_ = {list.FindField("Players"),    list.FindField("MaxPlayers"),  list.FindField("VER1"),
           list.FindField("Expbits"),    list.FindField("ServerFlags"), list.FindField("FQStatRestrictArrayString"),
           list.FindField("MissionName")};
}

// Most texts of the list are what strangers have written.
std::string _GLBTableWnd::CellText(const ServerRecord& server, int binding, std::string_view player) const {
    switch (binding) {
    case SHOW_PING:
        // Only holds the place: ShowPings writes the real value once Update runs.
        return "???";
    case SHOW_PLAYER_NAME:
        return FontCache_Plain(player);
    case SHOW_PLAYER_TOTAL:
        return FontCache_Plain(std::string(server.Value(at_.players)).append("/").append(server.Value(at_.capacity)));
    case SHOW_SERVER_FLAGS:
        return std::to_string(mnu_ParseNumber(server.Value(at_.flags)));
    case SHOW_MISSION:
        return FontCache_Plain(server.Value(at_.mission));
    case SHOW_SORT_KEY:
        // The key of an empty verdict, until MarkRestrictions puts the server's own in its place.
        return std::to_string(RestrictionVerdict().sort_key);
    case SHOW_RESTRICTIONS:
        // The column stays blank. That the page has it is what makes AddRow check restrictions.
        return {};
    default:
        return FontCache_Plain(server.Value(binding));
    }
}

// Runs after the row's cells are filled, because it overwrites some of them. A server that bars
// the player stays in the table but is disabled, and Join passes over it.
void _GLBTableWnd::MarkRestrictions(int row, const ServerRecord& server) {
    const std::string_view category = server.Value(GetMenu()->GetServerList().FindField("Exp"));
    const RestrictionVerdict verdict = glb_CheckRestrictions(server.Value(at_.restrictions), category, &player_);
    if (verdict.is_barred) servers_.SetRowEnabled(row, /*enabled=*/false);
    if (verdict.is_for_beginners) servers_.SetRowColor(row, /*on=*/true, LIGHT_GREEN);
    for (int column = 0; column < servers_.GetColumnCount(); ++column) {
        const int binding = server_columns_[static_cast<size_t>(column)].binding;
        if (binding == SHOW_SORT_KEY) servers_.SetCellInt(row, verdict.sort_key, column);
        // The campaign becomes a second line under the mission's name, though not in a list of
        // players.
        if (binding == SHOW_MISSION && verdict.campaign && !lists_players_)
            servers_.SetCellText(row, CellText(server, binding, {}) + "\n" + verdict.campaign, column);
    }
}

void _GLBTableWnd::MarkOtherVersions(int row, const ServerRecord& server) {
    const std::string& version = GetMenu()->server_list_text;
    // An empty text in the menu means that there is no version to compare with, so no row is
    // disabled for it.
    if (!version.empty() && server.Value(at_.version) != version) servers_.SetRowEnabled(row, /*enabled=*/false);
    const auto expansions = static_cast<uint32_t>(mnu_ParseNumber(server.Value(at_.expansions)));
    // Both are sets of bits, and one in common is enough. A server with 3 matches a player with 1,
    // as 3 & 1 is 1; a server with 2 gives 0 and turns grey.
    if (!(expansions & expansions_)) servers_.SetRowColor(row, /*on=*/true, GREY);
}

void _GLBTableWnd::AddRow(const ServerRecord& server, int index, std::string_view player) {
    int row = TABLE_NONE;
    bool isRestricted = false;
    for (size_t column = 0; column < server_columns_.size(); ++column) {
        const int binding = server_columns_[column].binding;
        isRestricted |= binding == SHOW_RESTRICTIONS;
        const std::string text = CellText(server, binding, player);
        // The first column creates the row, and the others need its number. `index` becomes the
        // row's data: the server's place in the list, which several rows share when players are
        // listed.
        if (column == 0)
            row = servers_.InsertRowValue(text, index);
        else
            servers_.SetCellText(row, text, static_cast<int>(column));
    }
    if (isRestricted && player_.is_checked) MarkRestrictions(row, server);
    if (!(GetMenu()->flags & MENU_ALL_SERVERS)) MarkOtherVersions(row, server);
}

void _GLBTableWnd::Fill() {
    _GameMenu* menu = GetMenu();
    const ServerList& list = menu->GetServerList();
    auto cookie = [&](const char* name) { return menu->GetCookie(name, GetOrigin()).value_or(""); };
    player_ = glb_ReadPlayerRecord(cookie("CHARGLSVSSENABLE"), cookie("CHARGLSVSSDATA"));
    expansions_ = static_cast<uint32_t>(mnu_ParseNumber(cookie("ExpBits")));
    // 0 means a fresh start: old rows go, and the fields are looked up anew, as another list can
    // have them in another order.
    if (servers_done_ == 0) {
        servers_.DeleteRow(TABLE_ALL);
        BindAll(list);
    }
    // Only servers that have no rows yet are added. With 200 done and 250 in the list, this
    // handles 200 to 249, so a list that arrives in parts is not built again each time.
    for (; servers_done_ < list.servers.size(); ++servers_done_) {
        const ServerRecord& server = list.servers[servers_done_];
        const int index = static_cast<int>(servers_done_);
        if (!lists_players_) AddRow(server, index, {});
        // One row for each player, so a server without players does not show up in such a list.
        for (size_t i = 0; lists_players_ && i < server.players.size(); ++i) AddRow(server, index, server.players[i]);
    }
    totals_.SetText(text_Format("Total: %zu Servers / %d Players", list.servers.size(), list.total_players));
    has_new_rows_ = has_new_pings_ = true;
}

// The list is the same, so the chosen game stays chosen.
void _GLBTableWnd::FillAnew() {
    // Row numbers do not survive the rebuilding and the sorting, so the server's index is
    // remembered and looked for afterwards. In a list of players this selects the first row of
    // that server.
    const int chosen = servers_.GetSelectedRow(), server = servers_.GetRowData(chosen);
    servers_done_ = 0;
    Fill();
    if (chosen == TABLE_NONE) return;
    int row = 0;
    while (row < servers_.GetRowCount() && servers_.GetRowData(row) != server) ++row;
    servers_.SelectRow(row);
}

static std::string PingText(int ping, const char* timedOut, const char* error) {
    // The two marks are tested before the sign, so that they keep their own texts. Other negative
    // values mean that no ping is known yet; 12000 is shown as 9999.
    if (ping == PING_TIMED_OUT) return timedOut;
    if (ping == PING_ERROR) return error;
    return ping < 0 ? "???" : std::to_string(std::min(ping, LONGEST_PING));
}

void _GLBTableWnd::ShowPings() {
    for (size_t column = 0; column < server_columns_.size(); ++column) {
        if (server_columns_[column].binding != SHOW_PING) continue;
        for (int row = 0; row < servers_.GetRowCount(); ++row) {
            const int ping = GetMenu()->GetPing(static_cast<size_t>(servers_.GetRowData(row)));
            const std::string text = PingText(ping, "N/A", "Err");
            // A cell is written only if its text differs, which spares the table work when few
            // pings have changed.
            if (servers_.GetCellText(row, static_cast<int>(column)) != text)
                servers_.SetCellText(row, text, static_cast<int>(column));
        }
    }
}

// A list can come in hundreds of parts within one tick: it is sorted once.
void _GLBTableWnd::Update() {
    _Window::Update();
    // A hidden table keeps its flags, and the work is done once it is visible again.
    if (!visible_) return;
    // Pings are written before the sort, so that sorting by ping sees the new ones. New pings
    // alone do not sort the table, and its rows stay where they are.
    if (std::exchange(has_new_pings_, false)) ShowPings();
    if (std::exchange(has_new_rows_, false)) servers_.Sort(TABLE_NONE);
}

// ---- Details of one server ----

const ServerRecord* _GLBTableWnd::FindServer(int row) const {
    // Rows out of range, such as that of an empty selection, have no server. The pointer leads
    // into the menu's list and must not be kept beyond a change to it.
    if (row < 0 || row >= servers_.GetRowCount()) return nullptr;
    const std::vector<ServerRecord>& servers = GetMenu()->GetServerList().servers;
    const auto index = static_cast<size_t>(servers_.GetRowData(row));
    return index < servers.size() ? &servers[index] : nullptr;
}

// The page's text knows only "%s" and "%%": it comes from a web server.
std::string _GLBTableWnd::FormatDetails(int row) const {
    const ServerRecord* server = FindServer(row);
    std::string text;
    size_t next = 0;
    for (size_t i = 0; server && i < details_format_.size(); ++i) {
        const std::string_view rest = std::string_view(details_format_).substr(i);
        if (rest.starts_with("%s")) {
            // Each "%s" uses up the next field. Once they have run out it adds nothing: a format
            // with three of them and two fields leaves the third blank.
            const int binding = next < details_fields_.size() ? details_fields_[next++].binding : SHOW_PLAYER_NAME;
            const auto index = static_cast<size_t>(servers_.GetRowData(row));
            if (binding == SHOW_PING) text += PingText(GetMenu()->GetPing(index), "Timeout", "Error");
            if (binding >= 0) text += FontCache_Plain(server->Value(binding));
        } else {
            text += rest[0];
        }
        // Skips the second character of the pair. "50%%" becomes "50%", since the first sign was
        // copied above; "%d" is copied as it stands.
        if (rest.starts_with("%s") || rest.starts_with("%%")) ++i;
    }
    return text;
}

void _GLBTableWnd::FillPlayers(const ServerRecord& server) {
    players_.DeleteRow(TABLE_ALL);
    for (size_t player = 0; player < server.players.size(); ++player) {
        const int row = players_.InsertRowValue("", static_cast<int>(player));
        for (size_t column = 0; column < player_columns_.size(); ++column) {
            const int binding = player_columns_[column].binding;
            // Other values of our own are left out here, and their cells stay empty.
            if (binding == SHOW_PLAYER_NAME || binding >= 0)
                players_.SetCellText(row, CellText(server, binding, server.players[player]), static_cast<int>(column));
        }
    }
}

void _GLBTableWnd::ToggleDetails() {
    shows_details_ = !shows_details_;
    const int row = servers_.GetSelectedRow();
    if (const ServerRecord* server = shows_details_ ? FindServer(row) : nullptr) {
        // Text and players are filled in before the parts change places, so that the panel does
        // not appear with another server's details.
        details_.SetText(FormatDetails(row));
        FillPlayers(*server);
    }
    servers_.Show(!shows_details_);
    players_.Show(shows_details_);
    details_.Show(shows_details_);
}

// ---- Joining and filters ----

void _GLBTableWnd::Join(std::string_view target) {
    // Several rows can be selected: the first one that is enabled counts. If none is, there is no
    // server and nothing happens.
    int row = servers_.GetSelectedRow();
    while (row != TABLE_NONE && !servers_.IsRowEnabled(row)) row = servers_.GetNextSelectedRow(row);
    const ServerRecord* server = FindServer(row);
    if (!server || target.empty()) return;
    std::string address(target);
    ReplaceAll(&address, SERVER_ID, std::to_string(server->id));
    _GameMenu* menu = GetMenu();
    // Listeners learn the server's id before the address is opened.
    menu->NotifyListeners(MENU_JOIN_CHOSEN, {AsEvent(), {}, {}, false, server->id});
    // The address may come from another window.
    menu->OpenUrl(address, URL_IN_MENU, IsDownloaded() ? GetOrigin() : PAGE_DOWNLOADED);
}

// Clauses are split by "|", and each has four words: "NUM 3 >= 10|NUM 5 < 100" keeps rows whose
// column 3 is at least 10 and whose column 5 is below 100. The new filters replace the old ones,
// so an empty text shows every row again.
void _GLBTableWnd::ApplyFilter(std::string_view clauses) {
    static constexpr std::pair<std::string_view, FilterTest> OPERATORS[] = {
        {"<=", TEST_LE}, {">=", TEST_GE}, {"<", TEST_LT}, {">", TEST_GT}};
    servers_.ClearFilters(TABLE_ALL);
    while (!clauses.empty()) {
        std::string_view clause = clauses.substr(0, clauses.find('|'));
        // The last clause has no "|" behind it, so one more than its size would go past the end.
        clauses.remove_prefix(std::min(clause.size() + 1, clauses.size()));
        std::string_view words[4];
        for (std::string_view& word : words) {
            clause.remove_prefix(std::min(clause.find_first_not_of(" \t\r\n"), clause.size()));
            word = clause.substr(0, clause.find_first_of(" \t\r\n"));
            clause.remove_prefix(word.size());
        }
        // A clause with fewer than four words is passed over, and the next one still counts.
        if (!name_Begins(words[0], "NUM") || words[3].empty()) continue;
        auto found = std::ranges::find(OPERATORS, words[2], &std::pair<std::string_view, FilterTest>::first);
        // An operator that is not in the table tests for equality.
        servers_.AddNumberFilter(mnu_ParseNumber(words[3]), found == std::end(OPERATORS) ? TEST_EQ : found->second,
                                 mnu_ParseNumber(words[1]));
    }
    servers_.Relayout();
}

int _GLBTableWnd::CountPlayers(std::string_view what) const {
    const int field = name_Same(what, "PlayersFiltered")   ? at_.players
                      : name_Same(what, "PlayersCapacity") ? at_.capacity
                                                           : -1;
    int64_t sum = 0;
    // Indexed like the server list and not like the rows. A server with 3 players and three rows
    // adds 3 to the sum, not 9.
    std::vector<bool> isCounted(GetMenu()->GetServerList().servers.size());   // a list of players names servers often
    for (int row = 0; row < servers_.GetRowCount(); ++row) {
        // Rows that a filter hides do not count, so the sum follows what the player sees.
        const ServerRecord* server = servers_.IsRowShown(row) ? FindServer(row) : nullptr;
        if (!server || isCounted[static_cast<size_t>(servers_.GetRowData(row))]) continue;
        isCounted[static_cast<size_t>(servers_.GetRowData(row))] = true;
        sum += mnu_ParseNumber(server->Value(field));
    }
    // Summed in 64 bits and then held between 0 and the largest int, as the numbers come from the
    // servers' own texts.
    return static_cast<int>(std::clamp<int64_t>(sum, 0, INT32_MAX));
}

// A page can have several tables, behind tabs: the tab's own window may be what is hidden.
static bool IsSeen(const _Window* window) {
    while (window && window->IsVisible()) window = window->GetParent();
    // Null means that the walk got past the topmost window without meeting a hidden one.
    return !window;
}

void _GLBTableWnd::OnEvent(MenuBroadcast event, const BroadcastData& data) {
    switch (event) {
    case BROADCAST_SERVERS_GONE:
        // Closed first, as the server that the details describe is about to go. Setting
        // servers_done_ to 0 makes the next Fill bind its fields anew.
        if (shows_details_) ToggleDetails();
        servers_done_ = 0;
        servers_.DeleteRow(TABLE_ALL);   // their numbers mean nothing any more
        info_button_.Enable(false);
        break;
    case BROADCAST_LIST_REFRESHED:
        FillAnew();
        break;
    case BROADCAST_SERVERS_ADDED:
        Fill();
        break;
    case BROADCAST_PING_RESULTS:
        // Only noted here: however many results arrive within a tick, Update writes them in one
        // pass.
        has_new_pings_ = true;
        break;
    case BROADCAST_JOIN:
        // The broadcast can reach several tables, and only one that is in view may act on it.
        if (data.action && IsSeen(this)) Join(data.action->text);
        break;
    default:
        break;
    }
    _Window::OnEvent(event, data);
}

void _GLBTableWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (&source == this && (event == EVENT_TEXT_FILTER || event == EVENT_NUMBER_FILTER)) {
        const auto& filter = data.As<FilterEvent>();
        // Clears this column alone, so its new filter replaces the old one while those of other
        // columns stay.
        servers_.ClearFilters(filter.column);
        if (event == EVENT_TEXT_FILTER)
            servers_.AddTextFilter(filter.text, filter.column);
        else
            servers_.AddNumberFilter(filter.number, filter.test, filter.column);
    }
    if (&source == &servers_ && event == EVENT_ITEM_ACTIVATED) Join(target_);
    if (&source == &info_button_ && event == EVENT_PRESSED) ToggleDetails();
    _Window::OnCommand(source, event, data);
    // Comes last and after every command, since the handling above can have changed the selection.
    info_button_.Enable(servers_.CountSelectedRows() > 0);
}
