// _TableWnd (TYPE TABLE): rows of cells under a header whose titles sort them, with filters, a selection and a scroll
// bar. Cells hold a text or a picture, or the screen draws them.
// A press fires EVENT_PRESSED and then, on a row, EVENT_ITEM_SELECTED and EVENT_CELL.
// A bad row or column changes nothing and gives MENU_FAILED, 0 or null.
//
// table.cpp has rows, layout and mouse; order.cpp sorting and filters; markup.cpp reads the page; draw.cpp draws.
// The game itself does not call SetRowData, SetSortAscending and GetVisibleRowCount.
#pragma once
#include "menu/widgets/lists/list.h"
#include <array>

inline constexpr int TABLE_MOST_COLUMNS = 256, TABLE_MOST_FILTERS = 8, TABLE_SORT_KEYS = 20;
inline constexpr int TABLE_END = -1, TABLE_ALL = -1, TABLE_HEADER = -1, TABLE_NONE = -1;

struct TableCellEvent : WindowEvent {
    int row = TABLE_HEADER, column = TABLE_NONE;
    WindowState state = STATE_DEFAULT;
    int value = 0;
    MenuEvent mouse_event = EVENT_MOUSE_MOVE;
};

struct TableDrawEvent : WindowEvent {
    int row = TABLE_HEADER, column = 0;
    WindowState state = STATE_DEFAULT;
    int value = 0;
    MenuRect pixels;
};

using TableCellData = ListItemData;

struct TableCell {
    int column = 0;
    std::optional<std::string> text;
    int image = 0;
    TableCellData data;   // that of column 0 is the row's value
    MenuAlignment alignment;
};

enum TableRowFlags : uint32_t {
    ROW_LOOKS_DISABLED = 0x1,
    ROW_HIDDEN = 0x2,
    ROW_OWN_COLOR = 0x4,
    ROW_FILTERED_OUT = 0x8,
};

struct TableRow {
    std::vector<TableCell> cells;   // only those that were filled
    WindowState state = STATE_DEFAULT;
    uint32_t flags = 0;   // TableRowFlags
    uint32_t color = 0;

    const TableCell& Cell(int column) const;
    TableCell& Fill(int column);
    bool IsShown() const { return !(flags & (ROW_HIDDEN | ROW_FILTERED_OUT)); }
};

struct TableFilter {
    std::optional<std::string> pattern;   // without one it tests the number
    int number = 0;
    FilterTest test = TEST_LT;
};

// Shows another text, or a picture, in place of a value.
struct TableSubst {
    std::string value, display;
    bool from_url = false, from_file = false;
};

enum TableDrawType { CELL_TEXT, CELL_IMAGE, CELL_CUSTOM, CELL_IMAGE_OR_TEXT };
enum TableSortType { SORT_ALPHABETIC, SORT_NUMERIC, SORT_BY_DATA };   // the last by the cells' values, not their texts
enum TableCellParts : uint32_t { CELL_APPEARANCE = 0x1, CELL_CONTENT = 0x2 };

struct TableColumn {
    std::string header;
    int width = 0;   // 0: neither drawn nor hit
    MenuAlignment header_alignment, body_alignment;
    TableDrawType draw_type = CELL_TEXT;
    bool scale_image = false;
    uint32_t image_flags = DRAW_STANDARD_TRANSPARENT;
    TableSortType sort_type = SORT_ALPHABETIC;
    bool ascending = true;
    std::string_view sort_indicator;
    std::vector<TableFilter> filters;
    std::vector<TableSubst> substitutions;   // the last one that fits counts
};

class _TableWnd : public _RadioWnd {
public:
    _TableWnd() { sort_keys_.fill(TABLE_NONE); }
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Draw() override;
    void SetRect(const MenuRect& rect) override;
    void SetChecked(bool checked) override;   // unchecking clears the selection

    virtual int SetColumnCount(int count);
    int GetColumnCount() const { return static_cast<int>(columns_.size()); }
    int SetColumn(int column, TableSortType sortType, int width, std::string_view header,
                  MenuJustify horizontal = JUSTIFY_CENTER, MenuVJustify vertical = VJUSTIFY_CENTER);

    // The text is that of column 0. The next drawing filters anew and scrolls back to the top.
    int InsertRow(std::string_view text, const TableCellData& data, uint32_t flags = 0, int index = TABLE_END);
    int InsertRowValue(std::string_view text, int value, uint32_t flags = 0, int index = TABLE_END);
    void DeleteRow(int row);   // or TABLE_ALL
    int GetRowCount() const { return static_cast<int>(rows_.size()); }

