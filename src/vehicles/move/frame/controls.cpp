// Who drives, and what they ask for.
#include "game/role.h"
#include "game/ticks.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/frame/frame.h"
#include "vehicles/move/motions.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include <algorithm>
#include <cstdlib>

static constexpr Angle RAMP_STEP = 2 * ANGLE_DEGREE;   // a tick, of steering by keys
static constexpr Angle RAMP_MOST = 50 * ANGLE_DEGREE;
static constexpr Angle RAMP_MOST_BOAT = 45 * ANGLE_DEGREE;

// --- Seats

void veh_CheckSeats(VehicleMove* m) {
    VehicleDcb* v = m->vehicle;
    auto sitsAt = [&](const DCB* person, int slot) {
        return person->mounted_on == v && person->seat == m->item->seat_points[slot];
    };
    if (DCB* driver = v->driver) {
        bool drives = driver->mount_kind == MOUNT_DRIVER || driver->mount_kind == MOUNT_DRIVER_ONLY;
        if (!drives || !sitsAt(driver, SEAT_DRIVER)) {
            v->driver = nullptr;
            v->occupants[SEAT_DRIVER] = DCB_NONE;
        }
    }
    for (int slot = 0; slot < SEATS; ++slot) {
        const DCB* person = dcb_FromHandle(v->occupants[slot]);
        if (!person || !person->item_index || !sitsAt(person, slot)) v->occupants[slot] = DCB_NONE;
    }
    m->driver = dcb_AsPerson(v->driver);
}

// --- Players

void veh_MarkControls(const VehicleMove& m) {
    if (!m.driver || !(m.driver->flags & DCB_PLAYER)) return;
    if (!game_Role.host && m.driver != player_Local) return;
    bool keys = !m.vehicle->hand_brake_on && m.driver->control & CONTROL_MOVE && m.driver->control & CONTROL_DIRECTION;
    if (keys || veh_HasAxes(*m.driver)) m.driver->control |= CONTROL_FREE_LOOK;
}

static void SetFlag(DCB* object, uint32_t flag, bool on) {
    object->flags = on ? object->flags | flag : object->flags & ~flag;
}

// Eight directions, anticlockwise from ahead.
static void Steer(const VehicleMove& m, uint32_t direction, Angle most) {
    AiVehicleRecord* ai = m.ai;
    if (!direction) {
        ai->move_value = 0;
        return;
    }
    if (ai->move_value < most) ai->move_value += RAMP_STEP;
    const VehicleDcb* v = m.vehicle;
    if (m.style == STYLE_BIKE && (v->flags & DCB_AIRBORNE || v->bike_down || v->bike_fallen)) return;

    static constexpr int SIDES[] = {0, 1, 1, 1, 0, -1, -1, -1};
    ai->goal.yaw = v->pose.yaw + SIDES[direction] * ai->move_value;
    if (direction == 2 || direction == 6) ai->current_speed = 0;
    if (direction >= 3 && direction <= 5) ai->current_speed = -ai->current_speed >> (m.style == STYLE_BIKE ? 3 : 1);
}

// A stick that is held turns the goal away from the hull, but not so far that the shorter way leads round the other
// side.
static void SteerByAxes(const VehicleMove& m, Angle most) {
    PersonDcb* driver = m.driver;
    int strafe = driver->axis_strafe, turn = driver->axis_turn;
    Angle step = (std::abs(strafe) > std::abs(turn) ? strafe : turn) * DEGREE_PER_SECOND >> 1;
    Angle ahead = m.ai->goal.yaw - step - m.vehicle->pose.yaw;
    m.ai->goal.yaw = m.vehicle->pose.yaw + std::clamp(ahead, -most, most);
    if (!(driver->control & CONTROL_FREE_LOOK)) driver->pose.yaw -= step;
    m.ai->current_speed = static_cast<Fixed>(-(int64_t{driver->axis_forward} * m.top_speed) >> 7);
}

static void ObeyPlayer(const VehicleMove& m) {
    PersonDcb* driver = m.driver;
    VehicleDcb* v = m.vehicle;
    AiVehicleRecord* ai = m.ai;
    uint32_t control = driver->control, direction = control & CONTROL_DIRECTION;
    bool withBrake = m.style == STYLE_WHEELED || m.style == STYLE_BIKE;   // others steer with these two keys
    bool tracked = m.style == STYLE_TRACKED;
    Angle most = veh_IsBoat(m.style) ? RAMP_MOST_BOAT : RAMP_MOST;
    ai_AssumeState(ai, GROUND_PRETTY);

    bool byKeys = control & CONTROL_MOVE && !v->hand_brake_on;
    if (!withBrake && !tracked && control & (CONTROL_SPECIAL | CONTROL_HAND_BRAKE)) {
        byKeys = true;
        direction = control & CONTROL_HAND_BRAKE ? 7 : 1;
    }
    if (byKeys)
        ai->current_speed = m.top_speed;
    else {
        SteerByAxes(m, most);
        if (!v->hand_brake_on) direction = 0;
    }
    if (v->hand_brake_on) ai->current_speed = 0;
    if (control & CONTROL_CROUCH) ai->current_speed >>= 1;
    if (control & CONTROL_PRONE) ai->current_speed >>= 2;
    SetFlag(v, DCB_HORN, control & CONTROL_HORN);
    if (withBrake) {
        SetFlag(v, DCB_STUNT, control & CONTROL_SPECIAL);
        SetFlag(v, DCB_BRAKE, control & CONTROL_HAND_BRAKE);
    }
    if (!veh_HasAxes(*driver)) ai->goal.yaw = control & CONTROL_FREE_LOOK ? v->pose.yaw : driver->pose.yaw;
    Steer(m, direction, most);
    if (driver == player_Local && !game_Role.host) ai->current_speed = (ai->received_speed + ai->current_speed) >> 1;
}

// --- Orders

static void Stand(const VehicleMove& m) {
    m.ai->goal.yaw = m.vehicle->pose.yaw;
    m.ai->current_speed = 0;
    m.ai->move_value = 0;
    m.vehicle->flags &= ~DCB_HORN;
}

void veh_TakeControls(VehicleMove* m) {
    bool byPeople = m->item->attrib & ITEM_PLAYER_CONTROL;
    if (byPeople) {
        veh_MarkControls(*m);
        veh_CheckSeats(m);
    }
    bool decides = game_Role.host || (m->driver && m->driver == player_Local);
    if (!decides) return;
    if (!byPeople) {   // it drives by itself, unless it is parked or a script has stopped it
        if (m->ai->state == GROUND_PRETTY || m->vehicle->flags & DCB_DISABLED) return Stand(*m);
        return veh_FollowOrders(m);
    }
    if (!veh_IsDriveable(*m)) {
        Stand(*m);
        veh_CheckAbandoned(m->vehicle);
        ai_AssumeState(m->ai, GROUND_PRETTY);
        return;
    }
    m->vehicle->abandon_ticks = 0;
    if (veh_IsPlayerDriving(*m))
        ObeyPlayer(*m);
    else
        veh_FollowOrders(m);
}
