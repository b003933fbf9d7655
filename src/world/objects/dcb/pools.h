// The object pools: five fixed arrays, created once at start-up (dcb_CreatePools) and emptied before every mission.
// A record never moves, so pointers and handles stay good until the object is removed.
//
//     for (PersonDcb& person : dcb_People())
//         if (person.item_index) ...
#pragma once
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/vehicledcb.h"
#include <initializer_list>
#include <span>
#include <vector>

enum PoolNumber { POOL_PEOPLE, POOL_MOVING, POOL_STATIC, POOL_MARKERS, POOL_WAYPOINTS, POOLS };

inline constexpr int PEOPLE_MOST = 256;
inline constexpr int MOVING_MOST = 1200;
inline constexpr int STATIC_MOST = 1200;
inline constexpr int MARKERS_MOST = 768;
inline constexpr int WAYPOINTS_MOST = 128;

struct DcbPool {
    uint8_t* base = nullptr;
    int record_size = 0;
    int count = 0;   // records in use lie below this one
    int capacity = 0;
    int turn = 0;   // the last one that was given again after all had been in use
    DCB* At(int index) const { return reinterpret_cast<DCB*>(base + index * record_size); }
};
extern DcbPool dcb_Pools[POOLS];

void dcb_CreatePools();
void dcb_FreePools();
void dcb_ResetPools();   // every record cleared, every count 0

// The records below each pool's count, free ones among them.
std::span<PersonDcb> dcb_People();
std::span<VehicleDcb> dcb_Moving();
std::span<StaticDcb> dcb_Static();
std::span<MarkerDcb> dcb_Markers();
std::span<MarkerDcb> dcb_Waypoints();

// The same object with its pool's tail; null when it lies in another pool.
PersonDcb* dcb_AsPerson(const DCB* object);
VehicleDcb* dcb_AsVehicle(const DCB* object);
MarkerDcb* dcb_AsMarker(const DCB* object);   // markers and waypoint markers

int dcb_GetCount(int pool);
void dcb_SetCount(int pool, int count);
void dcb_RaiseCount(int pool, int count);   // to at least this
void dcb_ClaimHandle(DcbHandle handle);     // raises its pool's count to cover it

DCB* dcb_GetObject(int pool, int index);          // for numbers of our own; not checked
DCB* dcb_GetObjectChecked(int pool, int index);   // null beyond the pool's capacity
int dcb_GetIndex(int pool, const DCB* object);    // -1: not in this pool
int dcb_PoolOf(const DCB* object);                // -1: in none
bool dcb_IsObject(const void* reference);         // is it the start of a record?

DcbHandle dcb_HandleOf(const DCB* object);   // DCB_NONE for null and for records outside the pools
DCB* dcb_FromHandle(DcbHandle handle);       // null for whatever names no record; the record may be free

inline RoomRef dcb_MakeRoomRef(const DCB* building, int room) {
    return static_cast<RoomRef>(dcb_GetIndex(POOL_STATIC, building)) << 20 | static_cast<RoomRef>(room) << 12;
}
inline DCB* dcb_RoomBuilding(RoomRef room) { return dcb_GetObjectChecked(POOL_STATIC, static_cast<int>(room >> 20)); }
inline int dcb_RoomNumber(RoomRef room) { return static_cast<int>(room >> 12 & 31); }

// A free record; with key 0 only one that no object was removed from, so that late messages about the old one do
// not reach the new one. Then the next fresh one, and when all have been in use, as after an hour of a match, the
// others in turn; null when the pool is full. The caller sets item_index.
DCB* dcb_AllocObject(int pool, int key);

// The first with an item definition. Quick, as is the next function: see lookup.cpp.
DCB* dcb_FindBySsn(int ssn);   // searched in pool order
DCB* obj_FindBySsn(int pool, int ssn);

// A mission group's objects in use, pool after pool as they are named; none for group 0. The list is the caller's own,
// so that it may remove them.
std::vector<DCB*> dcb_GetGroupMembers(int group, std::initializer_list<PoolNumber> pools);

// Whoever changes `ssn` or `mission_group` of an object that is there says so. New objects need it not.
void dcb_ForgetLookups();

// Clears a record and its tail.
void dcb_Clear(DCB* object);
