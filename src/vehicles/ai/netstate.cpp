#include "vehicles/ai/netstate.h"
#include "game/ticks.h"
#include "net/client/client.h"
#include "net/codecs/compact.h"
#include "net/codecs/replication.h"
#include "net/messages/message.h"
#include "net/messages/objects.h"
#include "net/session/send.h"
#include "vehicles/ai/record.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/dcb/poses.h"

namespace {

// | parent's handle | x, y, z, 3 x 2 | heading, 2 | flags, 1 |, and then
//
//     of a wreck   | roll, 2 | pitch, 2 |
//     else         | vertical speed, 2 | health, 2 | speed, 2 | side speed, 2 | goal heading, 2 |
//
// Positions and speeds are compact values. A place is relative to the parent, or to the origin of the world update.
struct VehicleState {
    DcbHandle parent = DCB_NONE;
    uint16_t place[3] = {};
    uint16_t heading = 0;
    uint8_t flags = 0;   // the lowest byte of the object's
    uint16_t roll = 0, pitch = 0;
    uint16_t rise = 0, health = 0, speed = 0, side_speed = 0, goal_heading = 0;

    bool IsWreck() const { return flags & DCB_WRECK; }
    size_t Size() const { return IsWreck() ? 15 : 21; }
    void Describe(auto& fields) {
        fields.U16(parent);
        for (uint16_t& value : place) fields.U16(value);
        fields.U16(heading);
        fields.U8(flags);
        if (IsWreck()) {
            fields.U16(roll);
            fields.U16(pitch);
            return;
        }
        for (uint16_t* value : {&rise, &health, &speed, &side_speed, &goal_heading}) fields.U16(*value);
    }
};

constexpr uint32_t SHARED_FLAGS = DCB_HIDDEN | DCB_BRAKE | DCB_KEEP_OVERTURNED | DCB_STUNT | DCB_HORN;

uint16_t Shorten(Angle angle) { return static_cast<uint16_t>(static_cast<uint32_t>(angle + 0x8000) >> 16); }
Angle Lengthen(uint16_t angle) { return static_cast<Angle>(static_cast<uint32_t>(angle) << 16); }

VehicleState Describe(const VehicleDcb& vehicle) {
    const AiVehicleRecord& record = *vehicle.vehicle_ai;
    VehicleState state{.parent = dcb_HandleOf(vehicle.parent), .flags = static_cast<uint8_t>(vehicle.flags)};
    FixedPose pose = vehicle.pose;
    if (state.parent != DCB_NONE)
        dcb_WorldToLocal(&pose, vehicle.pose, vehicle.parent->pose);
    else
        pose.position = pose.position - net_WorldOrigin;
    state.place[0] = net_PackValue16(pose.position.x);
    state.place[1] = net_PackValue16(pose.position.y);
    state.place[2] = net_PackValue16(pose.position.z);
    state.heading = Shorten(pose.yaw);
    state.roll = Shorten(vehicle.pose.roll);
    state.pitch = Shorten(vehicle.pose.pitch);
    state.rise = net_PackValue16(vehicle.velocity.z);
    state.health = static_cast<uint16_t>(vehicle.health);
    state.speed = net_PackValue16(record.current_speed);
    state.side_speed = net_PackValue16(record.current_side_speed);
    state.goal_heading = Shorten(record.goal.yaw);
    return state;
}

// --- On a client

void JumpTo(VehicleDcb* vehicle, const FixedPose& pose) {
    vehicle->pose = vehicle->previous = pose;
    dcb_BuildMatrix(&vehicle->matrix, vehicle);
    vehicle->flags |= DCB_MATRIX_SET;
}

// A wreck falls here as it does on the host, but began a little later and not quite as fast, and tumbles by other dice.
// Put where it is there, it would hop with each report: until it rests it takes half of the way, and some of the speed.
void FollowWreck(VehicleDcb* wreck, const FixedPose& pose) {
    static constexpr Fixed FAR = 2 * FIXED_ONE;
    FixedVec way = pose.position - wreck->pose.position;
    if (wreck->velocity.z == 0 || math_Length(way) > FAR) return JumpTo(wreck, pose);
    wreck->velocity.z += way.z / 16;
    wreck->pose.position = wreck->pose.position + math_Scale(way, FIXED_ONE / 2);
    wreck->pose.yaw += Angle{pose.yaw - wreck->pose.yaw} / 2;
    wreck->pose.pitch += Angle{pose.pitch - wreck->pose.pitch} / 2;
    wreck->pose.roll += Angle{pose.roll - wreck->pose.roll} / 2;
}

// Reports come a few ticks sooner or later than the one before, so what drives seems to be ahead of its place, then
// behind, and would be pushed on and held back with each. Along its way it takes only a share of that. And since the
// host had it there a moment ago, it comes there in steps, and does not leap.
FixedVec WithoutJitter(const VehicleDcb& vehicle, FixedVec place) {
    static constexpr Fixed DRIVES = FIXED_ONE / TICKS_PER_SECOND;   // and no longer creeps
    static constexpr Fixed AT_ONCE = 15 * FIXED_ONE / 8;            // from 2 m on a slow one leaps (veh_GlideToHost)
    static constexpr Fixed FAR = 6 * FIXED_ONE;                     // beyond its way in so many ticks it was put there
    static constexpr int LATE = 30, SHARE = 4;
    const FixedVec& at = vehicle.pose.position;
    FixedVec step = at - vehicle.previous.position, way = place - at;
    bool drives = math_Length2D(step.x, step.y) >= DRIVES;
    if (!drives && !(vehicle.flags & DCB_AIRBORNE)) return place;
    if (math_Length(way) > FAR + math_Length(step) * LATE) return place;
    Fixed wanted = vehicle.vehicle_ai->received_speed;
    Angle yaw = vehicle.pose.yaw;
    Fixed forward = math_Mul22(step.x, math_Cos(yaw)) + math_Mul22(step.y, math_Sin(yaw));
    bool brakes = wanted < 0 ? forward > 0 : wanted < forward / 2;
    if (drives && !brakes) {
        FixedVec heading = math_Normalized({step.x, step.y, 0});
        Fixed ahead = math_Dot(way, heading);
        way = way + math_Scale(heading, ahead / SHARE - ahead);
    }
    return at + math_Shorten(way, AT_ONCE);
}

// False: the parent is not known here yet.
bool FindPose(const VehicleState& state, DCB** parent, FixedPose* pose) {
    *parent = dcb_FromHandle(state.parent);
    pose->position = {net_UnpackValue16(state.place[0]), net_UnpackValue16(state.place[1]),
                      net_UnpackValue16(state.place[2])};
    pose->yaw = Lengthen(state.heading);
    if (!*parent) {
        pose->position = pose->position + client_State.world_origin;
        return true;
    }
    if (!(*parent)->item) return false;
    FixedPose relative = *pose;
    dcb_LocalToWorld(pose, relative, (*parent)->pose);
    return true;
}

void Apply(const VehicleState& state, VehicleDcb* vehicle) {
    AiVehicleRecord* record = vehicle->vehicle_ai;
    DCB* parent = nullptr;
    FixedPose pose;
    if (!FindPose(state, &parent, &pose)) {
        net_SendToServer(UnknownObjectRequest{{state.parent}});
        return;
    }
    pose.pitch = state.IsWreck() ? Lengthen(state.pitch) : 0;
    pose.roll = state.IsWreck() ? Lengthen(state.roll) : 0;
    vehicle->parent = parent;
    record->received_heading = state.IsWreck() ? pose.yaw : Lengthen(state.goal_heading);
    record->received_speed = net_UnpackValue16(state.speed);
    record->received_side_speed = net_UnpackValue16(state.side_speed);
    vehicle->net_target = state.IsWreck() || parent ? pose.position : WithoutJitter(*vehicle, pose.position);
    vehicle->net_heading = pose.yaw;
    vehicle->net_age = 0;

    int16_t health = state.IsWreck() ? int16_t{0} : static_cast<int16_t>(state.health);
    bool isDead = state.flags & DCB_DEAD, wasDead = vehicle->flags & DCB_DEAD;
    if (!isDead && wasDead) {   // the host has brought it back
        JumpTo(vehicle, pose);
        ai_ResetVehicle(vehicle);
    }
    if (!isDead) vehicle->velocity.z = net_UnpackValue16(state.rise);
    if (state.IsWreck() && vehicle->flags & DCB_WRECK) FollowWreck(vehicle, pose);
    if (isDead && !wasDead) {
        JumpTo(vehicle, {pose.position, pose.yaw, vehicle->pose.pitch, vehicle->pose.roll});
        if (vehicle->health != 0 && vehicle->on_event) vehicle->on_event(vehicle, EVENT_KILLED, 0);
        health = 0;
    }
    vehicle->flags = (vehicle->flags & ~SHARED_FLAGS) | (state.flags & SHARED_FLAGS);
    vehicle->health = health;
}

}   // namespace

int ai_NetPack(NetSyncRecord* record) {
    VehicleDcb* vehicle = dcb_AsVehicle(record->object);
    if (record->kind != SYNC_WORLD_UPDATE) return -1;
    if (record->mode == SYNC_SERVER_WRITES) {
        if (!vehicle || !vehicle->vehicle_ai) return -1;
        VehicleState state = Describe(*vehicle);
        net_WriteMessage(record->out, state);
        return 0;
    }
    if (record->mode != SYNC_CLIENT_READS) return -1;
    size_t left = record->in->Left();
    auto state = net_ReadMessage<VehicleState>(record->in);
    if (left < state.Size()) {
        record->in->Fail();
        return -1;
    }
    if (vehicle && vehicle->vehicle_ai) Apply(state, vehicle);
    return 0;
}
