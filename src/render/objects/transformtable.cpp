#include "render/objects/transformtable.h"
#include "combat/rounds/tracers.h"
#include "render/objects/transforms.h"
#include "render/objects/vehicles.h"
#include "world/objects/classes/ctrlreg.h"

struct TransformRow {
    uint32_t tag;
    DrawFunction draw;
    RegisterFunction set_registers;
    PoseFunction pose;
};

static constexpr TransformRow TRANSFORMS[] = {
    {.tag = obj_Tag("bone"), .draw = render_DrawPerson},
    {.tag = obj_Tag("bfst"), .draw = render_DrawPerson},
    {.tag = obj_Tag("gnrc"), .draw = render_DrawStanding, .set_registers = ctrlreg_SetVehicleRegisters},
    {.tag = obj_Tag("bldg"), .draw = render_DrawBuilding, .set_registers = ctrlreg_SetVehicleRegisters},
    {.tag = obj_Tag("tree"), .draw = render_DrawTree, .set_registers = ctrlreg_SetVehicleRegisters},
    {.tag = obj_Tag("door"), .draw = render_DrawStanding, .set_registers = ctrlreg_SetVehicleRegisters},
    {.tag = obj_Tag("chel"), .draw = veh_DrawHelicopter, .set_registers = veh_SetHelicopterRegisters},
    {.tag = obj_Tag("cveh"), .draw = veh_DrawGroundVehicle, .set_registers = veh_SetGroundVehicleRegisters},
    {.tag = obj_Tag("cpln"), .draw = veh_DrawPlane, .set_registers = veh_SetPlaneRegisters},
    {.tag = obj_Tag("palm"), .draw = render_DrawTree, .set_registers = ctrlreg_SetVehicleRegisters},
    {.tag = obj_Tag("psec"), .draw = render_DrawStanding, .set_registers = ctrlreg_SetVehicleRegisters},
    {.tag = obj_Tag("trcr"), .draw = render_DrawTracer, .set_registers = rounds_SetTracerRegisters},
};

static const TransformRow& FindTransform(uint32_t tag) {
    for (const TransformRow& row : TRANSFORMS)
        if (row.tag == tag) return row;
    return TRANSFORMS[0];
}

void obj_FindTypeOps(uint32_t tag, DrawFunction* draw, RegisterFunction* setRegisters) {
    const TransformRow& row = FindTransform(tag);
    *draw = row.draw;
    *setRegisters = row.set_registers;
}

PoseFunction obj_FindTypeOpC(uint32_t tag) { return FindTransform(tag).pose; }
