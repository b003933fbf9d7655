#include "combat/player/aim/aim.h"
#include "audio/game/loops.h"
#include "combat/player/aim/goals.h"
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "combat/rounds/fire.h"
#include "combat/rounds/traces/traces.h"
#include "combat/weapons/mounts/launch.h"
#include "combat/weapons/states/states.h"
#include "core/math/distance.h"
#include "core/math/random.h"
#include "game/ticks.h"
#include "hud/overlays/blips.h"
#include "world/sim/soldier/person.h"
#include "world/terrain/ground.h"
#include <algorithm>

PlayerAim player_Aim;

static constexpr Fixed RANGE_MOST = 2000 * FIXED_ONE;
static constexpr int SEEK_TICKS = 8;   // between two looks of the seeker
static constexpr int LOCK_TONE_KEY = 31;
static constexpr int PREVIEW_STEPS = 64;   // of the simulated round in one tick: the ring follows the aim at once
static constexpr uint32_t PREVIEW_COLOUR = 0xff208020;

static struct {
    Round round;
    int steps = 0;       // that it has flown; 0: the next one is launched
    Angle heading = 0;   // at its launch
    Angle spread = 0;
    MapBlip* blip = nullptr;
} preview;

void player_ResetAim() {
    player_Aim = {};
    preview = {};
}

void player_ForgetObject(const DCB* object) {
    if (player_Aim.lock_target == object) player_Aim.lock_target = nullptr;
    if (player_Goals.selected == object) player_Goals.selected = nullptr;
    std::erase(player_Goals.list, object);
}

FixedVec sim_SetFiringOrigin(DCB* object, Fixed distance) {
    FixedPose origin;
    wpn_GetFireOrigin(&origin, object, object->weapon);
    return math_PointAhead(origin, distance);
}

void player_RandomSway() {
    Angle direction = static_cast<Angle>(math_RandomC() << 16);
    player_State.sway = {8 * math_Sin(direction), 8 * math_Cos(direction), 0};
}

// Range

// False: there is nothing within reach, and `point` is where the reach ends.
static bool TraceView(FixedVec* point) {
    FixedPose eyes;
    player_EyeOrigin(player_Local, &eyes);
    if (player_IsViewThroughOptics() && !player_State.binoculars)
        eyes.pitch -= player_Slot()->zero_elevation;   // along the cross, not the barrel
    FixedVec farthest = *point = math_PointAhead(eyes, RANGE_MOST);
    polytrn_SegmentHit(eyes.position, farthest, point);
    trace_FindHitObject(player_Local, eyes.position, point, WITH_FLAGGED);
    return *point != farthest;
}

FixedVec player_GetAimedPoint() {
    FixedVec point;
    TraceView(&point);
    return point;
}

static Fixed MeasureRange() {
    FixedVec point;
    bool measures = player_IsViewThroughOptics() || player_State.binoculars;
    if (!measures || !TraceView(&point)) return 0;
    return math_Length(point - (player_Local->pose.position + player_Local->eye_offset));
}

int player_GetAutomaticZeroStep() {
    static constexpr int USUAL_STEP = 25;   // metres
    const WeaponDef* w = player_Weapon();
    if (!w || player_Slot()->zero_index >= 0) return 0;
    int64_t step = int64_t{w->zero_step > 0 ? w->zero_step : USUAL_STEP} * FIXED_ONE;
    return static_cast<int>(std::min<int64_t>((player_Aim.range + step / 2) / step, std::max(w->zero_count, 0)));
}

// Lock

static bool SeekerIsOn(const WeaponDef* w) {
    if (!w || (player_Local->flags & DCB_DEAD) || !wpn_IsReady(player_Slot())) return false;
    return !(w->flags2 & WF2_ONLY_LOCK_SCOPED) || player_IsViewThroughOptics();
}

static void UpdateLock() {
    const WeaponDef* w = player_Weapon();
    DCB*& target = player_Aim.lock_target;
    if (!SeekerIsOn(w))
        target = nullptr;
    else if (game_TickCount % SEEK_TICKS == 0)
        target = wpn_FindHeatSeekTarget(player_Local);
    if (target && (!target->item || (target->flags & (DCB_HIDDEN | DCB_DEAD)))) target = nullptr;
    if (!target) return;
    snd_LoopObjectSound(player_Local, w->lockedtone_sound, player_Local->pose.position, LOCK_TONE_KEY, SEEK_TICKS,
                        LOOP_PITCH_UNCHANGED, LOOP_VOLUME_FULL, /*velocity=*/nullptr, /*divisor=*/0);
}

