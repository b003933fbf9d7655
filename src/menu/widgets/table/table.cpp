#include "menu/widgets/table/table.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include <algorithm>

static void SetFlag(TableRow* row, TableRowFlags flag, bool on) {
    row->flags = on ? row->flags | flag : row->flags & ~flag;
}

const TableCell& TableRow::Cell(int column) const {
    static const TableCell EMPTY;
    auto found = std::ranges::find(cells, column, &TableCell::column);
    return found != cells.end() ? *found : EMPTY;
}

TableCell& TableRow::Fill(int column) {
    auto found = std::ranges::find(cells, column, &TableCell::column);
    return found != cells.end() ? *found : cells.emplace_back(TableCell{.column = column});
}

void _TableWnd::CreateParts() {
    for (int i = 0; i < KeyCount(); ++i)
        if (sort_keys_[i] == TABLE_NONE) sort_keys_[i] = i;
    sort_keys_.back() = TABLE_NONE;
    scroll_bar_.CreateAtRightEdge("TABLEWND_SCROLL", this);
    Relayout();
}

// ---- Columns ----

int _TableWnd::SetColumnCount(int count) {
    if (count < 1 || count > TABLE_MOST_COLUMNS) return MENU_FAILED;
    if (count < GetColumnCount())
        for (TableRow& row : rows_)
            std::erase_if(row.cells, [count](const TableCell& cell) { return cell.column >= count; });
    columns_.resize(count);
    return MENU_OK;
}

int _TableWnd::SetColumn(int column, TableSortType sortType, int width, std::string_view header, MenuJustify horizontal,
                         MenuVJustify vertical) {
    if (!HasColumn(column)) return MENU_FAILED;
    TableColumn& set = columns_[column];
    set.header = header;
    set.filters.clear();
    set.sort_type = sortType;
    set.ascending = true;
    set.sort_indicator = {};
    set.width = std::max(mnu_LimitUnits(width), 0);
    set.header_alignment = set.body_alignment = {horizontal, vertical};
    return MENU_OK;
}

// ---- Rows and cells ----

// Gives the substitution that the text has met, if any.
const TableSubst* _TableWnd::FillCell(TableRow* row, std::string_view text, int column) const {
    const TableColumn& source = columns_[column];
    auto newest = source.substitutions.rbegin(), end = source.substitutions.rend();
    auto found = std::find_if(newest, end, [&](const TableSubst& s) { return name_Same(s.value, text); });
    const TableSubst* subst = found != end ? &*found : nullptr;

    std::string copy(text);   // it may be a cell's own
    TableCell& cell = row->Fill(column);
    cell.text = std::move(copy);
    cell.alignment = source.body_alignment;
    cell.image = 0;
    if (subst && (subst->from_url || subst->from_file))
        cell.image = LoadImage(subst->display, source.image_flags, ONE_FRAME,
                               subst->from_url ? IMAGE_FROM_ADDRESS : IMAGE_FROM_FILE);
    return subst;
}

int _TableWnd::InsertRow(std::string_view text, const TableCellData& data, uint32_t flags, int index) {
    if (!HasRow(index)) index = GetRowCount();
    TableRow row{.flags = flags};
    if (const TableSubst* subst = FillCell(&row, text, 0)) row.Fill(0).text = subst->display;
    row.Fill(0).data = data;
    rows_.insert(rows_.begin() + index, std::move(row));
    SetScrollRange(GetRowCount());
    refilter_ = true;
    return index;
}

int _TableWnd::InsertRowValue(std::string_view text, int value, uint32_t flags, int index) {
    return InsertRow(text, {value}, flags, index);
}

void _TableWnd::DeleteRow(int row) {
    if (row == TABLE_ALL)
        rows_.clear();
    else if (HasRow(row))
        rows_.erase(rows_.begin() + row);
    else
        return;
    Relayout();
}

int _TableWnd::SetCellText(int row, std::string_view text, int column) {
    if (!HasRow(row) || !HasColumn(column)) return MENU_FAILED;
    FillCell(&rows_[row], text, column);
    return MENU_OK;
}

int _TableWnd::SetCellInt(int row, int number, int column) { return SetCellText(row, std::to_string(number), column); }

std::string_view _TableWnd::GetCellText(int row, int column) const {
    if (!HasRow(row)) return {};
    const TableCell& cell = rows_[row].Cell(column);
    return cell.text ? std::string_view(*cell.text) : "";
}

int _TableWnd::SetCellData(int row, int column, int value) {
    if (!HasRow(row) || !HasColumn(column)) return MENU_FAILED;
    rows_[row].Fill(column).data = {value};
    return MENU_OK;
}

const TableCellData* _TableWnd::GetCell(int row, int column) const {
    return HasRow(row) && HasColumn(column) ? &rows_[row].Cell(column).data : nullptr;
}

int _TableWnd::GetRowData(int row) const { return HasRow(row) ? rows_[row].Cell(0).data.value : 0; }

void _TableWnd::SetRowColor(int row, bool on, uint32_t color) {
    if (row == TABLE_ALL)
        for (int each = 0; each < GetRowCount(); ++each) SetRowColor(each, on, color);
    if (!HasRow(row)) return;
    SetFlag(&rows_[row], ROW_OWN_COLOR, on);
    if (on) rows_[row].color = color;
}

void _TableWnd::SetRowEnabled(int row, bool enabled) {
    if (HasRow(row)) SetFlag(&rows_[row], ROW_LOOKS_DISABLED, !enabled);
}

bool _TableWnd::IsRowEnabled(int row) const { return HasRow(row) && !(rows_[row].flags & ROW_LOOKS_DISABLED); }

