#include "combat/rounds/rounds.h"
#include "combat/rounds/explosions.h"
#include "combat/rounds/flight/damage.h"
#include "combat/rounds/flight/flight.h"
#include "combat/rounds/tracers.h"
#include "combat/weapons/ammo/ammodef.h"
#include "core/log/assert.h"
#include "net/client/client.h"
#include "render/lights/lights.h"
#include "worldrender/effects/trails/trails.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <functional>

static constexpr int DECOYS_MOST = 128;
static constexpr int SEQUENCE_BITS = 9;   // of a network id; the player's slot number stands above them

static Round pool[ROUNDS_MOST];
static struct {
    int cursor = 0;   // the slot that was handed out last
    int sequence = 0;
    DecoyMark decoys[DECOYS_MOST];
    int nextDecoy = 0, decoyCount = 0;
} state;

uint16_t rounds_ForcedNetId = ROUND_ID_NONE;

void rounds_Init() {
    std::fill(std::begin(pool), std::end(pool), Round{});
    state = {};
    rounds_ForcedNetId = ROUND_ID_NONE;
    rounds_ClearDamageInfo(rounds_GetDamageInfo());
    rounds_ResetExplosions();
    rounds_BuildDragTable();
}

static uint16_t NextNetId() {
    if (rounds_ForcedNetId != ROUND_ID_NONE) return rounds_ForcedNetId;
    state.sequence = (state.sequence + 1) % (1 << SEQUENCE_BITS);
    return static_cast<uint16_t>(net_LocalSlotNumber() << SEQUENCE_BITS | state.sequence);
}

static Round* Advance() {
    state.cursor = (state.cursor + 1) % ROUNDS_MOST;
    return &pool[state.cursor];
}

Round* rounds_Alloc() {
    int start = state.cursor;
    Round* round = Advance();
    while (state.cursor != start && round->active && round->round_flags & AMMO_PRIORITY) round = Advance();
    if (state.cursor == start) round = Advance();   // a whole lap: priority helps no longer
    rounds_Free(round);
    *round = {};
    round->net_id = NextNetId();
    round->active = true;
    return round;
}

void rounds_Free(Round* round) {
    ASSERT(round->ghost || rounds_GetIndex(round) != ROUND_NONE);
    round->life = 0;
    if (!round->active) return;
    round->active = false;
    rounds_MoveTracer(round);
    trail_End(round->tracer);
    round->tracer = nullptr;
    ptl_DetachObjectEffect(round);
    if (round->decoy) rounds_MarkDecoy(round, static_cast<DecoyMark*>(round->decoy), 0);
    round->decoy = nullptr;
    light_Free(round->light);
    round->light = 0;
}

void rounds_ForgetObject(const DCB* gone) {
    auto forget = [gone](std::initializer_list<DCB**> links) {
        for (DCB** link : links)
            if (*link == gone) *link = nullptr;
    };
    for (Round& round : pool) {
        if (round.carrier == gone) round.weapon = nullptr;
        forget({&round.carrier, &round.ignored, &round.homing, &round.parent, &round.support});
    }
    for (DecoyMark& mark : state.decoys) forget({&mark.object});
    for (ExplosionEvent& event : rounds_GetExplosions()) forget({&event.owner, &event.target});
    forget({&rounds_GetDamageInfo()->owner, &rounds_GetDamageInfo()->target});
}

std::span<Round> rounds_GetPool() { return pool; }

Round* rounds_GetByIndex(int index) { return index >= 0 && index < ROUNDS_MOST ? &pool[index] : nullptr; }

int rounds_GetIndex(const DCB* object) {
    std::less<const DCB*> before;
    if (before(object, &pool[0]) || before(&pool[ROUNDS_MOST - 1], object)) return ROUND_NONE;
    return static_cast<int>(static_cast<const Round*>(object) - pool);
}

Round* rounds_FindByNetId(int id) {
    Round* found = std::ranges::find(pool, id, &Round::net_id);
    return found == std::end(pool) ? nullptr : found;
}

int rounds_CountActive() { return static_cast<int>(std::ranges::count(pool, true, &Round::active)); }

void rounds_UpdateAll() {
    ASSERT(rounds_ForcedNetId == ROUND_ID_NONE);
    for (Round& round : pool)
        if (round.active) rounds_Update(&round);
    for (DecoyMark& mark : state.decoys)
        if (mark.object && --mark.ticks <= 0) mark.object = nullptr;
}

DecoyMark* rounds_MarkDecoy(DCB* object, DecoyMark* mark, int ticks) {
    if (!mark) {
        mark = &state.decoys[state.nextDecoy];
        state.nextDecoy = (state.nextDecoy + 1) % DECOYS_MOST;
        state.decoyCount = std::min(state.decoyCount + 1, DECOYS_MOST);
        *mark = {object, ticks};
        return mark;
    }
    if (mark->object != object) return nullptr;
    *mark = {ticks > 0 ? object : nullptr, ticks};
    return mark;
}

std::span<const DecoyMark> rounds_GetDecoys() { return {state.decoys, static_cast<size_t>(state.decoyCount)}; }
