// Where a soldier fights from: with nobody of his own before the muzzle, and behind something.
#include "world/models/gpm.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/sides.h"
#include "world/sim/collide/parts.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/sim/soldier/ai/mind.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cstdlib>

static FixedVec OnGround(FixedVec at) { return {at.x, at.y, polytrn_GetGroundHeight(at.x, at.y)}; }

bool soldier_IsTaken(const PersonDcb& p, FixedVec place) {
    return std::ranges::any_of(sim_FindAlong(POOL_PEOPLE, place, place, PERSON_RADIUS),
                               [&](const DCB* other) { return other != &p && !(other->flags & DCB_DEAD); });
}

// --- A free line

bool soldier_HasFriendInLine(const PersonDcb& p, FixedVec eyes, FixedVec point) {
    constexpr Fixed CLEAR = 2 * PERSON_RADIUS, HEAD = FIXED_ONE / 4;   // above the eyes
    for (const DCB* object : sim_FindAlong(POOL_PEOPLE, eyes, point, CLEAR)) {
        const PersonDcb* other = dcb_AsPerson(object);
        // A gunner's driver sits before him, and below.
        if (other == &p || AreEnemies(&p, other) || other->mounted_on || other->flags & (DCB_DEAD | DCB_HIDDEN))
            continue;
        auto [length, ahead, right] = path_OffsetOf(other->pose.position, eyes, point);
        if (ahead < 0 || ahead > length || std::abs(right) > CLEAR) continue;
        if ((point.z - eyes.z) * ahead / length < soldier_Eyes(*other).z + HEAD - eyes.z) return true;
    }
    return false;
}

bool soldier_FindClearLine(const PersonDcb& p, FixedVec point, FixedVec* place) {
    FixedVec at = p.pose.position;
    Angle ahead = soldier_HeadingTo(at, point);
    int side = soldier_Dice(0, 1) ? 1 : -1;
    for (int metres : {2, -2, 4, -4, 6, -6}) {
        *place = OnGround(math_PointAhead({at, ahead + ANGLE_QUARTER}, side * metres * FIXED_ONE));
        bool clear = !soldier_HasFriendInLine(p, *place + p.eye_offset, point);
        if (clear && path_IsWalkable(at, *place)) return true;
    }
    return false;
}

// --- Cover

bool soldier_IsCover(const PersonDcb& p, FixedVec place, const DCB& enemy) {
    constexpr Fixed SHOULDERS = FIXED_ONE / 4;   // below the eyes; over sandbags the head still shows
    const PersonDcb* person = dcb_AsPerson(&enemy);
    if (!person) return false;
    auto isOpen = [&](Fixed height) {
        FixedVec eyes = soldier_Eyes(*person), head = place + FixedVec{0, 0, height};
        return sim_TraceLineOfSight(&p, head, person, eyes) && polytrn_SegmentHit(head, eyes) != 0;
    };
    return !isOpen(person_GetEyeHeight(STANCE_CROUCH) - SHOULDERS) && isOpen(person_GetEyeHeight(STANCE_STAND));
}

// Along the sides of a thing that look away from the enemy, a man beside the other.
static void AddPlacesBehind(DCB* thing, const FixedBox& box, FixedVec enemy, std::vector<FixedVec>* places) {
    constexpr Fixed OFF = PERSON_RADIUS + FIXED_ONE / 4, MAN = 3 * FIXED_ONE / 2;
    Fixed away = math_Length2D(thing->pose.position.x - enemy.x, thing->pose.position.y - enemy.y);
    auto add = [&](Fixed x, Fixed y) {
        FixedVec place;
        math_TransformFixed(sim_GetObjectMatrix(thing), {x, y, 0}, &place);
        if (math_Length2D(place.x - enemy.x, place.y - enemy.y) > away) places->push_back(OnGround(place));
    };
    auto along = [](Fixed low, Fixed high, auto addAt) {
        int men = std::max((high - low) / MAN, 1);
        for (int i = 0; i < men; ++i) addAt(low + (high - low) / (2 * men) * (2 * i + 1));
    };
    for (Fixed x : {box.min.x - OFF, box.max.x + OFF}) along(box.min.y, box.max.y, [&](Fixed y) { add(x, y); });
    for (Fixed y : {box.min.y - OFF, box.max.y + OFF}) along(box.min.x, box.max.x, [&](Fixed x) { add(x, y); });
}

// Walls that one can shoot over, sandbags, crates: the nearest first.
static std::span<const FixedVec> PlacesBehindThings(FixedVec at, FixedVec enemy) {
    constexpr Fixed NEAR = 10 * FIXED_ONE, HIGHEST = 7 * FIXED_ONE / 4;
    constexpr size_t MOST = 8;   // each costs a few traces
    static std::vector<FixedVec> places;
    places.clear();
    for (int pool : {POOL_STATIC, POOL_MOVING})
        for (DCB* thing : sim_FindAlong(pool, at, at, NEAR)) {
            const GpmModel* model = thing->item ? sim_GetShownModel(thing) : nullptr;
            if (!model || model->collision.bounds.max.z > HIGHEST) continue;
            const FixedBox& box = model->collision.lowerFootprint;
            if (box.min.x < box.max.x && box.min.y < box.max.y) AddPlacesBehind(thing, box, enemy, &places);
        }
    auto away = [at](FixedVec place) { return math_Length2D(place.x - at.x, place.y - at.y); };
    std::ranges::stable_sort(places, {}, away);
    return std::span(places).first(std::min(places.size(), MOST));
}

bool soldier_FindCover(const PersonDcb& p, const DCB& enemy, FixedVec* place) {
    FixedVec at = p.pose.position, there = enemy.pose.position;
    for (FixedVec option : PlacesBehindThings(at, there)) {
        bool nearEnemy = math_Length(option - there) < math_Length(at - there) / 4 * 3;
        if (nearEnemy || !soldier_IsCover(p, option, enemy) || soldier_IsTaken(p, option)) continue;
        if (!path_IsWalkable(at, option)) continue;
        *place = option;
        return true;
    }
    return false;
}
