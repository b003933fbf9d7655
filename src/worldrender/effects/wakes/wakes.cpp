#include "worldrender/effects/wakes/wakes.h"

// PENDING: the rings and their ageing
void wake_Tick() {}
