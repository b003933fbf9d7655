#include "cine/cine.h"

// PENDING: the list of events and its player
void cine_Tick() {}
bool cine_IsFastForward() { return false; }
