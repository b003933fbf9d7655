#include "combat/weapons/mounts/mounts.h"
#include "combat/player/hands/select.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/player.h"
#include "combat/weapons/mounts/muzzles.h"
#include "combat/weapons/slots/guns.h"
#include "combat/weapons/states/actions.h"
#include "combat/weapons/states/states.h"
#include "server/senders.h"
#include "world/models/models.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include <algorithm>
#include <utility>

static constexpr Angle AIM_MARGIN = 0x1FFFF;

void wpn_SetupGun(VehicleDcb* gun) {
    const ItemDef* item = gun->item;
    for (int entry = 0; entry < MUZZLE_OVERHEAT; ++entry)
        gun->muzzles[entry] = static_cast<uint8_t>(wpn_FindUserpointIndex(gun->model, item->weapon_points[entry]));
    gun->muzzles[MUZZLE_OVERHEAT] = 0;
    wpn_CompleteMuzzleTable(gun->muzzles);
    std::ranges::copy(gun->muzzles, gun->second_muzzles);
    gun->view_point = static_cast<uint8_t>(item->camera_point);
    gun->operator_point = item->seat_points[SEAT_GUNNER];
    gun->gun_seat = gun->parent ? gun->group_member : 0;
    wpn_InitVehicleGun(item->attrib2 & ITEM2_HAS_TURRET ? &gun->second_gun : &gun->gun, gun);
}

// Taking and leaving

static void PutInHand(PersonDcb* person, WeaponSlot* slot) {
    if (slot) slot->view_flags &= ~SLOT_AIMED;   // who had it before them aimed for themselves
    wpn_TakeInHand(person, slot);
    if (person != player_Local) return;
    player_State.asked = slot;
    player_State.trigger_again = false;
    player_ResetZoom();
}

// The weapon that they had before the first of the guns that they have gone through.
static WeaponSlot* HandWeaponOf(const PersonDcb* person) {
    WeaponSlot* slot = person->weapon;
    bool emplaced = slot && slot->weapon && (slot->weapon->flags1 & WF_EMPLACED);
    return emplaced ? slot->saved_slot : slot;
}

// The player's mouse raises such a gun, while their view stays level.
static bool TakesThePitch(const PersonDcb* gunner, const WeaponSlot* state) {
    return gunner == player_Local && state && state->weapon && (state->weapon->flags1 & WF_ABSORB_PITCH);
}

// Their hands are at the gun at once, whatever their own weapon was about to do.
static void TakeUp(PersonDcb* gunner, WeaponSlot* state) {
    if (gunner->weapon && gunner->weapon != state) {
        wpn_StopEffects(gunner->weapon);
        wpn_EndChange(gunner->weapon);
    }
    if (gunner->weapon != state) state->saved_slot = HandWeaponOf(gunner);
    state->owner = gunner;
    PutInHand(gunner, state);
    server_SendGunRounds(state);
    if (gunner == player_Local && state->weapon) player_PrepareAim(state);
}

void wpn_TakeVehicleGun(PersonDcb* driver, VehicleDcb* vehicle) {
    WeaponSlot* state = wpn_GetVehicleWeaponState(vehicle);
    if (state && state->weapon) TakeUp(driver, state);
}

bool wpn_MountGun(PersonDcb* gunner, VehicleDcb* gun, int seat, bool force) {
    bool unarmed = (gunner->flags & DCB_PLAYER) && !gunner->weapon;
    if (!force && !game_Role.network_game && unarmed) return false;
    if (gunner == player_Local) player_ResetZoom();
    if (game_Role.host && gun->driver && gun->driver != gunner) return false;

    VehicleDcb* parent = dcb_AsVehicle(gun->parent);
    if (parent && (gun->gun.view_flags & SLOT_OF_PARENT)) {
        parent->second_gun.view_flags &= ~SLOT_OF_PARENT;
        parent->second_gun.owner = gunner;
        gun->gun.view_flags &= ~SLOT_OF_PARENT;
    }
    WeaponSlot* state = wpn_CarriesGun(gun) ? wpn_GetVehicleWeaponState(gun) : &gun->gun;
    TakeUp(gunner, state);

    gunner->flags = (gunner->flags & ~(DCB_AIRBORNE | DCB_IN_WATER)) | DCB_MOUNTED;
    gunner->mounted_on = gun;
    gunner->mount_kind = MOUNT_GUNNER;
    gunner->seat = static_cast<uint8_t>(seat);
    gunner->velocity = {};
    gunner->pose.yaw = gun->pose.yaw + gun->turret_yaw;
    gunner->pose.pitch = TakesThePitch(gunner, state) ? 0 : gun->pose.pitch + gun->turret_pitch;
    gun->view_yaw = gunner->pose.yaw;
    gun->view_pitch = gunner->pose.pitch;
    gun->driver = gunner;
    gun->occupants[SEAT_GUNNER] = dcb_HandleOf(gunner);
    return true;
}

