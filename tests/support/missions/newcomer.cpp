/*
 * Plays a mission the way a beginner might, with slow reactions, shaky aim and limited patience,
 * and reports how it went. Each tick of Play first updates what is known of enemies and pain, then
 * lets one behaviour act: escape, fight, turn to an attacker, ride or walk. These only queue
 * actions, and the game then runs one tick. Walk follows the orders while there are any, and the
 * waypoints after that. Times are kept as values of tick_, and chance comes from dice_.
 */
#include "support/missions/newcomer.h"
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "combat/rounds/flight/damage.h"
#include "combat/weapons/powerups/powerup.h"
#include "core/math/random.h"
#include "game/game.h"
#include "input/input.h"
#include "missions/events/facts/outcome.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include "world/objects/sides.h"
#include "world/sim/soldier/ai/mind.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>

static constexpr float DEGREE = 11930464.7f;   // of an angle
static constexpr Fixed SEES = 110 * FIXED_ONE;
static constexpr int SECOND = TICKS_PER_SECOND;
static constexpr int PISTOL = 2, RIFLE = 3, CHARGES = 7;   // categories of weapons

// One player has one reaction time, 0.3 to 0.5 seconds in ticks, and half of them use the scope.
// Both are drawn once and hold for the whole try.
Newcomer::Newcomer(PlayedGame* game, unsigned seed, std::vector<WalkStep> orders)
    : game_(game), dice_(seed), feet_(game), orders_(std::move(orders)),
      reaction_(static_cast<int>(Roll(0.3f, 0.5f) * SECOND)), usesScope_(Roll(0, 1) < 0.5f) {
    // The game's own three generators start from the same seed as well, so that a try can be
    // repeated. Seed 1 gives them 7920.
    for (auto reseed : {math_SeedRandom, math_SeedRandomB, math_SeedRandomC}) reseed(seed * 7919 + 1);
}

// The dead count here too, since CountPeople has to find them; IsEnemy leaves them out.
static bool IsOfTheirs(const PersonDcb& person) {
    return person.item_index && person.team && person.team != player_Local->team && SideOf(&person) != TEAM_OF_ONE;
}
static bool IsEnemy(const PersonDcb& person) { return IsOfTheirs(person) && !(person.flags & (DCB_DEAD | DCB_HIDDEN)); }

static Fixed DistanceTo(FixedVec point) { return math_Length(point - player_Local->pose.position); }

// Whoever stands open ahead is noticed after a while: the farther away, the later.
void Newcomer::Look() {
    constexpr Angle HALF_VIEW = static_cast<Angle>(38 * DEGREE);
    const PersonDcb& me = *player_Local;
    for (const PersonDcb& person : dcb_People()) {
        if (!IsEnemy(person)) continue;
        Fixed distance = DistanceTo(person.pose.position);
        Angle aside = soldier_HeadingTo(me.pose.position, person.pose.position) - me.pose.yaw;
        FixedVec point;
        // 38 degrees to either side make a view of 76. The angle is widened before abs, because
        // the most negative one has no positive counterpart in its own type.
        if (distance > SEES || std::abs(int64_t{aside}) > HALF_VIEW) continue;
        if (!soldier_FindOpenPoint(me, soldier_Eyes(me), person, &point)) continue;
        auto known = std::ranges::find(seen_, &person, &Seen::who);
        if (known == seen_.end()) known = seen_.insert(seen_.end(), {.who = &person});
        // Only a gap of more than 3 seconds makes somebody new again. Who ducks for 2 seconds
        // keeps the old `since`, and is fought without another wait.
        if (tick_ - known->last > 3 * SECOND) known->since = tick_;
        known->last = tick_;
    }
}

