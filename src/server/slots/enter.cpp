#include "server/slots/enter.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "game/text/gametext.h"
#include "missions/events/guests.h"
#include "net/messages/joining.h"
#include "net/messages/objects.h"
#include "net/messages/talk.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "server/checks/checks.h"
#include "server/fire/clock.h"
#include "server/life/respawn.h"
#include "server/life/spawnpoints.h"
#include "server/map/mapupdate.h"
#include "server/rules/gameover.h"
#include "server/senders.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/slots/playerlist.h"
#include "server/slots/slots.h"
#include "server/talk/talk.h"
#include "server/updates/update.h"
#include "vexa/np/connection.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/places.h"
#include <utility>

// The route that the mission means for the players of team 1.
static void ListWaypoints(PersonDcb* player, EntryMessage* entry) {
    if (player->team != 1 || !gametype_IsCoop(game_Start.game_type)) return;
    int number = mission_FindPlayersRoute();
    if (number < 0) return;
    if (player->ai) player->ai->route = number;
    for (int point = 0; point < ROUTE_POINTS; ++point)
        if (const MarkerDcb* marker = dcb_AsMarker(mission_GetRoutePoint(number, point)))
            entry->waypoints.push_back({static_cast<uint16_t>(dcb_GetIndex(POOL_MARKERS, marker)),
                                        static_cast<uint16_t>(marker->name_number), marker->chained});
}

static void SendEntry(ServerPlayerSlot* slot) {
    EntryMessage entry{.stamp = time_TickMs(), .pose = slot->player->pose, .carried = slot->ammo.carried};
    if (dcb_HasInsertionPoints()) entry.flags |= EntryMessage::INSERTION_POINTS;
    if (game_Role.network_game && game_Match.nodefaultspawnpoints) entry.flags |= EntryMessage::NO_DEFAULT_SPAWNS;
    if (server_State.cease_fire) entry.flags |= EntryMessage::CEASE_FIRE;
    ListWaypoints(slot->player, &entry);
    for (int i = 0; i < mission_LocationCount; ++i) entry.locations.push_back({mission_LocationNames[i]});
    net_Send(ToSlot(slot), std::move(entry));
}

// The table of buildings has doors or broken parts, but not both.
static void SendBrokenHouses(const ServerPlayerSlot* slot) {
    for (const DCB& object : dcb_Static()) {
        bool house = object.item && object.item->kind == KIND_BUILDING;
        if (!slot->isHostSlot && house) server_SendBrokenParts(&object, slot);
    }
}

// Those that moved since they got the world.
static void SendDoors(const ServerPlayerSlot* slot) {
    for (int i = 0; i < fader_GetCount(); ++i) {
        const Fader* fader = fader_Get(i);
        if (!slot->isHostSlot && fader->object && fader->object->event_time)
            net_Send(ToSlot(slot), DoorMessage{{dcb_HandleOf(fader->object), fader->state, fader->part}});
    }
}

static void ShowPlayer(ServerPlayerSlot* slot) {
    if (slot->isSpectator) return server_HideSpectator(slot->player);
    if (!slot->noPunt || !slot->spectatorView) slot->player->flags &= ~DCB_HIDDEN;
    server_ProtectPlayer(slot->player);
}

// Only whom the queue kept, and only when they come in, not with each mission.
static void TellQueueWait(ServerPlayerSlot* slot) {
    bool waited = std::exchange(slot->connection->queue_message_time, 0);
    auto seconds = static_cast<int>(slot->connection->queued_ms / 1000);
    if (waited && seconds)
        server_SendText(slot, CHANNEL_PRIVATE, txt_Fill(text_GetGameString("Client", "STRCLI02"), {seconds}));
}

// Who comes in for the first time only knows what they have asked for, whatever has changed while they loaded.
static void TellSide(ServerPlayerSlot* slot, bool isNew) {
    std::string_view reason = std::exchange(slot->sideReason, {});
    bool asked = slot->askedTeam == 1 || slot->askedTeam == 2;
    if (isNew && (!asked || slot->team == slot->askedTeam)) return;
    if (!reason.empty()) server_SendText(slot, CHANNEL_NOTICE, text_GetGameString("Server", reason));
}

void server_EnterGame(ServerPlayerSlot* slot, const EnterRequest& request) {
    if (!slot->connection || slot->connection->state >= JOIN_IN_GAME || !slot->player) return;
    bool isNew = !slot->enterTick;
    server_ResetEntryFlags(slot);
    if (dcb_HasInsertionPoints() && !slot->isSpectator) slot->entryFlags |= ENTRY_CHOOSING;
    net_SetPeerState(slot->connection, JOIN_IN_GAME);
    server_ChangeSlotState(slot, SLOT_IN_GAME);
    if (game_Role.network_game) server_PlaceSlotPlayer(slot, SPAWN_ANY);
    ShowPlayer(slot);
    slot->stats.owner = slot->player;

    if (slot->isHostSlot) server_SendBriefing(slot);   // the others had it with the world
    server_SendAttributeOptions(slot);
    server_SendAttributeSwitches(slot);
    server_SendMissedObjects(slot);
    if (game_Role.network_game) server_SendWorldUpdate(slot, /*isFirst=*/true);
    SendEntry(slot);
    SendDoors(slot);
    SendBrokenHouses(slot);
    evt_TellNewcomer(slot);
    server_SendScoreboard(slot);   // the next one may be five seconds away
    server_CheckTerrain(slot, request);
    slot->enterValue = static_cast<int32_t>(request.build);
    net_Send(Relayed(TO_PLAYERS), PlayerEnteredMessage{static_cast<uint8_t>(slot->number)});
    server_SetFireClock(slot, /*on=*/true);
    if (server_State.cease_fire) net_Send(ToSlot(slot), TextMessage{.text = CEASE_FIRE_BEGINS}, DELIVER_ALWAYS);
    if (game_Session.game_over) server_TellGameOver(slot);
    TellQueueWait(slot);
    TellSide(slot, isNew);
    net_Send(ToSlot(slot), EntryCompleteMessage{});
    server_SendMapUpdate(slot);   // the places among which they choose: the first picture shows them
}

// One step a frame, and none while much is still on its way to them.
static bool MayTakeStep(const ServerPlayerSlot& slot) {
    static constexpr int QUEUED_MOST = 19;
    const NetworkConnection* peer = slot.connection;
    return !game_Session.game_over && peer && peer->np && peer->np->QueueLength() <= QUEUED_MOST;
}

void server_JoinStep(ServerPlayerSlot* slot) {
    if (!server_State.join_steps) return;
    if (slot->state == SLOT_IN_GAME) return server_SendWorldUpdate(slot);
    if (slot->state != SLOT_SETUP && slot->state != SLOT_WORLD) return;
    if (MayTakeStep(*slot)) slot->state == SLOT_SETUP ? server_SetupStep(slot) : server_WorldStep(slot);
}
