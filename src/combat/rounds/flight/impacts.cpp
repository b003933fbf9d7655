#include "combat/rounds/flight/impacts.h"
#include "audio/game/listener.h"
#include "audio/game/sound.h"
#include "combat/rounds/explosions.h"
#include "combat/rounds/fire.h"
#include "combat/rounds/flight/damage.h"
#include "combat/weapons/ammo/impact.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/slots.h"
#include "game/role.h"
#include "hud/markers.h"
#include "world/env/environment.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/sides.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include "worldrender/particles/particles.h"

// A grenade from a launcher is a dud for its first metres.
struct Arming {
    const AmmoDef* ammo;   // as which it strikes
    bool explodes;
    bool dud;   // unarmed, and there is no ammunition for that
};

static Arming ArmingOf(const Round* round) {
    const AmmoDef* ammo = ammo_GetDef(round->ammo);
    if (round->max_age - round->life >= ammo->arm_age) return {ammo, ammo->kz_type != KZ_NONE, false};
    int other = ammo->not_armed_ammo.empty() ? 0 : ammo_FindByName(ammo->not_armed_ammo);
    return {other ? ammo_GetDef(other) : ammo, false, !other};
}

static void QueueBlast(const Round* round, FixedVec point, DCB* target) {
    FixedPose pose = round->pose;
    pose.position = point;
    rounds_QueueExplosion(ammo_GetDef(round->ammo), pose, round->carrier, target, round->weapon_stat);
}

static void Play(const AmmoDef* ammo, int tag, const Round* round, FixedVec point, uint32_t flags = IMPACT_ALL,
                 const HitSegment* segment = nullptr) {
    ammo_ImpactEffect(ammo, tag, {point, flags, round->carrier, round, segment});
}

void rounds_Explode(Round* round) {
    const AmmoDef* ammo = ammo_GetDef(round->ammo);
    if (ammo->kz_type != KZ_NONE) {
        QueueBlast(round, round->pose.position, /*target=*/nullptr);
        Play(ammo, TAG_OBJECT, round, round->pose.position,
             round->round_flags & ROUND_SOUND_ONLY ? IMPACT_SOUND : IMPACT_ALL);
    }
    rounds_Free(round);
}

void rounds_HitTerrain(Round* round, FixedVec point) {
    auto [ammo, explodes, dud] = ArmingOf(round);
    if (dud && ammo->kz_type != KZ_NONE) return rounds_Free(round);
    if (explodes) QueueBlast(round, point, /*target=*/nullptr);
    FixedVec ground{point.x, point.y, polytrn_GetGroundHeight(point.x, point.y)};
    Play(ammo, ammo_TagOf(polytrn_GetSurfaceType(point.x, point.y)), round, ground);
    ammo_Scorch(*ammo, point);
    rounds_FillDamageInfo(round, rounds_GetDamageInfo());
    rounds_Free(round);
}

void rounds_HitWater(Round* round, const HitSegment& segment, FixedVec point) {
    constexpr Fixed SPLASH_AHEAD = 3 * FIXED_ONE / 8;
    Arming arming = ArmingOf(round);
    round->life /= 2;
    if (arming.explodes && round->max_age - round->life > arming.ammo->arm_age)
        QueueBlast(round, point, /*target=*/nullptr);
    round->velocity = {round->velocity.x / 8, round->velocity.y / 8, round->velocity.z / 8};
    FixedVec splash = point + math_Scale(segment.direction, SPLASH_AHEAD);
    splash.z = envState.waterLevel;
    Play(arming.ammo, TAG_WATER, round, splash);
    if (round->round_flags & AMMO_CLIP_WATER) rounds_Free(round);
}

// --- Things

Fixed rounds_GetPassCost(int material) {
    switch (material) {
    case TSD_FLESH:
    case TSD_GLASS:
        return 10 * FIXED_ONE;
    case TSD_FOLIAGE:
        return 8 * FIXED_ONE;
    case TSD_CLOTH:
    case TSD_UNDERWATER:
        return 4 * FIXED_ONE;
    default:
        return 0;
    }
}

void rounds_PenetrateMaterial(Fixed cost, Round* round) {
    int64_t speed = math_Length(round->velocity), square = speed * speed >> 16;
    // The energy, mass x speed², must be more than the cost.
    int64_t left = round->mass_factor > 0 ? square - int64_t{cost} * FIXED_ONE / round->mass_factor : 0;
    if (left <= 0) return rounds_Free(round);
    auto slower = static_cast<Fixed>(math_Sqrt64(static_cast<uint64_t>(left) << 16));
    round->velocity = math_Scale(math_Normalized(round->velocity), slower);
}

// The vehicle for a gun on it.
static DCB* WholeOf(DCB* object) {
    bool attached = obj_IsAttrib20NonVehicle(object) && object->parent && obj_IsVehicle(object->parent);
    return attached ? object->parent : object;
}

static bool IsPushedByRounds(const DCB* object) {
    int kind = object->item->destruction_kind;
    return !(object->flags & DCB_WRECK) &&
           (kind == 1 || kind == 2 || kind == 5 || kind == 6 || kind == 8 || kind == 12);
}

