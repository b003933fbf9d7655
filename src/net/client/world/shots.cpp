#include "net/client/world/shots.h"
#include "audio/game/sound.h"
#include "combat/rounds/fire.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/guns.h"
#include "combat/weapons/slots/soldiers.h"
#include "combat/weapons/states/states.h"
#include "game/role.h"
#include "net/client/client.h"
#include "net/codecs/compact.h"
#include "net/messages/combat.h"
#include "net/messages/worldupdate.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/airecord.h"
#include "worldrender/particles/particles.h"

static FixedPose MuzzleOf(const SentShot& shot) {
    FixedVec way{net_UnpackValue16(shot.muzzle[0]), net_UnpackValue16(shot.muzzle[1]),
                 net_UnpackValue16(shot.muzzle[2])};
    auto angle = [](uint16_t top) { return static_cast<Angle>(static_cast<uint32_t>(top) << 16); };
    return {client_State.world_origin + way, angle(shot.heading), angle(shot.pitch)};
}

static void MakeRound(const SentShot& shot, FixedPose muzzle, DCB* shooter, int ammo, const WeaponDef* weapon) {
    rounds_ForcedNetId = shot.round_id;
    rounds_Fire({.muzzle = &muzzle,
                 .owner = shooter,
                 .ammo = ammo,
                 .weapon = weapon,
                 .aim_flags = shot.aim,
                 .speed_scale = shot.extra,
                 .weapon_stat = static_cast<uint16_t>(weapon ? weapon->statid : 0)});
    rounds_ForcedNetId = ROUND_ID_NONE;
}

static void ShowLaunch(const AmmoDef& ammo, const FixedPose& muzzle, DCB* shooter) {
    snd_Play3D(ammo.launch_sound, muzzle.position, shooter);
    FixedVec ahead = math_PointAhead({{}, muzzle.yaw, muzzle.pitch}, MATRIX_ONE);
    if (ammo.launch_effect) ptl_SpawnStockEffect(/*owner=*/nullptr, &ahead, muzzle.position, ammo.launch_effect);
}

// The weapon that the shot came from, as it is here: the vehicle's, the gun's, or the one in their hands.
static WeaponSlot* StateOf(DCB* shooter, WeaponDef* weapon) {
    WeaponSlot* state = shooter->weapon;
    if (shooter->mount_kind == MOUNT_GUNNER || shooter->mount_kind == MOUNT_DRIVER)
        if (WeaponSlot* gun = wpn_GetVehicleWeaponState(shooter->mounted_on)) state = gun;
    if (state && state->weapon == weapon) return state;
    PersonDcb* person = dcb_AsPerson(shooter);
    if (!person || person == player_Local || person->mounted_on) return nullptr;
    wpn_PutInHands(person, weapon);
    return person->weapon;
}

void client_ShowShot(const SentShot& shot) {
    DCB* shooter = dcb_FromHandle(shot.shooter);
    if (!shooter || !shooter->item) return;
    DCB* target = dcb_FromHandle(shot.target);
    if (shooter->ai) shooter->ai->target = target && target->item ? target : nullptr;
    FixedPose muzzle = MuzzleOf(shot);
    if (shot.flags & SHOT_BY_AMMO) {
        if (!ammo_GetDef(shot.index)) return;
        MakeRound(shot, muzzle, shooter, shot.index, /*weapon=*/nullptr);
        return ShowLaunch(*ammo_GetDef(shot.index), muzzle, shooter);
    }
    WeaponDef* weapon = shot.flags & SHOT_BY_WEAPON ? wpn_GetDef(shot.index) : nullptr;
    if (!weapon || !ammo_GetDef(weapon->round_type)) return;
    if (WeaponSlot* state = StateOf(shooter, weapon)) {
        state->gun_index = shot.extra;
        state->loaded = static_cast<uint16_t>((state->loaded & ~3u) | (shot.flags & SHOT_BARREL) >> 4);
        wpn_ShowShot(state, shooter);
    }
    MakeRound(shot, muzzle, shooter, weapon->round_type, weapon);
}
