#include "hud/map/rings.h"
#include "game/game.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "hud/map/icons.h"
#include "hud/markers.h"
#include "hud/overlays/blips.h"
#include "hud/subject.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cmath>

static constexpr float POINTER_UNITS = 11;   // half of its icon

static WaypointCue waypointCue;

static float Sin(Angle a) { return static_cast<float>(math_Sin(a)) / MATRIX_ONE; }
static float Cos(Angle a) { return static_cast<float>(math_Cos(a)) / MATRIX_ONE; }

// Directions on the screen count anticlockwise from the right: a quarter turn is up.
static GhwPointF Towards(GhwPointF from, Angle direction, float distance) {
    return {from.x + Cos(direction) * distance, from.y - Sin(direction) * distance};
}
static float Distance(GhwPointF a, GhwPointF b) { return std::hypot(a.x - b.x, a.y - b.y); }

// --- Pointers

static uint32_t Doubled(uint32_t colour) {
    uint32_t out = 0xFF000000;
    for (int shift : {0, 8, 16}) out |= std::min((colour >> shift & 255) * 2, 255u) << shift;
    return out;
}

static void OfferLabel(MapPointerLabel* label, Angle direction, Fixed distance, GhwPointF place) {
    auto degrees = static_cast<int>(static_cast<uint32_t>(direction - 90 * ANGLE_DEGREE) / ANGLE_DEGREE);
    if (degrees > 180) degrees = 360 - degrees;
    if (degrees >= label->best_degrees) return;
    *label = {degrees, distance, {static_cast<int>(std::floor(place.x)), static_cast<int>(std::floor(place.y))}};
}

void hud_DrawMapPointer(const MapPointer& p, MapViewRequest* request) {
    float size = hud_UnitsToPixels(POINTER_UNITS), reach = hud_Map.radius - size;
    Angle direction = hud_MapBearing(request->centre, p.target) - hud_Map.rotation;
    GhwPointF middle = hud_MapPoint(request->centre), at = hud_MapPoint(p.target);
    bool inside = Distance(at, middle) < reach;
    float used = inside ? 0.75f * size : size;
    if (!inside) at = Towards(middle, direction, reach);

    if (p.parts & POINTER_LINE) hud_AddMapLine(middle, at, Doubled(p.colour));
    uint32_t colour = inside && (game_StepTicks & 0x20) ? hud_HalfBright(p.colour) : p.colour;
    if (p.parts & (inside ? POINTER_INSIDE : POINTER_OUTSIDE))
        hud_AddMapIcon(at, used, used, ANGLE_QUARTER - direction, colour, inside ? BLIP_WAYPOINT : BLIP_ARROW);

    FixedVec way = p.target - request->centre;
    OfferLabel(&request->waypoint, direction, std::max(math_Length2D(way.x, way.y) - p.offset, 0),
               Towards(middle, direction, hud_Map.radius + size / 2 + used));
}

MapTargetLabel hud_DrawMapTarget(const MapViewRequest* request) {
    constexpr int WIDEST_DEGREES = 34;
    MapTargetLabel label{{.best_degrees = WIDEST_DEGREES}};
    const HudTargetInfo& target = hud_GetTargetInfo();
    const DCB* object = target.object;
    if (target.ticks == 0 || !object->item) return label;
    bool wantsRide = object->info_mode == INFO_WANTS_RIDE;
    if (wantsRide && !hud_Subject.Drives()) return label;

    int alpha = hud_FadeAlpha(target.ticks);
    uint32_t colour = wantsRide ? COLOUR_TEAM_1 : COLOUR_WHITE;
    FixedVec position = target.friendly && !(object->flags & DCB_HIDDEN) ? object->pose.position : target.position;
    float size = hud_UnitsToPixels(POINTER_UNITS), reach = hud_Map.radius - size;
    if (!request || Distance(hud_MapPoint(position), hud_MapPoint(request->reference)) < reach) {
        if (alpha == 255 && (game_WorldTicks & 0x20)) colour = hud_HalfBright(colour);
        if (!wantsRide && !target.friendly) hud_DrawMapIcon(position, 0, alpha, colour, BLIP_TARGET, size);
        return label;
    }
    if (wantsRide && obj_IsVehicle(object->parent)) return label;

    Angle direction = hud_MapBearing(request->reference, position) - hud_Map.rotation;
    GhwPointF from = hud_MapPoint(request->reference), at = Towards(from, direction, reach);
    label.colour = hud_WithAlpha(colour, alpha / 2);
    hud_AddMapLine(from, at, label.colour);
    hud_AddMapIcon(at, size, size, ANGLE_QUARTER - direction, label.colour, BLIP_ARROW);
    FixedVec way = position - request->reference;
    OfferLabel(&label, direction, math_Length2D(way.x, way.y), Towards(from, direction, hud_Map.radius + 1.5f * size));
    return label;
}

void hud_UpdateAglColour() {
    constexpr Fixed SAME_LEVEL = 2 * FIXED_ONE;
    if (!hud_Subject.waypoint) return;
    Fixed above = hud_Subject.waypoint->pose.position.z - player_Local->pose.position.z;
    waypointCue = above < -SAME_LEVEL   ? WaypointCue{0xFF20407F, WAYPOINT_BELOW}
                  : above <= SAME_LEVEL ? WaypointCue{0xFF007000, WAYPOINT_LEVEL}
                                        : WaypointCue{0xFF7F5000, WAYPOINT_ABOVE};
}

