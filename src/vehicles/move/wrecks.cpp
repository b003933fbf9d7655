#include "vehicles/move/wrecks.h"

// PENDING: destruction
void veh_OnDestroyed(DCB*, int) {}
void veh_DestroyObject(DCB*, int) {}
void veh_ThrowDebris(DCB*, MotionFunction, int) {}
void veh_DestroyEffects(DCB*, int) {}
void veh_WreckFall(DCB*) {}
void veh_WreckSink(DCB*) {}
void veh_FinishWreck(DCB*) {}
void veh_UpdateWreckEffects(DCB*) {}
void veh_GetEffectPoint(const DCB*, const GpmModel*, uint16_t, int, FixedVec*) {}
void veh_HeliCrashStart(VehicleDcb*, bool, int) {}
void veh_HeliCrashFall(DCB*) {}
void veh_HeliWreckSettle(DCB*) {}
void veh_ThrowPart(DCB*, int, FixedVec) {}
