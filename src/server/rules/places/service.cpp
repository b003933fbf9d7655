#include "server/rules/places/service.h"
#include "combat/weapons/defs/weapondef.h"
#include "game/game.h"
#include "server/rules/places/zones.h"
#include "server/senders.h"
#include "server/server.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include <algorithm>
#include <utility>

static constexpr int REPAIRED_AFTER = 120, COUNTS_AFTER = 5;   // seconds

namespace {

struct Service {
    int seconds = 0;      // on the point
    int left_frame = 0;   // 0: it was never served
    bool rearmed = false;
};

}   // namespace

static struct {
    Service vehicles[MOVING_MOST];
    bool has_points = false;
} service;

static Service* ServiceOf(const DCB* vehicle) {
    int index = dcb_GetIndex(POOL_MOVING, vehicle);
    return index < 0 ? nullptr : &service.vehicles[index];
}

void server_ResetService() {
    std::ranges::fill(service.vehicles, Service{});
    service.has_points = std::ranges::any_of(itm_Defs, [](const ItemDef& item) { return item.attrib2 & ITEM2_FARP; });
}

int server_GetServiceWait(const DCB* vehicle) {
    const Service* state = ServiceOf(vehicle);
    if (!state || !state->left_frame) return 0;
    return std::max(cfg_Settings.farp_reuse_time - (server_State.frame - state->left_frame) / TICKS_PER_SECOND, 0);
}

bool server_IsRearmed(const DCB* vehicle) {
    const Service* state = ServiceOf(vehicle);
    return state && state->seconds && state->rearmed;
}

static bool IsServed(const DCB& vehicle) {
    const DCB* point = vehicle.support;
    if (!(vehicle.flags2 & DCB2_PART_CONTACT) || !point || !point->item) return false;
    if (!(point->item->attrib2 & ITEM2_FARP)) return false;
    if (point->zone)
        return point->zone <= ZONE_NUMBER_MOST && server_Zones.TeamZoneMask(vehicle.team) >> point->zone & 1;
    return !game_IsTeamGame() || point->team == vehicle.team;
}

// True: it is full.
static bool Refill(WeaponSlot* gun, int seconds) {
    const WeaponDef* weapon = gun->weapon;
    if (!weapon || gun->carried < 0) return true;
    auto [amount, interval] = weapon->farpinfo;
    int lacking = std::min<int>(weapon->startrounds, INT16_MAX) - gun->loaded - gun->carried;
    if (lacking <= 0 || amount <= 0 || interval <= 0) return true;
    int given = seconds % interval ? 0 : std::min(amount, lacking);
    gun->carried = static_cast<int16_t>(gun->carried + given);
    if (given) server_SendGunRounds(gun);
    return given == lacking;
}

static void Serve(DCB* vehicle, Service* state) {
    if (++state->seconds > REPAIRED_AFTER)
        vehicle->health = std::max(vehicle->health, static_cast<int16_t>(vehicle->item->hp - 1));
    state->rearmed = !(vehicle->item->attrib & ITEM_EWEAP) || Refill(&vehicle->gun, state->seconds);
    if (!vehicle->group) return;
    for (DCB* member : mission_ObjectSets.lists[vehicle->group])
        if (member != vehicle && !Refill(&member->gun, state->seconds)) state->rearmed = false;
}

void server_FarpTick() {
    if (!service.has_points) return;
    for (DCB& vehicle : dcb_Moving()) {
        if (!obj_IsVehicle(&vehicle) || (vehicle.flags & (DCB_HIDDEN | DCB_DEAD)) || server_GetServiceWait(&vehicle))
            continue;
        Service* state = ServiceOf(&vehicle);
        if (IsServed(vehicle))
            Serve(&vehicle, state);
        else if (std::exchange(state->seconds, 0) > COUNTS_AFTER)
            state->left_frame = server_State.frame;
    }
}
