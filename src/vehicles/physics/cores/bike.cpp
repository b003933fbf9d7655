// Physics core of bikes.
#include "game/role.h"
#include "vehicles/ai/effects.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/cores/footing.h"
#include "vehicles/physics/cores/impact.h"
#include "vehicles/physics/lean.h"
#include "vehicles/physics/suspension.h"
#include "world/env/environment.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

namespace {

// Two wheels on the middle line, three spheres of the body, and the rider's place above them.
constexpr int WHEELS = 2, BODY_END = 5, RIDER = 5, POINTS = 6;
// Added to wheel_air for each tick that a wheel hangs free, and taken off again in Fly: the first
// tick in the air gives 100 - 100 = 0, so no drop yet.
constexpr int32_t AIR_STEP = 100;
constexpr double DAMAGE_SHARE = 0.1;   // of what a car would take

// The order matters, as the rest of the core goes by index: 0 is the front wheel, 1 the rear
// wheel, 2 to 4 the body, 5 the rider. BODY_END leaves out the rider where depths lift the bike.
void AddProbes(CoreTick* tick) {
    const VehicleBox& box = tick->box;
    const Fixed* comp = tick->vehicle->susp_comp;
    // The floor of 0x1000 keeps a sphere for a very low box. A height of 0x14000 gives 0xA000 -
    // 0x4000 = 0x6000. A sphere centred at `low` rests just on the bottom of the box.
    Fixed r = std::max((box.Height() >> 1) - 0x4000, 0x1000), low = box.bottom + r;
    Fixed wheels = box.wheel_right + ((box.wheel_left - box.wheel_right) >> 1), middle = box.right + (box.Width() >> 1);
    Fixed quarter = box.Length() >> 2;
    // The compression moves the wheel's sphere up within the body, so a pressed spring lets the
    // body sit lower over the same ground.
    core_AddProbe(tick, {box.wheel_front - r, wheels, low + comp[0]}, r);
    core_AddProbe(tick, {box.wheel_rear + r, wheels, low + comp[1]}, r);
    // Rear quarter first, then front quarter, then middle, which makes them probes 2, 3 and 4.
    // Their centres are 2r up, so their lowest spots stay r above the bottom and the wheels meet
    // level ground first.
    for (int quarters : {1, 3, 2}) core_AddProbe(tick, {box.rear + quarters * quarter, middle, box.bottom + 2 * r}, r);
    core_AddProbe(tick, {box.rear + 2 * quarter, middle, box.bottom + 3 * r}, r);
}

Corners EdgeCorners(const CoreTick* tick) {
    const VehicleBox& box = tick->box;
    return veh_GetUprightCorners(tick->vehicle, box.Width(), box.Length(), tick->forward, tick->vehicle->pose.position);
}

// An upright bike starts each tick without body contact. For an overturned one the flag lasts from
// the tick before, when Stand or Fly set it, and it alone keeps the pitch and roll spin from being
// zeroed below.
void Lean(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    if (!vehicle->overturned) {
        vehicle->body_contact = false;
        vehicle->lean_angle = vehicle->steer_angle;
        if (!vehicle->wrecked && !tick->Has(DCB_AIRBORNE)) veh_LeanBike(vehicle, tick->left.z, 0, 1);
    }
    if (!vehicle->body_contact) vehicle->spin_rate.pitch = vehicle->spin_rate.roll = 0;
}

// Grip needs the rear wheel down. ground_ticks grows at the end of a tick, after this test, so a
// bike that starts from 0 has 1 on its second tick and grips on the third.
void TestTraction(CoreTick* tick) {
    constexpr Fixed LEANS = 0xA000;
    VehicleDcb* vehicle = tick->vehicle;
    vehicle->traction = std::abs(tick->left.z) < LEANS && tick->up.z > DRIVABLE && tick->Touches(1) &&
                        !vehicle->overturned && vehicle->ground_ticks > 1;
    // Counts the ticks of grip with the front wheel down too; a wheelie sets it back to 0. Without
    // grip it keeps its value. Stand waits for it before it ends a fall.
    if (vehicle->traction) vehicle->front_ticks = tick->Touches(0) ? vehicle->front_ticks + 1 : 0;
}

void CountWheelAir(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    // A bike that is upside down and has no grip starts no new count, but a count that already
    // runs goes on.
    bool counts = vehicle->traction || core_HasWheelAir(vehicle, WHEELS) || tick->up.z >= 0;
    for (int i = 0; i < WHEELS; ++i) {
        vehicle->bounce[i].travel_left = susp_travel;
        if (counts && !tick->Touches(i)) vehicle->wheel_air[i] += AIR_STEP;
    }
}

// Speeds at which a rider who runs into something loses their life or their bike.
void TestImpact(CoreTick* tick, const ContactProbeSet& first) {
    // The branches below are tried in order. At 30000 a hard hit on the rider's sphere kills the
    // occupants and spares the bike. Without that hit the bike is destroyed, or, if it can't be
    // hurt, the occupants die because 30000 is above KILLS.
    constexpr Fixed HEAD_ON = -0xDEEE, DESTROYS = 0x7275, KILLS = 0x55D7, HURTS = 0x4A65, THROWS = 0x6703,
                    SLOWS = 0x44AC;
    constexpr int DAMAGE = 20;
    VehicleDcb* vehicle = tick->vehicle;
    if (!first.any_hard) return;
    Fixed impact = math_Length(vehicle->velocity);
    FixedVec push;
    for (int i = 0; i < POINTS; ++i)
        if (first.probes[i].hard) push = push + first.probes[i].push;
    // The push points out of the obstacle, so driving straight into it makes the two directions
    // opposite and the product strongly negative. A glancing hit stays above HEAD_ON.
    bool headOn = math_Dot(math_Normalized(push), math_Normalized(vehicle->velocity)) < HEAD_ON;
    if (headOn && game_Role.host) {
        if (first.probes[RIDER].hard && impact >= THROWS) {
            veh_KillOccupants(vehicle);
            if (!vehicle->overturned && (tick->Touches(0) || tick->Touches(1))) vehicle->wheels_off = true;
        } else if (impact >= DESTROYS && core_CanBeHurt(tick)) {
            core_Destroy(vehicle);
        } else if (impact > KILLS) {
            veh_KillOccupants(vehicle);
        } else if (impact > HURTS && core_CanBeHurt(tick)) {
            core_Hurt(vehicle, DAMAGE);
        }
    }
    // Outside the host test and at whatever angle: clients slow down too, and a glancing hit costs
    // half the drive speed as well.
    if (impact > SLOWS) vehicle->drive_speed >>= 1;
}

// The rider lays it down and slides.
void LayDown(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->overturned) return;
    // This is reached every tick, so a bike that isn't both fallen and down has its physics state
    // reset here each time. Only one with both flags goes on to be pushed.
    if (!vehicle->bike_fallen || !vehicle->bike_down) return veh_ResetPhysicsState(vehicle);
    if (vehicle->push_lock) return;
    veh_AddImpulse(vehicle, 0, 50, tick->up);
    veh_AddImpulse(vehicle, 3, 50, tick->up);
    veh_ApplyImpulses(vehicle, EdgeCorners(tick), FIT_EDGES);
}

