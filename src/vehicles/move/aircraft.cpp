// Helicopters and planes: both fly alike. The pilot asks for a heading, a height and speeds ahead and to the side; the
// aircraft tilts towards them, and its tilt moves it.
//
// In the AI record `goal` holds the target heading and altitude, `move_value` the wanted height above the ground (0 has
// it land), `current_speed` and `current_side_speed` the speeds.
#include "audio/game/profiles.h"
#include "audio/game/sound.h"
#include "game/role.h"
#include "game/ticks.h"
#include "vehicles/ai/combat/combat.h"
#include "vehicles/ai/states/states.h"
#include "vehicles/move/frame/frame.h"
#include "vehicles/move/motions.h"
#include "vehicles/move/rotors.h"
#include "vehicles/physics/cores/cores.h"
#include "world/env/environment.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/collide/traces.h"
#include "world/terrain/ground.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr uint32_t FLYING = DCB_HORN;   // aircraft have none: tells clients that the host keeps it in the air
constexpr Fixed CEILING = 256 * FIXED_ONE;
constexpr Fixed CLIMB_STEP = FIXED_ONE / 4;
constexpr Angle DRIFTS_ROUND = 15 * DEGREE_PER_SECOND;   // while nobody or a fire steers
constexpr Angle GUN_LOWEST = -25 * ANGLE_DEGREE;

struct Flight : VehicleMove {
    Fixed ground;          // the height at which it stands
    Fixed climbed;         // in the last tick
    Angle hull_turn = 0;   // of this tick, towards the target heading
    explicit Flight(VehicleDcb* v)
        : VehicleMove(veh_StartMove(v, STYLE_AIRCRAFT)), ground(v->ground_below), climbed(v->velocity.z) {}
    Fixed Above() const { return vehicle->pose.position.z - ground; }
};

int64_t Size(int64_t value) { return std::abs(value); }
int32_t Limit(int64_t value, int64_t most) {
    return most <= 0 ? 0 : static_cast<int32_t>(std::clamp(value, -most, most));
}
// Loses a part of it, and ends at 0 from both sides.
int32_t Decay(int32_t value, int add, int shift) { return value - ((value + add) >> shift) - (value >> 31); }
int32_t Times(int64_t value, int64_t sine) { return static_cast<int32_t>(value * sine >> 22); }

// --- Before the controls

void LookDown(Flight* m) {
    VehicleDcb* v = m->vehicle;
    if (m->turn % 8 && v->ground_below) return;   // a new one looks at once, or it would sink to height 0
    v->pose.position.z -= m->ai->hover_offset;
    v->ground_below = m->ground = ai_GroundHeightBelow(v, 0);
    v->pose.position.z += m->ai->hover_offset;
}

// A burning aircraft cannot keep its course.
void DriftInFire(const Flight& m) {
    VehicleDcb* v = m.vehicle;
    bool burns = v->health > 0 && v->health <= m.item->criticalhp;
    if (!burns || !(v->flags & DCB_AIRBORNE) || m.ai->goal.position.z - m.ground <= FIXED_ONE) return;
    if (game_Role.host && m.turn % 64 == 0) v->pose.yaw -= DRIFTS_ROUND;
    if (m.driver && !(m.driver->control & CONTROL_FREE_LOOK)) m.driver->pose.yaw -= DRIFTS_ROUND;
}

void FollowHost(const Flight& m) {
    static constexpr Fixed CRAWL = 293;   // 1 km/h
    VehicleDcb* v = m.vehicle;
    AiVehicleRecord* ai = m.ai;
    if (!(v->flags & DCB_DEAD)) ai_AssumeState(ai, m.driver ? HELO_FOLLOWWP : HELO_PRETTY);
    if (v->net_age == 0) {
        bool flies = v->flags & FLYING;
        ai->goal.position.z = flies ? v->net_target.z : v->net_target.z - CLIMB_STEP;
        ai->move_value = flies ? v->net_target.z - m.ground : 0;
    }
    bool hovers = ai->received_speed < CRAWL && ai->received_side_speed < CRAWL;
    veh_GlideToHost(m, {.near = 0x2AAA, .far = hovers ? 0x20000 : 0xA0000, .most_steps = 32});
}

