// The sky: a dome round the camera with two layers of moving clouds. Drawn first in every view of the world.
// The graphics modules call the hooks; a mission with "advanced_clouds" has the sky's own light on dome and clouds.
#pragma once
#include <cstdint>

void sky_CreateBuffers();   // device objects: after creation and after a reset
void sky_ReleaseBuffers();
void sky_Load();   // pictures, materials and shaders of the mission's sky
void sky_Free();

// What night-vision goggles make of the light, 0.2 to 1 as they are turned up; 0 without them.
float sky_GoggleGain();

void sky_SetHeight(float metres);   // of the dome's middle
// The camera is the device's. Grey: as heat-sensitive optics see it. With depthTest the sky stays behind what is drawn.
void sky_Draw(bool grey, bool depthTest);
