#include "missions/events/airlift.h"

// PENDING: the airlift's records and states
void airlift_Reset() {}
void airlift_EnableTypes() {}
void airlift_CallEscorts(int, int) {}
void airlift_CallHelicopter(int, int) {}
void airlift_Tick() {}
bool airlift_IsActive() { return false; }
void airlift_Save(ByteWriter*) {}
void airlift_Restore(ByteReader*) {}
void airlift_ForgetObject(const DCB*) {}
