// Keywords about the program itself: when its IFs have fired, squad events, dice.
#include "missions/wac/keywords/handlers.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include <algorithm>

// --- IFs

static constexpr size_t NONE = SIZE_MAX;

static int32_t SecondsSince(size_t number) { return wac_State.ticks - wac_State.last_fire[number]; }

// The IF before the one under way, in the same block or further out.
static size_t PreviousIf() {
    size_t current = wac_Values.current_if, number = current;
    while (number-- > 0)
        if (wac_Program.ifs[number].level <= wac_Program.ifs[current].level) return number;
    return NONE;
}

bool wac_HasNeverFired() { return !wac_State.fired[wac_Values.current_if]; }
bool wac_HasElapsed(int32_t seconds) { return wac_HasNeverFired() || SecondsSince(wac_Values.current_if) >= seconds; }

bool wac_FollowsPrevious() {
    size_t previous = PreviousIf(), current = wac_Values.current_if;
    if (previous == NONE || !wac_State.fired[previous]) return false;
    return wac_HasNeverFired() || wac_State.last_fire[previous] > wac_State.last_fire[current];
}
bool wac_Chains(int32_t seconds) { return wac_FollowsPrevious() && SecondsSince(PreviousIf()) >= seconds; }

int32_t wac_ResetIf(int32_t number) {
    const std::vector<WacIf>& ifs = wac_Program.ifs;
    size_t first = static_cast<size_t>(number);   // one below 0 is too large
    for (size_t i = first; i < ifs.size() && (i == first || ifs[i].level > ifs[first].level); ++i)
        wac_State.fired[i] = wac_State.last_fire[i] = wac_State.held[i] = 0;
    return 1;
}

// --- Squad events

void wac_RecordSquadEvent(int32_t key, int32_t object, int32_t who, int32_t life) {
    static constexpr int32_t LONGEST = 10000;   // what lasts longer outlasts the first
    auto& events = wac_State.squad_events;
    auto* shortest = &events[0];
    for (auto& event : events)
        if (event.life < std::min(shortest->life, LONGEST)) shortest = &event;
    *shortest = {key, object, who, life};
}

bool wac_MatchSquadEvent(int32_t key) {
    for (size_t i = 0; i < wac_State.squad_events.size(); ++i) {
        const WacState::SquadEvent& event = wac_State.squad_events[i];
        if (!event.life || event.key != key) continue;
        wac_Values.squad_object = event.object;
        wac_Values.squad_who = event.who;
        wac_Values.squad_event = static_cast<int>(i);
        return true;
    }
    return false;
}

int32_t wac_ClearSquadEvent() {
    if (wac_Values.squad_event >= 0) wac_State.squad_events[static_cast<size_t>(wac_Values.squad_event)] = {};
    wac_Values.squad_object = wac_Values.squad_who = 0;
    wac_Values.squad_event = -1;
    return 0;
}

// --- Dice

bool wac_DrawsFirst(int32_t count) { return (wac_Values.random = wac_RandomBelow(wac_Random(), count) + 1) == 1; }
