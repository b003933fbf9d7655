// Requests: what a client asks of the host, which may be this program. They leave with the end of client_Tick, so the
// server acts on one of the input step in the next tick, and its answer is there in the one after.
// Without a connection nothing happens.
#pragma once
#include "core/math/fixed.h"
#include <cstdint>
#include <string_view>

struct DCB;

// One shot, as it is reported to whoever decides over it.
struct FireRequest {
    FixedPose origin;
    DCB* owner = nullptr;
    DCB* target = nullptr;
    uint32_t flags = 0;   // ShotFlag of net/messages/combat.h
    int weapon = 255;     // or the ammunition, as the flags say
    int gun = 0;          // or the power of a throw
    DCB* mount = nullptr;
};
void client_SendFireRequest(const FireRequest& shot);   // on the host it is carried out at once

void client_SendReloadRequest(DCB* player, int slotNumber);
void client_SendPlayerCommand(int command);   // ACTION_STAND, ACTION_CROUCH or ACTION_PRONE
void client_SendLoadout(int team, int characterClass, std::string_view packedLoadout, int selectedSlot);

void client_SendDoorOperate(DCB* door, int part);   // parts count from 1
void client_SendBoardSeat(DCB* person, DCB* vehicle, int slot);
void client_SendLeaveVehicle(DCB* person, DCB* vehicle);
void client_SendVehicleRequest(const DCB* depot, int choice);
void client_RequestVehicleLimits();

void client_SendRespawn(int insertionPoint);   // from 1; 0: any place, or SPAWN_DEFAULT
void client_SendRequest48();                   // the answer loads the saved game that waits, or restarts the mission