// All but the damage.
static void StrikeObject(Round* round, const AmmoDef* ammo, DCB* target, const HitSegment& segment, FixedVec point) {
    int material = segment.hit_material;
    if (target->ai) target->ai->wind = round->velocity;   // its debris flies on the way the round went
    if (Fixed cost = rounds_GetPassCost(material)) rounds_PenetrateMaterial(cost, round);
    if (IsPushedByRounds(target)) dcb_PushAt(target, segment.direction, point, round->mass_factor);

    bool deadFlesh = target->flags & DCB_DEAD && (target->item->kind == KIND_PERSON || material == TSD_FLESH);
    if (!deadFlesh) Play(ammo, ammo_TagOf(material), round, point, IMPACT_ALL, &segment);
    if (target == player_Local) Play(ammo, TAG_PLAYER, round, point);
    if (material == TSD_GLASS && target->item->kind == KIND_BUILDING && !(target->flags & DCB_WRECK))
        dcb_BreakPart(target, segment.hit_subowner, segment.direction, point);
}

void rounds_HitObject(Round* round, const HitSegment& segment, FixedVec point) {
    Arming arming = ArmingOf(round);
    DCB* target = WholeOf(segment.hit_dcb);
    if (!target->item) return;
    StrikeObject(round, arming.ammo, target, segment, point);
    if (rounds_ApplyHitDamage(round, target, segment)) {
        if (arming.explodes) QueueBlast(round, point, target);
        round->life = 0;
    }
    if (round->life <= 0) rounds_Free(round);
}

// --- People

static void ShowWound(const Round* round, const AmmoDef* ammo, const DCB* person, FixedVec point) {
    const DCB* owner = round->carrier;
    if (person == player_Local) {
        if (!AreComrades(owner, person)) Play(ammo, TAG_PLAYER, round, point);
        return;
    }
    // The player's own group bleeds only when it is badly hurt.
    bool comrade = AreComrades(person, player_Local) && person->mission_group == player_Local->mission_group;
    if (!comrade || person->health < person->item->hp / 2) Play(ammo, TAG_FLESH, round, point);
}

void rounds_HitPerson(Round* round, const HitSegment& segment, FixedVec point) {
    Arming arming = ArmingOf(round);
    DCB* person = segment.hit_dcb;
    bool alive = !(person->flags & DCB_DEAD);
    if (alive && round->carrier) round->carrier->flags2 |= DCB2_SCORED_HIT;
    if (!(round->round_flags & AMMO_IGNORE_DAMAGE) && rounds_ApplyHitDamage(round, person, segment)) round->life = 0;
    if (person->flags2 & DCB2_ARMOR && rounds_GetDamageZone(segment.last_part) == ZONE_TORSO)
        Play(arming.ammo, TAG_BODY_ARMOR, round, point);
    if (alive && person->item) ShowWound(round, arming.ammo, person, point);
    if (arming.explodes && arming.ammo->kz_damage) {
        QueueBlast(round, point, person);
        // The flesh's effect is none that shows a rocket going off.
        Play(arming.ammo, TAG_OBJECT, round, point);
        round->life = 0;
    }
    if (round->life <= 0) rounds_Free(round);
}

// --- Near misses and knives

static void MarkShooter(const Round* round) {
    constexpr int CATEGORY_RIFLE = 3;
    DCB* owner = round->carrier;
    if (!owner || round->round_flags & AMMO_SILENCED) return;
    if (AreComrades(owner, player_Local)) return;
    const PersonDcb* person = dcb_AsPerson(owner);
    const WeaponDef* weapon = wpn_InHand(owner);
    bool sniper = person && person->character_class == CHARACTER_SNIPER && weapon && weapon->category == CATEGORY_RIFLE;
    hud_AddDirMarker(owner, owner->pose.position, sniper ? MARKER_SNIPER_NEAR_MISS : MARKER_NEAR_MISS);
}

void rounds_NearMiss(const HitSegment& segment, Round* round) {
    if (!player_Local) return;
    const AmmoDef* ammo = ammo_GetDef(round->ammo);
    Fixed along = math_Dot(snd_Listener.position - segment.start, segment.direction);
    bool atMuzzle = round->carrier == segment.ignored[0] && along < FIXED_ONE;
    if (along < 0 || along >= ammo->whiz_range || atMuzzle) return;
    Play(ammo, TAG_ZIP, round, segment.At(along), IMPACT_SOUND);
    MarkShooter(round);
    round->round_flags |= ROUND_NEAR_MISS_PLAYED;
}

int rounds_MeleeTrace(const FireOrder& order, const AmmoDef& ammo) {
    HitSegment test;
    if (rounds_HitSegmentSetup(&test, order.muzzle->position, math_PointAhead(*order.muzzle, ammo.kz_maxradius)))
        return 0;
    test.ignored[0] = order.owner;
    int tag = 0;
    Fixed nearest = INT32_MAX;
    auto isNearer = [&](TestResult result) {
        if (result != TEST_HIT || test.hit_distance >= nearest) return false;
        nearest = test.hit_distance;
        return true;
    };
    if (isNearer(rounds_HitTestTerrain(&test)))
        tag = ammo_TagOf(polytrn_GetSurfaceType(test.At(nearest).x, test.At(nearest).y));
    if (isNearer(rounds_WaterCrossing(&test))) tag = TAG_WATER;
    if (isNearer(rounds_HitTestPeople(&test, 0))) tag = TAG_FLESH;
    if (isNearer(rounds_HitTestThings(&test, BOTH_SIDES))) tag = ammo_TagOf(test.hit_material);
    if (!tag) return 0;
    AmmoEffect effect = ammo_GetEffect(ammo, tag);
    FixedVec point = test.At(nearest);
    if (effect.particle)
        ptl_SpawnEffect({.stock_number = effect.particle, .owner = order.owner, .position = point}, &test.direction);
    snd_Play3D(effect.sound, point, order.owner);
    return tag;
}
