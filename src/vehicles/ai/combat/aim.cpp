// Aiming: through which muzzle a vehicle fires, how its turret turns, and whether the target can be hit.
#include "combat/rounds/traces/sensors.h"
#include "combat/weapons/mounts/muzzles.h"
#include "combat/weapons/slots/guns.h"
#include "vehicles/ai/combat/weapons.h"
#include "vehicles/ai/states/table.h"
#include "world/models/pose/attach.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include <algorithm>
#include <cstdlib>

// A turret's heading is kept clockwise from the hull's, as its model turns.
static Angle Mirrored(Angle heading) { return -1 - heading; }

// --- The sensor

// What a gunner at this pose perceives of the target.
static bool Perceives(VehicleDcb* vehicle, const FixedPose& pose, FieldOfView opening, AimForm form,
                      SensorContact* contact) {
    const AiProfile& profile = *vehicle->vehicle_ai->profile;
    // An opening above the largest positive Angle would turn negative in the cast, so it is cut
    // off there.
    auto cone = [](FieldOfView fov) { return static_cast<Angle>(std::min<FieldOfView>(fov, 0x7FFFFFFF)); };
    uint32_t flags = SENSE_RADAR | SENSE_HEAT | SENSE_SIGHT_CONE | SENSE_ANY_SIDE | SENSE_PEOPLE | SENSE_MOVING;
    // AIM_AGAIN leaves out the test of the path to the target; the other conditions still hold.
    if (form == AIM_AGAIN) flags |= SENSE_NO_PATH_TEST;
    SensorQuery query{.pose = pose,
                      .object = vehicle,
                      .flags = flags,
                      .heat_range = profile.view_dist,
                      .radar_range = profile.radar_dist,
                      .sight_cone = cone(opening),
                      .heat_cone = cone(profile.view_fov),
                      .radar_cone = cone(profile.radar_fov)};
    return trace_SensorTestOne(query, vehicle->vehicle_ai->target, contact);
}

// True as soon as one of the two weapons perceives the target. It looks from the vehicle's own
// position, not from a muzzle, and leaves the record as it is, so it can be asked without aiming.
bool ai_HasLineOfFire(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (!record->target) return false;
    for (int number : {WEAPON_PRIMARY, WEAPON_SECONDARY}) {
        AiWeaponView weapon = ai_GetWeapon(record, number);
        // Only exactly 0 is empty. A count below 0 passes, as ChooseMuzzle takes that for rounds
        // that never run out.
        if (!weapon.rounds) continue;
        FixedPose pose = vehicle->pose;
        // Mirroring twice gives the first heading back, -1 - (-1 - h) = h, so this turns the
        // clockwise turret heading into the sense of the hull's yaw.
        pose.yaw += weapon.IsTurret() ? Mirrored(record->turret_pose.yaw) : weapon.profile.facing;
        SensorContact contact;
        if (Perceives(vehicle, pose, weapon.profile.fov, AIM_CHECKED, &contact)) return true;
    }
    return false;
}

// --- Muzzles

// They fire in turn: by the rounds that are left, or by a count of their own where those never run out.
static const GpmUserpoint* ChooseMuzzle(AiVehicleRecord* record, const AiWeaponView& weapon) {
    if (weapon.muzzles.empty()) return nullptr;
    // With 3 muzzles, 7 rounds left give index 1, then 6 give 0 and 5 give 2. For counts below 1
    // this index is replaced below.
    auto count = static_cast<uint32_t>(weapon.muzzles.size()), index = static_cast<uint32_t>(weapon.rounds) % count;
    if (weapon.rounds < 1) {
        // The counter runs down and is refilled before it is used at 0. With 2 muzzles, 5 and 4
        // give the indices 1 and 0.
        if (record->muzzle_cycle == 0) record->muzzle_cycle = UINT32_MAX;
        index = record->muzzle_cycle-- % count;
    }
    record->muzzle_flags = static_cast<uint8_t>(index | MUZZLE_USED);
    return weapon.muzzles[index];
}

