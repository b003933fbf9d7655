// The steps of a person's tick that walking people and remote ones share. Only for gait.cpp, person.cpp and remote.cpp.
#pragma once
#include "world/objects/dcb/persondcb.h"

inline constexpr Fixed SWIM_DEPTH = 0x16000;   // 1.38 m: deeper water carries a person

int person_ChooseState(const PersonDcb& person);          // the body state that the control word asks for
void person_RequestState(PersonDcb* person, int state);   // of the body
void person_TurnBody(PersonDcb* person);
void person_TurnFallen(PersonDcb* person);   // who has been shot turns into the fall, which goes by where they looked
void person_PushFromObjects(PersonDcb* person, FixedVec* at);   // and vehicles hurt him
void person_Land(PersonDcb* person);                            // with the speed at which he falls
void person_MoveEyes(PersonDcb* person);
