/*
 * Turns the one-line box into a wrapped one that scrolls by lines. UpdateView counts the wrapped
 * lines and sets the scroll bar from them, and Draw starts at the line the bar points to. The
 * base's visible slice is not used here.
 */
#include "menu/widgets/text/multiedit.h"
#include "menu/core/elements.h"
#include "platform/desktop/input.h"
#include <algorithm>

int _MEditWnd::ApplyAttributes(const MarkupNode& element) {
    _EditWnd::ApplyAttributes(element);
    for (const MarkupNode& setting : mnu_Children(element))
        if (mnu_Is(setting, "SCROLLBAR")) scroll_bar_.ApplyAttributes(setting);
    return MENU_OK;
}

void _MEditWnd::CreateParts() {
    scroll_bar_.CreateAtRightEdge("MEDITWND_SCROLL", this);
    Relayout();
}

void _MEditWnd::UpdateView() {
    caret_ = std::clamp(caret_, 0, Length());
    MenuTextStyle style = GetTextStyle(STATE_DEFAULT, TextFlags());
    MenuLineCount lines = FontCache_CountLines(ShownText(), style, {rect_.Width(), rect_.Height()});
    // With 12 lines of which 5 fit, a page is 4, so that one line stays in sight, and the last
    // position is 7.
    scroll_bar_.SetPage(lines.fitting - 1);
    scroll_bar_.SetRange(0, lines.total - lines.fitting);
    scroll_bar_.Show(lines.total > lines.fitting);
}

void _MEditWnd::Relayout() {
    UpdateView();
    // Only after UpdateView has given the bar its new range.
    scroll_bar_.SetPos(0);
}

void _MEditWnd::SetText(std::string_view text, TextOrigin origin) {
    // Goes past _EditWnd::SetText, which would fire the change event.
    _StaticWnd::SetText(text, origin);
    Relayout();
}

void _MEditWnd::InsertChar(char character, int count) {
    // Line ends may pass here, but typed ones stop at IsPrintable in OnTypingEvent, so Return
    // breaks the line through OnKeyDown alone.
    if (Takes(character)) InsertText({&character, 1}, count);
}

void _MEditWnd::InsertText(std::string_view text, int count) {
    if (IsReadOnly()) return;
    std::string added = Repeated(text, count);
    text_.insert(caret_, added);
    caret_ += static_cast<int>(added.size());
    UpdateView();
    FireText(EVENT_TEXT_CHANGED);
}

void _MEditWnd::OnKeyDown(const KeyEventData& key) {
    if (key.key == KEY_ENTER)
        InsertText("\r\n", key.repeat);
    else if (key.key == KEY_LEFT)
        caret_ = std::max(caret_ - 1, 0);
    else
        _EditWnd::OnKeyDown(key);
}

void _MEditWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (IsOwnCommand(source) && event == EVENT_WHEEL)
        scroll_bar_.TurnWheel(data);
    else if (IsOwnCommand(source))
        OnTypingEvent(event, data);
    else
        PassToParent(*this, event, data);
}

void _MEditWnd::Draw() {
    if (!visible_) return;
    ApplyClip();
    DrawBackground(drawn_state_);
    MenuTextStyle style = GetTextStyle(drawn_state_, TextFlags() | MENU_TEXT_STOP_AT_HEIGHT);
    std::string shown = ShownText();
    MenuTextBox box{.at = PlaceText(FontCache_MeasureText(shown, style.font, TextFlags())),
                    .size = {rect_.Width(), rect_.Height()},
                    .first_line = scroll_bar_.GetPos(),
                    .caret = IsCaretLit() ? caret_ : NO_CARET};
    FontCache_DrawTextWrapped(shown, style, box);
    RestoreClip();
    DrawChildren();
}
