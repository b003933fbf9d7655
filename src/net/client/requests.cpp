#include "net/client/requests.h"
#include "combat/player/aim/aim.h"
#include "combat/player/hands/view.h"
#include "combat/player/player.h"
#include "combat/rounds/fire.h"
#include "game/game.h"
#include "net/client/client.h"
#include "net/messages/combat.h"
#include "net/messages/mission.h"
#include "net/session/send.h"
#include "server/fire/clock.h"
#include "server/fire/shots.h"
#include "server/life/respawn.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include "world/objects/seats/places.h"

// --- Shots

// Whether they look through optics, and the zeroing step that the shot still needs.
static uint8_t AimOf(const DCB* shooter) {
    static constexpr uint8_t FROM_THE_HIP = 12;
    if (!shooter || shooter != player_Local) return 0;
    if (!player_IsViewThroughOptics()) return FROM_THE_HIP;
    return static_cast<uint8_t>(AIM_SCOPED | player_GetAutomaticZeroStep());
}

static void FireOnHost(const FireRequest& shot) {
    ServerPlayerSlot* slot = server_FindSlotByDcb(shot.owner);
    if (slot && shot.owner == player_Local && !server_IsFireAllowed(slot, client_State.net_tick)) return;
    server_ClientFiredRound({.slot = slot,
                             .shooter = shot.owner,
                             .flags = static_cast<uint8_t>(shot.flags),
                             .index = shot.weapon,
                             .muzzle = shot.origin,
                             .target = shot.target,
                             .ignored = shot.mount,
                             .aim = AimOf(shot.owner),
                             .extra = static_cast<uint8_t>(shot.gun)});
}

static int32_t TopHalf(Angle angle) { return (angle + 0x8000) >> 16; }

static ShotRequest DescribeShot(const FireRequest& shot, const Round* round) {
    FixedPose own = shot.owner ? shot.owner->pose : shot.origin;
    FixedVec way = shot.origin.position - own.position;
    return {.time = client_State.net_tick,
            .shooter = dcb_HandleOf(shot.owner),
            .flags = static_cast<uint8_t>(shot.flags),
            .index = static_cast<uint8_t>(shot.weapon),
            .position = shot.origin.position,
            .heading = TopHalf(shot.origin.yaw),
            .pitch = TopHalf(shot.origin.pitch),
            .target = dcb_HandleOf(shot.target),
            .round_id = round ? round->net_id : ROUND_ID_NONE,
            .state = shot.owner ? shot.owner->state_byte : uint8_t{0},
            .aim = AimOf(shot.owner),
            .extra = static_cast<uint8_t>(shot.gun),
            .differences = {way.x, way.y, way.z, shot.origin.yaw - own.yaw, shot.origin.pitch - own.pitch}};
}

// They see their round fly at once; the server's is the one that counts.
static void FireOnClient(const FireRequest& shot) {
    const WeaponDef* weapon = shot.flags & SHOT_BY_AMMO ? nullptr : wpn_GetDef(shot.weapon);
    if (!(shot.flags & SHOT_BY_AMMO) && !(weapon && (shot.flags & SHOT_BY_WEAPON))) return;
    FixedPose muzzle = shot.origin;
    int round = rounds_Fire({.muzzle = &muzzle,
                             .owner = shot.owner,
                             .ammo = weapon ? weapon->round_type : shot.weapon,
                             .weapon = weapon,
                             .aim_flags = AimOf(shot.owner),
                             .speed_scale = static_cast<uint8_t>(shot.gun),
                             .ignored = shot.mount});
    net_SendToServer(DescribeShot(shot, rounds_GetByIndex(round)));
}

void client_SendFireRequest(const FireRequest& shot) {
    if (net_TargetingSuspended()) return;
    game_Role.host ? FireOnHost(shot) : FireOnClient(shot);
}

// --- Their body and their weapons

void client_SendReloadRequest(DCB* player, int slotNumber) {
    const DCB* owner = player->mount_kind == MOUNT_GUNNER && player->mounted_on ? player->mounted_on : player;
    bool isGun = owner->item && (owner->item->attrib & ITEM_EWEAP);
    net_SendToServer(ReloadRequest{{dcb_HandleOf(owner), isGun ? -1 : slotNumber}});
}

void client_SendPlayerCommand(int command) { net_SendToServer(StanceRequest{command}); }

// The slot itself, or the first of its category that their side may carry.
static int AllowedSlot(int team, int number) {
    static constexpr uint32_t RED = 1, BLUE = 2;
    uint32_t side = team == 1 || team == 3 ? BLUE : team == 2 || team == 4 ? RED : RED | BLUE;
    if (!player_State.slots || number < 0 || number >= WEAPON_SLOTS) return number;
    auto isAllowed = [side](int at) {
        const WeaponDef* weapon = player_State.slots[at].weapon;
        return weapon && (!weapon->teamfilter || (weapon->teamfilter & side));
    };
    for (int rank = 0; rank < RANKS && !isAllowed(number); ++rank)
        if (int other = wpn_SlotNumber(number / RANKS, rank); isAllowed(other)) return other;
    return number;
}

void client_SendLoadout(int team, int characterClass, std::string_view packedLoadout, int selectedSlot) {
    LoadoutRequest request{team, characterClass, AllowedSlot(team, selectedSlot)};
    for (const LoadoutItem& item : loadout_Unpack(packedLoadout))
        if (int weapon = wpn_FindByName(item.name); weapon != WEAPON_NONE)
            request.entries.push_back({weapon, {item.amount[0], item.amount[1], item.type}});
    net_SendToServer(std::move(request));
}

// --- Things that they use

void client_SendDoorOperate(DCB* door, int part) {
    if (!door->item || part < 1 || part > door->item->door_count || door->first_fader < 0) return;
    const Fader* fader = fader_Get(door->first_fader + part - 1);
    if (!fader) return;
    bool opens = fader->state == FADER_CLOSED || fader->state == FADER_CLOSING;
    net_SendToServer(DoorRequest{{dcb_HandleOf(door), opens ? FADER_OPENING : FADER_CLOSING, part}});
}

void client_SendBoardSeat(DCB* person, DCB* vehicle, int slot) {
    net_SendToServer(BoardRequest{{dcb_HandleOf(person), dcb_HandleOf(vehicle), slot}});
}

void client_SendLeaveVehicle(DCB* person, DCB* vehicle) {
    net_SendToServer(LeaveSeatRequest{{dcb_HandleOf(person), dcb_HandleOf(vehicle)}});
}

void client_SendVehicleRequest(const DCB* depot, int choice) {
    net_SendToServer(VehicleRequest{dcb_HandleOf(depot), choice});
}
void client_RequestVehicleLimits() { net_SendToServer(VehicleLimitsRequest{}); }

// --- The game

void client_SendRespawn(int insertionPoint) {
    if (!player_Local) return;
    bool dead = player_Local->flags & DCB_DEAD;
    if (dead && game_Role.network_game && game_Match.mp_permanent_death && !client_State.revived) {
        net_SendToServer(SpectateRequest{{SPAWN_ANY}});   // the server knows whether anybody may watch
        return;
    }
    client_State.waiting_for_spawn = dead || client_State.choosing_insertion;
    DcbHandle spawn =
        insertionPoint == SPAWN_DEFAULT ? SPAWN_DEFAULT : dcb_HandleOf(dcb_GetInsertionPoint(insertionPoint));
    net_SendToServer(RespawnRequest{{spawn}});
}

void client_SendRequest48() { net_SendToServer(LoadPointRequest{}); }
