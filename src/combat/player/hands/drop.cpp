#include "combat/player/hands/drop.h"
#include "combat/player/hands/select.h"
#include "combat/player/hands/zoom.h"
#include "combat/player/player.h"
#include "combat/weapons/states/actions.h"
#include "net/messages/objects.h"
#include "net/session/send.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/seats/seats.h"

bool player_DropWeapon(DCB* player) { return player && player == player_Local && player_DropWeaponNow(player); }

static uint8_t TopByte(Angle angle) { return static_cast<uint8_t>(angle >> 24); }

bool player_DropWeaponNow(DCB* player) {
    if (!wpn_InHand(player)) return false;
    const VehicleDcb* vehicle = dcb_AsVehicle(player->mounted_on);
    if (vehicle && vehicle->driver == player) dcb_RequestLeaveVehicle(player, player->mounted_on);
    const WeaponSlot* slot = player_State.asked && player_State.asked->weapon ? player_State.asked : player->weapon;
    const WeaponDef* w = slot->weapon;
    if ((w->flags1 & WF_NOT_DROPABLE) || slot->mount) return false;

    // The id only pairs the answer with this request; a count does that without a draw from the world's dice.
    player_State.drop_id = player_State.drop_id % UINT16_MAX + 1;
    DropRequest request{.item_id = w->pickup_type,
                        .weapon = wpn_IndexOfDef(w),
                        .dropper = dcb_HandleOf(player),
                        .tag = wpn_SlotNumber(w),
                        .drop_id = player_State.drop_id,
                        .position = math_PointAhead({player->pose.position, player->pose.yaw}, FIXED_ONE),
                        .heading = TopByte(player->pose.yaw),
                        .pitch = TopByte(player->pose.pitch),
                        .flags = DropRequest::SLOW,
                        .lifetime = game_Role.network_game ? DropRequest::LIFE_IN_NETWORK : DropRequest::LIFE_ALONE};
    if (player->flags & DCB_CARRIED) request.flags |= DropRequest::THROWN;
    net_SendToServer(request);
    return true;
}

void player_CompleteDrop(int tag, int dropId) {
    LocalPlayer& p = player_State;
    bool his = dropId && dropId == p.drop_id && p.slots && tag >= 0 && tag < WEAPON_SLOTS;
    if (!his || !player_Local || !(player_Local->flags & DCB_DEAD)) return;   // who is back has a new loadout
    WeaponSlot* slot = &p.slots[tag];
    wpn_StopEffects(slot);
    wpn_InitSlot(slot, /*weapon=*/nullptr, player_Local);
    if (player_Weapon()) return;   // it was another one
    wpn_TakeInHand(player_Local, /*slot=*/nullptr);
    player_ResetZoom();
}

static WeaponSlot* Receive(DCB* player, const DCB* item) {
    if (!player || player != player_Local || (player->flags & DCB_DEAD) || !item || !player_State.slots) return nullptr;
    WeaponSlot* slot = wpn_GiveWeapon(player_State.slots, player, item);
    if (slot && !player_Weapon()) player_SetCurrentSlot(wpn_SlotNumber(slot->weapon));
    return slot;
}

void player_SelectPickedUp(DCB* player, DCB* item) {
    WeaponSlot* slot = Receive(player, item);
    if (slot && player->mount_kind != MOUNT_GUNNER && slot != player_Slot()) player_SelectSlot(slot);
}

void player_WalkOver(DCB* player, DCB* item) { Receive(player, item); }
