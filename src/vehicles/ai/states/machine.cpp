// Runs the vehicles' AI states: switches between them, and gives them their messages and their turns to think.
#include "combat/rounds/flight/damage.h"
#include "combat/wounds/things.h"
#include "core/text/names.h"
#include "game/role.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/table.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/mission/tables.h"
#include <algorithm>

namespace {

// Which messages a state heeds.
enum Heeds : uint32_t {
    HEEDS_COMMON = 0x1,    // alerts, orders, skills, speeds
    HEEDS_ATTACKS = 0x2,   // it evades ...
    NOTES_ATTACKS = 0x4,   // ... or only remembers who it was
    HEEDS_DYING = 0x8,
    HEEDS_DEAD = 0x10,
    HEEDS_DEAD_PARKED = 0x20,
    HEEDS_FIGHTER = HEEDS_COMMON | HEEDS_ATTACKS | HEEDS_DYING | HEEDS_DEAD,
};

using Operation = void (*)(VehicleDcb* vehicle);
struct AiStateHandlers {
    AiState state;
    const char* name;
    int think_interval = 0;   // ticks between two updates
    Operation enter = nullptr, update = nullptr, exit = nullptr;
    uint32_t heeds = 0;
};

constexpr AiStateHandlers HANDLERS[] = {
    {HELO_LAND, "HELO_LAND", 8, air_EnterLanding, air_UpdateLanding, nullptr,
     HEEDS_COMMON | NOTES_ATTACKS | HEEDS_DYING | HEEDS_DEAD},
    {HELO_FOLLOWWP, "HELO_FOLLOWWP", 16, nullptr, air_UpdateRoute, nullptr, HEEDS_FIGHTER},
    {HELO_COMBAT, "HELO_COMBAT", 1, air_EnterCombat, air_UpdateCombat, air_StopSliding, HEEDS_FIGHTER},
    {HELO_HUNT, "HELO_HUNT"},
    {HELO_EVADE, "HELO_EVADE", 16, air_EnterEvading, air_UpdateEvading, air_StopSliding, HEEDS_FIGHTER},
    {HELO_FORMATION, "HELO_FORMATION", 16, ai_CalmDown, air_UpdateRoute, nullptr, HEEDS_FIGHTER},
    {HELO_RETURNTOBASE, "HELO_RETURNTOBASE"},
    {HELO_DYING, "HELO_DYING", 16, air_EnterDying, air_UpdateDying, nullptr, HEEDS_DEAD},
    {HELO_PRETTY, "HELO_PRETTY", 64, ai_CalmDown, air_UpdateParked, nullptr, HEEDS_COMMON | HEEDS_DEAD_PARKED},
    {HELO_DEAD, "HELO_DEAD", 62, air_EnterDead, air_UpdateDead},
    {GROUND_FOLLOWWP, "GROUND_FOLLOWWP", 16, nullptr, ground_UpdateRoute, nullptr, HEEDS_FIGHTER},
    {GROUND_COMBAT, "GROUND_COMBAT", 1, ground_EnterCombat, ground_UpdateCombat, ai_StopFiring, HEEDS_FIGHTER},
    {GROUND_EVADE, "GROUND_EVADE", 16, ground_EnterEvading, ground_UpdateEvading, nullptr, HEEDS_FIGHTER},
    {GROUND_FORMATION, "GROUND_FORMATION", 16, ai_CalmDown, ground_UpdateRoute, nullptr, HEEDS_FIGHTER},
    {GROUND_RETURNTOBASE, "GROUND_RETURNTOBASE"},
    {GROUND_DYING, "GROUND_DYING", 16, ground_EnterDying, ground_UpdateDying, nullptr, HEEDS_DEAD},
    {GROUND_PRETTY, "GROUND_PRETTY", 64, ai_CalmDown, ground_UpdateParked, nullptr,
     HEEDS_COMMON | HEEDS_DYING | HEEDS_DEAD_PARKED},
    {GROUND_DEAD, "GROUND_DEAD", 62, ground_EnterDead, ground_UpdateDead},
    {AI_STATE_NONE, "NULL", 0, nullptr, nullptr, nullptr, HEEDS_FIGHTER},   // a new record's, until it has to do
};

const AiStateHandlers& HandlersOf(int state) {
    for (const AiStateHandlers& row : HANDLERS)
        if (row.state == state) return row;
    return *std::prev(std::end(HANDLERS));
}

// A state that both kinds of vehicles have.
struct StatePair {
    AiState air, ground;
    int Of(const AiVehicleRecord& record) const { return record.flies ? air : ground; }
};
constexpr StatePair FOLLOWWP = {HELO_FOLLOWWP, GROUND_FOLLOWWP}, COMBAT = {HELO_COMBAT, GROUND_COMBAT},
                    EVADE = {HELO_EVADE, GROUND_EVADE}, FORMATION = {HELO_FORMATION, GROUND_FORMATION},
                    RETURNTOBASE = {HELO_RETURNTOBASE, GROUND_RETURNTOBASE}, DYING = {HELO_DYING, GROUND_DYING},
                    PRETTY = {HELO_PRETTY, GROUND_PRETTY}, DEAD = {HELO_DEAD, GROUND_DEAD};

bool IsOver(const AiVehicleRecord& record) {
    return record.state == DYING.Of(record) || record.state == DEAD.Of(record);
}

// --- Switching

void Run(Operation operation, VehicleDcb* vehicle) {
    if (operation) operation(vehicle);
}

// An enter may ask for yet another state: it follows at once, for the one between was never set up.
void SwitchState(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    for (int hops = 0; record->requested_state != record->state && hops < 4; ++hops) {
        int next = record->requested_state;
        Run(HandlersOf(record->state).exit, vehicle);
        record->state = next;
        if (int interval = HandlersOf(next).think_interval) record->think_interval = interval;
        Run(HandlersOf(next).enter, vehicle);
    }
    vehicle->think = 0;
}

// Clients follow the host, which alone decides who fights.
bool MaySwitchTo(const AiVehicleRecord& record, int state) {
    if (game_Role.host) return true;
    return state == FOLLOWWP.Of(record) || state == DYING.Of(record) || state == PRETTY.Of(record) ||
           state == DEAD.Of(record);
}

void Evade(AiVehicleRecord* record) { record->requested_state = EVADE.Of(*record); }

// --- Messages

void Attacked(AiVehicleRecord* record, DcbHandle attacker, bool evades) {
    record->last_attacker = dcb_FromHandle(attacker);
    bool dying = record->state == DYING.Of(*record) || record->requested_state == DYING.Of(*record);
    if (evades && !dying && !(record->profile->evade_flags & AI_NO_ACTION)) Evade(record);
}

bool IsResting(const AiVehicleRecord& record) { return record.state == PRETTY.Of(record) || record.state == HELO_LAND; }

void ChangeAlert(AiVehicleRecord* record, int level) {
    level = std::clamp<int>(level, ALERT_GREEN, ALERT_RED);
    if (level != record->alert) {   // even to green: somebody disturbs it
        if (!(record->profile->evade_flags & AI_NO_ACTION) && !IsResting(*record)) Evade(record);
        level = ALERT_RED;
    }
    record->alert = record->pending_alert = level;
}

void WarnOfMissile(VehicleDcb* vehicle) {
    static constexpr int FLARE_TICKS = 93;
    AiVehicleRecord* record = vehicle->vehicle_ai;
    uint32_t flags = record->profile->evade_flags;
    if (!(flags & AI_COUNTER) || flags & AI_NO_ACTION || IsResting(*record)) return;
    Evade(record);
    record->alert = record->pending_alert = ALERT_RED;
    mission_SetGroupEngaged(vehicle->mission_group);
    ai_AlertNearby(vehicle);
    record->counter_timer = FLARE_TICKS;
}

void SetWeaponsFree(AiVehicleRecord* record, bool free) {
    record->weapons_free = free;
    if (free && record->state != COMBAT.Of(*record)) record->requested_state = COMBAT.Of(*record);
}

// From km/h. Single precision: 225 gives 65536.
Fixed SpeedFromMessage(int32_t value) {
    float speed = static_cast<float>(static_cast<uint32_t>(value)) * 1000.0f * 4.4444446e-6f * 65536.0f;
    return static_cast<Fixed>(std::min(speed, 2147483520.0f));
}

bool HandleCommonMessage(VehicleDcb* vehicle, const AiMessage& message) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    switch (message.type) {
    case AI_MESSAGE_ALERT:
        ChangeAlert(record, message.value);
        return true;
    case AI_MESSAGE_ORDER:
        ai_ApplyOrder(record, message.value);
        return true;
    case AI_MESSAGE_AIM_SKILL:
        record->aim_skill = std::clamp(message.value, 0, 4);
        return true;
    case AI_MESSAGE_DRIVE_SKILL:
        record->drive_skill = std::clamp(message.value, 0, 4);
        return true;
    case AI_MESSAGE_COMBAT_SPEED:
        record->combat_speed = SpeedFromMessage(message.value);
        return true;
    case AI_MESSAGE_PATROL_SPEED:
        record->patrol_speed = SpeedFromMessage(message.value);
        return true;
    case AI_MESSAGE_MISSILE:
        WarnOfMissile(vehicle);
        return true;
    case AI_MESSAGE_WEAPONS_FREE:
        SetWeaponsFree(record, message.value != 0);
        return true;
    case AI_MESSAGE_WEAPON_PITCH:
        record->weapon_pitch = message.value * ANGLE_DEGREE;
        return true;
    default:
        return false;
    }
}

