// The tail of the pool of vehicles and moving things: seats, guns, home, network smoothing and the physics block.
// The vehicles' own modules run these values; they stand here because saves, peers and the HUD read them too.
#pragma once
#include "core/math/floatmath.h"
#include "world/objects/dcb/dcb.h"

// Occupant slots. Passengers have 0 to 7.
inline constexpr int SEATS = 10;
inline constexpr int SEAT_DRIVER = 8;
inline constexpr int SEAT_GUNNER = 9;

// Userpoint numbers (1-based, 0 = none) of a gun's muzzles: barrel * 3 + (0 at rest, 1 firing, 2 recoil), then
// the overheat effect's.
using MuzzleTable = uint8_t[13];

struct WheelBounce {
    int32_t amplitude = 0;
    int32_t travel_left = 0;
    int32_t energy = 0;
    int32_t spare = 0;
    int32_t peak = 0;
    float phase = 1.57f;
};

struct ImpulseSlot {
    FixedVec direction;
    int32_t strength = 0;   // how far the corner is pushed; below 1 = the slot is free
    int32_t kind = 0;
};

struct VehicleDcb : DCB {
    // --- seats and guns
    DCB* driver = nullptr;   // who controls it: its driver, or the operator of a gun
    DcbHandle occupants[SEATS] = {DCB_NONE, DCB_NONE, DCB_NONE, DCB_NONE, DCB_NONE,
                                  DCB_NONE, DCB_NONE, DCB_NONE, DCB_NONE, DCB_NONE};
    WeaponSlot second_gun;   // the vehicle's mounted weapon (items with "HasTurret")
    MuzzleTable muzzles = {};
    MuzzleTable second_muzzles = {};
    uint8_t gun_seat = 0;
    uint8_t view_point = 0;       // userpoints of a gun, 1-based: the operator's eyes ...
    uint8_t operator_point = 0;   // ... and where it stands
    int32_t gun_index = -1;       // see wpn_GetOccupantGunIndex; -1: not looked up yet
    Angle turret_yaw = 0, turret_pitch = 0;
    // For the frames between two ticks: how far its gunner has turned it in the last one, and where they look.
    Angle turned_yaw = 0, turned_pitch = 0, view_yaw = 0, view_pitch = 0;
    Fixed muzzle_rise = 0;
    uint8_t launch_ammo = 0;

    // --- home and coming back
    int32_t respawns_left = 0;   // 0 without limit, 1 none left
    int32_t abandon_ticks = 0;   // since somebody was near; dead vehicles count their respawn thinks here
    FixedPose home_pose;         // relative to home_parent, when that is set
    DCB* home_parent = nullptr;
    FixedPose spawn_pose;   // relative to spawn_parent, likewise
    DCB* spawn_parent = nullptr;

    // --- network smoothing, clients only
    FixedVec net_target;     // received position, then the step a tick
    Angle net_heading = 0;   // received heading, then the step a tick
    int16_t net_age = 0;     // ticks since the last update, up to 128
    int16_t net_steps = 0;

    // --- drive
    Angle steer_angle = 0;
    Angle wheel_spin = 0;
    Angle slip_spin = 0;      // what spinning wheels add to it
    Fixed drive_accel = 0;    // of the last tick
    int32_t slide_tick = 0;   // when it began to slide along brake_axis, 0 = it does not
    Angle rotor_speed = 0, rotor_angle = 0, rotor_accel = 0;
    Angle track_phase[2] = {};   // left, right
    Fixed ground_below = 0;      // aircraft
    Angle gun_pitch = 0;         // aircraft: the nose gun, relative to the hull
    Fixed landing_gear = 0;

    // --- physics. Wheels are numbered 0 front-left, 1 front-right, 2 rear-right, 3 rear-left.
    Angle lean_angle = 0;
    int32_t wheel_air[4] = {};   // grows while the wheel is off the ground
    Fixed susp_comp[4] = {};     // compression, 0 to susp_travel
    Fixed track_susp[2] = {};
    bool overturned = false;   // rests on its body or roof
    bool wheels_off = false;
    bool long_drop = false;
    bool body_contact = false;
    bool wrecked = false;          // burns and loses health
    bool wheels_planted = false;   // a diagonal pair touches the ground
    bool traction = false;
    bool on_side = false;
    int32_t front_ticks = 0;
    int32_t air_start_tick = 0;
    int32_t bounce_energy = 0;
    WheelBounce bounce[4];
    uint8_t motion_latch_a = 0, motion_latch_b = 0;
    ImpulseSlot impulses[4];
    FixedVec brake_axis;
    bool hand_brake_on = false;
    bool physics_init = false;
    int32_t ground_ticks = 0;
    int32_t air_ticks = 0;
    bool push_lock = false;
    bool bike_down = false, bike_fallen = false;
    Angle bike_tilt = 0;   // pitch of a bike that has come to rest on its side
    FixedVec travel_dir;
    FixedVec tilt_dir;
    int32_t tilt_strength = 0;
    Angle lean_prev_angle = 0;
    int32_t roll_countdown = 0;
    int32_t lean_ramp_base = 0;
    int32_t lean_prev_change = 0;
    uint16_t lean_ramp_span = 0;
    uint8_t boat_flags = 0;   // bit 0: planing
    bool spin_active = false;
    int32_t spin_start_tick = 0;
    int32_t spin_ticks = 0;   // 0 = the spin stays until it is reset
    FixedMatrix spin_matrix = {};
    Quat spin_quat;

    // --- smoke, fire and spray
    EffectHandle smoke_effect;
    EffectHandle fire_effect;
    EffectHandle emitter_effects[16];   // one for each userpoint
    int16_t emitter_state_1 = 0, emitter_state_2 = 0;
    bool effects_suppressed = false;
    bool wreck_started = false;
    bool died_in_water = false;
    EffectHandle death_effects[4];   // a wreck's, at the points its item names
    EffectHandle burn_effects[4];
    EffectHandle other_effects[4];
};
