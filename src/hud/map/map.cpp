#include "hud/map/map.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "gfx/system/gsys.h"
#include "hud/elements/elements.h"
#include "hud/map/grid.h"
#include "hud/map/icons.h"
#include "hud/map/rings.h"
#include "hud/markers.h"
#include "hud/overlays/blips.h"
#include "hud/subject.h"
#include "net/client/client.h"
#include "net/client/world/takeovers.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/places.h"
#include "worldrender/terrain/draw/map.h"
#include <cmath>
#include <numbers>

static constexpr uint32_t GROUND_COLOUR = 0x606060, NAME_COLOUR = 0x9F9F9F;

static float F(int value) { return static_cast<float>(value); }
static float NameBelow() { return hud_SignPixels(10); }

// --- The ground and its mask

// Depth cuts the map: all of its box lies very near, then its disc very far.
static void DrawMask() {
    constexpr int SEGMENTS = 32;
    constexpr float NEAR = 0.1f, FAR = 0.999996f;
    const MapCanvas& m = hud_Map;
    GhwVertex2D box[4], disc[SEGMENTS + 2] = {hud_Vertex(m.middle.x, m.middle.y, 0, FAR)};
    for (int i = 0; i < 4; ++i)
        box[i] =
            hud_Vertex(i & 1 ? m.box.right + 1 : m.box.left - 1, i & 2 ? m.box.bottom + 1 : m.box.top - 1, 0, NEAR);
    for (int i = 0; i <= SEGMENTS; ++i) {
        float angle = 2 * std::numbers::pi_v<float> * F(i) / SEGMENTS;
        disc[i + 1] =
            hud_Vertex(m.middle.x + m.radius * std::cos(angle), m.middle.y + m.radius * std::sin(angle), 0, FAR);
    }
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), MODE_NO_DEPTH_TEST | MODE_NO_CULL);
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, box, 4);
    Ghw::DrawPrimitive(PT_TRIANGLEFAN, disc, SEGMENTS + 2);
}

// The viewport keeps every layer within the box, until EndMap.
static void BeginMap(ScreenRect pixels, FixedVec centre, Angle rotation, float metresPerPixel, uint32_t flags) {
    bool round = flags & LAYER_ROUND;
    int width = pixels.right - pixels.left, height = pixels.bottom - pixels.top;
    hud_Map = {.box = {F(pixels.left), F(pixels.top), F(pixels.right), F(pixels.bottom)},
               .middle = {F(pixels.left + width / 2), F(pixels.top + height / 2)},
               .radius = F(std::min(width, height) / 2) - (round ? hud_UnitsToPixels(2) : 0),
               .rotation = rotation + hud_MapRotationOffset(),
               .masked = round && (flags & LAYER_MASK)};
    gsys_SetViewport(pixels.left, pixels.top, width, height);
    if (hud_Map.masked) DrawMask();
    polytrn_DrawMapTerrain({centre, hud_Map.box, metresPerPixel, hud_Map.rotation, hud_Map.masked, GROUND_COLOUR});
}

static void EndMap(const GpuViewport& before) {
    hud_FlushMapBatch();
    hud_Map.masked = false;
    gsys_SetViewport(before.x, before.y, before.width, before.height);
    Ghw::SetClipBounds(0, 0, F(scr_Main.width), F(scr_Main.height));
}

// --- Takeover points

static std::vector<const DCB*> InsertionPoints() {
    std::vector<const DCB*> points;
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n)
        if (const DCB* point = dcb_GetInsertionPoint(n); point->item && blip_FindByObject(point))
            points.push_back(point);
    return points;
}

static bool DrawPointPointers(MapViewRequest* request) {
    std::vector<const DCB*> points = hud_ShownTakeoverPoints();
    for (const DCB* point : points)
        hud_DrawMapPointer(
            {point->pose.position, blip_TeamColour(point->team), POINTER_OUTSIDE, point->zone_radius * FIXED_ONE},
            request);
    return !points.empty();
}

static void DrawPointLinks(int alpha) {
    std::vector<const DCB*> points = InsertionPoints();
    for (const DCB* a : points)
        for (const DCB* b : points)
            if (a->zone && hud_ZoneNumber(b) == hud_ZoneNumber(a) + 1)
                hud_AddMapLine(hud_MapPoint(a->pose.position), hud_MapPoint(b->pose.position),
                               hud_WithAlpha(COLOUR_WHITE, alpha));
}

static void DrawPointLetter(const DCB* point, uint32_t colour) {
    GhwPointF at = hud_MapPoint(point->pose.position);
    hud_DrawMapText({at.x, at.y - F(font_CharHeight('A', text_Fonts.bold)) / 2}, hud_PointLetter(point), colour,
                    text_Fonts.bold);
}

