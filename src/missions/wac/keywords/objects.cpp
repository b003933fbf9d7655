// Keywords that change objects. Whatever events do as well stands in missions/events/orders.h.
#include "combat/player/player.h"
#include "missions/events/orders.h"
#include "missions/wac/keywords/call.h"
#include "missions/wac/keywords/handlers.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "render/faces/faces.h"
#include "server/slots/slots.h"
#include "vehicles/ai/combat/combat.h"
#include "world/models/animstates.h"
#include "world/models/models.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/person.h"
#include <algorithm>
#include <cstring>

static std::vector<DCB*> PeopleOf(int32_t group) { return dcb_GetGroupMembers(group, {POOL_PEOPLE}); }

// --- Life

static int16_t Health(int32_t health) {
    return static_cast<int16_t>(std::clamp<int32_t>(health, INT16_MIN, INT16_MAX));
}

int32_t wac_SetHealth(DCB* object, int32_t health) {
    object->health = Health(health);
    object->last_attacker = nullptr;
    return 1;
}

int32_t wac_SetGroupHealth(int32_t group, int32_t health) {
    for (DCB* object : dcb_GetGroupMembers(group, {POOL_PEOPLE, POOL_MOVING, POOL_STATIC}))
        object->health = Health(health);
    return 1;
}

// 1: it came to an end of the scale.
int32_t wac_AddHealth(DCB* object, int32_t health) {
    int64_t sum = int64_t{object->health} + health, most = dcb_GetMaxHealth(object);
    object->health = static_cast<int16_t>(std::clamp<int64_t>(sum, 0, std::max<int64_t>(most, 0)));
    if (sum < 0 || sum > most) return 1;
    object->last_attacker = nullptr;
    return 0;
}

int32_t wac_KillMembers(int32_t group) {
    for (DcbHandle member : wac_GetGroup(group).members) order_Kill(wac_ObjectOf(member));
    return 0;
}

int32_t wac_RemoveMembers(int32_t group) {
    for (DcbHandle member : wac_GetGroup(group).members) order_Remove(wac_ObjectOf(member));
    return 0;
}

// --- What the AI goes by

int32_t wac_SetAccuracy(DCB* object, int32_t missesPlayers, int32_t missesOthers) {
    if (!object->ai) return 0;
    auto hits = [](int32_t misses) { return static_cast<int32_t>(std::max<int64_t>(0, 100 - int64_t{misses})); };
    object->ai->hit_chance = hits(missesPlayers);
    object->ai->second_hit_chance = hits(missesOthers);
    return 1;
}

int32_t wac_SetGroupAccuracy(int32_t group, int32_t missesPlayers, int32_t missesOthers) {
    for (DCB* person : PeopleOf(group)) wac_SetAccuracy(person, missesPlayers, missesOthers);
    return 1;
}

int32_t wac_SetAiRange(DCB* object, AiRange range, Fixed distance) {
    if (object->ai) object->ai->*range = distance;
    return 1;
}

int32_t wac_SetGroupAiRange(int32_t group, AiRange range, Fixed distance) {
    for (DCB* person : PeopleOf(group)) wac_SetAiRange(person, range, distance);
    return 1;
}

int32_t wac_SetSpawns(DCB* object, int32_t count) {
    if (PersonDcb* person = dcb_AsPerson(object)) person->spawn_count = count;
    if (VehicleDcb* vehicle = dcb_AsVehicle(object)) vehicle->respawns_left = count;
    return 1;
}

int32_t wac_SetGroupSpawns(int32_t group, int32_t count) {
    for (DCB* person : PeopleOf(group)) wac_SetSpawns(person, count);
    return 1;
}

// --- Orders

// On a boat's bow somebody at the gun would be all that a player at the helm sees.
static bool HidesTheWay(const VehicleDcb& gun, const VehicleDcb& vehicle) {
    if (!vehicle.driver || !(vehicle.driver->flags & DCB_PLAYER) || !gun.attachment) return false;
    const ItemDef& item = *vehicle.item;
    const GpmUserpoint* mount = modelgpm_GetUserpoint(vehicle.model, item.attachments[gun.attachment - 1].point_number);
    const GpmUserpoint* helm = modelgpm_GetUserpoint(vehicle.model, item.seat_points[SEAT_DRIVER]);
    return gun.parent == &vehicle && mount && helm && mount->position.x > helm->position.x;
}

