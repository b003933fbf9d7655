#include "net/session/send.h"
#include "combat/weapons/classes/charattr.h"
#include "core/log/assert.h"
#include "core/log/log.h"
#include "net/session/gate.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "server/slots/slots.h"
#include "vexa/np/connection.h"
#include "world/objects/dcb/persondcb.h"

ByteWriter* net_BeginBody() {
    static ByteWriter body;
    body.Clear();
    return &body;
}

static bool Fits(uint8_t id, std::span<const uint8_t> body) {
    ASSERT(body.size() <= BODY_MOST);
    if (body.size() > BODY_MOST) log_Problem("Game message %d is not sent: it has %zu bytes", id, body.size());
    return body.size() <= BODY_MOST;
}

int net_SendToServer(uint8_t id, uint32_t delivery, std::span<const uint8_t> body) {
    if (!net_Manager.client) return 0;
    return Fits(id, body) ? net_Manager.client->SendMessage(id, body, delivery) : -1;
}

void net_SendOnConnection(const NetworkConnection* peer, uint8_t id, uint32_t delivery, std::span<const uint8_t> body) {
    if (!peer || !peer->np || !Fits(id, body)) return;
    net_ChargeSending(body.size());
    peer->np->SendMessage(id, body, delivery);
}

static bool IsMedic(const ServerPlayerSlot* slot) {
    return slot && slot->player && charattr_HasAttribute(slot->player->character_class, CHARATTR_MEDIC);
}

static bool IsFarBehind(const NetworkConnection& peer) {
    int limit = peer.np ? peer.np->own[NP_MESSAGE_LIMIT] : 0;
    return limit > 0 && peer.np->QueueLength() > limit / 2;
}

static bool IsSelected(const Recipients& to, const NetworkConnection& peer) {
    const ServerPlayerSlot* slot = peer.slot;
    if (slot && !slot->inUse) return false;
    if (to.relayed && IsFarBehind(peer)) return false;
    if ((to.word & TARGET_NOT_LOCAL) && peer.IsLocal()) return false;
    bool selected = (to.word & TARGET_EVERY_PEER) || ((to.word & TARGET_LOCAL) && peer.IsLocal());
    auto passes = [&](uint32_t bit, bool holds) {
        selected |= (to.word & bit) != 0;
        return holds || !(to.word & bit);
    };
    bool inGame = slot && (slot->state == SLOT_IN_GAME || slot->state == SLOT_AFTER_GAME);
    bool left = passes(TARGET_ONLY_PEER, &peer == to.peer) && passes(TARGET_NOT_PEER, &peer != to.peer) &&
                passes(TARGET_ONLY_SLOT, slot && slot == to.slot) && passes(TARGET_NOT_SLOT, slot && slot != to.slot) &&
                passes(TARGET_IN_GAME, inGame) && passes(TARGET_TEAM, slot && slot->team == to.team) &&
                passes(TARGET_MEDICS, IsMedic(slot));
    return left && (to.word & TARGET_WITH_SLOT ? slot != nullptr : selected);
}

// A full queue only marks its connection; the list stays as it is until the next pump.
void net_SendToSelected(const Recipients& to, uint8_t id, uint32_t delivery, std::span<const uint8_t> body) {
    if (!Fits(id, body)) return;
    if (to.word & TARGET_ONLY_SLOT) {
        const NetworkConnection* peer = to.slot ? to.slot->connection : nullptr;
        if (peer && IsSelected(to, *peer)) net_SendOnConnection(peer, id, delivery, body);
        return;
    }
    for (const NetworkConnection& peer : net_Peers())
        if (IsSelected(to, peer)) net_SendOnConnection(&peer, id, delivery, body);
}
