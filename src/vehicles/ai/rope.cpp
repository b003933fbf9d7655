#include "vehicles/ai/rope.h"
#include "game/ticks.h"
#include "vehicles/ai/record.h"
#include <algorithm>

void ai_MoveRopes(AiVehicleRecord* record, int direction, int seconds) {
    int64_t ticks = std::max<int64_t>(int64_t{seconds} * TICKS_PER_SECOND, 1);
    for (int i = 0; i < 2; ++i) {
        record->rope.direction[i] = direction;
        record->rope.rate[i] = static_cast<Fixed>(std::max<int64_t>(FIXED_ONE / ticks, 1));
    }
}

void ai_TickRopes() {
    for (int n = 0; n < AI_VEHICLES_MOST; ++n) {
        AiVehicleRecord* record = ai_GetRecord(n);
        if (!record) continue;
        AiRope& rope = record->rope;
        for (int i = 0; i < 2; ++i) {
            if (rope.direction[i] == 0) continue;
            Fixed step = rope.direction[i] == 1 ? rope.rate[i] : -rope.rate[i];
            rope.extension[i] = std::clamp(rope.extension[i] + step, 0, FIXED_ONE);
            if (rope.extension[i] == 0 || rope.extension[i] == FIXED_ONE) rope.direction[i] = 0;
        }
    }
}
