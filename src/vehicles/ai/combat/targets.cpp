// The choice of a target. Whom a vehicle perceives is scored by distance, bearing and how many attack him already, and
// the best whom it can see is taken.
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/traces/traces.h"
#include "core/math/random.h"
#include "game/game.h"
#include "game/role.h"
#include "missions/events/facts/relations.h"
#include "net/client/client.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/table.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/airecord.h"
#include "world/objects/sides.h"
#include <algorithm>
#include <vector>

static constexpr int ATTACKERS_MOST = 16;   // of one target, unless a profile says NO_CAP
// The timer moves by 16, so the limit is passed at 256, the sixteenth step.
static constexpr int RESELECT_TICKS = 249;

namespace {

// One sense: radar or sight. Bearings are those of ai_FoldBearing.
struct Sense {
    int steps;   // its opening, 0 to 255
    int range;   // whole metres

    Sense(FieldOfView opening, Fixed distance) : steps(static_cast<int>(opening >> 24)), range(distance >> 16) {}
    bool Perceives(int bearing, int metres, int visibleFrom) const {
        // An opening of 64 gives 33, so bearings 0 to 32 are perceived; an opening of 0 leaves
        // only dead ahead. The object's own range limits the sense as well.
        return bearing < (steps | 3) >> 1 && metres <= range && metres <= visibleFrom;
    }
    // Falls from 1 dead ahead to about a half at the edge: with an opening of 64, bearing 32 gives
    // 33/65. The set bit keeps the divisor from being 0.
    Fixed Factor(int bearing) const { return ((steps | 1) - bearing) * FIXED_ONE / (steps | 1); }
};

struct Candidate {
    int64_t score;
    DCB* object;
};

class Search {
public:
    explicit Search(VehicleDcb* vehicle)
        : vehicle_(vehicle), record_(*vehicle->vehicle_ai), profile_(*record_.profile),
          attacksAll_(SideOf(vehicle) == TEAM_OF_ONE), radar_(profile_.radar_fov, profile_.radar_dist),
          sight_(profile_.view_fov, profile_.view_dist) {}

    DCB* Run() {
        // Without a team there are no enemies to tell, unless it attacks everybody.
        if (!vehicle_->team && !attacksAll_) return nullptr;
        int last = -1;
        // The order decides when the assigned target is met and which of two equal scores wins.
        // Otherwise candidates of all categories compete by score alone.
        for (int category : profile_.category_order) {
            if (!profile_.priority[category]) continue;
            if (DCB* assigned = Scan(category, last)) return assigned;
            // Categories without priority are skipped and not remembered, so Scan learns which one
            // was really searched before.
            last = category;
        }
        return BestVisible();
    }

private:
    // The assigned target, as soon as it is met and seen.
    DCB* Scan(int category, int lastCategory) {
        auto isHelicopter = [](const DCB& o) { return o.vehicle_ai && o.vehicle_ai->profile->type == PROFILE_HELO; };
        auto isPlayer = [](const DCB& o) { return (o.flags & DCB_PLAYER) != 0; };
        auto isHidden = [&](const DCB& o) { return &o == player_Local && game_DebugFlags & DEBUG_IGNORE_PLAYERS; };
        auto isOther = [&](const DCB& o) { return !isPlayer(o) && !isHelicopter(o); };
        switch (category) {
        case TARGET_AIR: {
            // Moving objects without an AI record count as air here, next to the helicopters.
            DCB* assigned = Offer(dcb_Moving(), [&](const DCB& o) { return !o.vehicle_ai || isHelicopter(o); });
            if (assigned) return assigned;
            // Players on foot belong to the air category, not to the organics, which leave them
            // out.
            return Offer(dcb_People(), [&](const DCB& o) { return isPlayer(o) && !isHidden(o); });
        }
        case TARGET_GROUND:
            return Offer(dcb_Moving(), isOther);
        case TARGET_ORGANICS:
            return Offer(dcb_People(), isOther);
        default:
            // Players among the static objects are offered only straight after the air category.
            return Offer(dcb_Static(), [&](const DCB& o) { return !isPlayer(o) || lastCategory == TARGET_AIR; });
        }
    }

    DCB* Offer(auto pool, auto filter) {
        for (DCB& object : pool) {
            if (!IsEnemy(object) || !filter(object)) continue;
            int64_t score = Score(object);
            if (score < 0) continue;
            // Ends the whole search, whatever the others would score. A score of 0 is enough for
            // the assigned target.
            if (&object == record_.assigned_target && trace_AimPathClear(vehicle_, &object)) return &object;
            if (score > 0) found_.push_back({score, &object});
        }
        return nullptr;
    }

    // What costs least comes first: most candidates fail here.
    bool IsEnemy(const DCB& o) const {
        if (!o.item_index || o.health <= 0 || o.flags & (DCB_DEAD | DCB_HIDDEN | DCB_NO_TARGET)) return false;
        if (!attacksAll_ && !AreEnemies(&o, vehicle_)) return false;
        return &o != vehicle_ && (o.attackers <= ATTACKERS_MOST || profile_.combat_flags & AI_NO_CAP);
    }

