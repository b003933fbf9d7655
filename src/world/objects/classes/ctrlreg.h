// Control registers: 256 named values that animate models. Whoever draws an object writes its values first; models,
// materials and weapon actions read them by number.
#pragma once
#include "core/log/assert.h"
#include <cstdint>
#include <string_view>

struct DCB;

inline constexpr int CONTROL_REGISTERS = 256;

struct ControlRegister {
    int32_t value = 0;
    int32_t kind = 0;   // 0 a fraction in 16.16, 1 an integer count
};
extern ControlRegister ctrlreg_Values[CONTROL_REGISTERS];

// The names that models use are in ctrlreg.cpp.
enum NamedControlRegister {
    REG_NONE = 0,
    REG_HELO_ROTOR = 1,
    REG_HELO_TAILROTOR = 2,
    REG_FLICKER = 3,
    REG_SWING = 4,
    REG_HELO_GEAR = 5,
    REG_HELO_GUNYAW = 6,
    REG_HELO_GUNPITCH = 7,
    REG_VEHICLE_WHEELS = 8,
    REG_VEHICLE_STEERING = 9,
    REG_VEHICLE_SPEED = 10,
    REG_VEHICLE_TIRE00 = 11,   // to 05
    REG_VEHICLE_GUNYAW = 17,   // these two: 1.0 is a full turn
    REG_VEHICLE_GUNPITCH = 18,
    REG_TRACER_SCALE = 19,
    REG_TRACER_WIDTH = 20,
    REG_TEX_CAMO1 = 21,   // to 3
    REG_HUD_HEALTH = 24,
    REG_HUD_MANA = 25,
    REG_HEAT_GLOW = 26,         // of a weapon's barrel
    REG_VEHICLE_TRACK_L = 27,   // how far the track has run, of a turn that is two metres long
    REG_VEHICLE_TRACK_R = 28,
    REG_UPL_INTENSITY = 32,
    REG_LIGHTSWITCH0 = 33,   // to 3
    REG_HUSK_FADE = 65,      // the whole, then five stages
    REG_TEAM = 92,
};

const char* ctrlreg_GetName(int number);         // empty beyond the last
int ctrlreg_FindByName(std::string_view name);   // 0: unknown

inline void ctrlreg_Set(int number, int32_t value) {
    ASSERT(number >= 0 && number < CONTROL_REGISTERS);
    if (number) ctrlreg_Values[number].value = value;   // 0: the name is unknown
}

// "FLICKER" and "SWING", which differ from object to object, and of a vehicle the registers of its turret.
void ctrlreg_SetVehicleRegisters(DCB* object);
void ctrlreg_SetHudHealth();         // the local player's health and mana, smoothed
void ctrlreg_SmoothPlayerHealth();   // once per world tick
