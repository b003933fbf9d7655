#include "audio/game/listener.h"
#include "audio/banks/sets.h"
#include "combat/rounds/traces/traces.h"
#include "game/role.h"
#include "game/ticks.h"
#include "world/env/environment.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <cmath>
#include <numbers>

SoundListener snd_Listener;
Fixed snd_SpeedOfSound = SPEED_OF_SOUND;

namespace {

constexpr Fixed FARTHEST = 32767 * FIXED_ONE;
// A tick. A camera that is faster was put elsewhere; one whose speed changes by so much at once has made a leap.
constexpr Fixed JUMP_SPEED = 100 * FIXED_ONE / TICKS_PER_SECOND, LEAP = 10 * FIXED_ONE / TICKS_PER_SECOND;

FixedVec placeAtLastTick, stepAtLastTick;

// In floating point, where the difference of any two places fits.
struct Offset {
    double x, y, z;
    Offset(FixedVec from, FixedVec to) : x(double(to.x) - from.x), y(double(to.y) - from.y), z(double(to.z) - from.z) {}
    double Length() const { return std::sqrt(x * x + y * y + z * z); }
    bool FitsCube(Fixed half) const { return std::abs(x) <= half && std::abs(y) <= half && std::abs(z) <= half; }
};

}   // namespace

void snd_SetListener(const FixedPose& camera) {
    if (game_TickCount == 0) return;
    snd_Listener.position = camera.position;
    snd_Listener.heading = camera.yaw;
    snd_Listener.pitch = camera.pitch;
    sndtrig_SetUnderWater(envState.waterLevel != 0 && camera.position.z < envState.waterLevel);
}

void snd_TickListener(const FixedPose& camera) {
    FixedVec step = camera.position - placeAtLastTick;
    if (!Offset(placeAtLastTick, camera.position).FitsCube(JUMP_SPEED))
        snd_Listener.velocity = {};
    else {
        // Who gets in or out goes on as fast as before, or everything would sound higher or lower for a tick.
        if (Offset(stepAtLastTick, step).FitsCube(LEAP)) snd_Listener.velocity = step;
        stepAtLastTick = step;
    }
    placeAtLastTick = camera.position;
    snd_SetListener(camera);
}

Fixed snd_DistanceTo(FixedVec source) {
    return static_cast<Fixed>(std::min<double>(Offset(snd_Listener.position, source).Length(), FARTHEST));
}

bool snd_IsWithin(FixedVec source, Fixed range, Fixed* distance) {
    if (!Offset(snd_Listener.position, source).FitsCube(range)) return false;
    *distance = snd_DistanceTo(source);
    return *distance <= range;
}

Angle snd_BearingTo(FixedVec source) {
    Offset offset(snd_Listener.position, source);
    double bearing = std::atan2(offset.y, offset.x) * (0x80000000u / std::numbers::pi);
    return static_cast<Angle>(static_cast<int64_t>(bearing)) - snd_Listener.heading;
}

int snd_DirectionTo(FixedVec source) {
    constexpr uint32_t HALF_STEP = 0x800000;
    return static_cast<int>((static_cast<uint32_t>(snd_BearingTo(source)) + HALF_STEP) >> 24);
}

bool snd_IsAtListener(FixedVec source) {
    source.z = snd_Listener.position.z;
    return Offset(snd_Listener.position, source).FitsCube(FIXED_ONE / 2);
}

int snd_DirectionOf(FixedVec source, const DCB* owner) {
    const DCB* player = player_Local;
    bool players = owner && player && (owner == player || owner == player->mounted_on || owner == player->parent);
    return players || snd_IsAtListener(source) ? DIRECTION_AHEAD : snd_DirectionTo(source);
}

Fixed snd_OccludedDistance(Fixed distance, int blockedLines) {
    Fixed added = std::min(distance / 8, 10 * FIXED_ONE);
    for (int i = 0; i < blockedLines; ++i) added = 2 * added + 5 * FIXED_ONE;
    return static_cast<Fixed>(std::min<int64_t>(int64_t{distance} + added, INT32_MAX));
}

void snd_OcclusionTrace(const DCB* owner, FixedVec position, Fixed* distance) {
    position.z += FIXED_ONE / 8;   // off the ground that it lies on
    int blocked = 0;
    for (FixedVec raised : {FixedVec{}, FixedVec{0, 0, FIXED_ONE / 2}})
        blocked += !trace_LineOfSight(player_Local, owner, snd_Listener.position + raised, position + raised,
                                      /*lift=*/0, ALL_KINDS);
    *distance = snd_OccludedDistance(*distance, blocked);
}

void snd_DopplerPitch(uint32_t* pitch, FixedVec listener, FixedVec listenerVelocity, FixedVec source,
                      FixedVec sourceVelocity, int divisor) {
    Offset now(source, listener), next = now, change(sourceVelocity, listenerVelocity);
    next.x += change.x;
    next.y += change.y;
    next.z += change.z;
    double closing = (now.Length() - next.Length()) / std::max(divisor, 1);
    double sound = static_cast<double>(snd_SpeedOfSound) / TICKS_PER_SECOND;
    if (closing == 0) return;
    if (closing >= sound / 2)
        *pitch *= 2;
    else if (-closing >= sound / 2)
        *pitch /= 2;
    else
        *pitch = static_cast<uint32_t>(static_cast<uint64_t>((closing + sound) / sound * *pitch));
}
