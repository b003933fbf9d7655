#include "combat/rounds/traces/sensors.h"
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/ordnance/ordnance.h"
#include "combat/rounds/rounds.h"
#include "combat/rounds/traces/traces.h"
#include "combat/weapons/mounts/launch.h"
#include "core/math/random.h"
#include "game/game.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/sides.h"
#include <algorithm>
#include <cstdlib>
#include <optional>

static constexpr int LINGER_TICKS = 16;   // for which the dead are still taken for targets
static constexpr Angle OFF_TO_THE_SIDE = 60 * ANGLE_DEGREE;
static constexpr int STALE_TARGET = 60;   // of the target counter

// --- Perceiving

static bool IsCandidate(const DCB* candidate, const SensorQuery& query) {
    if (!candidate->item_index || candidate == query.object) return false;
    bool dead = candidate->flags & DCB_DEAD || candidate->health < 1;
    if (dead && game_TickCount - candidate->death_tick > LINGER_TICKS) return false;
    return !(query.flags & SENSE_NOT_CARRIER && candidate == query.object->carrier);
}

static bool PassesFilters(const DCB* candidate, const DCB* asker) {
    if (candidate->flags & DCB_PLAYER && game_DebugFlags & DEBUG_IGNORE_PLAYERS) return false;
    if (asker->target_group && asker->target_group != candidate->mission_group) return false;
    return !asker->target_ssn || asker->target_ssn == candidate->ssn;
}

static SensorContact ContactOf(const FixedMatrix& sensor, FixedVec point) {
    PointBearing bearing = wpn_AnglesToPoint(sensor, point);
    SensorContact contact{bearing.distance, bearing.yaw, bearing.pitch};
    // Nearly the length of the two angles, without a root.
    int64_t h = std::abs(int64_t{contact.yaw}), v = std::abs(int64_t{contact.pitch});
    contact.off_axis = static_cast<Angle>(std::min<int64_t>(std::max(h, v) + std::min(h, v) * 5 / 16, INT32_MAX));
    return contact;
}

static bool IsPerceived(const DCB* candidate, const SensorQuery& q, const SensorContact& contact) {
    int64_t d = contact.distance;
    Angle off = contact.off_axis;
    bool heat = q.flags & SENSE_HEAT && off <= q.heat_cone && d <= q.heat_range && d < int64_t{candidate->heat} << 16;
    bool echo = !candidate->radar || d < int64_t{candidate->radar} << 16;
    bool radar = q.flags & SENSE_RADAR && off <= q.radar_cone && d <= q.radar_range && echo;
    bool sight = q.flags & SENSE_SIGHT && d <= q.sight_range && (!(q.flags & SENSE_SIGHT_CONE) || off <= q.sight_cone);
    bool comesAtUs = q.kind == PREFER_ONLY_MISSILES && candidate->ai && candidate->ai->target == q.object;
    return heat || radar || sight || comesAtUs;
}

// Spares most candidates the angles.
static bool IsOutOfRange(const SensorQuery& query, FixedVec way) {
    Fixed range = std::max({query.heat_range, query.radar_range, query.sight_range});
    return query.kind != PREFER_ONLY_MISSILES && std::max(std::abs(way.x), std::abs(way.y)) > range;
}

bool trace_SensorTest(DCB* candidate, const SensorQuery& query, SensorContact* contact, const FixedMatrix& sensor,
                      FixedVec origin) {
    if (!IsCandidate(candidate, query) || !PassesFilters(candidate, query.object)) return false;
    FixedVec aim;
    dcb_GetAimPoint(&aim, candidate);
    if (IsOutOfRange(query, aim - sensor.t)) return false;
    *contact = ContactOf(sensor, aim);
    if (!IsPerceived(candidate, query, *contact)) return false;
    return query.flags & SENSE_NO_PATH_TEST || trace_IsPathClear(query.object, candidate, origin, aim, 0);
}

static FixedVec OriginOf(const DCB* object) {
    FixedVec origin;
    if (!dcb_GetCenterPoint(&origin, object)) dcb_GetAimPoint(&origin, object);
    return origin;
}

bool trace_SensorTestOne(const SensorQuery& query, DCB* candidate, SensorContact* contact) {
    FixedMatrix sensor;
    math_AnglesToMatrix(&sensor, query.pose);
    return trace_SensorTest(candidate, query, contact, sensor, OriginOf(query.object));
}

// --- Preferring. Most scores are negative, so a factor makes a candidate less wanted.

