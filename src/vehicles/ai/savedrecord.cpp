// The block of an AI vehicle in a saved game. The fields lie where the record of older versions had them; the bytes
// between them belong to nobody and are left as they are. Numbers have 4 bytes, unless the list below says otherwise.
#include "missions/save/fields.h"
#include "vehicles/ai/netstate.h"
#include "vehicles/ai/states/table.h"
#include "vehicles/move/rotors.h"
#include "world/objects/dcb/pools.h"
#include "world/terrain/ground.h"
#include <algorithm>

namespace {

// One list of the fields serves both ways.
void DescribeFields(auto& at, AiVehicleRecord& r) {
    at.Number(16, r.state);
    at.Number(20, r.requested_state);
    at.Number(24, r.resume_state);
    at.Number(28, r.think_interval);
    at.Number(32, r.fire_tick_acc);
    at.Number(36, r.counter_timer);
    at.Number(44, r.hover_offset);
    at.Number(48, r.wreck_offset);
    at.Number(52, r.steer.kind);
    at.Number(56, r.steer.route);
    at.Number(60, r.steer.point);
    int32_t point = 0;   // is looked up again
    at.Number(64, point);
    FieldRow(at, 68).Vector(r.steer.goal);
    at.Number(80, r.steer.goal_value);
    at.Number(84, r.steer.heading);
    at.Number(88, r.steer.distance);
    at.Number(92, r.steer.arrival_value);
    at.Number(96, r.steer.point_heading);
    at.Number(128, r.route_state.turn_step);
    at.Number(140, r.route_state.arrival_value);
    at.Object(148, r.assigned_target);
    at.Object(152, r.target);
    at.Object(156, r.last_attacker);
    at.Number(160, r.target_time);
    at.Number(164, r.react_timer);
    at.Number(168, r.reselect_timer);
    at.Number(172, r.aim_skill);
    at.Number(176, r.drive_skill);
    at.Number(180, r.evade_side);
    at.Number(184, r.pending_alert);
    at.Number(188, r.alert);
    at.Number(192, r.unarmed);
    at.Number(196, r.combat_speed);
    at.Number(200, r.patrol_speed);
    at.Number(204, r.altitude_jitter);
    at.Number(208, r.primary_reload);   // 2 bytes, as the next
    at.Number(210, r.secondary_reload);
    at.Number(212, r.primary_rounds);
    at.Number(216, r.secondary_rounds);
    at.Number(424, r.last_weapon);
    at.Number(428, r.muzzle_cycle);
    at.Number(432, r.fly_waypoint_z);
    for (size_t i = 0; i < 2; ++i) {
        at.Number(436 + 4 * i, r.rope.direction[i]);
        at.Number(444 + 4 * i, r.rope.rate[i]);
        at.Number(452 + 4 * i, r.rope.extension[i]);
    }
    FieldRow(at, 460).Pose(r.turret_pose);
    FieldRow(at, 484).Pose(r.muzzle_pose);
    FieldRow(at, 516).Pose(r.goal);
    at.Number(540, r.current_side_speed);
    at.Number(544, r.current_speed);
    at.Number(552, r.climb_rate);
    at.Number(556, r.move_value2);
    at.Number(785, r.weapons_free);   // 1 byte
    at.Number(788, r.weapon_pitch);
    at.Number(812, r.manoeuvre.row);
    at.Number(816, r.manoeuvre.turn);
    at.Number(820, r.manoeuvre.turning);
    at.Number(824, r.manoeuvre.result);
    at.Number(828, r.manoeuvre.progress);
    at.Number(832, r.manoeuvre.side);
}
constexpr size_t MANOEUVRE_ID = 836;   // of an aircraft's manoeuvre: its row counts only in this program

// What the states and the moves use as an index or a divisor.
bool IsSound(const AiVehicleRecord& r) {
    auto within = [](int value, int low, int high) { return value >= low && value <= high; };
    bool states = ai_IsStateOf(r, r.state) && ai_IsStateOf(r, r.requested_state) && ai_IsStateOf(r, r.resume_state);
    bool skills = within(r.aim_skill, 0, 4) && within(r.drive_skill, 0, 4);
    bool alerts = within(r.alert, 0, 2) && within(r.pending_alert, 0, 2);
    return states && skills && alerts && within(r.think_interval, 1, 1000) &&
           within(r.steer.kind, STEER_NONE, STEER_POSITION) && within(r.last_weapon, 0, 2) &&
           within(r.evade_side, -1, 1);
}

}   // namespace

void ai_SaveRecord(AiSaveBlock block, const VehicleDcb* vehicle) {
    if (!vehicle->vehicle_ai) return;
    AiVehicleRecord record = *vehicle->vehicle_ai;
    FieldWriter at(block);
    DescribeFields(at, record);
    if (record.flies && record.manoeuvre.row) at.Number(MANOEUVRE_ID, ai_GetManoeuvreId(record.manoeuvre.row));
}

// The moves keep more than the block has.
static void CompleteFlight(VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    FixedVec place = vehicle->pose.position;
    record->move_value = record->goal.position.z - polytrn_GetGroundHeight(place.x, place.y);
    if (vehicle->driver && vehicle->flags & DCB_AIRBORNE) veh_SetRotorSpeed(vehicle, ROTOR_FULL_SPEED);
}

bool ai_LoadRecord(VehicleDcb* vehicle, std::span<const uint8_t, AI_SAVE_SIZE> block) {
    if (!vehicle->vehicle_ai) return false;
    AiVehicleRecord record = *vehicle->vehicle_ai;
    FieldReader at(block);
    DescribeFields(at, record);
    if (record.flies && record.manoeuvre.row) {
        uint32_t id = 0;
        at.Number(MANOEUVRE_ID, id);
        record.manoeuvre.row = ai_FindManoeuvre(id);
    }
    if (!IsSound(record)) return false;
    *vehicle->vehicle_ai = record;
    if (record.flies) CompleteFlight(vehicle);
    return true;
}
