// Wounds and death of people, players and computer soldiers alike. Whoever takes health calls the person's event
// function afterwards; that ends here.
#pragma once
#include "core/math/fixed.h"

struct AmmoDef;
struct DCB;
struct PersonDcb;

// The event function of the class "plyr", and the first step of that of "sldr". On any event a living person with
// health below 1 dies, once.
void person_Event(DCB* person, int code, int argument);

// Damage without an attacker: a fall, bad air. `deathState` is the animation, should they die of it.
void person_Hurt(PersonDcb* person, int damage, int deathState);

void person_Resurrect(PersonDcb* person);   // alive and whole, where they lie

// The side that a hit comes from, when its source lies along this bearing: 0 ahead, 1 right, 2 behind, 3 left.
int person_GetHitQuarter(const DCB* person, Angle bearing);

// An area event has reached somebody. `physics` is the ammunition's "kz_physics": metres a second that it throws them.
void sim_OnHit(PersonDcb* person, int animation, int physics, FixedVec from, DCB* owner);
// ... or has come within twice its radius: the local player's picture flashes and shakes, a soldier is alarmed.
void sim_PlayerHitFeedback(PersonDcb* person, const AmmoDef& ammo, FixedVec from, DCB* owner);
