// People on their feet: what the control word and the animations make of them. The same code moves players, computer
// soldiers and, on a server without a picture, everybody.
// Called once per world tick for each person, after everything else has moved.
#pragma once
#include "world/objects/dcb/persondcb.h"

inline constexpr Fixed PERSON_RADIUS = 0x4CCD;        // 0.3 m
inline constexpr Fixed PERSON_STEP = FIXED_ONE / 2;   // what one climbs without a jump
inline constexpr Fixed GRAVITY = 167;                 // a tick, each tick: 9.8 m/s²

enum Stance { STANCE_STAND, STANCE_CROUCH, STANCE_PRONE };
inline Stance person_GetStance(const PersonDcb& person) {
    return person.control & CONTROL_PRONE    ? STANCE_PRONE
           : person.control & CONTROL_CROUCH ? STANCE_CROUCH
                                             : STANCE_STAND;
}
bool person_IsRunning(const PersonDcb& person);
bool person_JumpsNow(const PersonDcb& person);   // at their next update
Fixed person_GetEyeHeight(Stance stance);
Angle person_GetMovingAngle(const PersonDcb& person);   // from where they look, as their control word says
bool person_IsOnBareGround(const PersonDcb& person);    // which slopes: who lies there lies along it

// How fast somebody may land unhurt, in metres a second. Scripts change it ("fallmps").
extern int sim_FallSpeedLimit;

// The animation state that the local player is kept in, for authors; 0: none.
extern int sim_ForcedAnimation;

// Gives a person the animations of its kind, when the mission or a message has made it.
void sim_AttachAnimation(DCB* person);

void sim_UpdatePerson(PersonDcb* person);

// After a teleport or a respawn: standing still, on the ground, in its idle animation.
void sim_ResetMotionState(DCB* person);
// Runs the animations on to where they have settled, so that nobody begins a mission in the middle of a movement.
void sim_SettleAnimation(DCB* person);
