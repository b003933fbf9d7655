/*
 * Runs a one-line text box. Keys and clicks reach OnCommand, OnTypingEvent sorts them, and edits
 * go through InsertText or DeleteChars into text_ at caret_. ReportChange then refreshes the view,
 * fires the change event and saves a global variable. UpdateView keeps the state that drawing
 * relies on: caret_ within the text, and first_visible_ to last_visible_, the slice that Draw
 * shows when the text is too wide. Code that changes text_ or caret_ must therefore call it before
 * the next edit or Draw.
 */
#include "menu/widgets/text/edit.h"
#include "core/input/keyboard.h"
#include "menu/core/elements.h"
#include "menu/core/gamemenu.h"
#include "platform/system/timer.h"
#include <algorithm>

static constexpr uint32_t BLINK_MS = 1024;

static bool IsLineEnd(char c) { return c == '\r' || c == '\n'; }
static bool IsPrintable(int character) { return character >= ' ' && character != 0x7F; }

int _EditWnd::ApplyAttributes(const MarkupNode& element) {
    _StaticWnd::ApplyAttributes(element);
    password_ = mnu_HasAttribute(element, "PASSWORD");
    digits_only_ = mnu_HasAttribute(element, "NUMBER");
    read_only_ = mnu_HasAttribute(element, "READONLY");
    // The present values serve as defaults, so a missing attribute leaves its limit alone. A
    // negative MAXCHAR becomes 0, which leaves room for nothing.
    most_characters_ = std::max(mnu_AttributeNumber(element, "MAXCHAR", most_characters_), 0);
    most_value_ = mnu_AttributeNumber(element, "MAXVAL", most_value_);
    least_value_ = mnu_AttributeNumber(element, "MINVAL", least_value_);
    // A kept global value replaces the markup's text. It goes straight into text_, so no change
    // event fires during setup.
    const char* kept = IsGlobalVar() && mnu_Menu ? mnu_Menu->GetVariable(name_, GetOrigin()) : nullptr;
    if (kept) text_ = kept;
    UpdateView();
    return MENU_OK;
}

// ---- The text ----

void _EditWnd::FireText(MenuEvent event) {
    std::string text = text_;   // a handler may set another
    FireEvent(event, EditEvent{AsEvent(), text});
}

void _EditWnd::ReportChange() {
    UpdateView();
    FireText(EVENT_TEXT_CHANGED);
    // Saved after the event, so if a handler has set another text, that one is kept. SetText fires
    // the same event but does not save.
    if (IsGlobalVar()) mnu_SetGlobalValue(mnu_Menu, *this, name_, text_);
}

void _EditWnd::SetText(std::string_view text, TextOrigin origin) {
    _StaticWnd::SetText(text, origin);
    UpdateView();
    FireText(EVENT_TEXT_CHANGED);
}

// The base SetInt calls the virtual SetText, which would fire EVENT_TEXT_CHANGED here; naming the
// base's SetText avoids that.
void _EditWnd::SetInt(int number) {
    _StaticWnd::SetText(std::to_string(number));
    UpdateView();
}

void _EditWnd::ClearText() {
    _StaticWnd::ClearText();
    UpdateView();
}

bool _EditWnd::IsOpenToDownloads() const { return IsDownloaded() || (!password_ && _StaticWnd::IsOpenToDownloads()); }

bool _EditWnd::Takes(char character) const {
    return !read_only_ && (!digits_only_ || (character >= '0' && character <= '9'));
}

// The last copy may be cut short: with 10 characters at most and 6 present, "abc" twice gives
// "abca". An empty text ends the loop at once, since it would never fill the space.
std::string _EditWnd::Repeated(std::string_view text, int count) const {
    auto space = static_cast<size_t>(std::max(most_characters_ - Length(), 0));
    std::string all;
    for (; count > 0 && !text.empty() && all.size() < space; --count) all += text.substr(0, space - all.size());
    return all;
}

void _EditWnd::InsertChar(char character, int count) {
    if (Takes(character) && !IsLineEnd(character)) InsertText({&character, 1}, count);
}

