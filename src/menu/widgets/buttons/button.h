// _ButtonWnd (TYPE BUTTON): a text that holds the mouse while it is pressed. With a TOGGLE_STRING it changes between
// two texts at each press.
#pragma once
#include "menu/widgets/text/static.h"

class _ButtonWnd : public _StaticWnd {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;

private:
    std::optional<std::string> toggle_text_;
    std::string toggle_key_;
};
