// What the whole menu engine shares: its results, and the grid of 800 x 600 units on which pages are laid out.
// Two factors stretch the grid over the screen; rectangles stay in grid units until they are drawn.
#pragma once

inline constexpr int MENU_OK = 0;
inline constexpr int MENU_FAILED = static_cast<int>(0x80004005);

inline constexpr int MENU_GRID_WIDTH = 800, MENU_GRID_HEIGHT = 600;

struct MenuPoint {
    int x = 0, y = 0;
};

struct MenuSize {
    int width = 0, height = 0;
};

// The right and the bottom edge are outside.
struct MenuRect {
    int left = 0, top = 0, right = 0, bottom = 0;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    bool Contains(MenuPoint p) const { return p.x >= left && p.x < right && p.y >= top && p.y < bottom; }
    MenuRect Moved(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
    bool operator==(const MenuRect&) const = default;
};

// Screen pixels for one grid unit. Results are truncated toward zero.
struct MenuScale {
    float x = 1, y = 1;

    MenuPoint ToScreen(MenuPoint grid) const;
    MenuRect ToScreen(const MenuRect& grid) const;
    MenuPoint ToGrid(MenuPoint pixels) const;
    MenuRect ToGrid(const MenuRect& pixels) const;
};

// A window's state chooses its appearance and the colour of its text. Rows of lists and tables have one too.
enum WindowState { STATE_NONE = -1, STATE_DEFAULT, STATE_DISABLED, STATE_MOUSEOVER, STATE_SELECTED };
inline constexpr int WINDOW_STATES = 4;

enum MenuJustify { JUSTIFY_LEFT, JUSTIFY_CENTER, JUSTIFY_RIGHT };
enum MenuVJustify { VJUSTIFY_TOP, VJUSTIFY_CENTER, VJUSTIFY_BOTTOM };

struct MenuAlignment {
    MenuJustify horizontal = JUSTIFY_LEFT;
    MenuVJustify vertical = VJUSTIFY_TOP;
    MenuPoint offset{};

    MenuPoint Place(MenuSize size, const MenuRect& in) const;   // the top left corner of something of that size
};
