// Ammunition: what a shot, a grenade, a rocket, a mine or a blast is. "ammo.def" is read at every new mission, before
// the weapons that fire it; its grammar stands in ammofile.cpp. Definitions keep their index for the whole mission.
// The first definition is the neutral one: what others leave out, and whatever names an unknown round, comes from it.
//
// Units, unless a field says otherwise: lengths 16.16 metres, speeds whole metres a second, angles binary, times ticks.
#pragma once
#include "core/math/fixed.h"
#include <map>
#include <string>
#include <string_view>

struct SndTrigSet;

inline constexpr int AMMO_MOST = 256;

enum AmmoFlag : uint32_t {
    AMMO_IGNORE_DAMAGE = 0x1,
    AMMO_IGNORE = 0x2,
    AMMO_SHRAPNEL = 0x4,
    AMMO_SILENCED = 0x8,
    AMMO_WATER = 0x10,
    AMMO_DETONATES_SATCHELS = 0x20,
    AMMO_NO_SMOKE = 0x40,
    AMMO_NO_COLLIDE = 0x80,
    AMMO_NO_GRAVITY = 0x100,
    AMMO_HAS_ITEM = 0x200,
    AMMO_INSTANT_KILL_ZONE = 0x400,
    AMMO_OWNER_IMMUNE = 0x800,
    AMMO_OWN_MOVE = 0x2000,
    AMMO_NO_AGE = 0x4000,
    AMMO_FORCE_TRACER = 0x8000,
    AMMO_SHOTGUN = 0x10000,
    AMMO_CLAYMORE = 0x20000,
    AMMO_INTERNAL = 0x40000,
    AMMO_NO_O_ITEMS = 0x80000,
    AMMO_NO_M_ITEMS = 0x100000,
    AMMO_NO_D_ITEMS = 0x200000,
    AMMO_PRIORITY = 0x800000,
    AMMO_CLIP_WATER = 0x1000000,
    AMMO_DESIGNATE_TARGET = 0x2000000,
    AMMO_IGNORE_FOLIAGE = 0x4000000,
    AMMO_LAWR = 0x8000000,
    AMMO_GRENADE = 0x10000000,
    AMMO_CLIP_WATER_EFFECT = 0x20000000,
};

enum KillZone : int16_t {
    KZ_NONE,
    KZ_KNIFE,
    KZ_STANDARD,
    KZ_MEDIC,
    KZ_RADIUS_BLAST,
    KZ_C4,
    KZ_BULLETS,
    KZ_SLASH,
};

// What a round does where it is, or what it hits. From "dirt" on the order is that of the ground's surface types.
enum EffectTag : int {
    TAG_MOVE = 1,
    TAG_PLAYER,
    TAG_ZIP,
    TAG_OBJECT,
    TAG_DIRT,
    TAG_WATER = 11,
    TAG_FLESH = 23,
    TAG_BODY_ARMOR,
    TAG_WATER_DEEP = 25,
    TAG_WATER_SHALLOW,
    TAG_WATER_SURFACE,
    EFFECT_TAGS,
};
constexpr int ammo_TagOf(int surface) { return surface + TAG_OBJECT; }   // of a SurfaceType

struct AmmoEffect {
    int particle = 0;   // stock effect
    SndTrigSet* sound = nullptr;
};

struct AmmoDef {
    std::string name;   // 31 characters
    uint32_t flags = 0;

    // --- flight
    int velocity = -1;   // -1, here and below: the first definition's
    int max_age = -1, arm_age = 0;
    Fixed drag = FIXED_ONE, bullet_radius = 0;
    Fixed error = 0;               // degrees
    int min_stable_velocity = 0;   // below it the round tumbles ...
    Fixed tumble_error = 0;        // ... and strays
    int weight_in_grains = 0;
    int spread_count = 0;         // rounds a shot
    std::string not_armed_ammo;   // what it is until it is armed; 34 characters

    // --- guidance
    Angle turnrate_maxpit = -1, turnrate_maxyaw = -1;   // a tick
    Angle boresight_maxang = -1;                        // the seeker's cone
    Angle climb_angle = 0;
    int climb_time = 0;
    int heat_det_range = 0, radar_det_range = 0;   // whole metres

    // --- damage
    int min_damage = 0, max_damage = 0;
    int penetration_impact = 0, penetration_kz = 0;
    int armor_density[3] = {};
    KillZone kz_type = KZ_NONE;
    int kz_damage = 0;
    Fixed kz_minradius = 0, kz_maxradius = 0;
    Angle kz_pieslice = INT32_MAX;   // half the opening
    int kz_physics = 0, secondary_anim = 0;
    int fragments = 0;   // splinters that its blast throws, of the ammunition "FRAGMENT"
    int recoil[3] = {24, 24, 24};

    // --- looks
    int friendly_tracer_item = 0, foe_tracer_item = 0;   // item definitions, 0 = none
    int tracer_colour_friend = 0, tracer_colour_foe = 0;
    int tracer_rate = 0;
    int launch_effect = 0, secondary_effect = 0, trail_effect = 0;   // stock effects
    int scorch_id = 0, scar_type = 0;
    bool launch_light = false;
    int launch_light_colour = 0;   // these are 0xRRGGBB
    Fixed move_light_radius = 0, impact_light_radius = 0;
    int move_light_colour = 0, impact_light_colour = 0;
    int impact_light_ticks = 0;

    // --- sounds
    SndTrigSet* launch_sound = nullptr;
    SndTrigSet* kz_sound = nullptr;
    Fixed whiz_range = 0;   // how far it is heard on its way
    int doppler_div = 0;

    std::map<int, AmmoEffect> effects;   // by tag; what is missing is the first definition's
};

// False when there is no such file: then the one neutral definition is there.
bool ammo_LoadFile(std::string_view name);
void ammo_ParseText(std::string_view text, std::string_view name);   // for tests and tools
void ammo_FreeAll();

int ammo_GetCount();
AmmoDef* ammo_GetDef(int index);              // an unknown index gives the first
int ammo_FindByName(std::string_view name);   // in any case; 0 when there is none
uint32_t ammo_ComputeDefCrc(int index);       // the same wherever the same "ammo.def" was read
AmmoEffect ammo_GetEffect(const AmmoDef& ammo, int tag);
SndTrigSet* ammo_GetDirtSound(int index);
