// Handlers and a listener that write down what they hear.
#pragma once
#include "support/menu.h"
#include <gtest/gtest.h>
#include <utility>

using Lines = std::vector<std::string>;

struct MenuTest : testing::Test {
    // Static because the handlers are static functions without an object to write to. The
    // constructor therefore clears it, or a test would begin with the lines of the one before.
    static inline Lines heard;
    TestMenu menu;

    MenuTest() { heard.clear(); }
    // Empties the list as it returns it, so a second call gives what was heard since the first.
    static Lines Heard() { return std::exchange(heard, {}); }

    static void OnWindow(MenuEvent, const WindowEvent& data, int) { heard.emplace_back(data.name); }
    static void OnMenu(ListenerEvent event, const MenuEventData& data, int) {
        heard.push_back(std::to_string(event) + " " + std::string(data.screen) + std::string(data.text));
    }
    static void OnMessage(ListenerEvent event, const MenuEventData& data, int) {
        if (event == MENU_APP_MESSAGE) heard.emplace_back(data.text);
    }
    static std::string Action(std::string_view type, std::string_view text) {
        return "<ACTION TYPE=" + std::string(type) + ">" + std::string(text) + "</ACTION>";
    }
};
