// What a soldier sees and hears.
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/traces/sensors.h"
#include "combat/weapons/classes/charattr.h"
#include "game/game.h"
#include "missions/events/facts/relations.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/sides.h"
#include "world/sim/collide/traces.h"
#include "world/sim/soldier/ai/mind.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cstdlib>

static constexpr Angle HALF_VIEW = 0x2C000000;        // eyes see 62 degrees to either side
static constexpr Fixed HEARS_STEPS = 8 * FIXED_ONE;   // of somebody upright behind him
static constexpr int CANDIDATES = 32;                 // so many of the sensor's best can be noticed
static constexpr int LOOKS = 6;                       // and so many of these are looked at in one thought

// In a fight he looks twice as far: nobody shoots at him for long from just beyond his range.
static Fixed VisionOf(const PersonDcb& soldier) {
    const MissionAiRecord& ai = *soldier.ai;
    Fixed vision = ai.alert == ALERT_RED ? std::min(ai.vision, INT32_MAX / 2) * 2 : ai.vision;
    return ai.max_engage > 0 ? std::min(vision, ai.max_engage) : vision;
}

// The sensor's own test takes no notice of walls and fences, nor of the ground's small bumps.
static bool IsOpen(const PersonDcb& soldier, FixedVec eyes, const DCB& other, FixedVec point) {
    if (!sim_TraceLineOfSight(&soldier, eyes, &other, point)) return false;
    return polytrn_SegmentHit(eyes, point) != 0;
}

bool soldier_FindOpenPoint(const PersonDcb& soldier, FixedVec eyes, const DCB& other, FixedVec* point) {
    dcb_GetAimPoint(point, &other);
    if (IsOpen(soldier, eyes, other, *point)) return true;
    const PersonDcb* person = dcb_AsPerson(&other);
    if (!person) return false;
    *point = soldier_Eyes(*person);
    return IsOpen(soldier, eyes, other, *point);
}

// Near enough, and where he looks; whatever may be in between.
static bool MayNotice(const PersonDcb& soldier, const DCB& other) {
    Fixed range = charattr_Lower(&other, CHAR_STEALTH, VisionOf(soldier));
    Fixed distance = math_Length(other.pose.position - soldier.pose.position);
    const PersonDcb* person = dcb_AsPerson(&other);
    Stance stance = person ? person_GetStance(*person) : STANCE_STAND;
    // A crawling man is seen from a third of the way, unless he shoots.
    if (stance == STANCE_PRONE && !(other.flags & DCB_LOUD_SHOT)) range /= 3;
    if (distance > range) return false;
    if (&other == soldier.ai->target) return true;
    Angle aside = soldier_HeadingTo(soldier.pose.position, other.pose.position) - soldier.pose.yaw;
    bool heard = distance < HEARS_STEPS && person && person->control & CONTROL_MOVE && stance == STANCE_STAND;
    return heard || std::abs(int64_t{aside}) < HALF_VIEW;
}

bool soldier_Sees(const PersonDcb& soldier, const DCB& other, FixedVec* point) {
    return MayNotice(soldier, other) && soldier_FindOpenPoint(soldier, soldier_Eyes(soldier), other, point);
}

DCB* soldier_FindTarget(PersonDcb* soldier, Mind* mind) {
    if (soldier->ai->flags & AI_BLIND) return nullptr;
    // All round, for the steps behind him; the score puts those ahead first.
    SensorQuery query{.pose = {soldier_Eyes(*soldier), soldier->pose.yaw},
                      .object = soldier,
                      .flags = SENSE_SIGHT | SENSE_PEOPLE | SENSE_NEUTRALS,
                      .kind = PREFER_AS_SOLDIER,
                      .sight_range = VisionOf(*soldier),
                      .team = soldier->team};
    DCB* found[CANDIDATES];
    trace_BlastQuery(&query, found, CANDIDATES);
    auto isOut = [soldier](const DCB* other) { return other->flags & DCB_DEAD || !MayNotice(*soldier, *other); };
    int count = static_cast<int>(std::remove_if(found, found + query.count, isOut) - found);
    // The nearest first. In a crowd the others have their turn in his next thoughts, or a few behind a wall would hide
    // one before his eyes.
    int first = count > LOOKS ? mind->looks % count : 0;
    mind->looks = first + LOOKS;
    for (int i = 0; i < std::min(count, LOOKS); ++i) {
        DCB* other = found[(first + i) % count];
        FixedVec point;
        if (!soldier_FindOpenPoint(*soldier, soldier_Eyes(*soldier), *other, &point)) continue;
        evt_MarkSpots(soldier, other);
        evt_MarkTargets(soldier, other);
        return other;
    }
    return nullptr;
}

// An enemy's shot says where he is, a comrade's what he shoots at.
bool soldier_Listen(const PersonDcb& soldier, FixedVec* source) {
    Fixed nearest = soldier.ai->hearing;
    bool heard = false;
    for (const PersonDcb& other : dcb_People()) {
        if (!(other.flags & DCB_LOUD_SHOT) || other.flags & DCB_HIDDEN || &other == &soldier) continue;
        if (other.flags & DCB_PLAYER && game_DebugFlags & DEBUG_IGNORE_PLAYERS) continue;
        const DCB* enemy = !AreComrades(&soldier, &other) ? &other : other.ai ? other.ai->target : nullptr;
        Fixed distance = math_Length(other.pose.position - soldier.pose.position);
        if (!enemy || enemy->flags & DCB_DEAD || distance > nearest) continue;
        nearest = distance;
        *source = enemy->pose.position;
        heard = true;
    }
    return heard;
}
