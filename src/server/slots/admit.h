// Admitting and removing players: from a connection to a filled slot with a side, a class and an object, and back.
#pragma once
#include <cstdint>
#include <string>

struct NetJoinInfo;
struct NetworkConnection;
struct ServerPlayerSlot;

inline constexpr uint8_t TEAM_ANY = 255;

struct PlayerAddRequest {
    NetworkConnection* connection = nullptr;
    bool isLoopback = false;   // the host's own player
    std::string name;
    int32_t connectionId = 0;
    std::string password;
    uint8_t team = TEAM_ANY;
    uint16_t skins[2] = {};   // by side
    int playerClass = 0;      // 0: the usual one
    uint8_t voices[2] = {};
    bool isSpectator = false;
};

// Null: no server runs, or no slot is free.
ServerPlayerSlot* server_PlayerAdd(const PlayerAddRequest& request);
ServerPlayerSlot* server_NewSlotForPeer(NetworkConnection* peer);
void server_InitLocalPlayerSlot(const NetJoinInfo& info);
void server_RenewName(ServerPlayerSlot* slot);   // as a mission begins: a namesake, or their own lost line, may be gone

void server_SetSlotTeam(ServerPlayerSlot* slot, int team);   // with that side's skin and voice; their object too
void server_CreatePlayerObject(ServerPlayerSlot* slot);   // and their weapons. It stays null when the mission has none

void server_PlayerRemove(ServerPlayerSlot* slot);
void server_RemoveSlotOnDisconnect(NetworkConnection* peer);
