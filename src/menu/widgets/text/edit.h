// _EditWnd (TYPE EDIT): one line that the player types into after clicking it. It scrolls sideways to keep the caret
// in sight, and shows its text as it is: the fonts' tags mean nothing in it.
// Every try to change the text fires EVENT_TEXT_CHANGED, even a refused one; Return fires EVENT_TEXT_ENTERED.
#pragma once
#include "menu/widgets/text/static.h"
#include <climits>

struct EditEvent : WindowEvent {
    std::string_view text;
};

class _EditWnd : public _StaticWnd {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Draw() override;
    void SetText(std::string_view text, TextOrigin origin = TEXT_AS_GIVEN) override;
    void SetInt(int number) override;   // these two fire nothing
    void ClearText() override;
    bool IsOpenToDownloads() const override;   // no password that the player types into our own pages

    // At the caret, so many times over.
    virtual void InsertChar(char character, int count = 1);
    virtual void InsertText(std::string_view text, int count = 1);
    void DeleteChars(int count);
    void Respell(std::string (*spell)(char));   // each character as this writes it
    virtual void OnKeyDown(const KeyEventData& key);
    bool IsReadOnly() const { return read_only_; }

protected:
    virtual void UpdateView();   // after the text or the caret has changed
    int Length() const { return static_cast<int>(text_.size()); }
    bool Takes(char character) const;
    std::string Repeated(std::string_view text, int count) const;   // as much of it as fits
    bool OnTypingEvent(MenuEvent event, const WindowEvent& data);   // false: it was none
    void FireText(MenuEvent event);
    std::string ShownText() const;
    bool IsCaretLit() const;
    MenuPoint PlaceText(MenuSize size) const;

    int caret_ = 0;   // 0 to the text's length

private:
    void ReportChange();
    void PressHotKey(int key);
    void SendFilters();
    enum TextEnd { TEXT_START, TEXT_END };
    int FitChars(std::string_view text, TextEnd end, int reserve) const;
    bool Fits(MenuSize size) const;

    bool read_only_ = false, password_ = false, digits_only_ = false;
    int first_visible_ = 0, last_visible_ = 0;
    int most_characters_ = 32768;
    int least_value_ = INT_MIN, most_value_ = INT_MAX;
};
