// Attachment points: where the named points of an object's model are now, with all that moves its parts: muzzles,
// seats, lamps. And the lights that hang on objects.
// The game itself does not call attach_GetUserpointMatrix.
#pragma once
#include "world/models/gpm.h"

struct DCB;

// Place and direction of a userpoint. `matrix` is where the object stands. With a `direction` asked for, the angles
// are those of the point's own orientation, else those of the part that carries it.
void attach_GetUserpointWorld(FixedPose* out, const FixedMatrix& matrix, FixedVec* direction, const DCB* object,
                              const GpmUserpoint& point, const GpmModel& model);
// The whole placement, after the object has set what animates its model.
void attach_GetUserpointMatrix(FixedMatrix* out, const FixedMatrix& matrix, DCB* object, const GpmUserpoint& point,
                               GpmModel& model);

void attach_CreateObjectLights(DCB* object);               // one for each light of its model
void attach_MoveLights(const DCB* object);                 // after it has moved
void attach_CreateLight(DCB* object, FixedVec position);   // its flash: lit for five more ticks
void attach_FreeLights(DCB* object);                       // when it is removed, or its model changes
void attach_ForgetLights();                                // at mission start: the light table was emptied
