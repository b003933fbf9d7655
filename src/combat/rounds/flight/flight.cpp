#include "combat/rounds/flight/flight.h"
#include "audio/game/listener.h"
#include "combat/rounds/fire.h"
#include "combat/rounds/flight/impacts.h"
#include "combat/rounds/tracers.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/explosives.h"
#include "game/game.h"
#include "game/role.h"
#include "render/lights/lights.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/soldier.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed STAND_OFF = FIXED_ONE / 32;   // of an impact from the surface, and of what flies on behind it
static constexpr Fixed SLOWEST_IN_WATER = FIXED_ONE / 4;   // a tick
static constexpr Fixed LOWEST = -FIXED_ONE, ABYSS = -16000 * FIXED_ONE;
static constexpr Fixed FAT_BULLET = FIXED_ONE / 10;

static void Age(Round* round) { round->life = std::max(round->life - 1, 0); }

static void KeepTrailEffect(Round* round, const AmmoDef& ammo) {
    if (round->effect)
        ptl_UpdateObjectEffect(round);
    else if (ammo.trail_effect && round->life > 0)
        round->effect =
            ptl_SpawnEffect({.stock_number = ammo.trail_effect, .owner = round, .position = round->pose.position});
}

// Grenades, charges and flares: their motion deals with the world.
static void MoveByItself(Round* round, const AmmoDef& ammo) {
    if (round->move) round->move(round);
    if (!round->active) return;
    std::ranges::copy(sim_FindRoomsAt(round->pose.position).rooms, round->rooms);
    sim_UpdateSupport(round, /*headroom=*/STAND_OFF);   // or what flies below a roof would be put on top of it
    if (!(round->round_flags & AMMO_NO_AGE)) Age(round);
    if (round->round_flags & AMMO_CLIP_WATER_EFFECT && round->pose.position.z <= envState.waterLevel)
        ptl_DetachObjectEffect(round);
    else
        KeepTrailEffect(round, ammo);
    rounds_MoveTracer(round);
    light_SetPosition(round->light, round->pose.position);
}

static void IgnoreShooter(HitSegment* segment, const Round& round) {
    segment->ignored[3] = round.ignored;
    const DCB* owner = round.carrier;
    if (!owner) return;
    if (!(round.round_flags & AMMO_SHRAPNEL)) segment->ignored[0] = owner;
    if (!owner->mounted_on || owner->mount_kind == MOUNT_PASSENGER) return;
    segment->ignored[1] = owner->mounted_on;
    if (owner->mount_kind == MOUNT_GUNNER) segment->ignored[2] = owner->mounted_on->parent;
}

// The host's option "FatBullets" makes up for the lag of the other players.
static Fixed HitRadiusOf(const Round& round) {
    const DCB* owner = round.carrier;
    bool remote =
        game_Role.network_game && game_Role.host && owner && owner->flags & DCB_PLAYER && owner != player_Local;
    return remote && game_Match.fatbullets ? std::max(round.hit_radius, FAT_BULLET) : round.hit_radius;
}

// Leaves the nearest hit in the segment. Of two at the same distance the earlier kind wins.
static HitTarget FindNearestHit(const Round& round, HitSegment* segment) {
    HitTarget nearest = HIT_NOTHING;
    HitSegment test = *segment;
    auto take = [&](HitTarget kind, TestResult result) {
        if (result != TEST_HIT || (kind != HIT_TERRAIN && test.hit_distance >= segment->hit_distance)) return;
        nearest = kind;
        *segment = test;
    };
    bool meetsGround = !(round.round_flags & AMMO_NO_COLLIDE) && !(round.flags & DCB_CARRIED);
    if (meetsGround) take(HIT_TERRAIN, rounds_HitTestTerrain(&test));
    take(HIT_WATER, rounds_WaterCrossing(&test));
    take(HIT_STATIC, rounds_HitTestObjects(POOL_STATIC, &test, BOTH_SIDES));
    take(HIT_MOVING, rounds_HitTestObjects(POOL_MOVING, &test, BOTH_SIDES));
    take(HIT_PERSON, rounds_HitTestPeople(&test, HitRadiusOf(round)));
    return nearest;
}

