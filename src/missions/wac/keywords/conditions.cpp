// Keywords that ask how the world is.
#include "combat/rounds/traces/traces.h"
#include "game/role.h"
#include "game/ticks.h"
#include "missions/events.h"
#include "missions/wac/keywords/call.h"
#include "missions/wac/keywords/handlers.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/places.h"
#include <cmath>

// --- Two objects

static constexpr int PARENTS = 3;

bool wac_IsOn(const DCB* a, const DCB* b) {
    if (!a || !b) return false;
    const DCB* parent = a->parent;
    for (int i = 0; i < PARENTS && parent; ++i, parent = parent->parent)
        if (parent == b) return true;
    return false;
}

// Exact beyond the reach of Fixed, too: a mission may be wider than its diagonal can be long.
static double Distance(const DCB* a, const DCB* b) {
    FixedVec p = a->pose.position, q = b->pose.position;
    double x = double{1} * p.x - q.x, y = double{1} * p.y - q.y, z = double{1} * p.z - q.z;
    return std::min(std::sqrt(x * x + y * y + z * z), double{0x7FFF0000});
}

bool wac_IsNear(const DCB* a, const DCB* b, Fixed distance) {
    return a && b && a->item && b->item && Distance(a, b) <= distance;
}

bool wac_Leads(const DCB* a, const DCB* b, const DCB* target, Fixed distance) {
    return Distance(b, target) - Distance(a, target) > distance;
}

static FixedVec EyesOf(const DCB* object) {
    const PersonDcb* person = dcb_AsPerson(object);
    return object->pose.position + (person ? person->eye_offset : FixedVec{});
}

bool wac_HasSight(const DCB* a, const DCB* b, Fixed distance) {
    static constexpr Fixed FAR = 20 * FIXED_ONE;   // what stands near `a` is no longer all that can be in the way
    if (!wac_IsNear(a, b, distance)) return false;
    FixedVec from = EyesOf(a), to = EyesOf(b);
    return distance > FAR ? trace_IsPathClear(a, b, from, to, /*lift=*/0)
                          : trace_LineOfSight(a, b, from, to, /*lift=*/0, ALL_KINDS);
}

bool wac_Sees(const DCB* a, const DCB* b, Fixed distance) {
    static constexpr int64_t HALF_VIEW = 0x15555555;   // 30 degrees
    if (!wac_HasSight(a, b, distance)) return false;
    FixedVec way = EyesOf(b) - EyesOf(a);
    return std::abs(int64_t{math_FixedAtan2(way.y, way.x) - a->pose.yaw}) < HALF_VIEW;
}

// --- One object

// Of the local player it depends on the difficulty.
bool wac_IsWounded(const DCB* object) { return object->health <= dcb_GetMaxHealth(object) / 2; }
bool wac_IsCritical(const DCB* object) { return object->health > 0 && object->health <= object->item->criticalhp; }

bool wac_IsRidden(const DCB* object) {
    for (const PersonDcb& person : dcb_People())
        if (person.item && !(person.flags & DCB_DEAD) && wac_IsOn(&person, object)) return true;
    return false;
}

static const MissionArea* AreaAround(const DCB* object, int32_t id) {
    const MissionArea* area = id && !(object->flags & DCB_HIDDEN) ? mission_FindArea(id) : nullptr;
    return area && mission_IsAcross(*area, object->pose.position) ? area : nullptr;
}

bool wac_IsInArea(const DCB* object, int32_t area) { return AreaAround(object, area); }
bool wac_IsInArea3D(const DCB* object, int32_t id) {
    const MissionArea* area = AreaAround(object, id);
    return area && mission_IsInArea(*area, object->pose.position);
}

int32_t wac_GetLocation(const DCB* object) {
    if (const DCB* building = object->rooms[0] ? dcb_RoomBuilding(object->rooms[0]) : nullptr)
        if (building->item) return building->item->location;
    const MissionZone* zone = mission_FindZone(ZONE_LOCATION, object->pose.position);
    return zone ? zone->value1 : 0;
}

// --- Groups and events

static bool IsGroup(int32_t group) { return group >= 0 && group < MISSION_GROUPS; }
bool wac_IsGroupAlive(int32_t group) { return IsGroup(group) && mission_Groups[group].alive >= 1; }
bool wac_IsGroupDead(int32_t group) { return IsGroup(group) && mission_Groups[group].alive < 1; }

bool wac_IsGroupsDoorOpen(int32_t group) {
    for (const DCB& door : dcb_Static())
        if (door.item && door.mission_group == group && door.on_event == obj_DoorEvent) return obj_IsDoorOpen(&door);
    return false;
}

bool wac_HasEventFired(int32_t event) {
    return event >= 0 && event < std::ssize(evt_Block.events) && evt_Block.events[static_cast<size_t>(event)].fired;
}

// --- The local player

static bool Lives() { return player_Local && !(player_Local->flags & DCB_DEAD); }

bool wac_AmAttached(const DCB* object) {
    const DCB* seat = Lives() ? player_Local->mounted_on : nullptr;
    return seat && object && (seat == object || seat->parent == object);
}
bool wac_AmDriving(const DCB* object) {
    return wac_AmAttached(object) &&
           (player_Local->mount_kind == MOUNT_DRIVER || player_Local->mount_kind == MOUNT_DRIVER_ONLY);
}
bool wac_AmOnGun(const DCB* object) { return wac_AmAttached(object) && player_Local->mount_kind == MOUNT_GUNNER; }

bool wac_AmRiding(const DCB* object) {
    const DCB* parent = Lives() ? player_Local->parent : nullptr;
    return parent && object && (parent == object || parent->parent == object);
}

// --- Players

bool wac_HasPlayed(int32_t seconds) {
    const DCB* player = wac_ObjectOf(wac_Values.item);
    const ServerPlayerSlot* slot = player ? server_FindSlotByDcb(player) : nullptr;
    return slot && slot->framesAlive / TICKS_PER_SECOND == seconds;
}

bool wac_AreAllInsertionPointsOf(int32_t team) {
    bool any = false;
    for (int i = 1; i <= dcb_GetInsertionCount(); ++i) {
        const DCB* point = dcb_GetInsertionPoint(i);
        if (!point->item) continue;   // removed
        if (point->team != team) return false;
        any = true;
    }
    return any;
}
