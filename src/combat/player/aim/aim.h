// What the local player aims at: how far away it is, what their weapon's seeker has locked on, and where a lobbed round
// would land. player_UpdateFrame keeps them current; the HUD and the fire command read them.
#pragma once
#include "core/math/fixed.h"

struct DCB;

struct PlayerAim {
    Fixed range = 0;   // to what is in their optics; 0: nothing within reach, or they do not look through any

    DCB* lock_target = nullptr;

    // Weapons with "LollyPop" or "2DImpact". Without a hit the point is where they stand.
    FixedVec impact_point;
    Fixed impact_distance = 0;   // over the ground
    Fixed impact_spread = 0;     // diameter
};
extern PlayerAim player_Aim;

void player_ResetAim();
void player_UpdateAim();                       // once a tick
void player_ForgetObject(const DCB* object);   // it is being removed: no lock, and no goal

FixedVec player_GetAimedPoint();   // what they look at, with or without optics; far away when that is the sky
void player_RandomSway();          // as the binoculars come up: they point a little aside

// With automatic zeroing, the step nearest to the range. 0 for a step that they have set: that is in their pitch
// already.
int player_GetAutomaticZeroStep();

// The point so far ahead of where a shot of this object would begin.
FixedVec sim_SetFiringOrigin(DCB* object, Fixed distance);