static void DrawName(const DCB* object, const std::string& name, int alpha) {
    GhwPointF at = hud_MapPoint(object->pose.position);
    hud_DrawMapName({at.x, at.y + NameBelow()}, name, hud_WithAlpha(NAME_COLOUR, alpha), text_Fonts.bold);
}

// --- The layers

static int MarkHalfSize() { return static_cast<int>(hud_SignPixels(6)); }

ScreenRect hud_GetMapMarkLabel(const MarkerDcb& mark) {
    GhwPointF at = hud_MapPoint(mark.pose.position);
    int x = static_cast<int>(at.x), y = static_cast<int>(at.y);
    int width = font_TextWidth(text_Literal(mark.name).c_str(), text_Fonts.bold);
    return {x, y, x + MarkHalfSize() + width, y + font_CharHeight('A', text_Fonts.bold)};
}

// Team mates have written the names.
static void DrawMarkName(const MarkerDcb& mark, int alpha) {
    ScreenRect at = hud_GetMapMarkLabel(mark);
    font_DrawTextAlpha(text_Fonts.bold, at.left + MarkHalfSize(), at.top, text_Literal(mark.name).c_str(),
                       hud_WithAlpha(NAME_COLOUR, alpha));
}

static void DrawMarkers(const MapViewRequest& r) {
    for (const MarkerDcb& marker : dcb_Markers()) {
        int id = marker.item ? marker.item->id : 0;
        if (id == ITEM_ID_ZONE && (r.flags & LAYER_ZONE_DOTS)) hud_DrawMapZoneDot(&marker);
        bool named = id == ITEM_ID_PLACE_NAME && marker.location >= 0 && marker.location < mission_LocationCount;
        if (named && (r.flags & LAYER_PLACE_NAMES))
            DrawName(&marker, mission_LocationNames[marker.location], r.label_alpha);
    }
    for (const MarkerDcb& mark : dcb_Waypoints())
        if (mark.item && (r.flags & LAYER_MARKS))
            hud_DrawMapIcon(mark.pose.position, /*turn=*/0, r.label_alpha, PICTURE_WHITE, BLIP_WAYPOINT,
                            F(MarkHalfSize()));
    hud_FlushMapBatch();
    for (const MarkerDcb& mark : dcb_Waypoints())
        if (mark.item && (r.flags & LAYER_MARK_NAMES)) DrawMarkName(mark, r.label_alpha);
}

static const DCB* ShownWaypoint() { return hud_GetWaypointsShown() ? hud_Subject.waypoint : nullptr; }

static void DrawWaypointPointer(MapViewRequest* r, bool pointsAtZones) {
    const DCB* waypoint = ShownWaypoint();
    bool byHeight = (r->flags & LAYER_WAYPOINT_BY_HEIGHT) && !pointsAtZones && hud_IsFlashLit(FLASH_WAYPOINT);
    bool plain = (r->flags & LAYER_WAYPOINT) && hud_IsFlashLit(FLASH_WAYPOINT_POINTER);
    if (!waypoint || (!byHeight && !plain)) return;
    uint32_t colour = byHeight ? hud_GetWaypointCue().colour : hud_HalfBright(hud_GetTextColour());
    hud_DrawMapPointer({waypoint->pose.position, colour}, r);
}

static MapTargetLabel DrawLayers(MapViewRequest* r) {
    uint32_t flags = r->flags;
    // A map that one moves names what lies in its middle; the others, where the player is.
    FixedVec named = r->mode == MAP_IN_RECTANGLE ? r->centre : r->reference;
    if ((flags & LAYER_GRID) && r->mode != MAP_TURNING_BOX)
        hud_DrawMapGrid(r->centre, named, r->grid_alpha, r->label_alpha);
    if (flags & LAYER_BLIPS) blip_DrawAll(255);
    bool pointsAtZones = (flags & LAYER_POINT_POINTERS) && DrawPointPointers(r);
    if ((flags & LAYER_POINT_LINKS) && game_Start.game_type == GAMETYPE_AAS) DrawPointLinks(r->label_alpha);
    for (const DCB* point : InsertionPoints()) {
        if (flags & LAYER_POINT_NAMES)
            DrawName(point, point->zone ? hud_PointName(point) : hud_PointLetter(point), 255);
        if (flags & LAYER_POINT_LETTERS) DrawPointLetter(point, hud_TeamColour(point->team));
    }
    DrawMarkers(*r);
    if (flags & LAYER_PEOPLE) hud_DrawMapPeople(r->people_alpha, flags & LAYER_PEOPLE_NAMES);
    MapTargetLabel target = flags & LAYER_TARGET ? hud_DrawMapTarget(r) : MapTargetLabel{};
    DrawWaypointPointer(r, pointsAtZones);
    return target;
}

