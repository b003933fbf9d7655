// Vehicle seats: records an occupant in the vehicle, and the vehicle in them; then keeps them in their place. Who may
// sit where is decided before, by world/objects/seats/seats.h.
#pragma once
#include "core/math/fixed.h"

struct DCB;
struct PersonDcb;
struct VehicleDcb;

// `seat` is the model's userpoint, from 1; `kind` a MountKind. False: refused, and nothing has changed.
bool veh_AssignSeat(PersonDcb* occupant, VehicleDcb* vehicle, int seat, int kind);

// They sit in a vehicle. Somebody at a gun stands, see combat/weapons/mounts/.
bool veh_IsSeated(const PersonDcb& person);
// Where their feet are and how their body is turned while the vehicle has this pose; and their eyes, from their feet.
void veh_GetSeatPose(const PersonDcb& person, const FixedPose& vehicle, FixedPose* out);
FixedVec veh_GetSeatedEyes(const FixedPose& seat);

void veh_TickSeated(PersonDcb* person);   // in place of their walk

// Beside the vehicle, where nothing is in the way; with its speed, if that is above the ground.
void veh_PlaceOutside(PersonDcb* person, const DCB* vehicle);
