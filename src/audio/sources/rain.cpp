#include "audio/sources/rain.h"
#include "audio/game/listener.h"
#include "audio/game/loops.h"
#include "audio/game/named.h"
#include "world/env/environment.h"
#include "world/objects/dcb/dcb.h"
#include "worldrender/effects/weather/weather.h"
#include <algorithm>
#include <cmath>

static constexpr Fixed ASIDE = 8 * FIXED_ONE, ABOVE = 6 * FIXED_ONE;   // a roof is in the way

static DCB sky;   // owns both loops; the player's own would both come from ahead

// The gain goes with the square of the volume, and so with the rain.
static int Volume() {
    if (weather_GetSetting().kind == WEATHER_SNOW) return 0;
    Fixed rain = std::clamp(envState.Rain.current, 0, FIXED_ONE);
    return static_cast<int>(LOOP_VOLUME_FULL * std::sqrt(math_ToFloat(rain)));
}

void snd_LoopRain() {
    const struct {
        SndTrigSet* set;
        Angle from;
    } SIDES[] = {{snd_Named.lpnv_rain_l, ANGLE_QUARTER}, {snd_Named.lpnv_rain_r, -ANGLE_QUARTER}};
    int key = 0, volume = Volume();
    for (const auto& [set, from] : SIDES) {
        FixedVec place = math_PointAhead({snd_Listener.position, snd_Listener.heading + from}, ASIDE);
        place.z += ABOVE;
        snd_LoopObjectSound(&sky, set, place, key++, /*holdTicks=*/0, LOOP_PITCH_UNCHANGED, volume,
                            &snd_Listener.velocity, /*divisor=*/0);
    }
}