// --- Round about it

static void DrawRings(const MapViewRequest& r) {
    if (r.flags & LAYER_THREATS) {
        FixedPose viewer{r.reference, r.rotation};
        hud_AgeDirMarkers(game_TickCount, viewer);
        hud_DrawDamageSlices();
        hud_DrawThreatRing(hud_Map.middle, hud_Map.radius - hud_UnitsToPixels(4), viewer);
    }
    hud_DrawCompassRing(r.rotation);
}

static void DrawWaypointLevel(const MapViewRequest& r) {
    constexpr int SIZE = 16;
    const WaypointCue& cue = hud_GetWaypointCue();
    int raised = cue.level == WAYPOINT_ABOVE ? SIZE : cue.level == WAYPOINT_BELOW ? -SIZE : 0;
    int top = (r.box.top + r.box.bottom - SIZE) / 2 - raised;
    hud_DrawStripFrame(hud_Textures.waypoint_levels, {r.box.left - SIZE, top, r.box.left, top + SIZE}, cue.level,
                       cue.colour);
}

static void DrawDistance(const MapPointerLabel& label, const char* format, uint32_t colour) {
    if (label.distance == 0) return;
    int y = label.pixel.y - font_CharHeight('0', text_Fonts.bold) / 2;
    font_DrawTextCentredAlpha(text_Fonts.bold, label.pixel.x, y,
                              hud_FormatDistance(label.distance / FIXED_ONE, format).c_str(), colour);
}

void hud_DrawMap(MapViewRequest* r) {
    ScreenRect pixels = r->in_pixels ? r->box : hud_ToPixels(r->box);
    if (r->flags & LAYER_SQUARE) {
        int height = pixels.bottom - pixels.top;
        pixels.left = (pixels.left + pixels.right - height) / 2;
        pixels.right = pixels.left + height;
    }
    if (pixels.right <= pixels.left || pixels.bottom <= pixels.top || r->range <= 0) return;
    r->waypoint = {};

    GpuViewport before = gsys_State.viewport;
    BeginMap(pixels, r->centre, r->rotation, r->range * MAP_METRES_ACROSS / F(pixels.right - pixels.left), r->flags);
    MapTargetLabel target = hud_Textures.map_icons ? DrawLayers(r) : MapTargetLabel{};
    EndMap(before);

    bool round = r->flags & LAYER_ROUND;
    if (round && (r->flags & LAYER_COMPASS)) DrawRings(*r);
    if ((r->flags & LAYER_WAYPOINT_LEVEL) && ShownWaypoint()) DrawWaypointLevel(*r);
    if (const HudTextPlace& at = hud_Layout.map_reference; round && !(r->flags & LAYER_GRID) && !at.hide)
        hud_DrawText({at.x, at.y}, hud_FormatGridReference(r->reference), hud_Font, hud_GetTextColour(), ALIGN_RIGHT);
    if ((r->flags & LAYER_WAYPOINT_DISTANCE) && !hud_Layout.hide_map_distance)
        DrawDistance(r->waypoint, "%03dm", hud_GetTextColour());
    DrawDistance(target, "%dm", target.colour);
}

// --- The maps

void hud_DrawCornerMap() {
    constexpr uint32_t LAYERS = LAYER_MASK | LAYER_BLIPS | LAYER_POINT_POINTERS | LAYER_POINT_LETTERS |
                                LAYER_ZONE_DOTS | LAYER_PEOPLE | LAYER_COMPASS | LAYER_WAYPOINT |
                                LAYER_WAYPOINT_BY_HEIGHT | LAYER_ROUND | LAYER_THREATS | LAYER_SQUARE |
                                LAYER_WAYPOINT_DISTANCE | LAYER_TARGET;
    const FixedPose& pose = hud_Subject.pose;
    MapViewRequest request{LAYERS, pose.position, pose.position, hud_Layout.corner_map, pose.yaw};
    hud_DrawMap(&request);
}

static uint32_t LayersOf(const MapViewSetting& s) {
    uint32_t flags = LAYER_MASK | LAYER_BLIPS | LAYER_POINT_POINTERS | LAYER_ZONE_DOTS | LAYER_PEOPLE |
                     LAYER_WAYPOINT_BY_HEIGHT | LAYER_PEOPLE_NAMES | LAYER_POINT_LINKS | LAYER_TARGET;
    if (s.grid) flags |= LAYER_GRID;
    if (s.marks) flags |= LAYER_MARKS;
    if (s.all_names) flags |= LAYER_PLACE_NAMES | LAYER_POINT_NAMES;
    if (s.all_names && s.marks) flags |= LAYER_MARK_NAMES;
    if (s.mode == MAP_TURNING_BOX || s.mode == MAP_BOX) flags |= LAYER_SQUARE;
    return flags;
}

