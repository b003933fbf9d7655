// Vehicles on the HUD: who sits where, what can be boarded or used nearby, the signs over vehicle bays, and the screen
// in a cockpit.
#include "world/objects/seats/seats.h"
#include "combat/rounds/traces/traces.h"
#include "core/text/names.h"
#include "game/role.h"
#include "game/text/colours.h"
#include "game/text/gametext.h"
#include "hud/elements/elements.h"
#include "hud/overlays/blips.h"
#include "hud/subject.h"
#include "hud/toolkit/project.h"
#include "net/client/client.h"
#include "render/optics/optics.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include <algorithm>

static const HudSubjectState& s = hud_Subject;

static const DCB* Occupant(const DCB* object, int seat) {
    const VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (!vehicle) return nullptr;
    return seat >= SEAT_DRIVER ? vehicle->driver : dcb_FromHandle(vehicle->occupants[seat]);
}

static uint32_t HealthColour(const DCB* object) {
    return hud_Layout.health_colours[hud_HealthLevel(hud_HealthFraction(object))];
}

// --- The crew diagram

// An empty seat shows the key that takes it.
static void DrawSeat(HudPoint corner, const DCB* occupant, int key) {
    HudPoint size = {hud_Layout.seat_width, hud_Layout.seat_height};
    ScreenRect r = hud_ToPixels(ScreenRect{corner.x, corner.y, corner.x + size.x, corner.y + size.y});
    if (occupant) scr_FillRect(r.left, r.top, r.right, r.bottom, HealthColour(occupant));
    if (occupant && occupant != s.person) return;
    const FontHandle& font = text_Fonts.bold;
    font_DrawTextCentred(font, (r.left + r.right) / 2, (r.top + r.bottom - font_CharHeight('X', font)) / 2,
                         occupant ? "X" : std::to_string(key % 10).c_str(), COLOUR_WHITE);
}

void hud_DrawCrewDiagram() {
    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED];
    int count = dcb_FindSeatVehicle(objects, seats, s.person);
    const DCB* vehicle = obj_IsVehicle(s.vehicle) || !obj_IsVehicle(s.vehicle->parent) ? s.vehicle : s.vehicle->parent;
    const VehicleHudInfo* info = vehicle->item ? vehicle->item->hud : nullptr;
    if (!info || !info->diagram.material) return;
    HudPoint corner = hud_Layout.crew_diagram + hud_Layout.stances[s.stance].at;
    hud_DrawSpriteAt(corner, info->diagram, HealthColour(vehicle));

    for (int row = 0, gun = 0; row < count; ++row) {
        int seat = seats[row];
        if (seat == SEAT_GUNNER && gun == DIAGRAM_GUNS) continue;
        HudPoint at = seat == SEAT_DRIVER ? info->driver : seat == SEAT_GUNNER ? info->guns[gun++] : info->seats[seat];
        DrawSeat(corner + at, Occupant(objects[row], seat), row + 1);
    }
}

// --- What can be used

static void DrawPrompt(const DCB* object, int point, const std::string& text, const UseTarget& chosen) {
    constexpr Fixed RAISED = 0x3000, REACH = 4 * FIXED_ONE;
    const GpmUserpoint* userpoint = modelgpm_GetUserpoint(object->model, point);
    if (!userpoint) return;
    FixedMatrix matrix;
    FixedVec place;
    dcb_BuildMatrix(&matrix, object);
    math_TransformFixed(matrix, userpoint->position, &place);
    place.z += RAISED;
    FixedVec feet = s.person->pose.position;
    HudProjection at = hud_ProjectToScreen(hud_AsDrawn(object, place));
    // The key takes the chosen place from anywhere beside the hull, so its sign stays in the picture.
    bool isChosen = object == chosen.object && point == chosen.point;
    if (isChosen) {
        if (at.edges & EDGE_BEHIND) return;
        HudPoint least = hud_ToPixels(HudPoint{80, 30}), most = hud_ToPixels(HudPoint{944, 590});
        at.pixel = {std::clamp(at.pixel.x, least.x, most.x), std::clamp(at.pixel.y, least.y, most.y)};
    } else {
        bool near = math_Length(place - feet) <= REACH;
        if (!near || at.edges || !trace_IsPathClear(s.person, object, feet + s.person->eye_offset, place, /*lift=*/0))
            return;
    }

    uint32_t colour = isChosen ? hud_GetTextColour() : hud_HalfBright(hud_GetTextColour());
    int width, height;
    font_MeasureText(text.c_str(), text_Fonts.bold, &width, &height);
    auto [x, y] = at.pixel;
    hud_DrawOutline({x - width / 2 - 4, y - height / 2 - 1, x + width / 2 + 4, y + height / 2 + 1}, colour);
    font_DrawTextCentred(text_Fonts.bold, x, y - height / 2, text.c_str(), colour);
}

static bool OffersSeats(const DCB* object) {
    auto refuses = [](const DCB* o) { return obj_IsVehicle(o) && dcb_RefusesUser(o, s.person); };
    const DCB* parent = object->parent;
    bool onWreck = parent && parent->item && (parent->flags & DCB_DEAD) && (parent->item->attrib & ITEM_PLAYER_CONTROL);
    return !(object->flags & DCB_DEAD) && !refuses(object) && !onWreck && !refuses(parent);
}

