#include "combat/rules/flags.h"
#include "world/objects/dcb/dcb.h"
#include "world/sim/collide/traces.h"

static constexpr Fixed BEHIND = -FIXED_ONE * 3 / 10, SHOULDERS = FIXED_ONE * 6 / 10;
static constexpr Angle LEANS_BACK = ANGLE_QUARTER / 6;

static void Ride(DCB* flag, const DCB* carrier) {
    flag->pose = {carrier->pose.position, carrier->pose.yaw, LEANS_BACK};
    flag->pose.position = math_PointAhead({carrier->pose.position, carrier->pose.yaw}, BEHIND);
    flag->pose.position.z += SHOULDERS;
    flag->placed = 0;
}

static void Stand(DCB* flag) {
    FixedVec& at = flag->pose.position;
    flag->pose.pitch = flag->pose.roll = 0;
    at.z = sim_TraceSegment(at + FixedVec{0, 0, FIXED_ONE}, flag, /*hit=*/nullptr, /*noTerrain=*/false);
    flag->placed = 1;
}

void flag_Move(DCB* flag) {
    if (flag->carrier)
        Ride(flag, flag->carrier);
    else if (!flag->placed)
        Stand(flag);
}
