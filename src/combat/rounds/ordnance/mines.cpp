#include "combat/rounds/ordnance/mines.h"
#include "game/game.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/sides.h"
#include "world/sim/collide/traces.h"
#include <cstdlib>

static constexpr Fixed SENSOR_RISE = 0x4CCC;      // 0.3 m
static constexpr Fixed SLOWEST_VEHICLE = 0xCCC;   // a tick: 3 m/s

// The sensor must see the candidate's position, raised by `rise`.
static bool Senses(const DCB* mine, const DCB& candidate, Fixed range, Angle halfAngle, Fixed rise) {
    if (!candidate.item_index || !candidate.item || !candidate.model || candidate.flags & (DCB_HIDDEN | DCB_DEAD))
        return false;
    bool own = AreComrades(mine->carrier ? mine->carrier : mine, &candidate);
    if (own && !(game_Match.mpattrib & RULE_TEAM_TRIGGERS_CLAYMORES)) return false;
    FixedVec sensor = mine->pose.position + FixedVec{0, 0, SENSOR_RISE}, way = candidate.pose.position - sensor;
    if (math_Length(way) > range) return false;
    if (std::abs(int64_t{math_FixedAtan2(way.y, way.x) - mine->pose.yaw}) > halfAngle) return false;
    return sim_TraceLineOfSight(mine, sensor, &candidate, candidate.pose.position + FixedVec{0, 0, rise}) != 0;
}

// It looks at the shins: the line to the soles would end in the ground or the floor as often as not.
bool mine_ClaymoreSensor(const DCB* mine, Fixed range, Angle halfAngle) {
    for (const PersonDcb& person : dcb_People())
        if (Senses(mine, person, range, halfAngle, SENSOR_RISE)) return true;
    return false;
}

bool mine_VehicleMineSensor(const DCB* mine, Fixed range, Angle halfAngle) {
    for (const VehicleDcb& vehicle : dcb_Moving()) {
        bool drives = std::abs(vehicle.drive_speed) >= SLOWEST_VEHICLE && obj_IsVehicle(&vehicle);
        if (drives && &vehicle != mine->parent && Senses(mine, vehicle, range, halfAngle, FIXED_ONE)) return true;
    }
    return false;
}