// Taken when neither wheel touches, though the body may. Gravity on the nose and the tail is
// played through the corners: the longer a wheel has hung free, the farther its corner is lowered.
void Fly(CoreTick* tick, const Depths& touching) {
    constexpr Fixed NOSE_DOWN = -0x1000;
    constexpr int SHORT = 16, UNEVEN = 500;
    VehicleDcb* vehicle = tick->vehicle;
    Corners corners = EdgeCorners(tick);
    bool body = tick->Touches(2) || tick->Touches(3) || tick->Touches(5);
    if (vehicle->bike_fallen && body && !vehicle->overturned) vehicle->wheels_off = true;
    Fixed deepest = core_Deepest(tick, 0, BODY_END);
    if (deepest > 0 && vehicle->overturned) vehicle->body_contact = true;
    for (int i = 0; i < WHEELS; ++i) {
        if (!vehicle->overturned && !vehicle->wrecked) core_ReleaseSpring(tick, i);
        // After 16 ticks in the air with the nose already down, the corners stop falling, so the
        // bike doesn't pitch over any farther by this.
        if (tick->forward.z <= NOSE_DOWN && vehicle->air_ticks >= SHORT) continue;
        int32_t* air = vehicle->wheel_air;
        int32_t drop = air[i] - AIR_STEP;
        // Makes the nose fall first. When both counts reach 500, the front wheel falls by 400 *
        // 1.5 = 600 and the rear count is set to 0 before its own turn. From then on the rear lags
        // by 500, which is no longer less than UNEVEN, so it isn't cleared again.
        if (air[0] >= UNEVEN && std::abs(air[0] - air[1]) < UNEVEN) air[1] = 0;
        if (drop <= 0) continue;
        int32_t fall = veh_ToInt(drop * 1.5);
        if (!vehicle->bike_down) veh_RaiseCorner(&corners, i, -fall);
        if (fall > LONG_AIR && vehicle->velocity.z < 0) vehicle->long_drop = true;
    }
    // Only a wreck or a bike lying on its body is lifted out here. For the others body contact
    // changes flags, not the height.
    if ((vehicle->overturned && vehicle->body_contact) || vehicle->wrecked) vehicle->pose.position.z += deepest;
    vehicle->flags |= DCB_AIRBORNE;
    // The height starts at 0 and isn't read afterwards: in the air only the angles are taken from
    // the result.
    Attitude attitude = {&tick->body, 0};
    veh_AttitudeBike(vehicle, corners, touching, &attitude);
    core_StoreAngles(tick, /*yaw=*/true);
    constexpr int HOP = 4;   // over a crest it keeps its grip
    if (vehicle->air_ticks >= HOP) vehicle->ground_ticks = 0;
}