// Where it is now, the turret as its registers turn it.
static FixedVec GetMuzzlePlace(VehicleDcb* vehicle, const GpmUserpoint& muzzle) {
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, vehicle);
    GpmModel* model = vehicle->model;
    if (model->levels.empty()) {
        FixedVec place;
        math_TransformFixed(matrix, muzzle.position, &place);
        return place;
    }
    // The item's pose function has to run before the userpoint is looked up, so that the model
    // stands as this vehicle poses it.
    if (vehicle->item->pose) vehicle->item->pose(model, vehicle);
    FixedPose place;
    attach_GetUserpointWorld(&place, matrix, /*direction=*/nullptr, vehicle, muzzle, *model);
    return place.position;
}

// The point that the muzzle turns about.
static FixedVec GetTurretPlace(const VehicleDcb* vehicle, const GpmUserpoint& muzzle) {
    const std::vector<CObject>& parts = vehicle->model->collision.objects;
    // A negative part becomes a huge number in this cast, so the one comparison below catches it
    // too; the muzzle's own position then stands in for the pivot.
    auto part = static_cast<size_t>(muzzle.subObject);
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, vehicle);
    FixedVec place;
    math_TransformFixed(matrix, part < parts.size() ? parts[part].pivot : muzzle.position, &place);
    return place;
}

// --- Turrets: a part of the hull, or a gun that is attached to it

// Null when it has none, or when somebody stands at it and aims himself.
static VehicleDcb* GetAttachedGun(const VehicleDcb* vehicle) {
    if (!vehicle->group) return nullptr;
    // The first armed attachment of this vehicle decides: if it has a driver, the search ends with
    // null and no further gun is tried.
    for (DCB* member : mission_ObjectSets.lists[vehicle->group]) {
        VehicleDcb* gun = dcb_AsVehicle(member);
        if (gun && gun->parent == vehicle && gun->attachment && wpn_CarriesGun(gun)) return gun->driver ? nullptr : gun;
    }
    return nullptr;
}

static FixedVec GetMuzzlePlace(VehicleDcb* gun) {
    FixedPose place;
    wpn_GetMuzzlePosition(&place, /*direction=*/nullptr, gun, &gun->gun);
    return place.position;
}

void ai_TurnAttachedGun(const VehicleDcb* vehicle) {
    const AiVehicleRecord* record = vehicle->vehicle_ai;
    if (!((record->profile->primary.flags | record->profile->secondary.flags) & WEAPON_TURRET)) return;
    if (VehicleDcb* gun = GetAttachedGun(vehicle)) {
        gun->turret_yaw = Mirrored(record->turret_pose.yaw);
        gun->turret_pitch = record->turret_pose.pitch;
    }
}

// False: it still turns.
static bool TurnTurret(AiVehicleRecord* record, uint32_t weaponFlags) {
    static constexpr Angle SLOW = 25977624, SLOW_STEP = 34636833, FAST = 51955249, FAST_STEP = 69273666;
    // How far the turret still has to turn. It arrives at once when this is less than
    // think_interval times the rate, or when the weapon is neither slow nor fast. A slow one at an
    // interval of 4 has a limit of 103910496: 100000000 is closed in this call, while 120000000
    // shrinks by one SLOW_STEP and gives false.
    Angle left = record->muzzle_pose.yaw - record->turret_pose.yaw;
    if (weaponFlags & (WEAPON_SLOW | WEAPON_FAST)) {
        bool slow = weaponFlags & WEAPON_SLOW;
        // Both sides are 64 bits wide: the lowest Angle has no positive counterpart in its own
        // type, and FAST times 42 already exceeds 32 signed bits.
        if (std::abs(int64_t{left}) >= int64_t{record->think_interval} * (slow ? SLOW : FAST)) {
            Angle step = slow ? SLOW_STEP : FAST_STEP;
            record->turret_pose.yaw += left > 0 ? step : -step;
            return false;
        }
    }
    // Pitch is taken over only here; while the yaw still steps, the old pitch stays.
    record->turret_pose = record->muzzle_pose;
    return true;
}

// --- Aiming

static FixedPose Turned(const FixedPose& pose, Angle yaw, Angle pitch) {
    // The turns go through a matrix because yaw and pitch are relative to the pose. Adding them to
    // its angles would be right only for a level hull.
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, pose);
    math_RotateFixedMatrix(&matrix, yaw, pitch, 0);
    FixedPose turned = pose;
    math_MatrixToAngles(&turned, matrix);
    return turned;
}

