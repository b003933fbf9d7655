// Wrecks of vehicles and boats until they lie still.
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "combat/weapons/mounts/explosives.h"
#include "core/math/random.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/wrecks.h"
#include "vehicles/move/wrecks/pieces.h"
#include "world/env/environment.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/items/unittypes.h"
#include "world/sim/collide/traces.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include "worldrender/particles/particles.h"
#include "worldrender/particles/stock.h"
#include <algorithm>
#include <bit>
#include <cstdlib>

static constexpr Fixed GRAVITY = 334, SINKING = -4096;   // a tick

static bool IsAboveWater(FixedVec place) { return envState.waterLevel == 0 || place.z >= envState.waterLevel; }

void veh_PlayWreckSound(DCB* wreck, int slot, SndTrigSet* stock, FixedVec place) {
    SndTrigSet* own = snd_GetObjectSound(wreck, slot);
    snd_Play3DDelayed(own ? own : stock, place, wreck);
}

// --- Effects

void veh_GetEffectPoint(const DCB* object, const GpmModel* model, uint16_t mask, int n, FixedVec* out) {
    *out = object->pose.position;
    for (; n > 0 && mask; --n) mask &= static_cast<uint16_t>(mask - 1);
    const GpmUserpoint* point = mask ? modelgpm_GetUserpoint(model, std::countr_zero(mask) + 1) : nullptr;
    if (!point) return;
    FixedMatrix matrix;
    dcb_BuildMatrix(&matrix, object);
    math_TransformFixed(matrix, point->position, out);
}

static void StopAndForget(EffectHandle* effect) {
    ptl_StopEffect(*effect);
    *effect = {};
}

// It ends where it last was on its own side of the water: beyond the surface all of its fire and smoke would be drawn
// behind it.
static void MoveOrStop(EffectHandle* effect, FixedVec place, bool ends) {
    if (ends)
        StopAndForget(effect);
    else
        ptl_MoveEffect(*effect, &place);
}

static void MoveFire(VehicleDcb* v, EffectHandle* fire, FixedVec place) {
    static constexpr uint32_t CHANCE = 16;   // of 65536, at each tick
    const ItemEffect& effect = v->item->particlefire;
    bool dry = IsAboveWater(place);
    if (dry && math_RandomC() < CHANCE) {
        ptl_SpawnStockEffect(v, /*direction=*/nullptr, place, ptl_Stock.BoatExpSec);
        snd_Play3DDelayed(snd_Named.explo_ship_sm_second, v->pose.position, v);
    }
    if (ptl_IsEffectLive(*fire)) {
        MoveOrStop(fire, place, !dry);
        if (dry) return;
        FixedVec surface{place.x, place.y, envState.waterLevel};
        ptl_SpawnStockEffect(v, /*direction=*/nullptr, surface, ptl_Stock.Boat01Steam);
    } else if (dry && effect.number)
        *fire = ptl_SpawnStockEffect(v, /*direction=*/nullptr, place, effect.number);
}

void veh_UpdateWreckEffects(DCB* wreck) {
    VehicleDcb* v = dcb_AsVehicle(wreck);
    if (!v || !v->item) return;
    const GpmModel* model = veh_GetWreckModel(v);
    const ItemDef& item = *v->item;
    uint16_t death = v->died_in_water ? item.particleh2odeath.mask : item.particledeath.mask;
    FixedVec place;
    for (int i = 0; i < 4; ++i) {
        if (ptl_IsEffectLive(v->death_effects[i])) {
            veh_GetEffectPoint(v, model, death, i, &place);
            MoveOrStop(&v->death_effects[i], place, v->died_in_water == IsAboveWater(place));
        }
        if (i < std::popcount(item.particlefire.mask)) {
            veh_GetEffectPoint(v, model, item.particlefire.mask, i, &place);
            MoveFire(v, &v->burn_effects[i], place);
        }
        if (ptl_IsEffectLive(v->other_effects[i])) {
            veh_GetEffectPoint(v, model, item.particleother.mask, i, &place);
            MoveOrStop(&v->other_effects[i], place, !IsAboveWater(place));
        }
    }
}

Fixed veh_GetWreckLift(const DCB* wreck, const GpmModel& model) {
    FixedMatrix matrix;
    math_AnglesToMatrix(&matrix, wreck->pose);
    const CModel& shape = model.collision;
    Fixed ahead = math_GetFixedAxisX(matrix).z, side = math_GetFixedAxisY(matrix).z, up = math_GetFixedAxisZ(matrix).z;
    bool level = std::abs(up) >= std::max(std::abs(ahead), std::abs(side));
    // What drove is made to stand as it did, without what has flown off.
    if (level && up > 0 && !itm_IsAircraft(*wreck->item)) return -shape.bounds.min.z;
    int16_t CVertex::*axis = level ? &CVertex::z : std::abs(side) > std::abs(ahead) ? &CVertex::y : &CVertex::x;
    int sign = (level ? up : axis == &CVertex::y ? side : ahead) < 0 ? -1 : 1, lowest = 0;   // 1/256 m
    for (size_t i = 0; i < shape.objects.size(); ++i) {
        if (i < 32 && wreck->hidden_parts >> i & 1) continue;
        const CObject& part = shape.objects[i];
        for (int v = part.firstVertex; v < part.firstVertex + part.vertexCount; ++v)
            lowest = std::min(lowest, sign * (shape.vertices[static_cast<size_t>(v)].*axis));
    }
    constexpr Fixed DUG_IN = FIXED_ONE / 8;   // what sticks out there: else the rest would hang in the air
    return -lowest * 256 - DUG_IN;
}

