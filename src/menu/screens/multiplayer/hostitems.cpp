// The host screen's two tables: which weapons and which classes the players may choose. A click steps a row on.
#include "combat/weapons/defs/carryitems.h"
#include "game/settings/settings.h"
#include "game/text/gametext.h"
#include "menu/screens/multiplayer/multiplayer.h"
#include "menu/widgets/table/table.h"
#include "missions/missiontable.h"
#include <algorithm>

static constexpr int AVAILABILITY_COLUMN = 1;
// The class rows carry the indexes 5 to 9 as their values, counted on from here in the order of
// CLASS_NAMES, so the names must stay in the order of the settings array.
static constexpr int FIRST_CLASS = 5;   // of cfg_Settings.avail_class
static constexpr const char* CLASS_NAMES[] = {"CHARCLASS_MEDIC", "CHARCLASS_SNIPER", "CHARCLASS_GUNNER",
                                              "CHARCLASS_RIFLEMAN", "CHARCLASS_ENGINEER"};

static std::vector<std::string> weaponNames;   // by the rows' values
static void (*tellClassesChanged)();

// Ties a table window to its settings. The position of a text in states is the number that is
// stored, so reordering the texts would change what stored numbers mean. MISSION is 3 for weapons
// but 2 for classes.
struct ItemTable {
    const char* window;
    std::vector<const char*> states;   // the last one leaves it to the mission
    int (*get)(int item);
    void (*set)(int item, int state);
};

// Looks up without operator[], which would add an entry for a weapon that has none. The -1 is out
// of range, so StateOf turns it into MISSION.
static int GetWeapon(int item) {
    auto found = cfg_Settings.avail_wpn.find(weaponNames[static_cast<size_t>(item)]);
    return found == cfg_Settings.avail_wpn.end() ? -1 : found->second;
}

static const ItemTable WEAPONS{
    "WEAPON_LIST", {"NEVER", "ALWAYS", "ARMORY", "MISSION"}, GetWeapon, [](int item, int state) {
        cfg_Settings.avail_wpn[weaponNames[static_cast<size_t>(item)]] = state;
    }};
static const ItemTable CLASSES{"CLASS_LIST",
                               {"NEVER", "ALWAYS", "MISSION"},
                               [](int item) { return cfg_Settings.avail_class[item]; },
                               [](int item, int state) { cfg_Settings.avail_class[item] = state; }};

// A number outside the list counts as the last state: with the four weapon states, -1 and 7 both
// become 3. The result can therefore always index states.
static int StateOf(const ItemTable& items, int item) {
    int state = items.get(item), last = static_cast<int>(items.states.size()) - 1;
    return state >= 0 && state <= last ? state : last;
}

static void ShowState(const ItemTable& items, _TableWnd* table, int row) {
    auto state = static_cast<size_t>(StateOf(items, table->GetRowData(row)));
    table->SetCellText(row, mlist_GetText("Menu", items.states[state]), AVAILABILITY_COLUMN);
}

static void AddItem(const ItemTable& items, _TableWnd* table, const char* name, int item) {
    ShowState(items, table, table->InsertRowValue(name, item));
}

void hostscr_FillWeaponList() {
    auto* table = HostWindows::Find<_TableWnd>(WEAPONS.window);
    if (!table) return;
    weaponNames.clear();
    table->DeleteRow(TABLE_ALL);
    std::vector<CarryItem> items = wpn_ReadCarryItems();
    for (size_t i = 1; i < items.size(); ++i) {   // after "None"
        const char* name = items[i].weapon.name.c_str();
        // The row's value is the place in this list, so the name has to be in before AddItem,
        // which already looks up the state through it. Item 1 gets the value 0.
        weaponNames.push_back(name);
        AddItem(WEAPONS, table, text_GetGameStringOr("WepDes", name, name), static_cast<int>(i) - 1);
    }
}

void hostscr_FillClassList() {
    auto* table = HostWindows::Find<_TableWnd>(CLASSES.window);
    if (!table) return;
    table->DeleteRow(TABLE_ALL);
    for (int i = 0; i < std::ssize(CLASS_NAMES); ++i)
        AddItem(CLASSES, table, mlist_GetText("Menu", CLASS_NAMES[i]), FIRST_CLASS + i);
}

// False only when every class from index 5 to the end of the array is at 0, NEVER. A class left to
// the mission counts as one that can be had.
bool hostscr_HasClass() {
    return std::any_of(cfg_Settings.avail_class + FIRST_CLASS, std::end(cfg_Settings.avail_class),
                       [](int state) { return state != 0; });
}

// ---- The player's clicks ----

static void StepRow(const ItemTable& items, const WindowEvent& data) {
    const auto& cell = data.As<TableCellEvent>();
    auto* table = HostWindows::Find<_TableWnd>(items.window);
    bool isStep = cell.row >= 0 && cell.column == AVAILABILITY_COLUMN && mnu_IsLeftPress(cell.mouse_event);
    if (!table || !isStep) return;
    int item = table->GetRowData(cell.row);
    // The step wraps round: a weapon on MISSION goes from 3 to (3 + 1) % 4 = 0, NEVER. One without
    // an entry starts from MISSION too, so its first click also gives NEVER.
    items.set(item, (StateOf(items, item) + 1) % static_cast<int>(items.states.size()));
    ShowState(items, table, cell.row);
}

// Goes by the rows of the table, so no setting changes while the window is missing or its table is
// empty.
static void SetAll(const ItemTable& items, int state) {
    auto* table = HostWindows::Find<_TableWnd>(items.window);
    for (int row = 0; table && row < table->GetRowCount(); ++row) {
        items.set(table->GetRowData(row), state);
        ShowState(items, table, row);
    }
}

static void hostscr_OnWeaponCell(MenuEvent event, const WindowEvent& data, int) {
    if (event == EVENT_CELL) StepRow(WEAPONS, data);
}

static void hostscr_OnClassCell(MenuEvent event, const WindowEvent& data, int) {
    if (event != EVENT_CELL) return;
    StepRow(CLASSES, data);
    tellClassesChanged();
}

static void hostscr_OnAllWeapons(MenuEvent, const WindowEvent&, int state) { SetAll(WEAPONS, state); }

static void hostscr_OnAllClasses(MenuEvent, const WindowEvent&, int state) {
    SetAll(CLASSES, state);
    tellClassesChanged();
}

void hostscr_RegisterItems(void (*onClassesChanged)()) {
    // Stored before the windows are hooked up, because the class handlers call it without a test.
    tellClassesChanged = onClassesChanged;
    const ScreenWindows& page = HostWindows::PAGE;
    page.On(WEAPONS.window, HEAR_CELLS, hostscr_OnWeaponCell);
    page.On(CLASSES.window, HEAR_CELLS, hostscr_OnClassCell);
    // A button's index reaches its handler as the state to set, so both lists must keep the order
    // of the tables' states.
    static constexpr const char* ALL_WEAPONS[] = {"WPN_NEVER", "WPN_ALWAYS", "WPN_ARMORY", "WPN_MISSION"};
    static constexpr const char* ALL_CLASSES[] = {"CLASS_NEVER", "CLASS_ALWAYS", "CLASS_MISSION"};
    for (int state = 0; state < std::ssize(ALL_WEAPONS); ++state)
        page.On(ALL_WEAPONS[state], HEAR_PRESS, hostscr_OnAllWeapons, state);
    for (int state = 0; state < std::ssize(ALL_CLASSES); ++state)
        page.On(ALL_CLASSES[state], HEAR_PRESS, hostscr_OnAllClasses, state);
}
