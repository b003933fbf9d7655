#include "world/objects/dcb/life.h"
#include "audio/game/loops.h"
#include "combat/player/aim/aim.h"
#include "combat/rounds/rounds.h"
#include "combat/rounds/traces/traces.h"
#include "combat/rules/spectator.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/mounts/mounts.h"
#include "core/log/assert.h"
#include "core/math/fixed.h"
#include "game/game.h"
#include "game/role.h"
#include "missions/events/airlift.h"
#include "render/faces/faces.h"
#include "server/rules/places/takeover.h"
#include "server/senders.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/wrecks.h"
#include "vehicles/physics/body/tilt.h"
#include "vehicles/physics/state.h"
#include "world/models/animmap.h"
#include "world/models/models.h"
#include "world/models/pose/attach.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/unittypes.h"
#include "world/objects/mission/fader.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include "world/sim/near/proximity.h"
#include "worldrender/effects/marks/glass.h"
#include "worldrender/effects/shadows/shadows.h"
#include "worldrender/particles/particles.h"
#include "worldrender/terrain/draw/pictures/detailarea.h"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <iterator>
#include <utility>

// --- Birth

void itm_BindObject(DCB* object) {
    ItemDef* item = itm_Get(object->item_index);
    object->item = item;
    dcb_ForgetLookups();
    if (!item) return;
    object->model = item->models[0];
    object->husk_model = item->models[1];
    object->pending_husk = item->models[2];
    object->move = item->move;
    object->on_event = item->object_class ? item->object_class->event : nullptr;
    dcb_SetFullHealth(object);
    if (item->initialise) item->initialise(object);
}

void itm_BindObject(DCB* object, int itemIndex) {
    object->item_index = itemIndex;
    itm_BindObject(object);
}

template <typename T> static T* Create(const T& from, int pool) {
    auto* object = static_cast<T*>(dcb_AllocObject(pool, 0));
    if (object) *object = from;
    return object;
}

PersonDcb* obj_CreatePersonFromTemplate(const PersonDcb& from) { return Create(from, POOL_PEOPLE); }
VehicleDcb* obj_CreateVehicleFromTemplate(const VehicleDcb& from) { return Create(from, POOL_MOVING); }

DCB* dcb_SpawnFromTemplate(const DCB& from) {
    ItemDef* item = itm_Get(from.item_index);
    int pool = item ? obj_PoolOfKind(item->kind) : -1;
    DCB* object = pool < 0 ? nullptr : dcb_AllocObject(pool, 0);
    if (!object) return nullptr;
    dcb_Clear(object);
    *object = from;
    object->item = item;
    return object;
}

// --- Set-up

// The points that others look for, found once for each item.
static void FindPoints(ItemDef* item) {
    if (item->points_known || !item->models[0]) return;
    item->points_known = true;
    item->target_point = modelgpm_FindUserpointNumber(item->models[0], "TARGET");
    item->look_point = modelgpm_FindUserpointNumber(item->models[0], "LOOK");
    item->sound_point = modelgpm_FindUserpointNumber(item->models[0], "SOUND");
    item->camera_point = modelgpm_FindUserpointNumber(item->models[0], "CAMERA");
    for (ItemAttachment& attachment : item->attachments)
        attachment.point_number = modelgpm_FindUserpointNumber(item->models[0], attachment.point);
}

// The sphere round a model; false without one.
static bool GetSphere(const GpmModel* model, FixedVec* center, Fixed* radius) {
    static constexpr Fixed FAR = 0x40000000;
    if (!model) return false;
    FixedVec low = model->collision.bounds.min, high = model->collision.bounds.max;
    double square = 0;
    auto axis = [&](Fixed a, Fixed b) {
        a = std::clamp(a, -FAR, FAR);
        b = std::clamp(b, -FAR, FAR);
        Fixed middle = static_cast<Fixed>((int64_t{a} + b) / 2);
        square += (double(b) - middle) * (double(b) - middle);
        return middle;
    };
    *center = {axis(low.x, high.x), axis(low.y, high.y), axis(low.z, high.z)};
    *radius = static_cast<Fixed>(std::min(std::sqrt(square), 2147418112.0));
    return true;
}

static Fixed Scaled(Fixed value, Fixed scale) {
    int64_t product = (int64_t{value} * scale + 0x8000) >> 16;
    return static_cast<Fixed>(std::clamp<int64_t>(product, INT32_MIN, INT32_MAX));
}

