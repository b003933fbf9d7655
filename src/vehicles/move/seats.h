// Vehicle seats: records an occupant in the vehicle, and the vehicle in him. Who may sit where is decided before, by
// world/objects/seats/seats.h.
#pragma once

struct PersonDcb;
struct VehicleDcb;

// `seat` is the model's userpoint, from 1; `kind` a MountKind. False: refused, and nothing has changed.
bool veh_AssignSeat(PersonDcb* occupant, VehicleDcb* vehicle, int seat, int kind);