using Score = std::optional<int64_t>;   // none: excluded

static bool IsPerson(const DCB* object) { return object->item && object->item->kind == KIND_PERSON; }
static bool IsSwimmer(const DCB* object) { return IsPerson(object) && object->flags & DCB_IN_WATER; }
static bool HasAttrib(const DCB* object, uint32_t attrib) { return object->item && object->item->attrib & attrib; }

static int64_t ScoreAheadAndLoud(const SensorQuery& query, const DCB* candidate, Fixed distance, Angle offAxis) {
    constexpr int64_t NEARNESS = 100 << 16;
    auto round16 = [](int64_t value) { return (value + 0x8000) >> 16; };
    int64_t cone = query.sight_cone, ahead = std::max<int64_t>(cone ? ((cone - offAxis) << 16) / cone : offAxis, 0);
    int64_t score = round16((distance ? NEARNESS / distance : NEARNESS) * ahead);
    return score * (candidate->flags & DCB_LOUD_SHOT ? 6 : 1) * (candidate->flags & DCB_PLAYER ? 1 : 2);
}

// Soldiers and gunners: the nearest, unless it is off to the side, has been out of sight, or is dying.
static Score ScoreForFighter(const SensorQuery& query, const DCB* candidate, Fixed distance, Angle offAxis) {
    const VehicleDcb* vehicle = dcb_AsVehicle(candidate);
    bool empty = HasAttrib(candidate, ITEM_PLAYER_CONTROL) && !candidate->carrier && !(vehicle && vehicle->driver);
    if (empty) return {};
    const MissionAiRecord* ai = query.object->ai;
    bool stale = IsPerson(candidate) && ai && ai->target == candidate && ai->target_counter > STALE_TARGET;
    int64_t score =
        -int64_t{distance} << ((offAxis > OFF_TO_THE_SIDE) + stale + (candidate->health < 0) + IsSwimmer(candidate));
    if (query.kind == PREFER_VEHICLES)
        return obj_IsVehicle(candidate) ? score >> 2 : IsPerson(candidate) ? score * 2 : score;
    if (IsPerson(candidate) && candidate->ai && candidate->ai->flags & AI_COWARD) return {};
    return score;
}

// The flares of computer pilots fool a player's missile only as often as the host allows.
static bool SeesThroughFlare(const DCB* missile, const DCB* candidate) {
    auto isPlayers = [](const DCB* round) { return round->carrier && round->carrier->flags & DCB_PLAYER; };
    if (!rounds_IsFlare(candidate) || isPlayers(candidate) || !isPlayers(missile)) return false;
    static constexpr uint32_t PERCENT[] = {10, 50, 80, 100};
    uint32_t chance = PERCENT[std::clamp(game_Match.flare_effectiveness, 1, 4) - 1];
    return chance < 100 && (math_RandomB() >> 2) % 101 >= chance;
}

static Score ScoreByKind(const SensorQuery& query, const DCB* candidate, Fixed distance, Angle offAxis) {
    int64_t near = -int64_t{distance};
    bool missile = HasAttrib(candidate, ITEM_MISSILE), swimmer = IsSwimmer(candidate);
    switch (query.kind) {
    case PREFER_NEAR:
    case PREFER_NEAR_2:
        return near;
    case PREFER_MISSILES:
    case PREFER_MISSILES_2:
        return swimmer ? Score{} : missile ? near >> 4 : near;
    case PREFER_AHEAD_AND_LOUD:
        return ScoreAheadAndLoud(query, candidate, distance, offAxis);
    case PREFER_ON_AXIS:
        return swimmer ? Score{} : -int64_t{offAxis};
    case PREFER_AS_SOLDIER:
    case PREFER_AS_SOLDIER_2:
    case PREFER_VEHICLES:
        return ScoreForFighter(query, candidate, distance, offAxis);
    case PREFER_ONLY_MISSILES:
        return missile && !swimmer ? near : Score{};
    case PREFER_HEAT:
        if (swimmer || SeesThroughFlare(query.object, candidate)) return {};
        return (-int64_t{offAxis} >> 12) + candidate->heat;
    default:
        return 0;
    }
}

