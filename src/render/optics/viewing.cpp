// Whether the player looks through a scope or sights now, and how far that narrows the view.
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "render/optics/optics.h"
#include "world/env/environment.h"
#include "world/sim/view/camera.h"
#include <algorithm>

static constexpr Fixed WIDE = 80 << 16;   // degrees

static bool IsAtEye(const PersonDcb& person, bool forced) {
    if (cam_View.mode != CAMERA_EYES) return false;
    if (forced) return true;
    if (person.flags & (DCB_DEAD | DCB_AIRBORNE)) return false;
    if (player_GetSightedZoom()) return true;
    // One does not walk or swim with a scope at the eye.
    Fixed eyes = person.pose.position.z + person.eye_offset.z;
    bool wet = person.flags & DCB_IN_WATER || (envState.waterLevel && eyes < envState.waterLevel);
    return player_GetScopedZoom() && !(person.control & CONTROL_MOVE) && !wet;
}

bool render_IsViewingThroughOptics() {
    const WeaponSlot* slot = player_Slot();
    const WeaponDef* weapon = player_Weapon();
    if (!weapon) return false;
    const PersonDcb& person = *player_Local;
    if (person.mounted_on && (person.mount_kind == MOUNT_DRIVER || person.mount_kind == MOUNT_DRIVER_ONLY))
        return false;
    if (slot->state == WS_RELOAD && !(weapon->flags1 & WF_NO_CARD_SWITCH)) return false;

    bool through = IsAtEye(person, weapon->flags1 & WF_FORCE_SCOPED);
    // While the gun is on its way to the eye, the view narrows little by little.
    if (player_State.zoom.running || person.mount_kind == MOUNT_GUNNER) return through;
    if (!through) {
        envState.FOV.current = WIDE;
    } else if (player_GetSightedZoom()) {
        Fixed part = FIXED_ONE / std::max(player_GetScopeMag(), 1);
        envState.FOV.current = math_Mul(WIDE, part);
    }
    return through;
}

bool render_IsThermalSightRaised() { return player_IsThermalWeapon() && render_IsViewingThroughOptics(); }