void dcb_SetBounds(DCB* object) {
    ItemDef* item = object->item;
    FixedVec center, huskCenter;
    Fixed radius = 0, husk = 0;
    if (!GetSphere(object->model, &center, &radius)) return;
    GetSphere(object->husk_model, &huskCenter, &husk);
    if (item->attrib & ITEM_EWEAP && item->kind == KIND_OBJECT) center = {};   // a gun turns about its mount
    if (Fixed scale = dcb_GetScale(object)) {
        center = {Scaled(center.x, scale), Scaled(center.y, scale), Scaled(center.z, scale)};
        radius = Scaled(radius, scale);
        husk = Scaled(husk, scale);
    }
    object->center_offset = center;
    object->bounds_radius = radius;
    object->size = static_cast<Fixed>(std::min<int64_t>(int64_t{std::max(radius, husk)} + 0x1000, INT32_MAX));
}

// An avatar's own head comes before the item's face.
static std::string_view GetFaceFile(const DCB* object) {
    const PersonDcb* person = dcb_AsPerson(object);
    if (person && person->combo && person->combo->head) return person->combo->head_name;
    return object->item->face;
}

void dcb_TakeFace(DCB* object) {
    face_DetachObject(object);
    if (game_Video.shadow_quality > 0 && object->item) object->face = face_AttachToObject(object, GetFaceFile(object));
}

static void SetupBody(DCB* object) {
    ItemDef* item = object->item;
    if (!item) return;
    if (item->attrib & ITEM_NO_TARGET) object->flags |= DCB_NO_TARGET;
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (vehicle && game_Role.host) std::fill(std::begin(vehicle->occupants), std::end(vehicle->occupants), DCB_NONE);
    if (item->hp == 0) {
        item->impact_armor = item->blast_armor = -1;
        object->flags |= DCB_INDESTRUCTIBLE;
        object->health = 1;
        object->group_member = 255;
    }
    if (vehicle && item->kind == KIND_VEHICLE) veh_ClearMotionState(vehicle);
    FindPoints(item);
    dcb_SetBounds(object);
    if (dcb_IsAttachment(object)) {
        FindPoints(object->parent->item);
        dcb_PlaceAttachment(object);
    }
    if (dcb_PoolOf(object) == POOL_STATIC) sim_MarkStaticListStale();
    dcb_BuildMatrix(&object->matrix, object);
    if (!object->move || item->kind == KIND_DECORATION || item->kind == KIND_BUILDING || item->kind == KIND_OBJECT)
        object->flags |= DCB_MATRIX_SET;
    if (object->ai) {
        object->ai->start = object->pose.position;
        object->ai->start_heading = object->pose.yaw;
    }
    object->heat = item->heat;
    object->radar = item->radar;
    object->view_range = item->view_range;
    object->radar_range = item->radar_range;
    object->previous = object->pose;
    if (vehicle) {
        vehicle->home_pose = vehicle->pose;
        vehicle->spawn_parent = vehicle->home_parent = vehicle->parent;
        if (vehicle->parent) dcb_WorldToLocal(&vehicle->home_pose, vehicle->pose, vehicle->parent->pose);
        vehicle->spawn_pose = vehicle->home_pose;
        if (!item->respawns) vehicle->respawns_left = 1;   // none: or it would be blown up where it was left
    }
    bool person = item->kind == KIND_PERSON;
    bool castsShadow = person || (item->attrib2 & ITEM2_DYNAMIC_SHADOW);
    if (game_Video.shadow_quality > 0 && castsShadow && !object->shadow) object->shadow = shadow_AddCaster(object);
    if (item->kind == KIND_VEHICLE) object->flags |= DCB_REFLECTED;
    if (person && !object->face) dcb_TakeFace(object);
    if (vehicle && (item->attrib & ITEM_EWEAP)) wpn_SetupGun(vehicle);
}

// A powerup's idle effect comes and goes with it, and an aircraft starts its own.
static void StartIdleEffect(DCB* object) {
    const ItemDef* item = object->item;
    if ((item->attrib & ITEM_POWERUP) || itm_IsAircraft(*item)) return;
    if (!ptl_IsEffectLive(object->effect)) dcb_StartDefParticles(object);
}

// Both belong to the room that the object is in, so the buildings must be in the proximity lists.
static void StartLightsAndEffect(DCB* object) {
    if (!object->item) return;
    attach_CreateObjectLights(object);
    StartIdleEffect(object);
}

void mission_SetupObject(DCB* object) {
    SetupBody(object);
    StartLightsAndEffect(object);
}

template <typename Pool> static void SetupPool(const Pool& pool) {
    for (DCB& object : pool)
        if (object.item) SetupBody(&object);
}

template <typename Pool> static void InitialisePool(const Pool& pool) {
    for (DCB& object : pool)
        if (object.item && object.item->initialise) object.item->initialise(&object);
}

void mission_SetupAllObjects() {
    SetupPool(dcb_Static());
    SetupPool(dcb_Moving());
    SetupPool(dcb_People());
    InitialisePool(dcb_Static());
    SetupPool(dcb_Markers());
    InitialisePool(dcb_Markers());
    sim_ResetProximity();
    InitialisePool(dcb_Moving());
    InitialisePool(dcb_People());
    for (int pool = 0; pool < POOLS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i) StartLightsAndEffect(dcb_GetObject(pool, i));
}

