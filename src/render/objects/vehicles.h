// Vehicle drawing, how vehicles are drawn: registers turn their wheels, rotors and guns; parts that are broken off, or
// that the rotor's speed blurs, are hidden.
#pragma once
struct DCB;

void render_AddVehicleTransforms();
void veh_SetHelicopterRegisters(DCB* vehicle);
void veh_SetGroundVehicleRegisters(DCB* vehicle);
void veh_SetPlaneRegisters(DCB* vehicle);
