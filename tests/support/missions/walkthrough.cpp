/*
 * Plays a mission through queued input, as a list of steps directs. Run takes the steps in turn:
 * Do gathers the commands of one tick, Tick queues them, plays the tick and collects new messages.
 * Act queues them at once and leaves the playing to its caller. Looking and firing are queued
 * directly, the rest goes through commands_. What a deed has to remember, such as how long the
 * walker has stood still, lives in the walker between ticks, so a deed is called again until it
 * returns true.
 */
#include "support/missions/walkthrough.h"
#include "combat/player/player.h"
#include "combat/weapons/mounts/mounts.h"
#include "core/input/keyboard.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/text/messages.h"
#include "input/input.h"
#include "net/client/players.h"
#include "shell/loop/gameloop.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/seats/seats.h"
#include "world/sim/paths.h"
#include "world/sim/soldier/ai/mind.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

static constexpr Fixed ARRIVED = 2 * FIXED_ONE, RANGE = 60 * FIXED_ONE;

// Height is left out, so somebody on a roof right above counts as near.
static Fixed Distance(FixedVec a, FixedVec b) { return math_Length2D(a.x - b.x, a.y - b.y); }

// --- One tick

// What a log has gained since the last look, oldest first.
static void TakeNew(const MessageLog& log, std::vector<std::string>* shown, std::vector<std::string>* out) {
    std::vector<std::string> now;
    for (const MessageLine& line : log.lines)
        if (line.text.empty())
            break;
        else
            now.push_back(line.text);
    // The log has its newest line first. With B, A shown before and C, B, A now, skipping one line
    // leaves B, A, so C is new. Lines that have dropped off the old end do not disturb the match.
    size_t fresh = 0;
    auto isOld = [&](size_t skip) {
        return std::equal(now.begin() + static_cast<ptrdiff_t>(skip), now.end(), shown->begin(),
                          shown->begin() + static_cast<ptrdiff_t>(std::min(shown->size(), now.size() - skip)));
    };
    while (fresh < now.size() && !isOld(fresh)) ++fresh;
    for (size_t i = fresh; i-- > 0;) out->push_back(now[i]);
    *shown = now;
}

void Walker::Tick() {
    if (invincible && game_TickCount % TICKS_PER_SECOND == 0) commands_.push_back(ACTION_FULL_HEALTH);
    // The commands have to be queued before the tick that should see them, and the logs read after
    // it.
    for (int command : commands_) inp_QueueAction(command);
    commands_.clear();
    game->Play(1);
    Read();
    ++walk.ticks;
}

void Walker::Read() {
    TakeNew(hud_ChatLog, &shown_[0], &walk.messages);
    TakeNew(hud_SystemLog, &shown_[1], &walk.messages);
}

// --- What the walker can do

bool Walker::TurnTo(FixedVec point) {
    constexpr int STEP = 65536, MOST = 1500;   // of a look action's value: 12 degrees
    const PersonDcb& me = *player_Local;
    const int AIMED = me.mounted_on ? 60 : 24;   // 0.13 degrees on foot; a vehicle never stands quite still
    FixedPose view = me.pose;
    view.position = soldier_Eyes(me);
    if (me.mount_kind == MOUNT_GUNNER) wpn_GetMountedViewPose(&view, &me);   // along the gun, however its vehicle lies
    FixedVec way = point - view.position;
    int heading = (math_FixedAtan2(way.y, way.x) - view.yaw) / STEP;
    int pitch = (math_FixedAtan2(way.z, math_Length2D(way.x, way.y)) - view.pitch) / STEP;
    if (heading) inp_QueueAction(ACTION_LOOK_HEADING_BACK, std::clamp(heading, -MOST, MOST));
    if (pitch) inp_QueueAction(ACTION_LOOK_PITCH, std::clamp(pitch, -MOST, MOST));
    // Judged by the view before this call's look actions take hold. A large turn is clamped and so
    // takes several calls.
    return std::abs(heading) < AIMED && std::abs(pitch) < AIMED;
}

