// Firing: the one way in which weapons, peers, scripts and mines make rounds. Dispersion comes from the round's network
// id, so every machine flies the same round.
#pragma once
#include "combat/rounds/rounds.h"

struct WeaponDef;

enum AimFlag : uint32_t {
    AIM_ZERO_STEP = 0x3F,   // index into the zeroing table of the owner's weapon
    AIM_SCOPED = 0x80,
};

struct FireOrder {
    FixedPose* muzzle = nullptr;   // rounds_Fire adds zeroing and dispersion to its angles
    DCB* owner = nullptr;          // may be null
    int ammo = 0;
    const WeaponDef* weapon = nullptr;   // null: the ammunition's own "error" disperses the shot
    bool exact = false;                  // no dispersion, whatever the weapon
    uint32_t aim_flags = 0;              // AimFlag
    uint8_t speed_scale = 0;             // 1 to 254: so many 256ths of the muzzle speed
    uint16_t weapon_stat = 0;
    FixedVec offset;          // of an instant kill zone from the muzzle
    DCB* ignored = nullptr;   // never hit by the round
};

// The pool index of the last round that it made. ROUND_NONE: this kind makes none (knife, detonator, designator).
int rounds_Fire(const FireOrder& order);
int rounds_FireShotgun(const FixedPose& muzzle, DCB* owner, int ammo, uint16_t weaponStat);
int rounds_FireClaymore(const FixedPose& muzzle, DCB* owner, int ammo, uint16_t weaponStat);
// A splinter, for explosions. It can hit its owner, too. `speed` is in 64ths of 16.16 a tick. ROUND_NONE: "ammo.def"
// has no "FRAGMENT".
int rounds_FireFragment(const FixedPose& pose, DCB* owner, int32_t speed);

// A round's velocity at the muzzle, 16.16 a tick. The low 16 bits of the angles do not count: peers are not sent them.
FixedVec rounds_MuzzleVelocity(Angle yaw, Angle pitch, int metresPerSecond, uint8_t speedScale);

enum SpreadMode { SPREAD_DISC, SPREAD_SPIRAL };   // the second for weapons with "UseSpreadTwo"
struct Dispersion {
    Angle yaw = 0, pitch = 0;
    bool operator==(const Dispersion&) const = default;
};
// A round's id, mixed. The bare ids of a magazine follow each other, and would leave rings with nothing in the middle.
uint32_t rounds_SpreadSeed(uint16_t netId);
// Errors are 16.16 degrees; a vertical error of 0 is the same as the other.
Dispersion rounds_Disperse(Fixed error, uint32_t seed, Fixed verticalError, SpreadMode mode);

// The preview of a shot or throw. Only muzzle, owner, ammunition and speed scale of the order count.
void rounds_PrepareGhost(const FireOrder& order, Round* ghost);
// Flies it on by at most so many ticks, and says by how many. Without life it has come to its end: by age after as many
// ticks as its `max_age`, before that because it met something.
int rounds_StepGhost(Round* ghost, int budget);
