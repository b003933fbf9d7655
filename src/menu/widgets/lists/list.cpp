#include "menu/widgets/lists/list.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/web/utilities.h"
#include <functional>
#include <utility>

static constexpr size_t LONGEST_PAGE_ITEM = 255;
static constexpr int MOST_PAIRS = 10;   // of one record
static constexpr std::string_view DIGITS = "0123456789";

// ---- Reading ----

void _ListWnd::ReadItem(const MarkupNode& element) {
    if (mnu_HasAttribute(element, "PAIRS_LIST")) return AddPairsList(mnu_Text(element));
    InsertItemValue(ReadText(element).substr(0, LONGEST_PAGE_ITEM), mnu_AttributeNumber(element, "VALUE"));
    mnu_ReadAlignment(element, &items_.back().alignment);
}

bool _ListWnd::ReadItems(const MarkupNode& element) {
    mnu_ReadAlignment(element, &item_alignment_);
    multi_select_ |= mnu_HasAttribute(element, "MULTISELECT");
    for (const MarkupNode& child : mnu_Children(element)) {
        if (mnu_Is(child, "ITEM")) ReadItem(child);
        if (mnu_Is(child, "APPEARANCE") && !ReadAppearance(child, item_states_)) return false;
    }
    return true;
}

int _ListWnd::ApplyAttributes(const MarkupNode& element) {
    _RadioWnd::ApplyAttributes(element);
    for (const MarkupNode& child : mnu_Children(element)) {
        if (mnu_Is(child, "MIN_ITEM_HEIGHT")) row_height_ = mnu_Units(child);
        if (mnu_Is(child, "SCROLLBAR")) scroll_bar_.ApplyAsPart(child, this);
        if (mnu_Is(child, "ITEMS") && !ReadItems(child)) return MENU_FAILED;
    }
    return MENU_OK;
}

void _ListWnd::CreateParts() {
    Relayout();
    scroll_bar_.CreateAtRightEdge("LISTWND_SCROLL", this);
}

static ListItemData PairData(std::string_view value) {
    if (!value.empty() && value.find_first_not_of(DIGITS) == value.npos) return {mnu_ParseNumber(value), {}};
    return {0, std::string(value)};
}

void _ListWnd::AddPairsList(std::string_view pairs) {
    while (!pairs.empty()) {
        std::optional<std::string_view> text, data;
        bool recordEnded = false;
        for (int count = 0; count < MOST_PAIRS && !recordEnded; ++count) {
            const std::string_view pair = pairs.substr(0, pairs.find_first_of("&;"));
            recordEnded = pair.size() == pairs.size() || pairs[pair.size()] == ';';
            pairs.remove_prefix(std::min(pair.size() + 1, pairs.size()));
            if (!text && name_Begins(pair, "N=")) text = pair.substr(2);
            if (!data && name_Begins(pair, "A=")) data = pair.substr(2);
        }
        if (text) InsertItem(*text, data ? PairData(*data) : ListItemData{});
    }
}

// ---- Items ----

const ListItem* _ListWnd::ItemAt(int index) const {
    return index >= 0 && index < GetItemCount() ? &items_[static_cast<size_t>(index)] : nullptr;
}

ListItem* _ListWnd::ItemAt(int index) { return const_cast<ListItem*>(std::as_const(*this).ItemAt(index)); }

int _ListWnd::InsertItem(std::string_view text, const ListItemData& data, uint32_t flags, int index) {
    if (index < 0 || index > GetItemCount()) index = GetItemCount();
    items_.insert(items_.begin() + index, {std::string(text), data, STATE_DEFAULT, flags, item_alignment_});
    SetScrollRange(GetItemCount());
    return index;
}

int _ListWnd::InsertItemValue(std::string_view text, int value, uint32_t flags, int index) {
    return InsertItem(text, {value, {}}, flags, index);
}

void _ListWnd::DeleteItem(int index) {
    if (index == LIST_ALL)
        items_.clear();
    else if (ItemAt(index))
        items_.erase(items_.begin() + index);
    SetScrollRange(CountShownBefore(GetItemCount()));
}

std::string_view _ListWnd::GetItemText(int index) const {
    return ItemAt(index) ? std::string_view(ItemAt(index)->text) : "";
}

const ListItemData* _ListWnd::GetItemData(int index) const { return ItemAt(index) ? &ItemAt(index)->data : nullptr; }
int _ListWnd::GetItemValue(int index) const { return ItemAt(index) ? ItemAt(index)->data.value : 0; }
bool _ListWnd::IsItemShown(int index) const { return ItemAt(index) && ItemAt(index)->IsShown(); }
bool _ListWnd::IsItemEnabled(int index) const { return IsItemShown(index) && ItemAt(index)->state != STATE_DISABLED; }