// --- End

// Whoever still points at the object lets go of it.
static void Forget(const DCB* gone) {
    for (int pool = 0; pool < POOLS; ++pool)
        for (int i = 0; i < dcb_GetCount(pool); ++i) {
            DCB* other = dcb_GetObject(pool, i);
            for (DCB** link : {&other->parent, &other->support, &other->carrier, &other->carried, &other->last_attacker,
                               &other->killer})
                if (*link == gone) *link = nullptr;
            if (VehicleDcb* vehicle = pool == POOL_MOVING ? static_cast<VehicleDcb*>(other) : nullptr)
                for (DCB** link : {&vehicle->driver, &vehicle->home_parent, &vehicle->spawn_parent})
                    if (*link == gone) *link = nullptr;
        }
    for (MissionAiRecord& record : mission_AiRecords) {
        if (record.target == gone) record.target = nullptr;
        if (record.second_target == gone) record.second_target = nullptr;
        if (record.leader == gone) record.leader = nullptr;
    }
}

void dcb_KillObject(DCB* object) {
    ASSERT(!object || dcb_IsObject(object));
    if (!object) return;
    for (PersonDcb& person : dcb_People())
        if (person.mounted_on == object) dcb_Dismount(&person, object);
    if (PersonDcb* person = dcb_AsPerson(object); person && person->mounted_on)
        dcb_Dismount(person, person->mounted_on);
    dcb_DropCarried(object);
    fader_Unbind(object);
    mission_ObjectSets.Remove(object->group, object);
    dcb_ForgetRenderEffects(object);
    animmap_DetachObject(object);
    face_DetachObject(object);
    attach_FreeLights(object);
    snd_StopObjectLoops(object);
    player_ForgetObject(object);
    spectator_ForgetObject(object);
    takeover_ForgetObject(object);
    airlift_ForgetObject(object);
    ptl_ForgetObject(object);
    ai_ForgetObject(object);
    if (VehicleDcb* vehicle = dcb_AsVehicle(object)) ai_FreeRecord(vehicle);
    mission_FreeAiRecord(object);
    Forget(object);
    if (dcb_PoolOf(object) == POOL_STATIC) sim_MarkStaticListStale();
    rounds_ForgetObject(object);
    dcb_Clear(object);
    object->reuse_key = 1;
}

void dcb_DetachRiders(DCB* object) {
    auto standsOnIt = [object](const PersonDcb& person) {
        const DCB* below = person.parent;
        if (below == object) return true;
        while (below && below != object && dcb_IsAttachment(below)) below = below->parent;   // a turret, its gun
        return below == object && !person.mounted_on;
    };
    for (PersonDcb& person : dcb_People())
        if (person.parent && standsOnIt(person)) person.parent = nullptr;
}

static void RepaintShadow(const DCB* object) {
    bool inPictures =
        dcb_PoolOf(object) == POOL_STATIC || (object->item && object->item->attrib2 & ITEM2_STATIC_SHADOW);
    if (inPictures)   // of the ground
        polytrn_InvalidateShadow(object->pose.position, std::max(object->bounds_radius, object->size));
}

void dcb_ForgetRenderEffects(DCB* object) {
    scar_ForgetObject(object);
    shadow_ForgetCaster(object);
    RepaintShadow(object);
}

void dcb_SetHidden(DCB* object, bool hidden) {
    if (hidden == ((object->flags & DCB_HIDDEN) != 0)) return;   // scripts may say it in every tick
    object->flags ^= DCB_HIDDEN;
    RepaintShadow(object);
}

// --- Health

int dcb_GetMaxHealth(const DCB* object) {
    if (!object->item) return 0;
    int most = charattr_Raise(object, CHAR_HP_BONUS, object->item->hp);
    if (object == player_Local && !game_Role.network_game) {
        if (game_Start.difficulty == 0) most *= 2;
        if (game_Start.difficulty == 2) most /= 2;
    }
    return std::min(most, 32767);
}

void dcb_TopUpHealth(DCB* object) {
    object->health = std::max(object->health, static_cast<int16_t>(dcb_GetMaxHealth(object)));
}

void dcb_SetFullHealth(DCB* object) {
    if (!object->item) return;
    object->health = static_cast<int16_t>(dcb_GetMaxHealth(object));
    object->mana = static_cast<int16_t>(std::min(charattr_Raise(object, CHAR_MANA_BONUS, object->item->armor), 32767));
}

// --- Family

DCB* dcb_FindParentOfClass(DCB* object, const char* classTag, bool first) {
    DCB* at = first || !object ? object : object->parent;
    for (int step = 0; at && step < 19; ++step, at = at->parent)
        if (at->item && std::strcmp(at->item->class_tag, classTag) == 0) return at;
    return nullptr;
}

