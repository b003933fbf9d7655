// The death screen's map: the left button drags it, the right one and the wheel zoom.
#include "hud/map/map.h"
#include "core/input/mouse.h"
#include "menu/screens/death/death.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/rules.h"
#include "world/objects/seats/places.h"
#include <algorithm>
#include <cmath>

static constexpr float LEAST_ZOOM = 0.1f, MOST_ZOOM = 10, FIRST_ZOOM = 4;
static constexpr float WHEEL_IN = 0.85f, WHEEL_OUT = 1.1764705f, DRAG_ZOOM_PER_UNIT = 1.005f;
static constexpr double PLAYER_MARGIN = 20 * FIXED_ONE;

SpawnMapView deathscr_Map;

static void SetZoom(float zoom) { deathscr_Map.zoom = std::clamp(zoom, LEAST_ZOOM, MOST_ZOOM); }

// For a map that is so many pixels or grid units wide.
static float MetresPerStep(int width) {
    return deathscr_Map.zoom * 65536 / (static_cast<float>(std::max(width, 1)) * 200);
}

static Fixed Truncate(double value) { return static_cast<Fixed>(std::clamp<double>(value, INT32_MIN, INT32_MAX)); }

struct Span {
    double low, high;

    double Length() const { return high - low; }
    double Middle() const { return (low + high) / 2; }
};
static Span Holding(Fixed low, Fixed high, Fixed player) {
    return {std::min<double>(low, player - PLAYER_MARGIN), std::max<double>(high, player + PLAYER_MARGIN)};
}

static void FitInto(const MenuRect& window) {
    SpawnMapView& map = deathscr_Map;
    map = {.zoom = FIRST_ZOOM};
    FixedVec low, high, player = player_Local->pose.position;
    dcb_GetInsertionDefaults(&low, &high);
    if (low == FixedVec{} && high == FixedVec{}) return;
    Span x = Holding(low.x, high.x, player.x), y = Holding(low.y, high.y, player.y);
    double metres = std::max(x.Length(), y.Length()) / FIXED_ONE;
    SetZoom(static_cast<float>(metres / (std::max({window.Width(), window.Height(), 1}) * 0.4) * 1.5));
    map.pan_x = Truncate(x.Middle() - player.x);
    map.pan_y = Truncate(y.Middle() - player.y);
}

void deathscr_FitMap() {
    if (_Window* shroud = DEATH.Find("DEATH_SHROUD")) FitInto(shroud->GetRect());
    if (deathscr_Map.zoom == MOST_ZOOM) deathscr_Map.pan_x = deathscr_Map.pan_y = 0;
}

static void Draw(const MenuRect& pixels) {
    FixedVec player = player_Local->pose.position;
    hud_DrawMapPanel({pixels.left, pixels.top, pixels.right, pixels.bottom}, player.x + deathscr_Map.pan_x,
                     player.y + deathscr_Map.pan_y, MetresPerStep(pixels.Width()));
}

static void OnMove(const MouseEventData& mouse) {
    SpawnMapView& map = deathscr_Map;
    int dx = mouse.at.x - map.last_mouse.x, dy = mouse.at.y - map.last_mouse.y;
    if (map.panning && (mouse.buttons & BUTTON_LEFT)) {
        double step = MetresPerStep(mouse.window->GetRect().Width()) * double{FIXED_ONE};
        MenuScale scale = mouse.window->GetScale();   // on a wide screen a unit is less high than wide
        map.pan_x += Truncate(-dx * step);
        map.pan_y += Truncate(dy * step * scale.y / scale.x);
    } else if (map.zooming && (mouse.buttons & BUTTON_RIGHT)) {
        SetZoom(map.zoom * std::pow(DRAG_ZOOM_PER_UNIT, static_cast<float>(-dx)));
    } else {
        map.panning = map.zooming = false;
    }
}

static void OnMouse(MenuEvent event, const MouseEventData& mouse) {
    SpawnMapView& map = deathscr_Map;
    bool rightPress = event == EVENT_RIGHT_DOWN || event == EVENT_RIGHT_DOUBLE;
    if (mnu_IsLeftPress(event) || rightPress) {
        map.panning = !rightPress;
        map.zooming = rightPress;
    }
    if (event == EVENT_LEFT_UP) map.panning = false;
    if (event == EVENT_RIGHT_UP) map.zooming = false;
    if (event == EVENT_WHEEL) SetZoom(map.zoom * (mouse.wheel > 0 ? WHEEL_IN : WHEEL_OUT));
    if (event == EVENT_MOUSE_MOVE) OnMove(mouse);
    map.last_mouse = mouse.at;
}

void deathscr_OnMap(MenuEvent event, const WindowEvent& data, int) {
    if (!player_Local) return;
    if (event == EVENT_CUSTOM_DRAW) Draw(data.As<RectEvent>().rect);
    if (mnu_MaskOf(event) == HEAR_MOUSE) OnMouse(event, data.As<MouseEventData>());
}
