// The listener, the camera's ear: how far away a sound is, where it comes from, and what stands in its way.
// Set at the end of every tick and again in every frame.
// Safe without a device.
#pragma once
#include "core/math/fixed.h"

struct DCB;

struct SoundListener {
    FixedVec position;
    Angle heading = 0;
    Angle pitch = 0;     // kept; directions lie in the plane
    FixedVec velocity;   // a tick
};
extern SoundListener snd_Listener;

inline constexpr Fixed SPEED_OF_SOUND = 330 * FIXED_ONE;   // a second
extern Fixed snd_SpeedOfSound;                             // 0: sounds arrive at once

void snd_SetListener(const FixedPose& camera);    // does nothing before the first tick has ended
void snd_TickListener(const FixedPose& camera);   // the same at a tick's end, where it also takes the velocity

// Distances stop just short of 32768 m.
Fixed snd_DistanceTo(FixedVec source);
bool snd_IsWithin(FixedVec source, Fixed range, Fixed* distance);   // the distance is set when it is

Angle snd_BearingTo(FixedVec source);                     // from the listener's heading
int snd_DirectionTo(FixedVec source);                     // the same as the nearest of 256 steps
bool snd_IsAtListener(FixedVec source);                   // too near in x and y to have a direction
int snd_DirectionOf(FixedVec source, const DCB* owner);   // 0 then, and for the player and what they ride on

// Occlusion makes a sound seem farther away, by how many of two lines of sight are blocked.
inline constexpr int OCCLUSION_LINES = 2;
Fixed snd_OccludedDistance(Fixed distance, int blockedLines);
void snd_OcclusionTrace(const DCB* owner, FixedVec position, Fixed* distance);

// Raises the pitch of what comes nearer and lowers that of what leaves, by an octave at most. Velocities are those of
// a tick, new place minus old; a divisor above 1 damps the change.
void snd_DopplerPitch(uint32_t* pitch, FixedVec listener, FixedVec listenerVelocity, FixedVec source,
                      FixedVec sourceVelocity, int divisor);
