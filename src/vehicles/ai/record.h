// AI vehicles: what drives a vehicle that no player drives. Every vehicle that can move has an AiVehicleRecord, also
// those that only players drive: the moves read their goals from it, whoever sets them.
// Owns the 256 records, from a vehicle's initialisation to its removal. The states (states.h) write the set-points
// that the moves in vehicles/move/ follow.
//
// Units, unless a field says otherwise: lengths 16.16 metres, speeds 16.16 metres a tick, angles binary, times ticks.
#pragma once
#include "vehicles/ai/profile.h"
#include "world/objects/dcb/vehicledcb.h"
#include "worldrender/effects/rotorwash/rotorwash.h"

struct GpmUserpoint;

inline constexpr int AI_VEHICLES_MOST = 256;
inline constexpr int AI_POINTS_MOST = 16;

// Aircraft have the first number of each name, everything on land and water the second.
enum AiState : int32_t {
    AI_STATE_NONE = 0,
    HELO_LAND = 6,
    HELO_FOLLOWWP = 7,
    HELO_COMBAT = 8,
    HELO_HUNT = 9,
    HELO_EVADE = 10,
    HELO_FORMATION = 11,
    HELO_RETURNTOBASE = 12,
    HELO_DYING = 13,
    HELO_PRETTY = 14,   // parked
    HELO_DEAD = 15,
    GROUND_FOLLOWWP = 16,
    GROUND_COMBAT = 17,
    GROUND_EVADE = 18,
    GROUND_FORMATION = 19,
    GROUND_RETURNTOBASE = 20,
    GROUND_DYING = 21,
    GROUND_PRETTY = 22,
    GROUND_DEAD = 23,
};

// What a vehicle steers to. ai_UpdateSteerTarget (states.h) works out the second half.
enum AiSteerKind : int32_t { STEER_NONE, STEER_ROUTE, STEER_KEEP, STEER_POSITION };
struct AiSteerTarget {
    int32_t kind = STEER_NONE;
    int32_t route = 0, point = 0;   // STEER_ROUTE
    DCB* point_object = nullptr;
    FixedVec goal;          // STEER_POSITION
    Fixed goal_value = 0;   // its arrival value

    Angle heading = 0;         // from the vehicle to it
    Fixed distance = 0;        // see ai_UpdateSteerTarget: below 4 m it is not metres
    Fixed arrival_value = 0;   // a distance below this one is an arrival
    Angle point_heading = 0;
};

struct AiRouteState {
    Angle turn_step = 0;       // how far the moves turn in a tick on this leg of the route; 0 = work it out anew
    Fixed arrival_value = 0;   // of the point that was reached last
};

// Round something that holds a computer driver up (vehicles/move/frame/detour.cpp).
struct AiDetour {
    FixedVec place;      // where he was when he last looked whether he gets on ...
    int32_t stuck = 0;   // ... so many ticks ago
    int32_t ticks = 0;   // that the detour may still take; 0 = there is none
    int32_t side = 0;    // +1 left, -1 right
    Angle wanted = 0;    // heading
    Angle heading = 0;   // that he takes instead
};

// The evasive manoeuvre or attack run that is under way.
struct AiManoeuvre {
    int32_t row = 0;       // aircraft: 1 + row of MANOEUVRES in states/evade.cpp, 0 = none; ground vehicles: 1
    Angle turn = 0;        // ground vehicles
    int32_t turning = 0;   // likewise
    int32_t result = 0;    // of its last step
    int32_t progress = 0;
    int32_t side = 0;   // 0 or 1
};

// Ropes of a helicopter: two that ramp out and in.
struct AiRope {
    int32_t direction[2] = {};   // 0 idle, 1 out, else in
    Fixed rate[2] = {};          // a tick
    Fixed extension[2] = {};     // 0 to 1.0
};

enum SoundLatch : uint8_t {
    LATCH_ENGINE = 0x1,
    LATCH_REVERSE = 0x2,
    LATCH_HORN = 0x4,     // aircraft: flares
    LATCH_LANDED = 0x8,   // wheels; tracked vehicles:
    LATCH_SQUEAL = 0x8,
    LATCH_CRASH = 0x10,
    LATCH_PIVOT = 0x20,
    LATCH_TUMBLE_HARD = 0x40,
    LATCH_TUMBLE = 0x80,
};

enum MuzzleUse : uint8_t { MUZZLE_INDEX = 0xF, MUZZLE_PRIMARY_SHOT = 0x40, MUZZLE_USED = 0x80 };

struct AiTurretChild {
    const GpmUserpoint* point = nullptr;   // of the vehicle's model
    VehicleDcb* object = nullptr;
};

struct AiVehicleRecord {
    VehicleDcb* owner = nullptr;   // null: the record is free
    const AiProfile* profile = nullptr;
    bool flies = false;   // helicopters and planes: it has the HELO states, whatever its profile says
    AiManoeuvre manoeuvre;

    // --- the state machine. Who wants another state sets requested_state alone.
    int32_t state = AI_STATE_NONE;
    int32_t requested_state = AI_STATE_NONE;
    int32_t resume_state = AI_STATE_NONE;   // after combat or a manoeuvre
    int32_t think_interval = 0;
    int32_t fire_tick_acc = 0;   // ticks since the last bookkeeping step of combat
    int32_t counter_timer = 0;   // while it is above 0, flares drop
    int32_t think_count = 0;

