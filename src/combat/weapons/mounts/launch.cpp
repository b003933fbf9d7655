#include "combat/weapons/mounts/launch.h"
#include "audio/game/sound.h"
#include "combat/player/player.h"
#include "combat/rounds/traces/sensors.h"
#include "combat/weapons/ammo/ammodef.h"
#include "net/client/requests.h"
#include "net/messages/combat.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/sides.h"
#include "worldrender/particles/particles.h"
#include <algorithm>

static PointBearing BearingOf(FixedVec way) {
    Fixed level = math_Length2D(way.x, way.y);
    return {math_Length(way), math_FixedAtan2(way.y, way.x), math_FixedAtan2(way.z, level)};
}

PointBearing wpn_AimAnglesToTarget(const FixedPose& from, FixedVec target) { return BearingOf(target - from.position); }

PointBearing wpn_AnglesToPoint(const FixedMatrix& frame, FixedVec point) {
    FixedMatrix inverse;
    math_InvertFixed(frame, &inverse);
    FixedVec local;
    geo_TransformPoint(inverse, point, &local);
    return BearingOf(local);
}

// The driver of a vehicle or a gun; anything else acts for itself.
static DCB* OperatorOf(DCB* object) {
    const VehicleDcb* vehicle = dcb_AsVehicle(object);
    return vehicle && vehicle->driver ? vehicle->driver : object;
}

// Seeking

// 0: none.
static int AmmoOf(const DCB* object) {
    if (object->ammo) return object->ammo;
    if (const WeaponDef* weapon = wpn_InHand(object)) return std::max(weapon->round_type, 0);
    const VehicleDcb* vehicle = dcb_AsVehicle(object);
    return vehicle && !(object->flags & DCB_PLAYER) ? vehicle->launch_ammo : 0;
}

DCB* wpn_FindHeatSeekTarget(DCB* object) {
    int index = AmmoOf(object);
    const AmmoDef* ammo = ammo_GetDef(index);
    if (!index || ammo->heat_det_range <= 0) return nullptr;
    SensorQuery query{.object = object,
                      .flags = SENSE_HEAT | SENSE_PEOPLE | SENSE_MOVING | SENSE_DECOYS | SENSE_NOT_CARRIER,
                      .kind = game_Role.network_game ? PREFER_HEAT : PREFER_ON_AXIS,
                      .heat_range = std::min<int>(ammo->heat_det_range, INT16_MAX) * FIXED_ONE,
                      .heat_cone = ammo->boresight_maxang,
                      .team = SideOf(OperatorOf(object))};
    player_EyeOrigin(object, &query.pose);
    return trace_BlastQuery(&query, /*found=*/nullptr, /*capacity=*/0);
}

// Launching

static void ShowLaunch(const FixedPose& launch, DCB* owner, const AmmoDef& ammo) {
    snd_Play3DDelayed(ammo.launch_sound, launch.position, owner);
    FixedVec direction = math_PointAhead(launch, FIXED_ONE) - launch.position;
    if (ammo.launch_effect) ptl_SpawnStockEffect(owner, &direction, launch.position, ammo.launch_effect);
    if (ammo.launch_light && owner) attach_CreateLight(owner, launch.position);
}

void wpn_LaunchEffect(const FixedPose& launch, DCB* owner, int ammo) {
    ShowLaunch(launch, owner, *ammo_GetDef(ammo));
    DCB* shooter = OperatorOf(owner);
    if (!game_Role.host && (!shooter || shooter != player_Local)) return;
    client_SendFireRequest({.origin = launch,
                            .owner = shooter,
                            .target = owner && owner->ai ? owner->ai->target : nullptr,
                            .flags = SHOT_BY_AMMO,
                            .weapon = ammo,
                            .mount = owner});
}

void wpn_LaunchEffectHost(const FixedPose& launch, DCB* owner, int ammo) {
    if (!game_Role.host && game_Role.network_game) return;
    client_SendFireRequest({.origin = launch, .owner = owner, .flags = SHOT_BY_AMMO, .weapon = ammo});
    ShowLaunch(launch, owner, *ammo_GetDef(ammo));
}