void TestFall(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    if (vehicle->overturned) return;
    Fixed fall = std::abs(vehicle->velocity.z), nose = tick->forward.z;
    // A nose-up or upside-down bike must already be falling over to lose its wheels, while the
    // nose-down case below needs no such flag and less vertical speed.
    bool fallen = vehicle->bike_fallen && (tick->up.z < 0 || (fall > 0x5000 && nose > 0x8000));
    if (fallen || (fall > 0x4000 && nose < -0x8000)) vehicle->wheels_off = true;
}

// For a bike that isn't wrecked and has at least one wheel down. Upright, the height comes from
// the attitude, which starts from the current one; upside down or overturned, the bike is just
// raised by `lift`.
void Ride(CoreTick* tick, const Depths& touching, Fixed lift) {
    VehicleDcb* vehicle = tick->vehicle;
    Corners corners = EdgeCorners(tick);
    bool drops = !vehicle->bike_down && !vehicle->wheels_off && !vehicle->overturned;
    core_RunSprings(tick, &corners, {.wheels = WHEELS, .air_step = AIR_STEP, .drops = drops});
    Attitude attitude = {&tick->body, vehicle->pose.position.z};
    veh_AttitudeBike(vehicle, corners, touching, &attitude);
    core_StoreAngles(tick, vehicle->overturned || vehicle->bike_fallen || tick->up.z < 0);
    if (tick->up.z > 0 && !vehicle->overturned) {
        vehicle->velocity.z = std::min(vehicle->velocity.z, 0);
        vehicle->pose.position.z = attitude.height;
        bool slides = vehicle->hand_brake_on || vehicle->brake_axis != FixedVec{};
        // Under the brakes a wheel that hangs above the ground has its spring let out by the gap.
        for (int i = 0; i < WHEELS && slides; ++i)
            if (Fixed gap = tick->probes.probes[i].gap; gap > 0) veh_SpringRelax(vehicle, i, gap);
    } else {
        vehicle->pose.position.z += lift;
    }
    for (int i = 0; i < 4; ++i)
        if (tick->Touches(i)) vehicle->wheel_air[i] = 0;
    if (tick->Touches(0) && tick->Touches(1)) {
        vehicle->long_drop = false;
        core_ClearWheelAir(vehicle, WHEELS);
        // It lands softly, but goes on down a slope: it would else hop there and never get its grip back.
        Fixed downhill = math_Mul(tick->forward.z, vehicle->drive_speed), fall = vehicle->velocity.z;
        // Halves the fall, but not to less than the slope asks for: -1000 becomes -500 on the
        // level, and stays at -800 where downhill is -800.
        if (fall < 0) vehicle->velocity.z = std::min(fall - (fall >> 1), downhill);
    }
    if (!tick->Has(DCB_KEEP_OVERTURNED) || vehicle->overturned) return;
    // The host says that it lies.
    veh_SetImpulse(vehicle, 2, 2, tick->left);
    veh_SetImpulse(vehicle, 3, 2, tick->left);
    veh_ApplyImpulses(vehicle, EdgeCorners(tick), FIT_EDGES);
    veh_ApplySpin(vehicle, &tick->body);
    // Set last: the test above then returns on later ticks, so the pushes are given once for a
    // fall.
    vehicle->overturned = true;
}

