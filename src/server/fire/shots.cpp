#include "server/fire/shots.h"
#include "combat/rounds/fire.h"
#include "combat/rounds/traces/hittest.h"
#include "combat/rules/score/scoring.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/states/states.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "net/messages/combat.h"
#include "server/checks/way.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "server/stats/serverlog.h"
#include "vehicles/ai/messages.h"
#include "vehicles/ai/record.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/remote.h"
#include <cstdlib>

static constexpr uint8_t AIM_BITS = AIM_ZERO_STEP | AIM_SCOPED;
static constexpr Fixed REACH = 2 * FIXED_ONE, REACH_WITHOUT_MOUNT = 3 * FIXED_ONE;   // from a shooter to their muzzle

static struct {
    FiredRound entries[FIRED_ROUNDS_MOST];
    size_t next = 0, count = 0;
} ring;

std::span<const FiredRound> server_FiredRounds() { return {ring.entries, ring.count}; }
void server_ClearFiredRounds() { ring.next = ring.count = 0; }

static void WarnTarget(const DCB* target, int ammo) {
    if (target && ai_IsMissileAmmo(ammo)) ai_Post(target, AI_MESSAGE_MISSILE);
}

bool server_RecordFiredRound(const ServerShot& shot) {
    const WeaponDef* weapon = shot.flags & SHOT_BY_AMMO ? nullptr : wpn_GetDef(shot.index);
    int ammo = weapon ? weapon->round_type : shot.index;
    if (!ammo_GetDef(ammo)) return false;
    FixedPose muzzle = shot.muzzle;
    auto aim = static_cast<uint8_t>(shot.aim & AIM_BITS);
    const Round* round =
        rounds_GetByIndex(rounds_Fire({.muzzle = &muzzle,
                                       .owner = shot.shooter,
                                       .ammo = ammo,
                                       .weapon = weapon,
                                       .aim_flags = aim,
                                       .speed_scale = shot.extra,
                                       .weapon_stat = static_cast<uint16_t>(weapon ? weapon->statid : shot.charge_stat),
                                       .ignored = shot.ignored}));
    WarnTarget(shot.target, ammo);
    ring.entries[ring.next] = {.frame = server_State.frame,
                               .shooter = dcb_HandleOf(shot.shooter),
                               .muzzle = shot.muzzle.position,
                               .yaw = shot.muzzle.yaw,
                               .pitch = shot.muzzle.pitch,
                               .round_id = round ? round->net_id : ROUND_ID_NONE,
                               .flags = static_cast<uint8_t>(shot.flags & SHOT_FLAGS),
                               .aim = aim,
                               .extra = shot.extra,
                               .index = static_cast<uint8_t>(shot.index),
                               .from_charge = shot.from_charge};
    ring.next = (ring.next + 1) % FIRED_ROUNDS_MOST;
    ring.count = std::min(ring.count + 1, FIRED_ROUNDS_MOST);
    return true;
}

// --- A player's shot

static bool IsAtGun(const DCB* player) {
    return player->mount_kind == MOUNT_DRIVER || player->mount_kind == MOUNT_GUNNER;
}

static WeaponSlot* HeldWeapon(ServerPlayerSlot* slot, const WeaponDef* weapon) {
    WeaponSlot* current = slot->player->weapon;
    if (current && current->weapon == weapon) return current;
    if (IsAtGun(slot->player)) return nullptr;   // it would fire at the pace of the one that they name
    WeaponSlot* held = &slot->weapons[static_cast<size_t>(wpn_SlotNumber(weapon))];
    return held->weapon == weapon && !(weapon->flags2 & WF2_NO_SELECT) ? held : nullptr;   // a vest fires nothing
}

static bool HasRounds(const WeaponSlot* held, const DCB* player) {
    if (!held || !held->weapon) return false;
    if (held->weapon->clipsize != -1) return wpn_GetLoaded(held, player) > 0;
    return !held->weapon->ammo_per_shot || wpn_HasAnyAmmo(held, player);
}

static bool IsForMedics(const WeaponDef* weapon) {
    const AmmoDef* ammo = ammo_GetDef(weapon->round_type);
    return ammo && ammo->kz_type == KZ_MEDIC;
}

// Honest programs hardly ever ask for one; another may ask for thousands a second.
static void LogRefusal(const ServerShot& shot, const std::string& line) {
    static constexpr int LINES_MOST = 2;   // a second
    if (!shot.slot || shot.slot->loggedShots.Take(LINES_MOST)) server_Log(line);
}

