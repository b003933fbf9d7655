#include "vehicles/move/seats.h"

// PENDING: filling the seat, and handing the vehicle's weapon over
// Weak, so that a test can put a spy in its place until this is built.
[[gnu::weak]] bool veh_AssignSeat(PersonDcb*, VehicleDcb*, int, int) { return false; }