void Stand(CoreTick* tick, const Depths& touching, Fixed lift) {
    constexpr int RECOVERED = 9;
    VehicleDcb* vehicle = tick->vehicle;
    // The flag still tells of the last tick here, so this runs on landing. It has to come before
    // the flag is cleared below.
    if (tick->Has(DCB_AIRBORNE) && !vehicle->bike_down) veh_ResetPhysicsState(vehicle);
    bool rides = !vehicle->overturned && !vehicle->bike_down && tick->Touches(0) && tick->Touches(1);
    // The fall is over once both wheels touch and front_ticks has passed 9, so a short touch of
    // the front wheel isn't enough.
    if (rides && vehicle->front_ticks > RECOVERED && vehicle->bike_fallen) {
        vehicle->bike_fallen = false;
        veh_ResetPhysicsState(vehicle);
    }
    // Goes before Ride, which reads wheels_off to decide whether the corners may drop.
    TestFall(tick);
    vehicle->flags &= ~DCB_AIRBORNE;
    core_HoldBrake(tick, tick->Touches(1));
    if (vehicle->overturned) vehicle->body_contact = true;
    if (!vehicle->wrecked) return Ride(tick, touching, lift);
    if (lift <= 0) return;
    vehicle->pose.position.z += lift;
    Attitude attitude = {&tick->body, 0};
    veh_AttitudeBike(vehicle, EdgeCorners(tick), touching, &attitude);
    core_StoreAngles(tick, /*yaw=*/true);
}

void Finish(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    FixedVec moved = math_Normalized(vehicle->pose.position - vehicle->previous.position);
    // The heading over the ground, with the climb of the way it really moved this tick.
    vehicle->travel_dir = math_Normalized({tick->forward.x, tick->forward.y, moved.z});
    core_KeepOverturned(vehicle, vehicle->overturned || vehicle->wrecked);
    bool touches = std::any_of(tick->touching, tick->touching + POINTS, [](Fixed depth) { return depth != 0; });
    if (touches && tick->up.z < 0 && !tick->Has(DCB_KEEP_OVERTURNED)) core_Right(tick);
    // wheels_off holds for one tick: TestImpact, Fly and TestFall set it, and it must outlast
    // Ride.
    vehicle->wheels_off = false;
    core_TipBrakeAxis(vehicle);
    core_CountAir(tick);
}

// Tested before the tick does anything, so the poses compared are those left by the move function
// and by the tick before.
bool Rests(const VehicleDcb* vehicle) {
    constexpr Fixed GRAVITY = 300;
    // It would else stop in the middle of a wheelie, or with its springs pressed in.
    bool settled = !core_HasWheelAir(vehicle, WHEELS) && core_AreSpringsStill(vehicle, WHEELS);
    return settled && core_IsStill(vehicle, GRAVITY) && veh_SamePose(vehicle->pose, vehicle->previous) &&
           !vehicle->bounce_energy && !vehicle->overturned;
}

}   // namespace

