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

// Where its guns point, for whoever asks for a muzzle: the registers may still hold what was drawn last.
static void TurnGuns(GpmModel*, DCB* vehicle) { ctrlreg_SetVehicleRegisters(vehicle); }

static constexpr TransformRow TRANSFORMS[] = {
    {.tag = obj_Tag("bone"), .draw = render_DrawPerson},
    {.tag = obj_Tag("bfst"), .draw = render_DrawPerson},
    {.tag = obj_Tag("gnrc"), .draw = render_DrawStanding, .set_registers = ctrlreg_SetVehicleRegisters},
    {.tag = obj_Tag("bldg"), .draw = render_DrawBuilding, .set_registers = ctrlreg_SetVehicleRegisters},
    {.tag = obj_Tag("tree"), .draw = render_DrawTree, .set_registers = ctrlreg_SetVehicleRegisters},
    {.tag = obj_Tag("door"), .draw = render_DrawStanding, .set_registers = ctrlreg_SetVehicleRegisters},
    {obj_Tag("chel"), veh_DrawHelicopter, veh_SetHelicopterRegisters, TurnGuns},
    {obj_Tag("cveh"), veh_DrawGroundVehicle, veh_SetGroundVehicleRegisters, TurnGuns},
    {obj_Tag("cpln"), veh_DrawPlane, veh_SetPlaneRegisters, TurnGuns},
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
