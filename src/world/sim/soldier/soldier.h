// Computer soldiers: what they see, where they go, when they shoot. Only the host thinks for them; it writes the same
// control word that a player's keys write.
// soldier_Event is the event function of the class "sldr"; a think comes every few ticks, spread over the soldiers.
// Between two thinks sim_SteerSoldiers turns them smoothly, once per world tick before the people move.
#pragma once
#include "core/math/fixed.h"

struct DCB;
struct PersonDcb;

inline constexpr int SOLDIER_THINK = 12;   // ticks between two thoughts

void soldier_Event(DCB* object, int code, int argument);
void soldier_ResetMinds();   // at mission start
void sim_SteerSoldiers();

// What the rooms above provide: a soldier's shot at a point, what the local player feels of a fall, and the record of
// who has seen whom.
struct SoldierServices {
    void (*fire)(PersonDcb* soldier, FixedVec at) = nullptr;
    void (*player_hurt)() = nullptr;
    void (*targets)(DCB* who, DCB* whom) = nullptr;
    void (*spots)(DCB* who, DCB* whom) = nullptr;
    void (*reaches)(DCB* who, int route, int point) = nullptr;
};
extern SoldierServices soldier_Services;

// Opens or closes the nearest door that somebody stands in front of; false: there is none.
bool sim_UseDoor(DCB* person);
