// The stencil frame: a border and a fill, cut from a stencil picture and coloured by a brush that repeats over the
// screen. One window describes it; every descendant with DRAW_FRAME draws it around itself.
//
// The stencil's cells, each SIZE pixels square:   corner  top     corner  fill
//                                                 left            right
//                                                 corner  bottom  corner
#pragma once
#include "menu/core/grid.h"

class _Window;
struct MarkupNode;

struct WindowFrame {
    int stencil = 0, brush = 0, monogram = 0;   // images; the monogram is drawn nowhere
    int cell_size = 0;                          // pixels of the stencil, grid units on the screen
    float inset_x = 12, inset_y = 8;            // how far the border reaches into the window
    bool ready = false;
    int border_material = 0, fill_material = 0;

    void Read(const MarkupNode& element, const _Window& owner);
    void Build();
    void Draw(const MenuRect& pixels, MenuScale scale) const;
};
