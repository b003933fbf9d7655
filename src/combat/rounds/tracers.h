// Tracers: what is seen of a round in flight. Its trail, its model, its light, its particles and its sound.
// Safe without a device.
#pragma once
#include "combat/rounds/rounds.h"

struct AmmoDef;

void rounds_ShowRound(Round* round, const AmmoDef& ammo, bool tracer);   // when it is fired: trail and model
void rounds_Hide(Round* round);                                          // no model from now on
void rounds_LoopFlightSound(Round* round, const AmmoDef& ammo);
void rounds_MoveTracer(Round* round);
FixedVec rounds_TracerPosition(const Round* round);

bool rounds_IsDrawn(const Round& round);              // it has a model, and has left the shooter's face
FixedVec rounds_GetWayFromHand(const Round& round);   // where it is seen, from where it is
void rounds_SetTracerRegisters(DCB* object);   // "TRACER_SCALE" and "TRACER_WIDTH", before a "trcr" model is drawn