static std::string SeatPrompt(const DCB* object, int seat) {
    if (seat < SEAT_DRIVER) return hud_Text("STROVER_SIT", "!sit");
    if (seat == SEAT_DRIVER) return hud_Text("STROVER_CONTROL", "!Control");
    const WeaponDef* weapon = object->gun.weapon;
    const char* own = weapon ? text_FindMissionOrGameString(weapon->attach_text) : nullptr;
    return own && *own ? own : hud_Text("STROVER_USEGUN", "!UseGun");
}

std::string hud_ArmoryWaitText() {
    int wait = client_State.waits.start_countdown ? 0 : client_State.waits.armory;
    return wait ? txt_Fill(hud_Text("STROVER_USEARMORYD", "!ArmoryDelay %d"), {wait}) : "";
}

static void DrawArmoryPrompts(const DCB* armory, const UseTarget& chosen) {
    std::string text = hud_ArmoryWaitText();
    if (text.empty()) text = hud_Text("STROVER_USEARMORY", "!UseArmory");
    for (int n = 1; const GpmUserpoint* point = modelgpm_GetUserpoint(armory->model, n); ++n)
        if (name_Same(point->name, "armory")) DrawPrompt(armory, n, text, chosen);
}

void hud_DrawUsePrompts() {
    bool atArmory = s.person->flags & DCB_AT_ARMORY;
    UseTarget chosen;
    if (s.person->mounted_on) return;   // the key has them leave now
    if (!dcb_FindUseTarget(s.person, &chosen, atArmory)) return;
    for (const DCB* object : std::span(s.person->nearby, static_cast<size_t>(s.person->nearby_count))) {
        if (!object->item || !object->model) continue;
        if (atArmory && (object->item->attrib & ITEM_ARMORY)) DrawArmoryPrompts(object, chosen);
        if (atArmory || !OffersSeats(object) || (render_IsViewingThroughOptics() && object != chosen.object)) continue;
        for (int seat = 0; seat < SEATS; ++seat)
            if (!Occupant(object, seat))
                DrawPrompt(object, object->item->seat_points[seat], SeatPrompt(object, seat), chosen);
    }
}

// --- Vehicle bays

// By what it offers: aircraft before cars, and those before boats.
static WorldMarkerStyle StyleOfBay(const ItemDef& bay) {
    bool cars = false, boats = false;
    for (int row = 0; row < SPAWNABLES_MOST; ++row) {
        const ItemDef* item = bay.vehicles >> row & 1 ? itm_Get(itm_FindById(itm_Spawnables[row].item_id)) : nullptr;
        if (!item) continue;
        VehicleFamily family = hud_FamilyOf(item);
        if (family == FAMILY_AIRCRAFT) return MARKER_HELICOPTER;
        (family == FAMILY_BOAT ? boats : cars) = true;
    }
    return boats && !cars ? MARKER_BOAT : MARKER_CAR;
}

void hud_DrawBlipMarkers() {
    constexpr Fixed FARTHEST = 150 * FIXED_ONE, NAMED = 60 * FIXED_ONE, ABOVE = 8 * FIXED_ONE;
    for (const MapBlip& blip : mapBlips) {
        const DCB* bay = blip_GetObject(blip);
        if (!bay || !(bay->item->attrib2 & ITEM2_VEHICLE_BAY) || (bay->team && bay->team != player_Local->team))
            continue;
        Fixed distance = math_Length(bay->pose.position - s.pose.position);
        if (distance > FARTHEST) continue;
        hud_DrawWorldMarker({.position = bay->pose.position + FixedVec{0, 0, ABOVE},
                             .style = StyleOfBay(*bay->item),
                             .colour = hud_WithAlpha(hud_TeamColour(bay->team), (FARTHEST - distance) * 17 / 0x20000),
                             .foot_label = distance < NAMED ? hud_Text("STROVER_VEHICLEBAY") : ""});
    }
}

// --- The cockpit's screen

void hud_DrawVehicleScreen() {
    constexpr float UPPER = 0.09375f, LOWER = 0.90625f;   // of the picture
    const VehicleHudInfo* info = s.vehicle && s.vehicle->item ? s.vehicle->item->hud : nullptr;
    if (!info || !info->screen.material || cam_View.mode == CAMERA_CHASE) return;
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, sim_GetDrawPose(s.vehicle));
    GhwVertex2D fan[4];
    for (int i = 0; i < 4; ++i) {
        FixedVec corner;
        math_TransformFixed(matrix, info->screen_corners[i], &corner);
        HudProjection at = hud_ProjectToScreen(corner);
        if (at.edges & EDGE_BEHIND) return;
        fan[i] = hud_Vertex(at.exact_x, at.exact_y, COLOUR_WHITE, 0.5f, i == 1 || i == 2, i < 2 ? UPPER : LOWER);
        fan[i].rhw = 1 / math_ToFloat(at.depth);
    }
    Ghw::SelectMaterial(info->screen.material, HUD_OVER_ALL);
    Ghw::DrawPrimitive(PT_TRIANGLEFAN, fan, 4);
}
