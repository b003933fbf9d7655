#include "net/client/players.h"
#include "net/session/send.h"
#include "world/objects/dcb/persondcb.h"

ClientPlayers client_Players;

void client_CreatePlayerList(int slots) {
    client_Players = {.squads = std::move(client_Players.squads)};
    client_Players.entries.resize(static_cast<size_t>(slots));
}

void client_ForgetPlayerObjects() {
    client_Players.roster.clear();
    client_Players.scoreboard = {};
    client_Players.statistics.reset();
    client_Players.report = {};
    for (ClientPlayerEntry& entry : client_Players.entries) {
        entry.object = nullptr;
        entry.person_index = ClientPlayerEntry().person_index;
        entry.countdown = 0;
    }
}

void client_AskForPlayers() {
    net_SendToServer(PlayerInfoRequest{0, INFO_ALL | INFO_WALK});
    net_SendToServer(RosterRequest{});
}

void client_RefreshSquadTag(ClientPlayerEntry* entry) {
    auto squad = std::ranges::find(client_Players.squads, entry->squad_id, &SquadMessage::id);
    entry->squad_tag = entry->squad_id && squad != client_Players.squads.end() ? squad->tag : "";
}

ClientPlayerEntry* client_GetPlayer(int slot) {
    if (slot < 0 || slot >= std::ssize(client_Players.entries)) return nullptr;
    ClientPlayerEntry* entry = &client_Players.entries[static_cast<size_t>(slot)];
    return entry->in_use ? entry : nullptr;
}

ClientPlayerEntry* client_FindPlayer(const DCB* object) {
    for (ClientPlayerEntry& entry : client_Players.entries)
        if (object && entry.in_use && entry.object == object) return &entry;
    return nullptr;
}
