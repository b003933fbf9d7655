// The states of combat. A vehicle in combat thinks every tick: it goes on firing the weapon that it fired last. Every
// 16 ticks it does its bookkeeping, steers, and chooses its weapon anew.
#include "combat/weapons/mounts/launch.h"
#include "core/math/distance.h"
#include "core/math/random.h"
#include "vehicles/ai/combat/weapons.h"
#include "vehicles/ai/states/table.h"
#include <algorithm>
#include <cstdlib>

// KeepBooks sums the think intervals up to this number; the timers of combat then move on by it in
// one go.
static constexpr int STEP_TICKS = 16;
// burst_ticks counts from 1 to this limit while a burst lasts; 0 means that there is none.
static constexpr int BURST_TICKS = 3 * TICKS_PER_SECOND;
// lock_offset runs from -SWEEP to SWEEP, in 16.16 numbers from -196608 to 196608. 36 shots bring
// it to 196440, still inside; the 37th passes the end.
static constexpr Fixed SWEEP = 3 * FIXED_ONE, SWEEP_STEP = 10918;
static constexpr Angle AWAY = 180 * ANGLE_DEGREE;

void ai_StopFiring(VehicleDcb* vehicle) { vehicle->vehicle_ai->muzzle_flags = 0; }

// The target is left through ai_SetTarget, so that its count of attackers falls too. Callers must
// test record->target again before they use it.
static void GiveUp(VehicleDcb* vehicle) {
    ai_SetTarget(vehicle, /*target=*/nullptr);
    vehicle->vehicle_ai->requested_state = vehicle->vehicle_ai->resume_state;
}

static void FollowRoute(VehicleDcb* vehicle) {
    vehicle->vehicle_ai->flies ? ai_FollowRouteAir(vehicle) : ai_FollowRouteGround(vehicle);
}

// --- Shots

enum Scatter { EXACT, SCATTERED };

static void AddError(FixedPose* shot, int aimSkill) {
    static constexpr Angle STEP = 8947848;   // 0.75 degrees
    auto error = [aimSkill] { return static_cast<Angle>((math_Random() & 0xFFFF) % (6u - aimSkill)) * STEP; };
    shot->yaw -= error();
    shot->pitch -= error();
}

// The shot must be ready and aimed already: nothing is tested here. The view holds references, so
// rounds and reload change in the record itself.
static void Launch(VehicleDcb* vehicle, int number, const FixedPose& shot) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    AiWeaponView weapon = ai_GetWeapon(record, number);
    // A negative count is never reduced and still passes IsReady, so it means endless rounds; 0
    // means empty.
    if (weapon.rounds > 0) --weapon.rounds;
    vehicle->launch_ammo = weapon.profile.weap;
    wpn_LaunchEffect(shot, vehicle, weapon.profile.weap);
    if (number == WEAPON_PRIMARY) record->muzzle_flags |= MUZZLE_PRIMARY_SHOT;
    weapon.reload = 0;
}

// Each shot of a sweep lands farther; at its end the target is left. A locked aim starts a burst.
static void Sweep(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->profile->combat_flags & AI_ATEAM) {
        record->lock_offset += SWEEP_STEP;
        if (record->lock_offset <= SWEEP) return;
        record->lock_offset = -SWEEP;
        ai_SetTarget(vehicle, /*target=*/nullptr);
    } else if (record->profile->combat_flags & AI_ATEAM_LOCK) {
        // Any value but 0 makes UpdateCombat go on with GoOnWithBurst instead of aiming anew.
        record->burst_ticks = 1;
    }
}

// Stores the aim as plain differences from the vehicle's pose, which GoOnWithBurst adds to the
// later pose. The position offset is not turned with the hull.
static void KeepOffset(VehicleDcb* vehicle, int number, const FixedPose& shot) {
    if (!(vehicle->vehicle_ai->profile->combat_flags & AI_ATEAM_LOCK)) return;
    const FixedPose& own = vehicle->pose;
    ai_GetWeapon(vehicle->vehicle_ai, number).offset = {shot.position - own.position, shot.yaw - own.yaw,
                                                        shot.pitch - own.pitch, shot.roll - own.roll};
}

static bool Fire(VehicleDcb* vehicle, int number, AimForm form, Scatter scatter) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    FixedPose shot;
    // A weapon that is empty or reloading ends here, before ai_AimWeapon would turn its turret. On
    // false nothing has been spent.
    if (!ai_GetWeapon(record, number).IsReady() || !ai_AimWeapon(vehicle, number, form, &shot)) return false;
    // Kept before the error is added, so the later shots of a burst follow the true aim.
    KeepOffset(vehicle, number, shot);
    if (scatter == SCATTERED) AddError(&shot, record->aim_skill);
    Launch(vehicle, number, shot);
    return true;
}

