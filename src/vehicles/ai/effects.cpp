/*
 * Empties the messages, profiles and records first, then looks up the stock smoke and fire effects
 * by name and keeps their numbers in veh_Effects, which the vehicles share.
 */
#include "vehicles/ai/effects.h"
#include "vehicles/ai/messages.h"
#include "vehicles/ai/record.h"
#include "worldrender/particles/particles.h"

VehicleEffects veh_Effects;

void veh_LoadFireEffectIds() {
    ai_ResetMessages();
    ai_ResetProfiles();
    ai_ResetRecords();
    veh_Effects.smoke = ptl_FindStockEffect("Effect_smkSigB");
    veh_Effects.fire_large = ptl_FindStockEffect("Effect_vehicleFireLarge");
    veh_Effects.fire_medium = ptl_FindStockEffect("Effect_vehicleFireMed");
    veh_Effects.fire_small = ptl_FindStockEffect("Effect_vehicleFireSmall");
}
