#include "server/life/respawn.h"
#include "combat/rules/score/scoring.h"
#include "combat/weapons/mounts/explosives.h"
#include "combat/weapons/slots/slots.h"
#include "combat/wounds/death.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "game/role.h"
#include "missions/history.h"
#include "net/client/client.h"
#include "net/messages/combat.h"
#include "net/messages/players.h"
#include "net/messages/talk.h"
#include "net/session/send.h"
#include "server/fire/clock.h"
#include "server/life/spawnpoints.h"
#include "server/rules/places/zones.h"
#include "server/rules/spawn/spawnqueues.h"
#include "server/server.h"
#include "server/slots/loadout.h"
#include "server/slots/playerlist.h"
#include "server/slots/slots.h"
#include "server/talk/players.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/places.h"
#include "world/objects/seats/seats.h"
#include <utility>

void server_ResetEntryFlags(ServerPlayerSlot* slot) {
    slot->entryFlags = ENTRY_OWES_MAP | (server_State.start_countdown ? ENTRY_FREE_LOADOUT : 0);
}

void server_ProtectPlayer(DCB* player) { player->invulnerable = game_Role.network_game ? SPAWN_PROTECTION_FRAMES : 0; }

void server_HideSpectator(DCB* player) {
    player->flags |= DCB_HIDDEN;
    player->parent = player->support = nullptr;   // no vehicle counts them among those aboard
    player->invulnerable = PROTECTED_FOR_GOOD;
    player->health = 1;
}

// --- Coming back

// The host's player gets a weapon into their hand from their client, the others from their next state.
static void Rearm(ServerPlayerSlot* slot) {
    server_RearmSlot(slot);
    wpn_TakeInHand(slot->player, /*slot=*/nullptr);
    if (game_Role.network_game) server_SendLoadout(slot);
}

// At a spawn vehicle they sit down, while it has a seat left.
static void TakeSpawnSeat(PersonDcb* player, DcbHandle spawn) {
    VehicleDcb* vehicle = dcb_AsVehicle(dcb_FromHandle(spawn));
    if (!obj_IsVehicle(vehicle) || vehicle->flags & DCB_DEAD) return;
    if (int seat = dcb_FindFreeSeat(vehicle, player); seat >= 0) dcb_TakeSeat(player, vehicle, seat);
}

void server_RespawnSlot(ServerPlayerSlot* slot, DcbHandle spawn) {
    PersonDcb* player = slot ? slot->player : nullptr;
    if (!player || !player->item) return;
    bool revived = slot->respawnInPlace;
    bool arrives = (slot->entryFlags & ENTRY_CHOOSING) && !(player->flags & DCB_DEAD);
    server_ResetEntryFlags(slot);
    dcb_ServerDismount(player);
    if (!arrives || game_Role.network_game) person_Resurrect(player);   // a mission may start its one player wounded
    server_PlaceSlotPlayer(slot, spawn);
    if (spawn != SPAWN_ANY) slot->waits.spawn_point = 0;

    score_AddEvent(game_Start.game_type, player, SCORE_RESPAWN);
    wpn_DeleteOwnerExplosives(player);
    Rearm(slot);   // also who was revived: their rifle fell to the ground with them
    if (!slot->isSpectator) TakeSpawnSeat(player, spawn);
    if (player == player_Local) client_ResetLocalState();
    server_ProtectPlayer(player);
    if (revived) player->invulnerable = 0;
    if (slot->isSpectator) server_HideSpectator(player);
    server_SetFireClock(slot, /*on=*/true);

    slot->respawnInPlace = slot->medicRequested = slot->hasDropped = slot->hurtInThisLife = false;
    slot->waits.armory = slot->waits.medic = slot->breathCounter = 0;
    if (int zone = server_Zones.FirstTakeableZone(slot->team))
        net_Send(ToSlot(slot), CannedMessage{CANNED_NEXT_ZONE, zone});
    sph_Respawn(player);
}

