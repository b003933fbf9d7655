// The object record. Whatever exists in a mission is a DCB: a person, a vehicle, a house, a marker. All share this
// head; the records of a pool add their own tail (persondcb.h, vehicledcb.h, MarkerDcb below). Rounds in flight begin
// with the same head, so that they can be posed, lit and drawn like any object.
//
// Plain data. A record is cleared by assigning a fresh one and may be copied whole. Pools and handles: pools.h.
//
// Units, unless a field says otherwise: lengths 16.16 metres, speeds 16.16 metres a tick, angles binary, times ticks.
#pragma once
#include "core/math/fixed.h"
#include "world/objects/dcb/weaponslot.h"

struct AiVehicleRecord;
struct AnimChannel;
struct ComboObj;
struct DCB;
struct GpmModel;
struct ItemDef;
struct MissionAiRecord;
struct PowerupDef;
struct ScarRecord;

// A reference to an object that files and peers understand: pool << 12 | index.
using DcbHandle = uint16_t;
inline constexpr DcbHandle DCB_NONE = 0xFFFF;

// A room of a building: the building's index in the static pool << 20 | the room's number << 12. 0: none.
// pools.h makes and reads them.
using RoomRef = uint32_t;

// What the bits of `flags` mean. Peers, missions and saves carry them. The game itself heeds DCB_STEADY, DCB_NO_OPTICS
// and DCB_IMMUNE, but sets none of them.
enum DcbFlag : uint32_t {
    DCB_HIDDEN = 0x1,             // not there: not drawn, not hit, not followed. A marker: occupied
    DCB_DEAD = 0x2,               // dead or destroyed
    DCB_WRECK = 0x4,              // shows its husk model; its debris has been thrown
    DCB_BRAKE = 0x8,              // vehicles: the driver holds the hand brake
    DCB_STEADY = 0x10,            // people: steadier aim
    DCB_KEEP_OVERTURNED = 0x10,   // vehicles: a client must not right it
    DCB_STUNT = 0x20,             // vehicles: the driver holds the special control
    DCB_MOUNTED = 0x40,           // people: sits in a seat or stands guard
    DCB_MOVED = 0x40,             // vehicles: something pushed it lately
    DCB_HORN = 0x80,              // vehicles: the driver holds the horn
    DCB_PLAYER = 0x100,           // a human player's object
    DCB_NO_OPTICS = 0x200,        // people: cannot look through binoculars or sights now
    DCB_REFLECTED = 0x400,        // seen in the water's reflection
    DCB_IN_VEHICLE_BAY = 0x800,
    DCB_NO_RESPAWN = 0x1000,
    DCB_AIRBORNE = 0x2000,
    DCB_LOUD_SHOT = 0x4000,   // has fired one: six times as attractive to vehicles
    DCB_IN_WATER = 0x8000,
    DCB_MATRIX_SET = 0x20000,   // `matrix` is current; attached objects are drawn with it
    DCB_UNSTEADY = 0x108020,    // any of these: a person aims as if standing
    DCB_AT_ARMORY = 0x400000,   // at a weapon supply
    DCB_CARRIED = 0x800000,     // carried by another object: never meets the terrain
    DCB_NO_TERRAIN_SHADOW = 0x1000000,
    DCB_IMMUNE = 0x2000000,           // rounds and blasts do nothing
    DCB_INDESTRUCTIBLE = 0x4000000,   // the same, and crashes cost no health
    DCB_NO_TARGET = 0x8000000,        // found only by traces that ask for such objects
    DCB_DISABLED = 0x10000000,        // by a script
};

// What the bits of `flags2` mean. Its low byte is the status byte that peers see.
enum DcbFlag2 : uint32_t {
    DCB2_AWAITS_MARKER = 0x1,   // a destroyed vehicle waits for a respawn marker
    DCB2_ABSOLUTE = 0x2,        // its height is not measured from the ground
    DCB2_ARMOR = 0x8,
    DCB2_PARACHUTE = 0x10,
    DCB2_PART_CONTACT = 0x40,
    DCB2_NO_RADAR = 0x80,   // no blip on the players' maps, if it is static
    DCB2_MULTIPLE_KILL = 0x100,
    DCB2_KNIFED = 0x400,
    DCB2_HEAD_SHOT = 0x800,
    DCB2_SCORED_HIT = 0x1000,
    DCB2_HOLD = 0x2000,         // a script holds it where it is
    DCB2_LANDS_HARD = 0x4000,   // the damage that it takes comes from a fall
};

