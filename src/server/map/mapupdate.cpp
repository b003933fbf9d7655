#include "server/map/mapupdate.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "hud/overlays/blips.h"
#include "net/messages/mission.h"
#include "net/session/send.h"
#include "server/map/blipkinds.h"
#include "server/map/markers.h"
#include "server/rules/places/zones.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/places.h"
#include "world/objects/sides.h"
#include <utility>

static constexpr int TURNS = 128;                // updates until every vehicle and person had its turn
static constexpr int CARRIER_SHOWN_AFTER = 60;   // seconds with the flag

namespace {

// Gathers blips, and sends them whenever a message is full.
struct BlipBatch {
    const ServerPlayerSlot* slot;
    Delivery delivery;
    BlipsMessage message = {};

    bool Add(const std::optional<BlipsMessage::Blip>& blip) {   // true: that filled one
        if (blip) message.blips.push_back(*blip);
        if (message.blips.size() < BlipsMessage::MOST) return false;
        Flush();
        return true;
    }
    void Flush() {
        if (!message.blips.empty()) net_Send(ToSlot(slot), std::exchange(message, {}), delivery);
    }
};

}   // namespace

static void SendMarkers(const ServerPlayerSlot* slot) {
    TeamMarkersMessage message;
    for (const TeamMarker& marker : server_TeamMarkers())
        if (AreComrades(marker.owner, slot->player))
            message.markers.push_back({dcb_HandleOf(marker.owner), marker.position,
                                       static_cast<uint16_t>(marker.frames / TICKS_PER_SECOND), marker.kind,
                                       marker.radius});
    if (!message.markers.empty()) net_Send(ToSlot(slot), std::move(message));
}

static bool IsShown(const DCB& object) {
    return object.item && !(object.flags & DCB_HIDDEN) && !(object.item->attrib & ITEM_SPAWN_POINT);
}

// One full message an update, so that a town does not flood a newcomer.
static void AddStaticObjects(ServerPlayerSlot* slot, BlipBatch* batch) {
    while (slot->mapCursor < dcb_GetCount(POOL_STATIC)) {
        const DCB& object = *dcb_GetObject(POOL_STATIC, slot->mapCursor++);
        if (IsShown(object) && !(object.flags2 & DCB2_NO_RADAR) && batch->Add(server_GetBlip(object))) return;
    }
    slot->mapCursor = 0;
    slot->entryFlags &= static_cast<uint8_t>(~ENTRY_OWES_MAP);
}

static void AddInsertionPoints(int team, BlipBatch* batch) {
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n) {
        const DCB* point = dcb_GetInsertionPoint(n);
        auto blip = point->item ? server_GetBlip(*point) : std::nullopt;
        if (blip && server_Zones.CanTakeZone(team, point)) blip->zone |= BlipsMessage::OWN_MAY_TAKE;
        if (blip && server_Zones.CanTakeZone(server_GetOpponent(team), point))
            blip->zone |= BlipsMessage::OTHERS_MAY_TAKE;
        batch->Add(blip);
    }
}

static void AddMovingThings(const ServerPlayerSlot* slot, BlipBatch* batch) {
    for (int i = slot->mapOffset; i < dcb_GetCount(POOL_MOVING); i += TURNS) {
        const DCB& object = *dcb_GetObject(POOL_MOVING, i);
        if (!IsShown(object)) continue;
        const DCB* parent = object.parent;
        bool partOfVehicle =
            (object.item->attrib & ITEM_EWEAP) && parent && parent->item && parent->item->kind != KIND_BUILDING;
        bool ofOthers = object.team && object.team != slot->team && !slot->isSpectator;
        bool secret = game_Role.network_game && obj_IsVehicle(&object) && ofOthers;
        if (!partOfVehicle && !secret) batch->Add(server_GetBlip(object));
    }
}

static void AddPeople(const ServerPlayerSlot* slot, BlipBatch* batch) {
    for (int i = slot->mapOffset; i < dcb_GetCount(POOL_PEOPLE); i += TURNS) {
        const DCB& person = *dcb_GetObject(POOL_PEOPLE, i);
        if (IsShown(person) && !(person.flags & DCB_PLAYER) && (AreComrades(&person, slot->player) || person.zone))
            batch->Add(server_GetBlip(person));
    }
}

static void AddFlagCarriers(BlipBatch* batch) {
    for (const ServerPlayerSlot& slot : server_Slots())
        if (slot.IsInGame() && slot.player && slot.carrySeconds > CARRIER_SHOWN_AFTER)
            batch->Add(BlipsMessage::Blip{dcb_HandleOf(slot.player), BLIP_FLAG, MAP_COLOUR_NEUTRAL});
}

void server_SendMapUpdate(ServerPlayerSlot* slot) {
    SendMarkers(slot);
    bool owesHouses = slot->entryFlags & ENTRY_OWES_MAP;   // they are told once
    BlipBatch batch{slot, owesHouses ? DELIVER_ALWAYS : BlipsMessage::DELIVERY};
    if (owesHouses) AddStaticObjects(slot, &batch);
    AddInsertionPoints(slot->team, &batch);
    AddMovingThings(slot, &batch);
    if (!game_Role.network_game) AddPeople(slot, &batch);
    if (gametype_HasNeutralFlag(game_Start.game_type)) AddFlagCarriers(&batch);
    batch.Flush();
    slot->mapOffset = (slot->mapOffset + 1) % TURNS;
}
