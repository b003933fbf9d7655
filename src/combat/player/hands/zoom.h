// Aiming and zoom: how the local player holds the weapon: at the hip or at the eye, up or on its way; and what a scope
// is set to.
#pragma once
#include "combat/player/hands/pose.h"

inline constexpr float GUN_LOWERED = 65536;   // a metre below the pose at rest: out of sight

void player_ToggleZoom();
void player_ResetZoom();        // at the hip at once, binoculars down
void player_LowerForReload();   // remembers the zoom; player_RaiseAfterReload asks for it again
void player_RaiseAfterReload();
void player_LeaveZoom();             // only the flag: the weapon has nothing left to aim with
void player_AnimateRaise(bool up);   // into view, or out of it

// Once a tick. The first moves what is on its way, the second brings a weapon with a scope down while its owner walks,
// any weapon while they are in the air, and up again afterwards.
void player_TickPoses();
void player_HoldWhileMoving(bool moving);

void player_StepZero(int step);   // of the distance that the scope is set to
void player_StepMagnification(int step);
