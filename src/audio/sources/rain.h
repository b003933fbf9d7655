// The sound of rain on both sides of the listener: as loud as it falls, softer under a roof. Snow is silent. It swells
// and fades within half a second, also where a mission or a saved game begins in a storm.
// Safe without a device.
#pragma once

void snd_ResetRain();   // mission start
void snd_LoopRain();    // once a frame, after the listener is set