void veh_FinishWreck(DCB* wreck) {
    if (int final = wreck->item->particlefinale.number)
        ptl_SpawnStockEffect(wreck, /*direction=*/nullptr, wreck->pose.position, final);
    wreck->move = veh_GetRestMotion(wreck);
    wreck->previous = wreck->pose;
    if (VehicleDcb* v = dcb_AsVehicle(wreck))
        for (EffectHandle& fire : v->burn_effects) StopAndForget(&fire);
}

MotionFunction veh_GetWreckMotion(const DCB* wreck) {
    const FixedVec& place = wreck->pose.position;
    bool sinks = itm_IsBoat(*wreck->item) && place.z > polytrn_GetGroundHeight(place.x, place.y);
    return sinks ? veh_WreckSink : veh_GetRestMotion(wreck);
}

// --- On land

static void Splash(DCB* wreck, Fixed before) {
    Fixed top = wreck->pose.position.z + wreck->size;
    if (envState.waterLevel == 0 || top >= envState.waterLevel || before + wreck->size <= envState.waterLevel) return;
    FixedVec surface{wreck->pose.position.x, wreck->pose.position.y, envState.waterLevel};
    ptl_SpawnStockEffect(wreck, /*direction=*/nullptr, surface, ptl_Stock.MedSplash);
    veh_PlayWreckSound(wreck, PROFILE_IMPACT_WATER, snd_Named.imp_deblrg_water, surface);
}

static void Land(DCB* wreck, Fixed ground) {
    wreck->pose.position.z = ground;
    wreck->velocity = {};
    veh_FinishWreck(wreck);
    wreck->move = ai_SettleWreck;
    FixedVec place = wreck->pose.position, middle = place;
    dcb_GetCenterPoint(&middle, wreck);   // a bike lies beside its place
    if (!wreck->support) polytrn_AddScorchStub(middle.x, middle.y, SCORCH_WRECK);
    veh_PlayWreckSound(wreck, PROFILE_IMPACT, snd_Named.imp_vcl_drop, place);
    veh_Blast(wreck, wpn_NamedAmmo.kz_OrganicBlast);
}

// A bike without its wheels does not stand.
static void TipOver(DCB* bike) {
    static constexpr Angle ON_ITS_SIDE = 85 * ANGLE_DEGREE, STEP = 4 * ANGLE_DEGREE;
    Angle& roll = bike->pose.roll;
    roll = roll < 0 ? std::max(roll - STEP, std::min(roll, -ON_ITS_SIDE))
                    : std::min(roll + STEP, std::max(roll, ON_ITS_SIDE));
}

void veh_WreckFall(DCB* wreck) {
    wreck->previous = wreck->pose;
    if (wreck->item->unit_type == UNIT_BIKE) TipOver(wreck);
    if (veh_IsSunk(wreck))
        wreck->velocity = {wreck->velocity.x / 2, wreck->velocity.y / 2, SINKING};
    else
        wreck->velocity.z -= GRAVITY;
    Fixed ground = geo_RayCastFromObject(wreck, 0, 0, FIXED_ONE, 32 * FIXED_ONE);
    if (const GpmModel* model = veh_GetWreckModel(wreck)) ground += veh_GetWreckLift(wreck, *model);
    wreck->pose.position = wreck->pose.position + wreck->velocity;
    veh_UpdateWreckEffects(wreck);
    Splash(wreck, wreck->previous.position.z);
    if (ground >= wreck->pose.position.z) Land(wreck, ground);
    dcb_UpdateAttachedMatrix(wreck);
}

// --- On water

void veh_WreckSink(DCB* wreck) {
    static constexpr Fixed DEEP = 10 * FIXED_ONE, LOST = 25 * FIXED_ONE, SINK_STEP = 167, FASTEST = 512;
    static constexpr Angle STERN_DOWN = 12 * ANGLE_DEGREE, TILT_STEP = ANGLE_DEGREE / 24;
    if (!wreck->model) return;
    wreck->previous = wreck->pose;
    FixedVec& place = wreck->pose.position;
    FixedVec& speed = wreck->velocity;
    Fixed ground = polytrn_GetGroundHeight(place.x, place.y), depth = envState.waterLevel - ground;
    auto finish = [&] {
        place.z = ground;
        speed = {};
        veh_FinishWreck(wreck);
    };
    if (depth < 0)
        finish();
    else {
        place = place + speed;
        for (Fixed* part : {&speed.x, &speed.y}) {
            *part = static_cast<Fixed>(static_cast<double>(*part) * 0.97);
            if (std::abs(*part) < 8) *part = 0;
        }
        veh_UpdateWreckEffects(wreck);
        if (speed.x == 0 && speed.y == 0) {
            speed.z = std::max(speed.z - SINK_STEP, -FASTEST);
            if (depth > DEEP) wreck->pose.pitch = std::min(wreck->pose.pitch + TILT_STEP, STERN_DOWN);
            if (place.z < (depth > DEEP ? ground - LOST : ground)) finish();
        }
    }
    dcb_UpdateAttachedMatrix(wreck);
}
