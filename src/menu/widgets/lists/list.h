// _ListWnd (TYPE LIST): a column of texts with values, a selection and a scroll bar.
// A press fires EVENT_PRESSED and then, on an item, EVENT_ITEM_SELECTED; the release fires EVENT_PRESSED again.
// Indexes count hidden items too. A bad index does nothing and gives 0.
// The game itself does not call SetItemValue, SetItemData and SelectItemByData.
#pragma once
#include "menu/widgets/buttons/radio.h"
#include "menu/widgets/lists/scroll.h"

struct ListItemData {
    int value = 0;
    std::optional<std::string> text;   // in place of the number
    bool operator==(const ListItemData&) const = default;
};

enum ListItemFlags : uint32_t { LIST_ITEM_HIDDEN = 0x2 };   // the other bits are the caller's

struct ListItem {
    std::string text;
    ListItemData data;
    WindowState state = STATE_DEFAULT;   // or disabled, or selected
    uint32_t flags = 0;
    MenuAlignment alignment;

    bool IsShown() const { return !(flags & LIST_ITEM_HIDDEN); }
};

enum ListSort { LIST_SORT_TEXT, LIST_SORT_NUMBERS };
inline constexpr int LIST_END = -1, LIST_ALL = -1;

class _ListWnd : public _RadioWnd {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Draw() override;
    void SetRect(const MenuRect& rect) override;
    void SetChecked(bool checked) override;   // unchecking clears the selection
    const char* GetValue() const override;    // the selected item's data when that is a text, else null

    int InsertItem(std::string_view text, const ListItemData& data, uint32_t flags = 0, int index = LIST_END);
    int InsertItemValue(std::string_view text, int value, uint32_t flags = 0, int index = LIST_END);
    void AddPairsList(std::string_view pairs);   // "N=Alpha&A=12;N=Beta&A=x1": N the text, A the data
    void DeleteItem(int index);                  // or LIST_ALL
    void Sort(ListSort type, bool ascending);

    int GetItemCount() const { return static_cast<int>(items_.size()); }
    std::string_view GetItemText(int index) const;
    int GetItemValue(int index) const;
    const ListItemData* GetItemData(int index) const;
    void SetItemText(int index, std::string_view text);
    void SetItemValue(int index, int value);
    void SetItemData(int index, const ListItemData& data);
    void ShowItem(int index, bool shown);
    bool IsItemShown(int index) const;
    void EnableItem(int index, bool enabled);
    bool IsItemEnabled(int index) const;

    // These fire nothing. Without MULTISELECT they clear the selection first, and scroll to the item.
    int SelectItem(int index, bool selected = true);
    void SelectItemByValue(int value, bool selected = true);
    void SelectItemByData(const ListItemData& data, bool selected = true);
    bool IsItemSelected(int index) const;
    int GetFirstSelected() const;   // 0 when there is none: ask CountSelected
    int CountSelected() const;
    int GetSelectedValue() const;
    const ListItemData* GetSelectedData() const;

    // By the arrow keys: selects the next item that can be chosen, which fires nothing, and keeps it in sight.
    void StepSelection(int direction);
    void ChooseSelected();   // fires what a press on it would

    void Relayout();
    void ScrollTo(int index);   // makes it the first row, as far as the list reaches
    int GetFirstRow() const { return first_row_; }
    int GetRowCount() const { return rows_; }   // that fit
    _ScrollWnd& GetScrollBar() { return scroll_bar_; }
    void SetScrollReserve(int width) { scroll_reserve_ = width; }   // kept free in each row while the bar shows

protected:
    void CreateParts() override;
    const char* GetFormValue() const override { return text_.c_str(); }

private:
    const ListItem* ItemAt(int index) const;
    ListItem* ItemAt(int index);
    int CountShownBefore(int index) const;
    int FindShown(int ordinal) const;
    void ClearSelection();
    template <typename Matches> void SelectMatching(Matches matches, bool selected);
    void SetScrollRange(int itemCount);
    bool ReadItems(const MarkupNode& element);
    void ReadItem(const MarkupNode& element);
    void PressItem(MenuEvent event, MenuPoint at);
    void FireItem(MenuEvent event, int index);
    void DrawItem(int index, const MenuRect& row);
    static int CompareItems(const ListItem& a, const ListItem& b, ListSort type, bool ascending);

    std::vector<ListItem> items_;
    bool multi_select_ = false;
    int first_row_ = 0;   // shown items that are scrolled past
    int rows_ = 0;
    int row_height_ = -1;   // negative: the font's, at the first layout
    MenuAlignment item_alignment_{JUSTIFY_CENTER, VJUSTIFY_CENTER};
    AppearanceState item_states_[WINDOW_STATES];
    _ScrollWnd scroll_bar_;
    int scroll_reserve_ = 0;
};