void _ListWnd::SetItemText(int index, std::string_view text) {
    if (ListItem* item = ItemAt(index)) item->text = text;
}

void _ListWnd::SetItemValue(int index, int value) {
    if (ListItem* item = ItemAt(index)) item->data.value = value;
}

void _ListWnd::SetItemData(int index, const ListItemData& data) {
    if (ListItem* item = ItemAt(index)) item->data = data;
}

void _ListWnd::ShowItem(int index, bool shown) {
    ListItem* item = ItemAt(index);
    if (!item || item->IsShown() == shown) return;
    item->flags ^= LIST_ITEM_HIDDEN;
    Relayout();
}

void _ListWnd::EnableItem(int index, bool enabled) {
    ListItem* item = ItemAt(index);
    if (item && (!enabled || item->state == STATE_DISABLED)) item->state = enabled ? STATE_DEFAULT : STATE_DISABLED;
}

static bool IsNumber(std::string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (text.starts_with('-') || text.starts_with('+')) text.remove_prefix(1);
    return text.find_first_of(DIGITS) == 0;
}

// In either direction numbers come before other texts, and items without a text come last.
int _ListWnd::CompareItems(const ListItem& a, const ListItem& b, ListSort type, bool ascending) {
    if (a.text.empty() || b.text.empty()) return a.text.empty() - b.text.empty();
    const int direction = ascending ? 1 : -1;
    if (type == LIST_SORT_NUMBERS && IsNumber(a.text) != IsNumber(b.text)) return IsNumber(a.text) ? -1 : 1;
    if (type == LIST_SORT_NUMBERS && IsNumber(a.text)) {
        const int first = mnu_ParseNumber(a.text), second = mnu_ParseNumber(b.text);
        return direction * ((first > second) - (first < second));
    }
    return direction * (name_Before(b.text, a.text) - name_Before(a.text, b.text));
}

void _ListWnd::Sort(ListSort type, bool ascending) {
    web_QuickSort(items_, [&](const ListItem& a, const ListItem& b) { return CompareItems(a, b, type, ascending); });
}

// ---- Selection ----

static bool IsSelected(const ListItem& item) { return item.state == STATE_SELECTED; }

void _ListWnd::ClearSelection() {
    for (ListItem& item : items_)
        if (IsSelected(item)) item.state = STATE_DEFAULT;
}

int _ListWnd::SelectItem(int index, bool selected) {
    ListItem* item = ItemAt(index);
    if (!item) return MENU_FAILED;
    if (!multi_select_) ClearSelection();
    if (item->state == STATE_DISABLED) return MENU_OK;
    item->state = selected ? STATE_SELECTED : STATE_DEFAULT;
    if (selected && !multi_select_) ScrollTo(index);
    return MENU_OK;
}

// Disabled items too.
template <typename Matches> void _ListWnd::SelectMatching(Matches matches, bool selected) {
    if (!multi_select_) ClearSelection();
    for (int index = 0; index < GetItemCount(); ++index) {
        if (!matches(ItemAt(index)->data)) continue;
        ItemAt(index)->state = selected ? STATE_SELECTED : STATE_DEFAULT;
        if (multi_select_) continue;
        if (selected) ScrollTo(index);
        return;
    }
}

void _ListWnd::SelectItemByValue(int value, bool selected) {
    SelectMatching([&](const ListItemData& data) { return !data.text && data.value == value; }, selected);
}

void _ListWnd::SelectItemByData(const ListItemData& data, bool selected) {
    SelectMatching([&](const ListItemData& other) { return other == data; }, selected);
}

bool _ListWnd::IsItemSelected(int index) const { return IsItemShown(index) && IsSelected(*ItemAt(index)); }

int _ListWnd::CountSelected() const { return static_cast<int>(std::ranges::count_if(items_, IsSelected)); }

int _ListWnd::GetFirstSelected() const {
    auto found = std::ranges::find_if(items_, IsSelected);
    return found == items_.end() ? 0 : static_cast<int>(found - items_.begin());
}

const ListItemData* _ListWnd::GetSelectedData() const {
    auto found = std::ranges::find_if(items_, IsSelected);
    return found == items_.end() ? nullptr : &found->data;
}

int _ListWnd::GetSelectedValue() const { return GetSelectedData() ? GetSelectedData()->value : 0; }

const char* _ListWnd::GetValue() const {
    const ListItemData* data = GetSelectedData();
    return data && data->text ? data->text->c_str() : nullptr;
}

void _ListWnd::SetChecked(bool checked) {
    _RadioWnd::SetChecked(checked);
    if (!checked) ClearSelection();
}

// ---- Rows ----

int _ListWnd::CountShownBefore(int index) const {
    return static_cast<int>(std::count_if(items_.begin(), items_.begin() + index, std::mem_fn(&ListItem::IsShown)));
}

