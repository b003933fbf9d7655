// Dead vehicles: how wrecks lie down, and how their vehicles come back.
#include "combat/weapons/mounts/mounts.h"
#include "game/role.h"
#include "game/ticks.h"
#include "missions/load/create.h"
#include "server/senders.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/table.h"
#include "vehicles/move/wrecks.h"
#include "vehicles/physics/state.h"
#include "world/env/environment.h"
#include "world/models/gpm.h"
#include "world/models/pose/attach.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/collide/traces.h"
#include "world/sim/near/proximity.h"
#include "world/terrain/ground.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/particles/particles.h"
#include <algorithm>

void ai_BecomeDead(VehicleDcb* vehicle) {
    vehicle->abandon_ticks = 0;
    vehicle->team = 0;
    if (vehicle->group) wpn_ReleaseVehicleTurrets(vehicle);
    ai_RaiseAlarm(vehicle);
    vehicle->flags |= DCB_DEAD | DCB_WRECK;
    if (vehicle->death_tick == 0) vehicle->death_tick = game_TickCount;
    ai_ForgetObject(vehicle);
    ai_SetTarget(vehicle, /*target=*/nullptr);
}

// --- Wrecks

static constexpr Fixed GRAVITY = 334, SINKING = -4096;   // a tick

static void Accelerate(DCB* wreck) {
    bool isUnderWater = envState.waterLevel && int64_t{wreck->pose.position.z} + wreck->size < envState.waterLevel;
    if (isUnderWater)
        wreck->velocity = {wreck->velocity.x / 2, wreck->velocity.y / 2, SINKING};
    else
        wreck->velocity.z -= GRAVITY;
}

static void FallTo(DCB* wreck, Fixed ground) {
    if (ground < wreck->pose.position.z + wreck->velocity.z) {
        wreck->pose.position = wreck->pose.position + wreck->velocity;
    } else {
        wreck->pose = wreck->previous;
        wreck->velocity.z = 0;
    }
}

// Where it lies on what is below it.
static Fixed FindRest(DCB* wreck) {
    Fixed ground = geo_RayCastNoSupport(wreck, 0, 0, FIXED_ONE, 32 * FIXED_ONE);
    const ItemDef* item = wreck->item;
    const GpmModel* model = !item ? nullptr : item->models[2] ? item->models[2] : item->models[1];
    return model ? ground + veh_GetWreckLift(wreck, *model) : ground;
}

void ai_FallDebris(DCB* wreck) {
    wreck->previous = wreck->pose;
    Accelerate(wreck);
    FallTo(wreck, FindRest(wreck));
}

void ai_SettleWreck(DCB* wreck) {
    wreck->previous = wreck->pose;
    if (!wreck->item || wreck->item->attrib2 & ITEM2_STATIC_DEATH) {
        wreck->velocity = {};
        return;
    }
    Accelerate(wreck);
    FallTo(wreck, FindRest(wreck));
    if (VehicleDcb* vehicle = dcb_AsVehicle(wreck)) {
        ptl_StopEffect(vehicle->smoke_effect);
        if (wreck->item->kind == KIND_VEHICLE) ptl_StopEffect(vehicle->fire_effect);
    }
}

// --- Coming back

// Until a respawn marker is free it lies where nobody comes.
static void ParkFarAway(VehicleDcb* vehicle) {
    static constexpr Fixed FAR = 5000 * FIXED_ONE;
    dcb_DetachRiders(vehicle);
    FixedVec& place = vehicle->pose.position;
    place.x += FAR;
    place.y += FAR;
    place.z = polytrn_GetGroundHeight(place.x, place.y) - 1000 * FIXED_ONE;
    vehicle->previous = vehicle->pose;
    dcb_BuildMatrix(&vehicle->matrix, vehicle);
}

// Whether one of its respawns is left; takes it.
static bool TakeRespawn(VehicleDcb* vehicle) {
    if (vehicle->respawns_left == 0) return true;
    if (--vehicle->respawns_left > 0) return true;
    vehicle->respawns_left = 1;
    return false;
}

