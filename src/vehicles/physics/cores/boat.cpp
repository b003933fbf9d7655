// Physics core of boats, and of amphibious vehicles in water.
#include "game/role.h"
#include "vehicles/ai/effects.h"
#include "vehicles/ai/record.h"
#include "vehicles/physics/cores/footing.h"
#include "vehicles/physics/cores/impact.h"
#include "vehicles/physics/lean.h"
#include "vehicles/physics/suspension.h"
#include "world/env/environment.h"
#include "world/objects/items/unittypes.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

// The first four probes are the hull points, whose depths decide how it floats. The others count
// only for crashes and contacts.
constexpr int POINTS = 7, HULL = 4;
constexpr uint8_t PLANING = 1;   // of boat_flags
constexpr Fixed HEELS = 0x2000;
// The first tick that a hull point hangs free brings its count to 250, and Float lowers it by 250
// - 250 = 0. The drop begins with the second tick.
constexpr int32_t AIR_STEP = 250;

// How a hull lies in the water.
struct Buoyancy {
    Fixed depths[HULL];       // how far below the surface each hull point's lowest spot is
    Fixed sink;               // the depth at which it floats
    Fixed step, rise;         // of the bow, a tick
    Fixed plane_speed;        // from here on it rises by `rise`
    Fixed bow_up, bow_down;   // of the forward axis: where the bow begins to drop, and to rise again
};

// Written back into the item itself. The limits keep BuoyancyOf in range: pitch up to 10 gives a
// bow_up of at most 4096, and bob up to 10 keeps bow_down between 0 and bow_up.
void ClampItem(ItemDef* item) {
    item->lean = std::clamp(item->lean, 0, 30);
    item->lean_velocity = std::clamp(item->lean_velocity, 0, 20);
    item->pitch = std::clamp(item->pitch, 0, 10);
    item->pitch_velocity = std::clamp(item->pitch_velocity, 0, 10);
    item->bob = std::clamp(item->bob, 0, 10);
    item->flip = std::clamp(item->flip, 0, 100);
}

// Turns the item's settings into the numbers of this tick. A mass of 2 or more counts as heavy: it
// floats deeper and its bow moves in proportion to the probe radius, while a light boat uses fixed
// steps.
Buoyancy BuoyancyOf(CoreTick* tick) {
    const ItemDef& item = *tick->item;
    // With r = 30000 and a pitch_velocity of 5 this is 600: a heavy boat then has a step of 300
    // and a rise of 600, or 250 while it heels. A light one has 250 and 500.
    Fixed r = tick->wheel_r, quick = veh_ToInt(r * double{1} * item.pitch_velocity * double{0.004f});
    bool heavy = item.mass >= 2, heels = heavy && std::abs(tick->left.z) > HEELS;
    Buoyancy b = {.sink = heavy ? r : veh_ToInt(r * double{0.65f}),
                  .step = heavy ? quick / 2 : 250,
                  .rise = !heavy  ? item.pitch_velocity * 100
                          : heels ? 250
                                  : quick,
                  .plane_speed = heavy ? 20000 : 10000,
                  .bow_up = veh_ToInt(item.pitch * double{0.1f} * (heels ? double{409.6f} : 4096))};
    // A pitch of 5 gives a bow_up of 2048, and a bob of 4 then takes off four tenths, so the bow
    // drops to about 1229 before it may rise again.
    b.bow_down = veh_ToInt(b.bow_up - b.bow_up * item.bob * double{0.1f});
    tick->vehicle->bounce_energy = std::min(r >> 4, 352);   // the height of the waves that rock it
    return b;
}

// The lowest spot of a hull point is its centre less the radius. With r = 1000, a centre at 5200
// and water at 5000 it is 800 deep. Negative means clear of the water.
void MeasureDepths(const CoreTick* tick, Buoyancy* b) {
    for (int i = 0; i < HULL; ++i) b->depths[i] = tick->wheel_r - tick->probes.probes[i].centre.z + envState.waterLevel;
}

void MeetWater(CoreTick* tick, MoveKind kind) {
    // Four heights could overflow a Fixed, so they are summed in 64 bits.
    int64_t sum = 0;
    for (int i = 0; i < HULL; ++i) sum += tick->probes.probes[i].centre.z;
    Fixed lower = 0;
    // Once it is in the water the height that is tested is lowered, so a hull bobbing near the
    // surface doesn't keep going in and out of it.
    if (tick->Has(DCB_IN_WATER))
        lower = kind == MOVE_AMPHIBIOUS ? tick->wheel_r / 2 : veh_ToInt(tick->wheel_r * double{0.9f});
    core_MeetWater(tick, static_cast<Fixed>(sum >> 2) - lower, HULL, /*hasSpray=*/true);
}

