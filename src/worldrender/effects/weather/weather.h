// Weather: rain and snow in a box that goes with the camera, and the wind, which moves particles but not the drops.
// How much falls is the environment's `Rain`. Reset at a mission's start on every machine: it draws from stream B.
// Safe without a device.
// The game itself does not call weather_SetWind.
#pragma once
#include "core/math/fixed.h"

struct CameraFrustum;

enum WeatherKind : int { WEATHER_RAIN = 0, WEATHER_SNOW = 1 };

void weather_Reset();   // rain, no wind
void weather_Scatter();
void weather_SetKind(int kind);
void weather_SetWind(int fromDegrees, int kilometresPerHour);   // a compass bearing
void weather_RandomWind();                                      // from stream A
// What a saved game keeps of it.
struct WeatherSetting {
    int32_t kind = WEATHER_RAIN;   // WeatherKind
    Angle wind_heading = 0;        // where it blows to
    int32_t wind_speed = 0;        // km/h
};
WeatherSetting weather_GetSetting();
void weather_Apply(const WeatherSetting& setting);
int weather_GetWindSpeed();                         // km/h
void weather_SetWindSpeed(int kilometresPerHour);   // from where it blows now
FixedVec weather_GetWind();                         // metres a tick
void weather_Tick();                                // once per world tick
void weather_Clear();

void weather_LoadGfx();
// Rain slants with the camera's motion since the last call, unless the camera's mode has changed.
void weather_Draw(const CameraFrustum& camera, int cameraMode);
void weather_UnloadGfx();
