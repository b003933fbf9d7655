// The plain model: how vehicles move whose items have no `physics` value. Seven spheres keep them out of the ground and
// of other objects, and four springs carry them. It costs a fraction of the physics cores, and suits what is seen from
// afar.
#pragma once
#include "vehicles/physics/contacts.h"

struct VehicleDcb;

// After the velocity has been applied. With `float_on_water` the surface counts as ground. Gives the contact's grade.
int veh_LegacyIntegrate(VehicleDcb* vehicle, bool float_on_water);
