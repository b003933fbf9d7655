#include "combat/rounds/tracers.h"
#include "audio/game/loops.h"
#include "combat/player/player.h"
#include "combat/weapons/ammo/ammodef.h"
#include "game/game.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/life.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/sides.h"
#include "world/sim/view/camera.h"
#include "worldrender/effects/trails/trails.h"
#include <algorithm>

static constexpr int NO_ITEM_CHOSEN = 1;   // as item index: in use, but without an item
static constexpr int FLIGHT_LOOP_KEY = 15, FLIGHT_LOOP_HOLD = 10;

void rounds_Hide(Round* round) {
    round->item_index = 0;
    round->item = nullptr;
    round->model = nullptr;
}

static void BindItem(Round* round, const AmmoDef& ammo, bool tracersOff) {
    bool friendly = AreComrades(round->carrier, player_Local);
    int item = !friendly && ammo.foe_tracer_item ? ammo.foe_tracer_item : ammo.friendly_tracer_item;
    round->item_index = NO_ITEM_CHOSEN;
    if (!item) return;
    if (tracersOff) return rounds_Hide(round);
    itm_BindObject(round, item);
    if (!round->item) return;
    round->heat = round->item->heat;
    dcb_SetBounds(round);   // seekers aim at a flare's middle, which must not wait for its first drawing
}

void rounds_ShowRound(Round* round, const AmmoDef& ammo, bool tracer) {
    bool tracersOff = game_Match.mpattrib & RULE_NO_TRACERS && !(ammo.flags & AMMO_FORCE_TRACER);
    int type = AreComrades(round->carrier, player_Local) ? ammo.tracer_colour_friend : ammo.tracer_colour_foe;
    if (tracer && !tracersOff && type) round->tracer = trail_Alloc(type);
    BindItem(round, ammo, tracersOff);
    if (!tracer) round->model = nullptr;
}

void rounds_LoopFlightSound(Round* round, const AmmoDef& ammo) {
    if (SndTrigSet* sound = ammo_GetEffect(ammo, TAG_MOVE).sound)
        snd_LoopObjectSound(round, sound, round->pose.position, FLIGHT_LOOP_KEY, FLIGHT_LOOP_HOLD, LOOP_PITCH_UNCHANGED,
                            LOOP_VOLUME_FULL, &round->velocity, ammo.doppler_div);
}

// No kind of trail sways about its round.
FixedVec rounds_TracerPosition(const Round* round) { return round->pose.position; }

void rounds_MoveTracer(Round* round) {
    if (round->tracer) trail_AddPoint(round->tracer, rounds_TracerPosition(round));
}

bool rounds_IsDrawn(const Round& round) {
    constexpr int64_t CLEAR_OF_EYES = 3 * FIXED_ONE / 2;
    if (!round.active || round.life <= 0 || !round.model || round.flags & DCB_HIDDEN) return false;
    int age = round.max_age - round.life;
    // What has landed has no speed left to tell how far it flew.
    bool ownMove = round.round_flags & AMMO_OWN_MOVE && !round.fresh;
    return ownMove || age == 0 || int64_t{math_Length(round.velocity)} * age >= CLEAR_OF_EYES;
}

// A thrown thing begins its way between the eyes. Its thrower sees it come out of their hand, and join its way soon.
FixedVec rounds_GetWayFromHand(const Round& round) {
    static constexpr FixedVec HAND = {3 * FIXED_ONE / 5, -FIXED_ONE / 8, -FIXED_ONE / 6};   // ahead, left, up
    static constexpr Fixed JOINED = 20 * FIXED_ONE;                                         // ticks
    bool own = round.carrier && round.carrier == player_Local && cam_View.mode == CAMERA_EYES && !cam_View.free;
    Fixed left = JOINED - (round.max_age - round.life - 1) * FIXED_ONE - sim_FrameFraction;
    if (!own || !(round.round_flags & AMMO_OWN_MOVE) || left <= 0) return {};
    FixedMatrix view;
    math_AnglesToMatrix(&view, cam_View.pose);
    FixedVec offset;
    geo_RotatePoint(view, math_Scale(HAND, std::min(math_Div(left, JOINED), FIXED_ONE)), &offset);
    return offset;
}

// 0 up to `low`, nearly 1.0 from `high` on.
static int32_t Ramp(Fixed value, Fixed low, Fixed high) {
    if (value <= low) return 0;
    return value >= high ? 0xFFFF : math_Div(value - low, high);
}

void rounds_SetTracerRegisters(DCB* object) {
    constexpr Fixed SHORTEST = 2114, LONGEST = 1353001;   // a tick: 2 and 1,280 m/s
    constexpr Fixed NEAREST = 10 * FIXED_ONE, FARTHEST = 1280 * FIXED_ONE;
    FixedVec at = object->pose.position;
    Fixed length = std::min(math_Length(object->velocity), math_Length(at - object->previous.position));
    ctrlreg_Set(REG_TRACER_SCALE, Ramp(length, SHORTEST, LONGEST));
    int32_t width = Ramp(math_Length(at - cam_View.pose.position), NEAREST, FARTHEST);
    bool scoped = player_State.zoomed && player_Weapon() && player_Weapon()->flags1 & WF_SCOPED;
    ctrlreg_Set(REG_TRACER_WIDTH, scoped || player_State.binoculars ? width / 4 : width);
}
