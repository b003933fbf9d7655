// Item definitions: the types of things. "items.def" lists them (its grammar stands in itemfile.cpp); weapons add
// their pickups. A definition keeps its index for the whole program, and objects refer to it by that index.
#pragma once
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/vehicledcb.h"
#include <deque>
#include <string_view>

struct DebrisType;
struct GMaterial;
struct SndTrigSet;
struct SoundProfile;
struct VehicleHudInfo;

enum ItemKind : int32_t {
    KIND_VEHICLE = 1,
    KIND_DECORATION = 2,   // and plants
    KIND_PERSON = 3,
    KIND_MARKER = 4,
    KIND_BUILDING = 5,
    KIND_OBJECT = 6,   // and powerups
    KIND_EFFECT = 8,
};

// The words of the "attrib" line.
enum ItemAttrib : uint32_t {
    ITEM_MOVECB = 0x1,
    ITEM_POWERUP = 0x2,
    ITEM_NO_MOVE_SHOOT = 0x4,
    ITEM_NO_TOOL = 0x8,
    ITEM_SNAP = 0x10,
    ITEM_EWEAP = 0x20,            // carries a weapon state: a gun, or a vehicle that fires
    ITEM_PLAYER_CONTROL = 0x40,   // a player may drive it
    ITEM_DOOR = 0x80,             // has moving parts
    ITEM_NO_TARGET = 0x100,
    ITEM_LANDABLE = 0x200,
    ITEM_MISSILE = 0x400,
    ITEM_TIRE = 0x800,
    ITEM_FAST_ROPE = 0x1000,
    ITEM_TAKEABLE = 0x2000,
    ITEM_EASY = 0x4000,
    ITEM_SD = 0x8000,             // the objective of search and destroy
    ITEM_4TEAM = 0x10000,         // exists only in games of four teams
    ITEM_CHANGE_TEAM = 0x20000,   // can be taken over
    ITEM_SPAWN_POINT = 0x40000,
    ITEM_ARMORY = 0x80000,
    ITEM_AIDATA = 0x100000,   // its objects have AI records, and names that peers learn
    ITEM_LEAVE_CORPSE = 0x400000,
    ITEM_NO_DISMEMBER = 0x800000,
    ITEM_NO_WEAPON = 0x1000000,
    ITEM_REFLECT = 0x2000000,
    ITEM_NO_SHADOW = 0x4000000,
    ITEM_CONCAVE = 0x8000000,
    ITEM_NO_SCAR = 0x10000000,
    ITEM_NO_HUD = 0x20000000,   // no blip on the map
    ITEM_NO_DIE = 0x40000000,
};
enum ItemAttrib2 : uint32_t {
    ITEM2_VEHICLE_BAY = 0x1,
    ITEM2_AUTO_INHERIT_TEAM = 0x2,
    ITEM2_VEHICLE_SPAWN = 0x4,   // a marker at which vehicles come back
    ITEM2_DYNAMIC_SHADOW = 0x10,
    ITEM2_STATIC_SHADOW = 0x20,
    ITEM2_TUNNEL_PIECE = 0x40,
    ITEM2_USE_VK = 0x80,
    ITEM2_STATIC_DEATH = 0x100,
    ITEM2_ON_TURRET = 0x400,
    ITEM2_HAS_TURRET = 0x800,   // its objects carry a second weapon state
    ITEM2_IS_TURRET = 0x1000,
    ITEM2_FARP = 0x2000,   // vehicles are rearmed here
    ITEM2_LAND_MINE = 0x4000,
};

// An effect at some of the model's userpoints: bit i of the mask stands for userpoint i, up to 16.
struct ItemEffect {
    char effect[32] = {}, effect2[32] = {};
    char point[16] = {};
    int32_t number = 0, number2 = 0;   // stock effects, 0 = none; resolved at mission start
    uint16_t mask = 0;                 // likewise
};