static ShotResult CheckPlayer(const ServerShot& shot, const WeaponDef* weapon) {
    const PersonDcb* player = shot.slot->player;
    if (!player) {
        LogRefusal(shot, text_Format("NULL dcb in AddRound, server state %i", shot.slot->state));
        return SHOT_NO_PLAYER;
    }
    if (shot.shooter != player) {
        LogRefusal(shot, text_Format("player %s bad addround owner NPdcb: %i, addrounddcb: %i", shot.slot->name.c_str(),
                                     dcb_HandleOf(player), dcb_HandleOf(shot.shooter)));
        return SHOT_WRONG_OWNER;
    }
    if ((weapon->flags1 & WF_EMPLACED) && player->mount_kind == MOUNT_NONE) return SHOT_NEEDS_SEAT;
    if (IsForMedics(weapon) && !charattr_HasAttribute(player->character_class, CHARATTR_MEDIC)) return SHOT_RESTRICTED;
    if (HasRounds(HeldWeapon(shot.slot, weapon), player)) return SHOT_FIRED;
    LogRefusal(shot, text_Format("server_ClientFiredRound: Player:%s Type:%d Ammo left:%d (NO AMMO!)",
                                 shot.slot->name.c_str(), shot.index, 0));
    return SHOT_NO_ROUNDS;
}

static Fixed ReachOfGunner(const DCB* gunner) {
    const DCB* gun = gunner->mounted_on;
    if (!gun) return REACH_WITHOUT_MOUNT;
    Fixed radius = gun->parent && obj_IsVehicle(gun->parent) ? gun->parent->size : gun->size;
    return std::max(radius * 2, REACH_WITHOUT_MOUNT);   // their position is at their feet, well below a small gun
}

// The nearest place to their muzzle on the way that they may have gone since they last said where they were: their
// reports are not sent again. The farther that is, the more they may have turned aside.
static FixedVec PositionOf(const PersonDcb& player, FixedVec muzzle, Fixed* reach) {
    if (!person_IsRemote(player) || player.net_parent != DCB_NONE || player.mounted_on) return player.pose.position;
    static constexpr Fixed GONE_MOST = 6 * FIXED_ONE;   // in a second
    FixedVec from = player.net_pose.position;
    FixedVec way = person_Foresee(player, std::min<int>(player.net_age, TICKS_PER_SECOND)) - from;
    way.z = std::min(way.z, math_Length2D(way.x, way.y));   // uphill, or up a stair
    way = math_Shorten(way, GONE_MOST);
    Fixed length = math_Length(way);
    if (!length) return from;
    *reach += length / 2;
    Fixed along = math_Dot(muzzle - from, math_Normalized(way));
    return from + math_Shorten(way, std::clamp(along, 0, length));
}

// Only what never moves counts: a vehicle may be in the way of who sits on it, or has jumped off.
static bool IsHouseBetween(FixedVec eyes, FixedVec muzzle) {
    HitSegment way;
    return !rounds_HitSegmentSetup(&way, eyes, muzzle) &&
           rounds_HitTestObjects(POOL_STATIC, &way, BOTH_SIDES) == TEST_HIT;
}

// Who says that they stand in a rock, a wall or a parked tank is hit by nobody. Their own shots end in it, too, unless
// they begin outside. On foot one fires from the eyes, and no wall is between those and where they were a moment ago.
// Nor is one between a gunner and their muzzle.
static bool IsBehindWall(const PersonDcb& player, FixedVec place, FixedVec muzzle) {
    if (!person_IsRemote(player)) return false;
    FixedVec eyes = place + player.eye_offset;
    return player.mounted_on ? IsHouseBetween(eyes, muzzle) : rounds_HitTestSegment(&player, eyes, &muzzle) != nullptr;
}

// A vehicle drives through no wall either.
static bool IsFromAboard(const ServerShot& shot, Fixed reach) {
    const FixedVec* place = server_FindCarried(*shot.slot, shot.muzzle.position, reach);
    return place && !IsHouseBetween(*place + shot.slot->player->eye_offset, shot.muzzle.position);
}

static bool IsTooFar(const ServerShot& shot, const WeaponDef* weapon) {
    const PersonDcb* player = shot.slot->player;
    if (weapon->flags1 & WF_NO_RANGE_CHECK) return false;
    bool gunner = player->mount_kind == MOUNT_GUNNER;
    Fixed reach = gunner ? ReachOfGunner(player) : REACH;
    if (IsFromAboard(shot, reach)) return false;
    FixedVec place = PositionOf(*player, shot.muzzle.position, &reach), way = shot.muzzle.position - place;
    int64_t distance =
        std::max<int64_t>(gunner ? math_Length(way) : math_Length2D(way.x, way.y), std::abs(int64_t{way.z}));
    bool isThere = distance <= reach && !server_IsSeenElsewhere(*shot.slot);
    if (isThere && !IsBehindWall(*player, place, shot.muzzle.position)) return false;
    LogRefusal(shot, text_Format("RoundFired: Rejected - Too far, Player:%s", shot.slot->name.c_str()));
    LogRefusal(shot,
               text_Format("          : Dist:%8.8x DcbIdx: %d", static_cast<uint32_t>(distance), dcb_HandleOf(player)));
    return true;
}

