// What a rotor's air does to a point: particles, people and trees ask.
#include "world/env/environment.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/rotorwash/volumes.h"
#include <algorithm>
#include <cstdlib>

static constexpr Fixed LEAST_STRENGTH = FIXED_ONE / 8;
static constexpr Fixed ON_THE_AXIS = FIXED_ONE / 256;

// The height must be above zero because rotorwash_GetBend and PushDownAndOut divide by it.
static bool Pushes(const RotorWashVolume& volume) {
    return volume.owner != WASH_NO_OWNER && volume.strength >= LEAST_STRENGTH && volume.height > 0;
}

static bool PushesAt(const RotorWashVolume& volume, FixedVec p) {
    const FixedVec &low = volume.box_min, &high = volume.box_max;
    bool inside = p.x >= low.x && p.x <= high.x && p.y >= low.y && p.y <= high.y && p.z >= low.z && p.z <= high.z;
    return Pushes(volume) && inside;
}

struct AxisOffset {
    Fixed along;       // negative below the rotor
    FixedVec radial;   // from the axis to the point
    Fixed radius;      // its horizontal length
};

// For a level rotor, a point 3 metres out and 10 below gives along -10, a radial of (3, 0, 0) and
// radius 3. Adding the downwash times `along` cancels the part of the offset that lies on the
// axis.
static AxisOffset ProjectOnAxis(const RotorWashVolume& volume, FixedVec point) {
    FixedVec down = rotorwash_GetDownwash(volume);
    Fixed along = math_Dot(down, volume.centre - point);
    FixedVec radial =
        point - volume.centre + FixedVec{math_Mul(down.x, along), math_Mul(down.y, along), math_Mul(down.z, along)};
    return {along, radial, math_Length2D(radial.x, radial.y)};
}

RotorWashHandle rotorwash_FindVolume(FixedVec position) {
    // A volume that is emitting just now wins at once, wherever the position is.
    if (rotorwash_State.emitting) return rotorwash_State.emitting;
    RotorWashHandle nearest = 0;
    Fixed least = INT32_MAX;
    for (const RotorWashVolume& volume : rotorwash_State.Used()) {
        if (!PushesAt(volume, position)) continue;
        Fixed distance = math_Length(position - volume.centre);
        if (distance >= volume.margin || distance >= least) continue;
        least = distance;
        nearest = rotorwash_State.HandleOf(volume);
    }
    return nearest;
}

// Heights count half: the air reaches farther down than out.
const RotorWashVolume* rotorwash_QueryPush(FixedVec position, Fixed range) {
    const RotorWashVolume* nearest = nullptr;
    for (const RotorWashVolume& volume : rotorwash_State.Used()) {
        FixedVec to = volume.centre - position;
        to.z /= 2;
        // Widened to 64 bits because the absolute value of the lowest 32-bit number does not fit
        // in 32.
        bool beside = std::abs(int64_t{to.x}) <= range && std::abs(int64_t{to.y}) <= range;
        bool below = to.z >= 0 && to.z <= math_Mul(volume.strength, range);
        if (!Pushes(volume) || !beside || !below || math_Length(to) >= range) continue;
        // The range shrinks to the best distance so far, so later volumes must be nearer. A rotor
        // 16 metres straight above counts as 8 away.
        range = math_Length(to);
        nearest = &volume;
    }
    return nearest;
}

// Takes the first volume that fits, not the nearest. Falloff runs from 1 on the axis to 0 at the
// inner radius. Both outputs are written only when the handle returned is not 0.
RotorWashHandle rotorwash_SampleAt(FixedVec point, Fixed* falloff, FixedVec* direction) {
    for (const RotorWashVolume& volume : rotorwash_State.Used()) {
        if (!PushesAt(volume, point)) continue;
        auto [along, radial, radius] = ProjectOnAxis(volume, point);
        if (radius >= volume.inner_radius) continue;
        *falloff = FIXED_ONE - math_Div(radius, volume.inner_radius);
        *direction = {math_Div(radial.x, radius), math_Div(radial.y, radius), math_Div(radial.z, radius)};
        return rotorwash_State.HandleOf(volume);
    }
    return 0;
}

// On the axis the air goes straight down, and at the edge it is spent: between them trees lean farthest.
FixedVec rotorwash_GetBend(FixedVec foot) {
    Fixed falloff;
    FixedVec away;
    const RotorWashVolume* volume = rotorwash_State.Find(rotorwash_SampleAt(foot, &falloff, &away));
    if (!volume) return {};
    Fixed depth = volume->centre.z - foot.z;
    if (depth < 0 || depth >= volume->height) return {};
    Fixed push = math_Mul(volume->strength, FIXED_ONE - math_Div(depth, volume->height));
    // The factor is 0 at both ends and 1 at a falloff of a half. With strength 1, a quarter of the
    // height down and falloff 0.25, the push is 0.75 * 0.75 = 0.5625.
    push = math_Mul(push, 4 * math_Mul(falloff, FIXED_ONE - falloff));
    return {math_Mul(away.x, push), math_Mul(away.y, push)};
}

