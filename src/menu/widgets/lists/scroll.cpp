#include "menu/widgets/lists/scroll.h"
#include "core/text/names.h"
#include "menu/core/elements.h"
#include <algorithm>
#include <cmath>

static constexpr int STRIP_WIDTH = 22;
static constexpr int SHORTEST_SHUTTLE = 20;

// ---- Making ----

int _ScrollWnd::ApplyAttributes(const MarkupNode& element) {
    _Window::ApplyAttributes(element);
    for (const MarkupNode& child : mnu_Children(element)) {
        if (mnu_Is(child, "ORIENTATION")) horizontal_ |= name_Same(mnu_Text(child), "HORIZONTAL");
        if (mnu_Is(child, "HEIGHT") || mnu_Is(child, "WIDTH")) arrow_size_ = std::max(mnu_Units(child), 0);

        _Window* part = nullptr;
        if (mnu_Is(child, "SHUTTLE")) part = &shuttle_;
        if (mnu_Is(child, "SCROLLUP") || mnu_Is(child, "SCROLLLEFT")) part = &up_;
        if (mnu_Is(child, "SCROLLDOWN") || mnu_Is(child, "SCROLLRIGHT")) part = &down_;
        if (part && !ReadAppearance(child, part->GetAppearance().states)) return MENU_FAILED;
    }
    return MENU_OK;
}

void _ScrollWnd::CreateParts() {
    up_.SetRect(Section(0, arrow_size_));
    down_.SetRect(Section(Length() - arrow_size_, arrow_size_));
    ComputeShuttle();
    PlaceShuttle();
    shuttle_.CreateAsPart("SCROLLWND_SHUTTLE", this);
    up_.CreateAsPart("SCROLLWND_UP", this);
    down_.CreateAsPart("SCROLLWND_DOWN", this);
    for (_Window* part : {&shuttle_, &up_, &down_}) part->SetStateSounds(GetStateSounds());
}

void _ScrollWnd::CreateAtRightEdge(std::string_view name, _Window* owner) {
    const MenuRect& whole = owner->GetRect();
    if (rect_.Width() <= 0) rect_ = {whole.Width() - STRIP_WIDTH, 0, whole.Width(), whole.Height()};
    CreateAsPart(name, owner);
}

// ---- The shuttle ----

// A stretch of the bar along its axis, relative to the bar.
MenuRect _ScrollWnd::Section(int start, int length) const {
    if (horizontal_) return {start, 0, start + length, rect_.Height()};
    return {0, start, rect_.Width(), start + length};
}

void _ScrollWnd::ComputeShuttle() {
    const int track = std::max(Length() - 2 * arrow_size_, 0);
    const double range = static_cast<double>(maximum_) - minimum_, shown = std::max(page_, 0) + 1.0;
    shuttle_length_ = std::min(std::max(static_cast<int>(shown / (shown + range) * track), SHORTEST_SHUTTLE), track);
    units_per_step_ = (track - shuttle_length_) / std::max(range, 1.0);
}

int _ScrollWnd::ShuttleStart() const {
    return arrow_size_ + static_cast<int>((static_cast<double>(position_) - minimum_) * units_per_step_);
}

void _ScrollWnd::PlaceShuttle() { shuttle_.SetRect(Section(ShuttleStart(), shuttle_length_)); }

void _ScrollWnd::SetRange(int minimum, int maximum) {
    minimum_ = maximum < minimum ? 0 : minimum;
    maximum_ = maximum < minimum ? 0 : maximum;
    ComputeShuttle();
    SetPos(position_);
}

void _ScrollWnd::SetPos(int position) {
    position_ = std::clamp(position, minimum_, maximum_);
    PlaceShuttle();
}

// ---- Input ----

void _ScrollWnd::ScrollTo(double position) {
    SetPos(static_cast<int>(std::clamp<double>(position, minimum_, maximum_)));
    FireEvent(EVENT_SCROLLED, ScrollEvent{AsEvent(), position_});
}

void _ScrollWnd::TurnWheel(const WindowEvent& data) {
    constexpr int NOTCH = 120, STEPS_A_NOTCH = 3;
    if (visible_ && !horizontal_) ScrollTo(position_ - data.As<MouseEventData>().wheel * STEPS_A_NOTCH / NOTCH);
}

// These two: true when the event ends here.
bool _ScrollWnd::OnTrackEvent(MenuEvent event, const WindowEvent& data) {
    if (!mnu_IsLeftPress(event)) return event == EVENT_LEFT_UP;
    const bool before = Along(ToLocalPoint(data.As<MouseEventData>().at)) < ShuttleStart();
    if (!shuttle_.HasCapture()) ScrollTo(static_cast<double>(position_) + (before ? -page_ : page_));
    return true;
}

// The drag counts from the position at the press, which the shuttle's place only shows to a whole unit.
bool _ScrollWnd::OnShuttleEvent(MenuEvent event, const WindowEvent& data) {
    const bool drags = event == EVENT_MOUSE_MOVE && shuttle_.HasCapture();
    if (!drags && !mnu_IsLeftPress(event)) return event == EVENT_LEFT_UP;
    const int pointer = Along(ToLocalPoint(data.As<MouseEventData>().at));
    if (!drags) {
        drag_anchor_ = pointer;
        drag_position_ = position_;
    } else if (units_per_step_ > 0) {
        ScrollTo(std::floor(drag_position_ + (pointer - drag_anchor_) / units_per_step_ + 0.5));
    }
    return true;
}

void _ScrollWnd::OnCommand(const _Window& source, MenuEvent event, const WindowEvent& data) {
    if (event == EVENT_WHEEL) return TurnWheel(data);
    if (&source == this && OnTrackEvent(event, data)) return;
    if (&source == &shuttle_ && OnShuttleEvent(event, data)) return;
    if (event == EVENT_PRESSED && &source == &up_) return ScrollTo(static_cast<double>(position_) - step_);
    if (event == EVENT_PRESSED && &source == &down_) return ScrollTo(static_cast<double>(position_) + step_);
    PassToParent(*this, event, data);
}

void _ScrollWnd::Update() {
    _Window::Update();
    if (shuttle_.HasCapture()) shuttle_.SetState(STATE_SELECTED);
}

// ---- Drawing ----

void _ScrollWnd::DrawTrack(const AppearanceState& state, const MenuRect& rect) const {
    DrawStateImage(state, Section(arrow_size_, Length() - 2 * arrow_size_).Moved(rect.left, rect.top));
}

void _ScrollWnd::Draw() {
    if (!visible_) return;
    ApplyClip();
    DrawFrame();
    if (drawn_state_ != STATE_NONE) {
        const AppearanceState& state = appearance_.states[drawn_state_];
        if (state.kinds & APPEAR_COLOR) DrawPart(state.fill_color, rect_);
        if (state.kinds & APPEAR_IMAGE) DrawTrack(state, rect_);
        if (state.kinds & APPEAR_OUTLINE) DrawOutline(state.outline_color, rect_);
        if (state.kinds & APPEAR_CUSTOM) FireCustomDraw();
    }
    RestoreClip();
    DrawChildren();
}