bool Walker::GoTo(FixedVec goal, Fixed near) {
    FixedVec at = player_Local->pose.position;
    if (Distance(at, goal) <= near) return true;
    bool stands = Distance(at, last_) < 0x800;
    // Standing ticks set off three remedies: a closed door is used at 10, the way is sought anew
    // at 20, a sidestep starts at 30. The last two come again after 60 more.
    stuck_ = stands ? stuck_ + 1 : 0;
    last_ = at;
    // Not in the middle of a way, since another place can have another one, which leads back here.
    bool hasWalkedIt = ++age_ > 2 * TICKS_PER_SECOND && corner_ >= corners_;
    if (hasWalkedIt || Distance(goal, goal_) > ARRIVED || stuck_ % 60 == 20) {
        age_ = corner_ = 0;
        goal_ = goal;
        corners_ = path_IsWalkable(at, goal) ? 0 : path_Find(at, goal, path_);
    }
    while (corner_ < corners_ && Distance(at, path_[corner_]) < FIXED_ONE * 2 / 3) ++corner_;
    FixedVec next = path_StepRound(player_Local, corner_ < corners_ ? path_[corner_] : goal);
    // At eye height, so that the walker looks level and not at the ground.
    next.z = at.z + player_Local->eye_offset.z;
    TurnTo(next);
    Angle off = math_FixedAtan2(next.y - at.y, next.x - at.x) - player_Local->pose.yaw;
    // Walks if the way is within 30 degrees of the view; else it turns on the spot, since walking
    // would lead it aside.
    if (std::abs(int64_t{off}) < ANGLE_QUARTER / 3) commands_.push_back(ACTION_FORWARD);
    // The tries go 40 ticks left, 80 right, 80 left, 40 right, so they swing to both sides of the
    // start and come back to it.
    if (stuck_ % 60 == 30) dodge_ = ++dodges_ % 4 < 2 ? 40 : 80;   // something small is in the way: round it
    if (dodge_ > 0 && dodge_--) commands_.push_back(dodges_ % 2 ? ACTION_STRAFE_LEFT : ACTION_STRAFE_RIGHT);
    for (int i = 0; i < player_Local->nearby_count; ++i) {
        const DCB* door = player_Local->nearby[i];
        bool closed = door->item && door->first_fader >= 0 && !obj_IsDoorOpen(door);
        if (closed && stuck_ == 10) commands_.push_back(ACTION_USE);
    }
    return false;
}

static DCB* FindObject(int ssn) {
    // Numbers below zero mean players: -1 is player 0, -2 is player 1.
    if (ssn < 0) {
        const ClientPlayerEntry* player = client_GetPlayer(-1 - ssn);
        return player ? player->object : nullptr;
    }
    for (int pool : {POOL_PEOPLE, POOL_MOVING, POOL_STATIC})
        if (DCB* object = obj_FindBySsn(pool, ssn)) return object;
    return nullptr;
}

static bool IsShot(int ssn) {
    const DCB* target = FindObject(ssn);
    // An object that is gone counts as shot, or the step would wait for it until its time ran out.
    return !target || target->flags & DCB_DEAD;
}

static bool IsWounded(int ssn) {
    const DCB* target = FindObject(ssn);
    // IsShot comes first, since it rules out a null target for what follows.
    return IsShot(ssn) || (target->item && target->health < target->item->hp);
}

// The vehicle moves on during the aiming: long bursts, and the rest is luck.
static void ShootFromSeat(bool near, std::vector<int>* commands) {
    constexpr int BURST = 4 * TICKS_PER_SECOND, PAUSE = TICKS_PER_SECOND / 2;
    const WeaponSlot* slot = player_Slot();
    if (slot && slot->loaded == 0) commands->push_back(ACTION_RELOAD);
    // Fires four seconds of every four and a half, by the game's clock.
    bool fires = near && game_TickCount % (BURST + PAUSE) < BURST;
    inp_QueueAction(ACTION_FIRE, /*value=*/0, fires ? INPUT_KEY : INPUT_RELEASED);
}

