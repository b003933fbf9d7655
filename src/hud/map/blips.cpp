// The blips and the players on the map. Later passes lie on top: buildings, then things, then people.
#include "hud/overlays/blips.h"
#include "combat/weapons/classes/charattr.h"
#include "game/game.h"
#include "game/text/colours.h"
#include "hud/elements/elements.h"
#include "hud/map/footprints.h"
#include "hud/map/icons.h"
#include "hud/markers.h"
#include "hud/subject.h"
#include "world/objects/items/itemdef.h"

// Without the option "GPS icons" the map knows of no person and no vehicle but the player themselves.
static bool IsTracked(const DCB* object) {
    // The exception goes by pointer and holds for the subject person alone; the vehicle that
    // person sits in is hidden like the others when the option is off.
    bool moves = object->item->kind == KIND_PERSON || object->item->kind == KIND_VEHICLE;
    return game_Options.gps_icons || !moves || object == hud_Subject.person;
}

// --- Blips

static void DrawFixedBlip(const MapBlip& blip, int alpha) {
    constexpr uint32_t YELLOW = 0xFFFFFF00;
    // The kind of a blip doubles as its icon frame. Only the two ring kinds are drawn as shapes
    // and continue below.
    if (blip.kind != BLIP_PULSING_RING && blip.kind != BLIP_IMPACT_RING)
        return hud_DrawMapIcon(blip.position, /*turn=*/0, alpha, blip.colour, blip.kind, hud_SignPixels(6));
    uint32_t colour = hud_Pulse(blip.colour, game_TickCount);
    hud_DrawMapDot(blip.position, blip.radius, colour, /*fill=*/0, /*leastRadius=*/4);
    if (blip.kind == BLIP_PULSING_RING) return hud_DrawMapDot(blip.position, 0, colour, colour, /*leastRadius=*/1);
    // The true radius is 0, so the least radius decides the size: hud_DrawMapDot takes the larger
    // of both, which gives filled dots of 2, 1 and 0 sign pixels around one point.
    for (float radius : {2.0f, 1.0f, 0.0f}) hud_DrawMapDot(blip.position, 0, YELLOW, YELLOW, radius);
}

// A zone that is in play shows its area; one that is not is dimmed.
static void DrawObjectBlip(const MapBlip& blip, const DCB* object, int alpha) {
    uint32_t colour = object->zone ? blip_TeamColour(object->team) : blip.colour;
    // The zone's ring goes through hud_DrawMapDot, which makes its colour opaque, so `alpha` fades
    // the icon but not the ring. The dimmed case quarters each channel, and the mask drops the
    // bits that slid into the channel below: 0xFF8040 becomes 0x3F2010.
    if (object->zone && blip.level >= BLIP_LEVEL_SHOWN)
        hud_DrawMapDot(object->pose.position, object->zone_radius * FIXED_ONE, colour, /*fill=*/0, /*leastRadius=*/6);
    else if (object->zone)
        colour = hud_WithAlpha(colour >> 2 & 0x3F3F3F, 0x1F);
    hud_DrawMapObjectIcon(object, hud_MapTurnOf(object), alpha, colour, blip.kind);
}

template <typename Wanted>
static void DrawObjectBlips(std::span<MapBlip> part, int category, int alpha, Wanted wanted) {
    for (const MapBlip& blip : part) {
        // Blips that never had an object are skipped here; the object of the others is looked up
        // anew and may be null.
        if (blip.handle == DCB_NONE || blip_GetCategory(blip) != category) continue;
        const DCB* object = blip_GetObject(blip);
        if (object && IsTracked(object) && wanted(object)) DrawObjectBlip(blip, object, alpha);
    }
}

// The order of the tests matters, as the model is dereferenced last. Only triangles count, which
// is also what hud_DrawMapObjectIcon asks before it draws a roof in place of an icon.
static bool HasFootprint(const DCB* object) {
    return object->item->kind == KIND_BUILDING && object->model && !hud_GetFootprint(*object->model).triangles.empty();
}

// The order of passes and flushes makes the layers. A batch draws its triangles and lines before
// its icons, whatever the order they were added in, so whatever must lie over an earlier icon
// needs a flush in between.
void blip_DrawCategory(int category, int alpha) {
    constexpr int BOTTOM = 0, TOP = 3;
    DrawObjectBlips(blip_SecondPart(), category, alpha, HasFootprint);
    hud_FlushMapBatch();
    // Objects of the second part that have no model are drawn by neither pass; the main part takes
    // them with or without one.
    DrawObjectBlips(blip_SecondPart(), category, alpha, [](const DCB* o) { return o->model && !HasFootprint(o); });
    DrawObjectBlips(blip_MainPart(), category, alpha, [](const DCB*) { return true; });
    hud_FlushMapBatch();
    // An ordinary fixed blip leaves out category 3, so the objects of that category cover it. One
    // that is on top leaves out category 0 and is drawn again after the objects of categories 1 to
    // 3.
    for (const MapBlip& blip : blip_FixedPart())
        if (blip.life > 0 && category != (blip.flags & BLIP_ON_TOP ? BOTTOM : TOP)) DrawFixedBlip(blip, alpha);
    hud_FlushMapBatch();
}

