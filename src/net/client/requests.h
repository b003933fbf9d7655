// Requests: what a client asks of the host, which may be this program.
#pragma once
#include "core/math/fixed.h"
#include <cstdint>

struct DCB;

// One shot, as it is reported to whoever decides over it.
struct FireRequest {
    FixedPose origin;
    DCB* owner = nullptr;
    DCB* target = nullptr;   // a computer soldier's
    uint32_t flags = 0;      // 2, and the barrel in bits 4 and 5
    int weapon = 255;
    int gun = 0;
    DCB* mount = nullptr;
};

void client_SendFireRequest(const FireRequest& shot);   // on the host it is carried out at once
void client_SendReloadRequest(DCB* owner, int slotNumber);
void client_SendPlayerCommand(int command);         // ACTION_STAND, ACTION_CROUCH or ACTION_PRONE
void client_SendDoorOperate(DCB* door, int part);   // parts count from 1
void client_SendBoardSeat(DCB* person, DCB* vehicle, int slot);
void client_SendLeaveVehicle(DCB* person, DCB* vehicle);

// PENDING: goes when tests can count the rounds that fly. Until then it is told every shot.
extern void (*client_TestFireSpy)(const FireRequest& shot);
