// Impacts: what a round does to what it meets, and whether it flies on. Called by the flight for the nearest hit.
#pragma once
#include "combat/rounds/traces/hittest.h"

struct AmmoDef;
struct FireOrder;
struct Round;

enum HitTarget { HIT_NOTHING = -1, HIT_TERRAIN, HIT_STATIC, HIT_MOVING, HIT_PERSON, HIT_WATER };

// Each may free the round.
void rounds_HitTerrain(Round* round, FixedVec point);
void rounds_HitObject(Round* round, const HitSegment& segment, FixedVec point);
void rounds_HitPerson(Round* round, const HitSegment& segment, FixedVec point);
void rounds_HitWater(Round* round, const HitSegment& segment, FixedVec point);
void rounds_Explode(Round* round);   // where it is, without a hit

Fixed rounds_GetPassCost(int material);   // the energy that it takes from a round; 0: it stops the round
void rounds_PenetrateMaterial(Fixed cost, Round* round);

void rounds_NearMiss(const HitSegment& segment, Round* round);

// What a knife meets within its reach: plays that effect and gives its tag, or 0. The kill zone does the damage.
int rounds_MeleeTrace(const FireOrder& order, const AmmoDef& ammo);
