#include "server/rules/places/flags.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "server/life/notices.h"
#include "server/senders.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <utility>

static constexpr Fixed REACH = FIXED_ONE * 3 / 2, BODY_HEIGHT = 2 * FIXED_ONE;
static constexpr int BAY_RADIUS = 3;   // metres, where the mission gives none
static constexpr int LIES_MOST = 60 * TICKS_PER_SECOND;

namespace {

struct FlagState {
    DCB* flag;
    int id;                         // of its item; another one: the record belongs to something else by now
    const DCB* carrier = nullptr;   // in the last tick
    int side = 0;                   // theirs
    int lies = 0;                   // ticks, away from home
};

}   // namespace

static struct {
    std::vector<FlagState> flags;
    std::vector<const DCB*> bays;
} goals;

static bool IsBay(const DCB& object) {
    return object.item && object.item->id >= ITEM_ID_BAY_TEAM_1 && object.item->id <= ITEM_ID_BAY_LAST;
}

void server_ListFlags() {
    goals = {};
    if (!gametype_HasFlags(game_Start.game_type)) return;
    for (DCB& object : dcb_Moving())
        if (object.item && gametype_IsFlagItem(object.item->id)) goals.flags.push_back({&object, object.item->id});
    auto takeBay = [](const DCB& object) {
        if (IsBay(object)) goals.bays.push_back(&object);
    };
    for (const DCB& object : dcb_Moving()) takeBay(object);
    for (const DCB& object : dcb_Static()) takeBay(object);
}

// --- Questions

static int SideOfFlag(int id) { return id == ITEM_ID_FLAG_TEAM_1 ? 1 : id == ITEM_ID_FLAG_TEAM_2 ? 2 : 0; }

static int SideOfBay(int id) {
    static constexpr int SIDES[] = {1, 1, 2, 2, 4, 3};
    return SIDES[id - ITEM_ID_BAY_TEAM_1];
}

static bool IsNear(const DCB* player, const DCB* place, Fixed radius) {
    FixedVec way = place->pose.position - player->pose.position;
    return std::abs(way.z) < BODY_HEIGHT && math_Length2D(way.x, way.y) < radius;
}

static bool IsAtOwnBay(const DCB* player) {
    for (const DCB* bay : goals.bays) {
        if (!IsBay(*bay)) continue;   // a script has removed it
        bool own = !game_IsTeamGame() || SideOfBay(bay->item->id) == player->team;
        if (own && IsNear(player, bay, (bay->zone_radius ? bay->zone_radius : BAY_RADIUS) * FIXED_ONE)) return true;
    }
    return false;
}

static bool IsAtHome(const DCB* flag) {
    FixedVec way = flag->pose.position - dcb_AsVehicle(flag)->spawn_pose.position;
    return math_Length2D(way.x, way.y) < FIXED_ONE / 2;
}

// --- What happens to a flag

static void GoHome(DCB* flag) {
    if (flag->carrier) dcb_DropCarried(flag->carrier);
    dcb_ResetToSpawnPosition(flag);
    flag->placed = 0;
}

void server_ReturnFlag(DCB* flag) {
    GoHome(flag);
    server_AnnounceFlagReturned(flag);
}

// True: they had to do with it.
static bool Touch(DCB* player, DCB* flag) {
    int side = SideOfFlag(flag->item->id);
    if (side && side == player->team) {
        if (IsAtHome(flag)) return false;
        GoHome(flag);
        server_AnnounceFlagSaved(player, flag);
        return true;
    }
    if (player->carried) return false;
    dcb_AttachCarried(player, flag);
    server_ScoreEvent10(player);
    server_AnnounceFlagTaken(player, flag);
    return true;
}

static void TickFree(FlagState* state) {
    for (const ServerPlayerSlot& slot : server_Slots()) {
        bool plays = slot.IsPresent() && !slot.isSpectator && !slot.player->mounted_on;
        if (plays && IsNear(slot.player, state->flag, REACH) && Touch(slot.player, state->flag)) return;
    }
    state->lies = IsAtHome(state->flag) ? 0 : state->lies + 1;
    if (state->lies > LIES_MOST) server_ReturnFlag(state->flag);
}

// At home it was won, or brought back: everybody has heard so.
static void TellFall(const FlagState& state, const DCB* carrier) {
    if (IsAtHome(state.flag))
        server_SendSpecialItemState(state.flag);
    else
        server_AnnounceFlagDropped(carrier, state.side, state.flag);
}

void server_FlagTick() {
    for (FlagState& state : goals.flags) {
        DCB* flag = state.flag;
        if (!flag->item || flag->item->id != state.id) continue;   // it was captured for good
        const DCB* before = std::exchange(state.carrier, flag->carrier);
        if (flag->carrier) state.side = flag->carrier->team;
        if (before && !flag->carrier) TellFall(state, before);
        if (!flag->carrier)
            TickFree(&state);
        else if (IsAtOwnBay(flag->carrier))
            server_AnnounceObjectEvent(flag->carrier, flag);
        if (flag->carrier) state.lies = 0;
    }
}
