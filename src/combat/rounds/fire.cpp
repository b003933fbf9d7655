#include "combat/rounds/fire.h"
#include "combat/rounds/explosions.h"
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/flight/impacts.h"
#include "combat/rounds/ordnance/ordnance.h"
#include "combat/rounds/tracers.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/mounts/explosives.h"
#include "core/log/assert.h"
#include "game/game.h"
#include "game/role.h"
#include "render/lights/lights.h"
#include "server/map/markers.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/sides.h"
#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <span>

static constexpr int PELLETS_MOST = 32;
static constexpr int FRAGMENT_LIFE = 400;   // ticks
static constexpr int GRAINS_OF_UNIT_MASS = 250;
static constexpr Angle SENT_ANGLE_BITS = ~0xFFFF;
static constexpr double QUARTER_PER_DRAW = std::numbers::pi / 2 / 65536, TURN_PER_DRAW = 4 * QUARTER_PER_DRAW;

// Rows of a weapon's "error" and an ammunition's "recoil".
enum AimStance { AIM_PRONE, AIM_CROUCHED, AIM_STANDING, AIM_THROUGH_SCOPE };

static Angle ToAngle(double value) { return static_cast<Angle>(static_cast<int64_t>(value)); }

// --- Dispersion

static uint32_t Mix(uint32_t x) {
    x *= 0x9E3779B1u;
    x = (x ^ x >> 15) * 0x85EBCA77u;
    x = (x ^ x >> 13) * 0xC2B2AE3Du;
    return x ^ x >> 16;
}

uint32_t rounds_SpreadSeed(uint16_t netId) { return Mix(netId); }

Dispersion rounds_Disperse(Fixed error, uint32_t seed, Fixed verticalError, SpreadMode mode) {
    if (!error) return {};
    auto stir = [](uint32_t word, int bits) {
        word = std::rotl(word, bits);
        return word >> 31 ? word + 0x1ABB09 : word;
    };
    uint64_t square = uint64_t{seed} * seed;
    uint32_t low = static_cast<uint32_t>(square) - seed, high = static_cast<uint32_t>(square >> 32);
    uint32_t g = stir(low + std::rotr((high ^ 0xCC1CDC1D) + 0xC11ABB09, 16), 18);
    double u1 = stir(g, 12) & 0xFFFF, u2 = g >> 8 & 0xFFFF;

    constexpr double ANGLE_PER_FIXED_DEGREE = 182.04443;
    double across = error * ANGLE_PER_FIXED_DEGREE, up = verticalError * ANGLE_PER_FIXED_DEGREE;
    double round = u2 * TURN_PER_DRAW;
    if (mode == SPREAD_DISC) {
        double out = std::cos(u1 * QUARTER_PER_DRAW);
        return {ToAngle(out * across * std::sin(round)), ToAngle(out * (up ? up : across) * std::cos(round))};
    }
    double out = across * u2 / 65536;
    double pitch = up ? std::sin(u1 * TURN_PER_DRAW) * (u1 / 65536) * up : out * std::sin(round);
    return {ToAngle(out * std::cos(round)), ToAngle(pitch)};
}

static bool IsHeadUnderWater(const PersonDcb& person) {
    return person.pose.position.z + person.eye_offset.z < envState.waterLevel;
}

static AimStance StanceOf(const DCB* owner) {
    const PersonDcb* person = dcb_AsPerson(owner);
    if (owner && owner->mounted_on) return AIM_CROUCHED;
    if (!person || person->flags & DCB_UNSTEADY || IsHeadUnderWater(*person)) return AIM_STANDING;
    if (person->control & CONTROL_PRONE) return AIM_PRONE;
    return person->control & CONTROL_CROUCH ? AIM_CROUCHED : AIM_STANDING;
}

