#include "net/client/players.h"
#include "world/objects/dcb/persondcb.h"

ClientPlayers client_Players;

void client_CreatePlayerList(int slots) {
    client_Players = {};
    client_Players.entries.resize(static_cast<size_t>(slots));
}

void client_ForgetPlayerObjects() {
    client_Players.roster.clear();
    client_Players.scoreboard = {};
    for (ClientPlayerEntry& entry : client_Players.entries) {
        entry.object = nullptr;
        entry.person_index = ClientPlayerEntry().person_index;
        entry.countdown = 0;
    }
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
