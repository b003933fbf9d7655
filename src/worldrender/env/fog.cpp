#include "worldrender/env/fog.h"
#include "game/role.h"
#include "game/ticks.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/gsys.h"
#include "render/lights/lights.h"
#include "render/objects/light.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/persondcb.h"
#include "worldrender/env/sky/sky.h"
#include <cstdlib>

void env_ApplyFog(bool underwater, bool grey) {
    static int32_t skyHeight = -1;
    EnvState& s = envState;
    gsys_SetColorScale(s.Gain.current);
    light_SetColorScale(s.Gain.current);
    Ghw::SetFogColor(underwater ? s.underwaterColour : grey ? 0x808080 : s.Fog.current);
    gsys_SetFog(0.5f, math_ToFloat(env_GetFogDistance(underwater)), underwater ? int{FOG_TYPE_LINEAR} : s.fogType,
                math_ToFloat(s.Overcast.current));
    Ghw::SetFogMode(0);
    if (player_Local && env_AutoGain && s.blackout == 0) {   // the eye adapts to what it sees
        // What it sees depends on how it has adapted: unless it rests where that is nearly right, it would go on
        // between two levels for ever, and the picture with it.
        constexpr int NEARLY = 1;
        int wanted = render_GetViewExposure(player_Local), now = static_cast<int>(s.Gain.withOverlay & 255);
        s.Gain.target = static_cast<uint32_t>(std::abs(wanted - now) > NEARLY ? wanted : now) * 0x10101;
        env_RampColour(&s.Gain, TICKS_PER_SECOND);
    }
    if (s.SkyHeight.current != skyHeight) sky_SetHeight(math_ToFloat(skyHeight = s.SkyHeight.current));
}
