// Object-state replication: a record names an object, and the class of its item writes or reads the rest. The session
// layer never knows what the state holds.
#pragma once
#include "core/bytes/bytes.h"
#include "core/math/fixed.h"

struct DCB;

// What the server's compact positions count from: the origin of the world update that it writes now. Clients have it in
// client_State.world_origin.
extern FixedVec net_WorldOrigin;

enum NetSyncMode { SYNC_SERVER_WRITES = 1, SYNC_CLIENT_READS, SYNC_CLIENT_WRITES, SYNC_SERVER_READS };

enum NetSyncKind : uint8_t { SYNC_PLAYER_STATE = 10, SYNC_WORLD_UPDATE = 11 };

// What a class's net_sync function is given. It reads whole before it changes the object; negative: failed.
struct NetSyncRecord {
    DCB* object = nullptr;   // null: read over the state all the same, for what follows it
    NetSyncMode mode = SYNC_SERVER_WRITES;
    uint8_t kind = 0;            // the sender's choice: which of its layouts
    ByteWriter* out = nullptr;   // in the writing modes
    ByteReader* in = nullptr;    // in the reading ones
};

// 0, or -1: its class has no state, failed, or wrote more than `capacity` bytes of it.
int net_EncodeObjectState(DCB* object, Bytes* record, size_t capacity, uint8_t kind);   // on the server
int net_EncodeClientState(DCB* object, Bytes* record, size_t capacity, uint8_t kind);

void net_DecodeObjectState(DCB* expected, std::span<const uint8_t> record);   // on the server: only of that object
void net_DecodeServerState(std::span<const uint8_t> record);   // on a client, which asks about what it does not know

void obj_SendState(DCB* object, uint8_t kind, uint32_t delivery);   // to the other programs; rounds of the protocol
