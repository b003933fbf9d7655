// A computer soldier's mind: what he keeps between two thoughts, and the parts of his thinking. For soldier.cpp, which
// puts them in order. Not kept by saves: soldier_RestoreMinds begins it anew.
// All chance comes from random stream B, which neither pictures nor sounds touch.
#pragma once
#include "core/math/random.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/mission/airecord.h"
#include "world/sim/paths.h"

struct Mind {
    Angle heading = 0, pitch = 0;   // to be turned to
    int looks = 0;                  // for the next target: where in a crowd he goes on

    // --- going
    FixedVec path[PATH_POINTS];
    int path_count = 0, path_at = 0;
    FixedVec path_goal;
    FixedVec last_place;
    int stuck = 0;            // thoughts without getting on
    FixedVec stuck_at;        // where he was the last time that he needed another path
    FixedVec detour;          // where he goes first, round something that no path knows of
    int detour_ticks = 0;     // left for it
    bool off_post = false;    // something has drawn him away from where he stood
    Angle ordered_turn = 0;   // the last `turn_target` that he has obeyed

    // --- following
    bool at_leader = false;
    FixedVec leader_at;         // where he stood when this one last closed up
    int settling = 0;           // ticks that he has spent near a leader who stands, without reaching his place or seat
    bool left_behind = false;   // by a leader who has gone on during a fight

    // --- searching, and fleeing
    FixedVec clue;       // where the enemy was last seen or heard
    int searching = 0;   // ticks left
    int staring = 0;     // ticks left in which he only looks there
    bool arrived = false;
    int hiding = 0;   // ticks left in which he stays down, since somebody shoots at him whom he does not see

    // --- fighting
    int fire_wait = 0;   // ticks until the next shot
    int burst = 0;       // shots left of this one
    int bursts = 0;      // at this target from this place
    bool kneels = false;
    bool covered = false;   // he ducks between two bursts

    // --- a few steps to a better place, in a fight or out of the leader's way
    FixedVec step_goal;
    int step_ticks = 0;   // left for it
};

inline constexpr int SOLDIER_LAST_TRY = 4;   // thoughts without getting on, before he looks for another path

inline int soldier_Dice(int low, int high) { return low + static_cast<int>(math_RandomB()) % (high - low + 1); }
inline FixedVec soldier_Eyes(const PersonDcb& person) { return person.pose.position + person.eye_offset; }
inline Angle soldier_HeadingTo(FixedVec from, FixedVec to) { return math_FixedAtan2(to.y - from.y, to.x - from.x); }

// senses.cpp
// The point of the other that can be seen and hit from these eyes: his chest, or else his head. False: none.
bool soldier_FindOpenPoint(const PersonDcb& soldier, FixedVec eyes, const DCB& other, FixedVec* point);
bool soldier_Sees(const PersonDcb& soldier, const DCB& other, FixedVec* point);   // the same, if he notices him at all
DCB* soldier_FindTarget(PersonDcb* soldier, Mind* mind);
bool soldier_Listen(const PersonDcb& soldier, FixedVec* source);   // true: shots tell him of an enemy there

// going.cpp
void soldier_Halt(PersonDcb* soldier);
bool soldier_Stays(const PersonDcb& soldier);   // on guard, or held by a script: he does not leave his place
void soldier_Kneel(PersonDcb* soldier, bool down);
void soldier_LookAt(const PersonDcb& soldier, Mind* mind, FixedVec point);
bool soldier_GoTo(PersonDcb* soldier, Mind* mind, FixedVec goal, Fixed near);   // true once he is there
void soldier_PlanSteps(Mind* mind, FixedVec place);
bool soldier_TakesSteps(PersonDcb* soldier, Mind* mind);   // true: he is still on his way there
void soldier_TakePost(const PersonDcb& soldier);           // from now on he belongs where he stands
void soldier_FollowRoute(PersonDcb* soldier, Mind* mind);
bool soldier_SearchesOn(PersonDcb* soldier, Mind* mind);   // once a thought; false: it is over, and he is calm again
void soldier_Search(PersonDcb* soldier, Mind* mind);
void soldier_Hide(PersonDcb* soldier, Mind* mind, const DCB* shooter);   // from the clue; null: nobody knows who it was
void soldier_Flee(PersonDcb* soldier, Mind* mind);

// following.cpp
bool soldier_Follows(const PersonDcb& soldier);
void soldier_FollowLeader(PersonDcb* soldier, Mind* mind);
// In a fight, when the enemy is out of his reach: nearer to him, but beside the leader's line of fire and never far
// off.
void soldier_Support(PersonDcb* soldier, Mind* mind);
// True: whom he follows has gone on without him, so that he breaks off a fight.
bool soldier_IsLeftBehind(const PersonDcb& soldier, Mind* mind);

// places.cpp: where he fights from
bool soldier_IsTaken(const PersonDcb& soldier, FixedVec place);   // by somebody else
// Would a shot from there pass through somebody who is no enemy? Who kneels can be shot over.
bool soldier_HasFriendInLine(const PersonDcb& soldier, FixedVec eyes, FixedVec point);
bool soldier_FindClearLine(const PersonDcb& soldier, FixedVec point, FixedVec* place);   // a few steps aside
// He is hidden there when he kneels, and can shoot when he stands.
bool soldier_IsCover(const PersonDcb& soldier, FixedVec place, const DCB& enemy);
bool soldier_FindCover(const PersonDcb& soldier, const DCB& enemy, FixedVec* place);

// fighting.cpp
void soldier_TakeTarget(PersonDcb* soldier, Mind* mind, DCB* target);
void soldier_Fight(PersonDcb* soldier, Mind* mind);
void soldier_ResumeFight(const PersonDcb& soldier, Mind* mind);   // in one of the pauses between his bursts
void soldier_StartSearch(PersonDcb* soldier, Mind* mind, FixedVec clue);
