// Admission: whoever has connected proves that they have the same game and knows the passwords; then their line is
// measured and they wait for a slot (net/session/joining/joinqueue.h). The client's end: net/client/admission.h. Who is
// refused is disconnected with a code, for which their program has a text of its own.
#pragma once
#include "net/messages/admission.h"
#include <array>
#include <span>

struct NetworkConnection;
struct ServerPlayerSlot;

// Keys in "MPGameDisconnectCodes".
enum AdmissionRefusal {
    ADMITTED = 0,
    REFUSED_BUILD = 2,
    REFUSED_VERSION = 3,
    REFUSED_PROTOCOL = 4,
    REFUSED_KIND_1 = 6,
    REFUSED_KIND_2 = 7,
    REFUSED_SUB_PROTOCOL = 8,
    REFUSED_APPLICATION = 9,
    REFUSED_SPECTATORS = 14,
    REFUSED_TOO_MANY_SPECTATORS = 15,
    REFUSED_SPECTATOR_PASSWORD = 16,
    REFUSED_PASSWORD = 17,
    REFUSED_ANY_SIDE_PASSWORD = 18,
    REFUSED_SIDE_A_PASSWORD = 19,
    REFUSED_SIDE_B_PASSWORD = 20,
    REFUSED_PLAYER_PASSWORD = 21,
    REFUSED_NO_TICKET = 23,
    REFUSED_TICKET_NAME = 24,
    REFUSED_TICKET_ACCOUNT = 25,
    REFUSED_NO_JOIN_TICKET = 28,
    REFUSED_BANNED_ACCOUNT = 29,
    REFUSED_SAME_ACCOUNT = 30,
    REFUSED_BANNED_NAME = 31,
    REFUSED_EXPANSION = 47,
    REFUSED_EXPANSION_VERSION = 48,
};

// The keys with which the lobby makes tickets for this host: a new one every half minute, and the last six count.
struct HostKeyRing {
    std::array<int32_t, 6> keys = {};
    size_t current = 0, count = 0;

    void Reset();
    void Add();
    std::span<const int32_t> Valid() const { return {keys.data(), count}; }
    int32_t Current() const { return keys[current]; }
};
extern HostKeyRing server_HostKeys;

std::string server_PlayerPassword(uint32_t seed, std::string_view name);   // eight digits

void server_OnClientHello(NetworkConnection* peer, const HelloRequest& hello);
void server_OnReady(NetworkConnection* peer, const ReadyRequest& ready);
void server_OnProbeAnswer(NetworkConnection* peer, const ProbeRequest& answer);
void server_OnMedicSetting(ServerPlayerSlot* slot, const MedicSettingRequest& setting);   // once they have one
