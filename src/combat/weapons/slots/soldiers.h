// The weapons of computer soldiers, and on a client those of everybody else. Each has one, inside its object; a
// soldier's is named by the "weapon" line of its item.
#pragma once
#include "core/math/fixed.h"

struct PersonDcb;
struct WeaponDef;

void wpn_ArmSoldiers();                    // at mission start, once the weapons have their models
void wpn_ArmSoldier(PersonDcb* soldier);   // one who comes later

// On a client, of somebody else: what they hold as the server says. Null: nothing.
void wpn_PutInHands(PersonDcb* person, WeaponDef* weapon);

// Asks for one shot at a point. The shot leaves the eyes, whatever the body does meanwhile.
void wpn_FireAt(PersonDcb* soldier, FixedVec at);
