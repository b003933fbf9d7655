// Placed charges: when satchels and mines go off. The host decides, tells the clients, and removes the charge.
#include "combat/rounds/ordnance/mines.h"
#include "combat/rounds/ordnance/ordnance.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/explosives.h"
#include "game/role.h"
#include "net/messages/combat.h"
#include "server/fire/shots.h"
#include "server/senders.h"
#include "world/objects/classes/classes.h"

static constexpr int WATCH_TICKS = 4;                 // between two thinks
static constexpr Fixed CHARGE_RISE = FIXED_ONE / 5;   // of its blast over the ground that it lies on

// A hit only takes its health. The next think sets it off, so that none is removed while a blast walks the pools.
static bool Thinks(DCB* charge, int code) {
    if (code != EVENT_THINK) return false;
    charge->think = WATCH_TICKS;
    return game_Role.host;
}

static FixedPose BlastPose(const DCB* charge) {
    return {charge->pose.position + FixedVec{0, 0, CHARGE_RISE}, charge->pose.yaw, 0, 0};
}

static void Detonate(DCB* charge, int killZone) {
    FixedPose pose = BlastPose(charge);
    server_SendExplosion(charge, &pose, killZone);
    server_SendObjectDelete(charge);
}

// A mine's own ammunition says what sets it off: "kz_maxradius" and "kz_pieslice". Those that a mission has laid never
// were rounds, and have the usual one of their kind.
static bool IsSetOff(const DCB* mine, int usual, bool (*sensor)(const DCB*, Fixed, Angle)) {
    const AmmoDef& ammo = *ammo_GetDef(mine->ammo ? mine->ammo : usual);
    return mine->health < 1 || sensor(mine, ammo.kz_maxradius, ammo.kz_pieslice);
}

void obj_SatchelEvent(DCB* charge, int code, int) {
    if (Thinks(charge, code) && charge->health < 1) Detonate(charge, wpn_NamedAmmo.satchelboom);
}

void obj_ClaymoreEvent(DCB* charge, int code, int) {
    if (!Thinks(charge, code) || !IsSetOff(charge, wpn_NamedAmmo.claymore, mine_ClaymoreSensor)) return;
    if (int shrapnel = wpn_NamedAmmo.claymoreshrapnel)
        server_RecordFiredRound({.shooter = charge->carrier,
                                 .flags = SHOT_BY_AMMO,
                                 .index = shrapnel,
                                 .muzzle = BlastPose(charge),
                                 .from_charge = true,
                                 .charge_stat = charge->weapon_stat});
    Detonate(charge, wpn_NamedAmmo.claymorekillzone);
}

void obj_VehicleMineEvent(DCB* charge, int code, int) {
    if (Thinks(charge, code) && IsSetOff(charge, wpn_NamedAmmo.AV_Mine, mine_VehicleMineSensor))
        Detonate(charge, wpn_NamedAmmo.AV_Minekillzone);
}
