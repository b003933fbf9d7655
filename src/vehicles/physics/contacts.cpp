#include "vehicles/physics/contacts.h"

// PENDING: all of it
void veh_SetSlopes(ContactProbeSet*, const ItemDef&) {}
ContactGrade veh_ProbeContacts(VehicleDcb*, ContactProbeSet*) { return CONTACT_GROUND; }
ContactGrade veh_ProbeContactSet(VehicleDcb*, ContactProbeSet*) { return CONTACT_GROUND; }
void veh_EjectOccupants(VehicleDcb*) {}
void veh_KillOccupants(VehicleDcb*) {}