void dcb_AttachCarried(DCB* carrier, DCB* object) {
    if (!carrier || !object || carrier == object) return;
    dcb_DropCarried(carrier);
    carrier->carried = object;
    object->carrier = carrier;
    object->flags |= DCB_CARRIED;
}

void dcb_DropCarried(DCB* carrier) {
    DCB* object = carrier->carried;
    carrier->carried = nullptr;
    if (!object || object->carrier != carrier) return;
    object->carrier = nullptr;
    object->flags &= ~DCB_CARRIED;
    object->pose.position = carrier->pose.position;
    object->previous = object->pose;
}

// What an object stands on at `foot`. The object itself does not count.
static DCB* FindBelow(DCB* object, FixedVec foot) {
    constexpr FixedVec REACH{0, 0, FIXED_ONE / 4};
    uint32_t flags = std::exchange(object->flags, object->flags | DCB_HIDDEN);
    DCB* below = trace_FirstObjectHit(foot + REACH, foot - REACH);
    object->flags = flags;
    return below;
}

void dcb_ResetToSpawnPosition(DCB* object) {
    const VehicleDcb* thing = dcb_AsVehicle(object);
    if (!thing) return;
    dcb_DetachRiders(object);
    object->pose = thing->spawn_pose;
    if (thing->spawn_parent) dcb_LocalToWorld(&object->pose, thing->spawn_pose, thing->spawn_parent->pose);
    object->previous = object->pose;
    object->parent = thing->spawn_parent;
    object->support = FindBelow(object, object->pose.position);   // no longer what it lay on
    object->velocity = {};
    dcb_UpdateAttachedMatrix(object);
}

// --- Hits

int dcb_PickAnimation(const DCB*, int kind, int index, int variant) {
    // The falls come in fours: forward, right, back, left. One falls away from the side that the hit came from.
    auto away = [](int quarter) { return (quarter + 2) & 3; };
    enum Wound { HIP, TORSO, HEAD, SHOULDER, ARM = 5, HAND = 7, THIGH = 9, CALF = 11, FOOT = 13 };   // right, then left
    static constexpr int WOUND_OF_BONE[] = {HIP,   TORSO,     TORSO,    SHOULDER, SHOULDER + 1, ARM,      ARM + 1,
                                            THIGH, THIGH + 1, ARM,      ARM + 1,  CALF,         CALF + 1, HEAD,
                                            HEAD,  HAND,      HAND + 1, FOOT,     FOOT + 1};
    auto wounded = [&](int wound, int quarter) { return ANIM_DEATH_BULLET + wound * 4 + away(quarter); };
    if (kind == HIT_DROWNED) return ANIM_DEATH_DROWN;
    if (kind == HIT_KNIFE || (kind == HIT_BLAST && variant == FALL_SLASHED)) return wounded(TORSO, index);
    if (kind == HIT_BLAST) return variant == FALL_COLLAPSES ? ANIM_DEATH_FIRE : ANIM_DEATH_GRENADE + away(index);
    return wounded(index >= 0 && index < std::ssize(WOUND_OF_BONE) ? WOUND_OF_BONE[index] : TORSO, variant);
}

void dcb_PushAt(DCB* object, FixedVec direction, FixedVec point, Fixed massFactor) {
    static constexpr Fixed HEAVY = 80 * FIXED_ONE;   // shells and rockets
    static constexpr int TILT = 17;
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    const ItemDef* item = object->item;
    bool isPushed = vehicle && item && (item->destruction_kind == 1 || item->destruction_kind == 2);
    if (!isPushed || item->kind != KIND_VEHICLE || massFactor <= HEAVY) return;
    if (item->unit_type != UNIT_CAR && item->unit_type != UNIT_TANK) return;
    veh_MarkMoved(vehicle);
    veh_ApplyHitTilt(vehicle, TILT, direction, point);
}

void dcb_BreakPart(DCB* object, int part, FixedVec direction, FixedVec) {
    if (!object->item || part <= 0 || part > 31 || object->hidden_parts >> part & 1) return;
    object->hidden_parts |= 1u << part;
    veh_ThrowPart(object, part, direction);
    glass_MarkBroken(object, part);
    server_SendBrokenParts(object);
}

// The effect at the first point is the object's attached one, which the world tick moves along.
void dcb_StartDefParticles(DCB* object) {
    const ItemDef* item = object->item;
    if (!item || !item->idle.number) return;
    EffectHandle first;
    ptl_SpawnAtUserpoints(object, object->model, item->idle.mask, item->idle.number, {&first, 1});
    if (!ptl_IsEffectLive(object->effect)) object->effect = first;
}

void obj_TreeEvent(DCB* tree, int, int) { tree->think = TICKS_PER_MINUTE; }
