#include "combat/rounds/flight/damage.h"
#include "combat/player/player.h"
#include "combat/rounds/flight/flight.h"
#include "combat/rounds/flight/impacts.h"
#include "combat/weapons/ammo/ammodef.h"
#include "core/text/names.h"
#include "game/game.h"
#include "missions/events/facts/relations.h"
#include "server/rules/missionscore.h"
#include "server/slots/slots.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/seats/seats.h"
#include "world/objects/sides.h"
#include <algorithm>

static constexpr int ONE_SHOT_DAMAGE = 2000;
static constexpr int GRAIN_METRES_PER_POINT = 875;   // weight times speed that does one point of damage
static constexpr int BODY_DRAG = 35;                 // times that of air, for the tick of the hit
static constexpr int FELT_DAMAGE = 5;                // up to this the local player gets no feedback

static DamageInfo damageInfo;

DamageInfo* rounds_GetDamageInfo() { return &damageInfo; }

void rounds_ClearDamageInfo(DamageInfo* info) { *info = {}; }

void rounds_FillDamageInfo(const Round* round, DamageInfo* info) {
    *info = {.velocity = round->velocity, .owner = round->carrier};
}

// --- Who is spared

// Placed charges can be shot by their own side.
static bool IsPlacedCharge(const DCB* object) {
    if (!object->item_index || !object->item || object->item->attrib & (ITEM_EWEAP | ITEM_PLAYER_CONTROL)) return false;
    std::string_view name = object->ammo ? ammo_GetDef(object->ammo)->name : std::string_view();
    return name_Same(name, "AV_Mine") || name_Same(name, "satchel") || name_Same(name, "claymore");
}

bool rounds_IsProtectedHit(const DCB* target, const DCB* attacker) {
    if (!AreComrades(target, attacker) || SideOf(target) == TEAM_OF_ONE) return false;   // their own grenade hurts them
    if (attacker->flags & DCB_PLAYER && !(game_Match.mpattrib & RULE_NO_FRIENDLY_FIRE)) return false;
    return !IsPlacedCharge(target);
}

void rounds_VehicleDamageShare(const DCB* vehicle, int* damage) {
    if (!obj_IsVehicle(vehicle) || *damage <= 0) return;
    int crew = dcb_CountOccupants(vehicle);
    if (crew < 2) return;
    float share = std::min(static_cast<float>(crew) * vehicle->item->occupant_share, vehicle->item->occupant_cap);
    *damage -= static_cast<int>(std::clamp(share, 0.0f, 1.0f) * static_cast<float>(*damage));
}

// --- How much

DamageZone rounds_GetDamageZone(int bone) {
    if (bone < 0 || bone > 18) return ZONE_OTHER;
    if (bone <= 4) return ZONE_TORSO;
    if (bone <= 8) return ZONE_UPPER_LIMB;
    return bone == 13 || bone == 14 ? ZONE_HEAD : ZONE_LOWER_LIMB;
}

struct ZoneEffect {
    int quarters = 4;   // of the damage
    bool head = false, torso = false;
};

static ZoneEffect ZoneEffectOf(const DCB* person, const HitSegment& segment) {
    // On a person this attribute means a body of another build, whose head has four parts.
    if (person->item->attrib & ITEM_LANDABLE) {
        int part = segment.hit_subowner;
        return part == 2 || part == 3 || part == 6 || part == 7 ? ZoneEffect{.quarters = 24, .head = true}
                                                                : ZoneEffect{};
    }
    switch (rounds_GetDamageZone(segment.last_part)) {
    case ZONE_TORSO:
        return {.quarters = 5, .torso = true};
    case ZONE_LOWER_LIMB:
        return {.quarters = 2};
    case ZONE_HEAD:
        return {.quarters = 12, .head = true};
    default:
        return {};
    }
}

void rounds_ArmourSlowdown(Round* round, int density) {
    int weight = ammo_GetDef(round->ammo)->weight_in_grains;
    if (!weight) return;
    int64_t speed = rounds_SpeedOf(round), square = speed * speed - int64_t{density} * 2'000'000 / weight;
    int64_t left = square > 0 ? math_Sqrt64(static_cast<uint64_t>(square)) : 0;
    round->velocity = math_Scale(math_Normalized(round->velocity), static_cast<Fixed>((left << 16) / TICKS_PER_SECOND));
    if (!left) round->life = 0;
}

