// The options' page of keys: the table of actions, and the capture of a new key for one of them.
#include "combat/weapons/defs/carryitems.h"
#include "core/input/joystick.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "game/actions/actions.h"
#include "menu/frontend.h"
#include "menu/screens/options/bindings.h"
#include "menu/screens/options/options.h"
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/table/table.h"

enum { COLUMN_SECTION, COLUMN_ACTION, COLUMN_KEYS };
static constexpr uint32_t CLASH_COLOR = 0xFFFFFF00;

// The indexes held here and in the rows stay good because the list is neither resized nor sorted
// between two calls of ctrl_FillTable.
static struct {
    ControlList list;   // a row's value is an index into it
    ControlDevice device = DEVICE_KEYBOARD;
    int captured = -1;   // index of the entry that waits for its new binding
} controls;

// Looked up anew each time and null if the page lacks it, so callers check before use.
static _TableWnd* Table() { return options_Page.Find<_TableWnd>("CONTROL_MAPPING"); }

// Gives null for the -1 of an idle capture. The sign is tested before the cast, which would turn
// -1 into a huge index. The pointer holds until the list is rebuilt.
static ControlEntry* EntryAt(int index) {
    return index >= 0 && index < std::ssize(controls.list) ? &controls.list[static_cast<size_t>(index)] : nullptr;
}

// ---- The table ----

// Yellow lines share a key, and the line above the table says so.
static void ctrl_MarkConflicts() {
    // In the order of ControlDevice, which is the index.
    static constexpr const char* INSTRUCTIONS[] = {"REMAP_Keyboard", "REMAP_Mouse", "REMAP_Joystick"};
    _TableWnd* table = Table();
    bool anyClash = false;
    for (int row = 0; table && row < table->GetRowCount(); ++row) {
        auto index = static_cast<size_t>(table->GetRowData(row));
        table->SetCellText(row, ctrl_FormatBinding(controls.list[index].binding, controls.device), COLUMN_KEYS);
        // All devices count here, not just the one shown: a line can turn yellow for a shared
        // mouse button while the keys are on display. The other entry may also be one that the
        // table does not list.
        bool clash = ctrl_IsClashing(controls.list, index);
        table->SetRowColor(row, clash, CLASH_COLOR);
        anyClash |= clash;
    }
    options_Page.SetTextByKey("REMAP_INSTRUCTIONS", anyClash ? "REMAP_CLASH" : INSTRUCTIONS[controls.device]);
}

// Narrower than the test for clashes, which also admits actions with only AF_BINDABLE_SPECTATOR.
static bool IsListed(const ProfileBinding& binding) {
    return (binding.flags & AF_BINDABLE) && wpn_IsKeyListed(binding.id, binding.flags);
}

void ctrl_FillTable() {
    profile_FollowKeyboard();
    const PlayerProfile* profile = profile_Current();
    // Replaces the working copy, so changes not yet stored are lost. It comes before the check for
    // the table, so that ctrl_Store has the profile's bindings to write even if there is no table.
    controls.list = ctrl_BuildWorkingCopy(profile ? profile->bindings : std::vector<ProfileBinding>());
    _TableWnd* table = Table();
    if (!table) return;
    table->DeleteRow(TABLE_ALL);
    for (size_t i = 0; i < controls.list.size(); ++i) {
        const ProfileBinding& binding = controls.list[i].binding;
        if (!IsListed(binding)) continue;
        // The row keeps the index into the list, as the two drift apart once an entry is skipped:
        // if entry 1 is not listed, entry 2 can be row 1 but still has the value 2.
        int row = table->InsertRowValue(table->LookUpText(ctrl_SectionKey(binding)), static_cast<int>(i));
        table->SetCellText(row, ctrl_Describe(binding), COLUMN_ACTION);
    }
    ctrl_MarkConflicts();
}

// ctrl_FillTable must have run before: the list starts out empty, and storing it then would leave
// the profile without bindings.
void ctrl_Store() {
    ctrl_EndCapture();
    if (PlayerProfile* profile = profile_Current()) profile->bindings = ctrl_WriteBack(controls.list);
    profile_ApplyBindings();
}

// ---- Capture ----

// The table had focus and mouse while it waited: without giving them back no hot key of the page would work.
void ctrl_EndCapture() {
    // Makes the call harmless when nothing is being captured, so the handlers below can all start
    // with it.
    if (options_Mode != OPTIONS_CAPTURING) return;
    options_Mode = OPTIONS_IDLE;
    controls.captured = -1;
    mainmenu_DivertMouse(nullptr);
    _Window::ClearFocus();
    _Window::ReleaseCapture();
    key_FlushEvents();
    key_TakeText(true);
    ctrl_MarkConflicts();
}

// True: the menu does not get the event. A release always goes there, as it may belong to the click that began this.
static bool CaptureMouse(const MouseEvent& event) {
    // The second of two quick clicks arrives as a double click, so both kinds stand for the same
    // button.
    static constexpr struct {
        uint32_t what;
        MouseButton button;
    } BUTTONS[] = {{MOUSE_LEFT_PRESS, BUTTON_LEFT},     {MOUSE_LEFT_DOUBLE, BUTTON_LEFT},
                   {MOUSE_RIGHT_PRESS, BUTTON_RIGHT},   {MOUSE_RIGHT_DOUBLE, BUTTON_RIGHT},
                   {MOUSE_MIDDLE_PRESS, BUTTON_MIDDLE}, {MOUSE_MIDDLE_DOUBLE, BUTTON_MIDDLE},
                   {MOUSE_WHEEL_UP, BUTTON_WHEEL_UP},   {MOUSE_WHEEL_DOWN, BUTTON_WHEEL_DOWN}};
    ControlEntry* entry = EntryAt(controls.captured);
    for (const auto& row : BUTTONS) {
        if (row.what != event.what) continue;
        if (entry) entry->binding.mouse = static_cast<uint16_t>(row.button);
        ctrl_EndCapture();
        return true;
    }
    return false;
}

