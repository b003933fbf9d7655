#include "server/rules/teamkills.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "server/checks/punts.h"
#include "server/rules/places/flags.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>

static constexpr int SUICIDES_MOST = 9;

static void CountCarrying(ServerPlayerSlot* slot) {
    DCB* carried = slot->player->carried;
    bool holdsFlag = carried && carried->item && gametype_IsFlagItem(carried->item->id);
    slot->carrySeconds = holdsFlag ? slot->carrySeconds + 1 : 0;
    if (!game_Match.flag_carry_time || slot->carrySeconds < game_Match.flag_carry_time) return;
    slot->carrySeconds = 0;
    server_ReturnFlag(carried);
    slot->player->last_attacker = nullptr;   // nobody has stopped them
    slot->player->health = -1;
}

void server_CountComradeKilled(ServerPlayerSlot* killer, const ServerPlayerSlot& victim) {
    static constexpr int EACH_MOST = 2;
    bool isFirst = stats_GetCounter(&killer->stats, STAT_FRIENDLY_KILLS) <= 1;   // their score began anew
    if (isFirst) killer->comradesKilled.clear(), killer->excusedKills = 0;
    uint32_t address = server_AddressOf(victim);
    auto isThere = [address](const ServerPlayerSlot& slot) { return slot.inUse && server_AddressOf(slot) == address; };
    auto players = static_cast<int>(std::ranges::count_if(server_Slots(), isThere));
    if (++killer->comradesKilled[address] > EACH_MOST * players) ++killer->excusedKills;
}

static void Judge(ServerPlayerSlot* slot) {
    int limit = game_Match.maxfriendlykills;
    if (limit >= 0 && stats_GetCounter(&slot->stats, STAT_FRIENDLY_KILLS) - slot->excusedKills > limit)
        return LogPuntEvent(slot, PUNT_TEAM_KILLS);
    if (stats_GetCounter(&slot->stats, STAT_SUICIDES) <= SUICIDES_MOST) return;
    server_LogPuntText(slot, "TeamKillCheck", "#S>9");
    LogPuntEvent(slot, PUNT_TEAM_KILLS);
}

void server_TeamKillCheck() {
    if (!game_Role.network_game) return;
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.IsInGame() || !slot.player) continue;
        CountCarrying(&slot);
        if (!slot.isHostSlot) Judge(&slot);
    }
}
