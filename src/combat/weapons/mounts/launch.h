// Launching ordnance without a weapon's state machine, as vehicles and scripts do, and what guided rounds steer by.
#pragma once
#include "core/math/fixed.h"

struct DCB;

// Where a point lies, seen from somewhere.
struct PointBearing {
    Fixed distance = 0;
    Angle yaw = 0, pitch = 0;
};
PointBearing wpn_AimAnglesToTarget(const FixedPose& from, FixedVec target);   // in the world's axes
PointBearing wpn_AnglesToPoint(const FixedMatrix& frame, FixedVec point);     // in the frame's: 0 is ahead

// What the seeker of a round, or of the weapon that somebody holds, would follow. Null: nothing, or it has no seeker.
DCB* wpn_FindHeatSeekTarget(DCB* object);

// Sound, particles and light of a launch, and the request that makes the round. `owner` may be null: it falls from
// the sky.
void wpn_LaunchEffect(const FixedPose& launch, DCB* owner, int ammo);
void wpn_LaunchEffectHost(const FixedPose& launch, DCB* owner, int ammo);   // nothing on a client
