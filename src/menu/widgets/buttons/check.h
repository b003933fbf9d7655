// _CheckWnd (TYPE CHECKBOX): a box that shows its SELECTED appearance while it is checked. Its label stands beside it,
// or with AS_BUTTON inside.
#pragma once
#include "menu/widgets/buttons/button.h"

enum CheckState { CHECK_OFF, CHECK_ON, CHECK_UNDEFINED };

class _CheckWnd : public _ButtonWnd {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Draw() override;
    void SetValue(std::string_view value) override;   // "CHECKED", "UNCHECKED", or anything else for undefined
    const char* GetValue() const override;

    void SetCheck(CheckState check);
    CheckState GetCheck() const { return check_; }

private:
    void DrawLabel() const;

    CheckState check_ = CHECK_OFF;
    bool as_button_ = false;
};
