// What a vehicle runs into: obstacles, other vehicles, hard ground and water, and the harm that they do.
#pragma once
#include "vehicles/physics/cores/frame.h"

// Steep ground and obstacles take speed. Gives the speed of the impact, -1 without one.
Fixed core_SlowDown(CoreTick* tick);
// The impact's noise, and what a lighter vehicle gets of it.
void core_Crash(CoreTick* tick, Fixed impact, int points);
void core_PushOut(CoreTick* tick, int points, bool wheelsAlways);

bool core_CanBeHurt(const CoreTick* tick);
void core_Destroy(VehicleDcb* vehicle);   // nobody is credited
void core_Hurt(VehicleDcb* vehicle, double damage);
double core_CrashDamage(const CoreTick* tick);
bool core_HitsFast(const CoreTick* tick, Fixed impact);   // and has come far in this tick
void core_HurtByCrash(CoreTick* tick, Fixed impact);
// After a long drop: the speed of the fall, 0 when it does no harm.
Fixed core_LandHard(CoreTick* tick, int points, int wheels);
double core_LandingDamage(const CoreTick* tick, Fixed speed);
// A very long fall onto one of the three probes from `roof` on destroys it.
void core_LandOnRoof(CoreTick* tick, int roof, int wheels);

// In the water or out of it, by the height of what it stands on; `points` of its probes stand there.
void core_MeetWater(CoreTick* tick, Fixed mean, int points, bool hasSpray);
void core_MeetWaterOnWheels(CoreTick* tick, MoveKind kind, bool hasSpray);

// Smoke, and fire once its health is no higher than `fireBelow`.
void core_Ignite(CoreTick* tick, FixedVec at, int fire, int fireBelow);
void core_Burn(CoreTick* tick, FixedVec at, int fire, int fireBelow);   // ... until "criticaldrain", where both end
void core_BurnDown(CoreTick* tick);                                     // the host takes its health
void core_BurnWreck(CoreTick* tick, int fire, int fireBelow);           // all of it, when it is one
void core_StopSmoke(VehicleDcb* vehicle);                               // of a wreck that has burnt out