void veh_PhysicsBike(VehicleDcb* vehicle, MoveKind kind) {
    if (!vehicle || !vehicle->item) return;
    CoreTick tick = {.vehicle = vehicle, .item = vehicle->item};
    core_StopSmoke(vehicle);
    if (Rests(vehicle)) {
        core_Rest(vehicle);
        // A resting bike whose AI record holds a speed goes on through the full tick, or it could
        // never start.
        if (!vehicle->vehicle_ai || !vehicle->vehicle_ai->current_speed) return;
    }
    core_ForgetPush(vehicle);
    if (!vehicle->model) return;

    core_ClampSprings(tick.item);
    tick.item->flip = std::clamp(tick.item->flip, 0, 100);
    core_Start(&tick);
    AddProbes(&tick);
    core_Probe(&tick, /*wheelsAlways=*/true);
    // A copy from before the bike is pushed out, so that TestImpact judges the contacts as they
    // were met.
    ContactProbeSet first = tick.probes;
    // Negative means no crash; an impact of 0 still counts as one.
    if (Fixed impact = core_SlowDown(&tick); impact >= 0) {
        if (core_CanBeHurt(&tick)) core_Hurt(vehicle, core_CrashDamage(&tick) * DAMAGE_SHARE);
        core_Crash(&tick, impact, BODY_END);
    }
    core_PushOut(&tick, BODY_END, /*wheelsAlways=*/true);
    const ContactProbe* wheels = tick.probes.probes;
    // Off land the water surface carries the wheels like ground, up to their centres: a level of
    // 1000 over a centre at 900 gives a depth of 100. A level of 0 counts as no water.
    if (kind != MOVE_LAND && envState.waterLevel)
        for (int i = 0; i < WHEELS; ++i)
            tick.touching[i] = std::max(tick.touching[i], envState.waterLevel - wheels[i].centre.z);
    core_MeetWater(&tick, (wheels[0].centre.z >> 1) + (wheels[1].centre.z >> 1), WHEELS, /*hasSpray=*/true);

    Lean(&tick);
    TestTraction(&tick);
    if (Fixed speed = core_LandHard(&tick, BODY_END, WHEELS))
        core_Hurt(vehicle, core_LandingDamage(&tick, speed) * DAMAGE_SHARE);
    veh_ApplyImpulses(vehicle, EdgeCorners(&tick), FIT_EDGES);
    CountWheelAir(&tick);
    core_LandOnRoof(&tick, /*roof=*/2, WHEELS);
    core_BurnWreck(&tick, veh_Effects.fire_small, tick.item->hp >> 2);
    if (!vehicle->overturned && !vehicle->on_side && tick.up.z < 0 && !tick.Has(DCB_KEEP_OVERTURNED)) core_Right(&tick);
    vehicle->bounce_energy = std::max(vehicle->bounce_energy, 0);
    TestImpact(&tick, first);
    // The airborne flag is from the last tick. Clearing the counts keeps Fly from lowering the
    // corners of a wreck or of a bike that has gone under.
    bool sinks = tick.Has(DCB_AIRBORNE) && vehicle->pose.position.z < envState.waterLevel;
    if (vehicle->wrecked || sinks) core_ClearWheelAir(vehicle);
    LayDown(&tick);

    Depths touching = {};   // as they are before the springs
    std::copy_n(tick.rise, POINTS, touching.begin());
    Fixed lift = core_Deepest(&tick, 0, BODY_END);
    if (tick.Touches(0) || tick.Touches(1))
        Stand(&tick, touching, lift);
    else
        Fly(&tick, touching);
    core_SettleSprings(&tick, WHEELS);
    // Comes after TestTraction, so this tick counts towards grip only from the next one.
    if (tick.Touches(1)) ++vehicle->ground_ticks;
    Finish(&tick);
}
