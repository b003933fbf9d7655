#include "world/objects/classes/ctrlreg.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/math/fixed.h"
#include "core/text/names.h"
#include "game/role.h"
#include "game/ticks.h"
#include "vehicles/ai/record.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include <array>
#include <cstdio>

ControlRegister ctrlreg_Values[CONTROL_REGISTERS];

// Fixed numbers: lights, husks, the sun and the team colour write theirs without looking for the name.
struct NamedRegister {
    int number;
    const char* name;
    int32_t kind = 0;
};
static constexpr NamedRegister NAMED[] = {
    {REG_NONE, "NONE"},
    {REG_HELO_ROTOR, "HELO_ROTOR"},
    {REG_HELO_TAILROTOR, "HELO_TAILROTOR"},
    {REG_FLICKER, "FLICKER"},
    {REG_SWING, "SWING"},
    {REG_HELO_GEAR, "HELO_GEAR"},
    {REG_HELO_GUNYAW, "HELO_GUNYAW"},
    {REG_HELO_GUNPITCH, "HELO_GUNPITCH"},
    {REG_VEHICLE_WHEELS, "VEHICLE_WHEELS"},
    {REG_VEHICLE_STEERING, "VEHICLE_STEERING"},
    {REG_VEHICLE_SPEED, "VEHICLE_SPEED"},
    {REG_VEHICLE_TIRE00, "VEHICLE_TIRE00"},
    {REG_VEHICLE_TIRE00 + 1, "VEHICLE_TIRE01"},
    {REG_VEHICLE_TIRE00 + 2, "VEHICLE_TIRE02"},
    {REG_VEHICLE_TIRE00 + 3, "VEHICLE_TIRE03"},
    {REG_VEHICLE_TIRE00 + 4, "VEHICLE_TIRE04"},
    {REG_VEHICLE_TIRE00 + 5, "VEHICLE_TIRE05"},
    {REG_VEHICLE_GUNYAW, "VEHICLE_GUNYAW"},
    {REG_VEHICLE_GUNPITCH, "VEHICLE_GUNPITCH"},
    {REG_TRACER_SCALE, "TRACER_SCALE"},
    {REG_TRACER_WIDTH, "TRACER_WIDTH"},
    {REG_TEX_CAMO1, "TEX_CAMO1", 1},
    {REG_TEX_CAMO1 + 1, "TEX_CAMO2", 1},
    {REG_TEX_CAMO1 + 2, "TEX_CAMO3", 1},
    {REG_HUD_HEALTH, "HUD_HEALTH"},
    {REG_HUD_MANA, "HUD_MANA"},
    {REG_HEAT_GLOW, "HEAT_GLOW"},
    {REG_VEHICLE_TRACK_L, "VEHICLE_TRACK_L"},
    {REG_VEHICLE_TRACK_R, "VEHICLE_TRACK_R"},
    {REG_UPL_INTENSITY, "UPL_INTENSITY"},
    {REG_LIGHTSWITCH0, "LIGHTSWITCH0"},
    {REG_LIGHTSWITCH0 + 1, "LIGHTSWITCH1"},
    {REG_LIGHTSWITCH0 + 2, "LIGHTSWITCH2"},
    {REG_LIGHTSWITCH0 + 3, "LIGHTSWITCH3"},
    {REG_HUSK_FADE, "HUSK_FADE"},
    {REG_HUSK_FADE + 1, "HUSK_FADE0"},
    {REG_HUSK_FADE + 2, "HUSK_FADE1"},
    {REG_HUSK_FADE + 3, "HUSK_FADE2"},
    {REG_HUSK_FADE + 4, "HUSK_FADE3"},
    {REG_HUSK_FADE + 5, "HUSK_FADE4"},
    {REG_TEAM, "TEAM", 1},
};
static constexpr int LAST_NAMED = 127;

// The registers between the named ones are free for weapons and models to agree on: "REG040".
using NameTable = std::array<char[32], CONTROL_REGISTERS>;
static const NameTable& Names() {
    static const NameTable table = [] {
        NameTable names{};
        for (int i = 0; i <= LAST_NAMED; ++i) std::snprintf(names[static_cast<size_t>(i)], 32, "REG%03i", i);
        for (const NamedRegister& named : NAMED) {
            std::snprintf(names[static_cast<size_t>(named.number)], 32, "%s", named.name);
            ctrlreg_Values[named.number].kind = named.kind;
        }
        return names;
    }();
    return table;
}

const char* ctrlreg_GetName(int number) {
    return number < 0 || number >= CONTROL_REGISTERS ? "" : Names()[static_cast<size_t>(number)];
}

int ctrlreg_FindByName(std::string_view name) {
    for (int i = 0; i <= LAST_NAMED; ++i)
        if (name_Same(ctrlreg_GetName(i), name)) return i;
    return 0;
}

// Where the turret of a hull points, clockwise: as its crew aims it, or as the player turns it.
static void SetTurretRegisters(const DCB* object) {
    const VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (!vehicle || !vehicle->vehicle_ai) return;
    const AiVehicleRecord& record = *vehicle->vehicle_ai;
    bool isPlayers = vehicle->driver && vehicle->driver->flags & DCB_PLAYER;
    Angle yaw = isPlayers ? -vehicle->turret_yaw : record.turret_pose.yaw;
    Angle players = record.flies ? vehicle->gun_pitch : vehicle->turret_pitch;
    Angle pitch = isPlayers ? players : record.turret_pose.pitch;
    ctrlreg_Set(record.flies ? REG_HELO_GUNYAW : REG_VEHICLE_GUNYAW, yaw >> 16);
    ctrlreg_Set(record.flies ? REG_HELO_GUNPITCH : REG_VEHICLE_GUNPITCH, pitch >> 16);
}

void ctrlreg_SetVehicleRegisters(DCB* object) {
    SetTurretRegisters(object);
    // Where a thing stands decides its phase, so that a row of lamps does not move as one.
    uint32_t hash = static_cast<uint32_t>(object->pose.position.x >> 12) * 2654435761u ^
                    static_cast<uint32_t>(object->pose.position.y >> 12) * 2246822519u;
    auto tick = static_cast<uint32_t>(std::max(game_WorldTicks - 1, 0));   // a frame shows the last finished tick
    uint32_t noise = ((tick >> 1) + hash) * 3266489917u;
    ctrlreg_Set(REG_FLICKER, static_cast<int32_t>(0x8000 + ((noise ^ noise >> 15) & 0x7FFF)));
    ctrlreg_Set(REG_SWING, 0x8000 + math_Sin(static_cast<Angle>(hash + tick * 0x1000000u)) / 128);
}

// The readouts, in 16.16, so that an eighth of a small difference still moves them.
static struct { Fixed health = 0, mana = 0; } smooth;

void ctrlreg_SmoothPlayerHealth() {
    if (!player_Local) {
        smooth = {};
        return;
    }
    auto approach = [](Fixed* value, int target) {
        int64_t difference = int64_t{target} * FIXED_ONE - *value;
        *value = static_cast<Fixed>(*value + (difference + (difference > 0 ? 7 : -7)) / 8);
    };
    approach(&smooth.health, player_Local->health);
    approach(&smooth.mana, player_Local->mana);
}

void ctrlreg_SetHudHealth() {
    auto share = [](Fixed value, int most) { return most > 0 ? value / most : 0; };
    ctrlreg_Set(REG_HUD_HEALTH, share(smooth.health, player_Local ? dcb_GetMaxHealth(player_Local) : 0));
    ctrlreg_Set(REG_HUD_MANA, share(smooth.mana, ammoclass_max_carry[CLASS_MANA]));
}
