#include "worldrender/env/sky/envcube.h"
#include "game/role.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "gfx/system/camera.h"
#include "gfx/system/cubes.h"
#include "gfx/system/gsys.h"
#include "render/lights/lights.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/persondcb.h"
#include "world/terrain/ground.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/env/sky/sky.h"
#include <algorithm>

static constexpr int FACES = 6, REFRESH_FRAMES = 128;

static int faces, frames;

// The sky alone, darker than the eye sees it, so that the glow stands out.
static void DrawFace(const Mat4& view, int size) {
    bool opened = Ghw::BeginScene() == 0;
    Ghw::SetClearColor(0xff000000 | envState.Fog.current);
    Ghw::SetClearDepth(FAR_DEPTH);
    Ghw::Clear(/*rect=*/nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    gsys_ResetFog();
    gsys_ResetRenderState();
    gsys_SetViewport(0, 0, size, size);
    gsys_SetCamera(view, 90, 1, 1);
    sky_Draw(/*grey=*/false, /*depthTest=*/false);
    gsys_ResetRenderState();
    gsys_DarkenScreen(size, size);
    celestial_DrawSunGlow(envState.Sun.current);
    if (opened) Ghw::EndScene();
}

static Vec3 Eye() {
    FixedVec eye = player_Local->pose.position;
    eye.z = std::max(eye.z + FIXED_ONE, polytrn_GetSampleHeight(eye.x, eye.y) + 10 * FIXED_ONE);
    return math_FixedToFloatVec(eye);
}

void polytrn_UpdateEnvCube() {
    const GhwCaps& caps = gsys_State.caps;
    if (!player_Local || !gsys_Cubes.environment || !(caps.flags & CAPS_TRANSFORM_LIGHT) || !caps.cubeTextures) return;
    if (faces >= FACES && ++frames % REFRESH_FRAMES != 0) return;
    Vec3 eye = Eye();
    bool lightsOff = light_IsDisabled();
    light_SetDisabled(true);   // they would stay in the picture long after they went out
    for (int i = 0; i < FACES; ++i, ++faces)
        gsys_UpdateEnvCubeMap(eye.x, eye.y, eye.z, [](const Mat4& view, int, int size) { DrawFace(view, size); });
    faces = FACES;
    light_SetDisabled(lightsOff);
}

void polytrn_InvalidateEnvCube() { faces = 0; }
