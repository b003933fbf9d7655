// _StaticWnd (TYPE STATIC): one text, on one line or wrapped. A label, a value that a screen writes, or a hidden field
// of a form. "{hot}" before a letter underlines it and makes it a hot key.
// The game itself does not call SetAlignment and SetWrap.
#pragma once
#include "menu/widgets/base/window.h"

enum TextOrigin { TEXT_AS_GIVEN, TEXT_FROM_TABLE };   // from the table: what is given is a key

class _StaticWnd : public _Window {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void Draw() override;
    const char* GetValue() const override { return text_.c_str(); }
    void CollectFormData(FormData* form) const override;

    virtual void SetText(std::string_view text, TextOrigin origin = TEXT_AS_GIVEN);
    virtual void SetInt(int number);
    virtual void ClearText() { text_.clear(); }
    virtual const std::string& GetText() const { return text_; }
    virtual int GetInt() const;
    void SetAlignment(const MenuAlignment& alignment) { alignment_ = alignment; }
    void SetWrap(bool wrap) { wrap_ = wrap; }
    void SizeToText();   // where the page gives it no size

protected:
    virtual const char* GetFormValue() const { return GetValue(); }
    void DrawText(std::string_view text, int underlined = NO_CARET) const;   // placed and coloured as its own text is

    std::string text_;
    std::string text_key_;   // when the page took the text from the string table
    int hot_key_position_ = NO_CARET;
    MenuAlignment alignment_;
    int edge_ = 0;   // kept free on both sides
    bool wrap_ = false;

private:
    void TakeHotKeyMarker();
    void DropMarkedHotKey();
    void DrawLine(std::string_view text, const MenuTextStyle& style, int underlined) const;
    void DrawWrapped(std::string_view text, MenuTextStyle style) const;

    int marked_key_ = 0;   // the character at hot_key_position_ when the text was set
};

// One line in a rectangle of the grid. It is justified by its width in pixels, which the grid's only comes near.
void mnu_DrawAligned(std::string_view text, const MenuTextStyle& style, const MenuAlignment& alignment,
                     const MenuRect& in, int underlined = NO_CARET);
