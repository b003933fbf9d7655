#include "audio/sources/rain.h"
#include "audio/game/listener.h"
#include "audio/game/loops.h"
#include "audio/game/named.h"
#include "combat/rounds/traces/hittest.h"
#include "game/ticks.h"
#include "world/env/environment.h"
#include "world/objects/dcb/dcb.h"
#include "worldrender/effects/weather/weather.h"
#include <algorithm>
#include <cmath>

static constexpr int CHANGE_TICKS = TICKS_PER_SECOND / 2;   // from silence to a storm
static constexpr Fixed ROOF_HEIGHT_MOST = 30 * FIXED_ONE;   // above the ear
static constexpr Fixed UNDER_ROOF = FIXED_ONE * 2 / 5;      // 8 dB softer
static constexpr Fixed ASIDE = 8 * FIXED_ONE;

static DCB sky;   // owns both loops: the player's own would both come from ahead

static struct {
    Fixed loudness = 0;   // up to 1.0
    int32_t tick = 0;
} rain;

void snd_ResetRain() { rain = {}; }

static Fixed LoudnessHere() {
    if (envState.Rain.current <= 0 || weather_GetSetting().kind == WEATHER_SNOW) return 0;
    FixedVec ear = snd_Listener.position, above = ear + FixedVec{0, 0, ROOF_HEIGHT_MOST};
    Fixed share = rounds_HitTestSegment(/*ignored=*/nullptr, ear, &above) ? UNDER_ROOF : FIXED_ONE;
    return math_Mul(std::min(envState.Rain.current, FIXED_ONE), share);
}

void snd_LoopRain() {
    Fixed most = FIXED_ONE / CHANGE_TICKS * std::clamp(game_WorldTicks - rain.tick, 0, CHANGE_TICKS);
    rain.tick = game_WorldTicks;
    rain.loudness += std::clamp(LoudnessHere() - rain.loudness, -most, most);
    // What is heard goes with the square of the volume.
    int volume = static_cast<int>(LOOP_VOLUME_FULL * std::sqrt(math_ToFloat(rain.loudness)));

    auto loop = [volume](SndTrigSet* set, Angle from, int key) {
        FixedVec place = math_PointAhead({snd_Listener.position, snd_Listener.heading + from}, ASIDE);
        snd_LoopObjectSound(&sky, set, place, key, /*holdTicks=*/0, LOOP_PITCH_UNCHANGED, volume,
                            &snd_Listener.velocity, /*divisor=*/0);
    };
    loop(snd_Named.lpnv_rain_l, ANGLE_QUARTER, 0);
    loop(snd_Named.lpnv_rain_r, -ANGLE_QUARTER, 1);
}