static ScreenRect BoxOf(const MapViewSetting& s) {
    if (s.mode == MAP_FULL_SCREEN) return {0, 0, HUD_WIDTH - 1, HUD_HEIGHT - 1};
    if (s.mode != MAP_IN_RECTANGLE) return {20, 20, 419, 419};
    return s.box;
}

void hud_DrawMapView(const MapViewSetting* setting) {
    if (!player_Local) return;
    sim_FillHudSubjectState(&hud_Subject, player_Local);   // not every view has a HUD, which would have done it
    MapViewSetting s = setting ? *setting : MapViewSetting{.mode = game_Options.map_view};
    const FixedPose& pose = hud_Subject.pose;
    bool inMenu = s.mode == MAP_IN_RECTANGLE;
    MapViewRequest request{.flags = LayersOf(s),
                           .centre = s.use_centre ? s.centre : pose.position,
                           .reference = pose.position,
                           .box = BoxOf(s),
                           .rotation = s.mode == MAP_TURNING_BOX ? pose.yaw : NORTH_UP,
                           .mode = s.mode,
                           .grid_alpha = inMenu ? 128 : 64,
                           .people_alpha = inMenu ? 255 : 96,
                           .label_alpha = inMenu ? 255 : 128,
                           .range = s.use_range ? s.range : MAP_VIEW_RANGE,
                           .in_pixels = inMenu && s.in_pixels};
    if (MapArea area = hud_FindGameArea(); area && !s.use_centre && !s.use_range) {
        ScreenRect pixels = hud_ToPixels(request.box);
        int height = pixels.bottom - pixels.top;
        if (s.mode != MAP_TURNING_BOX) request.centre = area.middle;
        request.range = area.RangeFor(request.flags & LAYER_SQUARE ? height : pixels.right - pixels.left, height);
    }
    hud_DrawMap(&request);
}

bool hud_MapCoversView() { return game_Options.map_view == MAP_FULL_SCREEN && !(player_Local->flags & DCB_DEAD); }

// Under the letter of an own point: how long one would wait there, and with how many.
static void DrawSpawnQueue(const DCB* point, uint32_t colour) {
    GhwPointF at = hud_MapPoint(point->pose.position);
    float line = F(font_CharHeight('0', text_Fonts.plain));
    for (const ClientSpawnGroup& group : client_State.spawn_groups) {
        if (group.point != point) continue;
        if (group.wait) hud_DrawMapText({at.x, at.y - NameBelow() - line}, std::to_string(group.wait), colour);
        hud_DrawMapText({at.x, at.y + NameBelow()}, text_Format("%d/%d", group.waiting, SPAWN_GROUP_MOST), colour);
    }
}

static void DrawSpawnPoint(const DCB* point) {
    constexpr uint32_t CHOSEN = 0xFFC8C814;
    hud_DrawMapObject(point, hud_MapTurnOf(point), 255);
    const TakeoverStatus* row = takeover_FindStatus(point);
    if (row && row->hold_progress < row->hold_target && game_Start.game_type != GAMETYPE_CAC) return;
    bool own = point->team == player_Local->team;
    uint32_t colour = point == client_State.own_spawn_point ? CHOSEN : hud_TeamColour(point->team);
    DrawPointLetter(point, own ? hud_Pulse(colour, game_WorldTicks) : colour);
    if (own) DrawSpawnQueue(point, colour);
}

void hud_DrawMapPanel(ScreenRect pixels, Fixed centreX, Fixed centreY, float metresPerPixel) {
    if (!player_Local || metresPerPixel <= 0) return;
    sim_FillHudSubjectState(&hud_Subject, player_Local);   // the HUD is not drawn for the dead
    GpuViewport before = gsys_State.viewport;
    BeginMap(pixels, {centreX, centreY, 0}, NORTH_UP, metresPerPixel, /*flags=*/0);
    blip_DrawAll(255);
    DrawMarkers({.flags = LAYER_ZONE_DOTS});
    hud_DrawMapPeople(255, /*names=*/false);
    hud_DrawMapTarget(nullptr);
    for (const DCB* point : InsertionPoints()) DrawSpawnPoint(point);
    uint32_t side = hud_TeamColour(player_Local->team);
    hud_DrawMapDot(player_Local->pose.position, 0, side, side, /*leastRadius=*/2);
    EndMap(before);
}