// Each category flushes itself, so a higher one covers a lower one.
void blip_DrawAll(int alpha) {
    for (int category = 0; category < 4; ++category) blip_DrawCategory(category, alpha);
}

// --- Players

static void DrawName(const DCB* person, const std::string& name) {
    float below = hud_SignPixels(7);
    GhwPointF at = hud_MapPointOfObject(person);
    hud_DrawMapName({at.x, at.y + below}, name, COLOUR_WHITE);
}

// Being the target fades in over the usual icon. At full strength the target icon replaces it, at
// 0 only the usual icon is drawn, and in between both are, the target on top.
static void DrawLivingPlayer(const PersonDcb* person, uint32_t colour, int alpha) {
    const HudTargetInfo& target = hud_GetTargetInfo();
    int targetAlpha = target.object == person ? hud_FadeAlpha(target.ticks) : 0;
    Angle turn = hud_MapTurnOf(person);
    if (targetAlpha == 255) return hud_DrawMapObjectIcon(person, turn, alpha, target.colour, BLIP_TARGET);

    // The wish for a ride wins over the medic's mark, so a medic who wants one shows as a
    // passenger.
    if (hud_WantsRide(person)) {
        hud_DrawMapObjectIcon(person, turn, alpha, colour, BLIP_WANTS_RIDE);
    } else if (charattr_HasAttribute(person->character_class, CHARATTR_MEDIC)) {
        // The medic's mark is a box of 9 sign pixels a side that does not turn with the person. It
        // does not pass through the map batch, so it has to be told here whether the map is masked
        // by depth.
        auto [x, y] = hud_MapPointOfObject(person);
        float half = hud_SignPixels(4.5f);
        hud_DrawMarkBox({x - half, y - half, x + half, y + half}, hud_Map.masked ? MARK_DEPTH_TESTED : MARK_OVER_ALL,
                        alpha);
    } else {
        hud_DrawMapObjectIcon(person, turn, alpha, colour, BLIP_PERSON);
    }
    // The test is needed: hud_DrawMapObjectIcon takes an alpha of 0 for 255 and would draw the
    // target icon at full strength.
    if (targetAlpha > 0) hud_DrawMapObjectIcon(person, turn, targetAlpha, target.colour, BLIP_TARGET);
}

static void DrawPlayer(const ClientPlayerEntry& entry, int alpha) {
    const PersonDcb* person = entry.object;
    uint32_t side = blip_TeamColour(person->team);
    uint32_t colour = entry.colour_index ? hud_HalfBright(hud_SquadColour(entry.colour_index)) : side;
    if (!(person->flags & DCB_DEAD)) return DrawLivingPlayer(person, colour, alpha);
    // BLIP_NEEDS_MEDIC is the one frame that ShapeByKind leaves alone on a dead person. While the
    // countdown runs, the other dead show their side's colour and not that of their squad.
    if (entry.countdown > 0 && (entry.calls_medic || person == hud_Subject.person))
        hud_DrawMapObjectIcon(person, 0, alpha, hud_Pulse(blip_TeamColour(1), game_WorldTicks), BLIP_NEEDS_MEDIC);
    else
        hud_DrawMapObjectIcon(person, 0, alpha, entry.countdown > 0 ? side : colour, BLIP_DEAD);
}

void hud_DrawMapPeople(int alpha, bool names) {
    auto isShown = [](const ClientPlayerEntry& e) {
        // IsTracked reads the item, so the null tests must come before it.
        if (!e.in_use || !e.object || !e.object->item || !IsTracked(e.object)) return false;
        if (e.object == hud_Subject.person) return true;
        bool isThere = !(e.object->flags & DCB_HIDDEN);   // who watches, or has yet to come in, is nowhere
        return isThere && hud_IsNamed(e.object);
    };
    for (const ClientPlayerEntry& entry : client_Players.entries)
        if (isShown(entry))
            DrawPlayer(entry, entry.object == hud_Subject.person ? 255 : alpha);   // they look for themselves
    if (!names) return;
    // Names wait until all icons are collected, because text goes over what was collected before
    // it. Where names would collide, the earlier entry keeps its place and the later one moves
    // down.
    for (const ClientPlayerEntry& entry : client_Players.entries)
        if (isShown(entry)) DrawName(entry.object, hud_GetPlayerNameText(entry));
    // Friends without a player entry get their names from the blips. The search for a player keeps
    // those named above from being named twice.
    for (const MapBlip& blip : blip_MainPart()) {
        const DCB* object = blip_GetObject(blip);
        bool isFriend = object && object->item->kind == KIND_PERSON && hud_IsFriend(object);
        if (isFriend && IsTracked(object) && object != hud_Subject.person && !client_FindPlayer(object))
            DrawName(object, hud_GetPersonNameText(object));
    }
}