void server_SendSpawnGroups(ServerPlayerSlot* slot) {
    SpawnGroupsMessage message;
    SpawnQueueInfo queue;
    for (int i = 0; spawnq_Describe(i, slot, &queue); ++i) {
        if (queue.team != slot->team) continue;
        auto& group = message.groups.emplace_back();
        group.point = dcb_HandleOf(queue.point);
        group.index = static_cast<uint16_t>(dcb_FindInsertionPoint(queue.point));
        group.wait = static_cast<uint16_t>(queue.wait);
        for (const DCB* player : queue.waiting) group.members.push_back(dcb_HandleOf(player));
    }
    net_Send(ToSlot(slot), std::move(message));
}

// --- A player's wish

static bool HasOpenSpawn(int team) {
    for (int n = 1; n <= dcb_GetInsertionCount(); ++n)
        if (server_IsSpawnOpen(dcb_GetInsertionPoint(n), team)) return true;
    return false;
}

static bool MayRespawn(const ServerPlayerSlot& slot) {
    bool dead = slot.player->flags & DCB_DEAD;
    if (!game_Role.network_game) return !dead || !slot.waits.respawn;
    bool forGood = game_Match.mp_permanent_death && !slot.respawnInPlace && !slot.isSpectator;
    if (dead && forGood) return false;
    return (dead || (slot.entryFlags & ENTRY_CHOOSING)) && !slot.waits.respawn;
}

static void RespawnNow(ServerPlayerSlot* slot, DcbHandle spawn) {
    spawn_RemoveFromQueues(slot);
    server_RespawnSlot(slot, spawn);
}

static void RespawnAt(ServerPlayerSlot* slot, DCB* point, int team) {
    if (point->zone && !server_IsSpawnOpen(point, team)) return;
    if (slot->isSpectator || !spawnq_HasPoint(point)) return RespawnNow(slot, dcb_HandleOf(point));
    spawnq_Join(point, slot);
    server_SendSpawnGroups(slot);
}

void server_RequestRespawn(ServerPlayerSlot* slot, DcbHandle spawn) {
    if (game_Session.game_over || !slot->player || !MayRespawn(*slot)) return;
    bool chosen = spawn != SPAWN_ANY && spawn != SPAWN_DEFAULT;
    int team = chosen ? slot->team : server_GetSpawnTeam(*slot);
    if (spawn == SPAWN_DEFAULT && game_Start.game_type == GAMETYPE_CAC) return;
    if (slot->respawnInPlace) {
        if (!chosen) RespawnNow(slot, SPAWN_ANY);
        return;
    }
    DCB* point = chosen ? server_GetUsableSpawn(spawn, team) : nullptr;
    if (spawn == SPAWN_DEFAULT) point = server_GetDefaultSpawn(team);
    if (point) {
        if (!slot->waits.spawn_point) RespawnAt(slot, point, team);
    } else if (!chosen && !(game_Match.nodefaultspawnpoints && HasOpenSpawn(team))) {
        RespawnNow(slot, SPAWN_ANY);
    }
}

// --- Spectators

void server_MakeSpectator(ServerPlayerSlot* slot, DcbHandle spawn) {
    if (!slot->player) return;
    dcb_DropCarried(slot->player);   // who asks while they live would fly away with the flag
    slot->rememberedTeam = std::exchange(slot->team, 0);
    slot->player->team = 0;
    slot->isSpectator = true;
    slot->spectatorView = true;
    slot->respawnInPlace = spawn == SPAWN_ANY;   // they watch from where they fell
    slot->revivePoint = slot->player->pose.position;
    RespawnNow(slot, spawn);
    net_Send(TO_PLAYERS, server_DescribePlayer(*slot, INFO_TEAM | INFO_SPECTATOR | INFO_WOUNDED));
    net_Send(TO_PLAYERS, ListChangeMessage{ListChangeMessage::SPECTATES, slot->name});
}

void server_RequestSpectating(ServerPlayerSlot* slot, DcbHandle spawn) {
    bool allowed = game_Role.network_game && game_Match.mp_permanent_death && cfg_Settings.mpnumspectatorsmax;
    if (!allowed || game_Session.game_over || slot->isSpectator || !slot->player) return;
    bool lives = !(slot->player->flags & DCB_DEAD) && !(slot->entryFlags & ENTRY_CHOOSING);
    if (lives) server_LeaveFight(slot);
    server_MakeSpectator(slot, spawn);
}
