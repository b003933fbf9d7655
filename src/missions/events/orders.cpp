/*
 * Carries out orders on single objects, on mission groups and on effect markers. The single orders
 * refuse null and free records; the group orders collect the members first and then go through
 * that list, so removing or killing one does not disturb the walk. Moving takes three steps in
 * order: place the object, reset proximity, then find its support at the new place. Route orders
 * write the AI record and clear what an earlier order left there, such as the leader and the
 * waiting times.
 */
#include "missions/events/orders.h"
#include "combat/rounds/flight/damage.h"
#include "game/ticks.h"
#include "missions/load/records.h"
#include "server/senders.h"
#include "vehicles/ai/states/states.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/soldier.h"
#include "worldrender/particles/particles.h"

static bool Exists(const DCB* object) { return object && object->item; }

// --- One object

bool order_Kill(DCB* object) {
    if (!Exists(object)) return false;
    // The shared damage info is emptied before the handler runs, so it holds no details of an
    // earlier hit.
    rounds_ClearDamageInfo(rounds_GetDamageInfo());
    object->health = 0;
    object->last_attacker = nullptr;   // nobody gets the points
    if (dcb_AsPerson(object)) object->killer = nullptr;
    // Death itself is left to the object's own handler. Markers get a different event from
    // everything else, and an object without a handler only loses its health.
    if (object->on_event) object->on_event(object, dcb_AsMarker(object) ? EVENT_KILLED : EVENT_ROUND, 0);
    return true;
}

bool order_Remove(DCB* object) {
    if (!Exists(object) || object->flags & DCB_PLAYER) return false;
    server_SendObjectDelete(object);
    return true;
}

// From now on he belongs where he stands.
static void TakePost(DCB* object) {
    // Without this the AI record would still name the old place and heading as its start.
    object->ai->start = object->pose.position;
    object->ai->start_heading = object->pose.yaw;
}

static void PlaceAt(DCB* object, const MarkerDcb& marker) {
    // Both poses are set, so the jump does not show as a difference between the previous pose and
    // the present one.
    object->pose = object->previous = marker.pose;
    if (object->ai) TakePost(object);
    if (PersonDcb* person = dcb_AsPerson(object)) {
        sim_ResetMotionState(person);
        // Players are left out here: only their motion state is reset.
        if (!(person->flags & DCB_PLAYER)) soldier_Join(person);
        return;
    }
    // The flag is cleared first, so that the matrix of the old pose is not taken as still valid.
    object->flags &= ~DCB_MATRIX_SET;
    dcb_UpdateAttachedMatrix(object);
}

bool order_MoveTo(DCB* object, const MarkerDcb* marker) {
    if (!Exists(object) || !marker) return false;
    PlaceAt(object, *marker);
    // The added 1 keeps the value from being 0 even for a move at tick 0.
    if (dcb_AsMarker(object)) object->moved_tick = game_WorldTicks + 1;   // saves keep it there
    sim_ResetProximity();
    sim_UpdateSupport(object);
    return true;
}

// An order to go ends it. The flag is also that of people in seats.
static void EndWatch(DCB* object) {
    if (dcb_AsPerson(object) && !object->mounted_on) object->flags &= ~DCB_MOUNTED;
}

bool order_TakeRoute(DCB* object, int route, int point) {
    if (!Exists(object) || !object->ai) return false;
    EndWatch(object);
    MissionAiRecord& ai = *object->ai;
    ai.route_mode = 1;
    ai.route = route;
    // The nearest point is worked out once, from where the object is now, and then stored as a
    // plain number.
    ai.route_point = point == ROUTE_POINT_NEAREST ? obj_NearestGroupMarker(object, route) : point;
    ai.waiting[0] = ai.waiting[1] = 0;
    ai.leader = nullptr;
    // Vehicles keep driving states of their own, so they are told last, when the record is
    // complete.
    if (VehicleDcb* vehicle = dcb_AsVehicle(object)) ai_TakeRoute(vehicle);
    return true;
}

