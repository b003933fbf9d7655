#include "vehicles/ai/record.h"
#include "combat/weapons/ammo/ammodef.h"
#include "core/files/lastextension.h"
#include "core/log/assert.h"
#include "core/log/log.h"
#include "core/math/random.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "vehicles/ai/messages.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/rotors.h"
#include "vehicles/physics/body/box.h"
#include "world/models/gpm.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/airecord.h"
#include <algorithm>
#include <cstdlib>
#include <utility>

static constexpr const char* STOCK_PROFILE = "helo1.aip";
static constexpr int THINK_TURNS = 16;   // ticks over which the first thinks are spread

static AiVehicleRecord records[AI_VEHICLES_MOST];
static int nextThink = 0;
static int nextEvadeSide = 1;

AiVehicleRecord* ai_GetRecord(int index) {
    return index >= 0 && index < AI_VEHICLES_MOST && records[index].owner ? &records[index] : nullptr;
}

uint16_t ai_GetRecordIndex(const AiVehicleRecord* record) {
    ASSERT(record >= records && record < std::end(records));
    return static_cast<uint16_t>(record - records);
}

void ai_ResetRecords() {
    std::fill(std::begin(records), std::end(records), AiVehicleRecord{});
    nextThink = 0;
    nextEvadeSide = 1;
}

void ai_ChooseEvadeSide(AiVehicleRecord* record) {
    if (record->evade_side) return;
    record->evade_side = nextEvadeSide;
    nextEvadeSide = -nextEvadeSide;
}

bool ai_IsMissileAmmo(int ammo) {
    static constexpr const char* MISSILES[] = {"STINGER", "SIDEWINDER", "ROCKET", "AI_ROCKET", "AI_LAW"};
    int low = ammo & 0xFF;
    return low && std::any_of(std::begin(MISSILES), std::end(MISSILES),
                              [low](const char* name) { return ammo_FindByName(name) == low; });
}

// --- Creation

static void AddPoint(const GpmUserpoint** list, int32_t* count, const GpmUserpoint& point) {
    if (*count < AI_POINTS_MOST) list[(*count)++] = &point;
}

static void FindPoints(AiVehicleRecord* record, const GpmModel& model) {
    for (const GpmUserpoint& point : model.userpoints) {
        auto begins = [&point](const char* text) { return name_Begins(point.name, text); };
        if (begins("prim") || begins("bullet01") || begins("bullet02"))
            AddPoint(record->primary_muzzles, &record->primary_muzzle_count, point);
        if (begins("sec") || begins("bullet02"))
            AddPoint(record->secondary_muzzles, &record->secondary_muzzle_count, point);
        if (begins("flare")) AddPoint(record->flare_points, &record->flare_point_count, point);
    }
}

void ai_CreateRecord(VehicleDcb* vehicle, std::string_view profileFile) {
    ASSERT(!vehicle->vehicle_ai);
    auto* record = std::find_if(std::begin(records), std::end(records), [](const auto& r) { return !r.owner; });
    if (record == std::end(records)) return;
    const AiProfile* profile = ai_LoadProfile(profileFile);
    if (!profile) return log_Problem("%s: too many behaviour profiles", text_Printable(profileFile).c_str());

    *record = {};
    record->owner = vehicle;
    vehicle->vehicle_ai = record;
    record->profile = profile;
    record->aim_skill = profile->aim_skill;
    record->drive_skill = profile->drive_skill;
    record->alert = profile->alert;   // its crew notices the change: it starts by looking for enemies
    record->fly_waypoint_z = profile->use_waypoint_z;
    record->lock_offset = -3 * FIXED_ONE;
    record->weapon_pitch = profile->primary.pitch;

    vehicle->net_target = vehicle->pose.position;
    vehicle->net_heading = vehicle->pose.yaw;
    vehicle->net_age = 0;
    record->received_heading = vehicle->pose.yaw;
    record->move_value = 25 * FIXED_ONE;
    record->clank = static_cast<int32_t>(math_RandomC() % 0x80000);
    if (vehicle->model) FindPoints(record, *vehicle->model);
}

static void LeaveTurretLists(const VehicleDcb* gun) {
    for (AiVehicleRecord& record : records)
        for (AiTurretChild& child : record.children)
            if (child.object == gun) {
                child = {};
                --record.child_count;
            }
}

void ai_FreeRecord(VehicleDcb* vehicle) {
    LeaveTurretLists(vehicle);
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (!record) return;
    if (record->rotor_wash) rotorwash_Delete(record->rotor_wash, dcb_HandleOf(vehicle));
    ai_DropMessages(record);
    *record = {};
    vehicle->vehicle_ai = nullptr;
}

// --- Class initialisation

// The mission's, else the item's.
static std::string_view ProfileName(const DCB* object) {
    if (object->ai && object->ai->profile[0]) return object->ai->profile;
    return object->item ? object->item->ai_profile : "";
}

