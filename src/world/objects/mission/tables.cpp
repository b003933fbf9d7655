/*
 * Holds the tables of the loaded mission and answers questions about them. mission_Reset empties
 * them together with the object pools, the vehicle AI and the faders, since entries here refer to
 * objects by pointer or index. An AI record and its object point at each other, groups are counted
 * by walking the objects, and route points are indexes into the pool of markers.
 */
#include "world/objects/mission/tables.h"
#include "core/files/files.h"
#include "core/log/assert.h"
#include "game/game.h"
#include "game/role.h"
#include "vehicles/ai/messages.h"
#include "vehicles/ai/record.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/debris.h"
#include "world/objects/mission/fader.h"
#include "world/objects/seats/places.h"
#include <algorithm>
#include <cstdio>
#include <cstring>

MissionHeader mission_Header;
MissionGroup mission_Groups[MISSION_GROUPS];
MissionAiRecord mission_AiRecords[AI_RECORDS];
MissionRoute mission_Routes[MISSION_ROUTES];
MissionArea mission_Areas[MISSION_AREAS];
MissionZone mission_Zones[MISSION_ZONES];
int mission_ZoneCount;
char mission_LocationNames[LOCATION_NAMES][64];
int mission_LocationCount;
int mission_ThinkCounter;
ObjectSetTable mission_ObjectSets;

void mission_Reset() {
    mission_Header = {};
    std::fill(std::begin(mission_Routes), std::end(mission_Routes), MissionRoute{});
    std::fill(std::begin(mission_Groups), std::end(mission_Groups), MissionGroup{});
    std::fill(std::begin(mission_AiRecords), std::end(mission_AiRecords), MissionAiRecord{});
    std::fill(std::begin(mission_Areas), std::end(mission_Areas), MissionArea{});
    std::fill(std::begin(mission_Zones), std::end(mission_Zones), MissionZone{});
    mission_ZoneCount = 0;
    dcb_ResetPools();
    ai_ResetRecords();
    ai_ResetMessages();
    dcb_BuildInsertionPoints();   // none
    dcb_ResetDebris();
    mission_ThinkCounter = 0;
    mission_LocationCount = 0;
    std::memset(mission_LocationNames, 0, sizeof mission_LocationNames);
    mission_ObjectSets.Reset();
    fader_Reset();
    obj_BoundaryCounterReset();
    std::snprintf(mission_Header.name, sizeof mission_Header.name, "No Name Loaded");
}

// Takes the first record without an owner. When all are in use the result is null and object->ai
// stays null, so callers must cope with an object that has no AI.
MissionAiRecord* mission_AllocAiRecord(DCB* object) {
    ASSERT(!object->ai);
    for (MissionAiRecord& record : mission_AiRecords) {
        if (record.owner) continue;
        // Freeing clears only the owner, so the former object's settings have to be wiped here.
        record = {};
        record.owner = object;
        bool alone = (object->flags & DCB_PLAYER) && !game_IsTeamGame();
        if (alone) record.flags = AI_ATTACK_ALL;   // everybody is their enemy, though all have the number of one side
        object->ai = &record;
        return &record;
    }
    return nullptr;
}

void mission_FreeAiRecord(DCB* object) {
    // A record that names another owner is left to it; the object lets go of it either way.
    if (object->ai && object->ai->owner == object) object->ai->owner = nullptr;
    object->ai = nullptr;
}

// --- Groups

static MissionGroup* GetGroup(int group) {
    // Group 0 means no group, so the valid numbers are 1 to MISSION_GROUPS - 1.
    return group > 0 && group < MISSION_GROUPS ? &mission_Groups[group] : nullptr;
}

static void SetGroupState(int group, GroupState state) {
    if (MissionGroup* g = GetGroup(group)) g->state = state;
}
void mission_SetGroupIdle(int group) { SetGroupState(group, GROUP_IDLE); }
void mission_SetGroupAlerted(int group) { SetGroupState(group, GROUP_ALERTED); }
void mission_SetGroupEngaged(int group) { SetGroupState(group, GROUP_ENGAGED); }

