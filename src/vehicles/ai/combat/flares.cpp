// Drops the flares with which an aircraft leads missiles astray.
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/launch.h"
#include "vehicles/ai/combat/combat.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/poses.h"

// Where a flare leaves the hull; level points throw it upwards.
static FixedPose GetFlarePose(const VehicleDcb* vehicle, const GpmUserpoint& point) {
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, vehicle);
    FixedPose pose;
    math_TransformFixed(matrix, point.position, &pose.position);
    FixedVec direction = point.orientation;
    // 0x6000 is 0.375 in 16.16 numbers. It is set before the rotation, so upwards means the hull's
    // own up and a banking aircraft throws its flares aside.
    if (direction.z == 0) direction.z = 0x6000;
    geo_RotatePoint(matrix, direction, &direction);
    // The rotated direction is turned back into angles, because a launch takes a pose.
    pose.yaw = math_FixedAtan2(direction.y, direction.x);
    pose.pitch = math_FixedAtan2(direction.z, math_Length2D(direction.x, direction.y));
    return pose;
}

void ai_DropFlares(VehicleDcb* vehicle) {
    const AiVehicleRecord* record = vehicle->vehicle_ai;
    if (!record) return;
    int flare = ammo_FindByName(record->profile->type == PROFILE_GROUND ? "GROUND_FLARE" : "FLARE");
    // Ammunition number 0 means that no such flare is known.
    if (!flare) return;
    for (int i = 0; i < record->flare_point_count; ++i)
        wpn_LaunchEffect(GetFlarePose(vehicle, *record->flare_points[i]), vehicle, flare);
    // A model without flare points drops a single flare from the vehicle's own pose.
    if (record->flare_point_count == 0) wpn_LaunchEffect(vehicle->pose, vehicle, flare);
}
