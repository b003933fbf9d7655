// Keywords that change light and weather. They send a value on its way; the environment's tick moves it.
#include "game/ticks.h"
#include "missions/wac/keywords/handlers.h"
#include "missions/wac/program.h"
#include "world/env/daytime.h"
#include "worldrender/effects/weather/weather.h"
#include <algorithm>

static int32_t Ticks(int32_t seconds) { return std::max(seconds * TICKS_PER_SECOND, 1); }

static int32_t Send(EnvParam* param, int64_t target, int32_t ticks) {
    param->target = static_cast<int32_t>(target);
    param->maxStep = static_cast<int32_t>(std::abs(target - param->current + ticks / 2) / ticks);
    return 0;
}

static uint32_t Colour(int32_t red, int32_t green, int32_t blue) {
    return static_cast<uint32_t>(red * 0x10000 + green * 0x100 + blue);
}

int32_t wac_FadeColourTo(EnvColour* colour, int32_t red, int32_t green, int32_t blue) {
    colour->target = Colour(red, green, blue);
    env_RampColour(colour, wac_Values.colour_ticks);
    return 0;
}

int32_t wac_SetLightning(int32_t red, int32_t green, int32_t blue) {
    envState.lightningColour = Colour(red, green, blue);
    return 0;
}

int32_t wac_SetViewAngle(int32_t degrees) {
    static constexpr int32_t NARROWEST = 1, WIDEST = 170;   // beyond, there is no picture
    envState.FOV.target = std::clamp(degrees, NARROWEST, WIDEST) * FIXED_ONE;
    return 0;
}

static Fixed FogDistance(Fixed distance) {
    static constexpr Fixed NEAREST = 2 * FIXED_ONE;
    return std::max(std::min(distance, envState.fogLimit), NEAREST);
}

int32_t wac_SetFogDistance(Fixed distance) { return Send(&envState.FogDist, FogDistance(distance), /*ticks=*/1); }
int32_t wac_MoveFog(Fixed distance, int32_t seconds) {
    return Send(&envState.FogDist, FogDistance(distance), Ticks(seconds));
}

static int64_t Share(int32_t percent) { return int64_t{std::clamp(percent, 0, 100)} * FIXED_ONE / 100; }

static int32_t Fall(int32_t share, int32_t seconds, WeatherKind kind) {
    weather_SetKind(kind);
    return Send(&envState.Rain, Share(share), Ticks(seconds));
}
int32_t wac_Rain(int32_t share, int32_t seconds) { return Fall(share, seconds, WEATHER_RAIN); }
int32_t wac_Snow(int32_t share, int32_t seconds) { return Fall(share, seconds, WEATHER_SNOW); }
int32_t wac_SetOvercast(int32_t share, int32_t seconds) {
    return Send(&envState.Overcast, Share(share), Ticks(seconds));
}
int32_t wac_FadeSun(int32_t share, int32_t seconds) {
    return Send(&envState.SunFade, int64_t{std::clamp(share, 0, 100)} * FIXED_ONE, Ticks(seconds));
}