// How far beyond the target, as the vehicle stands, it aims.
static Fixed GetAimOffset(const AiVehicleRecord* record) {
    // AI_ATEAM comes before AI_ATEAM_LOCK when both are set. The fixed offset is negative, so it
    // aims 3 units short of the target, along the hull's heading.
    uint32_t flags = record->profile->combat_flags;
    if (flags & AI_ATEAM) return record->lock_offset;
    return flags & AI_ATEAM_LOCK ? -3 * FIXED_ONE : 0;
}

static bool FindAim(VehicleDcb* vehicle, const FixedPose& from, FieldOfView opening, AimForm form,
                    SensorContact* contact) {
    // The sensor takes the target as an object, so the offset is applied by moving the live object
    // for the length of this one call. It must be put back before anything can return.
    FixedVec& target = vehicle->vehicle_ai->target->pose.position;
    FixedVec place = target;
    target = math_PointAhead({target, vehicle->pose.yaw, 0, 0}, GetAimOffset(vehicle->vehicle_ai));
    bool found = Perceives(vehicle, from, opening, form, contact);
    target = place;
    // The widest bearing allowed to either side, in the steps of ai_FoldBearing. The bit that is
    // set first keeps it at 1 or more: an opening of 0 gives 1, and 0x40000000 gives 33.
    int most = static_cast<int>((opening | 0x2000000) >> 25);
    return found && ai_FoldBearing(contact->yaw) <= most && ai_FoldBearing(contact->pitch) <= most;
}

// True when the weapon points where it should, with `shot` as the pose to fire from. On false
// `shot` may already be overwritten and must not be used. A weapon with a locked pitch needs no
// target.
bool ai_AimWeapon(VehicleDcb* vehicle, int number, AimForm form, FixedPose* shot) {
    static constexpr Fixed ABOVE = 2 * FIXED_ONE;   // without muzzles
    AiVehicleRecord* record = vehicle->vehicle_ai;
    AiWeaponView weapon = ai_GetWeapon(record, number);
    const AiWeapon& profile = weapon.profile;
    bool isLocked = profile.flags & (WEAPON_PITCHLOCKED | WEAPON_PITCHLOCKED_MINUS45);
    if (!isLocked && !record->target) return false;

    record->muzzle_flags = 0;
    // This moves the muzzle cycle on for weapons without a count of rounds, even if the aiming
    // fails further down.
    const GpmUserpoint* muzzle = ChooseMuzzle(record, weapon);
    VehicleDcb* gun = weapon.IsTurret() && !muzzle ? GetAttachedGun(vehicle) : nullptr;
    *shot = vehicle->pose;
    shot->yaw += profile.facing;
    if (gun)   // it turns about its mount, as high as the barrel lies
        shot->position = {gun->pose.position.x, gun->pose.position.y, GetMuzzlePlace(gun).z};
    else if (!muzzle)
        shot->position.z += ABOVE;
    else
        shot->position = weapon.IsTurret() ? GetTurretPlace(vehicle, *muzzle) : GetMuzzlePlace(vehicle, *muzzle);

    SensorContact aim;   // relative to the shot pose
    if (isLocked)
        aim.pitch = profile.flags & WEAPON_PITCHLOCKED ? record->weapon_pitch : -45 * ANGLE_DEGREE;
    else if (!FindAim(vehicle, *shot, profile.fov, form, &aim))
        return false;
    *shot = Turned(*shot, aim.yaw, aim.pitch);
    if (!weapon.IsTurret()) return true;

    // aim.yaw counts from the shot pose, which already includes the facing. Adding the facing
    // makes it relative to the hull, as the turret's heading is kept.
    record->muzzle_pose = {shot->position, Mirrored(aim.yaw + profile.facing), aim.pitch, 0};
    if (!TurnTurret(record, isLocked ? 0 : profile.flags)) return false;
    // The aim was taken from the pivot, which stays put while the turret turns; the round leaves
    // from the muzzle.
    if (muzzle) shot->position = GetMuzzlePlace(vehicle, *muzzle);
    if (gun) {
        // The gun has to be turned before its muzzle is asked for, or the shot would start from
        // where the barrel pointed before.
        ai_TurnAttachedGun(vehicle);
        shot->position = GetMuzzlePlace(gun);
    }
    return true;
}
