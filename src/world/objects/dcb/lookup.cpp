// Finding objects by SSN and by mission group without a walk through the pools: events and scripts ask hundreds of
// times a tick. The chains are built anew when a question follows a change.
#include "world/objects/dcb/pools.h"
#include <algorithm>

static constexpr int SSN_CHAINS = 1024, GROUPS = 64;
static constexpr int FIRST_OF_POOL[] = {0, PEOPLE_MOST, PEOPLE_MOST + MOVING_MOST,
                                        PEOPLE_MOST + MOVING_MOST + STATIC_MOST,
                                        PEOPLE_MOST + MOVING_MOST + STATIC_MOST + MARKERS_MOST};
static constexpr int OBJECTS_MOST = FIRST_OF_POOL[POOL_WAYPOINTS] + WAYPOINTS_MOST;

// Each chain runs in pool order. What it names may be gone or changed by now: readers look.
static struct {
    bool current = false;
    DcbHandle ssn[SSN_CHAINS], group[POOLS][GROUPS];              // the first of each chain
    DcbHandle next_ssn[OBJECTS_MOST], next_group[OBJECTS_MOST];   // by place
} chains;

static int PlaceOf(DcbHandle handle) { return FIRST_OF_POOL[handle >> 12] + (handle & 0xFFF); }

static void Build() {
    std::ranges::fill(chains.ssn, DCB_NONE);
    for (auto& pool : chains.group) std::ranges::fill(pool, DCB_NONE);
    for (int pool = POOLS - 1; pool >= 0; --pool)
        for (int i = dcb_GetCount(pool) - 1; i >= 0; --i) {
            const DCB* object = dcb_GetObject(pool, i);
            if (!object->item) continue;
            auto handle = static_cast<DcbHandle>(pool << 12 | i);
            DcbHandle& same = chains.ssn[object->ssn & (SSN_CHAINS - 1)];
            chains.next_ssn[PlaceOf(handle)] = same;
            same = handle;
            if (object->mission_group <= 0 || object->mission_group >= GROUPS) continue;
            DcbHandle& fellow = chains.group[pool][object->mission_group];
            chains.next_group[PlaceOf(handle)] = fellow;
            fellow = handle;
        }
    chains.current = true;
}

void dcb_ForgetLookups() { chains.current = false; }

template <class Test> static DCB* FindBySsn(int ssn, Test inPool) {
    if (!chains.current) Build();
    for (DcbHandle at = chains.ssn[ssn & (SSN_CHAINS - 1)]; at != DCB_NONE; at = chains.next_ssn[PlaceOf(at)]) {
        DCB* object = dcb_GetObject(at >> 12, at & 0xFFF);
        if (object->item && object->ssn == ssn && inPool(at >> 12)) return object;
    }
    return nullptr;
}

DCB* dcb_FindBySsn(int ssn) {
    return FindBySsn(ssn, [](int) { return true; });
}
DCB* obj_FindBySsn(int pool, int ssn) {
    return FindBySsn(ssn, [pool](int of) { return of == pool; });
}

std::vector<DCB*> dcb_GetGroupMembers(int group, std::initializer_list<PoolNumber> pools) {
    std::vector<DCB*> members;
    if (group <= 0 || group >= GROUPS) return members;
    if (!chains.current) Build();
    for (PoolNumber pool : pools)
        for (DcbHandle at = chains.group[pool][group]; at != DCB_NONE; at = chains.next_group[PlaceOf(at)]) {
            DCB* object = dcb_GetObject(at >> 12, at & 0xFFF);
            if (object->item && object->mission_group == group) members.push_back(object);
        }
    return members;
}