// The control word: what a person does, or asks its vehicle to do. Written by input and network each tick.
enum ControlBit : uint32_t {
    CONTROL_DIRECTION = 0x7,   // 0 ahead, then anticlockwise in eighths of a turn
    CONTROL_MOVE = 0x8,
    CONTROL_FREE_LOOK = 0x10,    // vehicles: the view does not steer
    CONTROL_HORN = 0x20,         // vehicles: horn; aircraft: flares
    CONTROL_SPECIAL = 0x40,      // vehicles: stunt; aircraft: descend
    CONTROL_HAND_BRAKE = 0x80,   // vehicles: hand brake; aircraft: climb
    CONTROL_PRONE = 0x100,       // vehicles: quarter throttle
    CONTROL_CROUCH = 0x200,      // vehicles: half throttle
    CONTROL_STANCE = 0x300,
    CONTROL_JUMP = 0x20,   // on foot, in place of the vehicles' bits
    CONTROL_LEAN_LEFT = 0x40,
    CONTROL_LEAN_RIGHT = 0x80,
    CONTROL_TURN_LEFT = 0x1000,
    CONTROL_TURN_RIGHT = 0x2000,
    CONTROL_LOOK_UP = 0x4000,
    CONTROL_LOOK_DOWN = 0x8000,
};

enum MountKind : int32_t {
    MOUNT_NONE = 0,
    MOUNT_PASSENGER = 1,
    MOUNT_DRIVER = 2,   // with the vehicle's weapon, when it has one
    MOUNT_GUNNER = 3,
    MOUNT_DRIVER_ONLY = 5,   // the weapon stays with the vehicle
};

// What an object does, bound from its item: see classes.h.
using MotionFunction = void (*)(DCB* object);
using EventFunction = void (*)(DCB* object, int code, int argument);

struct SpinRate {
    Angle yaw = 0, pitch = 0, roll = 0;   // a tick
    bool operator==(const SpinRate&) const = default;
};

struct PowerupState {
    PowerupDef* def = nullptr;
    ActionDef* pickup_action = nullptr;
    ActionDef* respawn_action = nullptr;
    int32_t countdown = -1;      // ticks until it is back; -1 = it is there
    int32_t respawns_left = 0;   // -1 = without limit
    uint8_t effect_point = 0;    // 1-based userpoint "EFFECT"
    int32_t idle_particle = 0;
    int32_t idle_point = -1;   // the userpoint it runs at
    EffectHandle idle_effect;
};

struct DCB {
    // --- what and where
    FixedPose pose;
    int32_t item_index = 0;   // into the item definitions; 0 = this record is free
    Fixed size = 0;           // radius; of a waypoint: how near counts as reached
    uint32_t flags = 0;       // DcbFlag
    uint32_t flags2 = 0;      // DcbFlag2
    ItemDef* item = nullptr;
    int32_t reuse_key = 0;   // 1 after a removal: allocations that ask for a fresh record pass it over
    int32_t ssn = 0;         // serial number from the mission: events, scripts and peers name it by this
    char name[32] = {};
    int32_t name_number = 0;      // number of its text among the mission's waypoint names
    int16_t mission_group = 0;    // 0 to 63, 0 = none
    uint8_t group = 0;            // key of its object set (a vehicle and its guns), 0 = none
    uint8_t group_member = 0;     // which attachment of its parent it is; 255 for what cannot be hurt
    uint8_t attachment = 0;       // 1 to 4: held at the point of that attachment of its parent's item; 0 = not held
    int16_t designer_value = 0;   // values of the mission file that no rule reads
    uint8_t designer_bytes[2] = {};

    // --- sides
    int8_t team = 0;   // 0 none, 1 to 4
    int8_t original_team = 0;
    int8_t budget_team = 0;   // the team whose vehicles it counts among

    // --- movement
    FixedPose previous;   // at the start of the tick
    FixedVec velocity;
    SpinRate spin_rate;
    Fixed drive_speed = 0;     // along the forward axis, signed
    FixedMatrix matrix = {};   // world matrix, current while DCB_MATRIX_SET
    Fixed scale = 0;           // 0 = its item's
    DCB* parent = nullptr;     // what it rides on or is part of
    DCB* support = nullptr;    // what it stands on, null on open ground
    int32_t hold_count = 0;    // above 0: something keeps it awake
    int32_t carry_count = 0;   // above 0: something holds it up
    int32_t moved_tick = 0;
    Angle turn_target = 0;    // the heading it is told to turn to
    DCB** nearby = nullptr;   // what it can bump into; kept by the world tick
    int32_t nearby_count = 0;
    MotionFunction move = nullptr;

    // --- thinking
    int32_t think = 0;   // ticks until `on_event` is called with code 0
    EventFunction on_event = nullptr;
    MissionAiRecord* ai = nullptr;
    AiVehicleRecord* vehicle_ai = nullptr;
    int16_t attackers = 0;   // vehicles that have it as their target