void _EditWnd::InsertText(std::string_view text, int count) {
    if (read_only_) return;
    std::string line(text);
    std::erase_if(line, IsLineEnd);
    std::string added = Repeated(line, count);
    std::string changed = std::string(text_).insert(caret_, added);
    int value = mnu_ParseNumber(changed);
    // A number is judged as it would read after the insertion. With MAXVAL 255 and "25" in the
    // box, a 5 typed at the end is taken, but a 6 makes 256 and leaves text and caret as they
    // were.
    if (!digits_only_ || (value >= least_value_ && value <= most_value_)) {
        text_ = std::move(changed);
        caret_ += static_cast<int>(added.size());
    }
    ReportChange();
}

void _EditWnd::DeleteChars(int count) {
    if (read_only_) return;
    // Erases forward from the caret and stops at the text's end. A negative count would turn into
    // a huge size and take all the rest, hence the 0.
    text_.erase(caret_, std::max(count, 0));
    ReportChange();
}

void _EditWnd::Respell(std::string (*spell)(char)) {
    auto spelled = [spell](std::string_view part) {
        std::string text;
        for (char c : part) text += spell(c);
        return text;
    };
    std::string text = spelled(text_).substr(0, most_characters_);
    // SetText fires the change event, so stopping here when nothing differs also lets a handler of
    // that event call Respell without going round for ever.
    if (text == text_) return;
    // Measured on the old text, since one character may become several: if "&" is spelled "and", a
    // caret at 2 in "a&b" moves to 4. SetText then clamps it to the shortened text.
    caret_ = static_cast<int>(spelled(std::string_view(text_).substr(0, caret_)).size());
    SetText(text);
}

// ---- Keys ----

void _EditWnd::PressHotKey(int key) {
    if (_GameMenu* menu = GetMenu()) menu->PressHotKey(key, HOTKEY_VIRTUAL);
}

void _EditWnd::OnKeyDown(const KeyEventData& key) {
    switch (key.key) {
    case KEY_BACKSPACE: {
        // Backspace steps back first and then deletes forward: in "abcd" with the caret at 3, a
        // repeat of 2 puts it at 1 and leaves "ad". The clamp stops it at the start.
        int count = std::clamp(key.repeat, 0, caret_);
        caret_ -= count;
        return DeleteChars(count);
    }
    case KEY_DELETE:
        return DeleteChars(key.repeat);
    case KEY_LEFT:
        // This may give -1, and KEY_RIGHT may pass the end; UpdateView below brings the caret back
        // into range.
        if (!key_IsDown(KEY_SHIFT)) --caret_;
        break;
    case KEY_RIGHT:
        ++caret_;
        break;
    case KEY_HOME:
        caret_ = 0;
        break;
    case KEY_END:
        caret_ = Length();
        break;
    case KEY_ENTER:
        // Focus goes before the event fires, so a handler that gives it to a window is not undone
        // here.
        ClearFocus();
        ReleaseCapture();
        FireText(EVENT_TEXT_ENTERED);
        return PressHotKey(KEY_ENTER);
    case KEY_ESCAPE:
        return PressHotKey(KEY_ESCAPE);
    default:
        return;
    }
    UpdateView();
}

void _EditWnd::SendFilters() {
    _GameMenu* menu = GetMenu();
    // Loops over a copy, as the events fired below may run handlers that change this window's
    // actions.
    for (const WindowAction& action : std::vector(GetActions())) {
        if (action.kind != DO_GLB_FILTER && action.kind != DO_GLB_FILTER_NUM) continue;
        _Window* table = menu ? menu->FindWindow({}, action.text) : nullptr;
        if (!table) continue;
        std::string text = text_;
        table->FireEvent(action.kind == DO_GLB_FILTER ? EVENT_TEXT_FILTER : EVENT_NUMBER_FILTER,
                         FilterEvent{AsEvent(), mnu_ParseNumber(action.field), text, GetInt(), action.test});
    }
}

bool _EditWnd::OnTypingEvent(MenuEvent event, const WindowEvent& data) {
    // A page can come while the button is held: then the box hears only the click.
    bool clicked = (mnu_IsLeftPress(event) || event == EVENT_PRESSED) && !read_only_;
    if (clicked && !HasFocus()) {
        caret_ = Length();   // so that they can go on typing, or delete what is there
        UpdateView();
    }
    if (clicked) SetFocus();
    // Only key events carry KeyEventData, so this test must come before the cast below.
    if (mnu_MaskOf(event) != HEAR_KEYS) return false;
    const auto& key = data.As<KeyEventData>();
    if (event == EVENT_CHARACTER && !IsPrintable(key.key)) return false;
    if (event == EVENT_KEY_DOWN)
        OnKeyDown(key);
    else
        InsertChar(static_cast<char>(key.key), key.repeat);
    return true;
}

