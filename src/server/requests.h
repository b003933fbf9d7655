// Request handlers: what the server does when a client asks. net/messages/tables.cpp says who may ask what; a handler
// is given a slot that passed that test and a record that was read whole. It still checks every value, and answers no
// refusal: what fails is dropped.
#pragma once
#include "net/messages/combat.h"
#include "net/messages/joining.h"
#include "net/messages/mission.h"
#include "net/messages/players.h"

struct DCB;
struct ServerPlayerSlot;
struct VexaNPConnection;

// What a request's sender must be, beside having a slot.
enum SenderRule : uint32_t {
    FROM_ANY_SLOT = 0,
    FROM_GAME = 0x1,     // they have entered this mission; what was meant for the last one is dropped
    WITH_OBJECT = 0x2,   // between missions they have none
    NO_SPECTATOR = 0x4,
    FROM_PLAYER = FROM_GAME | WITH_OBJECT | NO_SPECTATOR,
    ARRIVED = 0x8,   // who has yet to choose their place is neither seen nor hit
    FROM_FIGHTER = FROM_PLAYER | ARRIVED,
};
ServerPlayerSlot* server_AcceptSender(const VexaNPConnection* from, uint32_t rules);   // null: the request is dropped
bool server_IsNear(const DCB& player, const DCB& object);                              // so that they can use it

void server_OnEnter(ServerPlayerSlot* slot, const EnterRequest& request);
void server_OnRespawn(ServerPlayerSlot* slot, const RespawnRequest& request);
void server_OnSpectate(ServerPlayerSlot* slot, const SpectateRequest& request);
void server_OnPlayerState(ServerPlayerSlot* slot, const PlayerStateRequest& request);
void server_OnStance(ServerPlayerSlot* slot, const StanceRequest& request);
void server_OnReload(ServerPlayerSlot* slot, const ReloadRequest& request);
void server_OnShot(ServerPlayerSlot* slot, const ShotRequest& request);
void server_OnUnknownObject(ServerPlayerSlot* slot, const UnknownObjectRequest& request);
void server_OnDoor(ServerPlayerSlot* slot, const DoorRequest& request);
void server_OnPing(ServerPlayerSlot* slot, const PingRequest& request);
void server_OnVehicle(ServerPlayerSlot* slot, const VehicleRequest& request);
void server_OnVehicleLimits(ServerPlayerSlot* slot, const VehicleLimitsRequest& request);
void server_OnFireClock(ServerPlayerSlot* slot, const FireClockRequest& request);
void server_OnSeatWeapon(ServerPlayerSlot* slot, const SeatWeaponRequest& request);
void server_OnBoardSeat(ServerPlayerSlot* slot, const BoardRequest& request);
void server_OnLeaveSeat(ServerPlayerSlot* slot, const LeaveSeatRequest& request);
void server_OnDrop(ServerPlayerSlot* slot, const DropRequest& request);
void server_OnPickUp(ServerPlayerSlot* slot, const PickUpRequest& request);
void server_OnPlayerInfo(ServerPlayerSlot* slot, const PlayerInfoRequest& request);
void server_OnRoster(ServerPlayerSlot* slot, const RosterRequest& request);
void server_OnLoadPoint(ServerPlayerSlot* slot, const LoadPointRequest& request);
