#include "vehicles/ai/rope.h"
#include "game/ticks.h"
#include "vehicles/ai/record.h"
#include <algorithm>
#include <cmath>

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
        record->rope_height[0] = record->owner->pose.position.z - record->hover_offset;
        for (int i = 0; i < 2; ++i) {
            if (rope.direction[i] == 0) continue;
            Fixed step = rope.direction[i] == 1 ? rope.rate[i] : -rope.rate[i];
            rope.extension[i] = std::clamp(rope.extension[i] + step, 0, FIXED_ONE);
            if (rope.extension[i] == 0 || rope.extension[i] == FIXED_ONE) rope.direction[i] = 0;
        }
    }
}

void ai_GetRopePoints(const AiVehicleRecord& record, FixedVec attach, FixedVec (&points)[ROPE_POINTS]) {
    // Sums of sines of different lengths, so that it never swings the same way twice.
    double t = game_WorldTicks * 4 / 256.0;
    auto wave = [](int32_t height, double phase) { return static_cast<int32_t>(height * phase); };
    auto times22 = [](int32_t a, int32_t b) { return static_cast<int32_t>(int64_t{a} * b >> 22); };
    Fixed spacing = record.rope.extension[0] * 2 / 3;
    int32_t headingSin = math_Sin(record.owner->pose.yaw), headingCos = math_Cos(record.owner->pose.yaw);
    int step = (game_WorldTicks & 31) * 32;
    int32_t tickSin = math_SinTable[step], tickCos = math_SinTable[step + 256];

    int32_t swayX = 0, swayY = 0;
    for (int i = 0; i < ROPE_POINTS; ++i) {
        FixedVec& point = points[i];
        point.z = attach.z - spacing * i;
        if (i > 0) point.z += wave(3224, std::cos(4.5 * t + (i >> 1)));
        if (point.z > record.rope_height[0]) swayX = swayY = 0;   // it leads down along the hull
        point.x = attach.x + ((swayX >> 8) * (spacing >> 7) * i >> 5);
        point.y = attach.y + ((swayY >> 8) * (spacing >> 7) * i >> 5);
        swayX += wave(3224, std::sin(4.1 * t + 0.41 * i)) + wave(4224, std::cos(6.1 * t + 0.31 * i)) -
                 (headingCos >> 10) - times22(headingSin >> 15, tickSin + tickCos) - times22(headingCos >> 13, tickSin);
        swayY += wave(4224, std::cos(5.1 * t + 0.36 * i)) + wave(3224, std::sin(7.1 * t + 0.21 * i)) -
                 (headingSin >> 10) - times22(headingCos >> 15, tickCos - tickSin) - times22(headingSin >> 13, tickCos);
    }
}