    Fixed hover_offset = 0;   // how far its position lies above its lowest point
    Fixed wreck_offset = 0;   // the same for its wreck

    AiSteerTarget steer;
    AiRouteState route_state;
    AiDetour detour;

    // --- targets
    DCB* assigned_target = nullptr;   // by the mission; preferred when it is visible
    DCB* target = nullptr;            // set by ai_SetTarget alone
    DCB* last_attacker = nullptr;
    bool sees_nobody = false;     // in combat: it has looked since it lost its target
    int32_t target_time = 0;      // since it was last under fire
    int32_t react_timer = 0;      // until the first shot at it
    int32_t reselect_timer = 0;   // since the last look for a better one
    int32_t aim_skill = 0, drive_skill = 0;
    int32_t evade_side = 0;      // +1 or -1, once chosen
    int32_t pending_alert = 0;   // AiAlert, raised by others
    int32_t alert = 0;
    int32_t unarmed = 0;

    Fixed combat_speed = 0, patrol_speed = 0;
    Fixed altitude_jitter = 0;

    // --- weapons
    uint16_t primary_reload = 0, secondary_reload = 0;   // since the last shot
    int32_t primary_rounds = 0, secondary_rounds = 0;
    int32_t primary_muzzle_count = 0, secondary_muzzle_count = 0, flare_point_count = 0;
    const GpmUserpoint* primary_muzzles[AI_POINTS_MOST] = {};
    const GpmUserpoint* secondary_muzzles[AI_POINTS_MOST] = {};
    const GpmUserpoint* flare_points[AI_POINTS_MOST] = {};
    int32_t last_weapon = 0;      // 1 primary, 2 secondary, 0 none
    uint32_t muzzle_cycle = 0;    // counts down to take the muzzles in turn
    int32_t fly_waypoint_z = 0;   // flies at the height of its route's points
    AiRope rope;
    FixedPose turret_pose;   // where the turret points, relative to the hull and clockwise
    FixedPose muzzle_pose;   // where it is to point

    // --- set-points for the moves, and what they made of them
    Fixed side_speed = 0, speed = 0;
    FixedPose goal;
    Fixed current_side_speed = 0, current_speed = 0;   // peers are sent these
    Fixed move_value = 0;                              // aircraft: height above ground; others: steering by keys
    Fixed climb_rate = 0;
    int32_t move_value2 = 0;
    Fixed rope_height[3] = {};

    // --- the vehicle's own guns
    MotionFunction tick_hook = nullptr;   // the vehicle's move, which runs before its guns are placed
    int32_t child_count = 0;
    AiTurretChild children[AI_POINTS_MOST];

    // --- clients: as the host sent them
    Fixed received_speed = 0, received_side_speed = 0;
    Angle received_heading = 0;

    // --- bursts
    Fixed lock_offset = 0;                        // how far beyond the target it aims
    int32_t burst_ticks = 0;                      // of the current burst
    FixedPose primary_offset, secondary_offset;   // of the burst's first shot from the vehicle's pose
    uint8_t muzzle_flags = 0;                     // MuzzleUse
    bool weapons_free = false;                    // a mission tells it to fire
    Angle weapon_pitch = 0;                       // of weapons that do not aim

    // --- kept by the moves
    uint8_t sound_latch = 0;   // SoundLatch: sounds that were played already
    bool has_moved = false;
    int32_t starter_ticks = 0;   // until the engine runs
    int32_t highrev_ticks = 0;
    int32_t air_sound_ticks = 0;   // tracked vehicles: these four
    int32_t clank = 0;
    Fixed previous_speed = 0;
    Angle previous_turn = 0;
    RotorWashHandle rotor_wash = 0;
};

AiVehicleRecord* ai_GetRecord(int index);   // null: no such record, or it is free
uint16_t ai_GetRecordIndex(const AiVehicleRecord* record);
void ai_ResetRecords();   // at mission start

// Does nothing when all records are in use or the profile cannot be had: the vehicle then stands still.
void ai_CreateRecord(VehicleDcb* vehicle, std::string_view profileFile);
void ai_FreeRecord(VehicleDcb* vehicle);   // it is removed, from the lists of guns too

void ai_ChooseEvadeSide(AiVehicleRecord* record);   // once: every second vehicle evades to the other side

// Initialisers of the vehicles' classes.
void ai_InitHelo(DCB* object);
void ai_InitPlane(DCB* object);
void ai_InitGround(DCB* object);
void ai_InitBoat(DCB* object);
void ai_InitTrain(DCB* object);

// Makes a destroyed vehicle a fresh one of its type, on the ground below where it is.
void ai_ResetVehicle(VehicleDcb* vehicle);

// Guns of the vehicle's object set ride on the points "agun" of its model.
void ai_AttachTurrets(VehicleDcb* vehicle);
void ai_UpdateTurretChildren(DCB* vehicle);   // takes the place of the vehicle's move

bool ai_IsMissileAmmo(int ammo);   // vehicles are warned of these
