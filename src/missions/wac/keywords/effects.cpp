// Keywords that fire ammunition and show particle effects. A target is the key of an effect marker.
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/launch.h"
#include "combat/weapons/mounts/muzzles.h"
#include "core/math/random.h"
#include "game/role.h"
#include "missions/events/orders.h"
#include "missions/wac/keywords/handlers.h"
#include "missions/wac/program.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include "world/sim/collide/traces.h"
#include "worldrender/particles/particles.h"
#include <tuple>
#include <utility>

static constexpr Angle DOWNWARDS = -ANGLE_QUARTER;

static bool IsAmmo(int32_t ammo) { return ammo > 0 && ammo < ammo_GetCount(); }

int32_t wac_LaunchAtTarget(int32_t ammo, int32_t target) {
    const MarkerDcb* marker = order_FindMarker(target);
    if (!marker || !IsAmmo(ammo)) return 1;
    wpn_LaunchEffect({marker->pose.position, marker->pose.yaw, marker->pose.pitch}, /*owner=*/nullptr, ammo);
    return 0;
}

int32_t wac_LaunchAboveArea(int32_t ammo, int32_t id) {
    static constexpr Fixed SKY = 400 * FIXED_ONE, LOWEST = 200 * FIXED_ONE;
    const MissionArea* area = id ? mission_FindArea(id) : nullptr;
    if (!area || !IsAmmo(ammo)) return 1;
    auto within = [](Fixed low, Fixed high) {
        return static_cast<Fixed>(low + (((int64_t{high} - low) * math_Random() + 32768) >> 16));
    };
    FixedVec point{within(area->x0, area->x1), within(area->y0, area->y1), area->z0 + SKY};
    Fixed ground = sim_TraceSegment(point, /*ignore=*/nullptr, /*hit=*/nullptr, /*noTerrain=*/false);
    point.z = ground + LOWEST + static_cast<Fixed>(math_Random()) * 50;
    wpn_LaunchEffect({point, /*yaw=*/0, DOWNWARDS}, /*owner=*/nullptr, ammo);
    return 0;
}

int32_t wac_LaunchAbovePlayer(int32_t ammo) {
    if (!IsAmmo(ammo) || !player_Local) return 1;
    wac_Random();
    auto drawn = static_cast<int32_t>(wac_State.random);   // its parts: up to 25 m aside, 30 to 40 m up
    FixedVec offset{((drawn << 8) >> 15) * 25, ((drawn << 16) >> 15) * 25, ((drawn & 0xFF00) + 0x30000) * 10};
    wpn_LaunchEffectHost({player_Local->pose.position + offset, /*yaw=*/0, DOWNWARDS}, /*owner=*/nullptr, ammo);
    return 0;
}

// From the first two muzzles of its model, by turns. Guided rounds follow the target.
int32_t wac_FireAt(int32_t ammo, DCB* shooter, DCB* target) {
    if (!IsAmmo(ammo) || shooter->health <= 0 || !shooter->model) return 0;
    int first = wpn_GetMuzzleIndex(shooter, /*barrel=*/0, MUZZLE_AT_REST), second = first;
    if (first)
        second = wpn_GetMuzzleIndex(shooter, /*barrel=*/1, MUZZLE_AT_REST);
    else
        std::tie(first, second) = std::pair(1, 2);   // it is no gun: the first points of its model
    uint8_t& last = shooter->gun.muzzle;
    int muzzle = last == first ? second : first;
    FixedPose launch;
    if (!wpn_GetUserpointPose(&launch, /*direction=*/nullptr, shooter, shooter->model, muzzle)) return 0;
    last = static_cast<uint8_t>(muzzle);
    if (shooter->ai) shooter->ai->target = target;
    DCB* carrier = std::exchange(shooter->carrier, shooter->carrier ? shooter->carrier : shooter);
    wpn_LaunchEffect(launch, shooter, ammo);
    shooter->carrier = carrier;
    return 1;
}

// --- Particles

static void Show(int32_t effect, FixedVec position, const FixedVec* direction) {
    ptl_SpawnEffect({.name = ptl_GetEffectName(effect), .owner = player_Local, .position = position}, direction);
}

int32_t wac_ShowAtTarget(int32_t effect, int32_t target) {
    const MarkerDcb* marker = order_FindMarker(target);
    if (!marker) return 1;
    FixedPose pose{marker->pose.position, marker->pose.yaw, marker->pose.pitch};
    FixedVec direction = math_PointAhead(pose, FIXED_ONE) - pose.position;
    Show(effect, pose.position, &direction);
    return 0;
}

int32_t wac_ShowAbovePlayer(int32_t effect) {
    if (!effect || !player_Local) return 1;
    wac_Random();
    uint32_t drawn = wac_State.random;
    FixedVec offset{static_cast<int16_t>(drawn >> 16) * 6, static_cast<int16_t>(drawn) * 6, 8 * FIXED_ONE};
    Show(effect, player_Local->pose.position + offset, /*direction=*/nullptr);
    return 0;
}
