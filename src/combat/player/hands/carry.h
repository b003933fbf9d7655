// Weapon sway, what its owner's body does to a weapon in hand: it swings with the steps, follows a turn a little late
// and lags behind in a fall. Only what the player sees: shots leave from the eyes.
#pragma once
#include "combat/player/hands/pose.h"

struct PersonDcb;

struct Carriage {
    GunPose sway;      // to be added to the pose; goes to nothing when its owner stands still
    FixedPose last;    // of the owner, a tick ago
    Angle steps = 0;   // a turn is one of each foot
    bool begun = false;
};

void carry_Tick(Carriage* c, const PersonDcb& owner);   // once a tick