int32_t trace_TargetScore(const SensorQuery& query, const DCB* candidate, Fixed distance, Angle offAxis) {
    Score score = ScoreByKind(query, candidate, distance, offAxis);
    if (!score) return SCORE_EXCLUDED;
    auto lower = [&score] { score = *score < 0 ? *score * 4 : *score >> 2; };
    const DCB* asker = query.object;
    if (asker->preferred_ssn && asker->preferred_ssn != candidate->ssn) lower();
    if (asker->preferred_group && asker->preferred_group != candidate->mission_group) lower();
    return static_cast<int32_t>(std::clamp<int64_t>(*score, INT32_MIN, SCORE_EXCLUDED - 1));
}

// --- The query

static bool IsNamedBy(const DCB* asker, const DCB* candidate) {
    auto names = [](int filter, int value) { return filter && filter == value; };
    return names(asker->preferred_ssn, candidate->ssn) || names(asker->target_ssn, candidate->ssn) ||
           names(asker->preferred_group, candidate->mission_group) ||
           names(asker->target_group, candidate->mission_group);
}

static bool IsHostile(const DCB* candidate, const SensorQuery& query) {
    if (query.flags & SENSE_ANY_SIDE || IsNamedBy(query.object, candidate)) return true;
    bool everybodys = SideOf(candidate) == TEAM_OF_ONE || SideOf(query.object) == TEAM_OF_ONE;
    if (query.flags & SENSE_NEUTRALS && everybodys) return true;
    return candidate->team && candidate->team != query.team;
}

namespace {

class Ranking {
public:
    struct Entry {
        int32_t score;
        DCB* object;
    };

    explicit Ranking(const SensorQuery& query) : query_(query) {
        query_.flags |= SENSE_NO_PATH_TEST;
        math_AnglesToMatrix(&sensor_, query.pose);
    }

    void Offer(DCB* candidate) {
        SensorContact contact;
        if (!trace_SensorTest(candidate, query_, &contact, sensor_, sensor_.t)) return;
        int32_t score = trace_TargetScore(query_, candidate, contact.distance, contact.off_axis);
        const ItemDef* item = candidate->item;
        if (score == SCORE_EXCLUDED || (item && item->impact_armor == -1 && item->blast_armor == -1)) return;
        // Kept in order, the earlier of two equals first. When it is full the worst makes space.
        count_ = std::min(count_ + 1, SENSOR_TARGETS_MOST);
        int at = count_ - 1;
        for (; at > 0 && entries_[at - 1].score < score; --at) entries_[at] = entries_[at - 1];
        entries_[at] = {score, candidate};
    }

    void OfferPool(auto pool) {
        for (DCB& object : pool)
            if (!(object.flags & (DCB_HIDDEN | DCB_NO_TARGET)) && IsHostile(&object, query_)) Offer(&object);
    }

    std::span<const Entry> BestFirst() const { return {entries_, static_cast<size_t>(count_)}; }

private:
    SensorQuery query_;
    FixedMatrix sensor_;
    Entry entries_[SENSOR_TARGETS_MOST];
    int count_ = 0;
};

}   // namespace

DCB* trace_BlastQuery(SensorQuery* query, DCB** found, int capacity) {
    constexpr Fixed OUT_OF_CARRIER = 3 * FIXED_ONE / 8;
    capacity = found ? std::clamp(capacity, 0, SENSOR_TARGETS_MOST) : 0;
    std::fill_n(found, capacity, nullptr);
    query->count = 0;
    DCB* asker = query->object;
    if (!asker || (asker->ai && !query->team && SideOf(asker) != TEAM_OF_ONE)) return nullptr;

    Ranking ranking(*query);
    if (query->flags & SENSE_PEOPLE) ranking.OfferPool(dcb_People());
    if (query->flags & SENSE_MOVING) ranking.OfferPool(dcb_Moving());
    if (query->flags & SENSE_STATIC) ranking.OfferPool(dcb_Static());
    for (const DecoyMark& mark : rounds_GetDecoys())
        if (mark.object && query->flags & SENSE_DECOYS) ranking.Offer(mark.object);

    FixedVec origin = OriginOf(asker);
    if (asker->flags & DCB_CARRIED) origin = math_PointAhead({origin, asker->pose.yaw, 0, 0}, OUT_OF_CARRIER);
    DCB* best = nullptr;
    for (const Ranking::Entry& entry : ranking.BestFirst()) {
        FixedVec aim;
        dcb_GetAimPoint(&aim, entry.object);
        if (!trace_IsPathClear(asker, entry.object, origin, aim, 0)) continue;
        if (!best) best = entry.object;
        if (query->count < capacity) found[query->count] = entry.object;
        if (++query->count >= capacity) break;
    }
    return best;
}