void HandleMessage(VehicleDcb* vehicle, const AiMessage& message) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    uint32_t heeds = HandlersOf(record->state).heeds;
    if (heeds & HEEDS_COMMON && HandleCommonMessage(vehicle, message)) return;
    if (message.type == AI_MESSAGE_ATTACKED && heeds & (HEEDS_ATTACKS | NOTES_ATTACKS))
        Attacked(record, static_cast<DcbHandle>(message.value), heeds & HEEDS_ATTACKS);
    if (message.type == AI_MESSAGE_DYING && heeds & HEEDS_DYING) record->requested_state = DYING.Of(*record);
    bool dead = (message.type == AI_MESSAGE_DEAD && heeds & HEEDS_DEAD) ||
                (message.type == AI_MESSAGE_DEAD_PARKED && heeds & HEEDS_DEAD_PARKED);
    if (dead) record->requested_state = DEAD.Of(*record);
}

// --- Thinking

bool IsUnarmed(const AiVehicleRecord& record) {
    bool hasRounds = record.primary_rounds || record.secondary_rounds;
    bool hasWeapon = record.profile->primary.weap || record.profile->secondary.weap;
    return !(hasRounds && hasWeapon) && record.child_count == 0;
}

// A crew that hears of an alert starts up; others just take note.
void HeedAlert(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    bool hasCrew = vehicle->driver && !(vehicle->driver->flags & DCB_PLAYER);
    if (!game_Role.host || !hasCrew || record->pending_alert == record->alert) {
        record->alert = record->pending_alert;
        return;
    }
    if (!(record->profile->evade_flags & AI_NO_ACTION) && record->state != PRETTY.Of(*record)) Evade(record);
    record->alert = ALERT_RED;
}

