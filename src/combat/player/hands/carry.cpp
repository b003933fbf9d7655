#include "combat/player/hands/carry.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <utility>

// Lengths in 1/65536 metre.
static constexpr Fixed STRIDE = 2 * FIXED_ONE;              // a step of each foot
static constexpr float RUN = 4000;                          // a tick
static constexpr float SIDEWAYS = 520, UP = 700;            // before it settles: 6 and 4 mm either way are left
static constexpr float FALL_LAG = 2.5f, FALL_MOST = 2400;   // ticks; 3.7 cm
static constexpr float TURN_LAG = 1.2f, TURN_MOST = 4e7f;   // ticks; 3.3 degrees
static constexpr float SETTLING = 5;                        // ticks, about

static float Wave(Angle angle) { return static_cast<float>(math_Sin(angle)) / MATRIX_ONE; }

static void Settle(float* value, float target) { *value += (target - *value) / SETTLING; }
static void Settle(Angle* value, float target) {
    *value += static_cast<Angle>((target - static_cast<float>(*value)) / SETTLING);
}

static float Trail(Angle turned) { return std::clamp(static_cast<float>(turned) * -TURN_LAG, -TURN_MOST, TURN_MOST); }

void carry_Tick(Carriage* c, const PersonDcb& owner) {
    FixedPose last = std::exchange(c->last, owner.pose);
    if (!std::exchange(c->begun, true)) return;
    FixedVec way = owner.pose.position - last.position;
    bool walks = !(owner.flags & (DCB_AIRBORNE | DCB_IN_WATER)) && owner.mount_kind == MOUNT_NONE;
    Fixed pace = walks ? std::min(math_Length2D(way.x, way.y), FIXED_ONE / 4) : 0;
    c->steps += static_cast<Angle>((int64_t{pace} << 32) / STRIDE);
    float swing = std::min(static_cast<float>(pace) / RUN, 1.2f);

    Settle(&c->sway.position[0], 0);
    Settle(&c->sway.position[1], swing * SIDEWAYS * Wave(c->steps));
    float fall = std::clamp(static_cast<float>(way.z) * -FALL_LAG, -FALL_MOST, FALL_MOST);
    Settle(&c->sway.position[2], swing * UP * Wave(2 * c->steps) + (walks ? 0 : fall));
    Settle(&c->sway.angles[0], Trail(owner.pose.yaw - last.yaw));
    Settle(&c->sway.angles[1], Trail(owner.pose.pitch - last.pitch));
    Settle(&c->sway.angles[2], 0);
}