void _EditWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (IsOwnCommand(source) && OnTypingEvent(event, data)) SendFilters();
    _Window::OnCommand(source, event, data);
}

// ---- What is seen of it ----

std::string _EditWnd::ShownText() const { return password_ ? std::string(text_.size(), '*') : text_; }

// How many characters at this end of a text fit, with space for the caret and so many narrow letters more.
int _EditWnd::FitChars(std::string_view text, TextEnd end, int reserve) const {
    auto widthOf = [font = GetFont().handle](std::string_view part) {
        return FontCache_MeasureText(part, font, MENU_TEXT_PLAIN).width;
    };
    int narrow = std::max(widthOf("i"), 1), width = rect_.Width() + alignment_.offset.x;
    // With a width of 100, an "i" of 4 and an edge of 2, this leaves 94 for a reserve of 0 and 90
    // for a reserve of 1.
    int space = width - (reserve + 1) * narrow - edge_;
    int length = static_cast<int>(text.size()), fitting = 0, most = std::min(width / narrow, length);
    while (fitting < most) {
        // Halves the range between a length that fits and the longest still possible. Rounding up
        // makes each pass narrow it: from 5 and 6 it tries 6, where rounding down would try 5 for
        // ever.
        int middle = (fitting + most + 1) / 2;
        if (widthOf(text.substr(end == TEXT_START ? 0 : length - middle, middle)) <= space)
            fitting = middle;
        else
            most = middle - 1;
    }
    return fitting;
}

void _EditWnd::UpdateView() {
    caret_ = std::clamp(caret_, 0, Length());
    std::string text = ShownText();
    std::string_view shown = text;
    if (first_visible_ > Length()) first_visible_ = 0;   // a shorter text has taken its place

    first_visible_ = std::min(first_visible_, caret_);
    last_visible_ = first_visible_ + FitChars(shown.substr(first_visible_), TEXT_START, /*reserve=*/0);
    // The caret has passed the right edge or stands at the end, so the slice is laid out backwards
    // from it. Otherwise the slice stays put, and the text does not shift while the caret moves
    // within it.
    if (caret_ > last_visible_ || caret_ == Length()) {
        last_visible_ = caret_;
        first_visible_ = caret_ - FitChars(shown.substr(0, caret_), TEXT_END, /*reserve=*/1);
    }
}

// Dark for the first half of each 1024 ms and lit for the second: at 300 dark, at 600 lit.
bool _EditWnd::IsCaretLit() const { return HasFocus() && !read_only_ && time_TickMs() % BLINK_MS > BLINK_MS / 2; }

bool _EditWnd::Fits(MenuSize size) const { return size.width + 2 * edge_ < rect_.Width() + alignment_.offset.x; }

MenuPoint _EditWnd::PlaceText(MenuSize size) const {
    MenuAlignment alignment = alignment_;
    // Centred or right-justified, a text that is too wide would begin outside the box.
    if (!Fits(size)) alignment.horizontal = JUSTIFY_LEFT;
    alignment.offset.x += edge_;
    return alignment.Place({size.width + 2 * edge_, size.height}, GetScreenRect());
}

void _EditWnd::Draw() {
    if (!visible_) return;
    bool lit = HasFocus() && !read_only_ && appearance_.states[STATE_MOUSEOVER].present;
    WindowState state = lit ? STATE_MOUSEOVER : drawn_state_;
    ApplyClip();
    DrawBackground(state);

    MenuTextStyle style = GetTextStyle(state, MENU_TEXT_PLAIN);
    std::string shown = ShownText();
    MenuSize size{FontCache_MeasureText(shown, style.font, MENU_TEXT_PLAIN).width, FontCache_LineHeight(style.font)};
    // The caret is passed relative to the slice: with first at 5, a caret_ of 8 is drawn at 3.
    int first = Fits(size) ? 0 : first_visible_, last = Fits(size) ? Length() : last_visible_;
    FontCache_DrawTextInRect(std::string_view(shown).substr(first, last - first), style, PlaceText(size), JUSTIFY_LEFT,
                             IsCaretLit() ? caret_ - first : NO_CARET);
    RestoreClip();
    DrawChildren();
}
