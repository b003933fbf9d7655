#include "combat/rounds/explosions.h"
#include "audio/game/sound.h"
#include "combat/player/player.h"
#include "combat/rounds/fire.h"
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/traces/traces.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/mounts/explosives.h"
#include "combat/wounds/death.h"
#include "core/text/names.h"
#include "game/ticks.h"
#include "server/rules/missionscore.h"
#include "world/models/pose/person.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/seats/seats.h"
#include "world/objects/sides.h"
#include "world/sim/collide/parts.h"
#include "worldrender/effects/marks/glass.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <cstdlib>
#include <utility>

static constexpr float POINT_BLAST_RADIUS = 5;   // metres
// The ground is tested so far above the line, or it would shelter everybody from what explodes on it.
static constexpr Fixed BLAST_RISE = FIXED_ONE / 4, KNIFE_RISE = FIXED_ONE / 8;

static struct {
    ExplosionEvent events[EXPLOSIONS_MOST];
    int count = 0;
} queue;

// --- The queue

ExplosionEvent* rounds_AllocExplosion() {
    if (queue.count == EXPLOSIONS_MOST) return nullptr;
    ExplosionEvent* event = &queue.events[queue.count++];
    *event = {};
    return event;
}

std::span<ExplosionEvent> rounds_GetExplosions() { return {queue.events, static_cast<size_t>(queue.count)}; }

void rounds_ResetExplosions() { queue.count = 0; }

ExplosionEvent* rounds_QueueExplosion(const AmmoDef* ammo, const FixedPose& pose, DCB* owner, DCB* target,
                                      uint16_t weaponStat, FixedVec offset) {
    ExplosionEvent* event = ammo ? rounds_AllocExplosion() : nullptr;
    if (!event) return nullptr;
    *event = {pose, ammo->kz_type, ammo, owner, target, weaponStat};
    event->pose.position = pose.position + offset;
    return event;
}

ExplosionEvent* rounds_QueueExplosionHost(const AmmoDef* ammo, FixedVec position, DCB* owner, uint16_t weaponStat,
                                          float radius) {
    ExplosionEvent* event =
        game_Role.host ? rounds_QueueExplosion(ammo, {position}, owner, /*target=*/nullptr, weaponStat) : nullptr;
    if (event) event->radius = radius;
    return event;
}

void rounds_ExplodeAtPoints(const AmmoDef* ammo, DCB* object, const GpmModel* model, std::string_view point,
                            uint16_t weaponStat) {
    FixedMatrix matrix = object->matrix;
    if (!object->parent) dcb_BuildMatrix(&matrix, object);
    bool found = false;
    for (const GpmUserpoint& each : model ? std::span(model->userpoints) : std::span<const GpmUserpoint>()) {
        if (!name_Same(each.name, point)) continue;
        FixedVec at;
        math_TransformFixed(matrix, each.position, &at);
        rounds_QueueExplosionHost(ammo, at, object, weaponStat, POINT_BLAST_RADIUS);
        found = true;
    }
    if (found) return;
    Fixed radius = object->item && object->item->explosion_radius ? object->item->explosion_radius : object->size;
    rounds_QueueExplosionHost(ammo, object->pose.position, object, weaponStat, math_ToFloat(radius));
}

// --- Whom an event reaches