// The nose gun follows the pilot's eyes.
void AimNoseGun(const Flight& m) {
    VehicleDcb* v = m.vehicle;
    Angle wanted = m.driver ? m.driver->pose.pitch - v->pose.pitch : 0;
    Angle step = (wanted - v->gun_pitch + 4) >> 3;
    static constexpr Angle QUICK = 10 * DEGREE_PER_SECOND;
    if (step > QUICK) step = 2 * QUICK;
    if (step < -QUICK) step = -2 * QUICK;
    v->gun_pitch += step;
    if (m.driver) v->gun_pitch = std::clamp(v->gun_pitch, GUN_LOWEST, 0);
}

// --- The pilot

void Descend(const Flight& m, Fixed below) {
    AiVehicleRecord* ai = m.ai;
    ai->goal.position.z = m.ground - below;
    ai->goal.yaw = m.vehicle->pose.yaw;
    ai->current_speed = ai->current_side_speed = ai->move_value = 0;
}

void FlyWithoutPilot(const Flight& m) {
    VehicleDcb* v = m.vehicle;
    if (v->flags & DCB_AIRBORNE && m.Above() - m.ai->hover_offset > 2 * FIXED_ONE) v->pose.yaw -= DRIFTS_ROUND;
    Descend(m, CLIMB_STEP);
    veh_CheckAbandoned(v);
    ai_AssumeState(m.ai, HELO_PRETTY);
    v->flags &= ~FLYING;
}

// To the point of its route, and down beside it when that lies on the ground.
void FlyToPoint(const Flight& m, DCB* point) {
    static constexpr Fixed NEAR = 6 * FIXED_ONE, SLOWLY = FIXED_ONE / 8;
    static constexpr Fixed CREEP = 132;   // half a km/h
    VehicleDcb* v = m.vehicle;
    AiVehicleRecord* ai = m.ai;
    FixedVec& at = v->pose.position;
    const FixedVec& to = point->pose.position;
    Fixed height = std::max(to.z, m.ground - CLIMB_STEP);
    int64_t distance = std::max(math_Length2D(to.x - at.x, to.y - at.y), 1);
    int64_t speed = std::max(math_Length2D(v->velocity.x, v->velocity.y), 1);
    Angle bearing = math_FixedAtan2(to.y - at.y, to.x - at.x), off = bearing - v->pose.yaw;
    auto climb = static_cast<Fixed>((int64_t{height} - at.z) * speed / distance);

    ai->goal.position.z = at.z + 4 * climb;
    v->velocity.z = (v->velocity.z + climb) >> 1;
    ai->move_value = ai->goal.position.z - m.ground - CLIMB_STEP;
    if (ai->move_value < 0) {
        ai->move_value = 0;
        ai->goal.position.z = m.ground - CLIMB_STEP / 2;
    }
    if (distance > NEAR) {
        if (!ai->current_side_speed) ai->current_side_speed = Times(math_Sin(off), CREEP);
        if (!ai->current_speed) ai->current_speed = Times(math_Cos(off), CREEP);
    }
    Fixed own = ai_GroundHeightBelow(v, 0), low = v->size / 4 + own;
    Fixed groundThere = sim_TraceSegment({to.x, to.y, to.z + FIXED_ONE}, v, /*hit=*/nullptr, /*noTerrain=*/false);
    bool onGround = to.z - groundThere <= NEAR;
    if (onGround && distance <= NEAR && at.z < low) {
        ai->current_speed = math_Mul(ai->current_speed, SLOWLY);
        at.x += (to.x - at.x) / 64;
        at.y += (to.y - at.y) / 64;
        ai->goal.position.z = m.ground - CLIMB_STEP / 2;
    } else if (ai->goal.position.z < low) {
        ai->goal.position.z = low + 16 * FIXED_ONE;
        ai->current_speed = math_Mul(ai->current_speed, SLOWLY);
    }
    ai->goal.yaw = v->pose.yaw + Limit(off, ai->route_state.turn_step);
    for (int i = 0; i < 2; ++i) ai->current_speed = Times(ai->current_speed, std::abs(math_Cos(off)));
}

