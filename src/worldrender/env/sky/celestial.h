// Sun, moon, their glare and the sun's glint on the water: models that stand a fixed way off from the camera. Looking
// into the sun flashes and dims the picture.
#pragma once
#include <cstdint>

void celestial_LoadModels();   // mission start, after the environment's files
void celestial_Reset();        // mission end
void celestial_LoadMedia();    // with the mission's graphics
void celestial_FreeMedia();

void celestial_DrawSunMoon(bool foggy);   // by the sky, behind its clouds; foggy: black fog, for glow passes
// Tested: with what stands between camera and sun, a few rays a frame. Additive: drawn over the finished picture.
void celestial_DrawGlare(bool tested, bool additive);
void celestial_DrawGlint();                    // at the sun's reflection
void celestial_ApplyFlare();                   // once a frame, after the world
void celestial_DrawSunGlow(uint32_t colour);   // on a face of the environment cube, after the sky
