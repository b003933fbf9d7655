// People who are hit by a vehicle.
#pragma once
#include "core/math/fixed.h"

struct DCB;
struct PersonDcb;

// The vehicle's hull has pushed them aside. Slow ones only push.
void veh_HitPerson(PersonDcb* person, DCB* vehicle, FixedVec push);
