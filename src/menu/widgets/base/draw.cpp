// Drawing a window: its appearance, its frame, and the clip that holds both.
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "menu/core/gamemenu.h"
#include "menu/widgets/base/window.h"
#include <algorithm>
#include <utility>

static constexpr float CLIP_DEPTH = 0.999969482421875f;   // the far end of a clip's depth range

static GpuViewport unclipped;   // only one window at a time is clipped

void _Window::ApplyClip() {
    GpuDevice* device = Ghw::GetDevice();
    if (!clip_ || clip_applied_ || !device) return;
    device->GetViewport(&unclipped);
    const MenuPoint corner = scale_.ToScreen(MenuPoint{clip_->left, clip_->top});
    const MenuPoint size = scale_.ToScreen(MenuPoint{clip_->Width(), clip_->Height()});

    // The device refuses a viewport that passes the screen's edge.
    const int right = unclipped.x + unclipped.width, bottom = unclipped.y + unclipped.height;
    GpuViewport clip{std::max(0, std::min(corner.x, right - 1)), std::max(0, std::min(corner.y, bottom - 1))};
    clip.width = std::max(std::min(corner.x + size.x + 1, right) - clip.x, 1);
    clip.height = std::max(std::min(corner.y + size.y + 1, bottom) - clip.y, 1);
    clip.maxZ = CLIP_DEPTH;
    device->SetViewport(clip);
    clip_applied_ = true;
}

void _Window::RestoreClip() {
    if (std::exchange(clip_applied_, false) && Ghw::GetDevice()) Ghw::GetDevice()->SetViewport(unclipped);
}

// Over a running game the depth buffer still holds the world.
void _Window::FillRect(uint32_t color, const MenuRect& rect) const {
    if (!Ghw::GetDevice()) return;
    const MenuRect pixels = scale_.ToScreen(ToScreenRect(rect));
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), MODE_OVER_ALL);
    Ghw::SetColor(color);
    Ghw::DrawQuad({0, 0, 1, 1}, {static_cast<float>(pixels.left), static_cast<float>(pixels.top),
                                 static_cast<float>(pixels.right), static_cast<float>(pixels.bottom)});
}

void _Window::DrawStateImage(const AppearanceState& state, const MenuRect& rect) const {
    ImageCache_Draw(state.image, ToScreenRect(rect), scale_, MENU_FULL_BRIGHTNESS, state.image_frame);
}

void _Window::DrawOutline(uint32_t color, const MenuRect& rect) const {
    if (!Ghw::GetDevice()) return;
    const auto [left, top, right, bottom] = scale_.ToScreen(ToScreenRect(rect));
    Ghw::SetColor(color);
    Ghw::DrawLineXY(left, top, right - 1, top);
    if (bottom <= top) return;
    Ghw::LineToXY(right - 1, bottom - 1);
    Ghw::LineToXY(left, bottom - 1);
    Ghw::LineToXY(left, top);
}

void _Window::FireCustomDraw() { FireEvent(EVENT_CUSTOM_DRAW, RectEvent{AsEvent(), scale_.ToScreen(GetScreenRect())}); }

void _Window::DrawAppearance(const AppearanceState& state, const MenuRect& rect) {
    if (state.kinds & APPEAR_COLOR) FillRect(state.fill_color, rect);
    if (state.kinds & APPEAR_IMAGE) DrawStateImage(state, rect);
    if (state.kinds & APPEAR_OUTLINE) DrawOutline(state.outline_color, rect);
    if (state.kinds & APPEAR_CUSTOM) FireCustomDraw();
}

void _Window::DrawFrame() const {
    const WindowFrame* frame = draw_frame_ ? FindFrame() : nullptr;
    if (frame) frame->Draw(menu_->ScaleRectToScreen(GetScreenRect()), scale_);
}

void _Window::DrawBackground(WindowState state) {
    DrawFrame();
    if (state != STATE_NONE) DrawAppearance(appearance_.states[state], rect_);
}

MenuTextStyle _Window::GetTextStyle(WindowState state, uint32_t flags) const {
    const MenuFont& font = GetFont();
    return {font.handle, font.colors.Of(state), scale_, flags};
}

void _Window::DrawChildren() {
    for (size_t i = 0; i < children_.size(); ++i) children_[i]->Draw();
}

// Unlike its subclasses, a plain window has its frame over its appearance.
void _Window::Draw() {
    if (!visible_) return;
    if (modal_ && mnu_Windows.modal != this) {
        RaiseToTop();
        SetModal();
    }
    ApplyClip();
    if (drawn_state_ != STATE_NONE) DrawAppearance(appearance_.states[drawn_state_], rect_);
    DrawFrame();
    RestoreClip();
    DrawChildren();
}
