// The drops themselves, for the drawing of the weather and for tests.
#pragma once
#include "core/math/fixed.h"
#include <span>

struct WeatherDrop {
    FixedVec position;
    Fixed stop = 0;   // the height of what it falls on; below it the drop is not drawn
};

inline constexpr int WEATHER_DROPS = 3072;

struct Weather {
    WeatherDrop drops[WEATHER_DROPS];
    int kind = 0;             // WeatherKind
    Angle wind_heading = 0;   // where it blows to
    int wind_speed = 0;       // km/h
    FixedVec wind;            // metres a tick
    Fixed fallen = 0;         // since the last frame; negative
    Fixed shown_fall = 0;     // the last that was not 0: several frames may lie between two ticks
    int camera_mode = -1;     // of the last frame, as is the position
    FixedVec camera;
};
extern Weather weather_State;

// Brings the drops that fall now into the box round the camera, each keeping its place within the box.
std::span<const WeatherDrop> weather_Wrap(FixedVec camera);
