// The command map's maps. The player's waypoints are markers of the mission, so they go with it.
#include "combat/player/aim/goals.h"
#include "game/role.h"
#include "game/ticks.h"
#include "hud/map/batch.h"
#include "hud/map/map.h"
#include "menu/screens/cmap/cmap.h"
#include "menu/screens/mapview.h"
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/text/edit.h"
#include "net/client/client.h"
#include "net/client/fireteams.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <utility>

static constexpr int CLOSE_BUTTON_GAP = 5;   // pixels, to the waypoint's right

struct MapLook {
    MapView view;
    bool grid = true, waypoints = true, text = true;
    bool seen = false;   // in this mission
};
static MapLook look;
// Held only for comparison and not followed directly: HoveredWaypoint looks it up among the
// waypoints that exist now and gives null once it has gone.
static const MarkerDcb* hovered = nullptr;   // may have gone meanwhile
static FixedVec newWaypoint;                 // where the player has clicked, while they type its name

// Putting look back to its defaults also clears seen, so the next cmap_RefreshMaps fits the view
// to the game's area again.
void cmap_ResetMap() {
    look = {};
    hovered = nullptr;
}

// The pointers lead into the marker pool itself, so ask again when needed rather than keep the
// list. Without a local player it is empty.
std::vector<MarkerDcb*> cmap_GetWaypoints() {
    std::vector<MarkerDcb*> own;
    for (MarkerDcb& marker : dcb_Waypoints())
        if (marker.item && player_Local && marker.sender == player_Local) own.push_back(&marker);
    return own;
}

static MarkerDcb* HoveredWaypoint() {
    std::vector<MarkerDcb*> own = cmap_GetWaypoints();
    auto found = std::ranges::find(own, hovered);
    return found != own.end() ? *found : nullptr;
}

// ---- Drawing ----

// Through the place where the player stands, to the map's edges.
static void DrawCross(const MenuRect& map) {
    constexpr uint32_t TEAM_COLOURS[] = {0xFFA0A0A0, 0xFF4040FF, 0xFFFF4040};
    constexpr int ALPHA = 112;
    int team = player_Local->team;
    // Any team but 1 and 2 takes the first colour, which also keeps the index inside the table.
    uint32_t colour = hud_Pulse(TEAM_COLOURS[team == 1 || team == 2 ? team : 0], game_TickCount);
    GhwPointF at = hud_MapPoint(player_Local->pose.position);
    auto left = static_cast<float>(map.left), top = static_cast<float>(map.top);
    auto right = static_cast<float>(map.right), bottom = static_cast<float>(map.bottom);
    // Each line is tested by itself. When the map has been moved so that the player is beyond its
    // left edge but still level with it, only the horizontal line remains.
    if (at.y >= top && at.y < bottom) hud_FillRect({left, at.y, right, at.y + 1}, hud_WithAlpha(colour, ALPHA));
    if (at.x >= left && at.x < right) hud_FillRect({at.x, top, at.x + 1, bottom}, hud_WithAlpha(colour, ALPHA));
}

static void PlaceCloseButton(MenuScale scale) {
    _Window* button = CMAP.Find("USERWP_CLOSE");
    const MarkerDcb* waypoint = HoveredWaypoint();
    if (!button) return;
    if (waypoint) {
        // Labels are measured in screen pixels and windows are placed on the menu's grid, hence
        // the conversion. The button's right edge ends at the corner: with a label at 200 and a
        // scale of one to one, the corner is at 195 and a button 16 wide goes to 179.
        ScreenRect label = hud_GetMapMarkLabel(*waypoint);
        MenuPoint corner = scale.ToGrid(MenuPoint{label.left - CLOSE_BUTTON_GAP, label.top});
        button->MoveTo({corner.x - button->GetRect().Width(), corner.y});
    }
    // This runs with every drawing of the map, so the button also goes when its waypoint has been
    // deleted under a mouse that does not move.
    button->Show(waypoint != nullptr);
}

static void Draw(const _Window& window, const MenuRect& pixels) {
    constexpr uint32_t BEYOND_THE_GROUND = 0xFF000018;
    hud_FillRect({static_cast<float>(pixels.left), static_cast<float>(pixels.top), static_cast<float>(pixels.right),
                  static_cast<float>(pixels.bottom)},
                 BEYOND_THE_GROUND);
    // Centre and range come from the same view that turns clicks into world positions, so a new
    // waypoint lands where the player sees it.
    MapViewSetting setting{.mode = MAP_IN_RECTANGLE,
                           .grid = look.grid,
                           .marks = look.waypoints,
                           .all_names = look.text,
                           .use_centre = true,
                           .use_range = true,
                           .in_pixels = true,
                           .centre = look.view.Centre(),
                           .range = look.view.zoom,
                           .box = {pixels.left, pixels.top, pixels.right, pixels.bottom}};
    hud_DrawMapView(&setting);
    if (!client_State.choosing_insertion) DrawCross(pixels);
    PlaceCloseButton(window.GetScale());
}

