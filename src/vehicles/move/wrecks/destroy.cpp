// How things end: who bursts, sinks or falls apart, what flies off, and the fires of a wreck.
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "combat/rounds/explosions.h"
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/mounts/explosives.h"
#include "combat/weapons/mounts/mounts.h"
#include "combat/wounds/death.h"
#include "core/text/names.h"
#include "game/role.h"
#include "game/ticks.h"
#include "render/lights/lights.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/wrecks.h"
#include "vehicles/move/wrecks/pieces.h"
#include "vehicles/physics/emitters.h"
#include "world/env/environment.h"
#include "world/models/animstates.h"
#include "world/models/models.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/unittypes.h"
#include "world/sim/collide/parts.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/particles/particles.h"
#include <algorithm>

GpmModel* veh_GetWreckModel(const DCB* object) { return object->husk_model ? object->husk_model : object->model; }

bool veh_IsSunk(const DCB* object) {
    return envState.waterLevel != 0 && int64_t{object->pose.position.z} + object->size < envState.waterLevel;
}

MotionFunction veh_GetRestMotion(const DCB* object) {
    return object->item->unit_type == UNIT_HELICOPTER ? ai_FallDebris : ai_SettleWreck;
}

float veh_GetBlastSize(const DCB* object) {
    return object->item->kz != 0 ? object->item->kz : static_cast<float>(object->size >> 16);
}

void veh_Blast(DCB* object, int ammo) {
    rounds_QueueExplosionHost(ammo_GetDef(ammo), object->pose.position, object, object->weapon_stat,
                              veh_GetBlastSize(object));
}

static void UpdateMatrix(DCB* object) {
    if (!(object->flags & DCB_MATRIX_SET)) dcb_BuildMatrix(&object->matrix, object);
}

// --- Pieces

// Vehicles and barrels; a crate only falls apart.
static bool Bursts(const DCB* object) { return object->item->kind == KIND_VEHICLE || object->item->kz > 0; }

static void Flash(const DCB* object) {
    if (!Bursts(object)) return;
    Fixed radius = std::min(object->bounds_radius, 100 * FIXED_ONE) * 2;
    light_SetFlags(light_Create(object->pose.position, radius, 0xFFC080, LIGHT_FADING, /*ticks=*/31), LIGHT_NO_CORONA,
                   LIGHT_NO_CORONA);
}

// Gives which parts of the model have gone.
static uint32_t ThrowParts(DCB* object, const GpmModel& model, bool quiet) {
    uint32_t thrown = 0;
    int parts = std::min(static_cast<int>(model.collision.objects.size()), 32);
    for (int part = 1; part < parts; ++part)
        if (veh_ThrowPiece(object, model, part, quiet)) thrown |= 1u << part;
    return thrown;
}

void veh_ThrowDebris(DCB* object, MotionFunction wreckMotion, int argument) {
    object->previous = object->pose;
    if (object->group) wpn_ReleaseVehicleTurrets(object);
    UpdateMatrix(object);
    const GpmModel* model = veh_GetWreckModel(object);
    if (!model || object->flags & DCB_WRECK || veh_IsSunk(object)) return;
    Flash(object);
    object->hidden_parts = ThrowParts(object, *model, argument & DESTROY_QUIET);
    VehicleDcb* wreck = dcb_AsVehicle(object);
    if (!wreck) return;   // a house stays where it is
    wreck->move = wreckMotion ? wreckMotion : veh_GetRestMotion(wreck);
    wreck->wreck_started = true;
    if (wreck->shadow) wreck->shadow = shadow_AddCaster(wreck);   // without one it would seem to hang over the ground
    if (wreck->item->kind == KIND_DECORATION)
        wreck->velocity.z -= 0x3F36;
    else if (Bursts(wreck))
        wreck->velocity.z += veh_DrawKick();
}

static void DestroyBoat(DCB* object, MotionFunction wreckMotion, int argument) {
    if (!object->model) return;
    veh_ThrowDebris(object, wreckMotion, argument);
    object->velocity.z = std::min(object->velocity.z, 0);
    snd_Play3DDelayed(snd_Named.explo_ship_tiny, object->pose.position, object);
    object->move = wreckMotion;
}

// Water shoots up where its pieces fall in.
static void DestroyBridge(DCB* object, MotionFunction, int argument) {
    veh_ThrowDebris(object, /*wreckMotion=*/nullptr, argument);
    if (!object->model) return;
    if (game_Role.host) veh_BlastAtPoints(object);
    for (int n = 1; const GpmUserpoint* point = modelgpm_GetUserpoint(object->model, n); ++n) {
        if (!name_Same(point->name, "DEAD")) continue;
        FixedMatrix matrix;
        dcb_BuildMatrix(&matrix, object);
        FixedVec place, direction;
        math_TransformFixed(matrix, point->position, &place);
        geo_RotatePoint(matrix, point->orientation, &direction);
        ptl_SpawnStockEffect(object, &direction, {place.x, place.y, envState.waterLevel},
                             ptl_FindStockEffect("Effect_ShockWaterBrdg"));
    }
}

// --- Who dies how

