// Helicopters that are shot down.
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "combat/weapons/mounts/explosives.h"
#include "core/math/random.h"
#include "vehicles/ai/record.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/wrecks.h"
#include "vehicles/move/wrecks/pieces.h"
#include "world/env/environment.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/traces.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include "worldrender/particles/particles.h"
#include "worldrender/particles/stock.h"
#include <algorithm>
#include <bit>
#include <utility>

static bool IsUnderWater(const DCB* object) {
    return envState.waterLevel && object->pose.position.z < envState.waterLevel;
}

// Tumbles follow a random stream of their own, so that effects do not change them.
static uint32_t tumbleState = 1;
static uint32_t DrawTumble() {
    tumbleState = std::rotl(std::rotl(tumbleState, 11) + tumbleState, 4) ^ 1;
    return tumbleState & 0xFFFF;
}

static Angle DrawRate(float least, float most) {
    float drawn = static_cast<float>(math_Random() % 100) * 0.01f * most;
    return static_cast<Angle>(std::max(least, drawn) * ANGLE_DEGREE);
}

static void Burst(VehicleDcb* v) {
    if (!IsUnderWater(v)) {
        ptl_SpawnStockEffect(v, /*direction=*/nullptr, v->pose.position, ptl_Stock.HeloGroundHit);
        snd_Play3DDelayed(snd_Named.explo_helo_land, v->pose.position, v);
        return;
    }
    ptl_SpawnStockEffect(v, /*direction=*/nullptr, {v->pose.position.x, v->pose.position.y, envState.waterLevel},
                         ptl_Stock.MedSplash);
    snd_Play3DDelayed(snd_Named.explo_helo_water, v->pose.position, v);
}

void veh_HeliCrashStart(VehicleDcb* v, bool falls, int argument) {
    if (!v || !v->item) return;
    v->previous = v->pose;
    tumbleState = static_cast<uint32_t>(v->pose.position.x ^ v->ssn << 8);   // the same in every game
    veh_KillCrew(v);
    veh_Blast(v, wpn_NamedAmmo.kz_MItemBlast);
    dcb_ForgetRenderEffects(v);
    veh_ThrowDebris(v, /*wreckMotion=*/nullptr, argument);
    veh_DestroyEffects(v, argument);
    if (falls)
        v->move = veh_HeliCrashFall;
    else if (!(argument & DESTROY_QUIET))
        Burst(v);
    v->flags |= DCB_DEAD | DCB_WRECK;
    veh_StartHusk(v);
    v->spin_rate.roll = DrawRate(0.45f, 0.65f);
    v->spin_rate.pitch = -DrawRate(0.15f, 0.35f);
    if (AiVehicleRecord* ai = v->vehicle_ai; ai && ai->rotor_wash) {
        rotorwash_Delete(ai->rotor_wash, dcb_HandleOf(v));
        ai->rotor_wash = 0;
    }
    if (v->item->kind == KIND_VEHICLE) ptl_StopEffect(v->fire_effect);
}

// --- Falling

static constexpr Fixed GRAVITY = 334;   // a tick

static void FallInWater(DCB* v) {
    static constexpr Fixed SINKING = -2048;
    if (v->pose.position.z - v->velocity.z >= envState.waterLevel) {
        FixedVec surface{v->pose.position.x, v->pose.position.y, envState.waterLevel};
        v->spin_rate = {};
        ptl_SpawnStockEffect(v, /*direction=*/nullptr, surface, ptl_Stock.MedSplash);
        veh_PlayWreckSound(v, PROFILE_IMPACT_WATER, snd_Named.explo_helo_water, surface);
    }
    v->velocity = {v->velocity.x / 2, v->velocity.y / 2, std::max(v->velocity.z - GRAVITY, SINKING)};
}

static void FallInAir(DCB* v) {
    v->velocity.z -= GRAVITY;
    if (DrawTumble() & 1) {
        v->pose.pitch += v->spin_rate.pitch;
        v->pose.roll += v->spin_rate.roll;
    } else
        v->pose.yaw += 0x2D82D82;
}

// It is put where it will lie once it is level.
static void Crash(DCB* v, Fixed below, Angle pitch) {
    v->move = veh_HeliWreckSettle;
    Angle before = std::exchange(v->pose.pitch, pitch);
    v->pose.position.z = below;
    if (const GpmModel* model = veh_GetWreckModel(v)) v->pose.position.z += veh_GetWreckLift(v, *model);
    v->pose.pitch = before;
    v->velocity = {};
    v->spin_rate = {0, pitch, 0};   // what it settles to
    FixedVec place = v->pose.position;
    ptl_SpawnStockEffect(v, /*direction=*/nullptr, place, ptl_Stock.HeloGroundHit);
    if (!v->support) polytrn_AddScorchStub(place.x, place.y, SCORCH_WRECK);
    veh_Blast(v, wpn_NamedAmmo.kz_OrganicBlast);
    veh_Blast(v, wpn_NamedAmmo.kz_MItemBlast);
    veh_PlayWreckSound(v, PROFILE_IMPACT, snd_Named.explo_vehcl_lg, place);
}

void veh_HeliCrashFall(DCB* v) {
    v->previous = v->pose;
    if (IsUnderWater(v))
        FallInWater(v);
    else
        FallInAir(v);
    v->pose.position = v->pose.position + v->velocity;
    veh_UpdateWreckEffects(v);
    Angle pitch, roll;
    Fixed below = geo_RayCastFromObject(v, 0, 0, FIXED_ONE, 32 * FIXED_ONE);   // which may be a roof
    Fixed ground = std::max(sim_GroundUnderFourPoints(v, &pitch, &roll), below);
    if (v->pose.position.z < ground) {
        if (!IsUnderWater(v))
            Crash(v, below, pitch);
        else {   // it has reached the bottom
            v->pose.position.z = ground;
            v->velocity = {};
            veh_FinishWreck(v);
        }
    }
    dcb_UpdateAttachedMatrix(v);
}

void veh_HeliWreckSettle(DCB* v) {
    static constexpr Angle NEAR = 4 * ANGLE_DEGREE, STEP = 2 * ANGLE_DEGREE;
    v->previous = v->pose;
    Angle away = v->pose.pitch - v->spin_rate.pitch;
    if (away == 0) {
        v->spin_rate = {};
        return veh_FinishWreck(v);
    }
    if (std::abs(int64_t{away}) < NEAR)
        v->pose.pitch = v->spin_rate.pitch;
    else
        v->pose.pitch += away > 0 ? -STEP : STEP;
    veh_UpdateWreckEffects(v);
    dcb_UpdateAttachedMatrix(v);
}
