// Running events: when each is tested, how its conditions combine, and when its actions follow.
#include "combat/player/aim/goals.h"
#include "core/log/assert.h"
#include "game/role.h"
#include "missions/events.h"
#include "missions/events/facts/playercommands.h"
#include "missions/events/facts/relations.h"
#include "missions/events/guests.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include <algorithm>
#include <span>

static constexpr size_t ROUND_TICKS = 4;   // in which each event is tested once
// What one evaluation takes off a countdown. An event is evaluated once a round, so this has to
// change together with ROUND_TICKS.
static constexpr int ROUND_MS = 64;

// --- One event

bool evt_TestTriggers(const MissionEvent& event) {
    evt_BeginCommandTest();
    std::span triggers = std::span(evt_Block.triggers).subspan(event.first_trigger, event.trigger_count);
    // Starts as true, so the first condition is taken as it is, and an event without conditions
    // fires at once.
    bool result = true;
    uint32_t joint = 0;   // of the one before
    for (const MissionTrigger& trigger : triggers) {
        // Every condition is tested, even when the result is already settled, so that command bits
        // found by later ones are noted as well.
        bool value = evt_TestCondition(trigger) != !!(trigger.flags & TRIGGER_NOT);
        // A condition is joined by the flags of the one before it, strictly from left to right.
        // For A or B and C, with A true and the others false, the result is (A or B) and C, which
        // is false. If both flags are set, "or" wins.
        if (joint & TRIGGER_OR)
            result |= value;
        else if (joint & TRIGGER_XOR)
            result ^= value;
        else
            result &= value;
        joint = trigger.flags;
    }
    return result;
}

// Crosses off the waypoints that this event completes, and those that are chained to them. By the route and not by the
// player's list, which is made from it only after the start events.
static void CompleteWaypoints(int event) {
    // Event 0 crosses off nothing.
    if (event <= 0) return;
    int route = mission_FindPlayersRoute();
    auto waypoint = [route](int point) { return dcb_AsMarker(mission_GetRoutePoint(route, point)); };
    bool any = false;
    auto complete = [&any](MarkerDcb* marker) {
        marker->completed = any = true;
        evt_TellWaypoint(*marker);
    };
    for (int point = 0; point < ROUTE_POINTS; ++point) {
        MarkerDcb* marker = waypoint(point);
        if (!marker || marker->completing_event != event) continue;
        complete(marker);
        // Goes back from the completed point until one is missing or not chained. If the event
        // completes point 5, and 4 and 3 are chained but 2 is not, then 5, 4 and 3 are crossed
        // off.
        for (int before = point - 1; before >= 0; --before) {
            MarkerDcb* chained = waypoint(before);
            if (!chained || !chained->chained) break;
            complete(chained);
        }
    }
    if (any) wpt_AdvanceCompleted();
}

static void RunActions(const MissionEvent& event) {
    for (uint32_t i = 0; i < event.action_count; ++i) evt_RunAction(evt_Block.actions[event.first_action + i]);
    // The index is the distance from the start of the block, so the event must be the element
    // itself and not a copy.
    if (game_Role.host) CompleteWaypoints(static_cast<int>(&event - evt_Block.events.data()));
}

static void Fire(MissionEvent* event) {
    // Set before the actions run, so that evt_GetEventFired already answers true while they do.
    event->fired = 1;
    event->action_countdown = event->action_delay;
    if (!event->action_delay) {
        // Only possible here: after a delay, the found bits would belong to whichever event was
        // tested last.
        evt_TakeTestedCommands();
        RunActions(*event);
    }
    if (!(event->flags & EVENT_REPEAT)) return;
    // Runs from the firing, side by side with the action delay and not after it. Without a rearm
    // delay the event is free at once, but a running action countdown still keeps it from being
    // tested.
    event->rearm_countdown = event->rearm_delay;
    if (!event->rearm_delay) event->fired = 0;
}

// True: it has just run out.
static bool CountDown(int16_t* milliseconds) {
    // Zero means that nothing is running, which must not look like a countdown that has just
    // ended. A delay of 150 goes to 86, 22 and 0, and only the third call answers true.
    if (!*milliseconds) return false;
    *milliseconds = static_cast<int16_t>(*milliseconds > ROUND_MS ? *milliseconds - ROUND_MS : 0);
    return !*milliseconds;
}

void evt_Evaluate(MissionEvent* event) {
    if (!event) return;
    bool waits = event->action_countdown || event->rearm_countdown;
    if (!waits && !event->fired && evt_TestTriggers(*event)) return Fire(event);
    // If both countdowns end in the same round, the actions run before the event is rearmed. It is
    // tested again in the next round at the earliest.
    if (CountDown(&event->action_countdown)) RunActions(*event);
    if (CountDown(&event->rearm_countdown)) event->fired = 0;
}

// --- All of them

void evt_Tick() {
    ASSERT(game_Role.host);
    // Rounded up, so that four parts cover all events: 10 events give parts of 3, 3, 3 and 1. With
    // 5 events the parts are 2, 2, 1 and none, as the upper limit is cut to the count.
    size_t count = evt_Block.events.size(), quarter = (count + ROUND_TICKS - 1) / ROUND_TICKS;
    size_t first = evt_Block.next_quarter * quarter;
    if (evt_Block.next_quarter == 0) {
        obj_BoundaryCounterTick();
        evt_MarkPlayersWaypoints();
    }
    for (size_t i = first; i < std::min(first + quarter, count); ++i)
        if (!(evt_Block.events[i].flags & (EVENT_AT_START | EVENT_AT_END))) evt_Evaluate(&evt_Block.events[i]);
    evt_Block.next_quarter = (evt_Block.next_quarter + 1) % ROUND_TICKS;
    // Comes after the tests, so a command noted before this tick is seen by the events of all four
    // quarters before it drops out.
    evt_AgePlayerCommands();
}

// The events of the kind still have to meet their conditions, and one that has fired already is
// not fired again.
static void RunAll(EventFlag kind) {
    for (MissionEvent& event : evt_Block.events)
        if (event.flags & kind) evt_Evaluate(&event);
}
void evt_RunStartEvents() { RunAll(EVENT_AT_START); }
void evt_RunEndEvents() { RunAll(EVENT_AT_END); }

// An index outside the block counts as not fired. The answer is true even while the action delay
// runs, and false for a repeating event without a rearm delay, whose mark is cleared as soon as it
// has fired.
bool evt_GetEventFired(int index) {
    return index >= 0 && index < std::ssize(evt_Block.events) && evt_Block.events[static_cast<size_t>(index)].fired;
}