// ---- New waypoints ----

static bool IsPlacing() {
    // The check box itself is the state; there is no flag beside it. StopPlacing ends the mode by
    // clearing the box.
    auto* check = CMAP.Find<_CheckWnd>("CREATE_WAYPOINTS");
    return check && check->GetCheck() == CHECK_ON;
}

// Shared by OK, Cancel and the opening of the screen. Clearing the text makes the next waypoint
// start with an empty name.
static void StopPlacing() {
    if (auto* check = CMAP.Find<_CheckWnd>("CREATE_WAYPOINTS")) check->SetCheck(CHECK_OFF);
    if (auto* name = CMAP.Find<_EditWnd>("WPNAME")) name->ClearText();
    CMAP.Hide("WAYPOINTNAME_DLG");
}

static void AskForName(const _Window& map, MenuPoint at) {
    _Window *dialog = CMAP.Find("WAYPOINTNAME_DLG"), *name = CMAP.Find("WPNAME");
    if (!dialog || !name) return;
    // The place must be kept now, because the press on OK that comes later carries no position on
    // the map. Another click on the map while the dialog is open replaces it.
    newWaypoint = look.view.WorldAt(map, at);
    MenuRect inside = map.GetScreenRect();
    int width = dialog->GetRect().Width(), height = dialog->GetRect().Height();
    // Centres the dialog on the click but keeps it between the map's sides: with a map from 100 to
    // 500, a dialog 200 wide and a click at 480, the wish is 380 and the result 300. The inner max
    // keeps the upper bound from falling below the lower one, which std::clamp does not allow,
    // when the dialog is wider than the map.
    int left = std::clamp(at.x - width / 2, inside.left, std::max(inside.right - width, inside.left));
    dialog->MoveTo({left, at.y - height / 2});
    dialog->Show(true);
    name->SetFocus();
}

// Enter goes by way of the OK button, so that a name is taken in one place only, OnNameOk. Other
// edit events are ignored.
static void OnNameEntered(MenuEvent event, const WindowEvent&, int) {
    _Window* ok = CMAP.Find("WPNAME_OK");
    if (event == EVENT_TEXT_ENTERED && ok) ok->Press();
}

static void OnNameOk(MenuEvent, const WindowEvent&, int) {
    auto* name = CMAP.Find<_EditWnd>("WPNAME");
    if (name && player_Local) {
        std::string text = name->GetText().substr(0, NAME_MOST);
        // The marker is made here first and only then sent. When none comes back, nothing is sent,
        // but the mode still ends below, so one tick of the box gives at most one waypoint.
        if (const MarkerDcb* made = player_ReceiveWaypoint(newWaypoint.x, newWaypoint.y, text, player_Local))
            client_SendWaypoint(NOBODY, made);
    }
    StopPlacing();
}

static void OnNameCancel(MenuEvent, const WindowEvent&, int) { StopPlacing(); }

// ---- ... and old ones ----

static void OnDeleteHovered(MenuEvent, const WindowEvent&, int) {
    // Looked up again at the press, since the waypoint may have gone after the mouse last moved.
    // The button is hidden at once and does not wait for the next drawing.
    if (MarkerDcb* waypoint = HoveredWaypoint()) client_SendWaypointDelete(waypoint);
    CMAP.Hide("USERWP_CLOSE");
}

static void OnDeleteAll(MenuEvent, const WindowEvent&, int) {
    // The loop runs over a list made beforehand, so it does not depend on what the deletions do to
    // the pool.
    for (MarkerDcb* waypoint : cmap_GetWaypoints()) client_SendWaypointDelete(waypoint);
}

// The button to the left of a name belongs to it, or one could never reach it.
static void FindHovered(MenuScale scale, MenuPoint at) {
    const _Window* button = CMAP.Find("USERWP_CLOSE");
    int buttonWidth = button ? scale.ToScreen(button->GetRect()).Width() : 0;
    MenuPoint pixel = scale.ToScreen(at);
    hovered = nullptr;
    for (const MarkerDcb* waypoint : cmap_GetWaypoints()) {
        ScreenRect label = hud_GetMapMarkLabel(*waypoint);
        // The box reaches over the gap and the button: a label from 200 with a button 16 pixels
        // wide is hit from 179 on. Where boxes overlap, the first waypoint in the pool's order
        // wins.
        MenuRect box{label.left - CLOSE_BUTTON_GAP - buttonWidth, label.top, label.right, label.bottom};
        if (!hovered && box.Contains(pixel)) hovered = waypoint;
    }
}

