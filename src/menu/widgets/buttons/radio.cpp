#include "menu/widgets/buttons/radio.h"
#include "menu/core/elements.h"

int _RadioWnd::ApplyAttributes(const MarkupNode& element) {
    _ButtonWnd::ApplyAttributes(element);
    checked_ |= mnu_HasAttribute(element, "CHECKED");
    for (const MarkupNode& child : mnu_Children(element))
        if (mnu_Is(child, "GROUP")) group_ = mnu_Number(child);
    return MENU_OK;
}

void _RadioWnd::SetChecked(bool checked) {
    if (checked == checked_) return;
    checked_ = checked;
    if (checked) FirePressed();
}

void _RadioWnd::LeaveGroup(int group) {
    if (group == group_) SetChecked(false);
}

void mnu_UncheckGroup(_Window& pressed, int group) {
    if (!pressed.GetParent() || group == 0) return;
    for (_Window* sibling : pressed.GetParent()->GetChildren())
        if (sibling != &pressed) sibling->LeaveGroup(group);
}

void _RadioWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (IsOwnCommand(source) && event == EVENT_PRESSED) {
        mnu_UncheckGroup(*this, group_);
        checked_ = true;
    }
    _ButtonWnd::OnCommand(source, event, data);
}

void _RadioWnd::Draw() {
    const WindowState unchecked = drawn_state_;
    if (checked_) drawn_state_ = STATE_SELECTED;
    _StaticWnd::Draw();
    drawn_state_ = unchecked;
}