static Dispersion DispersionOf(const FireOrder& order, const AmmoDef& ammo, AimStance stance, uint32_t seed) {
    if (order.exact) return {};
    const WeaponDef* weapon = order.weapon;
    if (!weapon) return rounds_Disperse(ammo.error, seed, 0, SPREAD_DISC);
    bool allowed = game_Match.mpattrib & (game_Role.network_game ? RULE_NETWORK_DISPERSION : RULE_SINGLE_DISPERSION);
    if (!allowed || !order.owner || !(order.owner->flags & DCB_PLAYER)) return {};

    bool scoped = order.aim_flags & AIM_SCOPED;
    Fixed error = charattr_GetSpread(order.owner, weapon->error[scoped ? AIM_THROUGH_SCOPE : stance], scoped);
    Fixed vertical = scoped || stance == AIM_PRONE ? weapon->error_upTheta : weapon->error_hipTheta;
    return rounds_Disperse(error, seed, vertical, weapon->flags1 & WF_USE_SPREAD_TWO ? SPREAD_SPIRAL : SPREAD_DISC);
}

// --- What a shot does to its owner

static void AddRecoil(DCB* owner, const AmmoDef& ammo, AimStance stance) {
    PersonDcb* person = dcb_AsPerson(owner);
    if (!person) return;
    int64_t kick = int64_t{ammo.recoil[stance]} << 18;
    if (person->flags & DCB_IN_WATER || IsHeadUnderWater(*person)) kick *= 4;
    if (person->flags & DCB_STEADY) kick = kick * 3 / 4;
    person->recoil = static_cast<int32_t>(std::min<int64_t>(person->recoil + kick, INT32_MAX));
}

static void MarkLoudShot(DCB* owner, const AmmoDef& ammo) {
    if (!owner || ammo.flags & AMMO_SILENCED) return;
    owner->flags |= DCB_LOUD_SHOT;
    if (PersonDcb* person = dcb_AsPerson(owner)) person->loud_ticks = TICKS_PER_SECOND;
}

static bool IsTracer(const DCB* owner, const AmmoDef& ammo) {
    bool due = ammo.tracer_rate != 0;
    if (due && owner && owner->ai) {
        uint8_t& counter = owner->ai->tracer_counter;
        if (++counter >= ammo.tracer_rate) counter = 0;
        due = counter == 0;
    }
    return due || ammo.flags & AMMO_FORCE_TRACER;
}

// --- Making rounds

FixedVec rounds_MuzzleVelocity(Angle yaw, Angle pitch, int metresPerSecond, uint8_t speedScale) {
    int64_t speed = (int64_t{metresPerSecond} << 16) / TICKS_PER_SECOND;
    if (speedScale != 0 && speedScale != UINT8_MAX) speed = speed * speedScale / 256;
    return math_PointAhead({{}, yaw & SENT_ANGLE_BITS, pitch & SENT_ANGLE_BITS, 0}, static_cast<Fixed>(speed));
}

// What all kinds of rounds have, but for their velocity.
static void Fill(Round* round, const FixedPose& muzzle, DCB* owner, int index) {
    const AmmoDef& ammo = *ammo_GetDef(index);
    round->pose = round->previous = {muzzle.position, muzzle.yaw, muzzle.pitch, 0};
    round->flags = DCB_AIRBORNE;
    round->round_flags = ammo.flags;
    round->ammo = index;
    round->life = round->max_age = ammo.max_age;
    round->hit_radius = ammo.bullet_radius;
    round->mass_factor = static_cast<Fixed>(int64_t{ammo.weight_in_grains} * FIXED_ONE / GRAINS_OF_UNIT_MASS);
    round->fresh = 3;
    round->carrier = owner;
    round->weapon = owner ? owner->weapon : nullptr;
    round->team = SideOf(owner);
}

// 0 to 65535. Where pellets go decides who lives, so it comes from what all programs know of a shot: its id.
static double DrawFor(uint32_t shot, uint32_t number) { return Mix(shot << 16 | number) >> 16; }