// Picks the nearest of those who have been noticed for long enough; null if there is nobody.
const PersonDcb* Newcomer::ChooseEnemy() {
    constexpr Fixed FAR = 50 * FIXED_ONE;
    const PersonDcb* best = nullptr;
    Fixed nearest = INT32_MAX;
    for (const Seen& s : seen_) {
        // Look runs only every fourth tick, so even somebody in plain view can be a few ticks old.
        // A quarter of a second allows for that.
        if (!IsEnemy(*s.who) || tick_ - s.last > SECOND / 4) continue;
        Fixed distance = DistanceTo(s.who->pose.position);
        if (distance > 70 * FIXED_ONE && !usesScope_) continue;
        // Set by Fight when a long exchange led nowhere: until then only those within 50 m count.
        if (distance > FAR && tick_ < goesOnUntil_) continue;
        bool shoots = s.who->flags & DCB_LOUD_SHOT;
        // At 30 m the distance adds half a second to the reaction time, at 60 m a whole one.
        // Whoever fires a loud shot is noticed after the reaction time alone.
        int wait = reaction_ + (shoots ? 0 : static_cast<int>(math_ToFloat(distance) / 60 * SECOND));
        if (tick_ - s.since < wait) continue;
        // The present enemy at 60 m counts as if at 40, so another has to be nearer than that to
        // take over. Otherwise the aim would swing between two at similar distances.
        if (s.who == enemy_) distance = distance * 2 / 3;   // keeps to the present enemy
        if (distance < nearest) nearest = distance, best = s.who;
    }
    return best;
}

// Turns there as fast as a hand does, to a place that is off by the error; true aim is found anew every half second.
void Newcomer::Aim(FixedVec point, float error) {
    const int MOST = 350;   // of a look action's value, a tick: 2 degrees
    // One degree as the look actions count it, about 182. The 350 above is therefore just under 2
    // degrees.
    constexpr float UNIT = DEGREE / 65536;
    if (tick_ >= aimUntil_) {
        std::normal_distribution<float> spread(0, error);
        // The error holds until aimUntil_, so the hand settles on a wrong place for a quarter to
        // half a second and does not tremble each tick. Up and down it is 0.7 of that sideways.
        errorYaw_ = spread(dice_);
        errorPitch_ = spread(dice_) * 0.7f;
        aimUntil_ = tick_ + static_cast<int>(Roll(0.25f, 0.55f) * SECOND);
    }
    const PersonDcb& me = *player_Local;
    FixedVec way = point - soldier_Eyes(me);
    float heading = static_cast<float>(math_FixedAtan2(way.y, way.x) - me.pose.yaw) / 65536 + errorYaw_ * UNIT;
    float pitch = static_cast<float>(math_FixedAtan2(way.z, math_Length2D(way.x, way.y)) - me.pose.pitch) / 65536 +
                  errorPitch_ * UNIT;
    // A quarter of the way each tick, up to the limit: 1000 off turns by 250, 2000 by 350. Less
    // than 4 off gives 0, and no action is queued.
    auto step = [MOST](float off) { return std::clamp(static_cast<int>(off / 4), -MOST, MOST); };
    if (int turn = step(heading)) inp_QueueAction(ACTION_LOOK_HEADING_BACK, turn);
    if (int turn = step(pitch)) inp_QueueAction(ACTION_LOOK_PITCH, turn);
    // Measured from the place they believe in, with the error in it. They fire when they think
    // they are on target, and that is how they miss.
    fires_ = std::abs(heading) < 1.5f * UNIT && std::abs(pitch) < 1.5f * UNIT;
}

