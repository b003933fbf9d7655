#include "menu/screens/mapview.h"
#include "core/input/mouse.h"
#include "game/role.h"
#include "hud/map/grid.h"
#include "hud/map/map.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <cmath>

static constexpr float STEP_IN = 0.85f, STEP_OUT = 1.1764705f, DRAG_ZOOM_PER_UNIT = 1.005f;

static Fixed Truncate(double value) { return static_cast<Fixed>(std::clamp<double>(value, INT32_MIN, INT32_MAX)); }

void MapView::SetZoom(float wanted) { zoom = std::clamp(wanted, LEAST_ZOOM, MOST_ZOOM); }

void MapView::StepZoom(int direction) {
    if (direction) SetZoom(zoom * (direction > 0 ? STEP_IN : STEP_OUT));
}

bool MapView::ShowGameArea(const _Window& map) {
    MapArea area = hud_FindGameArea();
    if (!area) return false;
    MenuRect pixels = map.GetScale().ToScreen(map.GetScreenRect());
    *this = {};
    SetZoom(area.RangeFor(pixels.Width(), pixels.Height()));
    pan_x = area.middle.x - player_Local->pose.position.x;
    pan_y = area.middle.y - player_Local->pose.position.y;
    return true;
}

FixedVec MapView::Centre() const {
    if (!player_Local) return {};
    FixedVec player = player_Local->pose.position;
    return {player.x + pan_x, player.y + pan_y, 0};
}

float MapView::MetresPerPixel(const _Window& map) const {
    int width = map.GetScale().ToScreen(map.GetScreenRect()).Width();
    return zoom * MAP_METRES_ACROSS / static_cast<float>(std::max(width, 1));
}

// So many pixels to the right and down.
static FixedVec Way(const MapView& view, const _Window& map, float right, float down) {
    double step = view.MetresPerPixel(map) * double{FIXED_ONE};
    if (hud_MapRotationOffset()) step = -step;   // south is up
    return {Truncate(right * step), Truncate(-down * step), 0};
}

FixedVec MapView::WorldAt(const _Window& map, MenuPoint at) const {
    constexpr float HALF_UNIT = 0.5f;   // the pointer was somewhere in it
    MenuScale scale = map.GetScale();
    MenuRect pixels = scale.ToScreen(map.GetScreenRect());
    float right = (static_cast<float>(at.x) + HALF_UNIT) * scale.x - static_cast<float>(pixels.left + pixels.right) / 2;
    float down = (static_cast<float>(at.y) + HALF_UNIT) * scale.y - static_cast<float>(pixels.top + pixels.bottom) / 2;
    return Centre() + Way(*this, map, right, down);
}

static void Move(MapView* view, const MouseEventData& mouse) {
    auto dx = static_cast<float>(mouse.at.x - view->last_mouse.x);
    auto dy = static_cast<float>(mouse.at.y - view->last_mouse.y);
    if (view->panning && (mouse.buttons & BUTTON_LEFT)) {
        MenuScale scale = mouse.window->GetScale();
        FixedVec way = Way(*view, *mouse.window, dx * scale.x, dy * scale.y);
        view->pan_x -= way.x;
        view->pan_y -= way.y;
    } else if (view->zooming && (mouse.buttons & BUTTON_RIGHT)) {
        view->SetZoom(view->zoom * std::pow(DRAG_ZOOM_PER_UNIT, -dx));
    } else {
        view->panning = view->zooming = false;
    }
}

void MapView::OnMouse(MenuEvent event, const MouseEventData& mouse) {
    bool rightPress = event == EVENT_RIGHT_DOWN || event == EVENT_RIGHT_DOUBLE;
    if (mnu_IsLeftPress(event) || rightPress) {
        panning = !rightPress;
        zooming = rightPress;
    }
    if (event == EVENT_LEFT_UP) panning = false;
    if (event == EVENT_RIGHT_UP) zooming = false;
    if (event == EVENT_WHEEL && !zooming) StepZoom(mouse.wheel);
    if (event == EVENT_MOUSE_MOVE) Move(this, mouse);
    last_mouse = mouse.at;
}
