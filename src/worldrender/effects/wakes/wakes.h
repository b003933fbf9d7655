// Wakes: rings that spread on the water.
// Safe without a device.
#pragma once

void wake_Tick();   // once per world tick
