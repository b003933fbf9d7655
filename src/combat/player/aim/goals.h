// The objective pointer: which of the mission's goals the HUD points the local player to.
// The client fills the list when they enter a mission; player_UpdateFrame moves the pointer on. Also the waypoints that
// team mates send them.
#pragma once
#include "core/math/fixed.h"
#include <string_view>
#include <vector>

struct DCB;
struct MarkerDcb;

struct PlayerGoals {
    std::vector<DCB*> list;
    DCB* selected = nullptr;
    DCB* skipped = nullptr;    // the destroyed target that was passed over last
    bool carries = false;      // the player, a flag
    DCB* standing = nullptr;   // the selected target, as long as it is not destroyed
};
extern PlayerGoals player_Goals;

void player_ListGoalsByType();                // outside co-operative games: targets, flags, bays, markers and armories
void player_UpdateGoal();                     // once a tick
void player_CycleGoal(int direction);         // 1 or -1
void player_CycleTargetGoal(int direction);   // only through the enemy's targets, or their flags
// In the flag games: selects the nearest flag that they have to get, or their nearest bay when they carry one.
DCB* player_FindNearestGoal();     // of those that are there
DCB* player_UpdateNearestGoal();   // ... hidden or not
void player_SkipHiddenGoals();     // past the waypoints that are completed
void wpt_AdvanceCompleted();       // after a mission event has completed some

// False: one of the win conditions that the goal names is still open. `out` is true when it names any and all are met.
bool player_GoalConditionsMet(const DCB* goal, bool* out);

// The markers that players set for each other. There is room for 128 of all: none of them fills another's map.
inline constexpr int WAYPOINTS_EACH = 16;
MarkerDcb* player_ReceiveWaypoint(Fixed x, Fixed y, std::string_view name, DCB* sender);   // null: too many
void player_DeleteObject(DCB* object);