template <typename F> static void ForGroupObjects(F each) {
    for (DCB& object : dcb_Static()) each(object);
    for (DCB& object : dcb_People()) each(object);
    for (DCB& object : dcb_Moving()) each(object);
}

// Takes the full strength, dead objects included. mission_CountGroupsAlive later recounts only
// `alive` and leaves `members` as it was set here.
void mission_CountGroupMembers() {
    for (MissionGroup& group : mission_Groups) group.members = group.censuses = 0;
    ForGroupObjects([](const DCB& object) {
        if (MissionGroup* group = GetGroup(object.mission_group)) ++group->members;
    });
    for (MissionGroup& group : mission_Groups) group.alive = group.members;
}

void mission_CountGroupsAlive() {
    for (MissionGroup& group : mission_Groups) {
        ++group.censuses;
        group.alive = 0;
    }
    ForGroupObjects([](const DCB& object) {
        if (object.flags & DCB_DEAD || object.health <= 0) return;
        if (MissionGroup* group = GetGroup(object.mission_group)) ++group->alive;
    });
}

void obj_SetGroupValueD(int group, int value) {
    if (group < 0 || group >= MISSION_GROUPS) return;
    // The factors come to 65536000 / 3600, as from km/h to metres per second in 16.16 fixed point:
    // 36 gives 153600 here and 655360, or 10.0, below. Unlike in GetGroup, group 0 is accepted.
    int64_t perMinute = int64_t{value} * 256000 / 60;
    mission_Groups[group].speed = static_cast<int32_t>(perMinute * 256 / 60);
}

// --- Routes

DCB* mission_GetRoutePoint(int route, int point) {
    if (route < 0 || route >= MISSION_ROUTES || point < 0) return nullptr;
    const MissionRoute& r = mission_Routes[route];
    if (static_cast<uint32_t>(point) >= r.count) return nullptr;
    // The route stores an index into the marker pool, not an object; a marker without an item
    // counts as no point.
    uint32_t index = r.points[point];
    if (index >= static_cast<uint32_t>(dcb_GetCount(POOL_MARKERS))) return nullptr;
    DCB* marker = dcb_GetObject(POOL_MARKERS, static_cast<int>(index));
    return marker->item_index ? marker : nullptr;
}

int mission_FindPlayersRoute() {
    auto isPlayers = [](const MissionRoute& route) { return (route.flags & ROUTE_OF_PLAYERS) != 0; };
    const MissionRoute* route = std::ranges::find_if(mission_Routes, isPlayers);
    return route == std::end(mission_Routes) ? -1 : static_cast<int>(route - mission_Routes);
}

int obj_NearestGroupMarker(const DCB* object, int route) {
    if (!object->ai || route < 0 || route > ROUTE_FOLLOW) return 0;
    // Routes 123 to 125 answer with the record's own route_point; on 125 that is an SSN and not
    // the number of a point.
    if (route >= ROUTE_FOLLOW - 2) return object->ai->route_point;
    int nearest = 0;
    int64_t best = INT64_MAX;
    for (int point = 0; point < ROUTE_POINTS; ++point) {
        const DCB* marker = mission_GetRoutePoint(route, point);
        if (!marker) continue;
        // Dropping the fraction keeps the squares within 64 bits. Height plays no part.
        int64_t dx = (int64_t{marker->pose.position.x} - object->pose.position.x) >> 16;
        int64_t dy = (int64_t{marker->pose.position.y} - object->pose.position.y) >> 16;
        int64_t distance = dx * dx + dy * dy;
        // On a tie the later point wins: if the first and the last share a place, the last is the
        // answer. A route without markers gives 0, the same as its first point.
        if (distance <= best) {
            best = distance;
            nearest = point;
        }
    }
    return nearest;
}

// --- Areas and zones

static int AreaCount() { return std::clamp<int>(mission_Header.area_count, 0, MISSION_AREAS); }

const MissionArea* mission_FindArea(int id) {
    for (int i = 0; i < AreaCount(); ++i)
        if (mission_Areas[i].id == id) return &mission_Areas[i];
    return nullptr;
}

// The edges count as inside and height is ignored, so for the boundary test a player high above an
// area is still in it.
bool mission_IsAcross(const MissionArea& area, FixedVec point) {
    return point.x >= area.x0 && point.x <= area.x1 && point.y >= area.y0 && point.y <= area.y1;
}