// ---- The screen ----

static void OnMouse(MenuEvent event, const MouseEventData& mouse) {
    // Once the player has WAYPOINTS_EACH of them, the press is no longer taken for a new one and
    // goes to the view like any other.
    bool places = mnu_IsLeftPress(event) && IsPlacing() && cmap_GetWaypoints().size() < WAYPOINTS_EACH;
    if (places) return AskForName(*mouse.window, mouse.at);
    look.view.OnMouse(event, mouse);
    // While the map is being moved or zoomed, the last hovered waypoint stays as it is.
    bool hovers = event == EVENT_MOUSE_MOVE && !look.view.panning && !look.view.zooming;
    if (hovers) FindHovered(mouse.window->GetScale(), mouse.at);
}

// Each event is read as the type that belongs to it, so the tests must come before the casts.
// Drawing needs the local player for the cross, hence the early return.
static void OnMap(MenuEvent event, const WindowEvent& data, int) {
    if (!player_Local) return;
    if (event == EVENT_CUSTOM_DRAW) Draw(*data.window, data.As<RectEvent>().rect);
    if (mnu_MaskOf(event) == HEAR_MOUSE) OnMouse(event, data.As<MouseEventData>());
}

static void OnZoom(MenuEvent, const WindowEvent&, int direction) { look.view.StepZoom(direction); }

// Both maps show the same, so each switch has a twin.
static constexpr struct {
    // Two check boxes, one for each map, and the member of MapLook that they share. cmap_SetupMaps
    // passes the row's index as the key, by which OnSwitch finds the row again.
    const char* windows[2];
    bool MapLook::*shown;
} SWITCHES[] = {{{"GRID", "ORDERS_GRID"}, &MapLook::grid},
                {{"WAYPOINTS", "ORDERS_WAYPOINTS"}, &MapLook::waypoints},
                {{"TEXT", "ORDERS_TEXT"}, &MapLook::text}};

void cmap_RefreshMaps() {
    for (const auto& each : SWITCHES)
        for (const char* window : each.windows)
            if (auto* check = CMAP.Find<_CheckWnd>(window)) check->SetCheck(look.*each.shown ? CHECK_ON : CHECK_OFF);
    // seen is set only when the MAP window was found. From then on the player's own position and
    // zoom are kept until cmap_ResetMap.
    if (const _Window* map = CMAP.Find("MAP"); map && !std::exchange(look.seen, true)) look.view.ShowGameArea(*map);
    StopPlacing();   // they may have left in the middle of it
}

static void OnSwitch(MenuEvent, const WindowEvent& data, int index) {
    auto* check = dynamic_cast<_CheckWnd*>(data.window);
    if (check) look.*SWITCHES[index].shown = check->GetCheck() == CHECK_ON;
    // The loop meets the pressed box too, which merely gets its own state back.
    for (const char* window : SWITCHES[index].windows)
        if (auto* twin = CMAP.Find<_CheckWnd>(window); twin && check) twin->SetCheck(check->GetCheck());
}

// Both maps share one close button. It is hidden and forgets its waypoint at the change, and is
// clipped to the new map so that it does not stick out over the edge. With a null name the old
// clipping stays.
void cmap_UseMap(const char* map) {
    _Window *button = CMAP.Find("USERWP_CLOSE"), *window = map ? CMAP.Find(map) : nullptr;
    hovered = nullptr;
    if (!button) return;
    button->Show(false);
    if (window) button->SetClipRect(window->GetScreenRect());
}

void cmap_SetupMaps() {
    for (const char* map : {"MAP", "ORDERS_MAP"}) CMAP.On(map, HEAR_DRAW | HEAR_MOUSE, OnMap);
    for (const char* button : {"ZOOMIN", "ORDERS_ZOOMIN"}) CMAP.On(button, HEAR_PRESS, OnZoom, /*key=*/1);
    for (const char* button : {"ZOOMOUT", "ORDERS_ZOOMOUT"}) CMAP.On(button, HEAR_PRESS, OnZoom, /*key=*/-1);
    for (int i = 0; i < std::ssize(SWITCHES); ++i)
        for (const char* window : SWITCHES[i].windows) CMAP.On(window, HEAR_PRESS, OnSwitch, i);
    CMAP.On("WPNAME", HEAR_EDIT, OnNameEntered);
    CMAP.On("WPNAME_OK", HEAR_PRESS, OnNameOk);
    CMAP.On("WPNAME_CANCEL", HEAR_PRESS, OnNameCancel);
    CMAP.On("CLEAR_WAYPOINTS", HEAR_PRESS, OnDeleteAll);
    CMAP.On("USERWP_CLOSE", HEAR_PRESS, OnDeleteHovered);
}