// The best crews of aircraft do not miss.
static Scatter ScatterOf(const AiVehicleRecord* record) {
    return record->flies && record->aim_skill == 4 ? EXACT : SCATTERED;
}

// The secondary weapon gets its turn only when the primary cannot fire now. What fires here is
// remembered for GoOnFiring in the ticks between steps.
static void ChooseWeapon(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    for (int number : {WEAPON_PRIMARY, WEAPON_SECONDARY})
        if (Fire(vehicle, number, AIM_CHECKED, ScatterOf(record))) {
            record->last_weapon = number;
            return Sweep(vehicle);
        }
    record->last_weapon = WEAPON_NONE_FIRED;
    record->muzzle_flags = 0;
}

static void GoOnFiring(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    // WEAPON_NONE_FIRED is 0, so this also asks whether the last choice fired at all.
    if (int number = record->last_weapon) {
        // The secondary scatters here even for the crews whose shot in ChooseWeapon was exact.
        Scatter scatter = number == WEAPON_SECONDARY ? SCATTERED : ScatterOf(record);
        if (Fire(vehicle, number, AIM_AGAIN, scatter)) Sweep(vehicle);
        // Left even if the weapon is still reloading, so the muzzle flags stay set between its
        // shots.
        return;
    }
    for (int number : {WEAPON_PRIMARY, WEAPON_SECONDARY}) {   // the turret follows the target
        if (!ai_GetWeapon(record, number).IsTurret()) continue;
        FixedPose shot;
        if (ai_AimWeapon(vehicle, number, AIM_AGAIN, &shot)) KeepOffset(vehicle, number, shot);
        break;
    }
    record->muzzle_flags = 0;
}

// A burst keeps the aim of its first shot.
static void GoOnWithBurst(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->unarmed || !record->last_weapon) {
        record->muzzle_flags = 0;
        return;
    }
    AiWeaponView weapon = ai_GetWeapon(record, record->last_weapon);
    if (!weapon.rounds) return;
    if (weapon.reload < weapon.profile.rate) {
        // The flash goes out for the last quarter of the reload: with a rate of 20 it is cleared
        // from 15 on, and the shot follows at 20.
        if (weapon.reload >= weapon.profile.rate - (weapon.profile.rate >> 2)) record->muzzle_flags = 0;
        return;
    }
    // The target is not asked for, so a burst outlives its loss. Sweep is not called either: the
    // burst ends by its time in KeepBooks.
    const FixedPose &own = vehicle->pose, &offset = weapon.offset;
    Launch(vehicle, record->last_weapon,
           {own.position + offset.position, own.yaw + offset.yaw, own.pitch + offset.pitch, own.roll + offset.roll});
}

// Scripted fire: a mission says when, and the target counts only for the aim.
static void FireAsTold(VehicleDcb* vehicle, bool isStep) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (!record->weapons_free) {
        record->muzzle_flags = 0;
        // Without leave to fire, target_time grows with each step until patience runs out.
        if (record->target_time >= AI_PATIENCE) record->requested_state = record->resume_state;
        return;
    }
    // Set back on each tick with leave to fire, so patience is counted from the end of that leave.
    record->target_time = 0;
    // The reload limits the rate, since this is tried on every tick and not just on steps.
    if (!record->unarmed && !Fire(vehicle, WEAPON_PRIMARY, AIM_CHECKED, EXACT))
        Fire(vehicle, WEAPON_SECONDARY, AIM_CHECKED, EXACT);
    if (!isStep) return;
    ai_SetTarget(vehicle, /*target=*/nullptr);
    if (record->profile->combat_flags & AI_FOLLOW_WP) FollowRoute(vehicle);
}

// --- Steering of what drives

static Fixed SpeedOf(const DCB* target) {
    return target->vehicle_ai ? target->vehicle_ai->current_speed : ai_LevelSpeed(target);
}