const WaypointCue& hud_GetWaypointCue() { return waypointCue; }

// --- Rings

// A picture over the map, a quarter wider than it, turned anticlockwise. The map's rim lies at 0.36 from its middle.
static void DrawRingPicture(const HudImage& picture, Angle turn, uint32_t colour) {
    constexpr float SIZE = 1.25f, TEXTURE_REACH = 0.45f;
    if (!picture.material) return;
    float half = SIZE * hud_Map.radius, c = Cos(turn) * TEXTURE_REACH, s = Sin(turn) * TEXTURE_REACH;
    GhwVertex2D strip[4];
    for (int i = 0; i < 4; ++i) {
        float x = i & 1 ? 1 : -1, y = i & 2 ? 1 : -1;
        strip[i] = hud_Vertex(hud_Map.middle.x + x * half, hud_Map.middle.y + y * half, colour, 0.5f,
                              0.5f + x * c - y * s, 0.5f + x * s + y * c);
    }
    Ghw::SelectMaterial(picture.material, HUD_OVER_ALL | MODE_CLAMP0);
    Ghw::DrawPrimitive(PT_TRIANGLESTRIP, strip, 4);
}

void hud_DrawCompassRing(Angle rotation) {
    DrawRingPicture(hud_Textures.compass, ANGLE_QUARTER - rotation, COLOUR_WHITE);
}

static bool InMarkerBlink() { return game_TickCount & 0x8; }

void hud_DrawDamageSlices() {
    if (!InMarkerBlink()) return;
    auto slice = [](const HudImage& picture, int degrees, bool hurt, bool nearMiss) {
        if (hurt || nearMiss) DrawRingPicture(picture, degrees * ANGLE_DEGREE, hurt ? 0xFFFF2020 : 0xFF808020);
    };
    const HudMarkerSectors& s = hud_GetMarkerSectors();
    for (int i = 0; i < WIDE_SECTORS; ++i) slice(hud_Textures.wide_slice, 30 * i - 60, s.hurt[i], s.near_miss[i]);
    for (int i = 0; i < FINE_SECTORS; ++i)
        slice(hud_Textures.fine_slice, 15 * i - 75, s.sniper_hurt[i], s.sniper_near_miss[i]);
}

enum ThreatLevel { THREAT_NONE, THREAT_CONTACT, THREAT_DANGER };

static std::array<ThreatLevel, WIDE_SECTORS> FindThreats(const FixedPose& viewer) {
    std::array<ThreatLevel, WIDE_SECTORS> levels = {};
    auto sectorOf = [&](FixedVec at) { return static_cast<size_t>(hud_SectorOf(at, viewer, WIDE_SECTORS)); };
    for (const DCB* contact : hud_Subject.contacts) levels[sectorOf(contact->pose.position)] = THREAT_CONTACT;
    for (const HudTrackedObject& missile : hud_GetTrackedObjects()) levels[sectorOf(missile.position)] = THREAT_DANGER;
    if (InMarkerBlink() && !(game_Match.mpattrib & RULE_NO_TRACERS))
        for (size_t i = 0; i < WIDE_SECTORS; ++i)
            if (hud_GetMarkerSectors().hurt[i]) levels[i] = THREAT_DANGER;
    return levels;
}

// Each sector is a band with a glow on both sides: five spokes of four vertices.
void hud_DrawThreatRing(GhwPointF middle, float radius, const FixedPose& viewer) {
    static constexpr struct {
        uint32_t glow, band;
    } COLOURS[] = {{0x000F0F0F, 0x807F7F7F}, {0x000F0F0F, 0xFFD0D000}, {0x00800F0F, 0xFFFF4040}};
    constexpr int SPOKES = 5;
    float inner = radius - hud_UnitsToPixels(2);
    std::vector<GhwVertex2D> vertices;
    std::vector<uint16_t> indices;
    Angle start = 0x0ACAA800;
    for (ThreatLevel level : FindThreats(viewer)) {
        auto [glow, band] = COLOURS[level];
        float spread = 1 + 2 * static_cast<float>(level);
        for (int spoke = 0; spoke < SPOKES; ++spoke) {
            int first = static_cast<int>(vertices.size());
            for (auto [distance, colour] :
                 {std::pair{inner - spread, glow}, {inner, band}, {radius, band}, {radius + spread, glow}}) {
                GhwPointF at = Towards(middle, start + spoke * 0x5555400, distance);
                vertices.push_back(hud_Vertex(at.x, at.y, colour, 0.1f));
            }
            for (int k = 0; spoke > 0 && k < 3; ++k)
                for (int corner : {-4, -3, 0, 0, -3, 1}) indices.push_back(static_cast<uint16_t>(first + k + corner));
        }
        start += 0x15555000;
    }
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_BLENDED), HUD_OVER_ALL);
    Ghw::DrawIndexedPrimitive(PT_TRIANGLELIST, vertices.data(), static_cast<int>(vertices.size()), indices.data(),
                              static_cast<int>(indices.size()));
}
