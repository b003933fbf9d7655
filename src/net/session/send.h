// Sending game messages: a client's requests to its server, and the server's messages to the peers that it chooses.
// A message is queued at once and leaves with the last pump of its sender's tick. Without a session nothing happens.
//
//     net_Send(ToSlot(slot), FireClockMessage{...});
#pragma once
#include "net/messages/message.h"

struct NetworkConnection;
struct ServerPlayerSlot;

// Rules for each peer, applied in this order. One that it fails leaves it out; one that it passes selects it.
enum TargetBit : uint32_t {
    TARGET_EVERY_PEER = 0x1,
    TARGET_ONLY_PEER = 0x2,
    TARGET_NOT_PEER = 0x4,
    TARGET_LOCAL = 0x8,        // selects this program's own connection, and leaves nobody out
    TARGET_NOT_LOCAL = 0x10,   // selects nobody
    TARGET_ONLY_SLOT = 0x20,
    TARGET_NOT_SLOT = 0x40,
    TARGET_IN_GAME = 0x80,
    TARGET_TEAM = 0x100,
    TARGET_MEDICS = 0x400,
    TARGET_WITH_SLOT = 0x1000,   // of those not left out, exactly who has one
};

struct Recipients {
    uint32_t word = 0;   // TargetBit
    const NetworkConnection* peer = nullptr;
    const ServerPlayerSlot* slot = nullptr;
    int team = 0;
    bool relayed = false;   // see Relayed
};

inline constexpr Recipients TO_PLAYERS = {TARGET_IN_GAME};
inline constexpr Recipients TO_REMOTE_PLAYERS = {TARGET_IN_GAME | TARGET_NOT_LOCAL};   // the host has it already
inline constexpr Recipients TO_REMOTE_SLOTS = {TARGET_WITH_SLOT | TARGET_NOT_LOCAL};
constexpr Recipients ToPeer(const NetworkConnection* peer) { return {TARGET_ONLY_PEER, peer}; }
constexpr Recipients ToSlot(const ServerPlayerSlot* slot) { return {TARGET_ONLY_SLOT, nullptr, slot}; }
constexpr Recipients ToPlayer(const ServerPlayerSlot* s) { return {TARGET_ONLY_SLOT | TARGET_IN_GAME, nullptr, s}; }
constexpr Recipients ToOthers(const ServerPlayerSlot* s) { return {TARGET_NOT_SLOT | TARGET_IN_GAME, nullptr, s}; }
constexpr Recipients ToTeam(int team) { return {TARGET_TEAM | TARGET_IN_GAME, nullptr, nullptr, team}; }
constexpr Recipients ToMedics(int team) { return {ToTeam(team).word | TARGET_MEDICS, nullptr, nullptr, team}; }
// What one client may have sent to others as often as they like: a receiver who is far behind does not get it, because
// a full queue would end their connection.
constexpr Recipients Relayed(Recipients to) {
    to.relayed = true;
    return to;
}

// A body above BODY_MOST is dropped, with a line in the log. -1: the connection did not take it.
int net_SendToServer(uint8_t id, uint32_t delivery, std::span<const uint8_t> body);
void net_SendToSelected(const Recipients& to, uint8_t id, uint32_t delivery, std::span<const uint8_t> body);
void net_SendOnConnection(const NetworkConnection* peer, uint8_t id, uint32_t delivery, std::span<const uint8_t> body);

ByteWriter* net_BeginBody();   // the one buffer, emptied; the protocol copies what is sent

template <typename Request> int net_SendToServer(Request request) {
    ByteWriter* body = net_BeginBody();
    net_WriteMessage(body, request);
    return net_SendToServer(Request::ID, Request::DELIVERY, body->Data());
}

template <typename Message>
void net_Send(const Recipients& to, Message message, uint32_t delivery = Message::DELIVERY) {
    ByteWriter* body = net_BeginBody();
    net_WriteMessage(body, message);
    net_SendToSelected(to, Message::ID, delivery, body->Data());
}
