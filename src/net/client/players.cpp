/*
 * Holds what the client knows of the server's players, all in client_Players. The list is created
 * with the server's number of slots before entries are looked up; messages then fill it.
 */
#include "net/client/players.h"
#include "core/lists/namedlist.h"
#include "net/session/send.h"
#include "world/objects/dcb/persondcb.h"

ClientPlayers client_Players;

void client_CreatePlayerList(int slots) {
    // Everything starts anew except the squads, which are moved over.
    client_Players = {.squads = std::move(client_Players.squads)};
    nlist_SetCapacity(&client_Players.entries, slots);
}

void client_ForgetPlayerObjects() {
    client_Players.roster.clear();
    client_Players.scoreboard = {};
    client_Players.statistics.reset();
    client_Players.report = {};
    for (ClientPlayerEntry& entry : client_Players.entries) {
        entry.object = nullptr;
        // Back to the value that a new entry has, 255.
        entry.person_index = ClientPlayerEntry().person_index;
        entry.countdown = 0;
    }
}

void client_AskForPlayers() {
    net_SendToServer(PlayerInfoRequest{0, INFO_ALL | INFO_WALK});
    net_SendToServer(RosterRequest{});
}

void client_RefreshSquadTag(ClientPlayerEntry* entry) { nlist_RefreshSquadTag(entry, &client_Players.squads); }

ClientPlayerEntry* client_GetPlayer(int slot) { return nlist_GetEntry(&client_Players.entries, slot); }

// Entries without an object hold null too, so a null must not reach the search.
ClientPlayerEntry* client_FindPlayer(const DCB* object) {
    return object ? nlist_FindByPtr(&client_Players.entries, object) : nullptr;
}