// Needs a target. It may leave that target by GiveUp, so Engage tests for it again.
static void SteerGround(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const AiProfile& profile = *record->profile;
    const DCB* target = record->target;
    Angle heading = ai_HeadingTo(vehicle, target->pose.position);
    record->goal = {};
    record->climb_rate = 0;
    if (profile.combat_flags & AI_FLEE || record->unarmed) {
        // Half a circle is added to turn the heading away. Those who flee or are unarmed return
        // before the test of patience and so do not give up here.
        record->goal.yaw = heading + AWAY;
        record->speed = record->combat_speed;
        return;
    }
    record->goal.yaw = heading;
    Fixed distance = math_Distance2D(vehicle->pose.position, target->pose.position);
    if (distance > profile.radar_dist) {
        // Out of radar range the speed stays as it was until patience ends.
        if (record->target_time > AI_PATIENCE) GiveUp(vehicle);
    } else {
        // A clear line of fire starts the patience anew, even if no shot is fired.
        if (ai_HasLineOfFire(vehicle)) record->target_time = 0;
        // Near the target it matches his speed, so as not to run into him.
        record->speed = distance < profile.min_chase_dist ? SpeedOf(target) : record->combat_speed;
    }
    // A target may be faster than this vehicle can fight, so his speed is capped here.
    record->speed = std::clamp(record->speed, 0, record->combat_speed);
}

// It drives in curves and looks about.
static void SearchOnGround(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    // target_time moves in steps of 16, so counted from 0 the straight stretch lasts from 128 to
    // 432.
    bool straight = record->target_time > 124 && record->target_time <= 434;
    // The goal is set from the present yaw each time and so stays a quarter turn ahead: the
    // vehicle circles.
    record->goal.yaw = vehicle->pose.yaw + (straight ? 0 : 90 * ANGLE_DEGREE);
    record->goal.pitch = record->goal.roll = 0;
    record->speed = record->patrol_speed;
}

// --- Without a target

static void HoldHeading(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    record->goal.yaw = vehicle->pose.yaw;
    if (!record->flies) return;
    const AiProfile& profile = *record->profile;
    Fixed ground = ai_GroundHeightBelow(vehicle, FLIGHT_SPREAD);
    Fixed height = profile.combat_altitude + record->altitude_jitter;
    // Planes hold a height above zero, the others one above the ground. With altitude and jitter
    // of 105 in sum over ground at 40, a plane aims for 105, a helicopter for 145.
    if (profile.subtype != SUBTYPE_PLANE) height += ground;
    // High ground lifts the goal: over ground at 90 with a min_agl of 30, the plane above goes to
    // 120.
    record->goal.position.z = std::max(height, ground + profile.min_agl);
}

// Sets the sweep back to its start and gives defaults for the flight. It must run before the
// steering in GoOnWithoutTarget, which overwrites some of them.
static void SetOutToSearch(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const AiProfile& profile = *record->profile;
    record->lock_offset = -SWEEP;
    record->goal.position.x = record->goal.position.y = 0;
    if (!record->flies) return;
    record->goal.position.z =
        ai_GroundHeightBelow(vehicle, FLIGHT_SPREAD) + profile.combat_altitude + record->altitude_jitter;
    record->goal.pitch = record->goal.roll = 0;
    record->speed = record->combat_speed;
    record->climb_rate = profile.combat_climb;
}

static void GoOnWithoutTarget(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    uint32_t flags = record->profile->combat_flags;
    SetOutToSearch(vehicle);
    if (flags & AI_FOLLOW_WP) {
        FollowRoute(vehicle);
    } else if (flags & AI_FLEE) {
        HoldHeading(vehicle);
    } else {
        // The cast gives both branches the type void, as the conditional operator needs.
        record->flies ? static_cast<void>(ai_StepManoeuvre(vehicle)) : SearchOnGround(vehicle);
        // Vehicles that follow a route or flee do not get here, so they look for no target of
        // their own.
        if (DCB* target = ai_FindTarget(vehicle)) return ai_TakeTarget(vehicle, target);
    }
    int patience = record->profile->subtype == SUBTYPE_PLANE ? AI_PLANE_PATIENCE : AI_PATIENCE;
    if (record->target_time >= patience) GiveUp(vehicle);
}

// --- With one

static void Steer(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const AiProfile& profile = *record->profile;
    // The route goes before all else: even a fleeing or unarmed vehicle keeps to it.
    if (profile.combat_flags & AI_FOLLOW_WP) return FollowRoute(vehicle);
    if (!record->flies) return SteerGround(vehicle);
    if (!(profile.combat_flags & AI_FLEE) && !record->unarmed) {
        ai_StepManoeuvre(vehicle);
        return;
    }
    // Sets the height as well as the yaw, so it must come before the yaw that leads away.
    HoldHeading(vehicle);
    record->goal.yaw = ai_HeadingTo(vehicle, record->target->pose.position) + AWAY;
    record->speed = record->combat_speed;
    record->climb_rate = profile.combat_climb;
}

