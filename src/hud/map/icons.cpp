/*
 * Draws objects, zones and plain signs on the map that was begun last. An object passes through
 * two stages: hud_DrawMapObject chooses frame and colour, then hud_DrawMapObjectIcon settles size,
 * turn and visibility, and either adds one icon or hands a building over to its footprint. Callers
 * that have chosen frame and colour themselves, such as the blips, enter at the second stage.
 * Everything ends in the shared map batch, so it appears only when that is flushed.
 */
#include "hud/map/icons.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "hud/elements/elements.h"
#include "hud/map/footprints.h"
#include "hud/overlays/blips.h"
#include "hud/subject.h"
#include "net/client/client.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include "worldrender/terrain/draw/map.h"
#include <algorithm>

static constexpr uint32_t GREY = 0xFF707070, GUN_COLOUR = 0xFF907000, SUPPLY_COLOUR = 0xFF808000;
// IsFlashedOff compares these with an icon's colour in all 32 bits, so an icon flashes with its
// team only if it was given exactly this value.
static constexpr uint32_t FLASHING_TEAM_1 = 0xFF204080, FLASHING_TEAM_2 = 0xFF802020;
static constexpr float LEAST_HALF_SIZE = 6;   // for hud_SignPixels, as all least sizes here

// An alpha of 0 means opaque here, not invisible. Whoever wants nothing drawn must not call.
static uint32_t WithAlpha(uint32_t colour, int alpha) { return hud_WithAlpha(colour, alpha ? alpha : 255); }
// The mask removes the bit that each channel shifts into the next: 0xFF804020 becomes 0x7F402010.
static uint32_t Halved(uint32_t colour) { return colour >> 1 & 0x7F7F7F7F; }
// On for 32 ticks of the world, then off for 32.
static bool InSlowBlink() { return game_WorldTicks & 0x20; }
static float Metres(int metres) { return polytrn_MapDistance(metres * FIXED_ONE); }

// A neutral point that a side has begun to take blinks in that side's colour.
static bool IsBeingTaken(const DCB* object) {
    return object->team == 0 && (object->capture_team == 1 || object->capture_team == 2);
}

// The step from the simulated to the drawn position is added at the end, so the icon moves as
// smoothly as the object in view does.
GhwPointF hud_MapPointOfObject(const DCB* object) {
    FixedVec middle = object->pose.position;
    if (object->item->kind != KIND_PERSON) dcb_GetModelPoint(&middle, object);
    return hud_MapPoint(middle + sim_GetDrawPose(object).position - object->pose.position);
}

// Icons turn clockwise, so the yaw is subtracted: an object whose yaw equals the map's rotation
// points up.
Angle hud_MapTurnOf(const DCB* object) { return hud_Map.rotation - sim_GetDrawPose(object).yaw; }

// --- Dots and plain icons

void hud_DrawMapDot(FixedVec position, Fixed radius, uint32_t colour, uint32_t fill, float leastRadius) {
    GhwPointF at = hud_MapPoint(position);
    // A radius of 0 is allowed and leaves the size to the least radius.
    float pixels = std::max(polytrn_MapDistance(radius), hud_SignPixels(leastRadius));
    // The ring is made opaque, but the fill keeps its own alpha, so a fill of 0 leaves the inside
    // clear.
    if (hud_IsOnMap(at, pixels + 1)) hud_AddMapRing(at, pixels, hud_Opaque(colour), fill);
}

void hud_DrawMapZoneDot(const DCB* zone) {
    // Above 0 team 1 leads, below 0 team 2. On a tie the zone is only a ring without fill.
    int lead = hud_TeamScore(1).hill - hud_TeamScore(2).hill;
    uint32_t colour = hud_LeaderColour(lead);
    hud_DrawMapDot(zone->pose.position, zone->zone_radius * FIXED_ONE, colour, lead ? hud_WithAlpha(colour, 0x60) : 0,
                   LEAST_HALF_SIZE);
}

void hud_DrawMapIcon(FixedVec position, Angle turn, int alpha, uint32_t colour, int frame, float halfSize) {
    // A half size of 0 asks for the usual one: 10 m, but not less than 6 sign pixels.
    if (halfSize == 0) halfSize = std::max(Metres(10), hud_SignPixels(LEAST_HALF_SIZE));
    GhwPointF at = hud_MapPoint(position);
    // Twice the half size reaches past the corners of the square at any turn, as they lie about
    // 1.41 half sizes from the middle.
    if (hud_IsOnMap(at, 2 * halfSize)) hud_AddMapIcon(at, halfSize, halfSize, turn, WithAlpha(colour, alpha), frame);
}