void Update(VehicleDcb* vehicle) { Run(HandlersOf(vehicle->vehicle_ai->state).update, vehicle); }

void Think(DCB* object, int code, int argument) {
    VehicleDcb* vehicle = dcb_AsVehicle(object);
    AiVehicleRecord* record = vehicle ? vehicle->vehicle_ai : nullptr;
    if (!record) return obj_ThingEvent(object, code, argument);   // it stands there like a crate
    if (IsUnarmed(*record)) record->unarmed = 1;
    HeedAlert(vehicle);
    if (code == EVENT_ROUND) {
        ai_Post(vehicle, AI_MESSAGE_ATTACKED, dcb_HandleOf(rounds_GetDamageInfo()->owner));
    } else if (code == EVENT_KILLED && !game_Role.host) {
        vehicle->health = 0;
        Update(vehicle);   // its state asks for its end, and who is in none has to ask himself
        if (record->state == AI_STATE_NONE) record->requested_state = DYING.Of(*record);
        ai_Post(vehicle, AI_MESSAGE_KILLED);
    } else if (code == EVENT_THINK) {
        if (game_Role.host || IsOver(*record)) Update(vehicle);
        if (vehicle->vehicle_ai != record) return;   // it was removed
        ++record->think_count;
        vehicle->think = record->think_interval;
    }
    if (record->requested_state != record->state && MaySwitchTo(*record, record->requested_state)) SwitchState(vehicle);
}

}   // namespace

void ai_ThinkHelo(DCB* object, int code, int argument) { Think(object, code, argument); }
void ai_ThinkPlane(DCB* object, int code, int argument) { Think(object, code, argument); }
void ai_ThinkGround(DCB* object, int code, int argument) { Think(object, code, argument); }
void ai_ThinkBoat(DCB* object, int code, int argument) { Think(object, code, argument); }
void ai_ThinkTrain(DCB* object, int code, int argument) { Think(object, code, argument); }

void ai_DeliverMessage(VehicleDcb* vehicle, const AiMessage& message) {
    HandleMessage(vehicle, message);
    const AiVehicleRecord* record = vehicle->vehicle_ai;
    if (record->requested_state && record->requested_state != record->state) SwitchState(vehicle);
}

void ai_AssumeState(AiVehicleRecord* record, int state) {
    if (record->state == state) return;
    if (record->requested_state == record->state) record->requested_state = state;
    record->state = state;
    if (int interval = HandlersOf(state).think_interval) record->think_interval = interval;
}

void ai_ApplyOrder(AiVehicleRecord* record, int order) {
    int state = AI_STATE_NONE;
    if (order == AI_ORDER_FORMATION) state = FORMATION.Of(*record);
    if (order == AI_ORDER_RETURN_TO_BASE) state = RETURNTOBASE.Of(*record);
    if (order == AI_ORDER_PARK) state = PRETTY.Of(*record);
    if (order == AI_ORDER_LAND && record->flies) state = HELO_LAND;
    if (order == AI_ORDER_FOLLOW_ROUTE) state = FOLLOWWP.Of(*record);
    if (state) record->requested_state = record->resume_state = state;
}

int ai_StateFromName(std::string_view name) {
    for (const AiStateHandlers& row : HANDLERS)
        if (name_Same(row.name, name)) return row.state;
    return AI_STATE_NONE;
}

bool ai_IsStateOf(const AiVehicleRecord& record, int state) {
    if (state == AI_STATE_NONE) return true;
    return record.flies ? state >= HELO_LAND && state <= HELO_DEAD : state >= GROUND_FOLLOWWP && state <= GROUND_DEAD;
}

const char* ai_StateName(int state) {
    const AiStateHandlers& row = HandlersOf(state);
    return row.state == state ? row.name : "?";
}
