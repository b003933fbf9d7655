#include "combat/player/hands/zoom.h"
#include "audio/game/sound.h"
#include "combat/player/hands/view.h"
#include "combat/player/input/commands.h"
#include "combat/player/input/controls.h"
#include "combat/player/player.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/states/states.h"
#include "core/text/names.h"
#include "game/actions/actions.h"
#include "hud/overlays/tips.h"
#include "net/client/requests.h"
#include "world/env/environment.h"
#include "world/sim/soldier/person.h"
#include <algorithm>
#include <utility>

static constexpr int AIM_TICKS = 15, INSET_TICKS = 7, RAISE_TICKS = 31;
static constexpr Fixed NORMAL_VIEW = 80 << 16;   // degrees

static bool CanAim(const WeaponDef* w) { return w && w->flags1 & (WF_SCOPED | WF_SIGHTED); }

// Sights bring things closer by a narrower view; what a scope shows is the renderer's affair.
static void SetFieldOfView() {
    const WeaponDef* w = player_Weapon();
    bool sights = w && w->flags1 & WF_SIGHTED && (player_State.zoom_pending || player_State.zoomed) &&
                  !(player_Local->flags & DCB_NO_OPTICS);
    envState.FOV.target =
        sights ? static_cast<Fixed>(int64_t{NORMAL_VIEW} / std::max(player_GetScopeMag(), 1)) : NORMAL_VIEW;
}

// The view is as wide as it is to be when the gun arrives: what is left then would come in one frame.
static void KeepPaceWithGun(const PoseTransition& zoom) {
    EnvParam& view = envState.FOV;
    view.current += (view.target - view.current) / (zoom.remaining + 1);
}

// Up to the eye or down to the hip. The zoom itself comes when the gun is there, and goes at once.
static void Move(WeaponSlot* slot, bool up, int ticks) {
    LocalPlayer& p = player_State;
    const WeaponDef* w = slot->weapon;
    p.zoom.slot = slot;
    pose_Start(&p.zoom, ticks, up ? w->pos_copy : w->tpos, up ? w->tpos : w->pos_copy);
    p.at_hip = !up;
    p.zoomed = false;
    p.zoom_pending = up && CanAim(w);
    SetFieldOfView();
}

// --- Asked for by the player -------------------------------------------------------------------------------------

static void ShowScopeTips(const WeaponDef* w, bool up) {
    if (w->flags1 & WF_SCOPED && w->flags1 & WF_SHOW_ELEVATION)
        mrclippy_OnEvent(up ? TIP_ELEVATION_ON : TIP_ELEVATION_OFF);
    if (w->flags1 & WF_USE_DESIGNATOR) mrclippy_OnEvent(up ? TIP_DESIGNATOR_ON : TIP_DESIGNATOR_OFF);
    if (name_Same(w->name, "WPN_DESIGNATOR")) mrclippy_OnEvent(up ? TIP_LASER_ON : TIP_LASER_OFF);
}

static bool MayToggle(const WeaponDef* w) {
    const LocalPlayer& p = player_State;
    if (!CanAim(w) || p.zoom.running || player_Local->flags & (DCB_AIRBORNE | DCB_IN_WATER)) return false;
    if (w->flags1 & WF_FORCE_SCOPED && p.zoomed) return false;
    if (w->flags2 & WF2_INSET && p.night_vision) return false;
    return player_Local->mount_kind != MOUNT_DRIVER && player_Local->mount_kind != MOUNT_DRIVER_ONLY;
}

void player_ToggleZoom() {
    const WeaponDef* w = player_Weapon();
    if (!MayToggle(w)) return;
    WeaponSlot* slot = player_Slot();
    int ticks = w->flags2 & WF2_INSET ? INSET_TICKS : AIM_TICKS;
    if (player_State.zoomed) {
        Move(slot, /*up=*/false, player_State.at_hip ? 1 : ticks);
        wpn_RequestScopeDown(slot);
        return ShowScopeTips(w, /*up=*/false);
    }
    if (player_Controls.moving && w->flags1 & WF_SCOPED) return;
    if (w->flags1 & WF_FORCE_CROUCH) client_SendPlayerCommand(ACTION_CROUCH);
    if (w->flags1 & WF_ABSORB_PITCH) player_Local->pose.pitch = 0;
    Move(slot, /*up=*/true, ticks);
    wpn_RequestScopeUp(slot);
    ShowScopeTips(w, /*up=*/true);
}

void player_ResetZoom() {
    LocalPlayer& p = player_State;
    p.zoom = {};
    p.offset = {};
    p.at_hip = true;
    p.zoomed = p.zoom_pending = false;
    p.zoomed_before_reload = p.zoomed_before_moving = p.zoomed_before_jump = false;
    p.binoculars_asked = p.binoculars = p.zoom_dropped_for_night_vision = false;
    p.animated = CanAim(player_Weapon()) ? player_Slot() : nullptr;
    SetFieldOfView();
}

// --- Caused by what else happens ---------------------------------------------------------------------------------

void player_LeaveZoom() {
    if (player_State.zoomed || player_State.zoom_pending) Move(player_Slot(), /*up=*/false, AIM_TICKS);
}

void player_LowerForReload() {
    const WeaponDef* w = player_Weapon();
    player_State.zoomed_before_reload = player_State.zoomed && !(w->flags1 & (WF_FORCE_CROUCH | WF_FORCE_SCOPED));
    player_LeaveZoom();
}

