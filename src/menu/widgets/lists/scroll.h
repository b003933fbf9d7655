// _ScrollWnd (TYPE SCROLL): a shuttle between two arrows, holding a position within a range. It knows nothing of what
// it scrolls: the player's changes fire EVENT_SCROLLED, the setters fire nothing.
#pragma once
#include "menu/widgets/buttons/button.h"

class _ScrollWnd : public _Window {
public:
    int ApplyAttributes(const MarkupNode& element) override;
    void OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) override;
    void Update() override;
    void Draw() override;

    // As a part of a list, a table or an edit box. Without a place of its own it is a strip along the right edge.
    void CreateAtRightEdge(std::string_view name, _Window* owner);

    void SetRange(int minimum, int maximum);   // 0 to 0 when the maximum is the smaller
    void SetPage(int page) { page_ = page; }   // the shuttle's length follows at the next SetRange
    void SetStep(int step) { step_ = step; }   // of a press on an arrow
    void SetPos(int position);
    int GetPos() const { return position_; }
    void TurnWheel(const WindowEvent& data);   // an EVENT_WHEEL over what it scrolls

protected:
    void CreateParts() override;
    virtual void DrawPart(uint32_t color, const MenuRect& rect) const { FillRect(color, rect); }
    virtual void DrawTrack(const AppearanceState& state, const MenuRect& rect) const;

private:
    int Along(MenuPoint point) const { return horizontal_ ? point.x : point.y; }
    int Length() const { return horizontal_ ? rect_.Width() : rect_.Height(); }
    MenuRect Section(int start, int length) const;
    int ShuttleStart() const;
    void ComputeShuttle();
    void PlaceShuttle();
    void ScrollTo(double position);
    bool OnTrackEvent(MenuEvent event, const WindowEvent& data);
    bool OnShuttleEvent(MenuEvent event, const WindowEvent& data);

    _ButtonWnd shuttle_, up_, down_;
    bool horizontal_ = false;
    int position_ = 0, minimum_ = 0, maximum_ = 0;
    int step_ = 1, page_ = 10;
    int arrow_size_ = 20;
    int shuttle_length_ = 0;
    int drag_anchor_ = 0, drag_position_ = 0;   // the pointer and the position when the shuttle was pressed
    double units_per_step_ = 0;                 // of the track, for one step of the position
};
