// Time of day and weather: moves the environment of environment.h.
// env_Tick runs once per game tick, after the world tick; it needs no picture.
// Scripts set a target in envState and call env_RampColour, or set a parameter's target and maxStep.
#pragma once
#include "core/math/floatmath.h"
#include "world/env/environment.h"

// Mission start, in this order, after the clock is set.
void env_ResetTargets();
void env_StartMission();
void env_SettleWeather();   // after the scripts' first run: no mission begins in the sun if they let it rain at once
void env_OnMissionEnd();
void env_Tick();

void env_SetTimeOfDay(int32_t clock);
inline int32_t env_GetTimeOfDay() { return envState.clock; }
void env_SetClock(int32_t clock);   // also gives the keyframed colours of that time
inline int32_t env_GetClockRate() { return envState.clockRate; }
inline void env_SetClockRate(int32_t rate) { envState.clockRate = rate; }
int32_t env_ClockRate(int minutes);      // per tick, for a day of so many real minutes, 60 at least
int32_t env_SetDayLength(int minutes);   // the same, and 0 stops the clock

// A mission's own sky, over what the environment's files say; env_SetDefaults undoes both.
void env_FixKeyColour(KeyColour which, uint32_t colour);   // the same at every hour and in all weather
// Degrees: the compass bearing at which sun and moon rise, and how far the sun's path leans. 0 is the usual one.
void env_SetSunPath(int bearing, int lean);

// Directions to sun, moon and whichever of them gives the light: unit vectors, in world and in renderer axes.
FixedVec env_GetSunPosition();
FixedVec env_GetMoonPosition();
FixedVec env_GetLightPosition();
Vec3 env_GetSunDirection();
Vec3 env_GetMoonDirection();
Vec3 env_GetLightDirection();

extern int32_t env_AutoGain;                         // 0: a script sets the gain, and the eye does not adapt
void env_RampColour(EnvColour* colour, int ticks);   // to its target
void env_SetLightningFlash(int level);               // 0 to 255

Fixed env_GetFogDistance(bool underwater);
// Where the segment crosses the water level; false, and `out` as it was, when it does not.
bool env_IntersectWaterLevel(const FixedVec& a, const FixedVec& b, FixedVec* out);