// A gun that nobody holds does not go on firing. It keeps its rounds and its heat.
static void Release(WeaponSlot* state) {
    state->owner = nullptr;
    state->saved_slot = nullptr;
    state->state = state->next_state = state->prev_state = WS_IDLE;
    state->countdown = 0;
    state->phase = 0;
    state->burst = 0;
    state->sound_counter = 0;
}

void wpn_SwitchSeatWeapon(PersonDcb* gunner, bool toVehicles) {
    DCB* seat = gunner->mounted_on;
    WeaponSlot* before = wpn_GetVehicleWeaponState(seat);
    const VehicleDcb* vehicle = before && obj_IsVehicle(seat->parent) ? dcb_AsVehicle(seat->parent) : nullptr;
    if (!before || (toVehicles && !(wpn_CarriesGun(vehicle) && vehicle->second_gun.weapon))) return;
    if (toVehicles)
        seat->gun.view_flags |= SLOT_OF_PARENT;
    else
        seat->gun.view_flags &= ~SLOT_OF_PARENT;
    WeaponSlot* state = wpn_GetVehicleWeaponState(seat);
    if (state == before) return;
    state->saved_slot = before->saved_slot;
    state->owner = gunner;
    Release(before);
    PutInHand(gunner, state);
    server_SendGunRounds(state);
}

void wpn_LeaveGun(PersonDcb* gunner, VehicleDcb* gun) {
    WeaponSlot* own = wpn_CarriesGun(gun) ? wpn_GetVehicleWeaponState(gun) : &gun->gun;
    WeaponSlot* hand = own->saved_slot;
    Release(own);
    PutInHand(gunner, hand);
    gunner->eye_offset.x = gunner->eye_offset.y = 0;
    if (gunner != player_Local || !hand) return;
    wpn_RequestSwitchTo(hand);
    player_AnimateRaise(/*up=*/true);
}

// Aiming

AimLimits wpn_GetGunAimLimits(const WeaponSlot* state, const DCB* gun) {
    const VehicleDcb* mounted = wpn_CarriesGun(gun) ? dcb_AsVehicle(gun) : nullptr;
    if (mounted && mounted->parent && mounted->parent->item && mounted->gun_seat < SEATS) {
        const SeatLimits& seat = mounted->parent->item->seat_limits[mounted->gun_seat];
        if (seat.yaw_up || seat.yaw_down || seat.pitch_up || seat.pitch_down)
            return {seat.yaw_up, seat.yaw_down, seat.pitch_up, seat.pitch_down};
    }
    const WeaponDef* w = state ? state->weapon : nullptr;
    return w ? AimLimits{w->targetyawrange, -w->targetyawrange, w->targetpitchmax, w->targetpitchmin} : AimLimits{};
}

bool wpn_ClampAim(Angle* angle, Angle upper, Angle lower) {
    bool high = *angle > int64_t{upper} - AIM_MARGIN, low = *angle < int64_t{lower} + AIM_MARGIN;
    if (high) *angle = upper;
    if (low && !high) *angle = lower;
    return high || low;
}

// Where somebody looks who is turned by a matrix, or seen from a hull whose matrix was inverted.
static void TurnLook(const FixedMatrix& by, Angle* yaw, Angle* pitch) {
    constexpr Fixed FAR = 1000 * FIXED_ONE;   // for the angles' sake
    FixedVec way = math_PointAhead({{}, *yaw, *pitch}, FAR);
    geo_RotatePoint(by, way, &way);
    *yaw = math_FixedAtan2(way.y, way.x);
    *pitch = math_FixedAtan2(way.z, math_Length2D(way.x, way.y));
}

// On a slope the hull lies askew, and the gun's angles are not the differences of the view's and the hull's.
static void TurnGunOfTiltedHull(PersonDcb* gunner, VehicleDcb* gun, const AimLimits& limits) {
    FixedMatrix hull, toHull;
    math_AnglesToMatrix(&hull, gun->pose);
    math_InvertFixed(hull, &toHull);
    Angle yaw = gunner->pose.yaw, pitch = gunner->pose.pitch;
    TurnLook(toHull, &yaw, &pitch);
    bool turnsAllRound = limits.yaw_up <= limits.yaw_down;
    bool held = !turnsAllRound && wpn_ClampAim(&yaw, limits.yaw_up, limits.yaw_down);
    held |= wpn_ClampAim(&pitch, limits.pitch_up, limits.pitch_down);
    gun->turret_yaw = yaw;
    gun->turret_pitch = pitch;
    if (!held) return;
    TurnLook(hull, &yaw, &pitch);
    gunner->pose.yaw = yaw;
    gunner->pose.pitch = pitch;
}

