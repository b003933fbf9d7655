// Aircraft under attack: they turn away from the shots, or on the attacker, by one of a few manoeuvres.
#include "core/log/assert.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/table.h"
#include <algorithm>
#include <iterator>

static constexpr Angle QUARTER_TURN = 90 * ANGLE_DEGREE, HALF_TURN = 179 * ANGLE_DEGREE, ABOUT = 0x7FFFFFFF;

// --- Manoeuvres. Each step is a think's.

static void FlyLevel(AiVehicleRecord* record) {
    record->side_speed = 0;
    record->goal.pitch = record->goal.roll = 0;
    record->climb_rate = record->profile->combat_climb / 2 * 3;
}

static void SetHeight(VehicleDcb* vehicle, Fixed spread) {   // 5 m above the ground
    vehicle->vehicle_ai->goal.position.z = ai_GroundHeightBelow(vehicle, spread) + 5 * FIXED_ONE;
}

static bool MayFight(const AiVehicleRecord* record) { return !(record->profile->combat_flags & AI_NO_ACTION); }

static void FindSomebody(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->target || !MayFight(record)) return;
    if (DCB* other = record->last_attacker ? record->last_attacker : ai_FindTarget(vehicle))
        ai_SetTarget(vehicle, other);
}

static void FaceTarget(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->target) record->goal.yaw = ai_HeadingTo(vehicle, record->target->pose.position);
}

static bool Advance(AiVehicleRecord* record) {
    record->manoeuvre.progress += record->think_interval;
    return true;
}

static bool FlyTurn(VehicleDcb* vehicle, int ticks) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    FlyLevel(record);
    if (record->manoeuvre.progress >= ticks) return false;
    SetHeight(vehicle, FLIGHT_SPREAD);
    return Advance(record);
}

static bool QuarterTurn(VehicleDcb* vehicle) { return FlyTurn(vehicle, 4 * TICKS_PER_SECOND); }
static bool HalfTurn(VehicleDcb* vehicle) { return FlyTurn(vehicle, 7 * TICKS_PER_SECOND); }

static bool Break(VehicleDcb* vehicle) {
    static constexpr int AWAY = 3 * TICKS_PER_SECOND, END = 6 * TICKS_PER_SECOND;
    AiVehicleRecord* record = vehicle->vehicle_ai;
    AiManoeuvre& manoeuvre = record->manoeuvre;
    FlyLevel(record);
    record->speed = record->combat_speed;
    if (manoeuvre.progress >= END) return false;
    SetHeight(vehicle, FLIGHT_SPREAD);
    if (manoeuvre.progress >= AWAY) {
        FindSomebody(vehicle);
        FaceTarget(vehicle);
    } else if (manoeuvre.progress + record->think_interval >= AWAY) {
        record->goal.yaw = vehicle->pose.yaw + (manoeuvre.side ? QUARTER_TURN : -QUARTER_TURN);
    }
    return Advance(record);
}

static bool Hover(VehicleDcb* vehicle) {
    static constexpr int READY = 372, END = 744;
    static constexpr Fixed SLIDE = 0x4000;
    AiVehicleRecord* record = vehicle->vehicle_ai;
    FlyLevel(record);
    record->speed = 0;
    if (record->manoeuvre.progress >= END) return false;
    record->goal.position = vehicle->pose.position;
    SetHeight(vehicle, 5 * FIXED_ONE);
    if (record->unarmed)
        record->side_speed = record->evade_side * SLIDE;
    else
        record->goal.yaw = vehicle->pose.yaw + ABOUT;
    FindSomebody(vehicle);
    if (record->target && MayFight(record) && !record->unarmed) {
        FaceTarget(vehicle);
        if (record->manoeuvre.progress > READY) return false;
    }
    return Advance(record);
}

static bool Hold(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const AiProfile& profile = *record->profile;
    FlyLevel(record);
    record->speed = record->combat_speed;
    record->climb_rate = profile.combat_climb;
    record->goal.position.z = profile.combat_altitude + record->altitude_jitter;
    record->goal.yaw = vehicle->pose.yaw;
    return record->manoeuvre.progress < 497 && Advance(record);
}

static bool Nothing(VehicleDcb*) { return false; }