void Newcomer::Fight(const PersonDcb& enemy) {
    // Kneeling and stepping aside are drawn once for each new enemy, so that they do not change
    // from tick to tick: a quarter kneel, and three in ten strafe, to either side alike.
    if (&enemy != enemy_) {
        enemy_ = &enemy;
        begun_ = tick_;
        kneels_ = Roll(0, 1) < 0.25f;
        strafe_ = Roll(0, 1) < 0.3f ? (Roll(0, 1) < 0.5f ? ACTION_STRAFE_LEFT : ACTION_STRAFE_RIGHT) : 0;
    }
    FixedVec point;
    const PersonDcb& me = *player_Local;
    // Somebody without an open point is still aimed at, by position, so a short loss of sight does
    // not stop the fight.
    if (!soldier_FindOpenPoint(me, soldier_Eyes(me), enemy, &point)) point = enemy.pose.position;
    lastSeen_ = enemy.pose.position;
    bool far = DistanceTo(point) > 30 * FIXED_ONE;
    // The key toggles, so it is pressed only while the state is wrong, and at most once a second.
    // A second press before the first took effect would undo it.
    if (player_State.zoomed != (usesScope_ && far) && tick_ % SECOND == 0) Hold(ACTION_TOGGLE_SCOPE);
    // In degrees: at 50 m, 1.5 is about 1.3 m off and 0.45 about 0.4 m.
    Aim(point, player_State.zoomed ? 0.45f : 1.5f);
    if (kneels_) Hold(ACTION_CROUCH);
    // Gets nearer to who is hard to hit.
    if (tick_ > begun_ + 6 * SECOND && DistanceTo(point) > 35 * FIXED_ONE && tick_ / SECOND % 4 < 2)
        Hold(ACTION_FORWARD);
    if (strafe_ && !player_State.zoomed && tick_ / SECOND % 3 == 0) Hold(strafe_);
    // After a while they leave those alone whom they do not hit from here.
    constexpr int PATIENCE = 25 * SECOND;
    // Counts ticks in a row beyond 50 m; one tick nearer starts it anew. After 25 seconds
    // ChooseEnemy passes over those far ones for as long again.
    farFight_ = DistanceTo(point) > 50 * FIXED_ONE ? farFight_ + 1 : 0;
    if (farFight_ > PATIENCE) farFight_ = 0, goesOnUntil_ = tick_ + PATIENCE;
    // Bursts last 0.25 to 0.7 seconds with breaks of 0.2 to 0.5. They run on by the clock, whether
    // or not the aim is good enough to fire.
    if (tick_ >= pauseUntil_) {
        burstUntil_ = tick_ + static_cast<int>(Roll(0.25f, 0.7f) * SECOND);
        pauseUntil_ = burstUntil_ + static_cast<int>(Roll(0.2f, 0.5f) * SECOND);
    }
    bool hasCharge = player_Weapon() && player_Weapon()->category >= CHARGES;
    // Categories from 7 up are not for a firefight, so the rifle comes back into their hands,
    // asked for once a second until it is there.
    if (hasCharge && tick_ % SECOND == 0) Hold(ACTION_WEAPONS + RIFLE);
    const WeaponSlot* slot = player_Slot();
    // Counts the ticks with nothing loaded. Because the tests below are for equality, reloading is
    // tried once, after the reaction time. If the weapon is still empty after 6 seconds, they take
    // it to be out of rounds and change to another, usually the rifle.
    empty_ = slot && slot->loaded == 0 ? empty_ + 1 : 0;
    if (empty_ == reaction_) Hold(ACTION_RELOAD);
    if (empty_ == 6 * SECOND) {   // it has no more
        empty_ = 0;
        noRounds_ = true;
        Hold(ACTION_WEAPONS + (Roll(0, 1) < 0.7f ? RIFLE : PISTOL));
    }
    bool pulls = fires_ && tick_ < burstUntil_;
    // Sent every tick, pressed or released, since the trigger must also come up between bursts.
    inp_QueueAction(ACTION_FIRE, /*value=*/0, pulls ? INPUT_KEY : INPUT_RELEASED);
}

void Newcomer::OnPain() {
    int health = player_Local->health;
    // While a turn is due, later hits do not move it: the direction of the first one stands until
    // Play clears turnAt_, where 0 means that nothing is due.
    if (health < health_ && player_Local->last_attacker && !turnAt_) {
        turnAt_ = tick_ + reaction_ + SECOND / 4;
        hurtFrom_ = player_Local->last_attacker->pose.position;
    }
    health_ = health;
}