// How much higher it has to be, now or in the next seconds: hills can rise faster than it climbs.
Fixed GetMissingHeight(const Flight& m) {
    static constexpr int FORESEEN = 4;   // seconds
    const VehicleDcb* v = m.vehicle;
    FixedVec place = v->pose.position;
    Fixed height = place.z - m.ai->profile->min_agl, missing = m.ground - height;
    height -= m.ai->hover_offset;
    for (int i = 0; i < FORESEEN; ++i) {
        place = place + FixedVec{v->velocity.x * TICKS_PER_SECOND, v->velocity.y * TICKS_PER_SECOND, 0};
        height += std::max(m.item->climb_speed, 0) * TICKS_PER_SECOND;
        missing = std::max(missing, polytrn_GetGroundHeight(place.x, place.y) - height);
    }
    return missing;
}

// Who fights does not look down at every think, and during a burst not at all. At speed an aircraft also flies some
// metres below its goal: so it climbs as if it were farther down. Before a steep hill it slows down.
void KeepOffGround(const Flight& m) {
    static constexpr Fixed MUCH = 4 * FIXED_ONE;
    Fixed missing = GetMissingHeight(m);
    Fixed& goal = m.ai->goal.position.z;
    goal = std::max(goal, m.vehicle->pose.position.z + (missing > 0 ? 4 * missing : missing));
    if (missing > MUCH) m.ai->current_speed /= 2;
}

void FlyByComputer(Flight* m) {
    AiVehicleRecord* ai = m->ai;
    bool parks = ai->resume_state == HELO_PRETTY || ai->resume_state == HELO_LAND;
    if (ai->state == HELO_PRETTY && !parks) ai_AssumeState(ai, HELO_FOLLOWWP);
    ai->current_side_speed = ai->side_speed;
    ai->current_speed = ai->speed;
    veh_BurnWithoutCrew(*m);
    if (ai->state == HELO_PRETTY) return Descend(*m, CLIMB_STEP / 2);

    DCB* point = ai->steer.kind == STEER_ROUTE ? ai->steer.point_object : nullptr;
    if (ai->state == HELO_FOLLOWWP && point) {
        veh_PlanTurn(*m, 8);
        FlyToPoint(*m, point);
    } else {
        ai->route_state.turn_step = 0;
        if (ai->state == HELO_COMBAT || ai->state == HELO_EVADE) KeepOffGround(*m);
        ai->move_value = std::max(ai->goal.position.z - m->ground, 0);
    }
    ai->current_speed = veh_GiveWay(*m, ai->current_speed);
    if (veh_AwaitsPassengers(m->vehicle)) Descend(*m, CLIMB_STEP / 2);
}

// --- Players

void SetSpeeds(const Flight& m) {
    const PersonDcb* driver = m.driver;
    AiVehicleRecord* ai = m.ai;
    if (!(driver->control & CONTROL_MOVE)) {
        ai->current_speed = static_cast<Fixed>(-(int64_t{driver->axis_forward} * m.top_speed) >> 7);
        ai->current_side_speed = static_cast<Fixed>(-(int64_t{driver->axis_strafe} * m.top_speed) >> 8);
        Angle turn = driver->axis_turn * DEGREE_PER_SECOND >> 1;
        ai->goal.yaw -= turn;
        if (!(driver->control & CONTROL_FREE_LOOK)) m.driver->pose.yaw -= turn;
    } else {
        // Eight directions, anticlockwise from ahead: halves of the top speed ahead and to the left.
        static constexpr int AHEAD[] = {2, 1, 0, -1, -1, -1, 0, 1}, LEFT[] = {0, 1, 1, 1, 0, -1, -1, -1};
        uint32_t direction = driver->control & CONTROL_DIRECTION;
        ai->current_speed = (m.top_speed * AHEAD[direction]) >> 1;
        ai->current_side_speed = (m.top_speed * LEFT[direction]) >> 1;
    }
    int slower = (driver->control & CONTROL_CROUCH ? 1 : 0) + (driver->control & CONTROL_PRONE ? 2 : 0);
    ai->current_speed >>= slower;
    ai->current_side_speed >>= slower;
}

