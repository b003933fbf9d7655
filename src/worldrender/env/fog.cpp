#include "worldrender/env/fog.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/system/gsys.h"
#include "worldrender/env/daytime.h"
#include "worldrender/env/sky.h"

void env_ApplyFog(bool underwater, bool grey) {
    static int32_t skyHeight = -1;
    const EnvState& s = envState;
    gsys_SetColorScale(s.Gain.current);   // PENDING: dynamic lights take it too; the view's brightness sets its target
    Ghw::SetFogColor(underwater ? s.underwaterColour : grey ? 0x808080 : s.Fog.current);
    gsys_SetFog(0.5f, math_ToFloat(env_GetFogDistance(underwater)), underwater ? int{FOG_TYPE_LINEAR} : s.fogType,
                math_ToFloat(s.Overcast.current));
    Ghw::SetFogMode(0);
    if (s.SkyHeight.current != skyHeight) sky_SetHeight(math_ToFloat(skyHeight = s.SkyHeight.current));
}