// A free gun that rides on the vehicle; null: none.
static VehicleDcb* FindFreeGun(VehicleDcb* vehicle) {
    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED], count = dcb_FindSeatVehicle(objects, seats, vehicle);
    for (int row = 0; row < count; ++row)
        if (VehicleDcb* gun = dcb_AsVehicle(objects[row]);
            gun != vehicle && !gun->driver && !HidesTheWay(*gun, *vehicle))
            return gun;
    return nullptr;
}

// The driver's seat comes first, then a gun, then the others: who rides along helps.
bool wac_Use(DCB* person) {
    VehicleDcb* vehicle = person && person->ai && person->ai->leader ? dcb_AsVehicle(person->ai->leader) : nullptr;
    if (!vehicle || person->mounted_on) return false;
    int slot = dcb_FindFreeSeat(vehicle, person);
    VehicleDcb* gun = slot < SEAT_DRIVER ? FindFreeGun(vehicle) : nullptr;
    if (gun)
        dcb_SendSeatChange(person, SEAT_GUNNER, gun);
    else if (slot >= 0)
        dcb_SendSeatChange(person, slot, vehicle);
    if (person->mounted_on) return true;
    person->flags &= ~DCB_MOUNTED;
    person->mount_kind = MOUNT_NONE;
    return false;
}

int32_t wac_DropFlares(DCB* object) {
    if (VehicleDcb* vehicle = object->vehicle_ai ? dcb_AsVehicle(object) : nullptr) ai_DropFlares(vehicle);
    return 1;
}

int32_t wac_SetGuard(DCB* object, int32_t on) {
    object->flags = on ? object->flags | DCB_MOUNTED : object->flags & ~DCB_MOUNTED;
    return 1;
}

int32_t wac_Turn(DCB* object, int32_t compass) {
    object->turn_target = static_cast<Angle>((90 - int64_t{compass & 0xFFFF}) * 65536 / 360 * 65536);
    return 1;
}

// --- Looks

int32_t wac_SetName(DCB* object, int32_t text) {
    const std::vector<const char*>& texts = wac_Program.translations;
    if (text < 1 || text > std::ssize(texts)) return 0;
    std::string_view name = texts[static_cast<size_t>(text) - 1];
    std::memset(object->name, 0, sizeof object->name);
    name.copy(object->name, sizeof object->name - 1);
    return 1;
}

int32_t wac_MakeFace(DCB* object, int32_t expression) { return face_Force(object->face, expression, /*changes=*/80); }

static bool IsAnimation(int32_t state) { return state >= 0 && state < ANIMATION_STATES; }

int32_t wac_Animate(DCB* object, int32_t state) {
    PersonDcb* person = dcb_AsPerson(object);
    if (person && IsAnimation(state)) person->forced_animation = state;
    return 1;
}

int32_t wac_ForceAnimation(int32_t state) {
    if (!IsAnimation(state)) return 0;
    sim_ForcedAnimation = state;
    return wac_ShowInChat(state ? "force anim_" + std::string(anim_GetStateName(state)) : "force anim OFF") - 1;
}

// --- Players

int32_t wac_PutPlayerOn(DCB* object) {
    if (!player_Local || object == player_Local) return 0;
    player_Local->health = 20000;
    player_Local->pose.position = player_Local->previous.position = object->pose.position;
    player_Local->support = player_Local->parent = object;
    sim_BuildNearbyLists();
    sim_UpdateSupport(player_Local);
    return 1;
}

int32_t wac_LiftPlayer() {
    if (player_Local) player_Local->pose.position.z += 500 * FIXED_ONE;
    return 1;
}

int32_t wac_AddExperience(DCB* player, int32_t points) {
    ServerPlayerSlot* slot = server_FindSlotByDcb(player);
    if (!slot || !points) return 0;
    stats_AddEvent(&slot->stats, STAT_POINTS, points);
    return 1;
}

static bool IsCategory(int32_t number) { return number >= 0 && number <= 9; }

bool wac_HasFired(int32_t category) { return IsCategory(category) && (player_State.fired_categories >> category & 1); }

int32_t wac_BlockFire(int32_t category, int32_t blocked) {
    if (!IsCategory(category)) return 0;
    uint32_t bit = 1u << category, &all = player_State.blocked_categories;
    all = blocked ? all | bit : all & ~bit;
    return 1;
}