// A green case with a cross on it, or rounds, when they are needed and in sight.
const DCB* Newcomer::FindSupplies() {
    constexpr int PATIENCE = 20 * SECOND;   // some lie behind a wall
    constexpr Fixed NEAR = 30 * FIXED_ONE, RUNS_FOR_ROUNDS = 60 * FIXED_ONE;
    // Hurt means at 60 percent or less: with a maximum of 100, 60 counts and 61 does not.
    bool hurt = player_Local->health * 10 <= dcb_GetMaxHealth(player_Local) * 6;
    // The patience comes back only when nothing is needed any more. Until then sought_ keeps what
    // earlier searches have used up.
    if (!hurt && !noRounds_) sought_ = 0;
    if (sought_ > PATIENCE) return nullptr;
    for (const VehicleDcb& thing : dcb_Moving()) {
        const PowerupDef* def = thing.item_index ? thing.powerup.def : nullptr;
        if (!def || !((hurt && def->hp) || (noRounds_ && def->allammo))) continue;
        if (DistanceTo(thing.pose.position) > (def->hp ? NEAR : RUNS_FOR_ROUNDS)) continue;
        // Only a negative countdown means that it lies there to be taken. Seeing it otherwise
        // within reach is how they learn that they have rounds again.
        if (thing.powerup.countdown < 0) {
            ++sought_;
            return &thing;
        }
        if (def->allammo) noRounds_ = false;   // they have just taken them
    }
    return nullptr;
}

// As near as one gets, since a vehicle may stand there.
static bool IsThere(FixedVec goal) {
    bool hasVehicle = std::ranges::any_of(dcb_Moving(), [goal](const VehicleDcb& v) {
        return obj_IsVehicle(&v) && math_Length(v.pose.position - goal) < 3 * FIXED_ONE;
    });
    // 2 m normally, but 6 m where a vehicle is within 3 m of the goal, because its body keeps a
    // walker away.
    return DistanceTo(goal) < (hasVehicle ? 6 : 2) * FIXED_ONE;
}

// To the waypoint that is shown, and from the last one on to where the shooting is, or to the red marks on the map.
void Newcomer::Walk() {
    // The last fight may have ended in a burst, and nothing else here lets go of the trigger.
    inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED);
    if (player_State.zoomed && tick_ % SECOND == 0) Hold(ACTION_TOGGLE_SCOPE);
    const DCB* goal = FindSupplies();
    if (!goal && enemy_ && tick_ < quietSince_ + 3 * SECOND) return Aim(lastSeen_, 1);   // he may come back
    bool fetches = goal;
    if (tick_ > quietSince_ + 15 * SECOND && person_GetStance(*player_Local) != STANCE_STAND) Hold(ACTION_STAND);
    // Supplies come before orders, and orders before the waypoints of the mission.
    if (!goal && order_ < orders_.size()) return FollowOrders();
    if (!goal) goal = player_Goals.selected;
    if (!goal || (!fetches && IsThere(goal->pose.position))) {
        // For 20 seconds after a fight they look round at random, with an error of 20 degrees
        // about the last place. Then the nearest enemy becomes the goal, seen or not. If none is
        // left, a waypoint that was reached stays the goal.
        if (tick_ < quietSince_ + 20 * SECOND) {
            Aim(lastSeen_ + FixedVec{0, 0, FIXED_ONE}, 20);   // looks about
            return;
        }
        Fixed nearest = INT32_MAX;
        for (const PersonDcb& person : dcb_People())
            if (IsEnemy(person) && DistanceTo(person.pose.position) < nearest) {
                nearest = DistanceTo(person.pose.position);
                goal = &person;
            }
    }
    if (!goal) return;
    FixedVec place = goal->pose.position;
    if (fetches && DistanceTo(place) < 2 * FIXED_ONE) {   // onto them: a walker stops before the goal
        Aim(place, 1);
        return Hold(ACTION_FORWARD);
    }
    feet_.Act({.deed = Deed::GO, .x = math_ToFloat(place.x), .y = math_ToFloat(place.y)});
}