// What the mission asks for, made a file name. It comes from outside, and is opened.
static std::string ProfileFile(const VehicleDcb& vehicle) {
    std::string_view name = ProfileName(&vehicle);
    if (name.empty()) return STOCK_PROFILE;
    std::string file = file_SetLastExtension(name, "aip");
    if (file_IsBareName(file) && file.size() < AI_PROFILE_NAME) return file;
    log_Problem("\"%s\" is no name of a behaviour profile: object %i gets %s", text_Printable(name).c_str(),
                vehicle.ssn, STOCK_PROFILE);
    return STOCK_PROFILE;
}

// How far a vehicle's position lies above the lowest point of a model.
static Fixed GetLift(const VehicleDcb& vehicle, const GpmModel* model) {
    if (!model) return 0;
    Fixed scale = dcb_GetScale(&vehicle);
    Fixed lift = std::abs(model->collision.bounds.min.z);
    return scale ? math_Mul(lift, scale) : lift;
}

static void StartWeapons(AiVehicleRecord* record) {
    const AiProfile& profile = *record->profile;
    record->primary_rounds = profile.primary.weap ? profile.primary.ammo : 0;
    record->secondary_rounds = profile.secondary.weap ? profile.secondary.ammo : 0;
    record->unarmed = 0;   // what comes back has its weapons again
    for (const AiWeapon* weapon : {&profile.primary, &profile.secondary})
        if (weapon->flags & WEAPON_TURRET) {
            record->turret_pose.yaw = record->muzzle_pose.yaw = -weapon->facing;   // clockwise
            break;
        }
}

// What keeps a vehicle from driving as it should: one line for each item.
static void ReportFault(const VehicleDcb& vehicle) {
    static const ItemDef* last = nullptr;
    if (std::exchange(last, vehicle.item) == vehicle.item) return;
    const char* name = vehicle.item->name;
    const AiVehicleRecord* record = vehicle.vehicle_ai;
    if (!(vehicle.item->attrib & ITEM_AIDATA))
        log_Problem("%s cannot move: its item lacks \"Aidata\"", name);
    else if (!record && vehicle.ai)
        log_Problem("%s cannot move: there are more than %i vehicles", name, AI_VEHICLES_MOST);
    else if (record && record->profile->type == PROFILE_NONE)
        log_Problem("%s drives without a behaviour profile: %s says nothing", name, record->profile->name);
    else if (record && vehicle.item->physics && vehicle.model && !veh_HasWheelBox(&vehicle))
        log_Problem("%s stands on its whole hull: its model has no wheel box", name);
}

static VehicleDcb* Initialise(DCB* object, bool flies) {
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    if (!vehicle || !vehicle->item) return nullptr;
    vehicle->previous = vehicle->pose;
    if (vehicle->ai && !vehicle->vehicle_ai) ai_CreateRecord(vehicle, ProfileFile(*vehicle));
    AiVehicleRecord* record = vehicle->vehicle_ai;
    ReportFault(*vehicle);
    if (!record) return nullptr;

    record->flies = flies;
    record->hover_offset = GetLift(*vehicle, vehicle->item->models[0]);
    const GpmModel* wreck = vehicle->item->models[2] ? vehicle->item->models[2] : vehicle->item->models[1];
    record->wreck_offset = GetLift(*vehicle, wreck);
    ai_TakeRoute(vehicle);
    StartWeapons(record);
    record->combat_speed = record->profile->combat_speed;
    record->patrol_speed = record->profile->patrol_speed;
    return vehicle;
}

static void StartThinking(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    record->think_interval = THINK_TURNS;
    vehicle->think = nextThink;
    nextThink = (nextThink + 1) % THINK_TURNS;
    if (vehicle->item->carries_turrets) ai_AttachTurrets(vehicle);
}

void ai_InitHelo(DCB* object) {
    if (VehicleDcb* vehicle = Initialise(object, /*flies=*/true)) {
        vehicle->vehicle_ai->altitude_jitter = static_cast<Fixed>(math_Random() % 20) << 16;
        StartThinking(vehicle);
    }
    if (VehicleDcb* vehicle = dcb_AsVehicle(object)) veh_SetupGunAndRotor(vehicle, vehicle->vehicle_ai);
}

void ai_InitGround(DCB* object) {
    VehicleDcb* vehicle = Initialise(object, /*flies=*/false);
    if (!vehicle) return;
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->profile->subtype == SUBTYPE_BOAT) record->hover_offset = record->wreck_offset = 0;
    StartThinking(vehicle);
}

void ai_InitPlane(DCB* object) { ai_InitHelo(object); }
void ai_InitBoat(DCB* object) { ai_InitGround(object); }
void ai_InitTrain(DCB* object) { ai_InitGround(object); }