void SetHeight(const Flight& m) {
    AiVehicleRecord* ai = m.ai;
    uint32_t keys = m.driver->control & (CONTROL_SPECIAL | CONTROL_HAND_BRAKE);
    Fixed step = m.driver->axis_lean * -0x80;
    if (keys) step = (keys & CONTROL_HAND_BRAKE ? CLIMB_STEP : 0) - (keys & CONTROL_SPECIAL ? CLIMB_STEP : 0);
    bool low = m.Above() <= int64_t{2} * m.vehicle->size;
    if (low)
        ai->move_value += step;
    else {
        ai->goal.position.z += step;
        ai->move_value = ai->goal.position.z - m.ground;
    }
    if (int64_t{m.ground} + ai->move_value > CEILING) {
        ai->move_value = CEILING - m.ground;
        ai->goal.position.z = CEILING;
    }
    if (ai->move_value < 0) {
        ai->move_value = 0;
        ai->goal.position.z = m.ground;
    }
    if (low) ai->goal.position.z = m.ground + ai->move_value;
}

// Any gunner can drop them, and one press drops one flight of them.
void DropFlares(const Flight& m) {
    AiVehicleRecord* ai = m.ai;
    if (m.turn % 64 == 0) ai->sound_latch &= static_cast<uint8_t>(~LATCH_HORN);
    if (ai->move_value == 0 || ai->sound_latch & LATCH_HORN) return;
    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED];
    int count = dcb_FindSeatVehicle(objects, seats, m.vehicle);
    for (int i = 0; i < count; ++i) {
        const VehicleDcb* mount = dcb_AsVehicle(objects[i]);
        if (seats[i] == SEAT_DRIVER || !mount) continue;
        const DCB* sitting = seats[i] == SEAT_GUNNER ? mount->driver : dcb_FromHandle(mount->occupants[seats[i]]);
        const PersonDcb* person = dcb_AsPerson(sitting);
        if (!person || !(person->control & CONTROL_HORN)) continue;
        ai->sound_latch |= LATCH_HORN;
        return ai_DropFlares(m.vehicle);
    }
}

void FlyByHand(const Flight& m) {
    AiVehicleRecord* ai = m.ai;
    ai_AssumeState(ai, HELO_PRETTY);
    SetSpeeds(m);
    SetHeight(m);
    DropFlares(m);
    if (ai->move_value == 0)
        Descend(m, CLIMB_STEP);
    else if (!veh_HasAxes(*m.driver))
        ai->goal.yaw = m.driver->control & CONTROL_FREE_LOOK ? m.vehicle->pose.yaw : m.driver->pose.yaw;
    if (m.driver != player_Local || game_Role.host) return;
    ai->current_speed = (ai->received_speed + ai->current_speed) >> 1;
    ai->current_side_speed = (ai->received_side_speed + ai->current_side_speed) >> 1;
}

// Slanting along turns the nose into the way it flies.
void Weathervane(const Flight& m) {
    uint32_t direction = m.driver->control & CONTROL_DIRECTION;
    if (!(m.driver->control & CONTROL_MOVE) || !m.item->weathervane || direction % 2 == 0) return;
    m.driver->control |= CONTROL_FREE_LOOK;
    if (!(m.vehicle->flags & DCB_AIRBORNE)) return;
    Angle turn = m.item->weathervane * DEGREE_PER_SECOND;
    m.vehicle->pose.yaw += direction == 1 || direction == 5 ? turn : -turn;
}

