// The table's sorting and its filters.
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/web/utilities.h"
#include "menu/widgets/table/table.h"
#include <climits>

// ---- Sorting ----

int _TableWnd::KeyCount() const { return std::min(GetColumnCount(), TABLE_SORT_KEYS); }

void _TableWnd::SetSortAscending(int column, bool ascending) {
    if (HasColumn(column)) columns_[column].ascending = ascending;
}

// What is no number comes after all numbers.
static int NumberOf(std::string_view text) {
    std::string_view digits = text.substr(text.starts_with('-') ? 1 : 0);
    return !digits.empty() && digits[0] >= '0' && digits[0] <= '9' ? mnu_ParseNumber(text) : INT_MAX;
}

static int CompareCells(const TableCell& a, const TableCell& b, TableSortType type) {
    if (type == SORT_BY_DATA) return (a.data.value > b.data.value) - (a.data.value < b.data.value);
    auto textOf = [](const TableCell& cell) { return cell.text ? std::string_view(*cell.text) : ""; };
    std::string_view first = textOf(a), second = textOf(b);
    if (type == SORT_ALPHABETIC) return name_Before(second, first) - name_Before(first, second);
    int x = NumberOf(first), y = NumberOf(second);
    return (x > y) - (x < y);
}

int _TableWnd::CompareRows(const TableRow& a, const TableRow& b) const {
    for (int i = 0; i < KeyCount() && HasColumn(sort_keys_[i]); ++i) {
        int key = sort_keys_[i];
        int order = CompareCells(a.Cell(key), b.Cell(key), columns_[key].sort_type);
        if (order) return columns_[key].ascending ? order : -order;
    }
    return 0;
}

void _TableWnd::Sort(int column, int second, int third) {
    if (HasColumn(column) && column != sort_keys_[0]) {
        std::shift_right(sort_keys_.begin(), sort_keys_.begin() + KeyCount(), 1);
        sort_keys_[0] = column;
        if (second != TABLE_NONE) sort_keys_[1] = second;
        if (second != TABLE_NONE && third != TABLE_NONE) sort_keys_[2] = third;
    }
    sort_keys_[std::min(KeyCount(), TABLE_SORT_KEYS - 1)] = TABLE_NONE;
    web_QuickSort(rows_, [this](const TableRow& a, const TableRow& b) { return CompareRows(a, b); });

    if (!HasColumn(column)) return;
    for (TableColumn& each : columns_) each.sort_indicator = {};
    columns_[column].sort_indicator = columns_[column].ascending ? "aacceegg" : "ggeeccaa";
}

// ---- Filters ----

static bool Passes(const TableCell& cell, const TableFilter& filter) {
    if (!cell.text) return false;
    if (filter.pattern) return web_WildcardMatch(*cell.text, *filter.pattern);
    int number = mnu_ParseNumber(*cell.text);
    switch (filter.test) {
    case TEST_LT:
        return number < filter.number;
    case TEST_LE:
        return number <= filter.number;
    case TEST_EQ:
        return number == filter.number;
    case TEST_GE:
        return number >= filter.number;
    case TEST_GT:
        return number > filter.number;
    }
    return true;
}

void _TableWnd::ApplyFilters() {
    for (TableRow& row : rows_) row.flags &= ~ROW_FILTERED_OUT;
    for (int column = 0; column < GetColumnCount(); ++column)
        for (const TableFilter& filter : columns_[column].filters)
            for (TableRow& row : rows_)
                if (!Passes(row.Cell(column), filter)) row.flags |= ROW_FILTERED_OUT;
    Relayout();
}

void _TableWnd::AddFilter(const TableFilter& filter, int column) {
    if (!HasColumn(column) || columns_[column].filters.size() >= TABLE_MOST_FILTERS) return;
    columns_[column].filters.push_back(filter);
    ApplyFilters();
}

void _TableWnd::AddTextFilter(std::string_view pattern, int column) { AddFilter({std::string(pattern)}, column); }

void _TableWnd::AddNumberFilter(int number, FilterTest test, int column) {
    AddFilter({.number = number, .test = test}, column);
}

void _TableWnd::ClearFilters(int column) {
    if (column == TABLE_ALL) {
        for (TableColumn& each : columns_) each.filters.clear();
        for (TableRow& row : rows_) row.flags &= ~ROW_FILTERED_OUT;
    } else if (HasColumn(column)) {
        columns_[column].filters.clear();
        ApplyFilters();
    }
}