static void Engage(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    // Until the crew has reacted it neither looks for a better target nor fires.
    if (record->react_timer > 0) {
        if (record->profile->combat_flags & AI_FOLLOW_WP) FollowRoute(vehicle);
        return;
    }
    // When the look is due and finds nobody, this leaves the old target too.
    ai_ReselectTarget(vehicle);
    if (!record->target) return;
    Steer(vehicle);
    if (!record->target) return;   // it gave up
    int bearing = ai_FoldBearing(ai_HeadingTo(vehicle, record->target->pose.position) - vehicle->pose.yaw);
    int opening = static_cast<int>(record->profile->view_fov >> 24);
    // The shift comes before the or: an opening of 64 gives 33, so bearings up to 33 may fire. An
    // opening of 0 still allows 1.
    if (bearing <= (opening >> 1 | 1)) ChooseWeapon(vehicle);
}

// --- The states

// True every 16 ticks.
static bool KeepBooks(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    int ticks = record->think_interval;
    // Stops at 65535: a wrap to 0 would make a weapon that has long been loaded unready again.
    auto add = [ticks](uint16_t& reload) { reload = static_cast<uint16_t>(std::min(reload + ticks, 0xFFFF)); };
    add(record->primary_reload);
    add(record->secondary_reload);
    record->fire_tick_acc += ticks;
    bool inBurst =
        record->profile->combat_flags & AI_ATEAM_LOCK && record->burst_ticks >= 1 && record->burst_ticks <= BURST_TICKS;
    // Past the limit the count falls back to 0, which ends the burst.
    record->burst_ticks = inBurst ? record->burst_ticks + ticks : 0;
    if (record->fire_tick_acc < STEP_TICKS) return false;

    // Tested before the timer is reduced: a value of 40 drops flares at 40, 24 and 8, three times.
    if (record->counter_timer >= 1 && record->profile->evade_flags & AI_COUNTER) ai_DropFlares(vehicle);
    // Any surplus is dropped, and the timers below count 16 for a step whatever the think
    // interval.
    record->fire_tick_acc = 0;
    record->target_time += STEP_TICKS;
    record->reselect_timer += STEP_TICKS;
    record->react_timer = std::max(record->react_timer - STEP_TICKS, 0);
    record->counter_timer = std::max(record->counter_timer - STEP_TICKS, 0);
    return true;
}

static void UpdateCombat(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    ai_TurnAttachedGun(vehicle);
    uint32_t flags = record->profile->combat_flags;
    bool isStep = KeepBooks(vehicle);
    if (flags & AI_RC_FIRE) return FireAsTold(vehicle, isStep);
    // Comes before the tests of the target, so that a burst goes on without one.
    if (record->burst_ticks) {
        GoOnWithBurst(vehicle);
        if (isStep && flags & AI_FOLLOW_WP) FollowRoute(vehicle);
        return;
    }
    if (!record->target) {   // who sees nobody looks again at the next step: such a search costs the most
        // ai_SetTarget clears sees_nobody when a target is left, so the first search follows on
        // the next tick and only later ones wait for a step.
        if (isStep || !record->sees_nobody) GoOnWithoutTarget(vehicle);
        record->sees_nobody = !record->target;
        return;
    }
    // A vehicle that is hidden itself also leaves its target.
    bool isGone = record->target->health < 1 || (record->target->flags | vehicle->flags) & DCB_HIDDEN;
    if (isGone) return ai_SetTarget(vehicle, /*target=*/nullptr);
    // The unarmed have nothing to go on firing and so steer on each tick.
    if (!isStep && !record->unarmed) return GoOnFiring(vehicle);
    Engage(vehicle);
}

// Chooses the manoeuvre that Steer and the search carry on with ai_StepManoeuvre.
void air_EnterCombat(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    ai_RaiseAlarm(vehicle);
    record->speed = record->combat_speed;
    ai_StartManoeuvre(record, record->profile->subtype == SUBTYPE_PLANE ? MANOEUVRE_PLANE_ATTACK : MANOEUVRE_ATTACK);
    ai_ChooseEvadeSide(record);
}

void air_UpdateCombat(VehicleDcb* vehicle) { vehicle->health < 1 ? air_PostDeath(vehicle) : UpdateCombat(vehicle); }

// No speed is set here: SteerGround and SearchOnGround set it as they go.
void ground_EnterCombat(VehicleDcb* vehicle) { ai_RaiseAlarm(vehicle); }

void ground_UpdateCombat(VehicleDcb* vehicle) {
    vehicle->health < 1 ? ground_PostDeath(vehicle) : UpdateCombat(vehicle);
}