static void BeginCapture(int row) {
    _TableWnd* table = Table();
    // Starts only from idle, so callers end a running capture first.
    if (!table || options_Mode != OPTIONS_IDLE) return;
    options_Mode = OPTIONS_CAPTURING;
    controls.captured = table->GetRowData(row);
    // Keys pressed before the capture must not be taken as the new binding.
    key_FlushEvents();
    key_TakeText(false);   // accents are keys, too
    table->SetCellText(row, "???", COLUMN_KEYS);
    table->SetFocus();
    // Keys and joystick are polled in ctrl_TickCapture; only the mouse has to be diverted.
    if (controls.device == DEVICE_MOUSE) mainmenu_DivertMouse(CaptureMouse);
}

static void CaptureKeys(ControlEntry* entry) {
    bool taken = false;
    // The ring is emptied for every device, because Escape ends each kind of capture. The first
    // key that ctrl_AssignKey accepts wins and later ones are dropped. Escape does not undo a key
    // taken earlier in the same loop.
    while (uint32_t event = key_GetEvent()) {
        if (key_Code(event) == KEY_ESCAPE) return ctrl_EndCapture();
        if (controls.device == DEVICE_KEYBOARD && !taken) taken = ctrl_AssignKey(&entry->binding, event);
    }
    if (taken) ctrl_EndCapture();
}

static void CaptureJoystick(ControlEntry* entry) {
    joy_Poll();
    for (int button = 0; button < PAD_BUTTONS; ++button) {
        if (!joy_IsButtonDown(button)) continue;
        // Stored one higher, since 0 means unbound: button 0 becomes 1. If several are down, the
        // lowest number wins.
        entry->binding.joystick = static_cast<uint8_t>(button + 1);
        return ctrl_EndCapture();
    }
}

void ctrl_TickCapture() {
    ControlEntry* entry = EntryAt(controls.captured);
    const _TableWnd* table = Table();   // AcceptsInput: not while another tab is up
    // Leaving the screen or the tab gives up the waiting. With nothing captured the entry is null,
    // and ctrl_EndCapture returns at once.
    if (!entry || !mnu_Menu->IsActiveScreen(options_Page.screen) || !table || !table->AcceptsInput())
        return ctrl_EndCapture();
    CaptureKeys(entry);
    // The mode is asked again because CaptureKeys may just have ended on Escape, and a button held
    // down must not be bound after that.
    if (options_Mode == OPTIONS_CAPTURING && controls.device == DEVICE_JOYSTICK) CaptureJoystick(entry);
}

// ---- Windows ----

// A double click begins. A single one gives up, and begins anew on the line that was waiting.
static void OnTable(MenuEvent event, const WindowEvent& data, int) {
    const auto& pressed = data.As<ListItemEvent>();
    // Has to be worked out before ctrl_EndCapture resets the captured index to -1. It compares the
    // row's value, while BeginCapture wants the row's number.
    bool wasWaiting = options_Mode == OPTIONS_CAPTURING && controls.captured == pressed.value;
    ctrl_EndCapture();
    if (event == EVENT_ITEM_ACTIVATED || wasWaiting) BeginCapture(pressed.index);
}

static void OnDevice(MenuEvent, const WindowEvent&, int device) {
    // Ends before the device changes, or the entry would go on waiting for input from another
    // device.
    ctrl_EndCapture();
    controls.device = static_cast<ControlDevice>(device);
    ctrl_MarkConflicts();
}

static void OnClear(MenuEvent, const WindowEvent&, int) {
    ctrl_EndCapture();
    const _TableWnd* table = Table();
    int row = table ? table->GetSelectedRow() : TABLE_NONE;
    // The entry is not checked for null: ctrl_FillTable gives each row a valid index into the
    // list.
    if (row != TABLE_NONE) ctrl_Clear(&EntryAt(table->GetRowData(row))->binding, controls.device);
    ctrl_MarkConflicts();
}

static void OnDefaults(MenuEvent, const WindowEvent&, int) {
    ctrl_EndCapture();
    std::vector<ProfileBinding> defaults = profile_DefaultBindings();
    // Defaults are matched by the place in the profile, not by the sorted position, so both lists
    // must have the same order. With 3 defaults, an entry at place 3 keeps its binding. The
    // profile itself changes only in ctrl_Store.
    for (ControlEntry& entry : controls.list)
        if (entry.place < defaults.size()) entry.binding = defaults[entry.place];
    ctrl_MarkConflicts();
    values_ShowMouseDefaults();
}

// The last argument comes back to OnDevice as its int, so one handler serves the three device
// buttons.
void ctrl_SetUpPage(const ScreenWindows& page) {
    page.On("KEYBOARD", HEAR_PRESS, OnDevice, DEVICE_KEYBOARD);
    page.On("MOUSE", HEAR_PRESS, OnDevice, DEVICE_MOUSE);
    page.On("JOYSTICK", HEAR_PRESS, OnDevice, DEVICE_JOYSTICK);
    page.On("CONTROL_MAPPING", HEAR_ITEMS, OnTable);
    page.On("CLEAR_KEY", HEAR_PRESS, OnClear);
    page.On("DEFAULTS", HEAR_PRESS, OnDefaults);
}
