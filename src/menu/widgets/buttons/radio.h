// _RadioWnd (TYPE RADIO): a button that stays checked until a sibling of its group is pressed.
// Lists and tables derive from it, so that they can be in a group too.
#pragma once
#include "menu/widgets/buttons/button.h"

class _RadioWnd : public _ButtonWnd {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Draw() override;
    void LeaveGroup(int group) override;

    virtual void SetGroup(int group) { group_ = group; }   // 0: none
    virtual int GetGroup() const { return group_; }
    virtual bool IsChecked() const { return checked_; }
    virtual void SetChecked(bool checked);   // becoming checked fires EVENT_PRESSED

private:
    bool checked_ = false;
    int group_ = 0;
};

void mnu_UncheckGroup(_Window& pressed, int group);   // its siblings of that group
