// The environment map, what shiny things mirror: the sky round the player with the sun's glow, as a cube map of the
// graphics system.
// Drawn when a mission starts, after a device reset, and then every 128 frames.
// Safe without a device.
#pragma once

void polytrn_UpdateEnvCube();       // once a frame, before the main view
void polytrn_InvalidateEnvCube();   // the next frame draws all of it
