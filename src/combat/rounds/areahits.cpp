// Area hits: what a blast, a knife or a medic does to one object that the event has reached.
#include "combat/player/player.h"
#include "combat/rounds/explosions.h"
#include "combat/rounds/flight/damage.h"
#include "combat/weapons/ammo/impact.h"
#include "combat/wounds/death.h"
#include "core/math/random.h"
#include "game/game.h"
#include "missions/events/facts/relations.h"
#include "server/life/death.h"
#include "server/rules/missionscore.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/sides.h"
#include "world/sim/collide/parts.h"
#include <algorithm>
#include <cstdlib>

static constexpr uint32_t PART_BREAKABLE = 0x2;   // of a collision object's first word
static constexpr uint32_t UNHURT = DCB_IMMUNE | DCB_INDESTRUCTIBLE;

int rounds_AreaDamageOf(const AmmoDef& ammo) { return game_Role.host ? ammo.kz_damage : 0; }

DCB* rounds_ResolveAttacker(DCB* owner) {
    for (int step = 0; step < 2 && owner && owner->health < 1 && !(owner->flags & DCB_PLAYER); ++step)
        owner = owner->killer;
    return owner;
}

static bool IsAlive(const DCB* object) { return !(object->flags & DCB_DEAD) && object->health > 0; }

static int QuarterOf(const DCB* person, const ExplosionEvent& event) {
    FixedVec d = event.pose.position - person->pose.position;
    return person_GetHitQuarter(person, math_FixedAtan2(d.y, d.x));
}

// The end of every wound by an area event, once the health is taken.
static void ReportWound(DCB* object, const ExplosionEvent& event, ObjectEvent code) {
    DCB* killer = rounds_ResolveAttacker(event.owner);
    object->killer = killer;
    object->killing_ammo = static_cast<int32_t>(event.ammo - ammo_GetDef(0));
    if (killer && game_Role.host) {   // a grenade hits as a round does
        evt_MarkHits(killer, object);
        server_OnPlayerHurtByPlayer(object, killer);
    }
    // Before the event function, which may remove a thing.
    if (object->health < 1) stats_RecordHit(killer, object, 1.0f);
    if (object->on_event) object->on_event(object, code, 0);
}

// --- Blasts

static bool IsImmuneToBlast(const DCB* object, const ExplosionEvent& event) {
    const ItemDef& item = *object->item;
    if (object->flags & (DCB_DEAD | UNHURT) || item.blast_armor == -1) return true;
    if (item.attrib & ITEM_SD && AreComrades(event.owner, object)) return true;
    bool keptBuilding = item.kind == KIND_BUILDING && !game_Match.destroybuild;
    return game_Role.network_game && (!game_Role.host || keptBuilding);
}

static int BlastDamage(const DCB* object, const ExplosionEvent& event, Fixed distance, Fixed radius) {
    const AmmoDef& ammo = *event.ammo;
    if (ammo.penetration_kz < object->item->blast_armor || object->invulnerable) return 0;
    int damage = rounds_AreaDamageOf(ammo);
    Fixed full = ammo.kz_minradius;
    if (event.kz_type != KZ_RADIUS_BLAST && distance > full && radius > full)
        damage = math_Mul(damage, FIXED_ONE - math_Div(distance - full, radius - full));
    rounds_VehicleDamageShare(object, &damage);
    return object->item->attrib & ITEM_NO_DIE ? std::min(damage, object->health - 1) : damage;
}

static void TakeHealth(DCB* object, int damage) {
    object->health = static_cast<int16_t>(std::clamp(object->health - damage, 0, INT16_MAX));
}

static BlastFall FallOf(const ExplosionEvent& event, Fixed distance) {
    if (event.kz_type == KZ_SLASH) return FALL_SLASHED;
    bool farther = distance >= 4 * FIXED_ONE && distance < 8 * FIXED_ONE;
    return farther && math_RandomB() < 0x4000 ? FALL_COLLAPSES : FALL_THROWN;
}

static void BlastPerson(PersonDcb* person, const ExplosionEvent& event, Fixed distance, int damage) {
    int animation = dcb_PickAnimation(person, HIT_BLAST, QuarterOf(person, event), FallOf(event, distance));
    if (damage > 0 && IsAlive(person)) {
        TakeHealth(person, damage);
        person->hit_animation = animation;
        ReportWound(person, event, EVENT_BLAST);
        if (person == player_Local) player_OnHitFeedback(event.owner, event.pose.position);
    }
    ammo_ImpactEffect(event.ammo, TAG_FLESH, {event.pose.position, IMPACT_SOUND, event.owner});
}

static void BreakPartsNear(DCB* object, FixedVec centre, Fixed radius) {
    const auto& parts = object->model->collision.objects;
    for (size_t i = 0; i < parts.size(); ++i) {
        if (!(parts[i].extra1 & PART_BREAKABLE)) continue;
        FixedVec at;
        math_TransformFixed(sim_GetObjectMatrix(object), parts[i].center, &at);
        FixedVec d = at - centre;
        if (std::max({std::abs(d.x), std::abs(d.y), std::abs(d.z)}) <= radius)
            dcb_BreakPart(object, static_cast<int>(i), math_Normalized(d), at);
    }
}

void rounds_BlastHit(DCB* object, const ExplosionEvent& event, Fixed distance, Fixed radius) {
    if (IsImmuneToBlast(object, event)) return;
    object->weapon_stat = event.weapon_stat;
    if (distance > radius || !object->model) return;
    int damage = BlastDamage(object, event, distance, radius);
    if (PersonDcb* person = dcb_AsPerson(object)) return BlastPerson(person, event, distance, damage);
    BreakPartsNear(object, event.pose.position, radius);
    if (!IsAlive(object)) return;
    TakeHealth(object, damage);
    ReportWound(object, event, EVENT_BLAST);
}

// --- Knife and medic

void rounds_KnifeHit(DCB* object, const ExplosionEvent& event, Fixed, Fixed) {
    PersonDcb* person = dcb_AsPerson(object);
    if (!person || person == event.owner || !IsAlive(person) || person->flags & UNHURT) return;
    person->health = static_cast<int16_t>(person->health - rounds_AreaDamageOf(*event.ammo));
    person->flags2 |= DCB2_KNIFED;
    person->hit_animation = dcb_PickAnimation(person, HIT_KNIFE, QuarterOf(person, event), 1);
    ReportWound(person, event, EVENT_KNIFE);
}

void rounds_MedicHit(DCB* object, const ExplosionEvent& event, Fixed, Fixed) {
    DCB* medic = event.owner;
    if (!game_Role.host || !dcb_AsPerson(object) || !medic || medic == object) return;
    if (!AreComrades(medic, object) || !IsAlive(medic)) return;
    if (!IsAlive(object))
        server_RevivePlayer(object, medic);   // it knows whether they are being brought back already
    else if (object->health < dcb_GetMaxHealth(object))
        server_MedicHeal(object, medic);
}

void rounds_NoAreaEffect(DCB*, const ExplosionEvent&, Fixed, Fixed) {}