void player_RaiseAfterReload() {
    if (!std::exchange(player_State.zoomed_before_reload, false)) return;
    player_State.zoomed = true;   // wanted, while the weapon is still at the hip
    player_HoldWhileMoving(player_Controls.moving);
}

// Nobody aims in the air.
static void LowerForJump(WeaponSlot* slot) {
    LocalPlayer& p = player_State;
    if (!p.zoomed) return;
    p.zoomed_before_jump = true;
    if (!p.at_hip) Move(slot, /*up=*/false, AIM_TICKS);
    p.zoomed = false;
}

void player_HoldWhileMoving(bool moving) {
    LocalPlayer& p = player_State;
    WeaponSlot* slot = p.animated;
    if (!slot || !slot->weapon || slot != player_Slot()) return;
    const WeaponDef* w = slot->weapon;
    bool inAir = player_Local->flags & DCB_AIRBORNE || person_JumpsNow(*player_Local);
    if (inAir && !(w->flags1 & WF_FORCE_SCOPED)) return LowerForJump(slot);
    // Wanted again, while the weapon is still at the hip.
    if (p.zoomed_before_jump && slot->state != WS_RELOAD) p.zoomed = std::exchange(p.zoomed_before_jump, false);
    if (moving && w->flags1 & WF_SCOPED) {
        bool fixed = w->flags1 & (WF_FORCE_SCOPED | WF_EMPLACED);
        if (p.zoomed || p.zoom_pending || (!p.at_hip && !fixed)) {
            if (p.zoomed) wpn_RequestScopeDown(slot);
            p.zoomed_before_moving = (p.zoomed || p.zoom_pending) && charattr_Has(player_Local, CHARATTR_AUTO_SCOPE);
            Move(slot, /*up=*/false, p.at_hip ? 1 : AIM_TICKS);
        }
    } else if (p.zoomed_before_moving && !p.zoom.running && slot->state == WS_IDLE) {
        p.zoomed_before_moving = false;
        if (!p.zoomed) player_ToggleZoom();
    } else if (p.zoomed && p.at_hip) {
        Move(slot, /*up=*/true, AIM_TICKS);
    }
}

void player_AnimateRaise(bool up) {
    WeaponSlot* slot = player_Slot();
    if (!slot || !slot->weapon) return;
    const WeaponDef* w = slot->weapon;
    GunPose lowered = w->pos;
    lowered.position[2] -= GUN_LOWERED;
    PoseTransition& raise = player_State.raise;
    if (raise.slot != slot) raise = {.slot = slot};   // else from where it is
    if (up)
        pose_Start(&raise, w->flags1 & WF_EMPLACED ? 1 : RAISE_TICKS, lowered, w->pos_copy);
    else
        pose_Start(&raise, RAISE_TICKS, w->pos, lowered);
}

// A pistol that is held up after a shot, or while its owner takes care.
static void HoldHandGun() {
    LocalPlayer& p = player_State;
    const WeaponDef* w = player_Weapon();
    if (!w || !(w->flags1 & WF_HAND_GUN_UP) || p.zoom_pending || p.zoomed) return;
    bool up = player_Local->flags & DCB_LOUD_SHOT;
    if (up != p.at_hip) return;
    Move(player_Slot(), up, AIM_TICKS);
    p.zoom_pending = false;
}

void player_TickPoses() {
    LocalPlayer& p = player_State;
    HoldHandGun();
    if (p.zoom.running) {
        if (pose_Tick(&p.zoom)) p.zoomed = p.zoom_pending;
        // It stays when the move is over, or the gun would jump back to the hip.
        if (p.zoom.slot->weapon) p.offset = pose_Difference(p.zoom.current, p.zoom.slot->weapon->pos_copy);
        KeepPaceWithGun(p.zoom);
    }
    pose_Tick(&p.raise);
    carry_Tick(&p.carriage, *player_Local);
    player_HoldWeapon();
    SetFieldOfView();
}

// --- The scope's wheels ------------------------------------------------------------------------------------------

void player_StepZero(int step) {
    WeaponSlot* slot = player_Slot();
    const WeaponDef* w = player_Weapon();
    if (!player_IsViewThroughOptics() || !w->zero_count) return;
    int lowest = w->zero_extra ? w->zero_extra : game_Role.network_game ? 0 : -1;
    int index = std::min(std::max(slot->zero_index + step, lowest), std::min(w->zero_count, ZERO_STEPS - 1));
    if (index == slot->zero_index) return;
    snd_Play2D(snd_Named.scope_zero);
    Angle elevation = index >= 0 ? w->zero_table[static_cast<size_t>(index)] : 0;
    player_Local->pose.pitch += elevation - slot->zero_elevation;
    slot->zero_elevation = elevation;
    slot->zero_index = static_cast<int16_t>(index);
    slot->parallax = wpn_GetParallax(w, index);
}

void player_StepMagnification(int step) {
    WeaponSlot* slot = player_Slot();
    if (!player_IsViewThroughOptics()) return;
    int magnification = wpn_ClampMagnification(slot->weapon, player_Local, slot->magnification + step);
    if (magnification == slot->magnification) return;
    slot->magnification = magnification;
    snd_Play2D(snd_Named.scope_magnify);
}
