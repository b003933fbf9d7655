// What clients ask of the world: shots, doors, and objects that they have not got.
#include "server/requests.h"
#include "combat/weapons/defs/actiondef.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/rounds.h"
#include "game/game.h"
#include "game/role.h"
#include "game/ticks.h"
#include "net/session/send.h"
#include "server/checks/punts.h"
#include "server/fire/clock.h"
#include "server/fire/shots.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "server/updates/describe.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include <cstdlib>

// --- Shots

static bool MayShoot(const ServerPlayerSlot& slot, const ShotRequest& request) {
    bool plays = !server_State.cease_fire && !server_State.start_countdown && !game_Session.game_over;
    return plays && dcb_FromHandle(request.shooter) == slot.player && server_IsFireAllowed(&slot, request.time);
}

// Their own clock says when they fired, and only this one how many rounds that makes. More than a line can have held up
// do not count.
static bool IsTooFast(ServerPlayerSlot* slot) {
    static constexpr int HELD_UP_MOST = 3000;   // milliseconds
    if (!slot->fireClock.timed || pace_Left(slot->fireClock.pace) >= -HELD_UP_MOST) return false;
    if (slot->refusals.Take(1)) server_LogCheatText(slot, "fires faster than their weapon can");
    return true;
}

// A few shots may come at once; no silence is saved up for more.
static void Spend(Pace* pace, int ms) {
    static constexpr int AT_ONCE = 500;
    pace_Take(pace, std::max(pace_Left(*pace) - AT_ONCE, 0) + ms);
}

static int TicksOf(const WeaponDef* weapon, WeaponState state) {
    const ActionDef* action = weapon ? weapon->actions[static_cast<size_t>(state)] : nullptr;
    return action ? action->delaystart + action->delay : 0;
}

// The fewest ticks between two of its shots, less one: the clock wants the next one's time above this.
static uint32_t RefireTime(const WeaponDef* weapon) {
    return static_cast<uint32_t>(std::max(TicksOf(weapon, WS_FIRE) + TicksOf(weapon, WS_RECOIL) - 1, 0));
}

// Nobody fires while they load, but some classes need half the time, and who breaks it off may soon fire their pistol.
void server_CountReload(ServerPlayerSlot* slot, const WeaponSlot* weapon) {
    static constexpr int MOST = 1500;   // milliseconds
    if (!slot->fireClock.timed || !weapon || !weapon->weapon) return;
    if (wpn_GetLoaded(weapon, slot->player) >= weapon->weapon->clipsize) return;
    Spend(&slot->fireClock.pace, std::min(TicksOf(weapon->weapon, WS_RELOAD) * MS_PER_TICK / 2, MOST));
}

// Where they fired counts, not the differences that come with it: their whole metres are lost. Ammunition without a
// weapon leaves only vehicles, and those fire it here, too: from a guest it would be a shot that nothing checks.
void server_OnShot(ServerPlayerSlot* slot, const ShotRequest& request) {
    if (slot->isHostSlot || (request.flags & SHOT_BY_AMMO) || !MayShoot(*slot, request) || IsTooFast(slot)) return;
    auto angle = [](int32_t top) { return static_cast<Angle>(static_cast<uint32_t>(top) << 16); };
    FixedPose muzzle{request.position, angle(request.heading), angle(request.pitch)};
    DCB* target = dcb_FromHandle(request.target);
    ShotResult result = server_ClientFiredRound({.slot = slot,
                                                 .replayed = true,
                                                 .shooter = slot->player,
                                                 .flags = static_cast<uint8_t>(request.flags & SHOT_FLAGS),
                                                 .index = request.index,
                                                 .muzzle = muzzle,
                                                 .target = target && target->item ? target : nullptr,
                                                 .aim = request.aim,
                                                 .extra = request.extra,
                                                 .round_id = request.round_id});
    if (result != SHOT_FIRED || !slot->fireClock.timed) return;
    static constexpr uint32_t NEXT_SHOT = 2;   // ticks after that, at least, until a weapon fires again
    uint32_t wait = RefireTime(wpn_GetDef(request.index));
    slot->fireClock.next_allowed = request.time + wait;
    Spend(&slot->fireClock.pace, static_cast<int>(wait + NEXT_SHOT) * MS_PER_TICK);
}

// --- Objects

void server_OnUnknownObject(ServerPlayerSlot* slot, const UnknownObjectRequest& request) {
    const DCB* object = dcb_FromHandle(request.object);
    if (!object || dcb_PoolOf(object) > POOL_MOVING) return;
    if (object->item)
        net_Send(ToSlot(slot), server_DescribeObject(*object));
    else
        net_Send(ToSlot(slot), ObjectDeletedMessage{{request.object}});
}

void server_OnDoor(ServerPlayerSlot* slot, const DoorRequest& request) {
    static constexpr int PARTS_MOST = 16;   // a second; each wing of a door is one
    DCB* door = dcb_FromHandle(request.door);
    if (!door || !door->item || request.part < 1 || request.part > door->item->door_count) return;
    if ((slot->player->flags & DCB_DEAD) || !server_IsNear(*slot->player, *door) || !slot->doors.Take(PARTS_MOST))
        return;
    obj_OperateDoorPart(door, request.part, static_cast<FaderState>(request.state));
}