// Whoever is in sight, or else the first in sight of those whom they are to shoot next; null: nobody.
const WalkStep* Newcomer::FindNextTarget() {
    const PersonDcb& me = *player_Local;
    if (const PersonDcb* enemy = ChooseEnemy(); enemy && enemy->ssn) {
        // Kept in a member, since the caller gets a pointer to it. It holds until the next call
        // that finds somebody.
        aimed_ = {.deed = Deed::SHOOT, .number = enemy->ssn};
        return &aimed_;
    }
    // Looks ahead only through the unbroken row of SHOOT steps: a WAIT or any other deed ends it,
    // so nobody from a later stage is shot early.
    for (size_t i = order_; i < orders_.size() && orders_[i].deed == Deed::SHOOT; ++i) {
        const DCB* target = dcb_FindBySsn(orders_[i].number);
        if (!target || target->flags & DCB_DEAD) continue;
        FixedVec point = target->pose.position + FixedVec{0, 0, 2 * FIXED_ONE};
        bool open = dcb_AsPerson(target) ? soldier_FindOpenPoint(me, soldier_Eyes(me), *target, &point)
                                         : polytrn_SegmentHit(soldier_Eyes(me), point) != 0;
        if (open) return &orders_[i];
    }
    return nullptr;
}

// A vehicle's gun sways in their hands, the more the farther off the target is. Somebody else may drive nearer.
void Newcomer::ShootFromSeat() {
    const WalkStep* step = FindNextTarget();
    const DCB* target = step ? dcb_FindBySsn(step->number) : nullptr;
    if (!target) return;
    float distance = math_ToFloat(DistanceTo(target->pose.position));
    // Each new target needs time to find and to range: at 90 m, 3 seconds on top of the reaction
    // time. The same target again starts no new wait.
    if (step->number != shotAt_) readyAt_ = tick_ + reaction_ + static_cast<int>(distance / 30 * SECOND);
    shotAt_ = step->number;
    if (tick_ < readyAt_) return;   // finds it, and how far off it is
    if (tick_ >= aimUntil_) {
        std::normal_distribution<float> spread(0, distance / 40);   // 1.4 degrees
        // At 80 m the spread is 2 m sideways and 1 m in height. It stays the same until aimUntil_,
        // as in Aim.
        feet_.aim_error = {math_ToFixed(spread(dice_)), math_ToFixed(spread(dice_)), math_ToFixed(spread(dice_) / 2)};
        aimUntil_ = tick_ + static_cast<int>(Roll(0.25f, 0.55f) * SECOND);
    }
    feet_.Act(*step);
}

