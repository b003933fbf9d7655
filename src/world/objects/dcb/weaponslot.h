// The state of one weapon in its owner's hands. A soldier has an array of them, a vehicle or a gun carries its
// own inside its object record; that is why the record stands here and not with the weapons' rules, which run it.
#pragma once
#include "core/math/fixed.h"
#include "worldrender/particles/handle.h"

struct ActionDef;
struct DCB;
struct HudImage;
struct WeaponDef;

struct WeaponSlot {
    int32_t countdown = 0;      // ticks left in the current step
    Angle zero_elevation = 0;   // launch elevation of the current zeroing step
    Angle parallax = 0;
    int32_t magnification = 0;
    uint16_t loaded = 0;        // rounds in the slot's own clip
    int16_t carried = 0;        // vehicles and guns only: rounds carried, -1 = unlimited
    int32_t overheat_end = 0;   // game tick at which it has cooled down
    EffectHandle effect;        // looping effect of effect_state's action
    EffectHandle heat_effect;
    WeaponDef* weapon = nullptr;   // null: the slot is empty
    DCB* owner = nullptr;
    int32_t effect_state = 0;
    int32_t state = 0;        // 0 to 11
    int32_t next_state = 0;   // entered when the current one is done
    int32_t prev_state = 0;
    DCB* mount = nullptr;   // the vehicle or gun that carries this state
    HudImage* crosshair = nullptr;
    FixedVec last_muzzle;                 // where somebody else has aimed the next shot from ...
    Angle last_yaw = 0, last_pitch = 0;   // ... and to; see SLOT_AIMED
    WeaponSlot* saved_slot = nullptr;     // the operator's slot before it took this gun
    int16_t raise = 0;                    // first-person raise offset, -900 to 0
    uint8_t phase = 0;                    // 1 entered, 2 running, 4 done, 0x40 chained, 0x80 reload requested
    int8_t sound_counter = 0;
    uint8_t gun_index = 0;
    uint8_t muzzle = 0;       // 1-based userpoint
    uint8_t view_flags = 0;   // SlotViewFlag
    int16_t zero_index = 0;
    uint8_t burst = 0;   // shots left
};
