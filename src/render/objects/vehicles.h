// Vehicle drawing, how vehicles are drawn: registers turn their wheels, rotors and guns; parts that are broken off, or
// that the rotor's speed blurs, are hidden.
#pragma once
#include "core/math/floatmath.h"
#include "world/models/gpm.h"
#include <cstdint>

struct DCB;
struct RModel;

int veh_DrawHelicopter(RModel* level, uint32_t flags, DCB* object, int levelIndex);
int veh_DrawGroundVehicle(RModel* level, uint32_t flags, DCB* object, int levelIndex);
int veh_DrawPlane(RModel* level, uint32_t flags, DCB* object, int levelIndex);

// By model part: where the muzzle was drawn last from which a vehicle's computer crew fires.
extern Mat4 veh_MuzzleMatrices[MODEL_SUB_OBJECTS];

void ai_DrawRope(const DCB* helicopter);   // nothing while it is drawn in

void veh_SetHelicopterRegisters(DCB* vehicle);
void veh_SetGroundVehicleRegisters(DCB* vehicle);
void veh_SetPlaneRegisters(DCB* vehicle);
