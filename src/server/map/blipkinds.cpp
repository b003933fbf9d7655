#include "server/map/blipkinds.h"
#include "game/gametypes.h"
#include "hud/overlays/blips.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/unittypes.h"

namespace {

// Frames of the icon strip that only the server chooses.
enum Icon {
    NO_ICON = -1,
    ICON_SERVICE = 5,
    ICON_BRIDGE = 9,
    ICON_VEHICLE = 10,
    ICON_AIRCRAFT = 11,
    ICON_HEAVY_GUN = 12,
    ICON_ARMORY = 13,
    ICON_BOAT = 15,
    ICON_SUPPLIES = 16,
    ICON_LAND_BAY = 19,
    ICON_AIR_BAY = 20,
    ICON_BOAT_BAY = 21,
    ICON_MIXED_BAY = 22,
    ICON_BIKE = 25,
    ICON_WEAPON = 29,
};
constexpr int TEAM_COLOUR = -1, COLOUR_BUILDING = 0, COLOUR_GUN = 8, COLOUR_PICKUP = 15, FIRST_ZONE_COLOUR = 32;
constexpr int HEAVY_GUN_ITEMS[] = {1869, 1886};

struct Look {
    int icon = NO_ICON;
    int colour = TEAM_COLOUR;
};

bool IsAmong(int id, std::initializer_list<int> ids) { return std::ranges::find(ids, id) != ids.end(); }

Icon IconOfVehicle(const ItemDef& item) {
    if (itm_IsBoat(item)) return ICON_BOAT;
    if (itm_IsAircraft(item)) return ICON_AIRCRAFT;
    return item.unit_type == UNIT_BIKE ? ICON_BIKE : ICON_VEHICLE;
}

Icon IconOfBay(const ItemDef& bay) {
    bool land = false, air = false, water = false;
    for (int row = 0; row < SPAWNABLES_MOST; ++row) {
        const ItemDef* vehicle = bay.vehicles >> row & 1 ? itm_Get(itm_FindById(itm_Spawnables[row].item_id)) : nullptr;
        if (!vehicle) continue;
        Icon icon = IconOfVehicle(*vehicle);
        (icon == ICON_AIRCRAFT ? air : icon == ICON_BOAT ? water : land) = true;
    }
    if (land) return air ? ICON_MIXED_BAY : ICON_LAND_BAY;
    return air ? ICON_AIR_BAY : water ? ICON_BOAT_BAY : NO_ICON;
}

int IconOfPerson(const DCB& person) {
    if (!(person.flags & DCB_DEAD)) return BLIP_PERSON;
    const ServerPlayerSlot* slot = server_FindSlotByDcb(&person);
    return slot && slot->waits.medic && slot->medicRequested ? BLIP_NEEDS_MEDIC : BLIP_DEAD;
}

int ColourOfTeam(int team) {
    return team == 1 ? MAP_COLOUR_TEAM_1 : team == 2 ? MAP_COLOUR_TEAM_2 : MAP_COLOUR_NEUTRAL;
}

// The first rule that applies.
Look Classify(const DCB& object) {
    const ItemDef& item = *object.item;
    bool alive = !(object.flags & DCB_DEAD), hasSide = object.team == 1 || object.team == 2;
    bool onVehicle = object.parent && obj_IsVehicle(object.parent);
    if (item.attrib & ITEM_NO_HUD) return {};
    if (item.attrib & ITEM_CHANGE_TEAM) return {BLIP_OBJECT};
    if (item.attrib2 & ITEM2_VEHICLE_BAY) return {IconOfBay(item)};
    if (item.attrib2 & ITEM2_FARP) return {ICON_SERVICE};
    if ((item.attrib & ITEM_POWERUP) && object.model)
        return {item.weapon_id == WEAPON_NONE ? ICON_SUPPLIES : ICON_WEAPON, COLOUR_PICKUP};
    if (item.unit_type == UNIT_BRIDGE) return {alive ? ICON_BRIDGE : NO_ICON};
    if (item.attrib & ITEM_ARMORY) return {ICON_ARMORY};
    if (item.kind == KIND_BUILDING && object.model) return {BLIP_OBJECT, hasSide ? TEAM_COLOUR : COLOUR_BUILDING};
    if (gametype_IsFlagItem(item.id) || IsAmong(item.id, {ITEM_ID_FLAG_TEAM_3, ITEM_ID_FLAG_TEAM_4}))
        return {BLIP_FLAG, ColourOfTeam(item.id == ITEM_ID_FLAG_TEAM_1 ? 1 : item.id == ITEM_ID_FLAG_TEAM_2 ? 2 : 0)};
    if (item.id == ITEM_ID_BAY_TEAM_1) return {BLIP_FLAG_BAY, MAP_COLOUR_TEAM_1};
    if (item.id >= ITEM_ID_BAY_TEAM_2 && item.id <= ITEM_ID_BAY_LAST)
        return {BLIP_FLAG_BAY, item.id <= ITEM_ID_BAY_TEAM_2 + 1 ? MAP_COLOUR_TEAM_2 : MAP_COLOUR_NEUTRAL};
    if (alive && item.kind == KIND_VEHICLE) return {IconOfVehicle(item)};
    if (alive && (item.attrib & ITEM_SD)) return {BLIP_OBJECT};
    if (alive && (item.attrib & ITEM_EWEAP) && !onVehicle)
        return {std::ranges::count(HEAVY_GUN_ITEMS, item.id) ? int{ICON_HEAVY_GUN} : int{BLIP_GUN}, COLOUR_GUN};
    if (item.kind == KIND_PERSON) return {IconOfPerson(object)};
    return {item.attrib & ITEM_SPAWN_POINT ? int{BLIP_OBJECT} : int{NO_ICON}};
}

}   // namespace

std::optional<BlipsMessage::Blip> server_GetBlip(const DCB& object) {
    auto [icon, colour] = Classify(object);
    if (icon == NO_ICON) return std::nullopt;
    if (colour == TEAM_COLOUR) colour = object.zone ? FIRST_ZONE_COLOUR + object.zone : ColourOfTeam(object.team);
    return BlipsMessage::Blip{dcb_HandleOf(&object), static_cast<uint8_t>(icon), static_cast<uint8_t>(colour),
                              (object.flags & DCB_DEAD) != 0, object.zone};
}
