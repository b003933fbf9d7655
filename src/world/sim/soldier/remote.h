// Remote people: those whom another program moves. On a host they are the players of other machines, on a client
// everybody but the local player. Reports come several ticks apart, late and with gaps. Between two of them a person
// goes on as they went, and is drawn a little after where they should be, so that neither a stop nor a gap shows.
//
// sim_UpdatePerson calls the last two in place of the steps that move the others.
#pragma once
#include "world/objects/dcb/persondcb.h"

bool person_IsRemote(const PersonDcb& person);

struct PersonReport {
    FixedPose pose;                // its position on the parent, when there is one
    DcbHandle parent = DCB_NONE;   // what they stand on, if that can move
    FixedVec velocity;             // along the world's axes, without the parent's
    uint32_t flags = 0;            // DCB_AIRBORNE and DCB_IN_WATER
    bool runs = false;
};
PersonReport person_Describe(const PersonDcb& person);
void person_TakeReport(PersonDcb* person, const PersonReport& report);
void person_JumpToReport(PersonDcb* person);   // at once where the last report has them
// Where they are so many ticks after it, if they went on as they said.
FixedVec person_Foresee(const PersonDcb& person, int ticks);
// Nobody is deeper than the ground, or than one swims: a changed program would say so, and be hit by nobody.
FixedVec person_Lifted(FixedVec place);

// Whoever puts somebody elsewhere says so: on the host it makes their client follow.
void person_MarkPlaced(PersonDcb* person);

void person_FollowLook(PersonDcb* person);
void person_Follow(PersonDcb* person);
