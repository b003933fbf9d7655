#include "server/requests.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/weapons/states/states.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/ticks.h"
#include "net/codecs/replication.h"
#include "net/session/peers.h"
#include "net/session/send.h"
#include "server/fire/clock.h"
#include "server/life/notices.h"
#include "server/life/respawn.h"
#include "server/senders.h"
#include "server/slots/enter.h"
#include "server/slots/playerlist.h"
#include "server/slots/slots.h"
#include "server/updates/describe.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include <algorithm>
#include <utility>

ServerPlayerSlot* server_AcceptSender(const VexaNPConnection* from, uint32_t rules) {
    const NetworkConnection* peer = net_GetPeer(from);
    ServerPlayerSlot* slot = game_Role.host && peer ? peer->slot : nullptr;
    if (!slot || !slot->inUse) return nullptr;
    if ((rules & FROM_GAME) && peer->state < JOIN_IN_GAME) return nullptr;
    if ((rules & WITH_OBJECT) && (!slot->player || !slot->player->item)) return nullptr;
    if ((rules & ARRIVED) && (slot->entryFlags & ENTRY_CHOOSING)) return nullptr;
    return (rules & NO_SPECTATOR) && slot->isSpectator ? nullptr : slot;
}

// --- Coming into the game

void server_OnEnter(ServerPlayerSlot* slot, const EnterRequest& request) { server_EnterGame(slot, request); }
void server_OnRespawn(ServerPlayerSlot* slot, const RespawnRequest& wish) { server_RequestRespawn(slot, wish.object); }
void server_OnSpectate(ServerPlayerSlot* slot, const SpectateRequest& wish) {
    server_RequestSpectating(slot, wish.object);
}

void server_OnPlayerInfo(ServerPlayerSlot* slot, const PlayerInfoRequest& request) {
    if (const ServerPlayerSlot* asked = server_GetSlot(request.slot))
        net_Send(ToSlot(slot), server_DescribePlayer(*asked, request.parts));
}

void server_OnRoster(ServerPlayerSlot* slot, const RosterRequest&) {
    net_Send(ToSlot(slot), server_DescribeRoster(*slot));
}
void server_OnLoadPoint(ServerPlayerSlot* slot, const LoadPointRequest&) { net_Send(ToSlot(slot), LoadPointMessage{}); }

// --- Their body and their weapons

void server_OnPlayerState(ServerPlayerSlot* slot, const PlayerStateRequest& request) {
    net_DecodeObjectState(slot->player, request.record);
}

void server_OnStance(ServerPlayerSlot* slot, const StanceRequest& request) {
    int command = request.command;
    if (command != ACTION_STAND && command != ACTION_CROUCH && command != ACTION_PRONE) return;
    uint32_t& control = slot->player->control;
    control &= ~uint32_t{CONTROL_STANCE};
    if (command == ACTION_CROUCH) control |= CONTROL_CROUCH;
    if (command == ACTION_PRONE) control |= CONTROL_PRONE;
}

// The host's own player shares their weapons with the server: their client fills them, when the answer comes.
void server_OnReload(ServerPlayerSlot* slot, const ReloadRequest& request) {
    DCB* owner = dcb_FromHandle(request.object);
    bool operates = slot->player->mount_kind == MOUNT_GUNNER || slot->player->mount_kind == MOUNT_DRIVER;
    bool isHis = owner == slot->player || (operates && owner == slot->player->mounted_on);
    if (!owner || !owner->item || !isHis || request.value < -1 || request.value >= WEAPON_SLOTS) return;
    net_Send(Relayed(ToOthers(slot)), ReloadMessage{request}, DELIVER_ONCE);
    net_Send(ToSlot(slot), ReloadMessage{request});
    if (slot->isHostSlot) return;
    bool isGun = operates || request.value < 0;   // whatever they name
    server_CountReload(slot, isGun ? slot->player->weapon : &slot->weapons[static_cast<size_t>(request.value)]);
    wpn_ReloadSlot(owner, request.value);
}

void server_OnFireClock(ServerPlayerSlot* slot, const FireClockRequest& report) {
    server_AdvanceFireClock(slot, report.time);
}

// --- Seats

void server_OnSeatWeapon(ServerPlayerSlot* slot, const SeatWeaponRequest& request) {
    PersonDcb* player = slot->player;
    DCB* seat = player->mounted_on;
    if (!player->weapon || player->mount_kind != MOUNT_GUNNER || !obj_IsAttrib20NonVehicle(seat)) return;
    if (seat->item->attrib2 & ITEM2_ON_TURRET) wpn_SwitchSeatWeapon(player, request.of_vehicle);
}

bool server_IsNear(const DCB& player, const DCB& object) {
    static constexpr Fixed ARM = 10 * FIXED_ONE;   // their own position here lags behind
    return math_Length(player.pose.position - object.pose.position) - object.size < ARM;
}

