// Menu events: what windows fire at their handlers and ancestors, and what the manager tells its listeners.
// The code says which record comes with it. Records and their texts are valid during the call only.
#pragma once
#include "menu/core/grid.h"
#include <cstdint>
#include <string_view>

class _GameMenu;
class _Window;
struct WindowAction;

// The top byte is the class.
enum MenuEvent : uint32_t {
    EVENT_CUSTOM_DRAW = 0x1,     // RectEvent, in screen pixels
    EVENT_CREATED = 0x2,         // RectEvent, the window's own rectangle
    EVENT_TEXT_FILTER = 0x4,     // FilterEvent
    EVENT_NUMBER_FILTER = 0x5,   // FilterEvent

    EVENT_MOUSE_MOVE = 0x1000001,   // this class: MouseEventData
    EVENT_LEFT_DOWN,
    EVENT_LEFT_UP,
    EVENT_LEFT_DOUBLE,   // in place of the second press
    EVENT_RIGHT_DOWN,
    EVENT_RIGHT_UP,
    EVENT_RIGHT_DOUBLE,
    EVENT_MIDDLE_DOWN,
    EVENT_MIDDLE_UP,
    EVENT_MIDDLE_DOUBLE,
    EVENT_WHEEL,

    EVENT_KEY_DOWN = 0x2000001,   // this class: KeyEventData
    EVENT_CHARACTER,

    EVENT_PRESSED = 0x3000001,    // WindowEvent: a click, a hot key, a radio button checked
    EVENT_SCROLLED = 0x4000001,   // ScrollEvent

    EVENT_ITEM_SELECTED = 0x5000001,   // this class: ListItemEvent, from tables too
    EVENT_ITEM_ACTIVATED,

    EVENT_SPIN_CHANGED = 0x6000001,   // the records of these three classes stand with their windows
    EVENT_TEXT_CHANGED = 0x7000001,
    EVENT_TEXT_ENTERED,
    EVENT_CELL = 0x8000001,
    EVENT_CELL_DRAW,

    EVENT_GOPHER = 0xB000001,   // GopherEvent
};

// A handler hears whole classes.
enum MenuEventMask : uint32_t {
    HEAR_DRAW = 1 << 0,
    HEAR_MOUSE = 1 << 1,
    HEAR_KEYS = 1 << 2,
    HEAR_PRESS = 1 << 3,
    HEAR_SCROLL = 1 << 4,
    HEAR_ITEMS = 1 << 5,
    HEAR_SPIN = 1 << 6,
    HEAR_EDIT = 1 << 7,
    HEAR_CELLS = 1 << 8,
    HEAR_GOPHER = 1 << 11,
};
constexpr uint32_t mnu_MaskOf(MenuEvent event) { return 1u << (event >> 24); }
constexpr bool mnu_IsLeftPress(MenuEvent event) { return event == EVENT_LEFT_DOWN || event == EVENT_LEFT_DOUBLE; }

struct WindowEvent {
    _Window* window = nullptr;
    std::string_view name;

    template <typename Record> const Record& As() const { return static_cast<const Record&>(*this); }
};

struct RectEvent : WindowEvent {
    MenuRect rect;
};

struct MouseEventData : WindowEvent {
    MenuPoint at;           // on the grid
    uint32_t buttons = 0;   // MouseButton
    int wheel = 0;          // 120 a notch, up is positive
};

struct KeyEventData : WindowEvent {
    int key = 0;   // a key code, or the character
    int repeat = 1;
    uint32_t scan_and_flags = 0;   // for handlers; those of the game need none
};

struct ScrollEvent : WindowEvent {
    int position = 0;
};

struct ListItemEvent : WindowEvent {
    int index = 0;
    WindowState state = STATE_DEFAULT;
    int value = 0;
};

enum FilterTest { TEST_LT, TEST_LE, TEST_EQ, TEST_GE, TEST_GT };

struct FilterEvent : WindowEvent {
    int column = 0;
    std::string_view text;
    int number = 0;
    FilterTest test = TEST_LT;
};

struct GopherEvent : WindowEvent {
    std::string_view show, hide;   // windows. Nothing to show is a step back; nothing to hide means everything
    std::string_view filter;       // the clause that comes on top
};

using WindowCallback = void (*)(MenuEvent event, const WindowEvent& data, int key);

// Sent to every window of the active screen; the server browser's windows act on them.
enum MenuBroadcast {
    BROADCAST_LIST_REFRESHED = 1,   // this and the others to 7: the global server list
    BROADCAST_PING_RESULTS = 2,
    BROADCAST_JOIN = 3,            // action: its text is the address, in which the server's id replaces "@RID@"
    BROADCAST_SERVERS_ADDED = 6,   // or the list is whole
    BROADCAST_SERVERS_GONE = 7,
    BROADCAST_LAN_LIST_CHANGED = 8,
    BROADCAST_LAN_JOIN = 9,
    BROADCAST_LAN_SEARCH = 10,
};

struct BroadcastData {
    _GameMenu* menu = nullptr;              // the sender
    const WindowAction* action = nullptr;   // what has caused it, if any
};

enum ListenerEvent {
    MENU_SCREEN_LOADED = 3,   // these four: screen
    MENU_SCREEN_UNLOADED = 4,
    MENU_SCREEN_ACTIVATED = 5,
    MENU_SCREEN_DEACTIVATED = 6,
    MENU_JOIN_LINK = 7,         // text: the page's title
    MENU_PAGE_FAILED = 8,       // text, or none when the download failed
    MENU_JOIN_CHOSEN = 9,       // window, name, number: the server's id in the global list
    MENU_APP_MESSAGE = 10,      // text
    MENU_RESTART_ONLINE = 11,   // text: the page's title
    MENU_LAN_JOIN = 12,
    MENU_LAN_SEARCH = 13,
    MENU_WINDOW_CHANGED = 14,   // window (null: there was none to remove), name, screen, added
};

struct MenuEventData : WindowEvent {
    std::string_view screen, text;
    bool added = false;
    int number = 0;
};

using ListenerCallback = void (*)(ListenerEvent event, const MenuEventData& data, int key);