void _TableWnd::SetRowVisible(int row, bool visible) {
    if (!HasRow(row) || visible == !(rows_[row].flags & ROW_HIDDEN)) return;
    SetFlag(&rows_[row], ROW_HIDDEN, !visible);
    Relayout();
}

// ---- The selection ----

void _TableWnd::ClearSelection() {
    for (TableRow& row : rows_) row.state = STATE_DEFAULT;
}

void _TableWnd::SetChecked(bool checked) {
    _RadioWnd::SetChecked(checked);
    if (!checked) ClearSelection();
}

int _TableWnd::SelectRow(int row, bool on) {
    WindowState state = on ? STATE_SELECTED : STATE_DEFAULT;
    if (row == TABLE_ALL) {
        for (TableRow& each : rows_) each.state = state;
        return MENU_OK;
    }
    if (!HasRow(row)) return MENU_FAILED;
    if (!multi_select_) ClearSelection();
    rows_[row].state = state;
    return MENU_OK;
}

int _TableWnd::GetNextSelectedRow(int row) const {
    for (int next = std::clamp(row, TABLE_NONE, GetRowCount()) + 1; next < GetRowCount(); ++next)
        if (IsRowSelected(next)) return next;
    return TABLE_NONE;
}

int _TableWnd::CountSelectedRows() const {
    return static_cast<int>(std::ranges::count(rows_, STATE_SELECTED, &TableRow::state));
}

// ---- Layout ----

void _TableWnd::SetRect(const MenuRect& rect) {
    _RadioWnd::SetRect(rect);
    Relayout();
}

void _TableWnd::SetScrollRange(int rowCount) {
    scroll_bar_.SetRange(0, rowCount - visible_rows_);
    scroll_bar_.Show(visible_rows_ < rowCount);
}

void _TableWnd::Relayout() {
    row_height_ = std::max(row_height_ < 0 ? HeaderHeight() : row_height_, 1);
    lines_per_row_ = 1;
    int width = 0;
    for (const TableColumn& column : columns_) {
        width += column.width;
        if (width <= rect_.Width()) continue;
        ++lines_per_row_;
        width = 0;
    }
    visible_rows_ = std::max((rect_.Height() - HeaderHeight()) / row_height_ / lines_per_row_, 1);
    scroll_bar_.SetPage(visible_rows_ - 1);
    SetScrollRange(static_cast<int>(std::ranges::count_if(rows_, &TableRow::IsShown)));
    scroll_bar_.SetPos(0);
}

int _TableWnd::FindShown(int ordinal) const {
    for (int row = 0; row < GetRowCount(); ++row)
        if (rows_[row].IsShown() && ordinal-- == 0) return row;
    return TABLE_NONE;
}

int _TableWnd::HitTest(MenuPoint absolute, int* row, int* column) const {
    *row = TABLE_HEADER;
    *column = TABLE_NONE;
    if (!GetScreenRect().Contains(absolute)) return MENU_OK;
    if (std::ranges::none_of(columns_, &TableColumn::width)) return MENU_FAILED;
    MenuPoint at = ToLocalPoint(absolute);
    if (int y = at.y - HeaderHeight(); y >= 0) {
        *row = FindShown(scroll_bar_.GetPos() + std::min(y / row_height_ / lines_per_row_, visible_rows_ - 1));
        if (*row == TABLE_NONE) return MENU_FAILED;
    }
    for (int i = 0, left = 0; i < GetColumnCount() && *column == TABLE_NONE; ++i) {
        if (columns_[i].width == 0) continue;
        int right = left + columns_[i].width;
        if (*row == TABLE_HEADER && right > rect_.Width()) return MENU_FAILED;
        if (at.x >= left && at.x < right) *column = i;
        left = right + spacing_;
    }
    return MENU_OK;
}

// ---- The mouse ----

void _TableWnd::FireCellEvent(int row, int column, MenuEvent mouseEvent) {
    const TableCellData* data = GetCell(row, column);
    WindowState state = HasRow(row) ? rows_[row].state : STATE_DEFAULT;
    FireEvent(EVENT_CELL, TableCellEvent{AsEvent(), row, column, state, data ? data->value : 0, mouseEvent});
}

void _TableWnd::OnLeftPress(MenuEvent event, MenuPoint at) {
    FirePressed();
    int row, column;
    if (HitTest(at, &row, &column) != MENU_OK) return;
    if (row == TABLE_HEADER) {
        for (TableColumn& each : columns_) each.ascending = !each.ascending;
        return Sort(column);
    }
    SelectRow(row, /*on=*/!(multi_select_ && IsRowSelected(row)));
    FireEvent(event == EVENT_LEFT_DOUBLE ? EVENT_ITEM_ACTIVATED : EVENT_ITEM_SELECTED,
              ListItemEvent{AsEvent(), row, rows_[row].state, GetRowData(row)});
    if (HasRow(row)) FireCellEvent(row, column, event);   // a handler may have deleted it
}

void _TableWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (IsOwnCommand(source) && mnu_IsLeftPress(event)) OnLeftPress(event, data.As<MouseEventData>().at);
    if (IsOwnCommand(source) && event == EVENT_WHEEL) scroll_bar_.TurnWheel(data);
    if (IsOwnCommand(source) && event == EVENT_MOUSE_MOVE) {
        int row, column;
        if (HitTest(data.As<MouseEventData>().at, &row, &column) == MENU_OK) FireCellEvent(row, column, event);
    }
    _RadioWnd::OnCommand(source, event, data);
}
