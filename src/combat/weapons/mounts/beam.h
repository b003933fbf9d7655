// The laser on a weapon that somebody else holds: where its beam starts, as the weapon is drawn in this frame.
#pragma once
#include "core/math/fixed.h"

struct PersonDcb;
struct WeaponDef;

// The launch point of the weapon's third-person model, and its direction of length 1.
// False: the weapon has no such point, or the body no hand.
bool player_GetBeamRay(FixedVec* origin, FixedVec* direction, const PersonDcb& person, const WeaponDef& weapon);
