// Orders for the player's fire teams and for each of those who follow them: composed from five lists, and kept in a
// table until they take them back. A group has one order at a time.
#include "combat/player/aim/goals.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "menu/screens/cmap/cmap.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/table/table.h"
#include "net/client/client.h"
#include "net/client/fireteams.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/seats/places.h"
#include <algorithm>

static constexpr const char* LISTS[] = {"GROUP", "COMMAND_ORDER", "LOCATION", "DIRECTIONAL", "WAITFOR"};
static constexpr size_t FIRST_OPTIONAL_LIST = 3;   // whose first item says nothing
static constexpr size_t ORDER_MOST = 127;
static constexpr int COLUMN_CANCEL = 0, COLUMN_ORDER = 1;

// A group is the slot of one who follows them, or a fire team of theirs.
static constexpr int FIRE_TEAM_GROUP = 0x10000000;

namespace {
// An item of a list: its place changes with who follows the player. A page need not give its items values.
struct Choice {
    int value = 0;
    std::string text;   // as the order has it
    bool operator==(const Choice&) const = default;
};

struct Order {
    int group = 0;
    std::string text;
    Choice chosen[std::size(LISTS)];
};
}   // namespace
static std::vector<Order> orders;   // one for each row of the table, whose value is the group

// ---- The lists ----

// Others have written some of the names: a list shows them without their tags, an order takes them as they are.
static void AddName(_ListWnd* list, const std::string& name, int value = 0) {
    if (!name.empty()) list->InsertItem(FontCache_Plain(name), {value, name});
}

static Choice ChoiceAt(const _ListWnd& list, int item) {
    const ListItemData& data = *list.GetItemData(item);
    return {data.value, data.text ? *data.text : std::string(list.GetItemText(item))};
}

static std::vector<const ClientPlayerEntry*> Followers() {
    std::vector<const ClientPlayerEntry*> followers;
    for (const ClientPlayerEntry& player : client_Players.entries)
        if (cmap_Follows(player)) followers.push_back(&player);
    return followers;
}

static void FillGroups(_ListWnd* list) {
    static constexpr const char* NAMES[] = {"STR_CMAP_FIRETEAMA", "STR_CMAP_FIRETEAMB", "STR_CMAP_FIRETEAMC"};
    std::vector<const ClientPlayerEntry*> followers = Followers();
    for (int team = 1; team <= std::ssize(NAMES); ++team)
        if (std::ranges::count(followers, team, &ClientPlayerEntry::fire_team))
            AddName(list, text_GetGameStringOr("Menu", NAMES[team - 1], NAMES[team - 1]), FIRE_TEAM_GROUP + team);
    for (const ClientPlayerEntry* player : followers) AddName(list, player->DisplayName(), player->slot);
}

static void FillLocations(_ListWnd* list) {
    const ClientPlayerEntry* own = client_FindPlayer(player_Local);   // who reads the order has to know whose it is
    std::string here = text_GetGameStringOr("Menu", "MYPOSITION", "My Position");
    list->InsertItem(here, {0, own ? own->DisplayName() : here});
    for (const MarkerDcb* waypoint : cmap_GetWaypoints()) AddName(list, waypoint->name);
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n) {
        const DCB* point = dcb_GetInsertionPoint(n);
        bool shown = point && point->item && !(point->flags & DCB_HIDDEN);
        if (shown) AddName(list, txt_Fill(hud_Text("STROVER_OBJECTIVEPOINT_SHORT", "%s"), {hud_PointName(point)}));
    }
    for (const DCB* goal : player_Goals.list)
        if (goal && goal->item) AddName(list, hud_GetObjectLabel(goal));
    for (const ClientPlayerEntry* player : Followers()) AddName(list, player->DisplayName());
}

