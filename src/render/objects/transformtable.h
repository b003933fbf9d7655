// The table of render functions: which functions pose and draw the models of a tag. Items and models look theirs up
// when they load. A tag that is not in the table gives the first row.
// Safe without a device.
#pragma once
#include "world/objects/classes/classes.h"

void obj_FindTypeOps(uint32_t tag, DrawFunction* draw, RegisterFunction* setRegisters);
PoseFunction obj_FindTypeOpC(uint32_t tag);