bool order_Follow(DCB* object, DCB* leader) {
    if (!Exists(object) || !object->ai || !Exists(leader)) return false;
    // Leaving the seat comes first, because EndWatch keeps the flag of anybody who is still
    // mounted on something.
    dcb_ServerDismount(object);
    EndWatch(object);
    MissionAiRecord& ai = *object->ai;
    ai.route = ROUTE_FOLLOW;
    // While following, this field holds the leader's SSN and not a point of a route.
    ai.route_point = leader->ssn;
    ai.leader = leader;
    ai.waiting[0] = 0;
    return true;
}

bool order_Release(DCB* object) {
    // The flag covers people in seats and people on watch, so either can be released. Anybody
    // else, and anything that is not a person, gives false.
    if (!Exists(object) || !dcb_AsPerson(object) || !(object->flags & DCB_MOUNTED)) return false;
    dcb_ServerDismount(object);
    EndWatch(object);
    if (object->ai) {
        object->ai->route_mode = object->ai->route = 0;
        object->ai->leader = nullptr;
        // He stays where he got off, and does not go back to his former start.
        TakePost(object);
    }
    return true;
}

// --- Mission groups

void order_KillGroup(int group) {
    for (DCB* object : dcb_GetGroupMembers(group, {POOL_STATIC, POOL_PEOPLE, POOL_MOVING})) order_Kill(object);
}

void order_RemoveGroup(int group) {
    for (DCB* object : dcb_GetGroupMembers(group, {POOL_STATIC, POOL_PEOPLE, POOL_MOVING, POOL_MARKERS}))
        order_Remove(object);
}

void order_MoveGroup(int group, int markerKey) {
    const MarkerDcb* marker = order_FindMarker(markerKey);
    std::vector<DCB*> members = dcb_GetGroupMembers(group, {POOL_PEOPLE, POOL_MOVING, POOL_STATIC});
    if (!marker || members.empty()) return;
    // All members are placed before proximity is reset once, and support is looked up only after
    // that, so no member is tested against the old places of others. Markers are not among these
    // pools, so moved_tick is not needed here.
    for (DCB* object : members) PlaceAt(object, *marker);
    sim_ResetProximity();
    for (DCB* object : members) sim_UpdateSupport(object);
}

void order_GroupTakeRoute(int group, int route, int point) {
    for (DCB* object : dcb_GetGroupMembers(group, {POOL_PEOPLE, POOL_MOVING})) {
        if (!object->ai) continue;
        // Riders must be out of their seats before order_TakeRoute, whose EndWatch spares those
        // still seated. Players keep their seats.
        if (!(object->flags & DCB_PLAYER)) dcb_ServerDismount(object);
        order_TakeRoute(object, route, point);
        object->flags &= ~DCB_LOUD_SHOT;
    }
}

void order_GroupDoors(int group, bool open) {
    // A door is known by its handler, not by its type; other members of the group are passed over.
    for (DCB* object : dcb_GetGroupMembers(group, {POOL_STATIC, POOL_MOVING}))
        if (object->on_event == obj_DoorEvent) obj_OperateDoor(object, open ? EVENT_DOOR_OPEN : EVENT_DOOR_CLOSE);
}

// --- Effect markers

static bool IsEffectMarker(const MarkerDcb& marker, int key) {
    // The item is tested first, since a free record has none to read the id from.
    return marker.item && marker.item->id == TYPE_EFFECT_MARKER && marker.effect_key == key;
}

MarkerDcb* order_FindMarker(int key) {
    for (MarkerDcb& marker : dcb_Markers())
        if (IsEffectMarker(marker, key)) return &marker;
    return nullptr;
}

void order_StartEffect(MarkerDcb* marker) {
    // The effect keeps the address of the marker's handle for its release callback, so the marker
    // must stay at its place in memory while the effect lives.
    marker->effect = ptl_SpawnEffect({.name = marker->effect_name,
                                      .owner = marker,
                                      .position = marker->pose.position,
                                      .on_release = ptl_ClearHandle,
                                      .callback_value = &marker->effect});
}

void order_StartEffects(int key) {
    for (MarkerDcb& marker : dcb_Markers())
        if (IsEffectMarker(marker, key)) order_StartEffect(&marker);
}