// The view cannot go where the gun cannot, except in pitch when the weapon has an elevation of its own.
static void TurnGun(PersonDcb* gunner, VehicleDcb* gun) {
    const WeaponSlot* state = wpn_GetVehicleWeaponState(gun);
    AimLimits limits = wpn_GetGunAimLimits(state, gun);
    gunner->pose.yaw += gun->pose.yaw - gun->previous.yaw;   // a vehicle that turns takes them round
    bool elevates = TakesThePitch(gunner, state), tilted = gun->pose.pitch || gun->pose.roll;
    if (tilted && !elevates) return TurnGunOfTiltedHull(gunner, gun, limits);
    gun->turret_yaw = gunner->pose.yaw - gun->pose.yaw;
    if (limits.yaw_up > limits.yaw_down)
        wpn_ClampAim(&gun->turret_yaw, limits.yaw_up, limits.yaw_down);   // else all round
    gunner->pose.yaw = gun->pose.yaw + gun->turret_yaw;

    gun->turret_pitch = elevates ? limits.pitch_down + player_State.elevation : gunner->pose.pitch - gun->pose.pitch;
    wpn_ClampAim(&gun->turret_pitch, limits.pitch_up, limits.pitch_down);
    if (!elevates) gunner->pose.pitch = gun->pose.pitch + gun->turret_pitch;
}

void wpn_OperateGun(PersonDcb* gunner) {
    VehicleDcb* gun = dcb_AsVehicle(gunner->mounted_on);
    if (!gun || !gun->item) return;
    Angle yaw = gun->turret_yaw, pitch = gun->turret_pitch;
    TurnGun(gunner, gun);
    gun->turned_yaw = gun->turret_yaw - yaw;
    gun->turned_pitch = gun->turret_pitch - pitch;
    wpn_PlaceOperatorAtGun(gunner, gun);
    if (gun->view_point) {
        FixedPose view;
        wpn_GetMountedViewPose(&view, gunner);
        gunner->eye_offset = view.position - gunner->pose.position;
    }
    // Eyes and sights go the same way between two ticks, also by the mouse, which has turned the view already.
    gunner->previous.yaw = std::exchange(gun->view_yaw, gunner->pose.yaw);
    gunner->previous.pitch = std::exchange(gun->view_pitch, gunner->pose.pitch);
}

void wpn_PlaceOperatorAtGun(PersonDcb* gunner, VehicleDcb* gun) {
    if (!gunner || !gun || (gunner->flags & DCB_DEAD)) return;
    FixedPose place = gun->pose;
    wpn_GetUserpointPose(&place, /*direction=*/nullptr, gun, gun->model, gun->operator_point);
    gunner->pose.position = place.position;
    gunner->body_yaw = place.yaw;
}

void wpn_GetMountedViewPose(FixedPose* out, const PersonDcb* gunner) {
    VehicleDcb* gun = dcb_AsVehicle(gunner->mounted_on);
    if (!wpn_CarriesGun(gun) || !gun->model) return player_EyeOrigin(gunner, out);
    *out = gun->pose;
    wpn_GetUserpointPose(out, /*direction=*/nullptr, gun, gun->model, gun->view_point);
}

int wpn_GetOccupantGunIndex(const PersonDcb* occupant) {
    VehicleDcb* gun = dcb_AsVehicle(occupant->mounted_on);
    if (!gun) return 0;
    if (gun->gun_index != -1) return gun->gun_index;
    const ItemDef* item = gun->parent ? gun->parent->item : gun->item;
    if (!item || !(item->attrib2 & ITEM2_HAS_TURRET) || gun->gun_seat >= SEATS) return 0;
    return gun->gun_index = item->seat_guns[gun->gun_seat];
}

// The guns of a vehicle

// A copy: removing a member changes the set.
static std::vector<DCB*> OtherGuns(const DCB* object) {
    std::vector<DCB*> guns;
    if (!object->group) return guns;
    for (DCB* member : mission_ObjectSets.lists[object->group])
        if (member != object && wpn_CarriesGun(member)) guns.push_back(member);
    return guns;
}

void wpn_RemoveFromArmoryGroup(DCB* object) {
    if (!object->group) return;
    for (DCB* gun : OtherGuns(object)) dcb_KillObject(gun);
    mission_ObjectSets.Remove(object->group, object);
    mission_ObjectSets.used[object->group] = false;
    object->group = 0;
}

void wpn_ReleaseVehicleTurrets(DCB* vehicle) {
    if (!obj_IsVehicle(vehicle)) return;
    if (!(vehicle->item->attrib2 & ITEM2_HAS_TURRET)) return wpn_RemoveFromArmoryGroup(vehicle);
    for (DCB* member : OtherGuns(vehicle)) {
        dcb_ForgetRenderEffects(member);
        VehicleDcb* gun = dcb_AsVehicle(member);
        if (!gun || obj_IsVehicle(gun)) continue;
        gun->turret_yaw = gun->turret_pitch = 0;
        wpn_GunSetRounds(&gun->gun, INT16_MAX);
        if (PersonDcb* gunner = dcb_AsPerson(gun->driver)) dcb_Dismount(gunner, gun);
    }
}
