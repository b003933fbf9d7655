#include "server/fire/update.h"
#include "net/codecs/replication.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "server/life/respawn.h"
#include "server/rules/service.h"
#include "server/rules/zones.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/persondcb.h"

static uint8_t ToByte(int value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); }

static void SettleVisibility(ServerPlayerSlot* slot) {
    PersonDcb* player = slot->player;
    player->flags &= ~DCB_HIDDEN;
    if (!slot->noPunt && slot->isSpectator) {
        slot->spectatorView[0] = 1;
        slot->spectatorView[1] = 0;
        server_HideSpectator(player);
    } else if (!slot->noPunt && server_State.start_countdown) {
        player->flags &= ~DCB_DEAD;
    }
    if (slot->isSpectator || (slot->entryFlags & ENTRY_CHOOSING)) player->flags |= DCB_HIDDEN;
}

static uint8_t TakeFlags(ServerPlayerSlot* slot) {
    uint8_t flags = 0;
    if (slot->isSpectator) flags |= WorldUpdateMessage::SPECTATOR;
    if (slot->entryFlags & ENTRY_CHOOSING) flags |= WorldUpdateMessage::CHOOSING;
    if (slot->player->flags2 & DCB2_SCORED_HIT) flags |= WorldUpdateMessage::SCORED_HIT;
    slot->player->flags2 &= ~DCB2_SCORED_HIT;
    return flags;
}

static uint8_t SeatTimer(const DCB* player) {
    if (player->mount_kind != MOUNT_DRIVER && player->mount_kind != MOUNT_DRIVER_ONLY) return 0;
    if (int seconds = server_GetServiceWait(player->mounted_on)) return ToByte(std::min(seconds, 254));
    return server_IsRearmed(player->mounted_on) ? WorldUpdateMessage::SEAT_REARMED : 0;
}

static void AddWaits(const ServerPlayerSlot& slot, WorldUpdateMessage* update) {
    bool dead = slot.player->flags & DCB_DEAD;
    update->start_countdown = ToByte(server_State.start_countdown);
    update->respawn = dead ? ToByte(slot.waits.respawn) : 0;
    update->medic = dead ? ToByte(slot.waits.medic) : 0;
    update->spawn_point = ToByte(slot.waits.spawn_point);
    update->armory = ToByte(slot.waits.armory);
    update->breath = ToByte(slot.breathCounter);
    update->seat = SeatTimer(slot.player);
    update->zone_mask = server_Zones.TeamZoneMask(slot.team);
}

// PENDING: for remote players the objects that matter most to them and the rounds that they have not seen
void server_SendWorldUpdate(ServerPlayerSlot* slot) {
    if (!slot->connection || !slot->player) return;
    SettleVisibility(slot);
    net_WorldOrigin = slot->player->pose.position + slot->player->eye_offset;
    WorldUpdateMessage update{.origin = net_WorldOrigin, .flags = TakeFlags(slot), .counter = ++slot->updateCounter};
    if (update.HasWaits()) AddWaits(*slot, &update);
    net_Send(ToPlayer(slot), update);
}
