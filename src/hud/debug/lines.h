// For the debug pages: prints a title, then line below line.
#pragma once
#include "core/text/format.h"
#include "hud/debug/dbginfo.h"

class PageLines {
public:
    static constexpr int LEFT = 10;

    explicit PageLines(std::string_view title) { dbginfo_Print(LEFT, y_, title, DEBUG_TITLE); }
    void Line(std::string_view text, uint32_t colour = DEBUG_LINE) {
        dbginfo_Print(LEFT, y_ += DEBUG_LINE_STEP, text, colour);
    }
    void Beside(int x, std::string_view text) { dbginfo_Print(x, y_, text); }   // on the last line
    void Text(std::string_view name, std::string_view value) {
        Line("  " + std::string(name) + ": " + std::string(value));
    }
    void Number(const char* name, int value, const char* unit = "") { Text(name, std::to_string(value) + unit); }
    void Colour(const char* name, uint32_t c) {
        Text(name, text_Format("(%u, %u, %u)", c >> 16 & 255, c >> 8 & 255, c & 255));
    }

private:
    int y_ = 10;
};
