// The weapons of computer soldiers. Each has one, inside its object, named by the "weapon" line of its item.
#pragma once
#include "core/math/fixed.h"

struct PersonDcb;

void wpn_ArmSoldiers();                    // at mission start, once the weapons have their models
void wpn_ArmSoldier(PersonDcb* soldier);   // one who comes later

// Asks for one shot at a point. The shot leaves the eyes, whatever the body does meanwhile.
void wpn_FireAt(PersonDcb* soldier, FixedVec at);
