#include "server/rules/places/bays.h"
#include "core/math/distance.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "missions/load/create.h"
#include "net/session/send.h"
#include "server/requests.h"
#include "server/slots/slots.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/collide/parts.h"
#include <algorithm>
#include <optional>
#include <span>

static constexpr int WITHOUT_LIMIT = -1, SENT_WITHOUT_LIMIT = 255;
static constexpr int TEAMS = 5;

struct VehicleLimit {
    int item_id;
    int at_once;                 // of one side
    int allowance[TEAMS] = {};   // how many a side may still take
};

struct LimitRow {
    int item_id, at_once, allowance;
};
static constexpr LimitRow ROWS[] = {{1292, 3, -1}, {1306, 2, -1}, {1307, 2, -1}, {2010, 2, -1}, {1308, 3, -1},
                                    {1215, 3, -1}, {1300, 1, 3},  {1214, 1, 3},  {1291, 4, -1}, {1301, 2, -1},
                                    {1302, 3, -1}, {1305, 3, -1}, {1294, 3, -1}, {1295, 2, -1}, {1304, 2, -1},
                                    {1213, 2, -1}, {2015, 2, -1}, {1293, 3, -1}, {2003, 3, -1}, {1299, 3, -1},
                                    {1200, 3, -1}, {1296, 1, 3},  {1303, 1, 3}};

static std::vector<VehicleLimit> limits;

void server_ResetVehicleLimits() {
    limits.clear();
    for (const LimitRow& row : ROWS) {
        limits.push_back({row.item_id, row.at_once});
        std::ranges::fill(limits.back().allowance, row.allowance);
    }
}

static int CountInPlay(int itemId, int team) {
    return static_cast<int>(std::ranges::count_if(dcb_Moving(), [&](const VehicleDcb& vehicle) {
        bool taken = (vehicle.flags & DCB_NO_RESPAWN) && !(vehicle.flags & DCB_HIDDEN);
        return vehicle.item && vehicle.item->id == itemId && vehicle.team == team && taken;
    }));
}

static int& AllowanceOf(VehicleLimit& limit, int team) {
    return limit.allowance[static_cast<size_t>(std::clamp(team, 0, TEAMS - 1))];
}

static int CountSpawnable(VehicleLimit& limit, int team) {
    if (game_Match.unlimited_vehicles) return SENT_WITHOUT_LIMIT;
    int allowance = AllowanceOf(limit, team);
    if (limit.at_once == WITHOUT_LIMIT) return allowance == WITHOUT_LIMIT ? SENT_WITHOUT_LIMIT : allowance;
    int free = std::max(limit.at_once - CountInPlay(limit.item_id, team), 0);
    return allowance == WITHOUT_LIMIT ? free : std::min(free, allowance);
}

void server_OnVehicleLimits(ServerPlayerSlot* slot, const VehicleLimitsRequest&) {
    VehicleLimitsMessage message;
    for (VehicleLimit& limit : limits) {
        int allowance = game_Match.unlimited_vehicles ? WITHOUT_LIMIT : AllowanceOf(limit, slot->team);
        message.limits.push_back({limit.item_id, CountSpawnable(limit, slot->team),
                                  allowance == WITHOUT_LIMIT ? SENT_WITHOUT_LIMIT : allowance});
    }
    net_Send(ToSlot(slot), std::move(message));
}

// Null: it may be taken without limit.
static VehicleLimit* LimitOf(int itemId) {
    if (game_Match.unlimited_vehicles) return nullptr;
    auto limit = std::ranges::find(limits, itemId, &VehicleLimit::item_id);
    return limit == limits.end() ? nullptr : &*limit;
}

// A vehicle that was left there would be thrown about by the new one.
static bool IsFree(FixedVec place) {
    static constexpr Fixed ROOM = 3 * FIXED_ONE;
    return std::ranges::none_of(dcb_Moving(), [&](const VehicleDcb& vehicle) {
        return obj_IsVehicle(&vehicle) && !(vehicle.flags & DCB_HIDDEN) &&
               math_Distance2D(vehicle.pose.position, place) - vehicle.size < ROOM;
    });
}

// The first free one of the places that the bay's model marks. None: they are all taken.
static std::optional<FixedVec> FindPlace(DCB* bay) {
    const GpmModel* model = sim_GetShownModel(bay);
    int points = model ? static_cast<int>(model->userpoints.size()) : 0;
    bool marked = false;
    for (const char* name : {"boat", "helo"})
        for (int number = 1; number <= points; ++number) {
            FixedVec place;
            if (!name_Same(modelgpm_GetUserpoint(model, number)->name, name)) continue;
            marked = sim_GetUserpointWorld(bay, /*name=*/nullptr, number, &place);
            if (marked && IsFree(place)) return place;
        }
    if (marked) return std::nullopt;
    return bay->pose.position + FixedVec{0, 0, 2 * FIXED_ONE};
}

static void HandOver(DCB* vehicle, PersonDcb* player) {
    vehicle->flags |= DCB_NO_RESPAWN;
    for (VehicleDcb& part : dcb_Moving())
        if (&part == vehicle || (vehicle->group && part.item && part.group == vehicle->group)) part.carrier = player;
    dcb_BoardSeat(dcb_HandleOf(player), dcb_HandleOf(vehicle), SEAT_DRIVER);
}

static bool IsAtBay(const DCB& player, const DCB* bay) {
    static constexpr Fixed REACH = 5 * FIXED_ONE;
    return bay && bay->item && (bay->item->attrib2 & ITEM2_VEHICLE_BAY) &&
           math_Length(player.pose.position - bay->pose.position) - bay->size < REACH;
}

void server_OnVehicle(ServerPlayerSlot* slot, const VehicleRequest& request) {
    PersonDcb* player = slot->player;
    DCB* bay = dcb_FromHandle(request.depot);
    if (!IsAtBay(*player, bay) || (player->flags & DCB_DEAD)) return;
    if (request.choice < 0 || request.choice >= SPAWNABLES_MOST) return;
    if (!(bay->item->vehicles >> request.choice & 1) || (bay->team && bay->team != player->team)) return;
    int itemId = itm_Spawnables[request.choice].item_id;
    VehicleLimit* limit = LimitOf(itemId);
    if (!itemId || (limit && !CountSpawnable(*limit, player->team))) return;
    std::optional<FixedVec> place = FindPlace(bay);
    if (!place) return;
    MissionObjectRecord record;
    record.type = itemId;
    record.position = *place;
    record.team = static_cast<uint8_t>(player->team);
    DCB* vehicle = mission_SpawnObject(record);
    if (!vehicle) return;
    if (limit && AllowanceOf(*limit, player->team) > 0) --AllowanceOf(*limit, player->team);
    vehicle->pose.yaw = vehicle->previous.yaw = bay->pose.yaw;
    HandOver(vehicle, player);
}