void Newcomer::FollowOrders() {
    const WalkStep& step = orders_[order_];
    if (step.deed == Deed::SHOOT) {
        const DCB* target = dcb_FindBySsn(step.number);
        // Dead or not to be found counts as done, whoever did it. This is also the only place that
        // moves past a SHOOT.
        if (!target || target->flags & DCB_DEAD) {
            ++order_;
            return;
        }
        if (player_Local->mounted_on) return ShootFromSeat();
        // They go up to him: the fight then begins by itself.
        FixedVec place = target->pose.position;
        feet_.Act({.deed = Deed::GO, .x = math_ToFloat(place.x), .y = math_ToFloat(place.y)});
        return;
    }
    // A fight may have led them on, past a corner of the way. But who fetches something has to walk over it.
    auto follows = [this](size_t later, Deed deed) {
        return order_ + later < orders_.size() && orders_[order_ + later].deed == deed;
    };
    if (step.deed == Deed::GO && follows(1, Deed::GO) && !follows(2, Deed::TAKE)) {
        auto distanceTo = [](const WalkStep& s) {
            FixedVec at = player_Local->pose.position;
            return math_Length2D(math_ToFixed(s.x) - at.x, math_ToFixed(s.y) - at.y);
        };
        Fixed apart = math_ToFixed(std::hypot(orders_[order_ + 1].x - step.x, orders_[order_ + 1].y - step.y));
        // The corner is skipped if the next place is nearer than both the corner and the leg
        // between them. From (0, 0) to (10, 0), a player at (7, 2) is 3.6 from the second and 7.3
        // from the first, so they go on to the second.
        if (distanceTo(orders_[order_ + 1]) < std::min(apart, distanceTo(step))) ++order_;
    }
    // Or put something else into their hands.
    if (step.deed == Deed::FIRE) {
        // Back to the TAKE that belongs to this FIRE: after TAKE 7, GO, FIRE with a rifle in hand,
        // both the TAKE and the GO are done again.
        size_t take = order_;
        while (take && orders_[take].deed != Deed::TAKE) --take;
        if (player_Weapon() && player_Weapon()->category != orders_[take].number) order_ = take;
    }
    // An unfinished step adds nothing, so it is tried again in the next tick.
    order_ += feet_.Act(orders_[order_]);
}

// The vehicle that a waypoint stands for; null: none.
static const VehicleDcb* FindVehicleAt(FixedVec goal) {
    constexpr Fixed BESIDE = 6 * FIXED_ONE;
    const VehicleDcb* nearest = nullptr;
    for (const VehicleDcb& thing : dcb_Moving()) {
        auto distance = [&](const VehicleDcb& v) { return math_Length(v.pose.position - goal); };
        // BOARD finds its vehicle by SSN, so one without a number is of no use here.
        bool free = !(thing.flags & (DCB_DEAD | DCB_DISABLED)) && !thing.driver && thing.ssn;
        if (!obj_IsVehicle(&thing) || !free || distance(thing) > BESIDE) continue;
        if (!nearest || distance(thing) < distance(*nearest)) nearest = &thing;
    }
    return nearest;
}

// Drives to the goal, or until it runs aground near it or nothing moves any more; then gets out.
bool Newcomer::Ride() {
    constexpr Fixed THERE = 10 * FIXED_ONE, NEAR = 30 * FIXED_ONE;
    const DCB* goal = player_Goals.selected;
    if (!goal) return false;
    FixedVec place = goal->pose.position;
    if (player_Local->mounted_on) {
        // stood_ moves along only after more than 2 m, so rocking on the spot does not pass for
        // driving.
        if (DistanceTo(stood_) > 2 * FIXED_ONE) stood_ = player_Local->pose.position, moved_ = tick_;
        // Within 30 m of the goal 3 seconds without progress are enough to get out, farther away
        // it takes 15.
        int patience = (DistanceTo(place) < NEAR ? 3 : 15) * SECOND;
        bool leaves = DistanceTo(place) < THERE || tick_ > moved_ + patience;
        feet_.Act({.deed = leaves ? Deed::LEAVE : Deed::DRIVE, .x = math_ToFloat(place.x), .y = math_ToFloat(place.y)});
        return true;
    }
    const VehicleDcb* vehicle = DistanceTo(place) < THERE ? FindVehicleAt(place) : nullptr;
    if (vehicle) feet_.Act({.deed = Deed::BOARD, .number = vehicle->ssn});
    return vehicle;
}

