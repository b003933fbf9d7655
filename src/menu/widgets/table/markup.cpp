// What a page says of a table:
//
//     <COLUMN COUNT SPACING>   <HEADER>, <BODY> and <SUBST>, each for the COLUMN that was named last
//     <ITEMS MULTISELECT>      <ROW>s of <ITEM>s, and the rows' <APPEARANCE>s
//     <MIN_ITEM_HEIGHT>  <SCROLLBAR>
#include "core/text/names.h"
#include "menu/core/elements.h"
#include "menu/core/factory.h"
#include "menu/widgets/table/table.h"
#include <algorithm>

static constexpr size_t TEXT_MOST = 255;
static constexpr int DEFAULT_WIDTH = 100;
static constexpr MenuAlignment CENTRED{JUSTIFY_CENTER, VJUSTIFY_CENTER};

void _TableWnd::ReadRow(const MarkupNode& element) {
    int row = TABLE_NONE;
    for (const MarkupNode& item : mnu_Children(element)) {
        int column = mnu_AttributeNumber(item, "COLUMN");
        if (!mnu_Is(item, "ITEM") || (row != TABLE_NONE && !HasColumn(column))) continue;
        MenuAlignment alignment = columns_[HasColumn(column) ? column : 0].body_alignment;
        mnu_ReadAlignment(item, &alignment);
        bool bitmap = mnu_AttributeIs(item, "TYPE", "BITMAP");
        std::string text = bitmap ? "" : ReadText(item).substr(0, TEXT_MOST);
        if (row == TABLE_NONE) {   // the first item is that of column 0, whatever it says
            row = InsertRowValue(text, mnu_AttributeNumber(item, "VALUE"));
            column = 0;
        } else {
            SetCellText(row, text, column);
        }
        TableCell& cell = rows_[row].Fill(column);
        cell.alignment = alignment;
        if (bitmap) cell.image = LoadImage(mnu_Text(item));
    }
}

bool _TableWnd::ReadItems(const MarkupNode& element) {
    if (mnu_HasAttribute(element, "MULTISELECT")) multi_select_ = true;
    for (const MarkupNode& child : mnu_Children(element)) {
        if (mnu_Is(child, "ROW")) ReadRow(child);
        if (mnu_Is(child, "APPEARANCE") && !ReadAppearance(child, row_states_)) return false;
    }
    return true;
}

// Width and sort type are carried from one header to the next.
void _TableWnd::ReadHeader(const MarkupNode& element, int column, TableColumn* carried) {
    if (mnu_HasAttribute(element, "DEFAULT_SORT") || mnu_HasAttribute(element, "PRIMARY_SORT")) sort_keys_[0] = column;
    if (mnu_HasAttribute(element, "SECONDARY_SORT")) sort_keys_[1] = column;
    if (mnu_HasAttribute(element, "TERTIARY_SORT")) sort_keys_[2] = column;
    std::string sort = mnu_Attribute(element, "SORT").value_or("");
    if (name_Begins(sort, "1")) carried->sort_type = SORT_NUMERIC;
    if (name_Begins(sort, "A")) carried->sort_type = SORT_ALPHABETIC;
    carried->width = mnu_AttributeNumber(element, "WIDTH", carried->width);
    MenuAlignment alignment = CENTRED;
    mnu_ReadAlignment(element, &alignment);
    SetColumn(column, carried->sort_type, carried->width, ReadText(element).substr(0, TEXT_MOST), alignment.horizontal,
              alignment.vertical);
}

// The last one written counts, which is the first in the list.
static TableDrawType ReadDrawType(const MarkupNode& element) {
    for (const MarkupAttr& attribute : element.attributes) {
        if (markup_SameName(attribute.name, "CUSTOM_DRAW")) return CELL_CUSTOM;
        if (markup_SameName(attribute.name, "BITMAP_DRAW")) return CELL_IMAGE;
        if (markup_SameName(attribute.name, "BITMAP_TEXT")) return CELL_IMAGE_OR_TEXT;
    }
    return CELL_TEXT;
}

static void ReadBody(const MarkupNode& element, TableColumn* column) {
    column->body_alignment = CENTRED;
    mnu_ReadAlignment(element, &column->body_alignment);
    column->draw_type = ReadDrawType(element);
    column->scale_image = mnu_HasAttribute(element, "SCALE_BITMAP");
    std::optional<std::string> flags = mnu_Attribute(element, "BITMAP_FLAGS");
    column->image_flags = flags ? _Window::ParseFlagNames(*flags) : DRAW_STANDARD_TRANSPARENT;
}

static TableSubst ReadSubst(const MarkupNode& element) {
    return {mnu_Attribute(element, "VALUE").value_or(""), mnu_Text(element), mnu_HasAttribute(element, "URL"),
            mnu_HasAttribute(element, "FILE")};
}

void _TableWnd::ReadColumns(const MarkupNode& element) {
    if (SetColumnCount(mnu_AttributeNumber(element, "COUNT", GetColumnCount())) != MENU_OK)
        mnu_ReportFault(element, "a table has 1 to 256 columns");
    spacing_ = mnu_LimitUnits(mnu_AttributeNumber(element, "SPACING", spacing_));
    int column = 0;
    TableColumn carried{.width = DEFAULT_WIDTH};
    for (const MarkupNode& child : mnu_Children(element)) {
        column = mnu_AttributeNumber(child, "COLUMN", column);
        if (!HasColumn(column)) continue;
        if (mnu_Is(child, "HEADER")) ReadHeader(child, column, &carried);
        if (mnu_Is(child, "BODY")) ReadBody(child, &columns_[column]);
        if (mnu_Is(child, "SUBST")) columns_[column].substitutions.push_back(ReadSubst(child));
    }
}

int _TableWnd::ApplyAttributes(const MarkupNode& element) {
    _RadioWnd::ApplyAttributes(element);
    for (const MarkupNode& setting : mnu_Children(element)) {
        if (mnu_Is(setting, "ITEMS") && !ReadItems(setting)) return MENU_FAILED;
        if (mnu_Is(setting, "COLUMN")) ReadColumns(setting);
        if (mnu_Is(setting, "MIN_ITEM_HEIGHT")) row_height_ = mnu_Units(setting);
        if (mnu_Is(setting, "SCROLLBAR")) scroll_bar_.ApplyAttributes(setting);
    }
    return MENU_OK;
}
