#include "combat/player/aim/goals.h"
#include "core/log/assert.h"
#include "core/math/distance.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/messages.h"
#include "missions/events/facts/outcome.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <span>
#include <utility>

PlayerGoals player_Goals;

static constexpr int ITEM_ID_PLAYER_WAYPOINT = 6089;
static constexpr int FLAG_BAY_IDS[] = {0, 4098, 4100, 4103, 4102};   // by team

static constexpr int GOAL_MARKER_IDS[] = {6026, 6027, 6028, 6092, 6093};

void player_ListGoalsByType() {
    player_Goals = {};
    auto add = [](auto pool, auto isGoal) {
        for (DCB& object : pool)
            if (object.item && isGoal(*object.item)) player_Goals.list.push_back(&object);
    };
    add(dcb_Static(), [](const ItemDef& item) { return item.attrib & ITEM_SD; });
    add(dcb_Moving(), [](const ItemDef& item) { return gametype_IsFlagItem(item.id) || (item.attrib & ITEM_SD); });
    auto isFlagBay = [](const ItemDef& item) { return item.id && std::ranges::count(FLAG_BAY_IDS, item.id); };
    add(dcb_Moving(), isFlagBay);
    add(dcb_Static(), isFlagBay);
    add(dcb_Markers(), [](const ItemDef& item) { return std::ranges::count(GOAL_MARKER_IDS, item.id); });
    add(dcb_Static(), [](const ItemDef& item) { return item.attrib & ITEM_ARMORY; });
}

// Stepping through the list

// The next one that passes the test, once round at most. Null: none.
template <class Test> static DCB* NextGoal(const DCB* from, int direction, Test test) {
    const std::vector<DCB*>& list = player_Goals.list;
    ptrdiff_t count = std::ssize(list), index = std::ranges::find(list, from) - list.begin();
    if (index == count) index = direction > 0 ? count - 1 : 0;   // none is selected: from an end
    for (ptrdiff_t step = 0; step < count; ++step) {
        index = (index + (direction > 0 ? 1 : count - 1)) % count;
        if (DCB* goal = list[static_cast<size_t>(index)]; goal && goal->item && test(goal)) return goal;
    }
    return nullptr;
}

static bool IsArmory(const DCB* goal) { return goal && goal->item && goal->item->attrib & ITEM_ARMORY; }

// They end the list: first the nearest of those that the player may use.
static void SortArmories() {
    auto rank = [](const DCB* goal) {
        bool useless = (goal->flags & DCB_HIDDEN) || dcb_RefusesUser(goal, player_Local);
        return std::pair(useless, math_Distance2D(goal->pose.position, player_Local->pose.position));
    };
    std::vector<DCB*>& list = player_Goals.list;
    if (player_Local) std::ranges::stable_sort(std::ranges::find_if(list, IsArmory), list.end(), {}, rank);
}

static bool Any(const DCB*) { return true; }
static bool IsTarget(const DCB* goal) { return goal->item->attrib & ITEM_SD; }

static bool IsCompleted(const DCB* goal) {
    const MarkerDcb* marker = dcb_AsMarker(goal);
    return marker && marker->completed;
}

void player_CycleGoal(int direction) {
    ASSERT(direction == 1 || direction == -1);
    PlayerGoals& g = player_Goals;
    if (!IsArmory(g.selected)) SortArmories();   // from one to the next the order stays: each has its turn
    DCB* next = g.list.size() < 2 ? nullptr : NextGoal(g.selected, direction, Any);
    if (!next) return;
    bool targets = game_Role.network_game && gametype_HasTargets(game_Start.game_type);
    if (targets && IsTarget(next) && next->health < 1 && next != g.skipped) {
        g.skipped = next;
        next = NextGoal(next, direction, Any);
    }
    g.selected = next;
}

void player_CycleTargetGoal(int direction) {
    int type = game_Start.game_type, team = player_Local ? player_Local->team : 0;
    if (team != 1 && team != 2) return;
    auto isHisToTake = [=](const DCB* goal) {
        if (type == GAMETYPE_CTF) return goal->item->id == (team == 1 ? ITEM_ID_FLAG_TEAM_2 : ITEM_ID_FLAG_TEAM_1);
        return gametype_HasTargets(type) && IsTarget(goal) && goal->team == 3 - team;
    };
    if (DCB* next = NextGoal(player_Goals.selected, direction, isHisToTake)) player_Goals.selected = next;
}

void player_SkipHiddenGoals() {
    DCB*& selected = player_Goals.selected;
    if (!selected || !IsCompleted(selected)) return;
    if (DCB* open = NextGoal(selected, 1, [](const DCB* goal) { return !IsCompleted(goal); })) selected = open;
}

void wpt_AdvanceCompleted() { player_SkipHiddenGoals(); }

// The flag games

static DCB* FindNearest(std::span<const int> itemIds, uint32_t skippedFlags) {
    DCB* nearest = nullptr;
    Fixed least = INT32_MAX;
    for (DCB* goal : player_Goals.list) {
        if (!goal || !goal->item || !std::ranges::count(itemIds, goal->item->id)) continue;
        Fixed distance = math_Distance2D(goal->pose.position, player_Local->pose.position);
        if ((goal->flags & skippedFlags) || distance >= least) continue;
        least = distance;
        nearest = goal;
    }
    return nearest;
}

