// The death screen's map.
#include "hud/map/map.h"
#include "game/role.h"
#include "menu/screens/death/death.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/seats/places.h"
#include <algorithm>
#include <cmath>

// Twenty metres in the world's fixed-point units.
static constexpr double PLAYER_MARGIN = 20 * FIXED_ONE;

MapView deathscr_Map;

struct Span {
    double low, high;

    double Length() const { return high - low; }
    double Middle() const { return (low + high) / 2; }
};
// The range from low to high, widened where needed to keep the player inside with the margin: 0 to
// 100 metres with the player at 90 becomes 0 to 110. Working in double keeps the margin from
// overflowing a Fixed.
static Span Holding(Fixed low, Fixed high, Fixed player) {
    return {std::min<double>(low, player - PLAYER_MARGIN), std::max<double>(high, player + PLAYER_MARGIN)};
}

static void FitInto(const MenuRect& window) {
    MapView& map = deathscr_Map;
    map = {};
    FixedVec low, high, player = player_Local->pose.position;
    dcb_GetInsertionDefaults(&low, &high);
    // Two zero corners are taken as no area at all, and the map keeps its default view.
    if (low == FixedVec{} && high == FixedVec{}) return;
    Span x = Holding(low.x, high.x, player.x), y = Holding(low.y, high.y, player.y);
    double metres = std::max(x.Length(), y.Length()) / FIXED_ONE;
    // The longer stretch is set against 0.4 of the window's longer side: 300 metres in 800 pixels
    // give 300 / 320 * 1.5, about 1.4. The 1 prevents a division by zero for an empty window.
    map.SetZoom(static_cast<float>(metres / (std::max({window.Width(), window.Height(), 1}) * 0.4) * 1.5));
    // The pan counts from the player. It is clamped before the cast, because converting a double
    // that does not fit is undefined.
    map.pan_x = static_cast<Fixed>(std::clamp<double>(x.Middle() - player.x, INT32_MIN, INT32_MAX));
    map.pan_y = static_cast<Fixed>(std::clamp<double>(y.Middle() - player.y, INT32_MIN, INT32_MAX));
}

void deathscr_FitMap() {
    if (const _Window* window = DEATH.Find("MAP"); window && deathscr_Map.ShowGameArea(*window)) return;
    if (_Window* shroud = DEATH.Find("DEATH_SHROUD")) FitInto(shroud->GetRect());
    // At the farthest zoom the map goes back to the player as its centre.
    if (deathscr_Map.zoom == MapView::MOST_ZOOM) deathscr_Map.pan_x = deathscr_Map.pan_y = 0;
}

static MapView pressed;   // as it was when the button went down

// Compares positions only, so zooming is no drag, nor is a move that ends exactly where it began.
bool deathscr_WasMapDragged() { return pressed.pan_x != deathscr_Map.pan_x || pressed.pan_y != deathscr_Map.pan_y; }

int deathscr_ClickedOnMap() {
    constexpr double NEAR_PIXELS = 24;
    const _Window* window = DEATH.Find("MAP");
    if (!window || deathscr_WasMapDragged()) return NO_SPAWN_POINT;
    FixedVec at = deathscr_Map.WorldAt(*window, deathscr_Map.last_mouse);
    // Starts as the limit and shrinks with each hit: at 2 metres per pixel, a point must be less
    // than 48 metres away. Of two equally near, the earlier in the list stays.
    double nearest = NEAR_PIXELS * deathscr_Map.MetresPerPixel(*window) * FIXED_ONE;
    int found = NO_SPAWN_POINT;
    for (int place : deathscr_ListPlaces()) {
        const DCB* point = dcb_GetInsertionPoint(place);
        if (!point) continue;
        FixedVec way = point->pose.position - at;
        double distance = std::hypot(way.x, way.y);
        if (distance < nearest) nearest = distance, found = place;
    }
    return found;
}

void deathscr_OnMap(MenuEvent event, const WindowEvent& data, int) {
    if (!player_Local) return;
    // The copy must be taken before OnMouse below can move the map, or a drag would look like a
    // click.
    if (mnu_IsLeftPress(event)) pressed = deathscr_Map;
    if (event == EVENT_CUSTOM_DRAW) {
        const MenuRect& pixels = data.As<RectEvent>().rect;
        FixedVec centre = deathscr_Map.Centre();
        hud_DrawMapPanel({pixels.left, pixels.top, pixels.right, pixels.bottom}, centre.x, centre.y,
                         deathscr_Map.MetresPerPixel(*data.window));
    }
    if (mnu_MaskOf(event) == HEAR_MOUSE) deathscr_Map.OnMouse(event, data.As<MouseEventData>());
}