// A thing that comes with every object of the item: a gun on its mount, a crate in a truck.
struct ItemAttachment {
    int32_t item_id = 0;   // 0: the slot is not used
    char point[16] = {};
    int32_t point_number = 0;   // 1-based, resolved with the model
};

struct SeatLimits {
    Angle yaw_up = 0, yaw_down = 0, pitch_up = 0, pitch_down = 0;   // all 0: the weapon's own
};

inline constexpr int ITEM_EMITTERS = 5;   // dust, then four that run
inline constexpr int ITEM_ATTACHMENTS = 4;
inline constexpr int ITEM_LOOPS = 7;

inline constexpr int EFFECT_POINTS = 16;   // an effect's point must be among its model's first so many

struct ItemDef {
    // --- identity
    int32_t id = 0;   // what missions, saves and peers call it
    char name[32] = {};
    int32_t kind = 0;          // ItemKind
    uint32_t attrib = 0;       // ItemAttrib
    uint32_t attrib2 = 0;      // ItemAttrib2
    uint8_t unit_type = 0;     // 1 and 2 land, 3 helicopter, 4 plane, 5 to 8 boats, 10 and 12 land, 11 bridge
    uint8_t person_type = 0;   // of people; 0: peers are not told of them
    int16_t points = 0;        // score

    // --- what it does (see classes.h)
    char class_tag[9] = {};
    char move_function[9] = {};
    char render_function[5] = {};
    char category[12] = {};   // how saves keep it
    const ObjectClass* object_class = nullptr;
    MotionFunction move = nullptr;
    SaveHandler save = nullptr;
    void (*initialise)(DCB* object) = nullptr;
    DrawFunction draw = nullptr;
    PoseFunction pose = nullptr;

    // --- health
    int16_t hp = 0;   // 0: cannot be hurt
    int16_t armor = 0;
    int16_t criticalhp = 0, criticaldrain = 0;
    int16_t impact_armor = 0, blast_armor = 0;    // classes; -1 immune
    float occupant_share = 0, occupant_cap = 0;   // damage that occupants take off the vehicle
    uint8_t destruction_kind = 0;
    float kz = 0;   // size of its blast, 0 = its radius
    Fixed explosion_radius = 0;
    bool respawns = false;
    uint16_t heat = 0, radar = 0;                       // whole metres; radar 0 = seen at any distance
    uint16_t view_range = 65535, radar_range = 65535;   // from how far vehicles notice it

    // --- looks
    char model_names[4][16] = {};   // whole, husk, burnt husk, and the one that other eyes see
    GpmModel* models[4] = {};
    bool enabled = false;   // the models are loaded
    Fixed scale = 0;
    char animation_map[16] = {};
    char face[16] = {};
    int32_t husk_swap_at_sec = 0;   // ticks; 0: the husk fades in
    float husk_swap_at = 0;         // ticks when timed, else the fraction at which it takes over
    int32_t destroy_timing[3] = {};
    float light_transfer = 0;
    int32_t first_door = 0, first_subobject = 0;
    char shadow_name[32] = {};   // texture of its blob shadow
    GMaterial* shadow_material = nullptr;
    float shadow_extent[2] = {}, shadow_offset[2] = {};
    VehicleHudInfo* hud = nullptr;   // the HUD's own

    // --- moving parts
    int32_t door_count = 0;
    Fixed door_rate = 0, door_rate2 = 0;   // a tick

    // --- breaking
    float debris_scale = 0;                 // 0 = 1.0
    uint8_t husk_sub_part_types[17] = {};   // debris type of model parts 1 to 16, and of all beyond
    ItemEffect particledeath, particleh2odeath, particlefire, particleother, particlefinale;

    // --- effects while it lives
    ItemEffect emitters[ITEM_EMITTERS];   // "particlefxs", "particlefxw1" to "particlefxw4"
    ItemEffect idle;                      // of powerups

