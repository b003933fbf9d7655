// How a vehicle stands: on its wheels and their springs, on its roof, or not at all.
#pragma once
#include "vehicles/physics/cores/frame.h"

bool core_HasTraction(const CoreTick* tick);
bool core_HoldsOn(const CoreTick* tick);   // light enough for a single wheel or skid to hold it
void core_Right(CoreTick* tick);           // back on its wheels
void core_TurnOver(CoreTick* tick);
void core_RestOnBody(CoreTick* tick);
void core_Park(CoreTick* tick);   // all that a vehicle at rest does

// --- Between air and ground

using TumbleStart = void (*)(VehicleDcb* vehicle, const bool touches[4], const FixedMatrix& body);

// The wheels let go of a vehicle that tips over in the air or falls fast. `heedsHost`: also of one that the host has
// called overturned.
void core_TestTipping(CoreTick* tick, bool heedsHost);
void core_TakeOff(CoreTick* tick);   // nothing touches
// One that comes down on its roof bounces until it is slow. False: it stays.
bool core_BounceOff(CoreTick* tick, Fixed most);
void core_Land(CoreTick* tick, const Corners& corners, Fixed mostBounce, TumbleStart start);   // a wheel touches
void core_LandOnBody(CoreTick* tick, Fixed mostBounce);                                        // only the body does
// On clients: the host says that it has tipped over, or has not spoken yet.
void core_FollowTumble(CoreTick* tick, const Corners& corners, TumbleStart start);
void core_WaitForHost(CoreTick* tick);

// --- Springs

void core_ClampSprings(ItemDef* item);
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
