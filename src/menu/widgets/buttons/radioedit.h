// _RadioEditWnd (TYPE RADIOEDIT): a radio button whose label can be edited. The first press chooses it, the second
// turns it into an edit box, and what was typed there becomes the label.
// Handlers hear its two parts, "RADIOEDIT_RADIO" and "RADIOEDIT_EDIT", and not the window itself.
#pragma once
#include "menu/widgets/buttons/radio.h"
#include "menu/widgets/text/edit.h"

class _RadioEditWnd : public _Window {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void AddHandler(uint32_t mask, WindowCallback callback, int key) override;
    void AddHandlerTree(uint32_t mask, WindowCallback callback, int key) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Draw() override;
    void LeaveGroup(int group) override;

    int GetGroup() const { return radio_.GetGroup(); }
    void SetChecked(bool checked);

protected:
    void CreateParts() override;

private:
    void OnRadioPressed();
    void ShowEditPart(bool editing);

    _RadioWnd radio_;
    _EditWnd edit_;
    bool armed_ = false;   // the next press begins the editing
};
