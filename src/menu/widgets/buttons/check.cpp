#include "menu/widgets/buttons/check.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/core/gamemenu.h"

static constexpr const char* VALUES[] = {"UNCHECKED", "CHECKED", "UNDEF"};   // by CheckState
static constexpr int LABEL_GAP = 2;

int _CheckWnd::ApplyAttributes(const MarkupNode& element) {
    _ButtonWnd::ApplyAttributes(element);
    as_button_ = mnu_HasAttribute(element, "AS_BUTTON");
    if (mnu_HasAttribute(element, "CHECKED")) SetCheck(CHECK_ON);
    return MENU_OK;
}

void _CheckWnd::SetCheck(CheckState check) {
    check_ = check;
    if (IsGlobalVar()) mnu_SetGlobalValue(mnu_Menu, *this, name_, GetValue());
}

void _CheckWnd::SetValue(std::string_view value) {
    SetCheck(name_Same(value, VALUES[CHECK_ON])    ? CHECK_ON
             : name_Same(value, VALUES[CHECK_OFF]) ? CHECK_OFF
                                                   : CHECK_UNDEFINED);
}

const char* _CheckWnd::GetValue() const { return VALUES[check_]; }

void _CheckWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (event == EVENT_PRESSED && IsOwnCommand(source)) SetCheck(check_ == CHECK_OFF ? CHECK_ON : CHECK_OFF);
    _ButtonWnd::OnCommand(source, event, data);
}

void _CheckWnd::DrawLabel() const {
    MenuTextStyle style = GetTextStyle(state_);
    MenuRect box = GetScreenRect();
    MenuAlignment alignment = alignment_;
    if (!as_button_) {
        box.left = box.right + LABEL_GAP;
        alignment.horizontal = JUSTIFY_LEFT;
    }
    MenuPoint at = alignment.Place(FontCache_MeasureText(text_, style.font), box);
    FontCache_DrawTextInRect(text_, style, at, JUSTIFY_LEFT, hot_key_position_);
}

void _CheckWnd::Draw() {
    if (!visible_) return;
    ApplyClip();
    DrawBackground(check_ == CHECK_ON ? STATE_SELECTED : drawn_state_);
    if (!text_.empty()) DrawLabel();
    RestoreClip();
    DrawChildren();
}
