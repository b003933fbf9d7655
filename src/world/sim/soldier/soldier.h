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
void soldier_Alarm(DCB* person, FixedVec source);   // something has happened there; nothing for others than soldiers
void soldier_HearRound(const DCB* shooter, FixedVec from, FixedVec to);   // it flies from here to there in this tick
void soldier_ResetMinds();                                                // at mission start
void soldier_RestoreMinds();                                              // after a load: orders hold
void soldier_Join(PersonDcb* person);                                     // one who comes later
void sim_SteerSoldiers();

// Opens or closes the nearest door that somebody stands in front of; false: there is none.
bool sim_UseDoor(DCB* person);
bool sim_OpenDoor(DCB* person);   // the nearest that is closed
