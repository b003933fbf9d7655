#include "worldrender/effects/rotorwash/rotorwash.h"

// PENDING: the volumes and their effects
void rotorwash_Tick() {}
