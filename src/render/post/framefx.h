// Effects on the finished picture: blur of wounds and death, glow, shimmering air, the looks of thermal sights and
// monitors. The back buffer is copied, shrunk and blurred in small targets and drawn back over the frame.
//
// The frame calls both entry points inside its scene, after the world (framefx_Apply) and after everything that the
// world's light falls on (framefx_ApplyLate). The graphics modules call the rest as they load and unload.
// Without pixel shaders the damage blur and the two looks have simpler forms, and the others are left out.
#pragma once

enum PostEffect {
    POST_HEAT = 0,     // air that shimmers, from level 2
    POST_DAMAGE = 1,   // blur, by the damage
    POST_GLOW = 2,     // what shines outshines its surroundings, level 3
    POST_STREAKS = 3,
    POST_DEATH = 4,   // the picture runs out from its middle, by the time since
    POST_EDGES = 5,   // blur at the edges only
    POST_THERMAL = 8,
    POST_MONITOR = 9,   // scanlines
};
void framefx_Apply(int kind, float strength);       // 0 to 5; nothing at level 0 of the setting
void framefx_ApplyLate(int kind, float strength);   // 8 and 9
bool framefx_HasAltBuffer();                        // level 3: the glow is on

void framefx_Init();            // with the device objects; whatever was switched off after failures is on again
void framefx_CreateTargets();   // the three steps of a mission's graphics
void framefx_RestoreVertexBuffer();
void framefx_LoadShaders();
void framefx_ReleaseVertexBuffer();
void framefx_UnloadShaders();
void framefx_DestroyTargets();
void framefx_ReleaseAltBuffer();   // before a device reset in a mission; the targets are made anew after it