bool Walker::Shoot(const WalkStep& step) {
    if (IsShot(step.number)) return true;
    const DCB* target = FindObject(step.number);
    if (player_Local->mounted_on) {
        TurnTo(target->pose.position + aim_error + FixedVec{0, 0, FIXED_ONE});
        ShootFromSeat(Distance(player_Local->pose.position, target->pose.position) < 3 * RANGE / 2, &commands_);
        return false;
    }
    FixedVec point, eyes = soldier_Eyes(*player_Local);
    bool open = soldier_FindOpenPoint(*player_Local, eyes, *target, &point);
    Fixed distance = Distance(eyes, target->pose.position);
    if (player_Local->mounted_on) {   // at a gun: somebody else may drive nearer
        if (!open) return false;
    } else if (!open || distance > RANGE) {
        // Walks on until the target is open and within 60 units; the firing below is not reached
        // meanwhile.
        GoTo(target->pose.position, ARRIVED);
        return false;
    }
    const WeaponSlot* slot = player_Slot();
    if (slot && slot->loaded == 0) {
        commands_.push_back(ACTION_RELOAD);
        // Now and then all rounds miss.
        bool counts = invincible && !player_Local->mounted_on;   // a mounted gun would be emptied
        if (counts && game_TickCount % (4 * TICKS_PER_SECOND) == 0) commands_.push_back(ACTION_RESET_AMMO);
    }
    constexpr int ROUND_TICKS = 20, PRESSED = 5;   // short bursts
    // TurnTo stands first, so that the aim is kept up in the 15 ticks of each 20 without the
    // trigger too.
    if (TurnTo(point) && game_TickCount % ROUND_TICKS < PRESSED)
        inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_KEY);
    else
        inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_RELEASED);
    return false;
}

bool Walker::FireOnce(FixedVec place) {
    place.z = polytrn_GetGroundHeight(place.x, place.y);
    // Once the trigger is down the aim is not looked at again, so a shaken view cannot break off
    // the press: three ticks down, released on the fourth, which ends the step.
    if (!fired_ && !TurnTo(place)) return false;
    inp_QueueAction(ACTION_FIRE, /*value=*/0, ++fired_ <= 3 ? INPUT_KEY : INPUT_RELEASED);
    return fired_ > 3;
}

// --- Vehicles and guns

// What the player sits in: the vehicle, also at a gun that rides on it.
static DCB* Mount() {
    DCB* mount = player_Local->mounted_on;
    return mount && mount->parent ? mount->parent : mount;
}

static int SpeedOf(const DCB& vehicle) {   // km/h
    // The movement of one tick, taken in metres: 3.6 turns metres a second into km/h. The cast
    // cuts off, so 1.9 gives 1.
    FixedVec step = vehicle.pose.position - vehicle.previous.position;
    return static_cast<int>(math_ToFloat(math_Length2D(step.x, step.y)) * TICKS_PER_SECOND * 3.6f);
}

bool Walker::Board(const WalkStep& step) {
    constexpr int PRESSED = 40;   // ticks between two tries
    const DCB* wanted = FindObject(step.number);
    if (!wanted) return false;
    if (Mount() != wanted) {
        Fixed reach = dcb_GetReach(wanted) + FIXED_ONE;
        bool there = Distance(player_Local->pose.position, wanted->pose.position) < reach;
        GoTo(wanted->pose.position, FIXED_ONE);
        // Assigned, not added: GoTo may have put in a use of its own for a door nearby.
        if (there && step_ticks_ % PRESSED == 0) commands_ = {ACTION_USE};   // twice would be in and out
        return false;
    }
    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED], count = dcb_FindSeatVehicle(objects, seats, player_Local);
    if (step.seat >= count) return true;   // a gun on the ground
    bool sits = player_Local->mounted_on == objects[step.seat] &&
                player_Local->seat == objects[step.seat]->item->seat_points[seats[step.seat]];
    if (!sits && step_ticks_ % PRESSED == 0) commands_.push_back(ACTION_SEAT_1 + step.seat);
    return sits;
}

