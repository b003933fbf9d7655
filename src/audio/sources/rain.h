// The sound of rain, on both sides of the listener. Snow is silent.
// Safe without a device.
#pragma once

void snd_LoopRain();   // once a frame, after the listener is set
