#include "menu/widgets/lists/spinlist.h"
#include "menu/core/elements.h"
#include "menu/core/gamemenu.h"
#include <algorithm>

static constexpr size_t ITEM_TEXT_MOST = 255;
static constexpr uint32_t OPAQUE = 0xFF000000;

void _SpinListWnd::ReadItem(const MarkupNode& element) {
    int index = InsertItem(ReadText(element).substr(0, ITEM_TEXT_MOST), mnu_AttributeNumber(element, "VALUE"));
    SpinItem& item = items_[index];
    mnu_ReadAlignment(element, &item.alignment);
    if (mnu_AttributeIs(element, "TYPE", "IMAGE")) {
        item.flags |= SPIN_ITEM_IMAGE;
        item.image = LoadImage(item.text);
    } else if (mnu_AttributeIs(element, "TYPE", "COLOR")) {
        item.flags |= SPIN_ITEM_COLOR;
        item.color = mnu_Color(element);
    }
}

int _SpinListWnd::ApplyAttributes(const MarkupNode& element) {
    _ButtonWnd::ApplyAttributes(element);
    for (const MarkupNode& setting : mnu_Children(element)) {
        if (mnu_Is(setting, "SPINUP")) up_.ApplyAsPart(setting, this);
        if (mnu_Is(setting, "SPINDOWN")) down_.ApplyAsPart(setting, this);
        if (!mnu_Is(setting, "ITEMS")) continue;
        mnu_ReadAlignment(setting, &item_alignment_);
        for (const MarkupNode& item : mnu_Children(setting))
            if (mnu_Is(item, "ITEM")) ReadItem(item);
    }
    ShareChoice();
    return MENU_OK;
}

void _SpinListWnd::ShareChoice() const {
    if (IsGlobalVar()) mnu_SetGlobalValue(mnu_Menu, *this, name_, std::to_string(GetCurrentValue()));
}

void _SpinListWnd::CreateParts() {
    up_.CreateAsPart("SPINLISTWND_UP", this);
    down_.CreateAsPart("SPINLISTWND_DOWN", this);
}

int _SpinListWnd::InsertItem(std::string_view text, int value, uint32_t flags, int index) {
    if (!Has(index)) index = GetItemCount();
    items_.insert(items_.begin() + index, {std::string(text), value, flags, item_alignment_});
    return index;
}

void _SpinListWnd::DeleteItem(int index) {
    if (Has(index)) items_.erase(items_.begin() + index);
    if (index != SPIN_ALL) return;
    items_.clear();
    current_ = 0;
}

void _SpinListWnd::SetItemEnabled(int index, bool enabled) {
    if (!Has(index)) return;
    uint32_t& flags = items_[index].flags;
    flags = enabled ? flags & ~SPIN_ITEM_DISABLED : flags | SPIN_ITEM_DISABLED;
}

std::string_view _SpinListWnd::GetItemText(int index) const {
    return Has(index) ? std::string_view(items_[index].text) : "";
}

void _SpinListWnd::SetCurrent(int index) {
    if (!Has(index)) return;
    current_ = index;
    ShareChoice();
}

int _SpinListWnd::SelectValue(int value) {
    auto index = static_cast<int>(std::ranges::find(items_, value, &SpinItem::value) - items_.begin());
    SetCurrent(Has(index) ? index : 0);
    return index;
}

void _SpinListWnd::Step(int direction) {
    int count = GetItemCount();
    if (count == 0) return;
    for (int tried = 0; tried < count; ++tried) {
        current_ = (current_ + direction + count) % count;
        if (!(items_[current_].flags & SPIN_ITEM_DISABLED)) break;
    }
    ShareChoice();
    FireEvent(EVENT_SPIN_CHANGED, SpinEvent{AsEvent(), GetCurrentValue()});
}

void _SpinListWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (mnu_IsLeftPress(event) && IsOwnCommand(source)) Next();
    if (event == EVENT_PRESSED && &source == &up_) Next();
    if (event == EVENT_PRESSED && &source == &down_) Prev();
    _ButtonWnd::OnCommand(source, event, data);
}

void _SpinListWnd::DrawItem(const SpinItem& item) const {
    if (item.flags & SPIN_ITEM_IMAGE) {
        MenuSize size{ImageCache_Width(item.image), ImageCache_Height(item.image)};
        MenuPoint at = item.alignment.Place(size, GetScreenRect());
        ImageCache_Draw(item.image, {at.x, at.y, at.x + size.width, at.y + size.height}, scale_);
    } else if (item.flags & SPIN_ITEM_COLOR) {
        FillRect(item.color | OPAQUE, rect_);
    } else {
        MenuTextStyle style = GetTextStyle(STATE_DEFAULT);
        MenuSize size = FontCache_MeasureText(item.text, style.font);
        FontCache_DrawText(item.text, style, item.alignment.Place(size, GetScreenRect()));
    }
}

void _SpinListWnd::Draw() {
    if (!visible_) return;
    ApplyClip();
    DrawBackground(drawn_state_);
    if (Has(current_) && !(items_[current_].flags & SPIN_ITEM_DISABLED)) DrawItem(items_[current_]);
    RestoreClip();
    DrawChildren();
}
