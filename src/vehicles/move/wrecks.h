// How vehicles and things with loose parts die: effects, a blast, parts that fly off, and a wreck that falls, sinks or
// tumbles until it lies still. Whoever finds that their health is gone calls veh_OnDestroyed.
#pragma once
#include "core/math/fixed.h"
#include "world/objects/classes/classes.h"

struct GpmModel;
struct VehicleDcb;

enum DestroyArgument { DESTROY_LOUD = 0, DESTROY_QUIET = 1 };   // quiet: no sound, no trails, no new effects

void veh_OnDestroyed(DCB* object, int argument);
// Its steps, for those who need one alone.
void veh_DestroyObject(DCB* object, int argument);
void veh_ThrowDebris(DCB* object, MotionFunction wreckMotion, int argument);   // no motion: it settles where it is
void veh_DestroyEffects(DCB* object, int argument);
bool veh_Burns(const VehicleDcb* wreck);
void veh_StartFire(VehicleDcb* wreck);   // without the blast: one that burned when the game was saved

// The motions of wrecks.
void veh_WreckFall(DCB* wreck);
void veh_WreckSink(DCB* wreck);
void veh_FinishWreck(DCB* wreck);                      // it has come to rest
MotionFunction veh_GetWreckMotion(const DCB* wreck);   // of one that somebody finds: it rests, or is a ship that sinks
// How far above the ground a wreck's position is when what is left of the model lies on it.
Fixed veh_GetWreckLift(const DCB* wreck, const GpmModel& model);
void veh_UpdateWreckEffects(DCB* wreck);

// Where the n-th effect of a mask of userpoints stands in the world.
void veh_GetEffectPoint(const DCB* object, const GpmModel* model, uint16_t mask, int n, FixedVec* out);

// A helicopter that dies in the air falls, tumbling; on the ground it bursts.
void veh_HeliCrashStart(VehicleDcb* helicopter, bool falls, int argument);
void veh_HeliCrashFall(DCB* helicopter);
void veh_HeliWreckSettle(DCB* helicopter);

// One part of the model flies off.
void veh_ThrowPart(DCB* object, int part, FixedVec direction);
