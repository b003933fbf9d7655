#include "combat/weapons/mounts/mounts.h"

// PENDING: seating the gunner and handing him the weapon
bool wpn_MountGun(PersonDcb*, VehicleDcb*, int, bool) { return false; }
