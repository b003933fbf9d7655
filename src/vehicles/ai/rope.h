// Ropes that hang from a helicopter. Missions let them down and draw them in. They are only seen: nobody climbs.
#pragma once
#include "core/math/fixed.h"

struct AiVehicleRecord;

inline constexpr int ROPE_POINTS = 30;

void ai_MoveRopes(AiVehicleRecord* record, int direction, int seconds);   // 1 out, -1 in, 0 stops them
void ai_TickRopes();                                                      // once per world tick

// How the first rope hangs now, from its upper end: it sways, and leans against the helicopter's heading.
void ai_GetRopePoints(const AiVehicleRecord& record, FixedVec attach, FixedVec (&points)[ROPE_POINTS]);
