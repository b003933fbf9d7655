#include "combat/player/hands/view.h"
#include "combat/player/aim/aim.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/player.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/weapons/mounts/muzzles.h"
#include "combat/weapons/slots/guns.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/states.h"
#include "core/text/format.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <cmath>
#include <utility>

FirstPersonWeapon player_Muzzle;

// --- Questions ---------------------------------------------------------------------------------------------------

static bool WeaponHasFlag(uint32_t flags1) { return player_Weapon() && player_Weapon()->flags1 & flags1; }
static bool Has2(uint32_t flags2) { return player_Weapon() && player_Weapon()->flags2 & flags2; }

bool player_GetScopedZoom() { return player_State.zoomed && WeaponHasFlag(WF_SCOPED); }
bool player_GetSightedZoom() {
    return player_State.zoomed && WeaponHasFlag(WF_SIGHTED) && player_Slot()->state != WS_SWITCH_FROM;
}
bool player_IsViewThroughOptics() { return player_GetScopedZoom() || player_GetSightedZoom(); }
bool player_IsNoCardSwitchWeapon() { return WeaponHasFlag(WF_NO_CARD_SWITCH) && !WeaponHasFlag(WF_FORCE_SCOPED); }
bool player_IsThermalWeapon() { return Has2(WF2_THERMAL); }
bool player_IsMonitorWeapon() { return Has2(WF2_MONITOR); }
bool player_IsInsetWeapon() { return Has2(WF2_INSET); }
bool player_IsReloadingCardWeapon() {
    return player_Weapon() && !WeaponHasFlag(WF_NO_CARD_SWITCH) && player_Slot()->state == WS_RELOAD;
}

int player_GetScopeMag() {
    const WeaponDef* w = player_Weapon();
    if (!w) return 1;
    int& magnification = player_Slot()->magnification;
    if (magnification == 0) magnification = w->mag_max;
    if (magnification < 0) return magnification = 0;
    return std::min(std::max(magnification, 1), std::max(w->mag_max, 1));
}

// What its owner has shot away is not in their hands any more.
static bool HasSomethingToShow(const WeaponSlot* slot, const DCB* owner) {
    if (!(slot->weapon->flags1 & WF_NO_CLIPS_NO_DRAW)) return true;
    int carried, loaded;
    wpn_GetRounds(slot, owner, &carried, &loaded);
    return carried != 0 || (slot->weapon->clipsize == 1 && loaded > 0);
}

bool player_ShouldDrawWeapon(const DCB* object) {
    if (!object) return true;
    if (object->flags & DCB_HIDDEN) return false;
    int seat = object->mount_kind;
    const WeaponSlot* slot = object->weapon;
    if (object == player_Local) {
        if (!slot || !slot->weapon || !slot->weapon->gfx3 || !HasSomethingToShow(slot, object)) return false;
        bool blocked = seat == MOUNT_GUNNER && object->flags & DCB_NO_OPTICS;
        return !blocked && seat != MOUNT_DRIVER && seat != MOUNT_DRIVER_ONLY;
    }
    if (seat == MOUNT_DRIVER || seat == MOUNT_GUNNER || seat == MOUNT_DRIVER_ONLY) return false;
    return !slot || !slot->weapon || HasSomethingToShow(slot, object);
}

// --- Where a shot begins -----------------------------------------------------------------------------------------

Angle player_GetElevationRange(const WeaponSlot* slot) {
    AimLimits limits = wpn_GetGunAimLimits(slot, slot->mount);
    return std::max(limits.pitch_up - limits.pitch_down, 0);
}

// False: they fire no gun of a vehicle, and none that stands on the ground.
static bool GetMountedOrigin(FixedPose* out, DCB* object) {
    bool atControls = object->mount_kind == MOUNT_GUNNER || object->mount_kind == MOUNT_DRIVER;
    DCB* gun = atControls ? object->mounted_on : object;
    WeaponSlot* state = wpn_GetVehicleWeaponState(gun);
    if (!state) return false;
    if (state == &gun->gun && object->mount_kind != MOUNT_DRIVER)
        wpn_GetMuzzlePosition(out, /*direction=*/nullptr, gun, state);
    else
        wpn_GetMountMuzzlePosition(out, /*direction=*/nullptr, state->mount ? state->mount : gun, state);
    return true;
}

static void AdjustForPlayer(FixedPose* out, const WeaponSlot* slot) {
    const WeaponDef* w = slot->weapon;
    if ((w->flags1 & WF_ABSORB_PITCH) && !slot->mount) {   // a gun's muzzle is raised already
        AimLimits limits = wpn_GetGunAimLimits(slot, /*gun=*/nullptr);
        out->pitch += limits.pitch_down + player_State.elevation;
        wpn_ClampAim(&out->pitch, limits.pitch_up, limits.pitch_down);
    }
    // A designator marks what they look at.
    bool designates = w->round_type >= 0 && (ammo_GetDef(w->round_type)->flags & AMMO_DESIGNATE_TARGET);
    if (designates && slot->state == WS_FIRE) out->position = player_GetAimedPoint();
}