// Impact preview

// The errors stand in the order prone, crouching, standing, then through the optics.
static Angle SpreadNow(const WeaponDef* w) {
    static constexpr size_t ZOOMED = 3;
    Stance stance = person_GetStance(*player_Local);
    size_t index = player_State.zoomed ? ZOOMED : stance == STANCE_PRONE ? 0 : stance == STANCE_CROUCH ? 1 : 2;
    return static_cast<Angle>((int64_t{w->error[index]} << 16) / 360);
}

static void Launch(const WeaponDef* w) {
    FixedPose origin;
    wpn_GetFireOrigin(&origin, player_Local, player_Slot());
    rounds_PrepareGhost({.muzzle = &origin, .owner = player_Local, .ammo = w->round_type}, &preview.round);
    preview.round.move = nullptr;   // it does not bounce
    preview.heading = origin.yaw;
    preview.spread = SpreadNow(w);
}

// The map may have given the blip's record to another since.
static bool HasBlip() { return preview.blip && preview.blip->kind == BLIP_IMPACT_RING && preview.blip->life > 0; }

static void ShowNoImpact() {
    player_Aim.impact_point = player_Local->pose.position;
    player_Aim.impact_distance = player_Aim.impact_spread = 0;
    if (HasBlip()) *preview.blip = {};
    preview.blip = nullptr;
}

static void MarkOnMap(const WeaponDef* w) {
    FixedVec point = player_Aim.impact_point;
    if (HasBlip())
        blip_Set(preview.blip, BLIP_IMPACT_RING, BLIP_FIXED, &point, PREVIEW_COLOUR);
    else
        preview.blip = blip_Add(BLIP_IMPACT_RING, BLIP_FIXED, /*level=*/0, PREVIEW_COLOUR, point, DCB_NONE);
    if (!preview.blip) return;
    Fixed radius = preview.spread ? player_Aim.impact_spread : w->splash * FIXED_ONE;
    uint32_t distance = 0;   // a designated target near the point draws the ring in
    const ObjectTracker* tracker = nullptr;
    if ((w->flags1 & WF_USE_DESIGNATOR) &&
        blip_FindNearestTracker(point, TRACKER_DESIGNATED, player_Local->team, &distance, &tracker))
        radius = static_cast<Fixed>(std::min<int64_t>(radius, distance));
    preview.blip->radius = radius;
}

static void ShowImpact(const WeaponDef* w) {
    PlayerAim& aim = player_Aim;
    aim.impact_point = preview.round.pose.position;
    aim.impact_distance = math_Distance2D(aim.impact_point, player_Local->pose.position);
    FixedPose aside{player_Local->pose.position, preview.heading + preview.spread};
    aim.impact_spread =
        preview.spread ? 2 * math_Distance2D(aim.impact_point, math_PointAhead(aside, aim.impact_distance)) : 0;
    if (w->flags1 & WF_2D_IMPACT) MarkOnMap(w);
}

static void UpdatePreview() {
    WeaponDef* w = player_Weapon();
    if (!w || !(w->flags1 & (WF_LOLLYPOP | WF_2D_IMPACT)) || w->round_type < 0) {
        preview.steps = 0;
        return ShowNoImpact();
    }
    Round& round = preview.round;
    if (!preview.steps) Launch(w);
    preview.steps += rounds_StepGhost(&round, PREVIEW_STEPS);
    if (round.life > 0) return;
    bool aged = preview.steps >= round.max_age;
    aged ? ShowNoImpact() : ShowImpact(w);
    wpn_SetCrosshair(player_Slot(), aged && !w->crosshair2.file.empty() ? &w->crosshair2 : &w->crosshair);
    preview.steps = 0;
}

void player_UpdateAim() {
    player_Aim.range = MeasureRange();
    UpdateLock();
    UpdatePreview();
}
