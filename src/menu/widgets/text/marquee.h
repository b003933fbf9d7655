// _MarqueeWnd (TYPE MARQUEE_WND): rolls the credits of its DATASOURCE upwards, a step each frame, over and over.
//
//     [ENV]    SCROLL_RATE, CENTER_X (of the pictures), VERTICAL_SPACE (of a line)
//     [TEXT]   TEXT words, font    "_" is a blank and "@" a comma
//              TEXT <CR>           an empty line
//              TEXT ~Crrggbb   ~JL, ~JC, ~JR   ~Ipicture   ~Fx|y|picture, which stays in its place and fades
// The game itself does not call GetEntries.
#pragma once
#include "menu/widgets/base/window.h"

struct CreditEntry {
    int offset = 0;   // below the window's bottom edge when the roll begins
    std::string text;
    int font = 0;
    uint32_t color = MENU_FULL_BRIGHTNESS;
    MenuJustify justify = JUSTIFY_CENTER;
    int image = 0;
    std::optional<MenuPoint> fade_at;   // in the window
};

class _MarqueeWnd : public _Window {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void Draw() override;

    void LoadCredits(std::string_view file);
    const std::vector<CreditEntry>& GetEntries() const { return entries_; }

private:
    void AddLine(CreditEntry entry);
    void ReadCommand(std::string_view command, CreditEntry* style);
    void DrawCredits();
    void DrawFadingImage(const CreditEntry& entry, int y) const;
    void DrawEntry(const CreditEntry& entry, int y) const;

    std::vector<CreditEntry> entries_;
    float scroll_rate_ = 1, rolled_ = 0;
    int centre_x_ = MENU_GRID_WIDTH / 2;
    int vertical_space_ = 0, next_offset_ = 0;
};
