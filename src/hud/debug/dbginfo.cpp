#include "hud/debug/dbginfo.h"
#include "hud/debug/panel.h"
#include "hud/toolkit/draw.h"
#include <algorithm>
#include <utility>

// Lines above the window are the page's title, and stay while the others scroll.
static constexpr int WINDOW_TOP = 20, WINDOW_BOTTOM = 540, SCROLL_LINES = 13;
static constexpr HudPoint CORNER = {8, 104};

static struct {
    int page = 0, scroll = 0;   // the second in lines
    bool goes_on = false;
    DebugChoice choice;
    std::vector<DebugLine> lines;
} panel;

void dbginfo_Print(int x, int y, std::string_view text, uint32_t colour) {
    int scrolled = y < WINDOW_TOP ? y : y - DEBUG_LINE_STEP * panel.scroll;
    if (scrolled >= WINDOW_BOTTOM)
        panel.goes_on = true;
    else if (y < WINDOW_TOP || scrolled >= WINDOW_TOP)
        panel.lines.push_back({x, scrolled, std::string(text), colour});
}

void dbginfo_ShowPage(int number, int line, int step) {
    panel = {.page = number >= 1 && number <= std::ssize(dbginfo_Pages()) ? number : 0, .choice = {line, step}};
}
DebugChoice dbginfo_TakeChoice() { return {panel.choice.line, std::exchange(panel.choice.step, 0)}; }

void dbginfo_Scroll(int pages) {
    if (pages < 0 || panel.goes_on) panel.scroll = std::max(panel.scroll + pages * SCROLL_LINES, 0);
}

const std::vector<DebugLine>& dbginfo_BuildPage() {
    panel.lines.clear();
    panel.goes_on = false;
    if (panel.page) dbginfo_Pages()[static_cast<size_t>(panel.page - 1)].print();
    return panel.lines;
}

void dbginfo_DrawPanel() {
    if (!panel.page) return;
    const FontHandle& font = text_Fonts.plain;
    HudPoint size = {200, 0};
    for (const DebugLine& line : dbginfo_BuildPage())
        size = {std::max(size.x, line.x + hud_MeasureText(line.text, font).x),
                std::max(size.y, line.y + DEBUG_LINE_STEP)};
    text_DrawStdBox({CORNER.x - 4, CORNER.y - 8, CORNER.x + size.x + 20, CORNER.y + size.y + 16});
    for (const DebugLine& line : panel.lines)
        hud_DrawText(CORNER + HudPoint{line.x, line.y}, line.text, font, line.colour, ALIGN_LEFT, FONT_TAGS_OFF);
}
