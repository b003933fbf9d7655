// Ropes that hang from a helicopter. Missions let them down and draw them in; nobody climbs them yet.
#pragma once
#include "core/math/fixed.h"

struct AiVehicleRecord;

void ai_MoveRopes(AiVehicleRecord* record, int direction, int seconds);   // 1 out, -1 in, 0 stops them
void ai_TickRopes();                                                      // once per world tick
