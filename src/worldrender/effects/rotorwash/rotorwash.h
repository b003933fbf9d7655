// Rotor wash: the air below a helicopter, which raises dust and spray and bends smoke.
// Safe without a device.
#pragma once

void rotorwash_Tick();   // once per world tick