// Pellets, each turned from the muzzle's direction by what `scatter` makes of two draws.
static int FirePellets(const FixedPose& muzzle, DCB* owner, int index, uint16_t weaponStat, auto scatter) {
    const AmmoDef& ammo = *ammo_GetDef(index);
    int count = std::clamp(ammo.spread_count ? ammo.spread_count : 1, 0, PELLETS_MOST);
    if (!count) return ROUND_NONE;
    Round* pellets[PELLETS_MOST];
    for (Round*& round : std::span(pellets, static_cast<size_t>(count))) {
        round = rounds_Alloc();
        Fill(round, muzzle, owner, index);
        round->weapon_stat = weaponStat;
    }
    const Round* last = pellets[count - 1];   // whose id the others are told
    uint32_t draws = 0;
    for (Round* round : std::span(pellets, static_cast<size_t>(count))) {
        double first = DrawFor(last->net_id, draws++), second = DrawFor(last->net_id, draws++);
        Dispersion off = scatter(first, second, static_cast<double>(ammo.kz_pieslice));
        round->velocity = rounds_MuzzleVelocity((muzzle.yaw & SENT_ANGLE_BITS) + off.yaw,
                                                (muzzle.pitch & SENT_ANGLE_BITS) + off.pitch, ammo.velocity, 0);
    }
    return rounds_GetIndex(last);
}

int rounds_FireShotgun(const FixedPose& muzzle, DCB* owner, int ammo, uint16_t weaponStat) {
    MarkLoudShot(owner, *ammo_GetDef(ammo));
    return FirePellets(muzzle, owner, ammo, weaponStat, [](double u1, double u2, double slice) {
        double out = std::cos(u1 * QUARTER_PER_DRAW) * slice, round = u2 * TURN_PER_DRAW;
        return Dispersion{ToAngle(out * std::sin(round)), ToAngle(out * std::cos(round))};
    });
}

// A fan to both sides, and upwards only.
int rounds_FireClaymore(const FixedPose& muzzle, DCB* owner, int ammo, uint16_t weaponStat) {
    return FirePellets(muzzle, owner, ammo, weaponStat, [](double u1, double u2, double slice) {
        return Dispersion{ToAngle(u1 * 2 * slice / 65536 - slice), ToAngle(u2 * slice / 65536)};
    });
}

int rounds_FireFragment(const FixedPose& pose, DCB* owner, int32_t speed) {
    int ammo = wpn_NamedAmmo.fragment;
    if (!ammo) return ROUND_NONE;
    Round* round = rounds_Alloc();
    Fill(round, pose, owner, ammo);
    round->velocity = math_PointAhead({{}, pose.yaw, pose.pitch, 0}, speed >> 6);
    round->round_flags = AMMO_SHRAPNEL;
    if (owner && owner->flags & DCB_CARRIED) round->round_flags |= AMMO_NO_COLLIDE;
    round->life = round->max_age = FRAGMENT_LIFE;
    round->hit_radius = 0;
    round->net_id = ROUND_ID_NONE;   // nobody is told of it
    return rounds_GetIndex(round);
}

static void LightRound(Round* round, const AmmoDef& ammo) {
    if (!ammo.move_light_radius) return;
    FixedVec above = round->pose.position + FixedVec{0, 0, ammo.move_light_radius / 2};
    round->light =
        light_Create(above, ammo.move_light_radius, static_cast<uint32_t>(ammo.move_light_colour), LIGHT_STEADY, -1);
    light_SetFlags(round->light, LIGHT_NOT_ON_TERRAIN, LIGHT_NOT_ON_TERRAIN);
}

