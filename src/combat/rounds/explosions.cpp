#include "combat/rounds/explosions.h"

// PENDING: the queue and the blast damage
void rounds_UpdateExplosions() {}
