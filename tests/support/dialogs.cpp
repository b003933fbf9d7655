#include "support/dialogs.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "platform/dialogs/dialogs.h"
#include <algorithm>

bool DialogUser::Click(std::string_view text, int which, int times) {
    int x = -1, y = -1;
    for (const ShownControl& control : dlg_GetShown())
        if (control.usable && control.text == text && which-- == 0) x = control.x, y = control.y;
    if (x < 0) return false;
    mouse_OnInput({.action = MouseAction::Move, .x = x, .y = y});
    for (int i = 0; i < times; ++i)
        for (MouseAction action : {MouseAction::Press, MouseAction::Release})
            mouse_OnInput({.action = action, .x = x, .y = y, .button = 1, .clicks = i + 1});
    for (int i = 0; i < 2 * times + 2; ++i) tick_();   // it takes one of them a tick
    return true;
}

bool DialogUser::Choose(std::string_view label, std::string_view entry, int which) {
    return Click(label, which) && Click(entry);
}

bool DialogUser::Enter(std::string_view label, std::string_view text, int which) {
    if (!Click(label, which)) return false;
    key_OnKey({.code = KEY_CTRL, .down = true});
    Key('A');
    key_OnKey({.code = KEY_CTRL, .down = false});
    Key(KEY_DELETE);
    for (char character : text) key_OnCharacter(static_cast<uint8_t>(character));
    for (int i = 0; i < 2; ++i) tick_();
    return true;
}

void DialogUser::Key(int code) {
    for (bool down : {true, false}) key_OnKey({.code = static_cast<uint8_t>(code), .down = down});
    for (int i = 0; i < 4; ++i) tick_();
}

bool DialogUser::Shows(std::string_view text) const {
    return std::ranges::any_of(dlg_GetShown(), [&](const ShownControl& c) { return c.text.find(text) != c.text.npos; });
}
