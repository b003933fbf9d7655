#include "menu/core/grid.h"
#include <algorithm>
#include <cmath>

// Pages choose the numbers, and a window without a size gives a factor of 0.
static int Truncated(float value) { return std::isnan(value) ? 0 : static_cast<int>(std::clamp(value, -1e9f, 1e9f)); }
static int Times(int value, float factor) { return Truncated(static_cast<float>(value) * factor); }
static int Over(int value, float factor) { return Truncated(static_cast<float>(value) / factor); }

MenuPoint MenuScale::ToScreen(MenuPoint grid) const { return {Times(grid.x, x), Times(grid.y, y)}; }
MenuPoint MenuScale::ToGrid(MenuPoint pixels) const { return {Over(pixels.x, x), Over(pixels.y, y)}; }

MenuRect MenuScale::ToScreen(const MenuRect& grid) const {
    return {Times(grid.left, x), Times(grid.top, y), Times(grid.right, x), Times(grid.bottom, y)};
}

MenuRect MenuScale::ToGrid(const MenuRect& pixels) const {
    return {Over(pixels.left, x), Over(pixels.top, y), Over(pixels.right, x), Over(pixels.bottom, y)};
}

MenuPoint MenuAlignment::Place(MenuSize size, const MenuRect& in) const {
    MenuPoint at{in.left, in.top};
    if (horizontal == JUSTIFY_CENTER) at.x += in.Width() / 2 - size.width / 2;
    if (horizontal == JUSTIFY_RIGHT) at.x = in.right - size.width;
    if (vertical == VJUSTIFY_CENTER) at.y += in.Height() / 2 - size.height / 2;
    if (vertical == VJUSTIFY_BOTTOM) at.y = in.bottom - size.height;
    return {at.x + offset.x, at.y + offset.y};
}
