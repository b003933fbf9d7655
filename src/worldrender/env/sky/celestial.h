// Sun, moon, their glare and the sun's glint on the water: models that stand a fixed way off from the camera. Looking
// into the sun flashes and dims the picture.
// The game itself does not call celestial_GetStars.
#pragma once
#include "core/math/fixed.h"
#include <span>

// The field of stars is made anew with the models. No view draws it: the night sky is the dome's.
struct StarRecord {
    FixedVec position;   // from the camera
    Fixed size;
    int brightness, twinkleMask;   // together at most 255
    FixedVec direction;
};
inline constexpr int STARS = 256;

void celestial_LoadModels();   // mission start, after the environment's files
void celestial_Reset();        // mission end
void celestial_LoadMedia();    // with the mission's graphics
void celestial_FreeMedia();
std::span<const StarRecord, STARS> celestial_GetStars();

void celestial_DrawSunMoon(bool foggy);   // by the sky, behind its clouds; foggy: black fog, for glow passes
// Tested: with what stands between camera and sun, a few rays a frame. Additive: drawn over the finished picture.
void celestial_DrawGlare(bool tested, bool additive);
void celestial_DrawGlint();                    // at the sun's reflection
void celestial_ApplyFlare();                   // once a frame, after the world
void celestial_DrawSunGlow(uint32_t colour);   // on a face of the environment cube, after the sky
