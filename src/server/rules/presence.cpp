#include "server/rules/presence.h"
#include "combat/rules/score/scoretable.h"
#include "combat/rules/score/scoring.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "missions/load/records.h"
#include "server/rules/places/zones.h"
#include "server/rules/teams.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/places.h"
#include <algorithm>

static constexpr Fixed FLAG_ZONE = 20 * FIXED_ONE;
static constexpr int NEVER = 65535;   // seconds

// By their bit in a slot's zoneBits.
static constexpr int FLAG_ITEMS[] = {ITEM_ID_FLAG_NEUTRAL, ITEM_ID_FLAG_TEAM_1, ITEM_ID_FLAG_TEAM_2,
                                     ITEM_ID_FLAG_TEAM_4, ITEM_ID_FLAG_TEAM_3};

static struct { std::vector<const DCB*> flags, hills; } goals;

static int TeamOfFlag(const DCB& object) {
    const int* found = object.item ? std::ranges::find(FLAG_ITEMS, object.item->id) : std::end(FLAG_ITEMS);
    return found == std::end(FLAG_ITEMS) ? -1 : static_cast<int>(found - FLAG_ITEMS);
}

void server_ListGoals() {
    goals = {};
    auto take = [](const DCB& object) {
        int flag = TeamOfFlag(object);
        if (flag >= 0) goals.flags.push_back(&object);
        if (flag == 1 || flag == 2) ++server_State.team_flags[flag];
        bool target = object.item && (object.item->attrib & ITEM_SD);
        if (target && (object.team == 1 || object.team == 2)) ++server_State.team_targets[object.team];
    };
    for (const DCB& object : dcb_Moving()) take(object);
    for (const DCB& object : dcb_Static()) take(object);
    for (const DCB& marker : dcb_Markers())
        if (marker.item && marker.item->id == TYPE_ZONE) goals.hills.push_back(&marker);
}

void server_SendNextFlagState() {
    if (goals.flags.empty()) return;
    const DCB* flag = goals.flags[static_cast<size_t>(server_State.flag_turn++) % goals.flags.size()];
    if (flag->item && gametype_IsFlagItem(flag->item->id)) server_SendSpecialItemState(flag);
}

static bool IsWithin(const DCB* player, const DCB* centre, Fixed radius) {
    FixedVec way = player->pose.position - centre->pose.position;
    return math_Length2D(way.x, way.y) <= radius;
}

static bool IsContested(const DCB* point) {
    return point->zone && (server_Zones.CanTakeZone(1, point) || server_Zones.CanTakeZone(2, point));
}

static uint8_t ZoneBitOf(const DCB* zone) {
    return static_cast<uint8_t>(1 << (game_IsTeamGame() ? zone->team & 7 : 0));
}

static uint8_t FindZones(const DCB* player) {
    uint8_t bits = 0;
    for (const DCB* hill : goals.hills)
        if (hill->item && hill->item->id == TYPE_ZONE && IsWithin(player, hill, hill->size)) bits |= ZoneBitOf(hill);
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n)
        if (const DCB* point = dcb_GetInsertionPoint(n); server_IsInsideZone(point, player) && IsContested(point))
            bits |= ZoneBitOf(point);
    return bits;
}

static uint8_t FindFlags(const DCB* player) {
    uint8_t bits = 0;
    for (const DCB* flag : goals.flags) {
        const DCB* where = server_FindSlotByDcb(flag->carrier) ? flag->carrier : flag;
        int team = TeamOfFlag(*flag);
        if (team >= 0 && IsWithin(player, where, FLAG_ZONE)) bits |= static_cast<uint8_t>(1 << team);
    }
    return bits;
}

static void ScoreAlive(ServerPlayerSlot* slot) {
    int quantum = score_GetVar(VAR_ALIVE_QUANTUM);
    if (++slot->scoreTick < (quantum < 1 ? NEVER : quantum)) return;
    slot->scoreTick = 0;
    score_AddEvent(game_Start.game_type, slot->player, SCORE_ALIVE);
}

static void ScoreZone(ServerPlayerSlot* slot, uint8_t zones) {
    if (!zones) {
        slot->zoneCounters[ZONE_STAY_SECONDS] = 0;
        return;
    }
    ++slot->zoneCounters[ZONE_SECONDS];
    if (++slot->zoneCounters[ZONE_STAY_SECONDS] % std::max(score_GetVar(VAR_ZONE_QUANTUM), 1)) return;
    ScoreEvent event = gametype_HasHill(game_Start.game_type) ? SCORE_IN_ZONE
                       : zones >> (slot->team & 7) & 1        ? SCORE_IN_DEFEND_ZONE
                                                              : SCORE_IN_ATTACK_ZONE;
    score_AddEvent(game_Start.game_type, slot->player, event);
}

void server_ScorePresence() {
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.IsInGame() || !slot.player) continue;
        server_SendScoreCounter(&slot);
        bool present = slot.IsPresent() && !slot.isSpectator;
        if (present && game_Role.network_game) ScoreAlive(&slot);
        uint8_t zones = present ? FindZones(slot.player) : 0;
        slot.zoneBits = present ? zones | FindFlags(slot.player) : 0;
        ScoreZone(&slot, zones);
    }
}