static int FireOne(const FireOrder& order, const AmmoDef& ammo, AimStance stance, bool tracer) {
    Round* round = rounds_Alloc();
    FixedPose& muzzle = *order.muzzle;
    Dispersion off = DispersionOf(order, ammo, stance, rounds_SpreadSeed(round->net_id));
    muzzle.yaw += off.yaw;
    muzzle.pitch += off.pitch;
    Fill(round, muzzle, order.owner, order.ammo);
    round->velocity = rounds_MuzzleVelocity(muzzle.yaw, muzzle.pitch, ammo.velocity, order.speed_scale);
    round->ignored = order.ignored;
    round->weapon_stat = order.weapon_stat;
    if (order.owner && order.owner->flags & DCB_CARRIED) {
        round->round_flags |= AMMO_NO_COLLIDE;
        round->flags |= DCB_CARRIED;
    }
    rounds_ShowRound(round, ammo, tracer);
    rounds_LoopFlightSound(round, ammo);
    LightRound(round, ammo);
    MarkLoudShot(order.owner, ammo);
    return rounds_GetIndex(round);
}

// Knife, detonator and designator. False: the ammunition is none of these.
static bool ActWithoutRound(const FireOrder& order, const AmmoDef& ammo) {
    if (ammo.flags & AMMO_INSTANT_KILL_ZONE) {
        rounds_QueueExplosion(&ammo, *order.muzzle, order.owner, /*target=*/nullptr, order.weapon_stat, order.offset);
        if (ammo.kz_type == KZ_KNIFE) rounds_MeleeTrace(order, ammo);
    } else if (ammo.flags & AMMO_DETONATES_SATCHELS) {
        if (order.owner) wpn_DetonateOwnerSatchels(order.owner);
    } else if (ammo.flags & AMMO_DESIGNATE_TARGET) {
        if (game_Role.host && order.owner && order.weapon)
            server_MarkObject(order.owner, order.muzzle->position, order.weapon->designation_time, order.weapon->splash,
                              /*kind=*/1);
    } else {
        return false;
    }
    return true;
}

int rounds_Fire(const FireOrder& order) {
    ASSERT(order.muzzle);
    const AmmoDef& ammo = *ammo_GetDef(order.ammo);
    DCB* owner = order.owner;
    if (int step = static_cast<int>(order.aim_flags & AIM_ZERO_STEP); step && owner)
        order.muzzle->pitch += wpn_GetZeroElevation(owner->weapon_id, step);
    bool tracer = IsTracer(owner, ammo);
    if (ActWithoutRound(order, ammo)) return ROUND_NONE;
    if (ammo.flags & AMMO_CLAYMORE) return rounds_FireClaymore(*order.muzzle, owner, order.ammo, order.weapon_stat);

    AimStance stance = StanceOf(owner);
    int last = ammo.flags & AMMO_SHOTGUN ? rounds_FireShotgun(*order.muzzle, owner, order.ammo, order.weapon_stat)
                                         : FireOne(order, ammo, stance, tracer);
    AddRecoil(owner, ammo, stance);   // after the shot, which it must not spoil
    return last;
}

// --- Ghosts

void rounds_PrepareGhost(const FireOrder& order, Round* ghost) {
    const AmmoDef& ammo = *ammo_GetDef(order.ammo);
    *ghost = {};
    ghost->ghost = true;
    Fill(ghost, *order.muzzle, order.owner, order.ammo);
    ghost->velocity = rounds_MuzzleVelocity(order.muzzle->yaw, order.muzzle->pitch, ammo.velocity, order.speed_scale);
    if (const ItemDef* item = itm_Get(ammo.friendly_tracer_item)) ghost->move = item->move;
}

// The motion flies any ghost by gravity and drag, and ends its life where it meets something. It hurts nobody.
int rounds_StepGhost(Round* ghost, int budget) {
    int flown = 0;
    for (; flown < budget && ghost->life > 0; ++flown) {
        obj_GrenadeMotion(ghost);
        bool sinks = envState.waterLevel && ghost->pose.position.z < envState.waterLevel;
        ghost->life = sinks ? 0 : std::max(ghost->life - 1, 0);
    }
    return flown;
}
