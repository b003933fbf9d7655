// The table's drawing. Cells' rectangles are relative to the table's parent, as its own is.
// A handler that draws a cell may change the table: rows and columns are looked up anew after each.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "menu/widgets/table/table.h"
#include <algorithm>

static constexpr int INDICATOR_WIDTH = 16;
static constexpr uint32_t INDICATOR_COLOR = 0xFF7F7F7F;

// Moves the pen past the cell. A column that passes the right edge goes to the next line; in the header it is left out.
MenuRect _TableWnd::NextCell(MenuPoint* pen, int row, int column) const {
    int width = columns_[column].width;
    bool passes = pen->x + width > rect_.right;
    if (width == 0 || (passes && row == TABLE_HEADER)) return {};
    if (passes) *pen = {rect_.left, pen->y + row_height_};
    MenuRect cell{pen->x, pen->y, pen->x + width, pen->y + (row == TABLE_HEADER ? HeaderHeight() : row_height_)};
    pen->x = cell.right + spacing_;
    return cell;
}

// Empty when the cell is out of sight.
MenuRect _TableWnd::FindCellRect(int row, int column) const {
    MenuPoint pen{rect_.left, rect_.top};
    if (row != TABLE_HEADER) {
        int above = static_cast<int>(std::count_if(rows_.begin(), rows_.begin() + row,
                                                   [](const TableRow& each) { return each.IsShown(); })) -
                    scroll_bar_.GetPos();
        if (!IsRowShown(row) || above < 0 || above >= visible_rows_) return {};
        MenuPoint wrapped = pen;
        for (int i = 0; i < GetColumnCount(); ++i) NextCell(&wrapped, row, i);
        pen.y += HeaderHeight() + above * (wrapped.y - pen.y + row_height_);
    }
    for (int i = 0; i < column; ++i) NextCell(&pen, row, i);
    return NextCell(&pen, row, column);
}

// Gives where the text stands on the screen's grid.
MenuRect _TableWnd::DrawCellText(std::string_view text, const MenuAlignment& alignment, const MenuTextStyle& style,
                                 const MenuRect& rect) const {
    MenuSize size = FontCache_MeasureText(text, style.font);
    MenuPoint at = alignment.Place(size, ToScreenRect(rect));
    FontCache_DrawText(text, style, at);
    return {at.x, at.y, at.x + size.width, at.y + size.height};
}

void _TableWnd::DrawCellImage(const TableCell& cell, bool scaled, const MenuRect& rect) const {
    int side = std::min(rect.Width(), rect.Height());
    MenuSize size =
        scaled ? MenuSize{side, side} : MenuSize{ImageCache_Width(cell.image), ImageCache_Height(cell.image)};
    MenuPoint at = cell.alignment.Place(size, ToScreenRect(rect));
    ImageCache_Draw(cell.image, {at.x, at.y, at.x + size.width, at.y + size.height}, scale_);
}

// Each letter is a line of pixels: "a" is one wide, "b" two.
void _TableWnd::DrawSortIndicator(std::string_view indicator, const MenuRect& strip) const {
    if (indicator.empty() || !Ghw::GetDevice()) return;
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), MODE_OVER_ALL);
    Ghw::SetColor(INDICATOR_COLOR);
    MenuRect pixels = scale_.ToScreen(strip);
    int y = pixels.top + static_cast<int>(indicator.size()) / 2;
    for (char letter : indicator) {
        if (y >= pixels.bottom) break;
        int width = std::max(letter - 'a' + 1, 1), left = pixels.left + (pixels.Width() - width) / 2;
        Ghw::DrawLineXY(left, y, left + width, y);
        ++y;
    }
}

void _TableWnd::DrawHeaderCell(const TableColumn& column, const MenuRect& rect) const {
    MenuRect text = DrawCellText(column.header, column.header_alignment, GetTextStyle(STATE_DEFAULT), rect);
    if (ToScreenRect(rect).right - text.right <= INDICATOR_WIDTH) return;
    DrawSortIndicator(column.sort_indicator, {text.right + 1, text.top, text.right + 1 + INDICATOR_WIDTH, text.bottom});
}

void _TableWnd::DrawCellIn(int rowIndex, int columnIndex, uint32_t parts, const MenuRect& rect) {
    const TableColumn& column = columns_[columnIndex];
    if (rowIndex == TABLE_HEADER) {
        if (parts & CELL_CONTENT) DrawHeaderCell(column, rect);
        return;
    }
    const TableRow& row = rows_[rowIndex];
    AppearanceState look = row_states_[row.state];
    look.kinds &= ~APPEAR_CUSTOM;
    if (parts & CELL_APPEARANCE) DrawAppearance(look, rect);
    if (!(parts & CELL_CONTENT)) return;

    const TableCell& cell = row.Cell(columnIndex);
    if (cell.image && column.draw_type != CELL_TEXT) return DrawCellImage(cell, column.scale_image, rect);
    if (!cell.text || column.draw_type == CELL_IMAGE) return;
    bool dimmed = row.flags & ROW_LOOKS_DISABLED;
    MenuTextStyle style = GetTextStyle(dimmed ? STATE_DISABLED : row.state);
    if ((row.flags & ROW_OWN_COLOR) && !dimmed) style.color = row.color;
    // A name that ran on over the next column could say there what it likes.
    std::string_view text = *cell.text;
    if (FontCache_MeasureText(text, style.font).width > rect.Width())
        text = FontCache_CutText(text, style.font, rect.Width());
    DrawCellText(text, cell.alignment, style, rect);
}

void _TableWnd::DrawCell(int row, int column, uint32_t parts) {
    if ((row != TABLE_HEADER && !HasRow(row)) || !HasColumn(column)) return;
    if (MenuRect rect = FindCellRect(row, column); rect.Width()) DrawCellIn(row, column, parts, rect);
}

void _TableWnd::DrawRow(int row, MenuPoint* pen) {
    bool header = row == TABLE_HEADER;
    for (int column = 0; column < GetColumnCount() && (header || HasRow(row)); ++column) {
        MenuRect rect = NextCell(pen, row, column);
        if (rect.Width() == 0) continue;
        if (columns_[column].draw_type != CELL_CUSTOM) {
            DrawCellIn(row, column, CELL_APPEARANCE | CELL_CONTENT, rect);
            continue;
        }
        FireEvent(EVENT_CELL_DRAW,
                  TableDrawEvent{AsEvent(), row, column, header ? STATE_DEFAULT : rows_[row].state,
                                 header ? 0 : GetCell(row, column)->value, scale_.ToScreen(ToScreenRect(rect))});
    }
    *pen = {rect_.left, pen->y + (header ? HeaderHeight() : row_height_)};
}

void _TableWnd::Draw() {
    if (!visible_) return;
    ApplyClip();
    DrawBackground(drawn_state_);
    if (refilter_) ApplyFilters();
    refilter_ = false;

    MenuPoint pen{rect_.left, rect_.top};
    DrawRow(TABLE_HEADER, &pen);
    int row = FindShown(scroll_bar_.GetPos());
    for (int drawn = 0; HasRow(row) && drawn < visible_rows_; ++row) {
        if (!rows_[row].IsShown()) continue;
        DrawRow(row, &pen);
        ++drawn;
    }
    RestoreClip();
    DrawChildren();
}
