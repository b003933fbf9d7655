// Several pictures on one.
#pragma once
#include "support/shots.h"
#include <algorithm>

// Copies a cell into a sheet row by row; nothing is clipped, so the cell must fit there.
inline void sheet_Put(Picture* sheet, const Picture& cell, int left, int top) {
    for (int y = 0; y < cell.height; ++y)
        std::copy_n(cell.pixels.begin() + y * cell.width, cell.width,
                    sheet->pixels.begin() + (top + y) * sheet->width + left);
}