// --- Buildings

static uint32_t RoofColour(const DCB* object) {
    if (object->team == 1) return 0x4050A0;
    if (object->team == 2) return 0xA05040;
    if (!(object->item->attrib & ITEM_CHANGE_TEAM)) return 0xA0A0A0;
    // Only neutral buildings that can be taken get this far. They are green, and blink in the
    // colour of the side that is taking them.
    return IsBeingTaken(object) && InSlowBlink() ? blip_TeamColour(object->capture_team) : 0x60A060;
}

void hud_DrawMapFootprint(const DCB* object, Angle turn, int alpha) {
    constexpr uint32_t OUTLINE = 0x80000000;
    const Footprint& footprint = hud_GetFootprint(*object->model);
    GhwPointF at = hud_MapPoint(object->pose.position);
    // A scale of 0 stands for the model's own size.
    Fixed ownScale = dcb_GetScale(object);
    // Sine and cosine come as integers with MATRIX_ONE for 1; dividing here once takes that out of
    // both.
    float scale = polytrn_MapDistance(ownScale ? ownScale : FIXED_ONE) / MATRIX_ONE;
    float c = static_cast<float>(math_Cos(turn)) * scale, s = static_cast<float>(math_Sin(turn)) * scale;
    // The model's y runs ahead while the screen's runs down, hence the minus. At turn 0 a point 1
    // ahead lands above the middle, and after a quarter turn clockwise to the right of it.
    auto place = [=](GhwPointF p) { return GhwPointF{at.x + c * p.x + s * p.y, at.y + s * p.x - c * p.y}; };

    uint32_t colour = WithAlpha(RoofColour(object), alpha);
    const std::vector<GhwPointF>&t = footprint.triangles, &o = footprint.outline;
    // The footprint holds whole triangles and whole pairs of ends, so the steps of 3 and 2 cannot
    // run past the end.
    for (size_t i = 0; i < t.size(); i += 3)
        hud_AddMapTriangles(std::array{place(t[i]), place(t[i + 1]), place(t[i + 2])}, colour);
    for (size_t i = 0; i < o.size(); i += 2) hud_AddMapLine(place(o[i]), place(o[i + 1]), OUTLINE);
}

// --- Objects

struct ObjectIcon {
    float half_width, half_depth;   // pixels
    // Applied as a lower bound only at the very end, after all changes of size.
    float least = LEAST_HALF_SIZE;
    Angle turn;
    uint32_t colour;
    int frame;

    void SetSize(int metres, float leastPixels = LEAST_HALF_SIZE) {
        half_width = half_depth = Metres(metres);
        least = leastPixels;
    }
    void SetUpright(int metres, float leastPixels = LEAST_HALF_SIZE) {
        SetSize(metres, leastPixels);
        turn = 0;
    }
};

// A building with an icon of its own never shows its footprint, even if its model has one.
static bool IsPlainBuilding(const ItemDef& item) {
    bool hasOwnIcon =
        (item.attrib & (ITEM_ARMORY | ITEM_SPAWN_POINT)) || (item.attrib2 & (ITEM2_FARP | ITEM2_VEHICLE_BAY));
    return item.kind == KIND_BUILDING && !hasOwnIcon;
}

