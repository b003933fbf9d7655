// Message 89: the host tells its clients that a thrown charge has become an object.
#include "combat/rounds/rounds.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/explosives.h"
#include "game/game.h"
#include "game/role.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "server/senders.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/sides.h"

void server_SendOrdnancePlaced(const DCB* charge) {
    const AmmoDef* ammo = ammo_GetDef(charge->ammo);
    net_Send(TO_REMOTE_PLAYERS, OrdnancePlacedMessage{.item = charge->item_index,
                                                      .source = dcb_HandleOf(charge->carrier),
                                                      .friendly_item = ammo->friendly_tracer_item,
                                                      .foe_item = ammo->foe_tracer_item,
                                                      .object = dcb_HandleOf(charge),
                                                      .parent = dcb_HandleOf(charge->parent),
                                                      .pose = charge->pose});
    server_NoteNewObject(charge);
}

static DCB* LiveObject(DcbHandle handle) {
    DCB* object = dcb_FromHandle(handle);
    return object && object->item_index ? object : nullptr;
}

// The round that this machine flies for it. One that has been placed already is over with its next update.
static Round* FindRound(const OrdnancePlacedMessage& m, const DCB* source) {
    for (Round& round : rounds_GetPool()) {
        bool sameItem = round.item && (round.item_index == m.friendly_item || round.item_index == m.foe_item);
        if (round.active && round.life > 1 && sameItem && source && round.carrier == source) return &round;
    }
    return nullptr;
}

static int ItemToShow(const OrdnancePlacedMessage& m, const DCB* source) {
    if (!player_Local || !source || !m.friendly_item || !m.foe_item) return m.item;
    // What their own side's would do to them as well looks like a foe's.
    bool isFriendly = AreComrades(source, player_Local) && !(game_Match.mpattrib & RULE_TEAM_TRIGGERS_CLAYMORES);
    return isFriendly ? m.friendly_item : m.foe_item;
}

// False: the item is none that a moving object can be.
static bool Create(DCB* charge, int itemIndex, DCB* source) {
    const ItemDef* item = itm_Get(itemIndex);
    if (!item || item->kind != KIND_OBJECT) return false;
    dcb_EnableItemType(itemIndex);
    itm_BindObject(charge, itemIndex);
    charge->move = nullptr;
    charge->carrier = source;
    mission_SetupObject(charge);
    return true;
}

void client_OnOrdnancePlaced(const OrdnancePlacedMessage& m) {
    DCB* charge = dcb_AsVehicle(dcb_FromHandle(m.object));
    if (!charge) return;
    if (charge->item_index) dcb_KillObject(charge);   // the host has given its record to this one
    DCB *source = LiveObject(m.source), *parent = LiveObject(m.parent);
    dcb_ClaimHandle(m.object);
    if (Round* round = FindRound(m, source))
        wpn_PlaceThrownObject(charge, round);
    else if (!Create(charge, ItemToShow(m, source), source))
        return;
    charge->parent = parent;
    charge->pose = charge->previous = m.pose;
    charge->velocity = {};
    dcb_UpdateAttachedMatrix(charge);
}