// Where the round is afterwards.
static FixedVec Strike(Round* round, const HitSegment& segment, HitTarget kind) {
    FixedVec point = segment.At(segment.hit_distance - STAND_OFF);
    Fixed beyond = segment.hit_distance + STAND_OFF + (kind == HIT_PERSON ? segment.hit_dcb->size : 0);
    // A round that ends here ends its tracer here.
    FixedVec from = round->pose.position;
    round->pose.position = point;
    if (kind == HIT_TERRAIN)
        rounds_HitTerrain(round, point);
    else if (kind == HIT_WATER)
        rounds_HitWater(round, segment, point);
    else if (kind == HIT_PERSON)
        rounds_HitPerson(round, segment, point);
    else
        rounds_HitObject(round, segment, point);
    round->pose.position = from;
    return segment.At(beyond);
}

static bool PassesListener(const Round& round, const AmmoDef& ammo, FixedVec from, FixedVec to) {
    if (round.round_flags & ROUND_NEAR_MISS_PLAYED || round.round_flags & AMMO_GRENADE) return false;
    auto near = [&ammo](Fixed ear, Fixed a, Fixed b) {
        return std::min(std::abs(ear - a), std::abs(ear - b)) <= ammo.whiz_range;
    };
    FixedVec ear = snd_Listener.position;
    return near(ear.x, from.x, to.x) && near(ear.y, from.y, to.y);
}

static void Fly(Round* round, const AmmoDef& ammo) {
    FixedVec from = round->pose.position, to = from + round->velocity;
    if (to.z < ABYSS) return rounds_Free(round);
    HitSegment segment;
    if (rounds_HitSegmentSetup(&segment, from, to) == 0) {
        segment.flags = ammo.flags;
        IgnoreShooter(&segment, *round);
        if (HitTarget kind = FindNearestHit(*round, &segment); kind != HIT_NOTHING) to = Strike(round, segment, kind);
        if (PassesListener(*round, ammo, from, to)) rounds_NearMiss(segment, round);
        bool isSplinter = round->ammo == wpn_NamedAmmo.fragment;   // which does not tell who threw it
        if (!isSplinter) soldier_HearRound(round->carrier, from, to);
    }
    round->previous = round->pose;
    round->pose.position = to;
    if (!round->active) return;
    KeepTrailEffect(round, ammo);
    rounds_MoveTracer(round);
    if (!round->move) {
        if (!(round->round_flags & AMMO_NO_GRAVITY)) round->velocity.z -= ROUND_GRAVITY;
        rounds_FlightStep(round, MAY_TUMBLE, 0);
    }
    Age(round);
    light_SetPosition(round->light, to);
}

void rounds_Update(Round* round) {
    if (round->ammo < 0 || round->ammo >= ammo_GetCount() || round->life <= 0) return rounds_Free(round);
    const AmmoDef& ammo = *ammo_GetDef(round->ammo);
    round->fresh /= 2;
    if (round->round_flags & ROUND_EXPLODE_NOW) return rounds_Explode(round);
    rounds_LoopFlightSound(round, ammo);
    if (round->round_flags & AMMO_OWN_MOVE) return MoveByItself(round, ammo);

    if (round->move) round->move(round);
    if (round->round_flags & AMMO_IGNORE) return Age(round);
    Fixed height = round->pose.position.z;
    if (height < LOWEST && !(round->round_flags & AMMO_NO_COLLIDE)) return rounds_Free(round);
    if (height < envState.waterLevel && math_Length(round->velocity) < SLOWEST_IN_WATER) {
        round->life = 0;
        rounds_Hide(round);
    }
    if (round->velocity != FixedVec{}) return Fly(round, ammo);
    round->velocity.z -= ROUND_GRAVITY;
    Age(round);
}
