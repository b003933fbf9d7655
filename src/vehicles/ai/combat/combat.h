// Combat of AI vehicles: whom they see, whom they choose, how they aim and fire. The states of combat themselves are
// declared with the others (states/table.h).
#pragma once
#include "vehicles/ai/record.h"

// The best visible target of the profile's categories; null: none.
DCB* ai_FindTarget(VehicleDcb* vehicle);
// Only here is a target taken or left: each object counts who attacks it.
void ai_SetTarget(DCB* vehicle, DCB* target);
// Takes a target that was found: events learn of it, and the crew needs its time to react.
void ai_TakeTarget(VehicleDcb* vehicle, DCB* target);
// Every four seconds it looks for a better one. The result of the look; null when it was not the time.
DCB* ai_ReselectTarget(VehicleDcb* vehicle);

void ai_DropFlares(VehicleDcb* vehicle);

// The query of the vehicles' classes: whom does it attack, and where is he? `pose` may be null.
DCB* ai_GetTargetPose(const DCB* vehicle, FixedPose* pose);
