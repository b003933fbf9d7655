// Rounds: every bullet, pellet, grenade and rocket in flight is one of a pool of 512 records. This module owns the
// pool and the rounds' network ids. fire.h makes rounds, flight/ moves them and finds what they hit.
// rounds_Init at mission start; rounds_UpdateAll once per world tick, on every machine. Only the host takes health.
// Safe without a device.
#pragma once
#include "world/objects/dcb/dcb.h"
#include <span>

struct Trail;

inline constexpr int ROUNDS_MOST = 512;
inline constexpr int ROUND_NONE = -1;               // in place of an index into the pool
inline constexpr uint16_t ROUND_ID_NONE = 0xFFFF;   // in place of a network id

// In `round_flags`, beside the ammunition's AmmoFlag.
enum RoundFlag : uint32_t {
    ROUND_EXPLODE_NOW = 0x1000,   // at its next update
    ROUND_NEAR_MISS_PLAYED = 0x40000,
    ROUND_SOUND_ONLY = 0x400000,   // its explosion shows no particles
};

// Of the head it uses pose, previous, velocity, team, item, model, move, light, effect, decoy and `ammo`. `carrier` is
// its owner, who may be null; `weapon` and `weapon_stat` are those of the weapon that fired it.
struct Round : DCB {
    bool active = false;
    bool ghost = false;    // outside the pool: it flies to show where a shot would go, and hurts and shows nothing
    uint16_t net_id = 0;   // the same on every machine, and the seed of its dispersion
    uint32_t round_flags = 0;
    int32_t fresh = 0;               // 3 when fired, halved by every update
    int32_t life = 0, max_age = 0;   // ticks; a life of 0 is over
    Fixed hit_radius = 0;
    Fixed mass_factor = 0;    // 1.0 is 250 grains
    uint8_t kills = 0;        // players
    DCB* ignored = nullptr;   // never hit by it
    DCB* homing = nullptr;    // what a guided round flies at
    Trail* tracer = nullptr;
};

void rounds_Init();   // empties the pool, the decoys and the explosions; builds the drag table

// While it is not ROUND_ID_NONE, new rounds get this id in place of a fresh one. Whoever sets it also resets it.
extern uint16_t rounds_ForcedNetId;

Round* rounds_Alloc();   // cleared and active. Never fails: the oldest round without "Priority" makes space
void rounds_Free(Round* round);
void rounds_ForgetObject(const DCB* gone);   // no round, decoy, explosion or hit names it any longer

std::span<Round> rounds_GetPool();        // all 512, active or not
Round* rounds_GetByIndex(int index);      // null outside the pool, so also for ROUND_NONE
int rounds_GetIndex(const DCB* object);   // ROUND_NONE: it is no round of the pool
Round* rounds_FindByNetId(int id);        // the first, active or not; null: none
int rounds_CountActive();

void rounds_UpdateAll();

// Decoys: flares enter themselves every tick, and sensors take them for targets.
struct DecoyMark {
    DCB* object = nullptr;   // null: not in use
    int32_t ticks = 0;
};
// Without a mark: takes the next entry of the ring. With one: keeps it for so many ticks more, or releases it with 0;
// null when it has gone to another object.
DecoyMark* rounds_MarkDecoy(DCB* object, DecoyMark* mark, int ticks);
std::span<const DecoyMark> rounds_GetDecoys();
