// "PLAYER" of the administration console. A target is a slot number, of which only the low 8 bits count, or "ALL".
#include "core/text/format.h"
#include "core/text/names.h"
#include "net/session/peers.h"
#include "server/admin/bans.h"
#include "server/admin/console/commands.h"
#include "server/admin/console/pages.h"
#include "server/rules/teams.h"
#include "server/senders.h"
#include "server/slots/slots.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <iterator>

static constexpr char USAGE[] = "USAGE -  PLAYER [LIST | PUNT | BAN | SWAPTEAM | KILL | ZEROSCORE] [# | ALL]";

// --- What happens to one of them

static bool Plays(const ServerPlayerSlot& slot) { return server_TakesPart(slot) && slot.player; }

static void SwapTeam(ServerPlayerSlot* slot) {
    server_SetPlayerTeam(slot->player, slot->player->team == 2 ? 1 : 2);
    server_BroadcastText(server_DescribeNewSide(slot->name, slot->player->team));
}

void admin_KillPlayer(PersonDcb* player) {
    if (player->flags & DCB_DEAD) return;
    player->killer = player->last_attacker = nullptr;
    player->hit_animation = dcb_PickAnimation(player, HIT_BLAST, 0, FALL_COLLAPSES);
    player->health = -1;
    if (player->on_event) player->on_event(player, EVENT_THINK, 0);   // marks them as dead, and tells everybody
}

static void Kill(ServerPlayerSlot* slot) { admin_KillPlayer(slot->player); }

static void ZeroScore(ServerPlayerSlot* slot) {
    stats_Free(&slot->stats);
    stats_Init(&slot->stats);
    slot->zoneCounters[ZONE_SECONDS] = 0;   // what counts on a hill
}

static void Nothing(ServerPlayerSlot*) {}

// The account goes into the list before they leave, as long as their connection knows it.
static AdminReplies Ban(ServerPlayerSlot* slot, const char* reason) {
    std::string who = text_Format("Player #%d \"%s\"", slot->number, text_Quotable(slot->name).c_str());
    if (!slot->connection) return {"ERROR - " + who + " not connected to a network."};
    const std::string& account = slot->connection->info.pc_id;
    if (account.empty()) return {"ERROR - " + who + " doesn't have a PCID."};
    if (!banlist_Add(account, slot->name)) return {"ERROR - " + who + " cannot be banned here."};
    banlist_Save();
    server_PuntSlot(slot, PUNT_BANNED, "", reason);
    return {"OK - Banned " + who + "."};
}

// --- The commands that only change a player's object or their score

static constexpr struct {
    const char* name;
    void (*run)(ServerPlayerSlot* slot);
    const char* one;
    const char* all;
} CHANGES[] = {
    {"SWAPTEAM", SwapTeam, "OK - Player Swapped.", "OK - All Players Swapped."},
    {"KILL", Kill, "OK - Player Killed.", "OK - All Players Killed."},
    {"ZEROSCORE", ZeroScore, "OK - Player Zeroed.", "OK - All Players Zeroed."},
    {"CEASEFIRE", Nothing, "OK - Player Modified.", "OK - All Players Modified."},
};

static AdminReplies ForAll(const std::string& command) {
    AdminReplies replies;
    const auto slots = server_Slots();
    if (name_Same(command, "PUNT")) {
        for (ServerPlayerSlot& slot : slots)
            if (server_IsPlayerSlot(slot) && !slot.isHostSlot) server_PuntSlot(&slot, PUNT_BANNED, "", "AdminPuntAll");
        return {"OK - All Players punted."};
    }
    if (name_Same(command, "BAN")) {
        for (ServerPlayerSlot& slot : slots)
            if (server_IsPlayerSlot(slot) && slot.player && !slot.isHostSlot)
                std::ranges::move(Ban(&slot, "AdminPunt"), std::back_inserter(replies));
        replies.push_back("OK - All Players Banned.");
        return replies;
    }
    for (const auto& change : CHANGES) {
        if (!name_Same(command, change.name)) continue;
        for (ServerPlayerSlot& slot : slots)
            if (Plays(slot)) change.run(&slot);
        return {change.all};
    }
    return {};
}

static AdminReplies ForOne(const std::string& command, ServerPlayerSlot* slot) {
    if (name_Same(command, "PUNT")) {
        if (slot->isHostSlot) return {"ERROR - Cannot punt Host."};
        server_PuntSlot(slot, PUNT_BANNED, "", "AdminPunt");
        return {"OK - Player punted."};
    }
    if (name_Same(command, "BAN")) {
        if (slot->isHostSlot) return {"ERROR - Cannot ban Host."};
        AdminReplies replies = Ban(slot, "AdminPunt");
        if (!replies[0].starts_with("ERROR")) replies.emplace_back("OK - Player Banned.");
        return replies;
    }
    for (const auto& change : CHANGES) {
        if (!name_Same(command, change.name)) continue;
        if (!Plays(*slot)) return {"ERROR - Player Not In Game."};
        change.run(slot);
        return {change.one};
    }
    return {};
}

AdminReplies admin_Player(AdminWords words) {
    if (words.empty()) return {USAGE};
    if (name_Same(words[0], "LIST")) return {admin_InGame() ? admin_PlayerList() : "ERROR - Not in Game State."};
    if (words.size() < 2) return {USAGE};
    if (name_Same(words[1], "ALL")) return ForAll(words[0]);
    int number = 0;
    ServerPlayerSlot* slot = admin_ReadNumber(words[1], &number) ? server_GetSlot(number & 0xFF) : nullptr;
    if (!slot || !slot->inUse) return {"ERROR - Player Not Found."};
    return ForOne(words[0], slot);
}
