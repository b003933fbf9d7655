// What the vehicles' code needs at a mission's start, and the stock effects of damaged vehicles.
#pragma once

struct VehicleEffects {   // stock effect numbers, 0 = none
    int smoke = 0;
    int fire_small = 0, fire_medium = 0, fire_large = 0;
};
extern VehicleEffects veh_Effects;

// At mission start, after the ammunition and before the objects: forgets all profiles, records and messages of the
// mission before, and looks up the effects.
void veh_LoadFireEffectIds();
