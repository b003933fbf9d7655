// A computer soldier's mind: what he keeps between two thoughts, and the parts of his thinking. For soldier.cpp, which
// puts them in order. Not kept by saves: it is found again within seconds.
// All chance comes from random stream B, which neither pictures nor sounds touch.
#pragma once
#include "core/math/random.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/mission/airecord.h"
#include "world/sim/paths/paths.h"

struct Mind {
    Angle heading = 0, pitch = 0;   // to be turned to

    // --- going
    FixedVec path[PATH_POINTS];
    int path_count = 0, path_at = 0;
    FixedVec path_goal;
    FixedVec last_place;
    int stuck = 0;           // thoughts without getting on
    bool off_post = false;   // something has drawn him away from where he stood
    bool at_leader = false;
    Angle ordered_turn = 0;   // the last `turn_target` that he has obeyed

    // --- searching, and fleeing
    FixedVec clue;       // where the enemy was last seen or heard
    int searching = 0;   // ticks left
    int staring = 0;     // ticks left in which he only looks there
    bool arrived = false;

    // --- fighting
    int fire_wait = 0;   // ticks until the next shot
    int burst = 0;       // shots left of this one
    int bursts = 0;      // at this target from this place
    int sidestep = 0;    // ticks left
    FixedVec side_goal;
    bool kneels = false;
};

inline int soldier_Dice(int low, int high) { return low + static_cast<int>(math_RandomB()) % (high - low + 1); }
inline FixedVec soldier_Eyes(const PersonDcb& person) { return person.pose.position + person.eye_offset; }
inline Angle soldier_HeadingTo(FixedVec from, FixedVec to) { return math_FixedAtan2(to.y - from.y, to.x - from.x); }

// senses.cpp
// The point of the other that can be seen and hit from these eyes: his chest, or else his head. False: none.
bool soldier_FindOpenPoint(const PersonDcb& soldier, FixedVec eyes, const DCB& other, FixedVec* point);
bool soldier_Sees(const PersonDcb& soldier, const DCB& other, FixedVec* point);   // the same, if he notices him at all
DCB* soldier_FindTarget(PersonDcb* soldier);
bool soldier_Listen(const PersonDcb& soldier, FixedVec* source);   // true: shots tell him of an enemy there

// going.cpp
void soldier_Halt(PersonDcb* soldier);
bool soldier_Stays(const PersonDcb& soldier);   // on guard, or held by a script: he does not leave his place
void soldier_Kneel(PersonDcb* soldier, bool down);
void soldier_LookAt(const PersonDcb& soldier, Mind* mind, FixedVec point);
bool soldier_GoTo(PersonDcb* soldier, Mind* mind, FixedVec goal, Fixed near);   // true once he is there
void soldier_FollowRoute(PersonDcb* soldier, Mind* mind);
bool soldier_Follows(const PersonDcb& soldier);
void soldier_Search(PersonDcb* soldier, Mind* mind);
void soldier_Flee(PersonDcb* soldier, Mind* mind);

// fighting.cpp
void soldier_TakeTarget(PersonDcb* soldier, Mind* mind, DCB* target);
void soldier_Fight(PersonDcb* soldier, Mind* mind);
void soldier_StartSearch(PersonDcb* soldier, Mind* mind, FixedVec clue);
