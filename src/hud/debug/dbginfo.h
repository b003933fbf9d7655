// The debug panel: pages of live values for authors and developers. The console's "debug_page N" shows one, 0 none;
// the page keys scroll it. A page is a function that prints its lines; their list stands in pages.cpp.
// Safe without a device.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

inline constexpr uint32_t DEBUG_TITLE = 0xFF80FFFF, DEBUG_LINE = 0xFFFFFFFF;
inline constexpr int DEBUG_LINE_STEP = 20;

// Only while a page is being built. x and y count from the panel's corner, before scrolling.
void dbginfo_Print(int x, int y, std::string_view text, uint32_t colour = DEBUG_LINE);

// An unknown number shows none. A page may let a line be chosen, from 1, and a step be added to its value.
void dbginfo_ShowPage(int number, int line = 0, int step = 0);
struct DebugChoice {
    int line = 0, step = 0;
};
DebugChoice dbginfo_TakeChoice();   // for the page; each step once
void dbginfo_Scroll(int pages);

struct DebugLine {
    int x, y;
    std::string text;
    uint32_t colour;
};
const std::vector<DebugLine>& dbginfo_BuildPage();   // what can be seen of the page now