// A vehicle turns to where its driver looks. The walker slows down in sharp bends, and backs off from obstacles.
bool Walker::Drive(const WalkStep& step) {
    constexpr Fixed PASSED = 7 * FIXED_ONE;
    constexpr int HELD = 2 * TICKS_PER_SECOND, BACK_OFF = 4 * TICKS_PER_SECOND, IN_BENDS = 15;
    const DCB* vehicle = Mount();
    if (!vehicle) return false;
    FixedVec at = vehicle->pose.position, goal{math_ToFixed(step.x), math_ToFixed(step.y), at.z};
    if (Distance(at, goal) < PASSED) return true;
    // Backs off without steering. The goal is tested before this, so reaching it still ends the
    // step.
    if (dodge_ > 0) {
        --dodge_;
        commands_.push_back(ACTION_BACK);
        return false;
    }
    goal.z = soldier_Eyes(*player_Local).z;
    TurnTo(goal);
    int speed = SpeedOf(*vehicle);
    Angle off = math_FixedAtan2(goal.y - at.y, goal.x - at.x) - vehicle->pose.yaw;
    bool bends = std::abs(int64_t{off}) > ANGLE_QUARTER / 3;
    // The step's number is a speed limit in km/h, and 0 means none. With the goal more than 30
    // degrees off, 15 holds instead.
    int most = bends ? IN_BENDS : step.number ? step.number : INT32_MAX;
    if (speed < most) commands_.push_back(ACTION_FORWARD);
    stuck_ = speed < 2 ? stuck_ + 1 : 0;
    if (stuck_ > HELD) stuck_ = 0, dodge_ = BACK_OFF;
    return false;
}

bool Walker::Leave() {
    constexpr int STANDS = 2, PRESSED = 40;
    const DCB* vehicle = Mount();
    if (!vehicle) return true;
    // Waits for the vehicle to stand; the step ends on a later call, when the player is out.
    bool stands = SpeedOf(*vehicle) < STANDS;
    if (stands && step_ticks_ % PRESSED == 0) commands_.push_back(ACTION_USE);
    return false;
}

bool Walker::Do(const WalkStep& step) {
    FixedVec place{math_ToFixed(step.x), math_ToFixed(step.y), player_Local->pose.position.z};
    switch (step.deed) {
    case Deed::GO:
        return GoTo(place, ARRIVED);
    case Deed::ESCORT: {
        const DCB* friendly = FindObject(step.number);
        // Waits while the friend is over 12 units away; one who cannot be found is not waited for.
        if (friendly && Distance(friendly->pose.position, player_Local->pose.position) > 12 * FIXED_ONE) return false;
        return GoTo(place, ARRIVED);
    }
    case Deed::SHOOT:
        return Shoot(step);
    case Deed::FIRE:
        return FireOnce(place);
    case Deed::TAKE:
        if (step_ticks_ % 100 == 10) commands_.push_back(ACTION_WEAPONS + step.number);
        // The weapon is chosen at tick 10 of each hundred and looked at on tick 99, which leaves
        // time for the change; a failed try is repeated.
        return step_ticks_ % 100 == 99 && player_Weapon() && player_Weapon()->category == step.number;
    case Deed::OVER:
        if (step.x || step.y) GoTo(place, ARRIVED);
        return game_Session.game_over;
    case Deed::BOARD:
        return Board(step);
    case Deed::DRIVE:
        return Drive(step);
    case Deed::LEAVE:
        return Leave();
    case Deed::WAIT:
        // Looks through the messages since the walk began, so one that came during an earlier step
        // counts.
        return std::ranges::any_of(walk.messages, [&](auto& m) { return m.find(step.message) != m.npos; });
    }
    return true;
}