    // --- life
    int16_t health = 0;
    int16_t mana = 0;           // vehicles: armour
    int32_t invulnerable = 0;   // not 0: no damage
    int32_t death_tick = 0;     // when it died or was destroyed
    DCB* last_attacker = nullptr;
    DCB* killer = nullptr;
    int32_t killing_ammo = 0;   // ammunition index
    int32_t event_time = 0;     // when peers were last told an event of it, in milliseconds
    uint8_t kill_byte = 0;      // 255 after death
    uint8_t state_byte = 0;     // vehicles: bits 0 and 1 engine and reverse, bit 7 rotor running

    // --- who holds whom
    DCB* carrier = nullptr;   // who carries or launched it; of a round its shooter
    DCB* carried = nullptr;
    DCB* mounted_on = nullptr;   // the vehicle or gun whose seat it takes
    int32_t mount_kind = MOUNT_NONE;
    uint8_t seat = 0;   // seat number as the item counts them, from 1

    // --- weapons
    WeaponSlot* weapon = nullptr;   // in hand; wpn_TakeInHand sets it and weapon_id
    WeaponSlot gun;                 // its own weapon state (items with "EWeap")
    uint8_t weapon_id = 255;        // row of the weapon table, 255 = none
    uint16_t weapon_stat = 0;       // statistics number
    int32_t ammo = 0;               // ammunition index: what it is, or what it launches
    int32_t placed = 0;             // a placed explosive that is armed
    int32_t decoy_value = 0;        // 16.16, what a heat seeker makes of it
    void* decoy = nullptr;          // its entry in the ring of decoys

    // --- how others see it (whole metres; 0 of a filter = none)
    uint16_t heat = 0, radar = 0;
    uint16_t view_range = 0, radar_range = 0;   // from how far vehicles notice it
    uint16_t target_ssn = 0, preferred_ssn = 0;
    uint16_t target_group = 0, preferred_group = 0;
    uint8_t info_mode = 0, info_time = 0;   // target information on the HUD: 1 = own time, in seconds

    // --- zones and takeover points
    int16_t zone_radius = 0;   // whole metres
    uint8_t zone = 0;          // number in the order of points, 0 = not ordered; upper three bits: member
    uint8_t capture_team = 0;
    uint8_t zone_own = 0, zone_others = 0;   // people of its team and of others inside
    Fixed spawn_active = 0;                  // strength: 1.0 and more lets people spawn here

    // --- looks
    GpmModel* model = nullptr;
    GpmModel* husk_model = nullptr;     // shown once DCB_WRECK is set
    GpmModel* pending_husk = nullptr;   // takes husk_model's place when the fade is over
    int32_t husk_fade_delay = 0, husk_fade_start = 0;
    FixedVec center_offset;   // of its bounding sphere, turned by the pose
    Fixed bounds_radius = 0;
    uint32_t hidden_parts = 0;    // bit i: model part i is broken off
    RoomRef rooms[4] = {};        // those that it is in; rooms[0] is 0 out of doors
    uint8_t occluder_kinds = 0;   // buildings: 1 occluders, 2 portals to the outside, 4 joined portals
    uint16_t light = 0;           // handles, 0 = none
    uint16_t shadow = 0;
    uint16_t face = 0;
    ScarRecord* scars = nullptr;
    int32_t scar_tick = 0;
    EffectHandle effect;
    int32_t visibility_countdown = 0;   // ticks until the terrain test runs again

    // --- kinds of things
    int32_t first_fader = -1;   // of its doors: part n moves with fader first_fader + n - 1
    int32_t break_state = 0;    // palms: 0 whole, 1 and 2 broken; a fallen piece: which
    int32_t damage_a = 0, damage_b = 0;
    FixedVec blast_from;   // trees: where the last blast came from
    PowerupState powerup;
};

// Buildings, plants, decorations: nothing beyond the head.
using StaticDcb = DCB;

// Markers (route points, effect markers, zones, spawn markers) and the waypoint markers that players set.
struct MarkerDcb : DCB {
    int32_t wait = 0;   // route points: ticks to stay
    int32_t waypoint_value = 0;
    int16_t completing_event = 0;   // the mission event that completes this waypoint, 0 = none
    bool chained = false;           // completes together with the next one
    bool completed = false;

    char effect_name[32] = {};   // effect markers: what to play ...
    int32_t effect_key = 0;      // ... and the number that starts it

    int32_t location = -1;       // location markers: index among the location names
    uint8_t derived_order = 0;   // vehicle markers: nearness to the front
    DCB* sender = nullptr;       // player-set waypoints
    int32_t label = 0;           // not 0: `name` is drawn above it
};
