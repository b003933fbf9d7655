// _ComboWnd (TYPE COMBOBOX): shows the chosen item of a list that drops down over the page when it is pressed.
// A choice fires EVENT_ITEM_SELECTED with the list's record. Fill it and read it through GetList.
// The open list has the keyboard: the arrows walk through it, Return chooses, and Escape leaves it as it was.
#pragma once
#include "menu/widgets/lists/list.h"

class _ComboWnd : public _StaticWnd {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Draw() override;
    void ForgetPresses() override;   // closes the list, too

    _ListWnd& GetList() { return list_; }

protected:
    void CreateParts() override;

private:
    void Open();
    void Close();
    void DrawMark() const;
    void OnLeftPress(MenuEvent event, const MouseEventData& mouse);
    void OnKeyDown(int key);

    _ButtonWnd button_;
    _ListWnd list_;
    std::optional<int> left_;   // the item that the arrows have led away from; -1: none was selected
};
