#include "support/party/partyclicks.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "menu/core/gamemenu.h"
#include "platform/desktop/input.h"
#include <gtest/gtest.h>

static MenuRect Find(const std::string& name) {
    _Window* window = mnu_Menu ? mnu_Menu->FindWindow({}, name) : nullptr;
    return window && window->IsVisible() && window->IsEnabled() ? window->GetScreenRect() : MenuRect{};
}

static void ClickOn(const std::string& name, MenuPoint from) {
    MenuRect rect = Find(name);
    MenuPoint at = mnu_Menu->GetScale().ToScreen(MenuPoint{rect.left + from.x, rect.top + from.y});
    for (MouseAction action : {MouseAction::Move, MouseAction::Press, MouseAction::Release})
        mouse_OnInput({.action = action, .x = at.x, .y = at.y, .button = 1});
}

void party_Click(Party& party, PartyMember& member, const std::string& window, MenuPoint from) {
    bool there = member.Ask([](std::string name) { return Find(name).Width() > 0; }, window);
    ASSERT_TRUE(there) << member.Name() << " cannot click " << window;
    member.Ask([](std::string name, MenuPoint at) { ClickOn(name, at); }, window, from);
    party.Tick(2);
}

void party_Click(Party& party, PartyMember& member, const std::string& window) {
    MenuRect rect = member.Ask([](std::string name) { return Find(name); }, window);
    party_Click(party, member, window, {rect.Width() / 2, rect.Height() / 2});
}

void party_Type(Party& party, PartyMember& member, const std::string& line) {
    member.Ask(
        [](std::string text) {
            for (char character : text) key_OnCharacter(static_cast<uint8_t>(character));
            for (bool down : {true, false}) key_OnKey({.code = KEY_ENTER, .down = down});
        },
        line);
    party.Tick(3);
}