void wpn_GetFireOrigin(FixedPose* out, DCB* object, const WeaponSlot* slot) {
    if (slot && slot->view_flags & SLOT_AIMED) {
        *out = {slot->last_muzzle, slot->last_yaw, slot->last_pitch, object->pose.roll};
        return;
    }
    if (!GetMountedOrigin(out, object)) player_EyeOrigin(object, out);
    if (object == player_Local && slot && slot->weapon) AdjustForPlayer(out, slot);
}

// --- The first-person model --------------------------------------------------------------------------------------

// How much of the way to the eye the gun has made, 0 to 1.
static float PartOfTheWayUp(const WeaponDef* w) {
    auto length = [](const GunPose& p) { return std::hypot(p.position[0], p.position[1], p.position[2]); };
    float way = length(pose_Difference(w->tpos, w->pos_copy));
    return way > 0 ? std::min(length(player_State.shown_offset) / way, 1.0f) : 0;
}

// Down until the largest gun is out of sight, and no farther: the hands would be empty for half of a change. It sets
// off gently and comes to rest gently.
static GunPose Lower(const GunPose& pose, const GunPose& way) {
    static constexpr float OUT_OF_SIGHT = 0.6f;   // of the way
    float part = std::min(std::abs(way.position[2]) / GUN_LOWERED, 1.0f);
    return pose_Between(pose, pose_Sum(pose, way), OUT_OF_SIGHT * part * part);
}

static GunPose HeldPose(const WeaponDef* w) {
    const LocalPlayer& p = player_State;
    if (player_Local->flags & DCB_DEAD) return w->pos_copy;
    GunPose pose = pose_Sum(w->pos, p.shown_offset);
    if (p.raise.slot == player_Slot() && wpn_IsChanging(p.raise.slot))
        pose = Lower(pose, pose_Difference(p.raise.current, w->pos));
    return pose_Between(pose, pose_Sum(pose, p.carriage.sway), 1 - PartOfTheWayUp(w));   // sights are held still
}

void player_HoldWeapon() {
    LocalPlayer& p = player_State;
    const WeaponDef* w = player_Weapon();
    if (!w) return;
    bool same = w == std::exchange(p.held_weapon, w);
    // For a card weapon's reload it is down whatever the zoom does.
    GunPose offset = player_IsReloadingCardWeapon() ? GunPose{} : p.offset;
    p.shown_offset = same ? pose_Between(p.shown_offset, offset, 0.4f) : offset;
    GunPose now = HeldPose(w);
    p.held_before = same ? p.held : now;
    p.held = now;
}

static Fixed Shake(Fixed value, int most) { return std::clamp(value / 128, -most, most); }

void player_UpdateMuzzleTransform() {
    const WeaponDef* w = player_Weapon();
    if (!w) return;
    if (w != player_State.held_weapon) player_HoldWeapon();
    GunPose pose = pose_Between(player_State.held_before, player_State.held, math_ToFloat(sim_FrameFraction));
    FixedPose camera = cam_View.pose;
    camera.position = {};
    FixedMatrix& m = player_Muzzle.matrix;
    math_AnglesToMatrix(&m, camera);
    math_RotateFixedMatrix(&m, pose.angles[0], pose.angles[1], pose.angles[2]);

    auto whole = [](float value) { return static_cast<Fixed>(std::lround(value)); };
    FixedVec offset = {whole(pose.position[0]) + Shake(cam_View.shake.x, 1024),
                       whole(pose.position[1]) + Shake(cam_View.shake.y, 1024),
                       whole(pose.position[2]) + Shake(cam_View.shake.z, 4096)};
    // A tall picture shows more of the gun, so it is held 2 cm lower; but sights stay where the shot goes.
    if (player_Muzzle.aspect >= 0.75f) offset.z -= whole(1280 * (1 - PartOfTheWayUp(w)));
    FixedVec place;
    geo_RotatePoint(m, offset, &place);
    math_SetFixedTranslation(&m, place);
    player_Muzzle.muzzle = cam_View.pose.position + place;
}

std::string player_GunPoseText() {
    const WeaponDef* w = player_Weapon();
    if (!w) return {};
    auto place = [w](int i) { return static_cast<double>(w->pos.position[i]) / 256; };
    auto degrees = [w](int i) { return w->pos.angles[i] * 360.0 / 4294967296.0; };
    return text_Format("Move Gun(%s)[SHIFT to accel CTRL to reverse]: %4.2f, %4.2f, %4.2f - YPR (%4.3f, %4.3f, %4.3f)",
                       w->name.c_str(), place(0), place(1), place(2), degrees(0), degrees(1), degrees(2));
}