    int SetCellText(int row, std::string_view text, int column);
    int SetCellInt(int row, int number, int column);
    std::string_view GetCellText(int row, int column) const;
    int SetCellData(int row, int column, int value);
    const TableCellData* GetCell(int row, int column) const;
    int SetRowData(int row, int value) { return SetCellData(row, 0, value); }
    int GetRowData(int row) const;

    void SetRowColor(int row, bool on, uint32_t color);   // or TABLE_ALL
    void SetRowEnabled(int row, bool enabled);            // only its look
    bool IsRowEnabled(int row) const;
    void SetRowVisible(int row, bool visible);
    bool IsRowShown(int row) const { return HasRow(row) && rows_[row].IsShown(); }

    int SelectRow(int row, bool on = true);   // or TABLE_ALL; fires nothing
    int GetSelectedRow() const { return GetNextSelectedRow(TABLE_NONE); }
    int GetNextSelectedRow(int row) const;   // TABLE_NONE: there is none
    bool IsRowSelected(int row) const { return HasRow(row) && rows_[row].state == STATE_SELECTED; }
    int CountSelectedRows() const;

    void SetSortAscending(int column, bool ascending);
    // The column becomes the first key, before those that there were. TABLE_NONE: by the keys as they are.
    void Sort(int column, int second = TABLE_NONE, int third = TABLE_NONE);
    void AddTextFilter(std::string_view pattern, int column);   // as web_WildcardMatch takes it
    void AddNumberFilter(int number, FilterTest test, int column);
    void ClearFilters(int column);   // or TABLE_ALL
    void ApplyFilters();

    void Relayout();   // and back to the first row
    int GetVisibleRowCount() const { return visible_rows_; }
    _ScrollWnd& GetScrollBar() { return scroll_bar_; }
    using _Window::HitTest;
    int HitTest(MenuPoint absolute, int* row, int* column) const;
    void DrawCell(int row, int column, uint32_t parts);   // TableCellParts; for the handlers of EVENT_CELL_DRAW

protected:
    void CreateParts() override;

private:
    bool HasRow(int row) const { return row >= 0 && row < GetRowCount(); }
    bool HasColumn(int column) const { return column >= 0 && column < GetColumnCount(); }
    int HeaderHeight() const { return FontCache_LineHeight(GetFont().handle); }
    int KeyCount() const;
    int FindShown(int ordinal) const;
    void SetScrollRange(int rowCount);
    void ClearSelection();
    const TableSubst* FillCell(TableRow* row, std::string_view text, int column) const;
    void OnLeftPress(MenuEvent event, MenuPoint at);
    void FireCellEvent(int row, int column, MenuEvent mouseEvent);

    void AddFilter(const TableFilter& filter, int column);
    int CompareRows(const TableRow& a, const TableRow& b) const;

    bool ReadItems(const MarkupNode& element);
    void ReadRow(const MarkupNode& element);
    void ReadColumns(const MarkupNode& element);
    void ReadHeader(const MarkupNode& element, int column, TableColumn* carried);

    MenuRect NextCell(MenuPoint* pen, int row, int column) const;
    MenuRect FindCellRect(int row, int column) const;
    void DrawRow(int row, MenuPoint* pen);
    void DrawCellIn(int row, int column, uint32_t parts, const MenuRect& rect);
    void DrawHeaderCell(const TableColumn& column, const MenuRect& rect) const;
    MenuRect DrawCellText(std::string_view text, const MenuAlignment& alignment, const MenuTextStyle& style,
                          const MenuRect& rect) const;
    void DrawCellImage(const TableCell& cell, bool scaled, const MenuRect& rect) const;
    void DrawSortIndicator(std::string_view indicator, const MenuRect& strip) const;

    std::vector<TableColumn> columns_{1};
    std::vector<TableRow> rows_;
    std::array<int, TABLE_SORT_KEYS> sort_keys_;
    AppearanceState row_states_[WINDOW_STATES];
    _ScrollWnd scroll_bar_;   // its position is the first shown row that is drawn
    int visible_rows_ = 1;
    int lines_per_row_ = 1;   // more when the columns are wider than the table
    int row_height_ = -1;     // negative: the font's, at the first layout
    int spacing_ = 0;
    bool multi_select_ = false;
    bool refilter_ = false;
};