bool Walker::Act(const WalkStep& step) {
    bool done = Do(step);
    for (int command : commands_) inp_QueueAction(command);
    commands_.clear();
    ++step_ticks_;
    // Reset for the next step, since TAKE, BOARD, LEAVE and FIRE count from its start.
    if (done) step_ticks_ = fired_ = 0;
    return done;
}

// --- The whole way

static std::string Name(const std::vector<WalkStep>& steps, size_t at) {
    static constexpr const char* DEEDS[] = {"go to",    "escort to",   "shoot", "fire at",  "take weapon",
                                            "wait for", "see the end", "board", "drive to", "leave the seat"};
    const WalkStep& s = steps[at];
    return text_Format("step %zu: %s %i (%.0f %.0f) %s", at + 1, DEEDS[static_cast<int>(s.deed)], s.number, s.x, s.y,
                       s.message ? s.message : "");
}

Walk Walker::Run(const std::vector<WalkStep>& steps) {
    for (size_t i = 0; i < steps.size(); ++i) {
        int end = walk.ticks + steps[i].seconds * TICKS_PER_SECOND;
        step_ticks_ = fired_ = 0;
        // Tick also runs after the call that returned true, so the commands of that last call are
        // still played.
        for (bool done = false; !done; Tick(), ++step_ticks_) {
            // The first round may end a mission that spares somebody.
            const bool shoots = steps[i].deed == Deed::SHOOT;
            // These deeds may go on when the mission is over. A SHOOT step joins them once its
            // target is wounded, and then the end of the mission counts as done.
            bool mayEndIt = steps[i].deed == Deed::WAIT || steps[i].deed == Deed::OVER ||
                            steps[i].deed == Deed::BOARD || (shoots && IsWounded(steps[i].number));
            bool over = game_Session.game_over && !mayEndIt;
            if (walk.ticks < end && !over) {
                done = Do(steps[i]) || (shoots && game_Session.game_over);
                continue;
            }
            FixedVec at = player_Local->pose.position;
            walk.failed = Name(steps, i) + (over ? ": the mission was over" : ": no time was left") +
                          text_Format(", the player at %.0f %.0f", math_ToFloat(at.x), math_ToFloat(at.y)) +
                          (player_Weapon() ? " with " + player_Weapon()->name : "");
            if (const DCB* object = FindObject(steps[i].number); object && steps[i].number > 1)
                walk.failed += text_Format(", it at %.0f %.0f", math_ToFloat(object->pose.position.x),
                                           math_ToFloat(object->pose.position.y));
            return walk;
        }
    }
    return walk;
}

void Walker::Idle(int seconds) {
    for (int i = 0; i < seconds * TICKS_PER_SECOND && !game_Session.game_over; ++i) Tick();
}

bool Walker::LeaveEndScreen() {
    constexpr int LONGEST = 45 * TICKS_PER_SECOND;   // after a long ending
    // Played without Tick, so neither the walk's ticks nor its messages grow here.
    for (int i = 0; i < LONGEST && !(game_Flags & GAME_PAUSE_STEP); ++i) game->Play(1);
    for (bool down : {true, false}) key_OnKey({.code = KEY_ESCAPE, .down = down});
    game->Play(1);
    return (game_Flags & GAME_PAUSE_STEP) && game_ExitReason == EXIT_LEFT;
}

bool test_CameInOrder(const std::vector<std::string>& messages, const std::vector<std::string>& wanted) {
    auto at = messages.begin();
    for (const std::string& text : wanted) {
        // The search starts at the last match, not after it, so one message can serve two wanted
        // texts in a row. Other messages may lie between.
        at = std::find_if(at, messages.end(), [&](const std::string& m) { return m.find(text) != m.npos; });
        if (at == messages.end()) return false;
    }
    return true;
}
