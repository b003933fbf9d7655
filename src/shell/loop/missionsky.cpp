/*
 * Lays the mission header's water, fog and sun over the environment, and carries the time of day
 * from one mission to the next. main_KeepMissionClock stores it as a mission ends, and
 * main_StartMissionClock uses it up at the next start.
 */
#include "shell/loop/missionsky.h"
#include "game/game.h"
#include "game/role.h"
#include "world/env/daytime.h"
#include "world/objects/mission/tables.h"
#include <algorithm>
#include <optional>

struct KeptClock {
    int32_t time, rate;
};
static std::optional<KeptClock> kept;

static void SetWater(const MissionHeader& header) {
    const uint8_t* c = header.water_color;
    // Black counts as not given, and leaves the environment's colour alone.
    if (c[0] || c[1] || c[2]) env_SetWaterColour(static_cast<uint32_t>(c[0] << 16 | c[1] << 8 | c[2]));
    // A percentage, held at 100: 250 gives 1.0. 0 means not given.
    if (header.water_murk) env_SetWaterMurk(std::min<int>(header.water_murk, 100) * 0.01f);
    // The flag of missions in poor light: the water is half as bright.
    if (header.map_flags & MAP_POOR_AIM) env_SetWaterColour((envState.waterColour >> 1) & 0x7F7F7F);
}

// As in an environment's file, the fog's colour is the horizon's too until that is given one of its own.
static void SetFog(const MissionHeader& header) {
    // The limit wins over the mission's own distance.
    if ((header.map_flags & MAP_FOG_DISTANCE) && header.fog_distance > 0)
        envState.FogDist.base = std::min(header.fog_distance, envState.fogLimit);
    if (!(header.map_flags & MAP_FOG_COLOR)) return;
    uint32_t colour = header.fog_color & 0xFFFFFF;
    envState.Fog.base = envState.SkyFog.base = colour;
    env_FixKeyColour(KEY_FOG, colour);
    env_FixKeyColour(KEY_SKY_FOG, colour);
}

void main_ApplyMissionEnvironment() {
    SetWater(mission_Header);
    SetFog(mission_Header);
    env_SetSunPath(mission_Header.sun_angle, mission_Header.sun_parameter);
}

void main_KeepMissionClock() {
    bool restarts = game_ExitReason == EXIT_RESTART || game_ExitReason == EXIT_RESTART_KEEPING_SCRIPTS;
    bool hostGoesOn = game_ExitReason == EXIT_GAME_OVER && game_Role.network_game && game_Role.host;
    // Emptied first, so that an ending which keeps nothing does not pass on an older clock.
    kept.reset();
    if (cfg_Settings.mptodcontinuity && (restarts || hostGoesOn)) kept = {env_GetTimeOfDay(), env_GetClockRate()};
}

void main_StartMissionClock() {
    env_SetTimeOfDay(kept ? kept->time : mission_Header.time_of_day << 16);
    env_SetDayLength(mission_Header.day_length);
    // Set after the day's length, so that the kept rate has the last word.
    if (kept) env_SetClockRate(kept->rate);
    kept.reset();
}
