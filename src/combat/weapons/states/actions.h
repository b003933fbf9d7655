// Running an action: what every action does, whatever its function adds: sounds, a text, a pulse of a control register
// of the models.
#pragma once
#include "core/math/fixed.h"

struct ActionDef;
struct DCB;
struct WeaponSlot;

void act_RunDefault(ActionDef* action, WeaponSlot* slot, DCB* owner);   // "null"; the slot may be missing
void act_PlaySound(const ActionDef* action, DCB* owner, FixedVec position);
void act_PlayEndSound(const ActionDef* action, DCB* owner, FixedVec position);   // with its repeats
void act_PulseRegister(const ActionDef* action);                                 // once, if it names one
void act_ShowText(const ActionDef* action, const DCB* owner);
void wpn_AddHeat(WeaponSlot* slot);                           // of one shot
void act_PushBackTank(const ActionDef* action, DCB* owner);   // when they fire the gun of one

// Particles. A slot keeps one effect, which then follows its muzzle and keeps the next from starting.
enum EffectTracking { EFFECT_LEFT_ALONE, EFFECT_KEPT_BY_SLOT };
void act_SpawnParticle(const ActionDef* action, WeaponSlot* slot, DCB* owner, EffectTracking tracking);
void wpn_MoveMuzzleEffect(WeaponSlot* slot, DCB* owner);   // these two once a tick
void wpn_ShowHeat(WeaponSlot* slot, DCB* owner);
void wpn_StopEffects(WeaponSlot* slot);                          // it is put away
bool wpn_IsQuenched(const WeaponSlot* slot, const DCB* owner);   // under water, and not made for it

// Ramps pulse control registers: up to full, down again, so many times. At most 30 run at a time.
// ctrlramp_Tick once per tick, by player_UpdateFrame.
int ctrlramp_Start(const ActionDef* action, int cycles, int startValue);   // -1: all are busy
void ctrlramp_Tick();
void ctrlramp_Reset();