bool mission_IsInArea(const MissionArea& area, FixedVec point) {
    static constexpr Fixed FAR = 0x40000000;
    Fixed low = area.flags & AREA_HEIGHT ? area.z0 : -FAR, high = area.flags & AREA_HEIGHT ? area.z1 : FAR;
    return mission_IsAcross(area, point) && point.z >= low && point.z <= high;
}

bool mission_IsInZone(const MissionZone& zone, FixedVec point) {
    // Strict on both sides, unlike the areas: a point on a face is outside, and a zone whose low
    // equals its high holds nothing.
    auto inside = [](Fixed low, Fixed value, Fixed high) { return low < value && value < high; };
    return inside(zone.low.x, point.x, zone.high.x) && inside(zone.low.y, point.y, zone.high.y) &&
           inside(zone.low.z, point.z, zone.high.z);
}

const MissionZone* mission_FindZone(int kind, FixedVec point) {
    const MissionZone* found = nullptr;
    // The search runs on after a hit, so of overlapping zones of one kind the last in the table
    // wins.
    for (int i = 0; i < mission_ZoneCount; ++i)
        if (mission_Zones[i].kind == kind && mission_IsInZone(mission_Zones[i], point)) found = &mission_Zones[i];
    return found;
}

bool mission_GetNextMission(const MissionZone& zone, char name[13]) {
    // The two values are up to eight characters of a file name, ended by the first zero byte or by
    // text[8]. With ".bms" and the final zero that makes at most 13 bytes, the size of `name`,
    // which is written even when the result is false.
    ByteWriter stem;
    stem.I32(zone.value1);
    stem.I32(zone.value2);
    char text[9] = {};
    std::memcpy(text, stem.Data().data(), 8);
    std::snprintf(name, 13, "%s.bms", text);
    return text[0] && !std::strpbrk(text, ":.") && file_IsBareName(name);
}

static struct {
    int outside = 0;   // evaluation rounds that the player has been outside every boundary area
} boundary;

bool obj_PlayerOutsideBoundary() {
    if (!player_Local) return false;
    bool any = false;
    for (int i = 0; i < AreaCount(); ++i) {
        if (!(mission_Areas[i].flags & AREA_BOUNDARY)) continue;
        if (mission_IsAcross(mission_Areas[i], player_Local->pose.position)) return false;
        any = true;
    }
    // A mission without boundary areas has no outside; where there are several, being within one
    // of them is enough.
    return any;
}
// Counts rounds in a row: a single round inside starts it again from 0.
void obj_BoundaryCounterTick() { boundary.outside = obj_PlayerOutsideBoundary() ? boundary.outside + 1 : 0; }
void obj_BoundaryCounterReset() { boundary = {}; }
void obj_SetBoundaryCounter(int outside) { boundary.outside = outside; }
int obj_BoundaryCounter() { return boundary.outside; }

// --- Object sets

void ObjectSetTable::Reset() {
    std::fill(std::begin(used), std::end(used), false);
    for (TDynArray& list : lists) list = {};
}

// Returns the object's place in the list; adding it again changes nothing and returns the old
// place. Key 0 is refused, as it is FirstFree's answer for none.
int ObjectSetTable::Add(int key, DCB* object) {
    if (key <= 0 || key > 255) return -1;
    TDynArray& list = lists[key];
    auto found = std::find(list.begin(), list.end(), object);
    if (found != list.end()) return static_cast<int>(found - list.begin());
    used[key] = true;
    list.push_back(object);
    return static_cast<int>(list.size()) - 1;
}

void ObjectSetTable::Remove(int key, DCB* object) {
    if (key <= 0 || key > 255) return;
    // Later objects move up, so the places that Add returned for them no longer hold.
    std::erase(lists[key], object);
    used[key] = !lists[key].empty();   // vehicles that come and go would use up the keys
}

int ObjectSetTable::FirstFree() const {
    // Nothing is reserved: a key stays free until Add puts an object in it, so two calls in a row
    // give the same one.
    for (int key = 1; key < 256; ++key)
        if (!used[key]) return key;
    return 0;
}
