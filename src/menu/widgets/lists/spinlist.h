// _SpinListWnd (TYPE SPINLIST): shows one item of a list at a time, a text, a picture or a colour. A click on it or on
// one of its two buttons steps on and fires EVENT_SPIN_CHANGED; the setters fire nothing.
// A bad index does nothing and gives 0.
#pragma once
#include "menu/widgets/buttons/button.h"

struct SpinEvent : WindowEvent {
    int value = 0;
};

enum SpinItemFlags : uint32_t { SPIN_ITEM_DISABLED = 0x2, SPIN_ITEM_IMAGE = 0x4, SPIN_ITEM_COLOR = 0x8 };
inline constexpr int SPIN_END = -1, SPIN_ALL = -1;

struct SpinItem {
    std::string text;
    int value = 0;
    uint32_t flags = 0;   // SpinItemFlags
    MenuAlignment alignment;
    uint32_t color = 0;
    int image = 0;
};

class _SpinListWnd : public _ButtonWnd {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Draw() override;

    int InsertItem(std::string_view text, int value, uint32_t flags = 0, int index = SPIN_END);
    void DeleteItem(int index);   // or SPIN_ALL
    void SetItemEnabled(int index, bool enabled);
    int GetItemCount() const { return static_cast<int>(items_.size()); }
    int GetItemValue(int index) const { return Has(index) ? items_[index].value : 0; }
    std::string_view GetItemText(int index) const;

    void Next() { Step(1); }
    void Prev() { Step(-1); }
    void SetCurrent(int index);
    int SelectValue(int value);   // gives its index; when no item has it, the count, and the first is current
    int GetCurrentValue() const { return GetItemValue(current_); }
    std::string_view GetCurrentText() const { return GetItemText(current_); }

protected:
    void CreateParts() override;

private:
    bool Has(int index) const { return index >= 0 && index < GetItemCount(); }
    void ReadItem(const MarkupNode& element);
    void Step(int direction);
    void ShareChoice() const;   // with the page: the item's value is that of the variable of GLOBAL_VAR
    void DrawItem(const SpinItem& item) const;

    std::vector<SpinItem> items_;
    int current_ = 0;
    MenuAlignment item_alignment_{JUSTIFY_CENTER, VJUSTIFY_CENTER};
    _ButtonWnd up_, down_;
};