static bool MoveToSpawnPose(VehicleDcb* vehicle) {
    const DCB* parent = vehicle->spawn_parent;
    if (parent && parent->flags & DCB_DEAD) return false;
    vehicle->pose = vehicle->spawn_pose;
    if (parent) dcb_LocalToWorld(&vehicle->pose, vehicle->spawn_pose, parent->pose);
    vehicle->parent = vehicle->spawn_parent;
    return true;
}

void ai_CountToRespawn(VehicleDcb* vehicle, int thinks) {
    ++vehicle->abandon_ticks;
    if (!game_Role.host || !vehicle->item->respawns) return;
    if (vehicle->flags & DCB_NO_RESPAWN) return server_SendObjectDelete(vehicle);
    if (vehicle->abandon_ticks < thinks) return;
    bool waits = vehicle->flags2 & DCB2_AWAITS_MARKER;
    if (waits && vehicle->abandon_ticks > thinks) return;   // the marker sets the count back
    if (waits) return ParkFarAway(vehicle);
    if (!TakeRespawn(vehicle) || !MoveToSpawnPose(vehicle)) return;
    ai_ResetVehicle(vehicle);
}

// What a destroyed vehicle leaves behind in its record.
static void ForgetDeath(VehicleDcb* vehicle) {
    for (EffectHandle* effects : {vehicle->death_effects, vehicle->burn_effects, vehicle->other_effects})
        for (int i = 0; i < 4; ++i) {
            ptl_StopEffect(effects[i]);
            effects[i] = {};
        }
    for (EffectHandle* effect : {&vehicle->smoke_effect, &vehicle->fire_effect}) {
        ptl_StopEffect(*effect);
        *effect = {};
    }
    vehicle->killer = vehicle->last_attacker = nullptr;
    vehicle->death_tick = vehicle->abandon_ticks = 0;
    vehicle->hidden_parts = 0;
    vehicle->husk_fade_start = vehicle->husk_fade_delay = 0;
    vehicle->kill_byte = vehicle->state_byte = 0;
    vehicle->wrecked = vehicle->wreck_started = vehicle->died_in_water = false;
    vehicle->effects_suppressed = false;
    vehicle->overturned = vehicle->body_contact = vehicle->on_side = vehicle->physics_init = false;
    veh_ResetPhysicsState(vehicle);
}

void ai_ResetVehicle(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    for (PersonDcb& person : dcb_People())
        if (person.mounted_on == vehicle) dcb_Dismount(&person, vehicle);
    dcb_DetachRiders(vehicle);   // who stands on the wreck does not come along
    ForgetDeath(vehicle);
    vehicle->team = vehicle->original_team;
    vehicle->velocity = {0, 0, -501};
    vehicle->spin_rate = {};
    vehicle->drive_speed = vehicle->ground_below = 0;
    vehicle->rotor_speed = vehicle->rotor_accel = 0;
    uint32_t itemFlags = vehicle->item->attrib & ITEM_NO_TARGET ? uint32_t{DCB_NO_TARGET} : 0;
    vehicle->flags = (vehicle->flags & DCB_REFLECTED) | DCB_AIRBORNE | itemFlags;
    itm_BindObject(vehicle);
    record->speed = record->side_speed = record->current_speed = record->current_side_speed = 0;
    record->requested_state = record->state == HELO_DEAD ? HELO_PRETTY : GROUND_PRETTY;

    sim_BuildNearbyLists();   // of the place where it is now
    FixedVec& place = vehicle->pose.position;
    place.z = geo_RayCastNoSupport(vehicle, 0, 0, FIXED_ONE, 16 * FIXED_ONE) + record->hover_offset;
    if (envState.waterLevel) place.z = std::max(place.z, envState.waterLevel);
    vehicle->previous = vehicle->pose;
    dcb_BuildMatrix(&vehicle->matrix, vehicle);
    attach_CreateObjectLights(vehicle);
    if (vehicle->shadow) vehicle->shadow = shadow_AddCaster(vehicle);   // where it stands now
    // Its guns went with it, and their group (wpn_ReleaseVehicleTurrets). Clients hear of the new ones: their free
    // places may be others.
    if (vehicle->group || !game_Role.host) return;
    mission_SpawnAttachments(vehicle, /*running=*/true);
    if (vehicle->group) server_SendNewObject(vehicle);
}