void HurtByCrash(CoreTick* tick, Fixed impact) {
    constexpr int DAMAGE = 100;
    // A slow hit costs nothing. Above that the damage is the same at whatever speed.
    if (!core_HitsFast(tick, impact) || !core_CanBeHurt(tick)) return;
    if (tick->item->unit_type == UNIT_HELICOPTER)
        core_Destroy(tick->vehicle);
    else
        core_Hurt(tick->vehicle, DAMAGE);
}

// Works on the airborne flag of the last tick, as Ground and Float set it only later. A hull that
// is upside down and not in the air becomes a wreck here.
void UpdateCrashStates(CoreTick* tick) {
    VehicleDcb* vehicle = tick->vehicle;
    bool flies = tick->Has(DCB_AIRBORNE);
    if (!flies && tick->up.z < 0) vehicle->wrecked = true;
    core_KeepOverturned(vehicle, vehicle->wrecked && (flies || tick->up.z <= 0));
    if (vehicle->health > 0 && vehicle->wrecked) {
        FixedVec at = vehicle->pose.position;
        // The fire burns at the surface while the wreck lies below it.
        at.z = std::max(at.z, envState.waterLevel);
        int type = tick->item->unit_type;
        int fire = type == UNIT_LARGE_SHIP    ? veh_Effects.fire_large
                   : type == UNIT_MEDIUM_SHIP ? veh_Effects.fire_medium
                                              : veh_Effects.fire_small;
        core_Burn(tick, at, fire, tick->item->hp >> 2);
    }
    // Read after the flag has been updated, so that the pose follows it: a wreck thrown into the
    // air is turned over, and a hull that is upside down without the flag is righted.
    bool keeps = tick->Has(DCB_KEEP_OVERTURNED);
    if (keeps && tick->up.z > 0) core_TurnOver(tick);
    if (!keeps && tick->up.z < 0) core_Right(tick);
}

// Under throttle the bow rises until the boat has its speed, drops, and rises again.
void RaiseBow(CoreTick* tick, const Buoyancy& b, Corners* corners) {
    VehicleDcb* vehicle = tick->vehicle;
    // An item with a pitch_velocity of 0 ends here, since BuoyancyOf then leaves the rise or the
    // step at 0. PLANING keeps its last value on this way out.
    if (vehicle->drive_speed <= 0 || b.step <= 0 || b.rise <= 0 || !tick->Has(DCB_IN_WATER)) return;
    Fixed throttle = vehicle->vehicle_ai ? vehicle->vehicle_ai->current_speed : 0;
    if (throttle <= 0) {
        // Without PLANING, Heel stops leaning the boat and Float may set it rocking.
        vehicle->boat_flags &= static_cast<uint8_t>(~PLANING);
        return;
    }
    constexpr Fixed KMH = 293;
    vehicle->boat_flags |= PLANING;
    // The bow's counts are cleared so that Float doesn't lower the corners that are being raised
    // here.
    core_ClearWheelAir(vehicle, 2);
    auto lift = [corners](Fixed by) {
        (*corners)[0].z += by;
        (*corners)[1].z += by;
    };
    // The latch remembers that the bow is on its way down, until it is below bow_down. Without it
    // the bow would tremble around bow_up.
    if (vehicle->motion_latch_b) {
        if (tick->forward.z < b.bow_down)
            vehicle->motion_latch_b = 0;
        else
            lift(-b.rise);
    } else if (tick->forward.z > b.bow_up) {
        FixedVec moved = vehicle->pose.position - vehicle->previous.position;
        // The bow starts down only when the boat covers more than half of what the throttle asks.
        // In whole steps of 293, a throttle of 29300 is 100, so it must move at least 51 steps in
        // the tick. Until then the bow is held where it is.
        if (math_Length2D(moved.x, moved.y) / KMH > throttle / KMH / 2) vehicle->motion_latch_b = 1;
    } else {
        lift(vehicle->drive_speed >= b.plane_speed ? b.rise : b.step);
    }
}