// False: it is not shown.
static bool ShapeByKind(const DCB* object, ObjectIcon* icon) {
    // The first match decides, so the order is a ranking: an armory that is also a spawn point is
    // drawn as an armory. What matches nothing keeps the size of its model and the turn it came
    // with.
    const ItemDef& item = *object->item;
    if (item.attrib & ITEM_ARMORY) {
        icon->SetUpright(4);
    } else if (item.attrib2 & ITEM2_FARP) {
        // A supply point that belongs to a zone shows only while that zone's bit is set in the
        // mask; for zone number 3 that is bit 3.
        if (object->zone && !(client_State.zone_mask >> hud_ZoneNumber(object) & 1)) return false;
        icon->SetSize(4);
        icon->colour = SUPPLY_COLOUR;
    } else if (IsPlainBuilding(item)) {
        return true;
    } else if (item.kind == KIND_PERSON) {
        icon->SetSize(2);
        if (object->flags & DCB_DEAD) icon->turn = 0;
        // Callers may pass any frame for a dead person; all but the call for a medic become the
        // dead sign here.
        if ((object->flags & DCB_DEAD) && icon->frame != BLIP_NEEDS_MEDIC) icon->frame = BLIP_DEAD;
    } else if (obj_IsAttrib20NonVehicle(object)) {
        icon->SetUpright(4, 4);
    } else if (item.attrib & ITEM_POWERUP) {
        // A pickup is on the map only while its countdown is negative.
        if (object->powerup.countdown >= 0) return false;
        icon->SetSize(2, 4);
        icon->colour = hud_GetModelTeamColour(object);
    } else if (icon->frame == BLIP_FLAG_BAY || icon->frame == BLIP_FLAG) {
        icon->SetUpright(4, icon->frame == BLIP_FLAG_BAY ? 12 : LEAST_HALF_SIZE);
    } else if (item.attrib & ITEM_SPAWN_POINT) {
        // The shorter side of the model counts for both, which keeps the icon square.
        icon->half_width = icon->half_depth = std::min(icon->half_width, icon->half_depth);
        icon->least = 16;
    } else if (item.attrib2 & ITEM2_VEHICLE_BAY) {
        icon->SetUpright(8, 8);
    }
    return true;
}

// Runs after ShapeByKind and overrides its least size and, for a point with a zone, its turn and
// frame too.
static void ShapeTakeoverPoint(const DCB* object, ObjectIcon* icon) {
    icon->least = 12;
    if (object->zone == 0) {
        if (InSlowBlink())
            icon->colour = IsBeingTaken(object) ? blip_TeamColour(object->capture_team) : Halved(icon->colour);
        return;
    }
    icon->turn = 0;
    // Without a local player each zone counts as another's.
    icon->frame = player_Local && hud_IsOwnPoint(object) ? BLIP_OWN_ZONE : BLIP_OTHER_ZONE;
    // The doubling comes before the least size is applied, so on a map zoomed far out the icon
    // stays at that least size.
    icon->half_width *= 2;
    icon->half_depth *= 2;
}

// Looks at the finished icon. A dead person has changed frame by then and no longer flashes with
// the people.
static bool IsFlashedOff(const ObjectIcon& icon) {
    auto off = [](bool applies, HudFlash flash) { return applies && (hud_GetFlash(flash) & FLASH_PHASE); };
    return off(icon.colour == FLASHING_TEAM_1, FLASH_MAP_TEAM_1) ||
           off(icon.colour == FLASHING_TEAM_2, FLASH_MAP_TEAM_2) || off(icon.frame == BLIP_KIND_5, FLASH_MAP_KIND_5) ||
           off(icon.frame == BLIP_PERSON, FLASH_MAP_PEOPLE) || off(icon.frame == BLIP_OBJECT, FLASH_MAP_OBJECTS);
}

void hud_DrawMapObjectIcon(const DCB* object, Angle turn, int alpha, uint32_t colour, int frame) {
    if (!object->item) return;
    // A cheap first test on the plain position, with a wide margin, before the model and the drawn
    // pose are looked at. The exact test follows when the size is known.
    if (!hud_IsOnMap(hud_MapPoint(object->pose.position), std::max(100.0f, polytrn_MapDistance(object->size)))) return;
    GhwPointF at = hud_MapPointOfObject(object);
    // Without a model an object counts as 20 m wide and deep.
    ObjectIcon icon{.half_width = Metres(10), .half_depth = Metres(10), .turn = turn, .colour = colour, .frame = frame};
    if (object->model) {
        FixedVec extent = object->model->collision.bounds.max - object->model->collision.bounds.min;
        // A model's x runs ahead and its y sideways, so the width comes from y and the depth from
        // x.
        icon.half_width = polytrn_MapDistance(extent.y / 2);
        icon.half_depth = polytrn_MapDistance(extent.x / 2);
    }
    // Here `colour` and `frame` are ignored: the footprint has its own roof colours, no least size
    // and no flashing.
    if (IsPlainBuilding(*object->item) && object->model && !hud_GetFootprint(*object->model).triangles.empty()) {
        // The sum of both halves covers every turn: with 30 and 40 the corners lie 50 from the
        // middle, within 70.
        if (hud_IsOnMap(at, icon.half_width + icon.half_depth)) hud_DrawMapFootprint(object, turn, alpha);
        return;
    }
    if (!ShapeByKind(object, &icon)) return;
    if (object->item->attrib & ITEM_CHANGE_TEAM) ShapeTakeoverPoint(object, &icon);

    float larger = icon.frame == BLIP_LARGE ? 1.2f : 1;
    float least = hud_SignPixels(icon.least);
    float halfWidth = std::max(icon.half_width * larger, least);
    float halfDepth = std::max(icon.half_depth * larger, least);
    if (hud_IsOnMap(at, halfWidth + halfDepth) && !IsFlashedOff(icon))
        hud_AddMapIcon(at, halfWidth, halfDepth, icon.turn, WithAlpha(icon.colour, alpha), icon.frame);
}

