// The steps that the physics cores share, in the order in which they take them. Each core is one function that reads
// like the list of its own.
#pragma once
#include "vehicles/physics/body/attitude.h"
#include "vehicles/physics/body/box.h"
#include "vehicles/physics/contacts.h"
#include "vehicles/physics/cores/cores.h"

struct SndTrigSet;

inline constexpr Fixed DRIVABLE = 0x1000;   // the up axis' least height at which wheels can drive
inline constexpr Fixed FALLS_HARD = 0x7000;
inline constexpr int32_t LONG_AIR = 5000;   // `wheel_air` of a drop

// One vehicle in one tick.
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

void core_StopSmoke(VehicleDcb* vehicle);   // of a wreck that has burnt out
// Nothing drives or moves it, and it falls no faster than gravity pulls in a tick. A vehicle that has just been put
// down is not still: it may hang in the air.
bool core_IsStill(const VehicleDcb* vehicle, Fixed fall);
// Most vehicles of a mission, most of the time: the exact test that lets them skip everything else.
bool core_IsParked(const VehicleDcb* vehicle);
bool core_HasWheelAir(const VehicleDcb* vehicle, int wheels = 4);
void core_ClearWheelAir(VehicleDcb* vehicle, int wheels = 4);
void core_Rest(VehicleDcb* vehicle);                        // takes back what gravity did
void core_ForgetPush(VehicleDcb* vehicle);                  // 200 ticks after something moved it
void core_KeepOverturned(VehicleDcb* vehicle, bool keep);   // on the host: clients follow this flag

void core_Park(CoreTick* tick);   // all that a vehicle at rest does

// --- Contact

void core_ClampSprings(ItemDef* item);
void core_Start(CoreTick* tick);                                    // axes, sizes and slopes
void core_SetAxes(CoreTick* tick);                                  // from the pose
void core_AddProbe(CoreTick* tick, FixedVec point, Fixed radius);   // in the vehicle's frame
void core_AddWheelProbes(CoreTick* tick);
void core_AddRoofProbes(CoreTick* tick);
void core_Probe(CoreTick* tick, bool wheelsAlways);   // see contacts.h

// Steep ground and obstacles take speed. Gives the speed of the impact, -1 without one.
Fixed core_SlowDown(CoreTick* tick);
// The impact's noise, and what a lighter vehicle gets of it.
void core_Crash(CoreTick* tick, Fixed impact, int points);
void core_PushOut(CoreTick* tick, int points, bool wheelsAlways);

bool core_CanBeHurt(const CoreTick* tick);
void core_Destroy(VehicleDcb* vehicle);   // nobody is credited
void core_Hurt(VehicleDcb* vehicle, double damage);
double core_CrashDamage(const CoreTick* tick);
void core_HurtByCrash(CoreTick* tick, Fixed impact);
// After a long drop: the speed of the fall, 0 when it does no harm.
Fixed core_LandHard(CoreTick* tick, int points, int wheels);
double core_LandingDamage(const CoreTick* tick, Fixed speed);

// In the water or out of it, by the height of what it stands on; `points` of its probes stand there.
void core_MeetWater(CoreTick* tick, Fixed mean, int points, bool hasSpray);

void core_MeetWaterOnWheels(CoreTick* tick, MoveKind kind, bool hasSpray);
bool core_HasTraction(const CoreTick* tick);

// --- Corners and wrecks

Corners core_GetCorners(const CoreTick* tick);
void core_Right(CoreTick* tick);   // back on its wheels
void core_TurnOver(CoreTick* tick);
void core_RestOnBody(CoreTick* tick);
// Smoke, and fire once its health is no higher than `fireBelow`; both end at the item's "criticaldrain".
void core_Burn(CoreTick* tick, FixedVec at, int fire, int fireBelow);
void core_BurnDown(CoreTick* tick);   // the host takes its health

// --- Between air and ground

using TumbleStart = void (*)(VehicleDcb* vehicle, const bool touches[4], const FixedMatrix& body);

void core_TakeOff(CoreTick* tick);   // nothing touches
// One that comes down on its roof bounces until it is slow. False: it stays.
bool core_BounceOff(CoreTick* tick, Fixed most);
void core_Land(CoreTick* tick, const Corners& corners, Fixed mostBounce, TumbleStart start);   // a wheel touches
// On clients: the host says that it has tipped over, or has not spoken yet.
void core_FollowTumble(CoreTick* tick, const Corners& corners, TumbleStart start);
void core_WaitForHost(CoreTick* tick);

// --- Springs

void core_MarkDrop(CoreTick* tick, int32_t drop);     // a wheel has been in the air for so long
void core_ReleaseSpring(CoreTick* tick, int wheel);   // in the air

struct SpringRules {
    int wheels = 4;
    int32_t air_step = 0;   // what `wheel_air` grows by in a tick
    bool drops = true;      // a wheel without ground lowers its corner
};
void core_RunSprings(CoreTick* tick, Corners* corners, const SpringRules& rules);   // raises the corners

// The corners give the body's angles and height; `lift` is the height's change while it does not stand on its wheels.
void core_StandOnWheels(CoreTick* tick, const Corners& corners, Fixed lift);
void core_SettleSprings(CoreTick* tick, int wheels);   // at the end of a tick

void core_HoldBrake(CoreTick* tick, bool grips);   // keeps the way in which a braking vehicle slides
void core_TipBrakeAxis(VehicleDcb* vehicle);       // ... downhill
void core_StoreAngles(CoreTick* tick, bool yaw);
void core_CountAir(CoreTick* tick);
Depths core_GetDepths(const CoreTick* tick);                                       // of four wheels and the roof
bool core_LiesStill(const CoreTick* tick);                                         // on its side, or flat on its roof
Fixed core_Deepest(const CoreTick* tick, int first, int count);                    // of `rise`; -1 when none touches
void core_PlaySound(const VehicleDcb* vehicle, int slot, SndTrigSet* otherwise);   // ProfileSlot