// The index of the item that has so many shown ones before it; the item count when there is none.
int _ListWnd::FindShown(int ordinal) const {
    int index = 0;
    while (index < GetItemCount() && (!IsItemShown(index) || ordinal-- > 0)) ++index;
    return index;
}

// The first row follows the bar, so that a list that has become shorter is not left scrolled past its end.
void _ListWnd::SetScrollRange(int itemCount) {
    scroll_bar_.SetRange(0, itemCount - rows_);
    scroll_bar_.Show(rows_ < itemCount);
    first_row_ = scroll_bar_.GetPos();
}

void _ListWnd::Relayout() {
    if (row_height_ < 0) row_height_ = FontCache_LineHeight(GetFont().handle);
    row_height_ = std::max(row_height_, 1);
    rows_ = std::max(rect_.Height(), 0) / row_height_;
    scroll_bar_.SetPage(rows_ - 1);
    SetScrollRange(CountShownBefore(GetItemCount()));
}

void _ListWnd::SetRect(const MenuRect& rect) {
    rect_ = rect;
    Relayout();
}

void _ListWnd::ScrollTo(int index) {
    if (!ItemAt(index)) return;
    scroll_bar_.SetPos(CountShownBefore(index));
    first_row_ = scroll_bar_.GetPos();
}

// ---- Input ----

void _ListWnd::PressItem(MenuEvent event, MenuPoint at) {
    const int row = ToLocalPoint(at).y / std::max(row_height_, 1);
    if (!HitTest(at) || row >= rows_) return;
    const int index = FindShown(first_row_ + row);
    if (!IsItemEnabled(index)) return;
    ListItem* item = ItemAt(index);
    if (!multi_select_) ClearSelection();
    item->state = IsSelected(*item) ? STATE_DEFAULT : STATE_SELECTED;
    FireItem(event == EVENT_LEFT_DOUBLE ? EVENT_ITEM_ACTIVATED : EVENT_ITEM_SELECTED, index);
}

void _ListWnd::FireItem(MenuEvent event, int index) {
    const ListItem& item = *ItemAt(index);
    FireEvent(event, ListItemEvent{AsEvent(), index, item.state, item.data.value});
}

void _ListWnd::StepSelection(int direction) {
    int index = CountSelected() ? GetFirstSelected() : direction > 0 ? -1 : GetItemCount();
    do index += direction;
    while (ItemAt(index) && !IsItemEnabled(index));
    if (!ItemAt(index)) return;
    const int first = first_row_, row = CountShownBefore(index);
    SelectItem(index);
    scroll_bar_.SetPos(std::clamp(first, std::min(row - rows_ + 1, row), row));
    first_row_ = scroll_bar_.GetPos();
}

void _ListWnd::ChooseSelected() {
    if (CountSelected()) FireItem(EVENT_ITEM_SELECTED, GetFirstSelected());
}

void _ListWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (IsOwnCommand(source) && mnu_IsLeftPress(event)) {
        FirePressed();
        PressItem(event, data.As<MouseEventData>().at);
    }
    if (IsOwnCommand(source) && event == EVENT_WHEEL) scroll_bar_.TurnWheel(data);
    if (&source == &scroll_bar_ && event == EVENT_SCROLLED) first_row_ = scroll_bar_.GetPos();
    _RadioWnd::OnCommand(source, event, data);
}

// ---- Drawing ----

void _ListWnd::DrawItem(int index, const MenuRect& row) {
    const int reserve = scroll_bar_.IsVisible() ? scroll_reserve_ : 0;
    DrawAppearance(item_states_[ItemAt(index)->state], {row.left + 1, row.top, row.right - 1 - reserve, row.bottom});
    const ListItem* item = ItemAt(index);
    if (!item) return;   // a handler that draws it has emptied the list

    const MenuTextStyle style = GetTextStyle(item->state);
    const int space = row.Width() - 2 * edge_ - reserve;
    std::string_view text = item->text;
    if (FontCache_MeasureText(text, style.font).width > space) text = FontCache_CutText(text, style.font, space);
    mnu_DrawAligned(text, style, item->alignment, ToScreenRect(row));
}

void _ListWnd::Draw() {
    if (!visible_) return;
    ApplyClip();
    DrawBackground(drawn_state_);
    MenuRect row{rect_.left, rect_.top, rect_.right, rect_.top + row_height_};
    int rowsLeft = rows_;
    for (int index = FindShown(first_row_); index < GetItemCount() && rowsLeft > 0; ++index) {
        if (!IsItemShown(index)) continue;
        DrawItem(index, row);
        row = row.Moved(0, row_height_);
        --rowsLeft;
    }
    RestoreClip();
    DrawChildren();
}
