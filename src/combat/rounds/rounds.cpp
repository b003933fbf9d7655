#include "combat/rounds/rounds.h"

// PENDING: the pool of rounds, their flight and their hits
void rounds_UpdateAll() {}