void Heel(CoreTick* tick, Corners* corners) {
    constexpr Fixed SLOW = 0x2000, LEVEL = 0xF1;
    constexpr Angle RAISE_LEFT = 2386092, LOWER_LEFT = -2386239;   // 0.2 degrees a tick
    VehicleDcb* vehicle = tick->vehicle;
    if (!(vehicle->boat_flags & PLANING)) {
        // Rock runs later, in Float, so this latch is from the last tick. A boat that was already
        // rocking keeps its corners, and its roll is left alone.
        if (vehicle->motion_latch_a) return;
        for (FixedVec& corner : *corners) corner.z -= 500;
        vehicle->body_contact = false;
        core_ClearWheelAir(vehicle);
        return;
    }
    if (tick->Has(DCB_IN_WATER) && vehicle->drive_speed > SLOW) {
        vehicle->lean_angle = vehicle->steer_angle;
        veh_LeanBoat(vehicle, tick->left.z);
        core_ClearWheelAir(vehicle);
        return;
    }
    vehicle->body_contact = false;
    // Too slow to lean, it rolls back to level at a steady rate. Within LEVEL it stops, or it
    // would swing from one side to the other.
    vehicle->spin_rate.roll = std::abs(tick->left.z) < LEVEL ? 0 : tick->left.z >= 0 ? LOWER_LEFT : RAISE_LEFT;
    vehicle->lean_ramp_base = 0;
    vehicle->lean_ramp_span = 0;
}

// Idle and level: it rocks on the waves.
void Rock(CoreTick* tick, Buoyancy* b) {
    constexpr Fixed STOPPED = 100, LEVEL = 5;
    constexpr float TROUGH = 4.71f;
    VehicleDcb* vehicle = tick->vehicle;
    bool idle = vehicle->drive_speed < STOPPED && tick->Has(DCB_IN_WATER) && std::abs(tick->forward.z) < LEVEL &&
                std::abs(tick->left.z) < LEVEL;
    // Only on the first idle tick, as the latch still holds the last one. 4.71 is about three
    // halves of pi, where a sine is lowest, so the rocking doesn't begin at a leftover phase.
    if (idle && !vehicle->motion_latch_a) vehicle->bounce[0].phase = TROUGH;
    vehicle->motion_latch_a = idle;
    // A smaller sink lets it float higher. This changes the copy that Float was given, so the
    // bobbing doesn't add up over the ticks.
    if (idle) b->sink -= veh_HullBob(vehicle);
}

// For a hull that touches no ground. Either the water carries at least one point, or it lies too
// high and settles, or it is out of the water and falls.
void Float(CoreTick* tick, Buoyancy b, Corners corners) {
    VehicleDcb* vehicle = tick->vehicle;
    Rock(tick, &b);
    int32_t* air = vehicle->wheel_air;
    // A count of 750 lowers the corner by 500; counts of 250 or less leave it as it is.
    auto drop = [&](size_t i) { corners[i].z += std::min(0, AIR_STEP - air[i]); };
    Attitude attitude = {&tick->body, vehicle->pose.position.z};
    if (std::any_of(b.depths, b.depths + HULL, [&](Fixed depth) { return depth > b.sink; })) {
        vehicle->velocity.z = std::max(vehicle->velocity.z, 0);
        vehicle->flags &= ~DCB_AIRBORNE;
        for (size_t i = 0; i < HULL; ++i) {
            if (b.depths[i] >= b.sink) {
                // Lifts the corner by what it is too deep: 900 with a sink of 650 gives 250.
                corners[i].z += b.depths[i] - b.sink;
                air[i] = 0;
            } else {
                drop(i);
            }
        }
        veh_AttitudeBoat(vehicle, corners, /*touching=*/nullptr, &attitude);
        vehicle->pose.position.z = attitude.height;
    } else {
        bool inWater = tick->Has(DCB_IN_WATER);
        if (inWater) {
            size_t order[HULL] = {0, 1, 2, 3};
            std::stable_sort(order, order + HULL, [tick](size_t p, size_t q) {
                return tick->probes.probes[p].centre.z < tick->probes.probes[q].centre.z;
            });
            // Without throttle the two lowest points stay and the others drop, which brings the
            // hull level. The stable sort gives equal heights the same order each time.
            if (!vehicle->vehicle_ai || vehicle->vehicle_ai->current_speed <= 0) air[order[0]] = air[order[1]] = 0;
            if (tick->forward.z < 100) core_ClearWheelAir(vehicle);
        } else {
            vehicle->flags |= DCB_AIRBORNE;
        }
        for (size_t i = 0; i < HULL; ++i) drop(i);
        veh_AttitudeStandard(vehicle, corners, /*touching=*/nullptr, &attitude);
        // In the air the height is left to the velocity that the move function has applied.
        if (inWater) vehicle->pose.position.z = attitude.height;
    }
    core_StoreAngles(tick, vehicle->overturned);
}

