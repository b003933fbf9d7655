#include "worldrender/effects/weather/weather.h"
#include "combat/rounds/traces/hittest.h"
#include "core/math/random.h"
#include "world/env/environment.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/weather/drops.h"
#include <algorithm>
#include <cmath>
#include <numbers>

Weather weather_State;

static constexpr Fixed BOX_WIDTH = 32 * FIXED_ONE, BOX_HEIGHT = 16 * FIXED_ONE;   // powers of two
static constexpr Fixed RAIN_FALL = 0x3000, SNOW_FALL = 0x800;                     // a tick
static constexpr Fixed LEAST_AMOUNT = 49;

void weather_Clear() { weather_State = {}; }

void weather_Reset() {
    weather_Clear();
    weather_Scatter();
}

void weather_Scatter() {
    auto within = [](Fixed size) { return static_cast<Fixed>(math_RandomB()) * (size >> 16); };
    for (WeatherDrop& drop : weather_State.drops)
        drop.position = {within(BOX_WIDTH), within(BOX_WIDTH), within(BOX_HEIGHT)};
}

void weather_SetKind(int kind) { weather_State.kind = kind; }

// --- Wind

static Angle HeadingOfBearing(int degrees) { return static_cast<Angle>((90 - int64_t{degrees}) * 65536 / 360 * 65536); }

static void Blow(Angle towards, int kilometresPerHour) {
    constexpr int64_t TICKS_PER_HOUR = 65 * 3600;
    int64_t step = int64_t{kilometresPerHour} * 1000 * FIXED_ONE / TICKS_PER_HOUR;
    double radians = towards * std::numbers::pi / 2147483648.0;
    auto share = [step](double part) {
        return static_cast<Fixed>(static_cast<int64_t>(part * MATRIX_ONE) * step >> 22);
    };
    weather_State.wind = {share(std::cos(radians)), share(std::sin(radians)), 0};
    weather_State.wind_heading = towards;
    weather_State.wind_speed = kilometresPerHour;
}

int weather_GetWindSpeed() { return weather_State.wind_speed; }
void weather_SetWindSpeed(int kilometresPerHour) { Blow(weather_State.wind_heading, kilometresPerHour); }

void weather_SetWind(int fromDegrees, int kilometresPerHour) {
    Blow(HeadingOfBearing(fromDegrees) - ANGLE_QUARTER - ANGLE_QUARTER, kilometresPerHour);
}

void weather_RandomWind() {
    Angle towards = HeadingOfBearing(math_Mul(static_cast<Fixed>(math_Random()), 360));
    Blow(towards, static_cast<int>(math_Random() >> 11));
}

WeatherSetting weather_GetSetting() {
    return {weather_State.kind, weather_State.wind_heading, weather_State.wind_speed};
}
void weather_Apply(const WeatherSetting& setting) {
    weather_SetKind(setting.kind);
    Blow(setting.wind_heading, setting.wind_speed);
}

FixedVec weather_GetWind() { return weather_State.wind; }

// --- Drops

void weather_Tick() {
    if (envState.Rain.current < LEAST_AMOUNT) return;
    Fixed fall = weather_State.kind == WEATHER_SNOW ? SNOW_FALL : RAIN_FALL;
    for (WeatherDrop& drop : weather_State.drops) drop.position.z -= fall;
    weather_State.fallen -= fall;
}

static Fixed FindStopHeight(Fixed x, Fixed y) {
    constexpr Fixed ABOVE_ALL_ROOFS = 200 * FIXED_ONE;
    Fixed ground = std::max(polytrn_GetGroundHeight(x, y), envState.waterLevel);
    FixedVec end{x, y, ground};
    rounds_HitTestSegment(/*ignored=*/nullptr, {x, y, ground + ABOVE_ALL_ROOFS}, &end);
    return std::max(end.z, ground);
}

std::span<const WeatherDrop> weather_Wrap(FixedVec camera) {
    int count = std::min(math_Mul(envState.Rain.current, WEATHER_DROPS), WEATHER_DROPS);
    if (envState.Rain.current < LEAST_AMOUNT || count < 2) return {};
    auto wrapped = [](Fixed value, Fixed middle, Fixed size) {
        Fixed low = middle - size / 2;
        return low + ((value - low) & (size - 1));
    };
    std::span active(weather_State.drops, static_cast<size_t>(count));
    for (WeatherDrop& drop : active) {
        FixedVec was = drop.position;
        drop.position = {wrapped(was.x, camera.x, BOX_WIDTH), wrapped(was.y, camera.y, BOX_WIDTH),
                         wrapped(was.z, camera.z, BOX_HEIGHT)};
        if (drop.position != was) drop.stop = FindStopHeight(drop.position.x, drop.position.y);
    }
    return active;
}
