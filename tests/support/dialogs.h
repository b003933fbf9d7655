// Works the program's dialogs as their user does, with the mouse and the keys as the platform reports them. Controls
// are found by what is written on them.
#pragma once
#include <functional>
#include <string_view>
#include <utility>

class DialogUser {
public:
    explicit DialogUser(std::function<void()> tick) : tick_(std::move(tick)) {}

    // A button, a menu's entry, a cell of a list, a combo box by its label: the n-th with that text. False: the topmost
    // window has none.
    bool Click(std::string_view text, int which = 0, int times = 1);
    bool Choose(std::string_view label, std::string_view entry, int which = 0);   // of a combo box
    bool Enter(std::string_view label, std::string_view text, int which = 0);     // in place of what the field holds
    void Key(int code);
    bool Shows(std::string_view text) const;   // it is part of what some window shows

private:
    std::function<void()> tick_;
};