int rounds_ComputeHitDamage(Round* round, const AmmoDef& ammo, const DCB* owner, DCB* target,
                            const HitSegment& segment) {
    bool person = target->item->kind == KIND_PERSON;
    ZoneEffect zone = person ? ZoneEffectOf(target, segment) : ZoneEffect{};
    if (zone.head) target->flags2 |= DCB2_HEAD_SHOT;

    // The kind of round that the player chose: 1 pierces armour and does less harm, 2 the other way round.
    static constexpr int GRADE_TENTHS[] = {10, 9, 11};
    const ServerPlayerSlot* slot = owner ? server_FindSlotByDcb(owner) : nullptr;
    int grade = slot ? slot->armourGrades[static_cast<uint8_t>(round->ammo)] : 0;
    if (grade != 1 && grade != 2) grade = 0;
    bool armoured = zone.torso && target->flags2 & DCB2_ARMOR;
    if (armoured) rounds_ArmourSlowdown(round, ammo.armor_density[grade]);

    int64_t damage =
        int64_t{ammo.weight_in_grains} * rounds_SpeedOf(round) / GRAIN_METRES_PER_POINT * zone.quarters / 4;
    if (person) damage = damage * GRADE_TENTHS[grade] / 10;
    damage = std::max<int64_t>(damage, ammo.min_damage);
    damage = std::min<int64_t>(damage, ammo.max_damage > 0 ? ammo.max_damage : INT32_MAX);

    if (armoured) rounds_ArmourSlowdown(round, ammo.armor_density[grade]);   // on the way out
    if (person) rounds_FlightStep(round, NO_TUMBLE, BODY_DRAG);
    // All programs slow the round alike, but only the host does harm.
    if (game_Role.network_game && !game_Role.host) return 0;
    return game_Role.network_game && game_Match.oneshotkill ? ONE_SHOT_DAMAGE : static_cast<int>(damage);
}

// What the target lets through.
static int LimitDamage(int damage, const AmmoDef& ammo, const DCB* target) {
    const ItemDef& item = *target->item;
    bool tooHard = item.impact_armor == -1 || ammo.penetration_impact < item.impact_armor;
    if (tooHard || target->flags & DCB_INDESTRUCTIBLE || target->invulnerable) return 0;
    rounds_VehicleDamageShare(target, &damage);
    return std::max(std::min(damage, target->health - (item.attrib & ITEM_NO_DIE ? 1 : 0)), 0);
}

// --- The hit

// Before the health falls.
static void RecordKill(Round* round, DCB* target) {
    if (!(target->flags & DCB_DEAD)) stats_RecordHit(round->carrier, target, 1.0f);
    if (!game_Role.host) return;
    target->weapon_stat = round->weapon_stat;
    if (!(target->flags & DCB_PLAYER)) return;
    if (++round->kills > 1) target->flags2 |= DCB2_MULTIPLE_KILL;
    target->killer = round->carrier;
    target->killing_ammo = round->ammo;
    if (target->on_event) target->on_event(target, EVENT_KILLED, 0);
}

bool rounds_ApplyHitDamage(Round* round, DCB* target, const HitSegment& segment) {
    if (!target->item) return false;
    const AmmoDef& ammo = *ammo_GetDef(round->ammo);
    DCB* owner = round->carrier;
    bool stops = !rounds_GetPassCost(segment.hit_material);
    FixedVec incoming = round->velocity;
    int damage = LimitDamage(rounds_ComputeHitDamage(round, ammo, owner, target, segment), ammo, target);
    if (rounds_IsProtectedHit(target, owner)) return stops;
    if (owner && game_Role.host) evt_MarkHits(owner, target);

    bool alive = target->health > 0;
    if (alive && damage >= target->health) RecordKill(round, target);
    if (!target->item) return stops;   // its event function has removed it
    if (game_Role.host) target->health = static_cast<int16_t>(target->health - damage);
    if (damage > 0 && owner) server_OnPlayerHurtByPlayer(target, owner);

    rounds_FillDamageInfo(round, &damageInfo);
    if (damageInfo.velocity == FixedVec{}) damageInfo.velocity = incoming;   // it still tells which way they fall
    damageInfo.damage = damage;
    damageInfo.part = segment.hit_subowner;
    damageInfo.target = target;
    if (!(target->item->attrib & ITEM_EWEAP)) {
        target->last_attacker = owner;
        target->killing_ammo = round->ammo;
    }
    if (target->on_event) target->on_event(target, EVENT_ROUND, 0);
    bool felt = damage > FELT_DAMAGE || !game_Role.host;   // a guest doesn't know how much it was
    if (target == player_Local && alive && felt) player_OnHitFeedback(owner, segment.start);
    return stops;
}
