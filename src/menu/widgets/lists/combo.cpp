#include "menu/widgets/lists/combo.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "menu/core/elements.h"
#include "platform/desktop/input.h"
#include <algorithm>
#include <utility>

int _ComboWnd::ApplyAttributes(const MarkupNode& element) {
    _StaticWnd::ApplyAttributes(element);
    for (const MarkupNode& setting : mnu_Children(element)) {
        if (!mnu_Is(setting, "LIST_BOX")) continue;
        list_.SetScrollReserve(mnu_LimitUnits(mnu_AttributeNumber(setting, "sb_edge_pad")));
        list_.ApplyAsPart(setting, this);
    }
    return MENU_OK;
}

void _ComboWnd::CreateParts() {
    list_.CreateAsPart("LISTBOX_WND", this);
    list_.Show(false);
    button_.CreateAsPart("DROPBTN_WND", this);
}

void _ComboWnd::Open() {
    _Window* other = mnu_Windows.popup;
    if (other && other != this) other->FireEvent(EVENT_PRESSED, AsEvent());
    list_.Show(true);
    SetPopup();
    SetFocus();
    RaiseToTop();   // so the list gets the mouse before what it covers
}

void _ComboWnd::Close() {
    if (std::optional<int> left = std::exchange(left_, {})) list_.SelectItem(std::max(*left, 0), *left >= 0);
    list_.Show(false);
    if (mnu_Windows.popup == this) ClearPopup();
    if (HasFocus()) ClearFocus();
}

void _ComboWnd::OnKeyDown(int key) {
    if (!list_.IsVisible()) return;
    if (key == KEY_UP || key == KEY_DOWN) {
        if (!left_) left_ = list_.CountSelected() ? list_.GetFirstSelected() : -1;
        list_.StepSelection(key == KEY_DOWN ? 1 : -1);
    } else if (key == KEY_ENTER) {
        left_.reset();
        list_.CountSelected() ? list_.ChooseSelected() : Close();
    }
}

void _ComboWnd::ForgetPresses() {
    _StaticWnd::ForgetPresses();
    Close();
}

// As the pop-up window it hears every press, wherever that is.
void _ComboWnd::OnLeftPress(MenuEvent event, const MouseEventData& mouse) {
    if (mnu_Windows.popup == this && !HitTest(mouse.at, /*deep=*/true)) FirePressed();
    if (list_.HasCapture()) list_.OnCommand(list_, event, mouse);
}

void _ComboWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    // A quick choice is the second half of a double click, whose first half opened the list.
    bool chosen = event == EVENT_ITEM_SELECTED || event == EVENT_ITEM_ACTIVATED;
    if (&source == &list_ && chosen) {
        left_.reset();
        FireEvent(EVENT_ITEM_SELECTED, data);
        Close();
    } else if (IsOwnCommand(source) && mnu_IsLeftPress(event)) {
        OnLeftPress(event, data.As<MouseEventData>());
    } else if (IsOwnCommand(source) && event == EVENT_PRESSED) {
        list_.IsVisible() ? Close() : Open();
    } else if (IsOwnCommand(source) && event == EVENT_KEY_DOWN) {
        OnKeyDown(data.As<KeyEventData>().key);
    }
    _Window::OnCommand(source, event, data);
}

// A triangle at the right end, which tells the box from one that is typed in.
void _ComboWnd::DrawMark() const {
    constexpr uint32_t BRIGHT = 0xFFB4B0A4, DIM = 0xFF484C50;
    if (!Ghw::GetDevice()) return;
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), MODE_OVER_ALL);
    Ghw::SetColor(enabled_ ? BRIGHT : DIM);
    const MenuRect box = scale_.ToScreen(GetScreenRect());
    const int half = box.Height() / 5, middle = box.right - 2 * half - 2, top = (box.top + box.bottom - half) / 2;
    for (int row = 0; row < half; ++row)
        Ghw::DrawLineXY(middle - half + row, top + row, middle + half - row, top + row);
}

void _ComboWnd::Draw() {
    if (!visible_) return;
    ApplyClip();
    DrawBackground(drawn_state_);
    DrawText(list_.GetItemText(list_.GetFirstSelected()));
    DrawMark();
    RestoreClip();
    DrawChildren();
}
