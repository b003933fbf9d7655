#include "menu/widgets/buttons/radioedit.h"

int _RadioEditWnd::ApplyAttributes(const MarkupNode& element) {
    _Window::ApplyAttributes(element);
    edit_.ApplyAsPart(element, this);
    radio_.ApplyAsPart(element, this);
    return MENU_OK;
}

void _RadioEditWnd::CreateParts() {
    edit_.MoveTo({0, 0});
    edit_.CreateAsPart("RADIOEDIT_EDIT", this);
    radio_.MoveTo({0, 0});
    radio_.CreateAsPart("RADIOEDIT_RADIO", this);
    ShowEditPart(false);
}

void _RadioEditWnd::AddHandler(uint32_t mask, WindowCallback callback, int key) {
    edit_.AddHandler(mask, callback, key);
    radio_.AddHandler(mask, callback, key);
}

// Its parts are among them.
void _RadioEditWnd::AddHandlerTree(uint32_t mask, WindowCallback callback, int key) {
    for (_Window* child : GetChildren()) child->AddHandlerTree(mask, callback, key);
}

void _RadioEditWnd::ShowEditPart(bool editing) {
    edit_.Show(editing);
    radio_.Show(!editing);
}

void _RadioEditWnd::SetChecked(bool checked) {
    if (!checked) armed_ = false;
    radio_.SetChecked(checked);
}

void _RadioEditWnd::LeaveGroup(int group) {
    if (group == GetGroup()) SetChecked(false);
}

void _RadioEditWnd::OnRadioPressed() {
    if (armed_) {
        ShowEditPart(true);
        if (!edit_.IsReadOnly()) edit_.SetFocus();
    } else {
        ClearFocus();
        armed_ = true;
    }
    if (GetGroup()) mnu_UncheckGroup(*this, GetGroup());
}

void _RadioEditWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (&source == &radio_ && event == EVENT_PRESSED) {
        OnRadioPressed();
    } else if (&source == &edit_ && event != EVENT_CREATED && !edit_.HasFocus()) {
        armed_ = false;
        ShowEditPart(false);
        radio_.SetText(edit_.GetText());
    }
    _Window::OnCommand(source, event, data);
}

void _RadioEditWnd::Draw() {
    if (visible_) DrawChildren();
}