    // Below 0: it is not perceived.
    int64_t Score(const DCB& o) const {
        FixedVec to = o.pose.position, from = vehicle_->pose.position;
        // Subtracted in 64 bits, as the difference of two far positions may not fit in 32. Eight
        // fraction bits remain, so the squares fit too.
        int64_t x = (int64_t{to.x} - from.x) >> 8, y = (int64_t{to.y} - from.y) >> 8, z = (int64_t{to.z} - from.z) >> 8;
        // One metre is added because metres are cut to whole ones below: with a range of 500, an
        // object at 500.9 still counts as 500.
        int64_t square = x * x + y * y + z * z, range = int64_t{std::max(radar_.range, sight_.range) + 1} << 8;
        // Comparing squares spares the root for whatever is too far for both senses.
        if (square >= range * range) return -1;
        int metres = static_cast<int>(math_Sqrt64(static_cast<uint64_t>(square)) >> 8);
        int bearing = ai_FoldBearing(ai_HeadingTo(vehicle_, to) - vehicle_->pose.yaw);

        Fixed ahead = 0;
        // Radar goes first, so its factor counts when both senses perceive the object.
        if (radar_.Perceives(bearing, metres, o.radar_range))
            ahead = radar_.Factor(bearing);
        else if (sight_.Perceives(bearing, metres, o.view_range))
            ahead = sight_.Factor(bearing);
        else
            return -1;
        auto times = [](int64_t a, int64_t b) { return (a * b + 0x8000) >> 16; };
        // 1.0 at 100 metres, 2.0 at 50; the lower bound of 1 prevents a division by 0.
        int64_t near = 100 * FIXED_ONE / std::max(metres, 1);
        // Dead ahead at 200 metres the score is 32768, or 0.5; a loud shot makes it 196608.
        int64_t score = times(near, ahead) * (o.flags & DCB_LOUD_SHOT ? 6 : 1);
        // With 0 the object is not collected, yet it may still be taken as the assigned target.
        // The test also keeps the shift below between 1 and 15.
        if (o.attackers >= ATTACKERS_MOST) return 0;
        Fixed freedom = o.attackers > 0 ? FIXED_ONE - (1 << (16 - o.attackers)) : FIXED_ONE;
        return times(score, freedom);
    }

    // Traces cost most: the best is tried first. Of equals the one that was met first.
    DCB* BestVisible() {
        while (!found_.empty()) {
            auto best = std::ranges::max_element(found_, {}, &Candidate::score);
            if (trace_AimPathClear(vehicle_, best->object)) return best->object;
            // Erasing keeps the order of the rest, on which the choice among equals depends.
            found_.erase(best);
        }
        return nullptr;
    }

    VehicleDcb* vehicle_;
    // Members are initialised in this order: the profile is read through the record, and the
    // senses through the profile.
    const AiVehicleRecord& record_;
    const AiProfile& profile_;
    bool attacksAll_;
    Sense radar_, sight_;
    std::vector<Candidate> found_;
};

}   // namespace

DCB* ai_FindTarget(VehicleDcb* vehicle) {
    bool mayAttack = !net_TargetingSuspended() && !(vehicle->flags & DCB_HIDDEN);
    return mayAttack ? Search(vehicle).Run() : nullptr;
}

void ai_SetTarget(DCB* vehicle, DCB* target) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    // The same target again changes nothing, or its attacker would be counted twice.
    if (!record || !vehicle->ai || record->target == target) return;
    if (DCB* old = record->target) old->attackers = std::max<int16_t>(old->attackers - 1, 0);   // a save may be wrong
    // The record and the mission's AI data both hold the target and must change together.
    record->target = vehicle->ai->target = target;
    // Lets UpdateCombat search at once after a loss, without waiting for the next step.
    record->sees_nobody = false;
    if (target) ++target->attackers;
}

void ai_TakeTarget(VehicleDcb* vehicle, DCB* target) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    evt_MarkTargets(vehicle, target);
    ai_SetTarget(vehicle, target);
    record->target_time = 0;
    record->react_timer = record->profile->react_time;
    // Crews on the ground are never quite ready for people.
    bool hesitates = record->react_timer != 0 || (!record->flies && !target->vehicle_ai);
    // Adds 0 to 61 ticks, so that crews do not all react at the same moment.
    if (hesitates) record->react_timer += static_cast<int32_t>(math_Random() % 62);
    evt_MarkSpots(vehicle, target);
}

// Unlike ai_TakeTarget it sets no time to react: a vehicle already in combat fires on without
// delay.
DCB* ai_ReselectTarget(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->reselect_timer < RESELECT_TICKS) return nullptr;
    // Set back before the search, so a look that finds nobody also waits its full time.
    record->reselect_timer = 0;
    DCB* target = ai_FindTarget(vehicle);
    ai_SetTarget(vehicle, target);
    return target;
}

DCB* ai_GetTargetPose(const DCB* vehicle, FixedPose* pose) {
    DCB* target = vehicle->vehicle_ai ? vehicle->vehicle_ai->target : nullptr;
    // Without a target the caller's pose stays as it was.
    if (pose && target) *pose = target->pose;
    return target;
}
