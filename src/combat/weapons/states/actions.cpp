#include "combat/weapons/states/actions.h"
#include "audio/game/sound.h"
#include "combat/player/hands/view.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/states/states.h"
#include "game/role.h"
#include "game/ticks.h"
#include "hud/messageline.h"
#include "vehicles/move/motions.h"
#include "vehicles/physics/body/tilt.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <array>

static constexpr int RAMP_FULL = 0xFFFF, RAMP_BEGINS = 0x1FFFF;   // the first step is full scale whatever the rate
static constexpr int HEAT_MOST = 73727;                           // beyond full: it takes a while until it fires again

// --- Ramps -----------------------------------------------------------------------------------------------------

struct CtrlRamp {
    const ActionDef* action = nullptr;   // null: free
    int cycles = 0, value = 0, step = 0;
};
static std::array<CtrlRamp, 30> ramps;

void ctrlramp_Reset() { ramps = {}; }

int ctrlramp_Start(const ActionDef* action, int cycles, int startValue) {
    for (size_t i = 0; i < ramps.size(); ++i)
        if (!ramps[i].action) {
            ramps[i] = {action, cycles, startValue, action->ctrlreginc};
            return static_cast<int>(i);
        }
    return -1;
}

static void TickRamp(CtrlRamp& r) {
    int reg = r.action->ctrlreg;
    int64_t next = int64_t{r.value} + r.step;
    if (r.step == 0) {   // it would never end
        ctrlreg_Set(reg, RAMP_FULL);
        r = {};
    } else if (next < 0 && --r.cycles <= 0) {
        r = {};   // the register keeps its last value
    } else if (next < 0 || next > RAMP_FULL) {
        r.value = next < 0 ? 0 : RAMP_FULL;
        r.step = -r.step;
        ctrlreg_Set(reg, r.value);
    } else {
        r.value = static_cast<int>(next);
        ctrlreg_Set(reg, r.value);
    }
}

void ctrlramp_Tick() {
    for (CtrlRamp& ramp : ramps)
        if (ramp.action) TickRamp(ramp);
}

// --- Actions ---------------------------------------------------------------------------------------------------

void act_PlaySound(const ActionDef* action, DCB* owner, FixedVec position) {
    // With its owner: what still rings of a shot gives way to the next one of the same gun.
    snd_Play3D(action->soundset, owner == player_Local ? owner->pose.position : position, owner);
}

void act_PlayEndSound(const ActionDef* action, DCB* owner, FixedVec position) {
    if (!action->soundsetend) return;
    snd_Play3DAt(action->soundsetend, position);
    int flags = owner == player_Local ? DELAYED_WITHOUT_POSITION : DELAYED_AT_POSITION;
    for (int i = 1; i < action->dup_count; ++i)
        snd_QueueDelayed(action->soundsetend, position, i * action->dup_interval, flags);
}

void act_PulseRegister(const ActionDef* action) {
    if (action->ctrlreg) ctrlramp_Start(action, /*cycles=*/1, RAMP_BEGINS);
}

void act_ShowText(const ActionDef* action, const DCB* owner) {
    if (!action->text.empty() && owner == player_Local) hud_SetMessageLine(action->text);
}

void wpn_AddHeat(WeaponSlot* slot) {
    const WeaponDef* w = slot->weapon;
    if (!w || !w->heat_per_shot || !w->heat_cool) return;
    slot->overheat_end = std::max(slot->overheat_end, game_TickCount) + w->heat_per_shot / w->heat_cool + 1;
    if (wpn_GetHeatLevel(slot) > HEAT_MOST) slot->overheat_end = game_TickCount + (HEAT_MOST + 1) / w->heat_cool + 1;
}

void act_PushBackTank(const ActionDef* action, DCB* owner) {
    DCB* gun = owner->mounted_on;
    if (!gun) return;
    DCB* carrier = gun->parent ? gun->parent : gun;   // the gun may be the tank's own
    VehicleDcb* tank = dcb_AsVehicle(carrier);
    if (!tank || !tank->item || tank->item->move != veh_MoveTank) return;
    FixedPose muzzle;
    wpn_GetFireOrigin(&muzzle, owner, owner->weapon);
    FixedVec ahead = math_PointAhead(muzzle, FIXED_ONE) - muzzle.position;
    veh_ApplyRecoilTilt(tank, action->action_value, -ahead);
}

void act_RunDefault(ActionDef* action, WeaponSlot* slot, DCB* owner) {
    if (!action || !owner) return;
    act_PulseRegister(action);
    act_PlaySound(action, owner, owner->pose.position);
    if (!slot || slot->phase == PHASE_CHAINED) act_PlayEndSound(action, owner, owner->pose.position);
    bool chainedShot = slot && slot->state == WS_FIRE && slot->phase == PHASE_CHAINED;
    act_SpawnParticle(action, slot, owner, chainedShot ? EFFECT_KEPT_BY_SLOT : EFFECT_LEFT_ALONE);
    if (!slot || !slot->weapon) return;
    const WeaponDef* w = slot->weapon;
    if (slot->state == WS_FIRE) {
        if (!slot->sound_counter) snd_Play3DAt(w->head_sound, owner->pose.position);
        const ActionDef* recoil = w->actions[WS_RECOIL];
        int more = (recoil ? recoil->delay + recoil->delaystart : 0) + static_cast<uint8_t>(slot->countdown) + 4;
        int counter = std::min(slot->sound_counter + more, 20) + (slot->phase == PHASE_CHAINED ? TICKS_PER_SECOND : 0);
        slot->sound_counter = static_cast<int8_t>(std::min(counter, 127));
        act_PushBackTank(action, owner);
    }
    if (slot->state == WS_RECOIL) wpn_AddHeat(slot);
}