struct ManoeuvreRow {
    uint32_t id;
    bool (*step)(VehicleDcb* vehicle);
};
static constexpr ManoeuvreRow MANOEUVRES[] = {
    {MANOEUVRE_QUARTER_TURN, QuarterTurn},
    {MANOEUVRE_BREAK, Break},
    {MANOEUVRE_HALF_TURN, HalfTurn},
    {MANOEUVRE_HOVER, Hover},
    {MANOEUVRE_HOLD, Hold},
    {MANOEUVRE_ATTACK, air_AttackRun},
    {0x10001, Nothing},   // the next four: saves may name them
    {0x10002, Nothing},
    {0x10003, Nothing},
    {0x10004, Nothing},
    {MANOEUVRE_PLANE_ATTACK, air_PlaneAttackRun},
};

int ai_FindManoeuvre(uint32_t id) {
    for (const ManoeuvreRow& row : MANOEUVRES)
        if (row.id == id) return static_cast<int>(&row - MANOEUVRES) + 1;
    return 0;
}

uint32_t ai_GetManoeuvreId(int row) { return row > 0 && row <= std::ssize(MANOEUVRES) ? MANOEUVRES[row - 1].id : 0; }

void ai_StartManoeuvre(AiVehicleRecord* record, AiManoeuvreId id) {
    ASSERT(ai_FindManoeuvre(id));
    record->manoeuvre.row = ai_FindManoeuvre(id);
    record->manoeuvre.result = record->manoeuvre.progress = 0;
}

bool ai_StepManoeuvre(VehicleDcb* vehicle) {
    AiManoeuvre& manoeuvre = vehicle->vehicle_ai->manoeuvre;
    bool goesOn =
        manoeuvre.row > 0 && manoeuvre.row <= std::ssize(MANOEUVRES) && MANOEUVRES[manoeuvre.row - 1].step(vehicle);
    manoeuvre.result = goesOn;
    return goesOn;
}

// --- The state

void ai_ReturnFromEvading(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    int combat = record->flies ? int{HELO_COMBAT} : int{GROUND_COMBAT};
    record->requested_state = MayFight(record) ? combat : record->resume_state;
}

static void ChooseManoeuvre(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    const DCB* other = record->target ? record->target : record->last_attacker;
    Angle relative = other ? ai_HeadingTo(vehicle, other->pose.position) - vehicle->pose.yaw : 0;
    int bearing = other ? ai_FoldBearing(relative) : 128;
    if (bearing >= 64) return ai_StartManoeuvre(record, MANOEUVRE_HOVER);
    AiManoeuvreId id = bearing < 11 ? MANOEUVRE_BREAK : bearing < 32 ? MANOEUVRE_QUARTER_TURN : MANOEUVRE_HALF_TURN;
    ai_StartManoeuvre(record, id);
    record->manoeuvre.side = relative < 0;
    Angle turn = id == MANOEUVRE_HALF_TURN ? HALF_TURN : QUARTER_TURN;
    record->goal.yaw = vehicle->pose.yaw + (record->manoeuvre.side ? -turn : turn);
}

void air_EnterEvading(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    uint32_t flags = record->profile->evade_flags;
    ai_RaiseAlarm(vehicle);
    record->speed = record->combat_speed;
    if (!record->target) ai_SetTarget(vehicle, record->last_attacker);
    if (flags & AI_FOLLOW_WP) {
        record->requested_state = record->target ? HELO_COMBAT : HELO_FOLLOWWP;
        return;
    }
    if (flags & AI_FLEE) {
        record->requested_state = HELO_COMBAT;
        return;
    }
    if (vehicle->health < 1) return air_PostDeath(vehicle);
    record->target_time = std::max(record->target_time, 0);
    ai_ChooseEvadeSide(record);
    if (record->profile->subtype == SUBTYPE_PLANE)
        record->requested_state = HELO_COMBAT;
    else
        ChooseManoeuvre(vehicle);
}

void air_UpdateEvading(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->profile->subtype == SUBTYPE_PLANE) return ai_RunCountermeasures(vehicle);
    if (vehicle->health < 1) return air_PostDeath(vehicle);
    ai_RunCountermeasures(vehicle);
    if (!ai_StepManoeuvre(vehicle)) ai_ReturnFromEvading(vehicle);
    Fixed lowest = ai_GroundHeightBelow(vehicle, FLIGHT_SPREAD) + record->profile->min_agl;
    record->goal.position.z = std::max(record->goal.position.z, lowest);
    if (record->counter_timer >= 1 && record->profile->evade_flags & AI_COUNTER) ai_DropFlares(vehicle);
}
