// What a player can be served with where they stand: an armory's weapons, a bay's vehicles.
#pragma once

struct PersonDcb;

void person_FindServices(PersonDcb* player);   // each world tick: DCB_AT_ARMORY and DCB_IN_VEHICLE_BAY
