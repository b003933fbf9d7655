// One vehicle in one tick, as the physics cores see it: its axes, its probes and what they touch. The steps that the
// cores share are here, in impact.h and in footing.h; each core is one function that reads like the list of its own.
#pragma once
#include "vehicles/physics/body/attitude.h"
#include "vehicles/physics/body/box.h"
#include "vehicles/physics/contacts.h"
#include "vehicles/physics/cores/cores.h"

struct SndTrigSet;

inline constexpr Fixed DRIVABLE = 0x1000;   // the up axis' least height at which wheels can drive
inline constexpr Fixed FALLS_HARD = 0x7000;
inline constexpr int32_t LONG_AIR = 5000;   // `wheel_air` of a drop

struct CoreTick {
    VehicleDcb* vehicle = nullptr;
    ItemDef* item = nullptr;
    VehicleBox box;
    Fixed wheel_r = 0;           // radius of the wheels' spheres, which lie as far inside the wheel box
    Fixed track = 0, base = 0;   // between the wheels' middles: across and along
    FixedMatrix body = {};
    FixedVec forward, left, up;

    ContactProbeSet probes;
    ContactGrade grade = CONTACT_GROUND;
    DCB* hit = nullptr;   // what the first probe ran into
    // How deep each sphere lies in what it touches. `touching` decides whether it does; `rise` is what is left after
    // the vehicle was pushed out, and what the springs let through.
    Fixed touching[PROBES_MOST] = {}, rise[PROBES_MOST] = {};

    bool Touches(int i) const { return touching[i] != 0; }
    bool DiagonalTouches() const { return (Touches(0) && Touches(2)) || (Touches(1) && Touches(3)); }
    bool Has(DcbFlag flag) const { return vehicle->flags & flag; }
};

// --- Rest

// Nothing drives or moves it, and it falls no faster than gravity pulls in a tick. A vehicle that has just been put
// down is not still: it may hang in the air.
bool core_IsStill(const VehicleDcb* vehicle, Fixed fall);
// Most vehicles of a mission, most of the time: the exact test that lets them skip everything else.
bool core_IsParked(const VehicleDcb* vehicle);
bool core_HasWheelAir(const VehicleDcb* vehicle, int wheels = 4);
bool core_AreSpringsStill(const VehicleDcb* vehicle, int wheels);
void core_ClearWheelAir(VehicleDcb* vehicle, int wheels = 4);
void core_Rest(VehicleDcb* vehicle);                        // takes back what gravity did
void core_ForgetPush(VehicleDcb* vehicle);                  // 200 ticks after something moved it
void core_KeepOverturned(VehicleDcb* vehicle, bool keep);   // on the host: clients follow this flag

// --- Contact

void core_Start(CoreTick* tick);                                    // axes, sizes and slopes
void core_SetAxes(CoreTick* tick);                                  // from the pose
void core_AddProbe(CoreTick* tick, FixedVec point, Fixed radius);   // in the vehicle's frame
void core_AddWheelProbes(CoreTick* tick);
void core_AddRoofProbes(CoreTick* tick);
void core_Probe(CoreTick* tick, bool wheelsAlways);                // see contacts.h
ContactGrade core_ProbeAgain(CoreTick* tick, bool wheelsAlways);   // the probes were moved; the tick's result stays

Corners core_GetCorners(const CoreTick* tick);
Depths core_GetDepths(const CoreTick* tick);                      // of four wheels and the roof
bool core_LiesStill(const CoreTick* tick);                        // on its side, or flat on its roof
Fixed core_Deepest(const CoreTick* tick, int first, int count);   // of `rise`; -1 when none touches

// --- Ends

void core_HoldBrake(CoreTick* tick, bool grips);   // keeps the way in which a braking vehicle slides
void core_TipBrakeAxis(VehicleDcb* vehicle);       // ... downhill
void core_StoreAngles(CoreTick* tick, bool yaw);
void core_CountAir(CoreTick* tick);
void core_PlaySound(const VehicleDcb* vehicle, int slot, SndTrigSet* otherwise);   // ProfileSlot
