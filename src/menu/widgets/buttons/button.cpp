#include "menu/widgets/buttons/button.h"
#include "menu/core/elements.h"

int _ButtonWnd::ApplyAttributes(const MarkupNode& element) {
    _StaticWnd::ApplyAttributes(element);
    for (const MarkupNode& child : mnu_Children(element)) {
        if (!mnu_Is(child, "TOGGLE_STRING")) continue;
        toggle_text_ = ReadText(child);
        toggle_key_ = mnu_AttributeIs(child, "TYPE", "ID") ? mnu_Text(child) : "";
    }
    return MENU_OK;
}

void _ButtonWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (IsOwnCommand(source) && mnu_IsLeftPress(event)) {
        SetCapture();
        if (toggle_text_) {
            text_.swap(*toggle_text_);
            text_key_.swap(toggle_key_);
        }
    }
    if (IsOwnCommand(source) && event == EVENT_LEFT_UP) ReleaseCapture();
    _Window::OnCommand(source, event, data);
}