static const ServerShot* replayed = nullptr;   // what a weapon here fires now for a guest

// Their weapon here fires what their own did, so that rounds are spent and the shot is seen and heard. Its fire
// function comes back to server_ClientFiredRound.
static ShotResult Replay(const ServerShot& shot, const WeaponDef* weapon) {
    if (shot.slot->isHostSlot) return SHOT_FIRED;
    WeaponSlot* held = HeldWeapon(shot.slot, weapon);
    held->last_muzzle = shot.muzzle.position;
    held->last_yaw = shot.muzzle.yaw;
    held->last_pitch = shot.muzzle.pitch;
    held->view_flags |= SLOT_AIMED;
    held->gun_index = shot.extra;
    held->state = WS_FIRE;
    held->phase = PHASE_ENTERED;
    held->countdown = 0;
    shot.slot->lastAim = shot.aim;
    rounds_ForcedNetId = shot.round_id;
    replayed = &shot;
    wpn_std_fire(held->weapon->actions[WS_FIRE], held, shot.shooter);
    replayed = nullptr;
    rounds_ForcedNetId = ROUND_ID_NONE;
    return held->next_state == WS_RECOIL ? SHOT_FIRED : SHOT_WEAPON_REFUSED;
}

ShotResult server_ClientFiredRound(const ServerShot& shot) {
    if (dcb_AsPerson(shot.shooter) && (shot.shooter->flags & DCB_DEAD)) return SHOT_DEAD;
    if (shot.flags & SHOT_BY_AMMO) {
        if (shot.replayed) rounds_ForcedNetId = shot.round_id;
        bool fired = server_RecordFiredRound(shot);
        rounds_ForcedNetId = ROUND_ID_NONE;
        return fired ? SHOT_FIRED : SHOT_AMMO_FAILED;
    }
    const WeaponDef* weapon = wpn_GetDef(shot.index);
    if (!weapon) {
        LogRefusal(shot, text_Format("Tried to fire NULL wpn, %i", shot.index));
        return SHOT_NO_WEAPON;
    }
    if (!shot.slot) return game_Role.host && server_RecordFiredRound(shot) ? SHOT_FIRED_WITHOUT_SLOT : SHOT_NOT_HERE;

    if (ShotResult refusal = CheckPlayer(shot, weapon)) return refusal;
    if (shot.replayed) return Replay(shot, weapon);
    if (IsTooFar(shot, weapon)) return SHOT_TOO_FAR;
    score_AddEvent(game_Start.game_type, shot.shooter, SCORE_SHOT, /*other=*/nullptr,
                   shot.flags & SHOT_BY_WEAPON ? weapon->statid : 0);
    if (game_Role.network_game) shot.shooter->invulnerable = 0;   // who shoots is no newcomer any more
    ServerShot fired = shot;
    if (!shot.slot->isHostSlot) {
        fired.aim = shot.slot->lastAim;
        fired.round_id = rounds_ForcedNetId;
        if (replayed) {   // the target that they had locked, and the barrel that the others see smoking
            fired.target = replayed->target;
            fired.flags = static_cast<uint8_t>((fired.flags & ~SHOT_BARREL) | (replayed->flags & SHOT_BARREL));
        }
        FireClock& clock = shot.slot->fireClock;
        if (clock.timed && pace_Left(clock.pace) < 0) {
            clock.held_up.push_back({fired, clock.pace});
            return SHOT_FIRED;
        }
    }
    return server_RecordFiredRound(fired) ? SHOT_FIRED : SHOT_FAILED;
}

static void Fire(ServerShot shot) {
    for (DCB** object : {&shot.target, &shot.ignored})
        if (*object && !(*object)->item) *object = nullptr;   // gone since then
    rounds_ForcedNetId = shot.round_id;
    server_RecordFiredRound(shot);
    rounds_ForcedNetId = ROUND_ID_NONE;
}

void server_FireHeldUp() {
    for (ServerPlayerSlot& slot : server_Slots()) {
        std::vector<HeldUpShot>& waiting = slot.fireClock.held_up;   // emptied by their death, which a shot can bring
        if (server_State.cease_fire) waiting.clear();
        while (!waiting.empty() && pace_Left(waiting.front().pace) >= 0) {
            ServerShot shot = waiting.front().shot;
            waiting.erase(waiting.begin());
            if (shot.shooter == slot.player && !slot.isSpectator) Fire(shot);
        }
    }
}