// Down, the harder the nearer to the rotor; and outwards, four times as hard along the ground.
static void PushDownAndOut(const RotorWashVolume& volume, Fixed along, FixedVec outwards, Fixed floor,
                           FixedVec* position, FixedVec* velocity) {
    if (along < volume.height / 2) {
        // At height 20 and 5 metres below, depth is 64 and the pull 8 * 192 = 1536 at strength 1.
        // The product needs 64 bits, as from 128 metres on it would overflow 32.
        int64_t depth = std::abs(int64_t{along}) * 256 / volume.height;   // in 256ths of the height
        if (depth < 256) velocity->z -= math_Mul(volume.strength, static_cast<Fixed>(8 * (256 - depth)));
    }
    if (velocity->z > 0) velocity->z -= 1024;
    position->z -= FIXED_ONE / 16;
    // Looks one step of velocity ahead, so the point is set on the floor before it can sink
    // through.
    bool landing = floor >= position->z + velocity->z;
    if (landing) {
        position->z = floor;
        velocity->z = 0;
    }
    int shift = landing ? 6 : 8;
    velocity->x += math_Mul(outwards.x, volume.strength) >> shift;
    velocity->y += math_Mul(outwards.y, volume.strength) >> shift;
}

// Each call takes a sixteenth of the sideways speed and adds a little inwards, so with a full
// outward vector the speed settles near 1/8 towards the axis. The rise grows by 128 a call until
// it reaches 2048.
static void CurlBack(FixedVec outwards, FixedVec* velocity) {
    constexpr Fixed RISE = 128, FASTEST_RISE = 2048;
    velocity->x -= (velocity->x >> 4) + (outwards.x >> 7);
    velocity->y -= (velocity->y >> 4) + (outwards.y >> 7);
    if (velocity->z < FASTEST_RISE) velocity->z += RISE;
}

void rotorwash_Push(RotorWashHandle handle, FixedVec* position, FixedVec* velocity) {
    const RotorWashVolume* volume = rotorwash_State.Find(handle);
    if (!volume || !PushesAt(*volume, *position)) return;
    auto [along, radial, radius] = ProjectOnAxis(*volume, *position);
    // Close to the axis a division by the tiny radius would fail or give a wild direction, so the
    // small offset itself is scaled up instead.
    FixedVec outwards = radius > ON_THE_AXIS ? FixedVec{math_Div(radial.x, radius), math_Div(radial.y, radius)}
                                             : FixedVec{radial.x * 16, radial.y * 16};
    Fixed floor = rotorwash_GetSurface(*position) + WASH_CUSHION;
    if (radius < volume->inner_radius)
        PushDownAndOut(*volume, along, outwards, floor, position, velocity);
    else if (radius < volume->outer_radius)
        CurlBack(outwards, velocity);
    // Holds for points beyond the outer radius too. A point at the floor may still rise but no
    // longer sink.
    if (floor < position->z) return;
    position->z = floor;
    velocity->z = std::max(velocity->z, 0);
}

// Sets the velocity instead of adding to it, and returns how strong the push was; 0 beyond the
// margin, though the floor still holds there.
Fixed rotorwash_PushDirect(RotorWashHandle handle, FixedVec* position, FixedVec* velocity) {
    const RotorWashVolume* volume = rotorwash_State.Find(handle);
    if (!volume || !PushesAt(*volume, *position)) return 0;
    Fixed floor = std::max(polytrn_GetSampleHeight(position->x, position->y) + WASH_CUSHION, envState.waterLevel);
    FixedVec away = *position - volume->centre;
    Fixed aside = math_Length2D(away.x, away.y), apart = std::abs(away.z);
    Fixed outwards = 0, downwards = 0;
    if (apart <= volume->margin && aside < volume->margin) {
        outwards = FIXED_ONE - math_Div(apart, volume->margin);
        downwards = std::max(outwards, 0);
        velocity->z = -downwards / 4;
        // The two quotients come to 4 * height difference / margin. With margin 20, a point 5
        // metres below and outside the inner radius gets 0.75 + 1 = 1.75 outwards; one 5 above
        // gets 0.75 - 1 = -0.25 and is drawn in.
        if (aside > volume->inner_radius)
            outwards -= 4 * math_Mul(math_Div(away.z, aside), math_Div(aside, volume->margin));
    }
    if (floor >= position->z + velocity->z) {
        position->z = floor;
        // A point on the floor is not pushed down, so that share also leaves the returned
        // strength.
        velocity->z = downwards = 0;
    }
    if (outwards != 0) {
        // Measured again because the floor may have lifted the point. Height takes part in the
        // length, so a point far below moves less sideways.
        FixedVec way = aside > ON_THE_AXIS ? *position - volume->centre : FixedVec{};
        math_NormalizeFixed(way.x, way.y, way.z);
        velocity->x = math_Mul(way.x, outwards) / 16;
        velocity->y = math_Mul(way.y, outwards) / 16;
    }
    return std::abs(outwards + downwards);
}
