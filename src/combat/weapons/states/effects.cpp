// The particles of weapons: an action's effect at the muzzle, and the smoke and hiss of a hot barrel. They never change
// the world.
#include "audio/game/loops.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/mounts/muzzles.h"
#include "combat/weapons/states/actions.h"
#include "combat/weapons/states/states.h"
#include "render/lights/lights.h"
#include "world/env/environment.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <utility>

static constexpr Fixed FLASH_RADIUS = 4 * FIXED_ONE;
static constexpr int FLASH_TICKS = 3;

static MuzzlePlace PlaceOf(const ActionDef* action, WeaponSlot* slot, DCB* owner) {
    bool firstPerson = slot && (slot->view_flags & SLOT_FIRST_PERSON);
    return sim_GetMuzzleTransform(owner, slot, firstPerson ? action->userpoint_1p : action->userpoint_3p, firstPerson);
}

static void LightFlash(const WeaponSlot* slot, FixedVec muzzle) {
    const AmmoDef* ammo = slot->weapon->round_type < 0 ? nullptr : ammo_GetDef(slot->weapon->round_type);
    if (!ammo || !ammo->launch_light) return;
    LightHandle light =
        light_Create(muzzle, FLASH_RADIUS, static_cast<uint32_t>(ammo->launch_light_colour), LIGHT_FADING, FLASH_TICKS);
    light_SetFlags(light, LIGHT_NO_CORONA, LIGHT_NO_CORONA);
}

void act_SpawnParticle(const ActionDef* action, WeaponSlot* slot, DCB* owner, EffectTracking tracking) {
    if (!action->particle || !owner) return;
    MuzzlePlace at = PlaceOf(action, slot ? slot : owner->weapon, owner);
    ParticleSpawnRequest request{.flags = SPAWN_HAS_DIRECTION,
                                 .stock_number = action->particle,
                                 .owner = slot && slot->mount ? slot->mount : owner,
                                 .position = at.position,
                                 .direction = at.direction};
    EffectHandle effect = ptl_SpawnEffect(request);
    if (!slot || !slot->weapon) return;
    if (slot->state == WS_FIRE) LightFlash(slot, at.position);
    if (tracking == EFFECT_LEFT_ALONE) return;
    slot->effect = effect;
    slot->effect_state = slot->state;
}

bool wpn_IsQuenched(const WeaponSlot* slot, const DCB* owner) {
    bool inWater = owner && envState.waterLevel && owner->pose.position.z <= envState.waterLevel;
    return inWater && !(slot->weapon->flags1 & WF_UNDERWATER);
}

static void Stop(EffectHandle* effect) { ptl_StopEffect(std::exchange(*effect, {})); }

// A handle knows when its effect is over, so no callback has to reach into a slot that may be gone by then.
void wpn_MoveMuzzleEffect(WeaponSlot* slot, DCB* owner) {
    if (!slot->effect || !owner) return;
    const ActionDef* action = slot->weapon->actions[static_cast<size_t>(slot->effect_state)];
    if (!action || !ptl_IsEffectLive(slot->effect) || wpn_IsQuenched(slot, owner)) return Stop(&slot->effect);
    MuzzlePlace at = PlaceOf(action, slot, owner);
    ptl_MoveEffect(slot->effect, &at.position, &at.direction);
}

// 0 at the threshold, up to HEAT_FULL.
static Fixed HeatIntensity(const WeaponSlot* slot) {
    int64_t threshold = slot->weapon->heat_threshold, above = wpn_GetHeatLevel(slot) - threshold;
    if (above <= 0) return 0;
    if (threshold >= HEAT_FULL) return HEAT_FULL;
    return static_cast<Fixed>(
        std::min<int64_t>(std::min<int64_t>(above, HEAT_FULL) * FIXED_ONE / (HEAT_FULL - threshold), HEAT_FULL));
}

static void Hiss(const WeaponSlot* slot, DCB* owner, Fixed intensity) {
    static constexpr int KEY = 29, HOLD_TICKS = 4;
    DCB* source = slot->mount ? slot->mount : owner;
    if (source && intensity)
        snd_LoopObjectSound(source, slot->weapon->heat_sound, source->pose.position, KEY, HOLD_TICKS,
                            LOOP_PITCH_UNCHANGED, /*volume=*/intensity, /*velocity=*/nullptr, /*divisor=*/0);
}

void wpn_ShowHeat(WeaponSlot* slot, DCB* owner) {
    const ActionDef* action = slot->weapon->actions[WS_OVERHEATED];
    Fixed intensity = HeatIntensity(slot);
    Hiss(slot, owner, intensity);
    if (!intensity || !owner || !action || !action->particle) return Stop(&slot->heat_effect);
    MuzzlePlace at = PlaceOf(action, slot, owner);
    if (ptl_IsEffectLive(slot->heat_effect))
        return ptl_MoveEffect(slot->heat_effect, &at.position, &at.direction, intensity, intensity);
    slot->heat_effect = ptl_SpawnEffect({.flags = SPAWN_HAS_DIRECTION,
                                         .stock_number = action->particle,
                                         .owner = slot->mount ? slot->mount : owner,
                                         .position = at.position,
                                         .direction = at.direction,
                                         .emission_pick = intensity,
                                         .age_pick = intensity});
}

void wpn_StopEffects(WeaponSlot* slot) {
    Stop(&slot->effect);
    Stop(&slot->heat_effect);
}