void TakeControls(Flight* m) {
    bool byPeople = m->item->attrib & ITEM_PLAYER_CONTROL;
    bool decides = game_Role.host || (m->driver && m->driver == player_Local);
    if (byPeople && decides && m->driver && m->driver->flags & DCB_PLAYER) {
        if (veh_HasAxes(*m->driver)) m->driver->control |= CONTROL_FREE_LOOK;
        Weathervane(*m);
    }
    if (byPeople) veh_CheckSeats(m);
    AimNoseGun(*m);
    if (!decides) return;
    if (!byPeople) {
        bool stopped = m->vehicle->flags & DCB_DISABLED;   // by a script
        return stopped ? Descend(*m, CLIMB_STEP) : FlyByComputer(m);
    }
    if (!veh_IsDriveable(*m)) return FlyWithoutPilot(*m);
    m->vehicle->abandon_ticks = 0;
    if (veh_IsPlayerDriving(*m))
        FlyByHand(*m);
    else
        FlyByComputer(m);
}

// --- Flight

void Turn(Flight* m) {
    VehicleDcb* v = m->vehicle;
    AiVehicleRecord* ai = m->ai;
    m->hull_turn = Limit((ai->goal.yaw - v->pose.yaw + 8) >> 4, m->item->turn_rate);
    v->spin_rate.yaw = Limit(int64_t{v->spin_rate.yaw} + ((m->hull_turn + 4) >> 3), Size(m->hull_turn));
    if (v->flags & DCB_AIRBORNE) {   // on its skids it would stand up on its nose
        // Angles a tick, for each unit of speed that is wanted and of the item's acceleration.
        static constexpr int64_t TILT = 0x800, TILT_MOST = 0x1000;
        int64_t most = m->item->acceleration * TILT_MOST;
        v->spin_rate.pitch -= Limit(ai->current_speed * TILT, most);
        v->spin_rate.roll -= Limit(ai->current_side_speed * TILT, most);
    }
    bool large = v->size >= 15 * FIXED_ONE;
    Fixed rise = ai->goal.position.z - v->pose.position.z;
    v->velocity.z += large ? (rise + 0x100) >> 9 : (rise + 0x80) >> 8;
}

void LevelOut(const Flight& m) {
    VehicleDcb* v = m.vehicle;
    auto level = [](Angle* rate, Angle* angle, int limit) {
        Angle step = (*angle + 0x100) >> 9;
        *rate = Decay(*rate - step, 8, 4);
        *angle -= step;
        if (limit) *rate = Limit(*rate, int64_t{limit} * DEGREE_PER_SECOND);
    };
    level(&v->spin_rate.pitch, &v->pose.pitch, m.item->speedpitch);
    level(&v->spin_rate.roll, &v->pose.roll, m.item->turnroll);
}

void SlowOnGround(const Flight& m) {
    VehicleDcb* v = m.vehicle;
    v->velocity.x = Decay(v->velocity.x, 2, 2);
    v->velocity.y = Decay(v->velocity.y, 2, 2);
    v->velocity.z = Decay(v->velocity.z, 8, 4);
    if (v->velocity.z < 0) v->velocity.z >>= 2;
    for (Angle* rate : {&v->spin_rate.roll, &v->spin_rate.yaw, &v->spin_rate.pitch}) *rate = Decay(*rate, 4, 3);
    m.ai->goal.position.z += (v->pose.position.z - m.ai->goal.position.z) >> 2;
    if (v->flags & FLYING) LevelOut(m);   // it only touches the ground, and would lean on its nose
}

// It leans against what it does not want: drift to the side, and speed beyond what was asked for.
void Brake(const Flight& m, Fixed forward, Fixed lateral) {
    VehicleDcb* v = m.vehicle;
    if (Size(lateral) > Size(m.ai->current_side_speed)) v->spin_rate.roll += 8 * m.ai->current_side_speed - 8 * lateral;
    if (Size(forward) <= Size(m.ai->current_speed)) return;
    Fixed excess = forward - m.ai->current_speed;
    bool levels = Size(v->pose.pitch + int64_t{32} * excess) < Size(v->pose.pitch);
    v->spin_rate.pitch += excess * (levels ? 16 : 4);
    v->pose.pitch += excess * (levels ? 32 : 4);
}

