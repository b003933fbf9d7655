#include "world/objects/dcb/pools.h"
#include "core/log/assert.h"
#include <algorithm>
#include <utility>

DcbPool dcb_Pools[POOLS];

static struct {
    PersonDcb* people = nullptr;
    VehicleDcb* moving = nullptr;
    StaticDcb* statics = nullptr;
    MarkerDcb* markers = nullptr;
    MarkerDcb* waypoints = nullptr;
} records;

template <typename T> static void Create(T** array, int pool, int capacity) {
    *array = new T[static_cast<size_t>(capacity)];
    dcb_Pools[pool] = {reinterpret_cast<uint8_t*>(*array), static_cast<int>(sizeof(T)), 0, capacity};
}

void dcb_CreatePools() {
    if (records.people) return;
    Create(&records.people, POOL_PEOPLE, PEOPLE_MOST);
    Create(&records.moving, POOL_MOVING, MOVING_MOST);
    Create(&records.statics, POOL_STATIC, STATIC_MOST);
    Create(&records.markers, POOL_MARKERS, MARKERS_MOST);
    Create(&records.waypoints, POOL_WAYPOINTS, WAYPOINTS_MOST);
}

void dcb_FreePools() {
    delete[] records.people;
    delete[] records.moving;
    delete[] records.statics;
    delete[] records.markers;
    delete[] records.waypoints;
    records = {};
    for (DcbPool& pool : dcb_Pools) pool = {};
    dcb_ForgetLookups();
}

template <typename T> static std::span<T> Used(T* array, int pool) {
    return {array, static_cast<size_t>(dcb_Pools[pool].count)};
}
std::span<PersonDcb> dcb_People() { return Used(records.people, POOL_PEOPLE); }
std::span<VehicleDcb> dcb_Moving() { return Used(records.moving, POOL_MOVING); }
std::span<StaticDcb> dcb_Static() { return Used(records.statics, POOL_STATIC); }
std::span<MarkerDcb> dcb_Markers() { return Used(records.markers, POOL_MARKERS); }
std::span<MarkerDcb> dcb_Waypoints() { return Used(records.waypoints, POOL_WAYPOINTS); }

int dcb_GetIndex(int pool, const DCB* object) {
    if (pool < 0 || pool >= POOLS || !object) return -1;
    const DcbPool& p = dcb_Pools[pool];
    auto at = reinterpret_cast<uintptr_t>(object), base = reinterpret_cast<uintptr_t>(p.base);
    if (!p.base || at < base) return -1;
    uintptr_t offset = at - base, size = static_cast<uintptr_t>(p.record_size);
    if (offset % size != 0 || offset / size >= static_cast<uintptr_t>(p.capacity)) return -1;
    return static_cast<int>(offset / size);
}

int dcb_PoolOf(const DCB* object) {
    for (int pool = 0; pool < POOLS; ++pool)
        if (dcb_GetIndex(pool, object) >= 0) return pool;
    return -1;
}

bool dcb_IsObject(const void* reference) { return dcb_PoolOf(static_cast<const DCB*>(reference)) >= 0; }

template <typename T> static T* As(const DCB* object, int pool, T* array) {
    int index = dcb_GetIndex(pool, object);
    return index < 0 ? nullptr : array + index;
}
PersonDcb* dcb_AsPerson(const DCB* object) { return As(object, POOL_PEOPLE, records.people); }
VehicleDcb* dcb_AsVehicle(const DCB* object) { return As(object, POOL_MOVING, records.moving); }
MarkerDcb* dcb_AsMarker(const DCB* object) {
    if (MarkerDcb* marker = As(object, POOL_MARKERS, records.markers)) return marker;
    return As(object, POOL_WAYPOINTS, records.waypoints);
}

int dcb_GetCount(int pool) { return dcb_Pools[pool].count; }

void dcb_SetCount(int pool, int count) {
    ASSERT(count >= 0 && count <= dcb_Pools[pool].capacity);
    int old = std::exchange(dcb_Pools[pool].count, std::clamp(count, 0, dcb_Pools[pool].capacity));
    if (dcb_Pools[pool].count != old) dcb_ForgetLookups();
}

void dcb_RaiseCount(int pool, int count) { dcb_SetCount(pool, std::max(count, dcb_Pools[pool].count)); }

void dcb_ClaimHandle(DcbHandle handle) {
    if (dcb_FromHandle(handle)) dcb_RaiseCount(handle >> 12, (handle & 0xFFF) + 1);
}

DCB* dcb_GetObject(int pool, int index) {
    ASSERT(pool >= 0 && pool < POOLS && index >= 0 && index < dcb_Pools[pool].capacity);
    return dcb_Pools[pool].At(index);
}

DCB* dcb_GetObjectChecked(int pool, int index) {
    if (pool < 0 || pool >= POOLS || index < 0 || index >= dcb_Pools[pool].capacity) return nullptr;
    return dcb_GetObject(pool, index);
}

DcbHandle dcb_HandleOf(const DCB* object) {
    int pool = dcb_PoolOf(object);
    return pool < 0 ? DCB_NONE : static_cast<DcbHandle>(pool << 12 | dcb_GetIndex(pool, object));
}

DCB* dcb_FromHandle(DcbHandle handle) { return dcb_GetObjectChecked(handle >> 12, handle & 0xFFF); }

DCB* dcb_AllocObject(int pool, int key) {
    ASSERT(pool >= 0 && pool < POOLS);
    dcb_ForgetLookups();
    DcbPool& p = dcb_Pools[pool];
    for (int i = 0; i < p.count; ++i) {
        DCB* object = p.At(i);
        if (object->item_index == 0 && (key != 0 || object->reuse_key == 0)) return object;
    }
    if (p.count < p.capacity) return p.At(p.count++);
    for (int i = 0; i < p.capacity; ++i) {
        p.turn = (p.turn + 1) % p.capacity;
        if (p.At(p.turn)->item_index == 0) return p.At(p.turn);
    }
    return nullptr;
}

void dcb_Clear(DCB* object) {
    dcb_ForgetLookups();
    if (PersonDcb* person = dcb_AsPerson(object))
        *person = {};
    else if (VehicleDcb* vehicle = dcb_AsVehicle(object))
        *vehicle = {};
    else if (MarkerDcb* marker = dcb_AsMarker(object))
        *marker = {};
    else
        *object = {};
}

void dcb_ResetPools() {
    for (int pool = 0; pool < POOLS; ++pool) {
        for (int i = 0; i < dcb_Pools[pool].capacity; ++i) dcb_Clear(dcb_GetObject(pool, i));
        dcb_Pools[pool].count = dcb_Pools[pool].turn = 0;
    }
}
