// Weather: rain and snow round the camera, and the wind.
// Safe without a device.
#pragma once

void weather_Tick();   // once per world tick