// Whomever these two name, a player gets only themselves in and out. A vehicle's gun is as near as the vehicle.
void server_OnBoardSeat(ServerPlayerSlot* slot, const BoardRequest& request) {
    const DCB* seat = dcb_FromHandle(request.vehicle);
    const DCB* hull = seat && obj_IsVehicle(seat->parent) ? seat->parent : seat;
    if (!hull || !server_IsNear(*slot->player, *hull)) return;
    dcb_BoardSeat(dcb_HandleOf(slot->player), request.vehicle, request.seat);
}
void server_OnLeaveSeat(ServerPlayerSlot* slot, const LeaveSeatRequest&) { dcb_ServerDismount(slot->player); }

// --- Weapons on the ground

// Of what they ask for: an arm's length, and how far they run while their message is on its way.
static bool IsAtHand(const PersonDcb* player, FixedVec place) {
    static constexpr Fixed REACH = 5 * FIXED_ONE;
    return math_Length(place - player->pose.position) <= REACH;
}

// It falls from there, and comes down at the place that they named.
static FixedVec InHandsOf(const PersonDcb* player, FixedVec place) {
    FixedVec hands = player->pose.position, way = IsAtHand(player, place) ? place - hands : FixedVec{};
    return hands + FixedVec{way.x / 2, way.y / 2, player->eye_offset.z * 3 / 4};
}

static bool IsDroppedWeapon(const VehicleDcb& object) { return object.powerup.def && object.moved_tick; }

static DCB* Drop(const DropRequest& request, int item) {
    static constexpr int DROPPED_MOST = 300;   // of all players
    server_MakeRoom(DROPPED_MOST, IsDroppedWeapon);
    DCB* object = dcb_SpawnFromTemplate({.item_index = item});
    if (!object) return nullptr;
    object->pose = {request.position, request.heading << 24};
    FixedPose way = {{}, object->pose.yaw, request.pitch << 24};
    object->velocity =
        math_PointAhead(way, request.flags & DropRequest::SLOW ? DropRequest::SLOW_SPEED : DropRequest::SPEED);
    if (request.flags & DropRequest::THROWN) object->flags |= DCB_CARRIED;
    object->weapon_id = static_cast<uint8_t>(request.weapon);
    dcb_EnableItemType(item);
    itm_BindObject(object);
    mission_SetupObject(object);
    object->moved_tick = std::max(game_WorldTicks, 1);
    object->think =
        std::clamp(request.lifetime, 1, game_Role.network_game ? request.LIFE_IN_NETWORK : request.LIFE_ALONE);
    return object;
}

// Only a dead player's weapon stays on the ground, and only one that they had.
void server_OnDrop(ServerPlayerSlot* slot, const DropRequest& request) {
    if (game_Role.network_game && game_Match.no_drops) return;
    PersonDcb* player = slot->player;
    const WeaponDef* weapon = wpn_GetDef(request.weapon);
    WeaponSlot* held = wpn_FindSlotByDef(weapon, slot->weapons.data());
    if (dcb_FromHandle(request.dropper) != player || !held || request.item_id != weapon->pickup_type) return;
    if (game_Role.network_game && !slot->isHostSlot) wpn_InitSlot(held, /*weapon=*/nullptr, player);
    if (!(player->flags & DCB_DEAD) || std::exchange(slot->hasDropped, true)) return;
    int item = itm_FindById(request.item_id);
    DropRequest sound = request;
    sound.position = InHandsOf(player, request.position);
    const DCB* object = item ? Drop(sound, item) : nullptr;
    if (!object) return;
    if (player->weapon_id == request.weapon)
        wpn_TakeInHand(player, /*slot=*/nullptr);   // nobody sees them hold it, too
    net_Send(TO_REMOTE_PLAYERS, server_DescribeDropped(*object, request.dropper));
    if (request.tag != DropRequest::NO_TAG) net_Send(ToSlot(slot), DropDoneMessage{request.tag, request.drop_id});
}

void server_OnPickUp(ServerPlayerSlot* slot, const PickUpRequest& request) {
    DCB* object = dcb_FromHandle(request.object);
    if (!object || !object->item || dcb_AsPerson(object)) return;
    if (slot->isHostSlot || !game_Role.network_game) return server_SendObjectDelete(object);
    WeaponDef* weapon = object->item->attrib & ITEM_POWERUP ? wpn_GetDef(object->weapon_id) : nullptr;
    const WeaponDef* there = weapon ? slot->weapons[static_cast<size_t>(wpn_SlotNumber(weapon))].weapon : nullptr;
    if (!weapon || (there && there != weapon)) return;
    bool isThere = object->powerup.countdown <= 0 && IsAtHand(slot->player, object->pose.position);
    if (!isThere || (slot->player->flags & DCB_DEAD)) return;
    server_GivePickedWeapon(object, slot->player);
    server_SendObjectDelete(object);
}
