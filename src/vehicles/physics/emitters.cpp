#include "vehicles/physics/emitters.h"
#include "core/math/distance.h"
#include "game/ticks.h"
#include "world/env/environment.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "worldrender/particles/particles.h"
#include "worldrender/particles/stock.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr int SNOW = 3;   // the surface that has a dust of its own

// Vehicles that are farther away take every fourth tick, and beyond twice the distance none.
bool IsNearCamera(const VehicleDcb* vehicle) {
    Fixed limit = (game_WorldTicks & 3 ? 300 : 600) * FIXED_ONE;
    return math_Distance2D(vehicle->pose.position, cam_View.pose.position) <= limit;
}

bool Works(const VehicleDcb* vehicle, const ItemEffect& effect) {
    return !vehicle->effects_suppressed && vehicle->model && effect.number && effect.mask;
}

// Calls `act` with the number of each userpoint that the mask names.
template <typename Act> void ForPoints(const VehicleDcb* vehicle, uint16_t mask, Act act) {
    size_t count = std::min<size_t>(vehicle->model->userpoints.size(), EFFECT_POINTS);
    for (size_t i = 0; i < count; ++i)
        if (mask >> i & 1) act(i);
}

ParticleSpawnRequest RequestAt(VehicleDcb* vehicle, const FixedMatrix& matrix, size_t point, int effect) {
    const GpmUserpoint& at = vehicle->model->userpoints[point];
    ParticleSpawnRequest request = {.flags = SPAWN_HAS_DIRECTION, .stock_number = effect, .owner = vehicle};
    math_TransformFixed(matrix, at.position, &request.position);
    geo_RotatePoint(matrix, at.orientation, &request.direction);
    return request;
}

}   // namespace

void veh_EmitDust(VehicleDcb* vehicle) {
    const ItemEffect& dust = vehicle->item->emitters[EMITTER_DUST];
    if (!Works(vehicle, dust) || !IsNearCamera(vehicle)) return;
    FixedVec at = vehicle->pose.position;
    int effect = dust.number2 && polytrn_GetSurfaceType(at.x, at.y) == SNOW ? dust.number2 : dust.number;
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, vehicle);
    ForPoints(vehicle, dust.mask, [&](size_t i) { ptl_SpawnEffect(RequestAt(vehicle, matrix, i, effect)); });
}

static void Stop(VehicleDcb* vehicle, uint16_t mask) {
    ForPoints(vehicle, mask, [&](size_t i) {
        ptl_StopEffectIfAny(vehicle->emitter_effects[i]);
        vehicle->emitter_effects[i] = {};
    });
}

void veh_UpdateEmitter(VehicleDcb* vehicle, EmitterSet set, int32_t strength) {
    if (set < EMITTER_1 || set > EMITTER_4) return;
    const ItemEffect& emitter = vehicle->item->emitters[set];
    if (!Works(vehicle, emitter)) return;
    int16_t none = 0;
    int16_t& state = set == EMITTER_1 ? vehicle->emitter_state_1 : set == EMITTER_2 ? vehicle->emitter_state_2 : none;
    if (!strength) {
        state = 0;
        return Stop(vehicle, emitter.mask);
    }
    if (!IsNearCamera(vehicle)) return;
    state = 1;

    auto scale = static_cast<Fixed>(std::min<int64_t>(std::abs(int64_t{strength} * 0xFFFF >> 15), FIXED_ONE));
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, vehicle);
    ForPoints(vehicle, emitter.mask, [&](size_t i) {
        ParticleSpawnRequest request = RequestAt(vehicle, matrix, i, emitter.number);
        if (vehicle->flags & DCB_IN_WATER) request.position.z = envState.waterLevel;
        EffectHandle& effect = vehicle->emitter_effects[i];
        if (ptl_IsEffectLive(effect))
            return ptl_MoveEffect(effect, &request.position, &request.direction, scale, scale);
        request.emission_pick = request.age_pick = scale;
        effect = ptl_SpawnEffect(request);
    });
}

// A wake lasts until it is stopped, and would stay there for good.
void veh_FoamUp(VehicleDcb* vehicle, FixedVec surface) {
    constexpr int BURSTS = 6;
    EffectHandle foam = ptl_SpawnEffect(
        {.flags = SPAWN_MANUAL, .stock_number = ptl_Stock.sboatwake, .owner = vehicle, .position = surface});
    for (int i = 0; i < BURSTS; ++i) ptl_EmitAt(foam, surface);
    ptl_StopEffect(foam);
}

void veh_KillAttachedEffects(VehicleDcb* vehicle) {
    if (vehicle->effects_suppressed) return;
    if (vehicle->model) Stop(vehicle, 0xFFFF);
    vehicle->emitter_state_1 = vehicle->emitter_state_2 = 0;
    const ItemEffect& dust = vehicle->item->emitters[EMITTER_DUST];
    for (int effect : {dust.number, dust.number2})
        if (effect) ptl_StopStockEffect(vehicle, effect);
    vehicle->effects_suppressed = true;
}