// The tilt pushes it, and the air brakes it.
void MoveByTilt(const Flight& m, Fixed forward, Fixed lateral) {
    // What it would gain in a tick if it stood on its nose or its side.
    static constexpr Fixed PUSH_AHEAD = 1169, PUSH_ASIDE = 501, PUSH_ASIDE_IN_DRIFT = 334;
    // What the air leaves of its speed in a tick: 1019 of 1024, and 240 of 256 up and down.
    static constexpr int KEPT = 1019, KEPT_UP = 240;
    VehicleDcb* v = m.vehicle;
    int32_t pitch = math_Sin(v->pose.pitch), roll = math_Sin(v->pose.roll);
    int32_t s = math_Sin(v->pose.yaw), c = math_Cos(v->pose.yaw);
    Fixed ahead = -Times(pitch, PUSH_AHEAD);
    bool drifts = Size(lateral) >= Size(m.ai->current_side_speed);
    Fixed aside = Times(roll, drifts ? PUSH_ASIDE_IN_DRIFT : PUSH_ASIDE);
    auto lift = [](Fixed value) { return value < 0 ? value >> 2 : value; };
    v->velocity.z += lift(Times(pitch, forward)) >> 2;
    v->velocity.z -= lift(Times(roll, lateral)) >> 3;
    v->velocity.x += Times(c, ahead) + Times(s, aside);
    v->velocity.y += Times(s, ahead) - Times(c, aside);

    auto drag = [](int64_t value) { return static_cast<Fixed>((value * KEPT + 512) >> 10); };
    bool computer = m.driver && !(m.driver->flags & DCB_PLAYER);
    for (int i = 0; i < (computer ? 2 : 1); ++i) {
        v->velocity.x = drag(v->velocity.x);
        v->velocity.y = drag(v->velocity.y);
    }
    v->velocity.z = static_cast<Fixed>((int64_t{v->velocity.z} * KEPT_UP + 128) >> 8);
}

void FlyFreely(const Flight& m) {
    VehicleDcb* v = m.vehicle;
    Angle heading = math_FixedAtan2(v->velocity.y, v->velocity.x);
    Fixed speed = math_Length2D(v->velocity.x, v->velocity.y);
    Fixed lateral = Times(speed, math_Sin(v->pose.yaw - heading));
    Fixed forward = Times(speed, math_Cos(v->pose.yaw - heading));
    Brake(m, forward, lateral);
    auto turn = static_cast<Angle>((Angle(heading - v->pose.yaw) * Size(lateral >> 6) + 0x8000) >> 16);
    v->pose.yaw += turn;
    if (m.driver && veh_HasAxes(*m.driver)) m.ai->goal.yaw += 6 * turn;
    MoveByTilt(m, forward, lateral);
    LevelOut(m);
}

void Ditch(VehicleDcb* v) {
    for (Fixed* part : {&v->velocity.x, &v->velocity.y, &v->velocity.z}) *part = Decay(*part, 4, 3);
    for (Angle* rate : {&v->spin_rate.yaw, &v->spin_rate.roll, &v->spin_rate.pitch}) *rate = Decay(*rate, 8, 4);
    veh_LoseHealth(v, 100);
}

// Who rides along would feel a jerk: it rises and stops rising within half a second.
void ClimbSmoothly(const Flight& m, Fixed climb) {
    Fixed& speed = m.vehicle->velocity.z;
    Fixed change = std::max(climb / (TICKS_PER_SECOND / 2), 1);
    if (speed > 0 || m.climbed > 0) speed = std::clamp(speed, m.climbed - change, std::max(m.climbed, 0) + change);
}

void Fly(Flight* flight) {
    const Flight& m = *flight;
    static constexpr Fixed DRIFTS_ABOVE = 384;   // 1.3 km/h
    VehicleDcb* v = m.vehicle;
    Turn(flight);
    if (v->flags & DCB_AIRBORNE)
        FlyFreely(m);
    else
        SlowOnGround(m);
    if (m.ai->current_speed == 0 && m.ai->current_side_speed == 0)
        for (Fixed* part : {&v->velocity.x, &v->velocity.y})
            if (Size(*part) < DRIFTS_ABOVE) *part = 0;
    Fixed climb = std::max(m.item->climb_speed, 0);
    v->velocity.z = static_cast<Fixed>(std::clamp<int64_t>(v->velocity.z, int64_t{-2} * climb, climb));
    if (m.driver && !(m.driver->flags & DCB_PLAYER)) ClimbSmoothly(m, climb);
    if (!(v->flags & FLYING)) {
        v->spin_rate.roll = Decay(v->spin_rate.roll, 8, 4);
        v->spin_rate.pitch = Decay(v->spin_rate.pitch, 8, 4);
    }
    if (v->flags & DCB_IN_WATER) Ditch(v);
}

