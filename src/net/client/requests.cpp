#include "net/client/requests.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/log/log.h"
#include "world/objects/dcb/dcb.h"

void (*client_TestFireSpy)(const FireRequest& shot);

void client_SendFireRequest(const FireRequest& shot) {
    if (client_TestFireSpy) client_TestFireSpy(shot);
    // PENDING: request 6; on the host the server's handler of a fired round, and rounds_Fire
    if (const WeaponDef* weapon = wpn_GetDef(shot.weapon))
        err_Log(text_Format("%s fires %s", shot.owner->name, weapon->name.c_str()));
}

void client_SendReloadRequest(DCB*, int) {
    // PENDING: request 37
}

void client_SendPlayerCommand(int) {
    // PENDING: request 29
}

void client_SendDoorOperate(DCB*, int) {
    // PENDING: request 26
}

void client_SendBoardSeat(DCB*, DCB*, int) {
    // PENDING: request 38
}

void client_SendLeaveVehicle(DCB*, DCB*) {
    // PENDING: request 39
}
