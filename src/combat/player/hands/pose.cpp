#include "combat/player/hands/pose.h"
#include "core/log/assert.h"
#include <cmath>

static GunPose Combine(const GunPose& a, const GunPose& b, int sign) {
    GunPose out = a;
    for (int i = 0; i < 3; ++i) {
        out.position[i] += static_cast<float>(sign) * b.position[i];
        out.angles[i] += sign * b.angles[i];
    }
    return out;
}
GunPose pose_Difference(const GunPose& a, const GunPose& b) { return Combine(a, b, -1); }
GunPose pose_Sum(const GunPose& a, const GunPose& b) { return Combine(a, b, 1); }

GunPose pose_Between(const GunPose& a, const GunPose& b, float part) {
    GunPose out = a;
    for (int i = 0; i < 3; ++i) {
        out.position[i] += part * (b.position[i] - a.position[i]);
        out.angles[i] += static_cast<Angle>(static_cast<int64_t>(part * static_cast<float>(b.angles[i] - a.angles[i])));
    }
    return out;
}

void pose_Start(PoseTransition* t, int ticks, const GunPose& from, const GunPose& to) {
    ASSERT(ticks > 0);
    GunPose start = t->running ? t->current : from;
    GunPose way = pose_Difference(start, to);
    for (int i = 0; i < 3; ++i) {
        t->step.position[i] = way.position[i] / static_cast<float>(ticks);
        t->step.angles[i] = way.angles[i] / ticks;
        if (way.angles[i] && !t->step.angles[i]) t->step.angles[i] = way.angles[i] < 0 ? -1 : 1;
    }
    t->current = start;
    t->target = to;
    t->remaining = ticks;
    t->running = true;
}

// A step that is as long as what is left, or longer, ends on the target.
template <typename Value> static void Approach(Value* current, Value* step, Value target) {
    Value left = *current - target;
    if (*step == 0) return;
    if (std::abs(static_cast<double>(left)) > std::abs(static_cast<double>(*step)) * 1.0001) {
        *current -= *step;
    } else {
        *current = target;
        *step = 0;
    }
}

bool pose_Tick(PoseTransition* t) {
    if (!t->running) return false;
    if (t->remaining > 0) --t->remaining;
    if (t->remaining == 0 && t->step == GunPose{}) {
        t->running = false;
        return true;
    }
    for (int i = 0; i < 3; ++i) {
        Approach(&t->current.position[i], &t->step.position[i], t->target.position[i]);
        Approach(&t->current.angles[i], &t->step.angles[i], t->target.angles[i]);
    }
    return false;
}