void MeetWorld(const Flight& m) {
    static constexpr Fixed HARD_LANDING = -3000;   // 10 km/h
    static constexpr Fixed GEAR_STEP = FIXED_ONE / 64;
    VehicleDcb* v = m.vehicle;
    v->pose.position = v->pose.position + v->velocity;
    v->spin_rate.yaw = Decay(v->spin_rate.yaw, 16, 5);
    bool flew = v->flags & DCB_AIRBORNE;
    Fixed fall = v->velocity.z;
    veh_PhysicsHelicopter(v);
    if (flew && !(v->flags & DCB_AIRBORNE) && fall < HARD_LANDING)
        snd_Play3DDelayed(snd_GetObjectSound(v, PROFILE_LAND), v->pose.position, v);
    // Up while it flies.
    v->landing_gear =
        std::clamp(v->landing_gear + (v->flags & DCB_AIRBORNE ? GEAR_STEP : -GEAR_STEP), 0, FIXED_ONE - 1);
}

void Spin(const Flight& m) {
    static constexpr Angle FASTEST = 15 * ANGLE_DEGREE;   // a tick
    static constexpr Angle ON_ITS_ROOF = 100 * ANGLE_DEGREE;
    static constexpr Angle TURRET_STEP = 0x80000000 / TICKS_PER_SECOND;   // half a turn a second
    VehicleDcb* v = m.vehicle;
    for (Angle* rate : {&v->spin_rate.yaw, &v->spin_rate.pitch, &v->spin_rate.roll})
        *rate = std::clamp(*rate, -FASTEST, FASTEST);
    v->pose.yaw += v->spin_rate.yaw;
    v->pose.pitch += v->spin_rate.pitch;
    v->pose.roll += v->spin_rate.roll;
    if (std::max(Size(v->pose.roll), Size(v->pose.pitch)) > ON_ITS_ROOF) veh_LoseHealth(v, 200);
    AiVehicleRecord* ai = m.ai;
    Angle away = ai->muzzle_pose.yaw - ai->turret_pose.yaw;
    if (Size(away) <= TURRET_STEP)
        ai->turret_pose = ai->muzzle_pose;
    else
        ai->turret_pose.yaw += away > 0 ? std::abs(m.hull_turn) : -std::abs(m.hull_turn);   // as fast as the hull
}

}   // namespace

void veh_MoveAircraft(DCB* object) {
    VehicleDcb* v = dcb_AsVehicle(object);
    if (!v || !v->item) return;
    Flight m(v);
    v->previous = v->pose;
    if (m.ai) {
        if (m.ai->state == AI_STATE_NONE) ai_AssumeState(m.ai, HELO_PRETTY);
        veh_RequestDying(&m, HELO_DYING, HELO_DEAD);
        LookDown(&m);
        veh_Burn(m);
        DriftInFire(m);
        bool lifts = v->health >= 1 && !(v->flags & DCB_HIDDEN) && veh_UpdateRotor(v, m.ai, /*wash=*/true);
        veh_RideSupport(v);
        if (!game_Role.host) FollowHost(m);
        if (!(v->flags & DCB_DEAD)) {
            TakeControls(&m);
            if (game_Role.host) {
                if (!lifts) Descend(m, CLIMB_STEP / 2);
                v->flags = m.ai->move_value ? v->flags | FLYING : v->flags & ~FLYING;
            } else if (!(v->flags & FLYING))
                Descend(m, CLIMB_STEP / 2);
            Fly(&m);
            MeetWorld(m);
            Spin(m);
        }
    }
    veh_EndMove(v);
}