void cmap_FillOrderLists() {
    for (const char* name : LISTS) {
        _ListWnd* list = CMAP.FindList(name);
        if (!list) continue;
        void (*fill)(_ListWnd*) = name == LISTS[0] ? FillGroups : name == LISTS[2] ? FillLocations : nullptr;
        if (fill) {
            list->DeleteItem(LIST_ALL);
            fill(list);
        }
        if (!list->CountSelected()) list->SelectItem(0);
    }
}

// ---- Giving them ----

static void Send(int group, const std::string& text) {
    bool isTeam = group >= FIRE_TEAM_GROUP;
    std::vector<uint8_t> slots;
    if (!isTeam) slots.push_back(static_cast<uint8_t>(group));
    for (const ClientPlayerEntry* player : Followers())
        if (isTeam && player->fire_team == group - FIRE_TEAM_GROUP) slots.push_back(static_cast<uint8_t>(player->slot));
    client_SendOrder(/*line=*/isTeam, slots, text);
}

static bool Compose(Order* order) {
    for (size_t i = 0; i < std::size(LISTS); ++i) {
        const _ListWnd* list = CMAP.FindList(LISTS[i]);
        if (!list || !list->CountSelected()) return false;
        int item = list->GetFirstSelected();
        order->chosen[i] = ChoiceAt(*list, item);
        if (i == 0) order->group = order->chosen[i].value;
        if (i < FIRST_OPTIONAL_LIST || item) order->text += (i ? "-" : "") + order->chosen[i].text;
    }
    order->text.resize(std::min(order->text.size(), ORDER_MOST));
    return true;
}

static int FindRow(const _TableWnd& table, int group) {
    for (int row = 0; row < table.GetRowCount(); ++row)
        if (table.GetRowData(row) == group) return row;
    return TABLE_NONE;
}

static void OnNewOrder(MenuEvent, const WindowEvent&, int) {
    auto* table = CMAP.Find<_TableWnd>("CURRENT_ORDERS");
    Order order;
    if (!table || !Compose(&order)) return;
    std::erase_if(orders, [&](const Order& old) { return old.group == order.group; });
    orders.push_back(order);
    int row = FindRow(*table, order.group);
    if (row == TABLE_NONE) row = table->InsertRowValue("", order.group);
    table->SetCellText(row, "0", COLUMN_CANCEL);
    table->SetCellText(row, FontCache_Plain(order.text), COLUMN_ORDER);
    Send(order.group, order.text);
}

static void LoadAgain(const Order& order) {
    for (size_t i = 0; i < std::size(LISTS); ++i) {
        _ListWnd* list = CMAP.FindList(LISTS[i]);
        if (!list) continue;
        int item = list->GetItemCount() - 1;
        while (item > 0 && ChoiceAt(*list, item) != order.chosen[i]) --item;
        list->SelectItem(item);   // the first one, if they are gone
    }
}

static void OnOrderCell(MenuEvent event, const WindowEvent& data, int) {
    auto* table = CMAP.Find<_TableWnd>("CURRENT_ORDERS");
    if (event != EVENT_CELL || !table) return;
    const auto& cell = data.As<TableCellEvent>();
    auto order = std::ranges::find(orders, table->GetRowData(cell.row), &Order::group);
    if (!mnu_IsLeftPress(cell.mouse_event) || cell.row < 0 || order == orders.end()) return;
    if (cell.column == COLUMN_ORDER) LoadAgain(*order);
    if (cell.column != COLUMN_CANCEL) return;
    Send(order->group, "");
    orders.erase(order);
    table->DeleteRow(cell.row);
}

void cmap_ClearOrders() {
    orders.clear();
    if (auto* table = CMAP.Find<_TableWnd>("CURRENT_ORDERS")) table->DeleteRow(TABLE_ALL);
}

void cmap_SetupOrders() {
    CMAP.On("NEW_ORDER", HEAR_PRESS, OnNewOrder);
    CMAP.On("CURRENT_ORDERS", HEAR_CELLS, OnOrderCell);
}