// The flag that they have to get; home when they have it, or when there is none for them. In the game for one every bay
// is home.
static DCB* SelectNearest(uint32_t skippedFlags) {
    bool forOne = game_Start.game_type == GAMETYPE_FM;
    if (!player_Local || !gametype_HasFlags(game_Start.game_type)) return nullptr;
    if (!forOne && (player_Local->team < 1 || player_Local->team > 4)) return nullptr;
    std::span<const int> bays = std::span(FLAG_BAY_IDS).subspan(1);
    if (!forOne) bays = bays.subspan(player_Local->team - 1u, 1);
    int flag = game_Start.game_type != GAMETYPE_CTF ? ITEM_ID_FLAG_NEUTRAL
               : player_Local->team == 1            ? ITEM_ID_FLAG_TEAM_2
                                                    : ITEM_ID_FLAG_TEAM_1;
    DCB* nearest = player_Local->carried ? nullptr : FindNearest({&flag, 1}, skippedFlags);
    if (!nearest) nearest = FindNearest(bays, skippedFlags);
    if (nearest) player_Goals.selected = nearest;
    return nearest;
}

DCB* player_FindNearestGoal() { return SelectNearest(DCB_HIDDEN); }
DCB* player_UpdateNearestGoal() { return SelectNearest(0); }

// Every tick

// A waypoint's value holds the numbers of up to four win conditions, a byte each.
bool player_GoalConditionsMet(const DCB* goal, bool* out) {
    *out = false;
    const MarkerDcb* marker = dcb_AsMarker(goal);
    uint32_t named = marker ? static_cast<uint32_t>(marker->waypoint_value) : 0;
    for (uint32_t rest = named; rest; rest >>= 8) {
        uint32_t condition = rest & 0xFF;
        if (condition && (condition > 31 || !(evt_Outcome.win_met >> condition & 1))) return false;
    }
    *out = named != 0;
    return true;
}

static bool IsReached(const DCB* goal) {
    if (!goal->size) return false;   // something has to be done there
    int64_t dx = std::abs(int64_t{goal->pose.position.x} - player_Local->pose.position.x);
    int64_t dy = std::abs(int64_t{goal->pose.position.y} - player_Local->pose.position.y);
    return std::max(dx, dy) + std::min(dx, dy) / 2 <= goal->size;
}

// The pointer leaves a target when it is destroyed. Who selects the wreck again keeps it.
static void LeaveDestroyedTarget() {
    PlayerGoals& g = player_Goals;
    DCB* selected = g.selected;
    bool stands = selected && selected->item && IsTarget(selected) && selected->health >= 1;
    DCB* stood = std::exchange(g.standing, stands ? selected : nullptr);
    if (stands || !selected || stood != selected) return;
    auto isNext = [=](const DCB* goal) { return IsTarget(goal) && goal->team == selected->team && goal->health >= 1; };
    if (DCB* next = NextGoal(selected, 1, isNext)) g.selected = next;
}

void player_UpdateGoal() {
    PlayerGoals& g = player_Goals;
    if (g.list.empty()) return;
    if (game_Role.network_game && gametype_HasTargets(game_Start.game_type)) LeaveDestroyedTarget();
    bool carries = player_Local && player_Local->carried;
    bool carriesNow = std::exchange(g.carries, carries) != carries;
    if (g.list.size() == 1) {
        g.selected = g.list.front();
    } else if (gametype_HasFlags(game_Start.game_type) && (!g.selected || carriesNow)) {
        player_FindNearestGoal();
    } else if (!g.selected) {
        if (player_Local && player_Local->flags & DCB_HIDDEN) return;   // they have yet to come in
        SortArmories();   // where nothing else is listed, the pointer begins with one
        g.selected = g.list.front();
        player_SkipHiddenGoals();
        bool own = player_Local && g.selected->team == player_Local->team;
        if (own) player_CycleTargetGoal(1);   // where there are targets, to the enemy's
    } else if (gametype_IsCoop(game_Start.game_type) && g.selected != g.list.back()) {
        bool fulfilled = false;
        player_GoalConditionsMet(g.selected, &fulfilled);
        if (fulfilled || IsReached(g.selected)) player_CycleGoal(1);
    }
}

// Waypoints of team mates

MarkerDcb* player_ReceiveWaypoint(Fixed x, Fixed y, std::string_view name, DCB* sender) {
    name = name.empty() ? "Unknown" : name.substr(0, sizeof DCB::name - 1);
    int count = 0;
    for (MarkerDcb& old : dcb_Waypoints()) {
        if (!old.item_index || old.sender != sender) continue;
        if (old.pose.position.x == x && old.pose.position.y == y && old.name == name) return &old;
        ++count;
    }
    if (count >= WAYPOINTS_EACH) return nullptr;
    int item = itm_FindById(ITEM_ID_PLAYER_WAYPOINT);
    MarkerDcb* marker = item ? dcb_AsMarker(dcb_AllocObject(POOL_WAYPOINTS, /*key=*/1)) : nullptr;
    if (!marker) return nullptr;
    dcb_Clear(marker);
    marker->pose.position = {x, y, polytrn_GetGroundHeight(x, y)};
    marker->sender = sender;
    marker->label = 1;
    name.copy(marker->name, name.size());
    itm_BindObject(marker, item);
    if (!sender || sender == player_Local) return marker;
    hud_AddChatMessage("Waypoint \"" + text_Literal(name) + "\" received from " + text_Literal(sender->name) + ".",
                       /*colour=*/-1, LOG_TICKS);
    return marker;
}

void player_DeleteObject(DCB* object) { dcb_KillObject(object); }
