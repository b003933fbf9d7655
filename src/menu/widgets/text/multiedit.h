// _MEditWnd (TYPE MULTILINE_EDIT): an edit box whose text wraps, with a scroll bar for the lines that do not fit.
// Return breaks the line. READONLY makes it the window for long texts, such as a briefing, and lets the fonts' tags
// work.
#pragma once
#include "menu/widgets/lists/scroll.h"
#include "menu/widgets/text/edit.h"

class _MEditWnd : public _EditWnd {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Draw() override;
    void SetText(std::string_view text, TextOrigin origin = TEXT_AS_GIVEN) override;   // fires nothing
    void InsertChar(char character, int count = 1) override;
    void InsertText(std::string_view text, int count = 1) override;
    void OnKeyDown(const KeyEventData& key) override;

    void Relayout();   // and back to the first line

protected:
    void CreateParts() override;
    void UpdateView() override;

private:
    uint32_t TextFlags() const { return IsReadOnly() ? 0 : uint32_t{MENU_TEXT_PLAIN}; }

    _ScrollWnd scroll_bar_;   // its position is the first line that shows
};
