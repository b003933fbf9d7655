/*
 * Holds a window's text and draws it, on one line or wrapped, and is the base of the edit boxes.
 * ApplyAttributes reads the text, its alignment and edge, then sizes a window that has none.
 * SetText is the way in for new text: it also keeps hot_keys_ in step with the marker in the text.
 * Draw uses text_ and hot_key_position_ as SetText left them.
 */
#include "menu/widgets/text/static.h"
#include "menu/core/elements.h"
#include "menu/web/client.h"
#include "menu/web/utilities.h"

// ---- The text ----

void _StaticWnd::TakeHotKeyMarker() {
    constexpr std::string_view MARKER = "{hot}";
    const size_t position = text_.find(MARKER);
    if (position == std::string::npos) return;
    text_.erase(position, MARKER.size());
    hot_key_position_ = static_cast<int>(position);
    marked_key_ = static_cast<uint8_t>(text_[position]);
    hot_keys_.push_back({marked_key_, HOTKEY_CHARACTER});
}

// The menu's table keeps the key until the screen's hot keys are next rebuilt.
void _StaticWnd::DropMarkedHotKey() {
    if (hot_key_position_ == NO_CARET) return;
    hot_key_position_ = NO_CARET;
    // Other hot keys may share the list, so just the first entry with the marked key goes.
    auto marked = std::find_if(hot_keys_.begin(), hot_keys_.end(),
                               [&](const WindowHotKey& hotKey) { return hotKey.key == marked_key_; });
    if (marked != hot_keys_.end()) hot_keys_.erase(marked);
}

void _StaticWnd::SetText(std::string_view text, TextOrigin origin) {
    // Must come before TakeHotKeyMarker, which overwrites marked_key_; otherwise the old key would
    // stay in the list beside the new one.
    DropMarkedHotKey();
    text_ = origin == TEXT_FROM_TABLE ? LookUpText(text) : std::string(text);
    TakeHotKeyMarker();
}

void _StaticWnd::SetInt(int number) { SetText(std::to_string(number)); }

int _StaticWnd::GetInt() const { return mnu_ParseNumber(text_); }

void _StaticWnd::CollectFormData(FormData* form) const {
    if (form_ == form->id && IsOpenTo(form->reader)) {
        const std::string_view value = GetFormValue() ? GetFormValue() : "";
        // Each field brings its own "&", the first one too.
        form->body += "&" + web_UrlEncode(name_) + "=";
        form->body += form->key.empty() ? web_UrlEncode(value) : web_FormScramble(value, form->key);
    }
    // Runs even if this window adds nothing, since the base carries the collection on.
    _Window::CollectFormData(form);
}

// ---- Reading ----

// A window that has only a point is placed at it by its justification.
void _StaticWnd::SizeToText() {
    if (text_.empty() || (rect_.Width() > 0 && rect_.Height() > 0)) return;
    const auto [width, height] = FontCache_MeasureText(text_, GetFont().handle);
    if (rect_.Width() <= 0) {
        // The left edge is worked out from the old right edge, so it must come first. At x 100, a
        // text 40 wide spans 80 to 120 when centred, 60 to 100 when right-justified and 100 to 140
        // otherwise.
        if (alignment_.horizontal == JUSTIFY_CENTER) rect_.left = rect_.right - width / 2;
        if (alignment_.horizontal == JUSTIFY_RIGHT) rect_.left = rect_.right - width;
        rect_.right = rect_.left + width;
    }
    if (rect_.Height() <= 0) {
        if (alignment_.vertical == VJUSTIFY_CENTER) rect_.top = rect_.bottom - height / 2;
        if (alignment_.vertical == VJUSTIFY_BOTTOM) rect_.top = rect_.bottom - height;
        rect_.bottom = rect_.top + height;
    }
}

int _StaticWnd::ApplyAttributes(const MarkupNode& element) {
    _Window::ApplyAttributes(element);
    for (const MarkupNode& child : mnu_Children(element)) {
        if (!mnu_Is(child, "STRING")) continue;
        // Names the base's version, so that an edit box fires no change event while it is being
        // set up.
        _StaticWnd::SetText(ReadText(child));
        text_key_ = mnu_AttributeIs(child, "TYPE", "ID") ? mnu_Text(child) : "";
        mnu_ReadAlignment(child, &alignment_);
        edge_ = mnu_LimitUnits(mnu_AttributeNumber(child, "EDGE", edge_));
        wrap_ |= mnu_HasAttribute(child, "WRAP");
    }
    // Needs the text and the alignment read above. SetText does not repeat it, so a later text
    // keeps this size.
    SizeToText();
    return MENU_OK;
}

// ---- Drawing ----

void mnu_DrawAligned(std::string_view text, const MenuTextStyle& style, const MenuAlignment& alignment,
                     const MenuRect& in, int underlined) {
    const int height = FontCache_MeasureText(text, style.font, style.flags).height;
    // A width of 0 makes Place give the anchor point, and the justification then lays the text out
    // about it.
    FontCache_DrawTextInRect(text, style, alignment.Place({0, height}, in), alignment.horizontal, underlined);
}

void _StaticWnd::DrawLine(std::string_view text, const MenuTextStyle& style, int underlined) const {
    const int space = rect_.Width() - 2 * edge_;
    if (FontCache_MeasureText(text, style.font).width > space) text = FontCache_CutText(text, style.font, space);
    // The cut may have removed the marked character: at 8 in a text cut to 6, nothing is
    // underlined.
    if (underlined >= static_cast<int>(text.size())) underlined = NO_CARET;
    mnu_DrawAligned(text, style, alignment_, GetScreenRect(), underlined);
}

// The lines begin at the left; only a text that fits on one is justified.
void _StaticWnd::DrawWrapped(std::string_view text, MenuTextStyle style) const {
    const MenuSize oneLine{FontCache_MeasureText(text, style.font).width + 2 * edge_, FontCache_LineHeight(style.font)};
    MenuAlignment alignment = alignment_;
    // The line's width already includes both edges, so it is compared with the full width here.
    if (oneLine.width >= alignment.offset.x + rect_.Width()) alignment.horizontal = JUSTIFY_LEFT;
    MenuPoint at = alignment.Place(oneLine, GetScreenRect());
    at.x += edge_;
    style.flags |= MENU_TEXT_STOP_AT_HEIGHT;
    FontCache_DrawTextWrapped(text, style, {at, {rect_.Width(), rect_.Height()}});
}

void _StaticWnd::DrawText(std::string_view text, int underlined) const {
    // Nothing is drawn when the edges use up the width, as with a width of 10 and an edge of 5.
    if (text.empty() || rect_.Width() - 2 * edge_ < 1) return;
    if (wrap_)
        DrawWrapped(text, GetTextStyle(drawn_state_));
    else
        DrawLine(text, GetTextStyle(drawn_state_), underlined);
}

void _StaticWnd::Draw() {
    if (!visible_) return;
    ApplyClip();
    DrawBackground(drawn_state_);
    DrawText(text_, hot_key_position_);
    // The clip ends before the children are drawn, so it does not cut them.
    RestoreClip();
    DrawChildren();
}