using DestroyFunction = void (*)(DCB* object, MotionFunction wreckMotion, int argument);
struct DestroyRow {
    int unit_type;
    MotionFunction motion;
    DestroyFunction destroy;
};
static constexpr DestroyRow DESTROY_TABLE[] = {
    {UNIT_BOAT, veh_WreckSink, DestroyBoat},        {UNIT_SMALL_SHIP, veh_WreckSink, DestroyBoat},
    {UNIT_MEDIUM_SHIP, veh_WreckSink, DestroyBoat}, {UNIT_LARGE_SHIP, veh_WreckSink, DestroyBoat},
    {UNIT_CAR, veh_WreckFall, veh_ThrowDebris},     {UNIT_TANK, veh_WreckFall, veh_ThrowDebris},
    {UNIT_BIKE, veh_WreckFall, veh_ThrowDebris},    {UNIT_TRAIN, veh_WreckFall, veh_ThrowDebris},
    {UNIT_BRIDGE, nullptr, DestroyBridge},          {UNIT_HELICOPTER, veh_HeliCrashFall, veh_ThrowDebris},
};

void veh_StartHusk(DCB* object) {
    object->husk_fade_start = game_TickCount;
    object->husk_fade_delay = object->item->destroy_timing[0];
    if (object->death_tick == 0) object->death_tick = game_TickCount;
}

void veh_DestroyObject(DCB* object, int argument) {
    if (!object || !object->item) return;
    dcb_ForgetRenderEffects(object);
    attach_FreeLights(object);
    const DestroyRow* row = std::find_if(std::begin(DESTROY_TABLE), std::end(DESTROY_TABLE),
                                         [&](const auto& r) { return r.unit_type == object->item->unit_type; });
    if (row != std::end(DESTROY_TABLE))
        row->destroy(object, row->motion, argument);
    else {
        veh_ThrowDebris(object, /*wreckMotion=*/nullptr, argument);
        object->flags &= ~DCB_MATRIX_SET;
    }
    object->flags |= DCB_DEAD | DCB_WRECK;
    veh_StartHusk(object);
}

// --- Effects

void veh_BlastAtPoints(DCB* object) {
    if (modelgpm_FindUserpointNumber(object->model, "KZ"))
        rounds_ExplodeAtPoints(ammo_GetDef(wpn_NamedAmmo.kz_OrganicBlast), object, object->model, "KZ",
                               object->weapon_stat);
}

static int StartAtPoints(DCB* object, const ItemEffect& effect, std::span<EffectHandle> handles) {
    if (!effect.number || !effect.mask) return 0;
    return ptl_SpawnAtUserpoints(object, veh_GetWreckModel(object), effect.mask, effect.number, handles);
}

// What bursts half under water does it on the surface: from below, all of the fire would be drawn behind the water.
static void RaiseToSurface(const DCB* object, uint16_t mask, const EffectHandle* effects) {
    for (int i = 0; i < 4; ++i) {
        FixedVec place;
        veh_GetEffectPoint(object, veh_GetWreckModel(object), mask, i, &place);
        place.z = std::max(place.z, envState.waterLevel);
        ptl_MoveEffect(effects[i], &place);
    }
}

bool veh_Burns(const VehicleDcb* wreck) {
    return std::ranges::any_of(wreck->burn_effects, ptl_IsEffectLive) ||
           std::ranges::any_of(wreck->other_effects, ptl_IsEffectLive);
}

void veh_StartFire(VehicleDcb* wreck) {
    StartAtPoints(wreck, wreck->item->particlefire, wreck->burn_effects);
    StartAtPoints(wreck, wreck->item->particleother, wreck->other_effects);
}

void veh_DestroyEffects(DCB* object, int argument) {
    bool quiet = argument & DESTROY_QUIET;
    if (!object->item) return;
    const ItemDef& item = *object->item;
    if (!quiet) snd_Play3DDelayed(item.sounddeath, object->pose.position, object);
    VehicleDcb* v = dcb_AsVehicle(object);
    // A house keeps none of them: they end by themselves.
    EffectHandle none[3][4];
    EffectHandle* groups[] = {v ? v->death_effects : none[0], v ? v->burn_effects : none[1],
                              v ? v->other_effects : none[2]};
    for (EffectHandle* group : groups) std::fill_n(group, 4, EffectHandle{});
    if (quiet || !object->model) return;
    if (v) {
        ptl_StopEffect(v->smoke_effect);
        veh_KillAttachedEffects(v);
    }
    bool sunk = veh_IsSunk(object);
    const ItemEffect& death = sunk ? item.particleh2odeath : item.particledeath;
    if (v) v->died_in_water = sunk;
    if (StartAtPoints(object, death, {groups[0], 4}) == 0 && death.number)
        groups[0][0] = ptl_SpawnStockEffect(object, /*direction=*/nullptr, object->pose.position, death.number);
    if (!sunk) RaiseToSurface(object, death.mask, groups[0]);
    veh_BlastAtPoints(object);
    StartAtPoints(object, item.particlefire, {groups[1], 4});
    StartAtPoints(object, item.particleother, {groups[2], 4});
}

// --- The end

void veh_KillCrew(DCB* vehicle) {
    if (!game_Role.host || !obj_IsVehicle(vehicle)) return;
    for (PersonDcb& person : dcb_People()) {
        const DCB* mount = person.mounted_on;
        bool aboard = mount && (mount == vehicle || mount->parent == vehicle);
        if (!person.item_index || !aboard || person.flags & DCB_DEAD) continue;
        person.last_attacker = vehicle->last_attacker;
        person_Hurt(&person, std::max<int>(person.health, 1), ANIM_DEATH_FIRE);
    }
}

void veh_OnDestroyed(DCB* object, int argument) {
    if (!object || !object->item) return;
    veh_KillCrew(object);
    if (object->group) wpn_ReleaseVehicleTurrets(object);
    object->previous = object->pose;
    veh_DestroyObject(object, argument);
    veh_DestroyEffects(object, argument);
}
