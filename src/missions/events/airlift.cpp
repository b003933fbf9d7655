#include "missions/events/airlift.h"

// PENDING: the airlift's records and states
void airlift_Tick() {}
