// The world's objects on their way to a client, pool after pool, one message in a frame.
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "server/setup/records.h"
#include "server/setup/setup.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/terrain/data/tiledata.h"

enum WorldStep : int16_t {
    STEP_BEGIN,
    STEP_STATIC,
    STEP_MOVING,
    STEP_PEOPLE,
    STEP_MARKERS,
    STEP_TILES,
    STEP_TEXTS,
    STEP_END
};

static uint32_t Now() { return std::max(time_TickMs(), 1u); }

void server_OnWorld(ServerPlayerSlot* slot, const WorldRequest&) {
    if (slot->isHostSlot || slot->IsInGame()) return;
    server_BeginStep(slot, SLOT_WORLD);
    net_Send(ToSlot(slot), WorldBeginsMessage{{Now()}});
}

// Adds records from the slot's cursor on until the message is full. Its last record then begins the next message.
template <typename Message, typename Describe>
static void SendTable(ServerPlayerSlot* slot, int pool, Message message, size_t margin, Describe describe) {
    size_t size = 4;
    for (int count = dcb_GetCount(pool); slot->worldCursor < count; ++slot->worldCursor) {
        size_t before = message.records.size();
        describe(dcb_GetObject(pool, slot->worldCursor), &message.records);
        if (message.records.size() == before) continue;
        ByteWriter record;
        net_WriteMessage(&record, message.records.back());
        size += record.Position();
        if (size + margin > TABLE_BYTES) break;
    }
    net_Send(ToSlot(slot), std::move(message));
    if (slot->worldCursor < dcb_GetCount(pool)) return;
    slot->worldCursor = 0;
    ++slot->worldStep;
}

static void SendStatic(ServerPlayerSlot* slot) {
    SendTable(slot, POOL_STATIC, StaticTableMessage{static_cast<uint16_t>(slot->worldCursor)}, /*margin=*/40,
              [](const DCB* object, auto* records) { records->push_back(server_DescribeStatic(*object)); });
}

static void SendMoving(ServerPlayerSlot* slot) {
    SendTable(slot, POOL_MOVING, MovingTableMessage{}, /*margin=*/110, [](DCB* object, auto* records) {
        if (object->item) records->push_back(server_DescribeMoving(*dcb_AsVehicle(object)));
    });
}

static void SendPeople(ServerPlayerSlot* slot) {
    SendTable(slot, POOL_PEOPLE, PeopleTableMessage{}, /*margin=*/100, [](const DCB* object, auto* records) {
        if (object->item) records->push_back(server_DescribePerson(*dcb_AsPerson(object)));
    });
}

static void SendMarkers(ServerPlayerSlot* slot) {
    SendTable(
        slot, POOL_MARKERS, MarkerTableMessage{static_cast<uint16_t>(slot->worldCursor)}, /*margin=*/30,
        [](const DCB* object, auto* records) { records->push_back(server_DescribeMarker(*dcb_AsMarker(object))); });
}

static void SendTiles(ServerPlayerSlot* slot) {
    ByteWriter piece;
    int cursor = slot->worldCursor;
    if (polytrn_WriteTileDataPiece(&piece, TABLE_BYTES, &cursor)) {
        slot->worldCursor = static_cast<int16_t>(cursor);
        net_Send(ToSlot(slot), TileDataMessage{piece.Release()});
        return;
    }
    slot->worldCursor = 0;
    ++slot->worldStep;
}

void server_WorldStep(ServerPlayerSlot* slot) {
    switch (slot->worldStep) {
    case STEP_BEGIN:
        slot->worldCursor = 0;
        ++slot->worldStep;
        return;
    case STEP_STATIC:
        return SendStatic(slot);
    case STEP_MOVING:
        return SendMoving(slot);
    case STEP_PEOPLE:
        return SendPeople(slot);
    case STEP_MARKERS:
        return SendMarkers(slot);
    case STEP_TILES:
        return SendTiles(slot);
    case STEP_TEXTS:
        server_SendBriefing(slot);
        ++slot->worldStep;
        return;
    default:
        net_Send(ToSlot(slot), WorldEndsMessage{{Now()}});
        server_SetSlotState(slot, SLOT_WORLD_SENT);
    }
}
