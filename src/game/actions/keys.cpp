// The names of keys and the texts of bindings.
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/text/gametext.h"
#include <cstring>
#include <iterator>

struct KeyName {
    uint16_t code;
    const char* name;      // in the key list, and its key in the key help's "Keys" section
    const char* display;   // when the key help has none
};
static constexpr KeyName KEYS[] = {
    {KEY_BACKSPACE, "BACKSPACE", "Backspace"},
    {KEY_TAB, "TAB", "Tab"},
    {KEY_ENTER, "ENTER", "Enter"},
    {KEY_SHIFT, "SHIFT", "Shift"},
    {KEY_CTRL, "CTRL", "Ctrl"},
    {KEY_ALT, "ALT", "Alt"},
    {KEY_PAUSE, "PAUSE", "Pause"},
    {KEY_CAPS_LOCK, "CAPSLOCK", "Caps Lock"},
    {KEY_ESCAPE, "ESCAPE", "Esc"},
    {KEY_SPACE, "SPACE", "Space"},
    {KEY_PAGE_UP, "PAGEUP", "Page Up"},
    {KEY_PAGE_DOWN, "PAGEDOWN", "Page Down"},
    {KEY_END, "END", "End"},
    {KEY_HOME, "HOME", "Home"},
    {KEY_LEFT, "ARROWLEFT", "Left Arrow"},
    {KEY_UP, "ARROWUP", "Up Arrow"},
    {KEY_RIGHT, "ARROWRIGHT", "Right Arrow"},
    {KEY_DOWN, "ARROWDOWN", "Down Arrow"},
    {KEY_PRINT, "PRINT", "Print"},
    {KEY_INSERT, "INSERT", "Insert"},
    {KEY_DELETE, "DELETE", "Delete"},
    {KEY_MENU, "MENU", "Menu"},
    {KEY_PAD_MULTIPLY, "PADSTAR", "Pad *"},
    {KEY_PAD_ADD, "PADPLUS", "Pad +"},
    {KEY_PAD_SUBTRACT, "PADMINUS", "Pad -"},
    {KEY_PAD_DECIMAL, "PADPOINT", "Pad ."},
    {KEY_PAD_DIVIDE, "PADSLASH", "Pad /"},
    {KEY_NUM_LOCK, "NUMLOCK", "Num Lock"},
    {KEY_SCROLL_LOCK, "SCROLLLOCK", "Scroll Lock"},
    {KEY_SEMICOLON, "SEMICOLON", ";"},
    {KEY_EQUALS, "EQUALS", "="},
    {KEY_COMMA, "COMMA", ","},
    {KEY_MINUS, "MINUS", "-"},
    {KEY_PERIOD, "PERIOD", "."},
    {KEY_SLASH, "SLASH", "/"},
    {KEY_GRAVE, "GRAVE", "`"},
    {KEY_LEFT_BRACKET, "BRACKETLEFT", "["},
    {KEY_BACKSLASH, "BACKSLASH", "\\"},
    {KEY_RIGHT_BRACKET, "BRACKETRIGHT", "]"},
    {KEY_QUOTE, "QUOTE", "'"},
    {KEY_EXTRA, "EXTRA", "<"},
    {KEY_PAD_ENTER, "PADENTER", "Pad Enter"},
};

// Signs lie in other places on each keyboard: a German one has "+" for "]".
static std::string Display(const KeyName& key) {
    bool isSign = std::strlen(key.display) == 1;
    uint8_t printed = isSign ? key_PrintedOn(key.code) : 0;
    return printed ? std::string(1, static_cast<char>(printed)) : key.display;
}

bool inp_GetKeyName(int code, std::string* name, std::string* display) {
    name->clear();
    if ((code >= KEY_0 && code <= KEY_0 + 9) || (code >= KEY_A && code < KEY_A + 26))
        *name = *display = std::string(1, static_cast<char>(code));
    else if (code >= KEY_PAD_0 && code <= KEY_PAD_0 + 9)
        *name = "PAD" + std::to_string(code - KEY_PAD_0), *display = "Pad " + std::to_string(code - KEY_PAD_0);
    else if (code >= KEY_F1 && code < KEY_F1 + 24)
        *name = *display = "F" + std::to_string(code - KEY_F1 + 1);
    else
        for (const KeyName& key : KEYS)
            if (key.code == code) *name = key.name, *display = Display(key);
    if (name->empty()) display->clear();
    return !name->empty();
}

int inp_FindKey(std::string_view wanted) {
    std::string name, display;
    for (int code = 1; code < KEY_CODES; ++code)
        if (inp_GetKeyName(code, &name, &display) && name_Same(name, wanted)) return code;
    return 0;
}

struct ButtonName {
    uint16_t button;
    const char *name, *display;
};
static constexpr ButtonName BUTTONS[] = {
    {BUTTON_LEFT, "LEFT", "Left Mouse"},
    {BUTTON_RIGHT, "RIGHT", "Right Mouse"},
    {BUTTON_MIDDLE, "MIDDLE", "Middle Mouse"},
    {BUTTON_WHEEL_UP, "MWHLUP", "Mouse Wheel Up"},
    {BUTTON_WHEEL_DOWN, "MWHLDN", "Mouse Wheel Down"},
    {BUTTON_SIDE_1, "MOUSE4", "Mouse 4"},
    {BUTTON_SIDE_2, "MOUSE5", "Mouse 5"},
};

static std::string Modifier(int key) {
    switch (key) {
    case KEY_CTRL:
        return text_GetKeyHelpString("Keys", "CTRL-", "Ctrl-");
    case KEY_SHIFT:
        return text_GetKeyHelpString("Keys", "SHIFT-", "Shift-");
    case KEY_ALT:
        return text_GetKeyHelpString("Keys", "ALT-", "Alt-");
    default:
        return {};
    }
}

std::string inp_FormatBinding(const InputAction& action) {
    std::string text, name, display;
    auto add = [&](int modifier, const std::string& part) {
        if (!text.empty()) text += text_GetKeyHelpString("Keys", "OR", " or ");
        text += Modifier(modifier) + part;
    };
    for (int i = 0; i < 2; ++i)
        if (inp_GetKeyName(action.key[i], &name, &display))
            add(action.modifier[i], text_GetKeyHelpString("Keys", name, display.c_str()));
    for (const ButtonName& button : BUTTONS)
        if (action.mouse == button.button)
            add(action.modifier[2], text_GetKeyHelpString("Keys", button.name, button.display));
    if (action.joystick) {
        std::string button = std::to_string(action.joystick);
        add(KEY_NONE, text_GetKeyHelpString("Keys", "JOYBUTTON" + button, ("Joystick " + button).c_str()));
    }
    return text;
}

// For a hint: who plays without a joystick reads nothing of its buttons.
std::string inp_FormatBinding(int command) {
    InputAction action = inp_GetAction(command);
    if (!game_Options.joystick) action.joystick = 0;
    return inp_FormatBinding(action);
}

std::string inp_NameKeys(std::string_view text) {
    std::string out;
    while (!text.empty()) {
        size_t end = text.front() == '$' ? text.find('$', 1) : text.npos;
        int command = end == text.npos ? -1 : inp_FindAction(text.substr(1, end - 1));
        if (command < 0) {   // a dollar is a dollar
            out += text.front();
            text.remove_prefix(1);
            continue;
        }
        InputAction first = inp_GetAction(command);
        first.key[1] = first.joystick = 0;
        if (first.key[0]) first.mouse = 0;
        out += text_Literal(inp_FormatBinding(first));
        text.remove_prefix(end + 1);
    }
    return out;
}