    // --- sound
    char sound_profile[32] = "default";
    char sound_profile_female[32] = "default";
    SoundProfile* profile = nullptr;
    SoundProfile* profile_female = nullptr;
    SndTrigSet** sounds = nullptr;   // the profile's sets, by slot
    SndTrigSet** sounds_female = nullptr;
    char loop_names[ITEM_LOOPS][24] = {};   // override the profile's
    char death_name[24] = {}, door_open_name[24] = {}, door_close_name[24] = {}, break_name[24] = {};
    SndTrigSet* loops[ITEM_LOOPS] = {};
    SndTrigSet* sounddeath = nullptr;
    SndTrigSet* door_open = nullptr;
    SndTrigSet* door_close = nullptr;
    SndTrigSet* break_sound = nullptr;
    int16_t music = 0, reverb = 0;   // while a player stands on it
    int32_t location = 0;            // of a building, for scripts

    // --- seats and guns. Slots as in VehicleDcb::occupants.
    uint8_t seat_kinds[SEATS] = {};    // the digit of the seat's point; 0 = no such seat
    uint8_t seat_points[SEATS] = {};   // 1-based userpoint
    SeatLimits seat_limits[SEATS];
    uint8_t seat_guns[SEATS] = {};
    char gun_weapon[32] = {};
    char weapon_points[12][16] = {};   // "weaprbup" and the others
    uint8_t rotor_parts[4] = {}, aux_parts[4] = {};
    char ai_profile[16] = {};
    bool carries_turrets = false;
    ItemAttachment attachments[ITEM_ATTACHMENTS];

    // --- powerups, bays and markers
    char powerup[16] = {};
    int32_t weapon_id = 255;   // what a weapon pickup gives
    uint32_t vehicles = 0;     // rows of itm_Spawnables that a bay offers or a marker accepts

    // --- physics, in the units of the simulation: see itm_ParsePhysicsKeyword
    int32_t minai = 0, physics = 0, acceleration = 0, deceleration = 0, player_speed = 0, water_speed = 0;
    int32_t slip_speed = 0, max_slope = 0, slip_slope = 0, spring = 0, spring_comp = 20, shock = 4, mass = 5;
    int32_t turnroll = 0, speedpitch = 0, weathervane = 0, top_heavy = 0, torque = 3, climb_speed = 1;
    int32_t turn_rate = 0, turn_rate2 = 0, lean = 5, lean_velocity = 5, pitch = 1, pitch_velocity = 5, bob = 5;
    int32_t tire_slip = 5, hand_brake = 1, flip = 45;

    // --- found once with the model (1-based userpoints, 0 = none)
    bool points_known = false;
    int32_t sound_point = 0, camera_point = 0;
    int32_t target_point = 0, look_point = 0;   // nobody asks for them: one aims at the middle
};

// Index 0 is no item: a record whose item index is 0 is free. Definitions never move.
extern std::deque<ItemDef> itm_Defs;

ItemDef* itm_Get(int index);                 // null for 0 and beyond the last
int itm_FindById(int id);                    // 0: none
int itm_FindByName(std::string_view name);   // -1: none
int itm_NewDef(int id);                      // a fresh definition's index; its id must stay
void itm_Reset();                            // forgets all of them
void itm_BindHandlers(ItemDef* item);        // from its names to the tables of classes.h

// The vehicles that bays offer, in the order of the file.
struct Spawnable {
    int32_t item_id = 0;
    char name[32] = {};
};
inline constexpr int SPAWNABLES_MOST = 32;
extern Spawnable itm_Spawnables[SPAWNABLES_MOST];

void dcb_EnableItemType(int index);   // loads its models and finds its seats, so that objects can be made
void itm_DisableAll();                // at mission end: the models go
void itm_BindSounds();                // at mission start, once the sound profiles are ready
void itm_ClearSoundSets();            // at mission end: so do the sounds

int obj_PoolOfKind(int kind);                       // -1: such items make no objects
bool obj_IsAttrib20NonVehicle(const DCB* object);   // a gun
bool obj_IsVehicle(const DCB* object);
