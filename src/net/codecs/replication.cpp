#include "net/codecs/replication.h"
#include "combat/rounds/rounds.h"
#include "game/role.h"
#include "net/messages/objects.h"
#include "net/session/send.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

FixedVec net_WorldOrigin;

static constexpr size_t STATE_MOST = 128;   // bytes of one that is sent on its own

namespace {

// | handle | item id, 2 | kind, 1 | the state |
// A round in flight has no handle, and its network id in place of the item's.
struct RecordHead {
    static constexpr size_t SIZE = 5;
    DcbHandle object = DCB_NONE;
    int item_id = 0;
    uint8_t kind = 0;

    void Describe(auto& fields) {
        fields.U16(object);
        fields.U16(item_id);
        fields.U8(kind);
    }
};

}   // namespace

static bool HasState(const DCB* object) {
    return object && object->item && object->item->object_class && object->item->object_class->net_sync;
}

static bool IsRound(const DCB* object) { return rounds_GetIndex(object) != ROUND_NONE; }

static int Encode(DCB* object, Bytes* record, size_t capacity, uint8_t kind, NetSyncMode mode) {
    if (!HasState(object)) return -1;
    ByteWriter out;
    RecordHead head{dcb_HandleOf(object), object->item->id, kind};
    if (IsRound(object)) head.item_id = static_cast<const Round*>(object)->net_id;
    net_WriteMessage(&out, head);
    NetSyncRecord sync{.object = object, .mode = mode, .kind = kind, .out = &out};
    if (object->item->object_class->net_sync(&sync) < 0 || out.Position() > RecordHead::SIZE + capacity) return -1;
    *record = out.Release();
    return 0;
}

int net_EncodeObjectState(DCB* object, Bytes* record, size_t capacity, uint8_t kind) {
    return game_Role.host ? Encode(object, record, capacity, kind, SYNC_SERVER_WRITES) : -1;
}

int net_EncodeClientState(DCB* object, Bytes* record, size_t capacity, uint8_t kind) {
    return Encode(object, record, capacity, kind, SYNC_CLIENT_WRITES);
}

static void Decode(DCB* object, ByteReader* state, uint8_t kind, NetSyncMode mode) {
    NetSyncRecord sync{.object = object, .mode = mode, .kind = kind, .in = state};
    if (HasState(object)) object->item->object_class->net_sync(&sync);
}

void net_DecodeObjectState(DCB* expected, std::span<const uint8_t> record) {
    if (!game_Role.host || record.size() < RecordHead::SIZE) return;
    ByteReader in(record);
    auto head = net_ReadMessage<RecordHead>(&in);
    if (dcb_FromHandle(head.object) == expected) Decode(expected, &in, head.kind, SYNC_SERVER_READS);
}

void net_DecodeServerState(std::span<const uint8_t> record) {
    if (record.size() < RecordHead::SIZE) return;
    ByteReader in(record);
    auto head = net_ReadMessage<RecordHead>(&in);
    if (head.object == DCB_NONE) {
        Round* round = rounds_FindByNetId(head.item_id);
        if (round && round->active) Decode(round, &in, head.kind, SYNC_CLIENT_READS);
        return;
    }
    DCB* object = dcb_FromHandle(head.object);
    if (!object) return;
    if (object->item && object->item == itm_Get(itm_FindById(head.item_id)))
        Decode(object, &in, head.kind, SYNC_CLIENT_READS);
    else
        net_SendToServer(UnknownObjectRequest{{head.object}});
}

void obj_SendState(DCB* object, uint8_t kind, uint32_t delivery) {
    ObjectStateMessage message;
    if (net_EncodeObjectState(object, &message.record, STATE_MOST, kind) == 0)
        net_Send(TO_REMOTE_PLAYERS, std::move(message), delivery);
}