// Both results are written only on success; hud_DrawMapObject relies on this to keep its own
// choice after a false.
bool hud_GetFlagMapStyle(const DCB* object, int* frame, uint32_t* colour) {
    int type = game_Start.game_type, id = object->item->id;
    if (!game_Role.network_game || !gametype_HasFlags(type) || !gametype_HasSides(type)) return false;
    if (object->flags & DCB_HIDDEN) return false;
    bool flag = gametype_IsFlagItem(id);
    // A carried flag shows only when a friend has it, so the map does not give away an enemy
    // carrier.
    if (flag && object->carrier && !hud_IsFriend(object->carrier)) return false;
    if (!flag && (!hud_IsFlagBayItem(id) || id == ITEM_ID_BAY_NEUTRAL)) return false;
    *frame = flag ? BLIP_FLAG : BLIP_FLAG_BAY;
    *colour = blip_TeamColour(hud_TeamOfFlagItem(id));
    return true;
}

// A pickup's icon pulses with the first lamp of its model that does.
uint32_t hud_GetModelTeamColour(const DCB* object) {
    constexpr uint32_t BRIGHT = 0x7F7F7F7F, DIM = 0x3F3F3F3F;
    if (!object->model) return PICTURE_WHITE;
    for (const ModelLight& light : object->model->lights) {
        ColorSource source = light.color;
        // A lamp that does not change colour cannot set the pulse, so the search goes on; if none
        // does, the pickup is white.
        if (source.from == source.to) continue;
        // Only the two ends of the lamp's range are replaced, in a copy. Its timing and direction
        // stay, so the icon is bright when the lamp is.
        bool brightFirst = source.from > source.to;
        source.from = brightFirst ? BRIGHT : DIM;
        source.to = brightFirst ? DIM : BRIGHT;
        return hud_Opaque(modelgpm_EvalColorRgb(source));
    }
    return PICTURE_WHITE;
}

void hud_DrawMapObject(const DCB* object, Angle turn, int alpha) {
    if (!object->item || object->item->kind == KIND_DECORATION) return;
    const ItemDef& item = *object->item;
    bool takeable = item.attrib & ITEM_CHANGE_TEAM, ofSide = object->team == 1 || object->team == 2;
    int frame = BLIP_OBJECT;
    uint32_t colour = blip_TeamColour(object->team);
    if (item.kind == KIND_BUILDING && !takeable) {
        if (!ofSide) colour = GREY;
    } else if (item.kind == KIND_PERSON) {
        frame = BLIP_PERSON;
        // The local player's own sign blinks while they are dead, 16 ticks normal and 16 halved.
        if (object == player_Local && (object->flags & DCB_DEAD) && (game_WorldTicks & 0x10)) colour = Halved(colour);
    } else if (item.attrib & ITEM_EWEAP) {
        // A gun mounted on a vehicle is left to the vehicle's icon, and a destroyed one is not
        // shown.
        if (obj_IsVehicle(object->parent) || (object->flags & DCB_DEAD)) return;
        frame = BLIP_GUN;
        colour = GUN_COLOUR;
    } else if (!hud_GetFlagMapStyle(object, &frame, &colour) && !ofSide && object->team != 0) {
        colour = GREY;
    }
    // Comes last, so that a point that can be taken overrides the frame chosen above, whatever
    // kind of object it is.
    if (takeable) {
        frame = BLIP_OBJECT;
        if (InSlowBlink() && IsBeingTaken(object))
            colour = blip_TeamColour(object->capture_team);
        else if (InSlowBlink() && object->zone == 0)
            colour = Halved(colour);
    }
    hud_DrawMapObjectIcon(object, turn, alpha, colour, frame);
}