// Who reads that their vehicle will burst gets out, and runs.
bool Newcomer::Escape() {
    constexpr int READING = 5 * SECOND / 2, RUNS = 6 * SECOND;   // ten words
    const std::vector<std::string>& messages = feet_.walk.messages;
    // read_ goes on from where it stopped, so each message is looked at once. The escape starts
    // 2.5 seconds after the warning, the time it takes to read it.
    for (; read_ < messages.size(); ++read_)
        if (!escapesAt_ && messages[read_].find("F gets you out") != std::string::npos) escapesAt_ = tick_ + READING;
    if (!escapesAt_ || tick_ < escapesAt_) return false;
    if (player_Local->mounted_on) {
        if (tick_ % 40 == 0) Hold(ACTION_USE);   // also while it drives
        hurtFrom_ = player_Local->pose.position;
        // Moved along in every tick aboard, as is hurtFrom_. Once they are out, the 6 seconds of
        // running count from there, and away from where the vehicle was left.
        escapesAt_ = tick_;
        // The old orders may need the vehicle, so a way without it replaces them, from its first
        // step.
        orders_ = without_vehicle;
        order_ = 0;
        return true;
    }
    if (tick_ > escapesAt_ + RUNS) return false;
    FixedVec here = player_Local->pose.position;
    // A point as far ahead as the danger lies behind: from (4, 0), somebody at (10, 0) runs
    // towards (16, 0).
    Aim(here + (here - hurtFrom_), 1);
    Hold(ACTION_FORWARD);
    return true;
}

// Adds to the counters in result_ and does not clear them, so Play calls it once, after the last
// tick.
void Newcomer::CountPeople() {
    for (const PersonDcb& person : dcb_People()) {
        bool dead = person.flags & DCB_DEAD;
        if (IsOfTheirs(person)) {
            result_.enemies_left += IsEnemy(person);
            if (!dead) continue;
            // Refers to the one counter that fits the killer, so each dead enemy is counted in
            // exactly one of the three.
            int& by = person.killer == player_Local              ? result_.stopped_by_player
                      : AreComrades(player_Local, person.killer) ? result_.stopped_by_comrades
                                                                 : result_.stopped_otherwise;
            ++by;
        } else if (person.ssn >= 2 && person.ssn <= 4) {
            ++result_.comrades;
            result_.comrades_left += !dead;
        }
    }
}

// Runs until the game is over or the minutes are up. The order of the branches is their rank, and
// only one acts in a tick. Ride gets its turn when the orders are done, and Walk when Ride has
// nothing to do.
NewcomerTry Newcomer::Play(int minutes) {
    health_ = player_Local->health;
    for (; tick_ < minutes * 60 * SECOND && !game_Session.game_over; ++tick_) {
        if (tick_ % 4 == 0) Look();
        OnPain();
        // In a vehicle there is no fight on foot: shooting from a seat goes by the orders, in
        // ShootFromSeat.
        const PersonDcb* enemy = player_Local->mounted_on ? nullptr : ChooseEnemy();
        // Without rounds they would rather run for some in reach than go on fighting.
        if (enemy && noRounds_ && FindSupplies()) enemy = nullptr;
        if (Escape()) {
        } else if (enemy) {
            // The fight settles where to look, so a turn that was still due is dropped.
            turnAt_ = 0;
            quietSince_ = tick_;
            Fight(*enemy);
        } else if (turnAt_ && tick_ >= turnAt_ && !player_Local->mounted_on) {
            inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED);
            // They know only roughly where the shot came from, hence 8 degrees of error. After 3
            // seconds without finding anybody they give it up.
            Aim(hurtFrom_, 8);
            if (tick_ > turnAt_ + 3 * SECOND) turnAt_ = 0;
        } else if (order_ < orders_.size() || !Ride()) {
            Walk();
        }
        for (int command : held_) inp_QueueAction(command);
        // Emptied each tick, so a key stays down only while a behaviour asks for it again.
        held_.clear();
        game_->Play(1);
        feet_.Read();
    }
    result_.won = game_Session.game_over && game_Session.winner == 1;
    result_.died = player_Local->flags & DCB_DEAD;
    result_.seconds = tick_ / SECOND;
    CountPeople();
    result_.orders_done = static_cast<int>(order_);
    result_.wins_met = evt_Outcome.win_met;
    result_.x = math_ToFloat(player_Local->pose.position.x);
    result_.y = math_ToFloat(player_Local->pose.position.y);
    return result_;
}