void Ground(CoreTick* tick, const Buoyancy& b, Corners corners) {
    VehicleDcb* vehicle = tick->vehicle;
    vehicle->flags &= ~DCB_AIRBORNE;
    vehicle->body_contact = false;
    vehicle->spin_rate.roll = 0;
    // A point that neither touches nor floats drops by its count. As the counts are cleared at the
    // end, it has 250 on the next tick and 250 - 250 = 0 keeps its corner where it is.
    for (size_t i = 0; i < HULL; ++i) {
        Fixed depth = b.depths[i], contact = tick->touching[i];
        if (depth > b.sink)
            corners[i].z += contact > depth ? contact : depth - b.sink;
        else
            corners[i].z += contact ? contact : AIR_STEP - vehicle->wheel_air[i];
    }
    vehicle->velocity.z = 0;
    Depths touching;
    std::copy_n(tick->touching, POINTS, touching.begin());
    Attitude attitude = {&tick->body, vehicle->pose.position.z};
    veh_AttitudeBoat(vehicle, corners, &touching, &attitude);
    core_StoreAngles(tick, vehicle->overturned);
    vehicle->pose.position.z = attitude.height;
    core_ClearWheelAir(vehicle);
}

bool Rests(VehicleDcb* vehicle) {
    constexpr Fixed GRAVITY = 500;
    FixedVec moved = vehicle->pose.position - vehicle->previous.position;
    bool still = core_IsStill(vehicle, GRAVITY) && !moved.x && !moved.y && std::abs(moved.z) < GRAVITY;
    // It is still, but a point hangs free: the core runs on so that it can settle, though the
    // vehicle no longer counts as moved.
    if (still && core_HasWheelAir(vehicle)) vehicle->flags &= ~DCB_MOVED;
    return still && !core_HasWheelAir(vehicle);
}

// For the ways out that skip core_Start and the rest. The axes come first, because the traction is
// read from them.
void Settle(CoreTick* tick) {
    core_SetAxes(tick);
    tick->vehicle->traction = tick->up.z > DRIVABLE && !tick->vehicle->overturned;
    core_KeepOverturned(tick->vehicle, tick->vehicle->wrecked);
}

}   // namespace

void veh_PhysicsBoat(VehicleDcb* vehicle, MoveKind kind) {
    if (!vehicle || !vehicle->item) return;
    CoreTick tick = {.vehicle = vehicle, .item = vehicle->item};
    core_StopSmoke(vehicle);
    if (Rests(vehicle)) {
        core_Rest(vehicle);
        return Settle(&tick);
    }
    core_ForgetPush(vehicle);
    if (!vehicle->model) return Settle(&tick);

    ClampItem(tick.item);
    core_Start(&tick);
    core_AddWheelProbes(&tick);
    core_AddRoofProbes(&tick);
    core_Probe(&tick, /*wheelsAlways=*/false);
    Buoyancy buoyancy = BuoyancyOf(&tick);
    if (Fixed impact = core_SlowDown(&tick); impact >= 0) {
        HurtByCrash(&tick, impact);
        core_Crash(&tick, impact, POINTS);
    }
    core_PushOut(&tick, POINTS, /*wheelsAlways=*/false);
    // Has to follow the push out of the ground and before the counting of air, which compares
    // these depths with the sink.
    MeasureDepths(&tick, &buoyancy);
    MeetWater(&tick, kind);

    UpdateCrashStates(&tick);
    Corners corners = core_GetCorners(&tick);
    // Only a point that neither touches nor lies deeper than the sink counts as hanging. This
    // precedes RaiseBow and Heel, which may clear the counts again.
    for (int i = 0; i < HULL; ++i)
        if (tick.touching[i] <= 0 && buoyancy.depths[i] <= buoyancy.sink) vehicle->wheel_air[i] += AIR_STEP;
    // RaiseBow goes first because Heel reads the PLANING bit that it sets or clears.
    RaiseBow(&tick, buoyancy, &corners);
    Heel(&tick, &corners);
    // One touching hull point is enough for Ground, which takes the water into account for the
    // others.
    if (std::any_of(tick.touching, tick.touching + HULL, [](Fixed depth) { return depth > 0; }))
        Ground(&tick, buoyancy, corners);
    else
        Float(&tick, buoyancy, corners);

    vehicle->physics_init = true;
    if (tick.up.z < 0 && !tick.Has(DCB_KEEP_OVERTURNED)) core_Right(&tick);
    core_CountAir(&tick);
}
