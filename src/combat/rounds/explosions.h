// Explosions: blasts wait in a queue and do their damage after the rounds of the tick have flown.
#pragma once

void rounds_UpdateExplosions();   // once per world tick