namespace {

// An event while it is applied.
struct Area {
    const ExplosionEvent& event;
    const AmmoDef& ammo;
    Fixed radius;
    AreaHit hit;
    DCB* attacker;
};

bool OwnerHas(const ExplosionEvent& event, CharAttribute attribute) {
    const PersonDcb* owner = dcb_AsPerson(event.owner);
    return owner && charattr_HasAttribute(owner->character_class, attribute);
}

std::pair<Fixed, AreaHit> ReachOf(const ExplosionEvent& event) {
    Fixed most = event.ammo->kz_maxradius;
    switch (event.kz_type) {
    case KZ_KNIFE:
        return {most + (OwnerHas(event, CHARATTR_KNIFE_BONUS) ? FIXED_ONE : 0), rounds_KnifeHit};
    case KZ_MEDIC:
        if (OwnerHas(event, CHARATTR_MEDIC)) return {most, rounds_MedicHit};
        break;
    case KZ_RADIUS_BLAST:
        return {event.owner ? event.owner->size : most, rounds_BlastHit};
    case KZ_STANDARD:
    case KZ_C4:
    case KZ_BULLETS:
    case KZ_SLASH:
        return {most, rounds_BlastHit};
    default:
        break;
    }
    return {0, rounds_NoAreaEffect};
}

bool IsThere(const DCB& object) { return object.item_index && object.item && !(object.flags & DCB_HIDDEN); }

// The cheap test, by the axes alone.
bool MayReach(const Area& area, const DCB& object, int64_t radius) {
    FixedVec d = object.pose.position - area.event.pose.position;
    int64_t reach = radius + dcb_GetReach(&object);
    return std::abs(d.x) <= reach && std::abs(d.y) <= reach && std::abs(d.z) <= reach;
}

bool IsInSlice(const Area& area, FixedVec point) {
    FixedVec d = point - area.event.pose.position;
    Angle off = math_FixedAtan2(d.y, d.x) - area.event.pose.yaw;
    return area.ammo.kz_pieslice == INT32_MAX || std::abs(int64_t{off}) <= area.ammo.kz_pieslice;
}

bool Faces(const Area& area, FixedVec point) { return !area.ammo.kz_pieslice || IsInSlice(area, point); }

// Nor does a doorstep shelter anybody from the grenade beside it. What lies under something stays there.
FixedVec Raised(const ExplosionEvent& event, const DCB* object, Fixed rise) {
    FixedVec centre = event.pose.position, above = centre + FixedVec{0, 0, rise};
    return trace_ObjectSight(object, event.owner, centre, above, 0, ALL_KINDS) ? above : centre;
}

bool IsInSight(const Area& area, const DCB* object, FixedVec point) {
    Fixed rise = area.event.kz_type == KZ_KNIFE ? KNIFE_RISE : BLAST_RISE;
    const DCB* owner = area.event.owner;
    return trace_TerrainSight(object, owner, point, area.event.pose.position, -rise) &&
           trace_ObjectSight(object, owner, point, Raised(area.event, object, rise), 0, ALL_KINDS);
}

void Apply(const Area& area, DCB* object, Fixed distance) {
    object->weapon_stat = area.event.weapon_stat;
    area.hit(object, area.event, distance, area.radius);
    if (area.event.kz_type == KZ_MEDIC) return;   // whoever heals somebody is not to blame for their next fall
    if (object->item && !object->last_attacker) object->last_attacker = area.attacker;
}

// --- People

// Where an event finds somebody: at the chest. But who has fallen lies beside the place where they stood, as far off as
// they are tall, and a medic reaches out for any part of them.
FixedVec PlaceOf(const Area& area, const PersonDcb& person) {
    FixedVec place;
    dcb_GetAimPoint(&place, &person);
    if (area.event.kz_type != KZ_MEDIC || !(person.flags & DCB_DEAD) || !person.model) return place;
    const CModel& body = person.model->collision;
    Mat4 posed[MODEL_SUB_OBJECTS];
    person_PoseCollision(person, body, posed);
    auto rank = [&area](FixedVec at) {
        return std::pair{!Faces(area, at), math_Length(at - area.event.pose.position)};
    };
    for (int part : {PART_CHEST, PART_HEAD}) {
        if (part >= std::ssize(body.objects)) continue;
        FixedVec centre = person_GetPartCentre(person, posed, part);
        if (rank(centre) < rank(place)) place = centre;
    }
    return place;
}

bool IsAimedAt(const Area& area, const PersonDcb& person, FixedVec place) {
    const DCB* owner = area.event.owner;
    if (area.event.kz_type == KZ_KNIFE) {
        // Between two machines nobody knows the very angle of one who stands so close.
        bool isClose = math_Length(place - area.event.pose.position) <= area.ammo.kz_minradius;
        return &person != owner && ((game_Role.network_game && isClose) || IsInSlice(area, person.pose.position));
    }
    if (area.event.kz_type == KZ_SLASH && owner) {
        const DCB* chosen = owner->ai ? owner->ai->target : nullptr;
        if (&person == owner || (chosen && chosen != &person)) return false;
    }
    return Faces(area, person.flags & DCB_DEAD ? place : person.pose.position);
}

bool IsSheltered(const Area& area, PersonDcb* person, FixedVec chest) {
    bool medic = area.event.kz_type == KZ_MEDIC;
    if (!medic && person != area.attacker && rounds_IsProtectedHit(person, area.attacker)) return true;
    if (!area.ammo.kz_damage) return false;
    if (dcb_IsInVehicle(*person)) return true;   // the blast hits the vehicle in their place
    if (area.event.kz_type == KZ_RADIUS_BLAST) return false;
    DCB* mount = std::exchange(person->mounted_on, nullptr);   // so that the shield of their gun counts
    bool seen = IsInSight(area, person, chest);
    person->mounted_on = mount;
    return !seen;
}

void ShowHit(const Area& area, PersonDcb* person) {
    const AmmoDef& ammo = area.ammo;
    sim_OnHit(person, ammo.secondary_anim, ammo.kz_physics, area.event.pose.position, area.event.owner);
    snd_Play3D(ammo.kz_sound, person->pose.position, person);
    if (!ammo.secondary_effect) return;
    ptl_DetachObjectEffect(person);
    person->effect =
        ptl_SpawnEffect({.stock_number = ammo.secondary_effect, .owner = person, .position = person->pose.position});
}

void ReachPerson(const Area& area, PersonDcb* person) {
    const ExplosionEvent& event = area.event;
    FixedVec place = PlaceOf(area, *person);
    Fixed gap = std::max(math_Length(place - event.pose.position) - person->size, 0);
    if (gap > 2 * int64_t{area.radius}) return;
    bool vulnerable = !person->invulnerable, medic = event.kz_type == KZ_MEDIC;
    if (vulnerable) {
        if (!IsAimedAt(area, *person, place)) return;
        sim_PlayerHitFeedback(person, area.ammo, event.pose.position, event.owner);
        if (gap > area.radius || IsSheltered(area, person, place)) return;
        ShowHit(area, person);
    }
    person->weapon_stat = event.weapon_stat;
    if (!area.ammo.kz_damage && !medic) return;
    if (person->flags & DCB_PLAYER && !(person->flags & DCB_DEAD)) {
        if (person == player_Local && vulnerable && !medic) player_OnHitFeedback(event.owner, event.pose.position);
        server_ReportObjectDamage(/*cause=*/nullptr, person, event.owner, event.weapon_stat);
    }
    if (vulnerable && (game_Role.host || medic)) Apply(area, person, gap);
}

// --- Things

bool IsSpared(const Area& area, const DCB& object) {
    bool objective = game_Role.network_game && object.item->attrib & ITEM_SD;
    bool ownObjective = objective && AreComrades(area.event.owner, &object);
    return ownObjective || !Faces(area, object.pose.position) || rounds_IsProtectedHit(&object, area.attacker);
}

void ReachMoving(const Area& area, DCB* object) {
    if (object->flags & DCB_INDESTRUCTIBLE || !object->size) return;
    FixedVec middle;
    dcb_GetCenterPoint(&middle, object);
    Fixed gap = std::max(math_Length(middle - area.event.pose.position) - object->size, 0);
    if (gap > area.radius || IsSpared(area, *object) || !IsInSight(area, object, middle)) return;
    if (object->on_event == obj_TreeEvent && !(object->flags & DCB_DEAD)) object->blast_from = area.event.pose.position;
    Apply(area, object, gap);
}

Fixed DistanceToBox(DCB* object, FixedVec point) {
    FixedMatrix frame, inverse;
    math_AnglesToMatrix(&frame, object->pose);
    math_InvertFixed(frame, &inverse);
    geo_TransformPoint(inverse, point, &point);
    Fixed scale = dcb_GetScale(object) ? dcb_GetScale(object) : FIXED_ONE;
    auto outside = [scale](Fixed at, Fixed low, Fixed high) {
        return std::max({math_Mul(low, scale) - at, at - math_Mul(high, scale), 0});
    };
    const auto& [low, high] = object->model->collision.bounds;
    return math_Length(
        FixedVec{outside(point.x, low.x, high.x), outside(point.y, low.y, high.y), outside(point.z, low.z, high.z)});
}

void ReachStatic(const Area& area, DCB* object) {
    if (!object->model) return;
    FixedVec centre = area.event.pose.position;
    Fixed gap = DistanceToBox(object, centre);
    if (gap > area.radius || IsSpared(area, *object)) return;
    for (const char* section : {"GLASS1", "GLASS2", "GLASS3", "GLASS4"})
        glass_OnBlast(object, centre, area.ammo.kz_maxradius, section);
    if (game_Role.host) Apply(area, object, gap);
}

void ReachPool(const Area& area, auto pool, int64_t radius, auto reach) {
    for (auto& object : pool)
        if (IsThere(object) && MayReach(area, object, radius)) reach(area, &object);
}

// Evenly to all sides, about level, and alike on all machines. A heap of grenades throws no more than four do: each
// splinter costs as much as a bullet, and takes a place in the pool.
void ThrowFragments(const ExplosionEvent& event) {
    constexpr int FLYING_MOST = 64;
    constexpr Angle STEEPEST = 12 * ANGLE_DEGREE;   // up and down: the lower ones raise dust near by
    constexpr Angle GOLDEN = 0x61C88647;            // between two of them: no side gets a gap, however many there are
    int ammo = wpn_NamedAmmo.fragment, count = event.ammo->fragments;
    if (!ammo || count <= 0) return;
    auto isFlying = [ammo](const Round& round) { return round.active && round.ammo == ammo; };
    count = std::min(count, FLYING_MOST - static_cast<int>(std::ranges::count_if(rounds_GetPool(), isFlying)));
    Angle first = (event.pose.position.x >> 16) * GOLDEN;   // by whole metres, which all machines agree on
    FixedPose pose{Raised(event, /*object=*/nullptr, BLAST_RISE), first, -STEEPEST};
    Fixed speed = ammo_GetDef(ammo)->velocity * FIXED_ONE / TICKS_PER_SECOND;
    for (int i = 0; i < count; ++i, pose.yaw += GOLDEN, pose.pitch += 2 * STEEPEST / count) {
        int index = rounds_FireFragment(pose, rounds_ResolveAttacker(event.owner), speed * 64);
        rounds_GetByIndex(index)->weapon_stat = event.weapon_stat;
    }
}

void ApplyEvent(const ExplosionEvent& event) {
    if (!event.ammo) return;
    ThrowFragments(event);
    auto [radius, hit] = ReachOf(event);
    if (event.radius != 0) radius = math_ToFixed(event.radius);
    if (radius <= 0) return;
    const AmmoDef& ammo = *event.ammo;
    Area area{event, ammo, radius, hit, rounds_ResolveAttacker(event.owner)};
    if (!(ammo.flags & AMMO_NO_O_ITEMS)) ReachPool(area, dcb_People(), 2 * int64_t{radius}, ReachPerson);
    if (event.kz_type == KZ_MEDIC || event.kz_type == KZ_KNIFE || !ammo.kz_damage) return;
    if (game_Role.host && !(ammo.flags & AMMO_NO_M_ITEMS)) ReachPool(area, dcb_Moving(), radius, ReachMoving);
    if (!(ammo.flags & AMMO_NO_D_ITEMS)) ReachPool(area, dcb_Static(), radius, ReachStatic);
}

}   // namespace

std::vector<PersonDcb*> rounds_FindTouched(const ExplosionEvent& event) {
    auto [radius, hit] = ReachOf(event);
    Area area{event, *event.ammo, radius, hit, event.owner};
    std::vector<PersonDcb*> touched;
    ReachPool(area, dcb_People(), 2 * int64_t{radius}, [&touched](const Area& reach, PersonDcb* person) {
        FixedVec place = PlaceOf(reach, *person);
        Fixed gap = math_Length(place - reach.event.pose.position) - person->size;
        if (gap <= reach.radius && IsAimedAt(reach, *person, place)) touched.push_back(person);
    });
    return touched;
}

void rounds_UpdateExplosions() {
    for (int i = 0; i < queue.count; ++i) ApplyEvent(queue.events[i]);   // the count may grow meanwhile
    rounds_ResetExplosions();
}
