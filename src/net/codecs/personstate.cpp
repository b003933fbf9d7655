#include "net/codecs/personstate.h"
#include "combat/weapons/slots/slots.h"
#include "combat/weapons/slots/soldiers.h"
#include "combat/wounds/death.h"
#include "net/client/client.h"
#include "net/codecs/compact.h"
#include "net/codecs/replication.h"
#include "net/messages/objects.h"
#include "net/session/send.h"
#include "server/fire/ranking.h"
#include "server/slots/slots.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/rules.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/person.h"
#include "world/sim/soldier/remote.h"
#include <algorithm>
#include <limits>

namespace {

enum StateBit : uint8_t {
    STATE_HIDDEN = 0x1,
    STATE_DEAD = 0x2,
    STATE_AIRBORNE = 0x4,
    STATE_IN_WATER = 0x8,
    STATE_RUNS = 0x10,
    STATE_SEATED = 0x20,
    STATE_RIDES = 0x40,   // stands on something that can move
    STATE_MOVES = 0x80,
};

constexpr uint32_t SENT_CONTROLS = CONTROL_DIRECTION | CONTROL_MOVE | CONTROL_FREE_LOOK | CONTROL_JUMP |
                                   CONTROL_LEAN_LEFT | CONTROL_LEAN_RIGHT;   // in a vehicle its own bits

uint16_t Shorten(Angle angle) { return static_cast<uint16_t>(static_cast<uint32_t>(angle + 0x8000) >> 16); }
Angle Lengthen(uint16_t angle) { return static_cast<Angle>(static_cast<uint32_t>(angle) << 16); }

// | StateBit, 1 | place count, 1 | control word, 2 | weapon, 1 | heading, 2 | pitch, 2 |
// | of the dead: animation, 2 | seated or riding: the vehicle's handle | seated: seat, 1 |
// | else: x, y, z, 3 x 2, relative to what carries him or to the update's origin | moving: speeds, 3 x 1 |
struct PersonState {
    static constexpr int SPEED_SHIFT = 8;
    uint8_t bits = 0, place_count = 0;
    uint16_t control = 0;
    uint8_t weapon = WEAPON_NONE;
    uint16_t heading = 0, pitch = 0, animation = 0;
    DcbHandle vehicle = DCB_NONE;
    uint8_t seat = 0;
    uint16_t place[3] = {};
    int8_t speed[3] = {};

    size_t Size() const {
        bool seated = bits & STATE_SEATED;
        return 9u + (bits & STATE_DEAD ? 2 : 0) + (bits & (STATE_SEATED | STATE_RIDES) ? 2 : 0) +
               (seated               ? 1
                : bits & STATE_MOVES ? 9
                                     : 6);
    }
    void Describe(auto& fields) {
        fields.U8(bits);
        fields.U8(place_count);
        fields.U16(control);
        fields.U8(weapon);
        fields.U16(heading);
        fields.U16(pitch);
        if (bits & STATE_DEAD) fields.U16(animation);
        if (bits & (STATE_SEATED | STATE_RIDES)) fields.U16(vehicle);
        if (bits & STATE_SEATED) return fields.U8(seat);
        for (uint16_t& axis : place) fields.U16(axis);
        if (bits & STATE_MOVES)
            for (int8_t& axis : speed) fields.I8(axis);
    }
};

// | StateBit, 1 | place count, 1 | control word, 1 | weapon, 1 | heading, 2 | pitch, 2 |
// | seated: axes, 4 x 1 | riding: the vehicle's handle | not seated: position | speeds, 3 x 2 |
// | four times: handle of an object that he watches | its priority, 2 |
struct OwnState {
    static constexpr int SPEED_SHIFT = 2;
    uint8_t bits = 0, place_count = 0, control = 0, weapon = WEAPON_NONE;
    uint16_t heading = 0, pitch = 0;
    int8_t axes[4] = {};
    DcbHandle vehicle = DCB_NONE;
    FixedVec position;
    int16_t speed[3] = {};
    RankedHandle watched[WATCHED_MOST];

    size_t Size() const {
        return 8u + (bits & STATE_SEATED ? 4 : 18) + (bits & STATE_RIDES ? 2 : 0) + WATCHED_MOST * 4;
    }
    void Describe(auto& fields) {
        for (uint8_t* byte : {&bits, &place_count, &control, &weapon}) fields.U8(*byte);
        fields.U16(heading);
        fields.U16(pitch);
        if (bits & STATE_SEATED)
            for (int8_t& axis : axes) fields.I8(axis);
        if (bits & STATE_RIDES) fields.U16(vehicle);
        if (!(bits & STATE_SEATED)) {
            fields.Position(position);
            for (int16_t& axis : speed) fields.I16(axis);
        }
        for (RankedHandle& object : watched) {
            fields.U16(object.handle);
            fields.U16(object.priority);
        }
    }
};

template <typename State> bool ReadState(ByteReader* in, State* state) {
    size_t left = in->Left();
    *state = net_ReadMessage<State>(in);
    if (left < state->Size()) in->Fail();
    return !in->Failed();
}

uint8_t BitsOf(const PersonReport& report) {
    return static_cast<uint8_t>((report.flags & DCB_AIRBORNE ? STATE_AIRBORNE : 0) |
                                (report.flags & DCB_IN_WATER ? STATE_IN_WATER : 0) | (report.runs ? STATE_RUNS : 0) |
                                (report.parent != DCB_NONE ? STATE_RIDES : 0));
}

uint32_t FlagsOf(uint8_t bits) {
    return (bits & STATE_AIRBORNE ? DCB_AIRBORNE : 0u) | (bits & STATE_IN_WATER ? DCB_IN_WATER : 0u);
}

template <typename Axis> void ShortenSpeed(FixedVec speed, int shift, Axis (&out)[3]) {
    constexpr int MOST = std::numeric_limits<Axis>::max();
    Fixed axes[] = {speed.x, speed.y, speed.z};
    for (int i = 0; i < 3; ++i) out[i] = static_cast<Axis>(std::clamp(axes[i] / (1 << shift), -MOST, MOST));
}

// The occupant slot of his seat; -1: he has none.
int SlotOf(const PersonDcb& person) {
    if (!person.mounted_on || !person.mounted_on->item || person.mount_kind == MOUNT_NONE) return -1;
    if (person.mount_kind == MOUNT_GUNNER) return SEAT_GUNNER;
    if (person.mount_kind != MOUNT_PASSENGER) return SEAT_DRIVER;
    const auto& points = person.mounted_on->item->seat_points;
    const auto* slot = std::find(points, points + SEAT_DRIVER, person.seat);
    return slot == points + SEAT_DRIVER ? -1 : static_cast<int>(slot - points);
}

// --- The server tells

PersonState Describe(const PersonDcb& person) {
    PersonReport report = person_Describe(person);
    PersonState state{.bits = BitsOf(report),
                      .place_count = person.place_count,
                      .control = static_cast<uint16_t>(person.control & (SENT_CONTROLS | CONTROL_STANCE)),
                      .weapon = person.weapon_id,
                      .heading = Shorten(person.pose.yaw),
                      .pitch = Shorten(person.pose.pitch),
                      .animation = static_cast<uint16_t>(person.body_state),
                      .vehicle = report.parent};
    if (person.flags & DCB_HIDDEN) state.bits |= STATE_HIDDEN;
    if (person.flags & DCB_DEAD) {
        state.bits |= STATE_DEAD;
        state.heading = Shorten(person.body_yaw);
    }
    if (int seat = SlotOf(person); seat >= 0) {
        state.bits = static_cast<uint8_t>((state.bits | STATE_SEATED) & ~STATE_RIDES);
        state.vehicle = dcb_HandleOf(person.mounted_on);
        state.seat = static_cast<uint8_t>(seat);
        return state;
    }
    FixedVec place = report.pose.position;
    if (report.parent == DCB_NONE) place = place - net_WorldOrigin;
    state.place[0] = net_PackValue16(place.x);
    state.place[1] = net_PackValue16(place.y);
    state.place[2] = net_PackValue16(place.z);
    ShortenSpeed(report.velocity, PersonState::SPEED_SHIFT, state.speed);
    if (state.speed[0] || state.speed[1] || state.speed[2]) state.bits |= STATE_MOVES;
    return state;
}

// --- A client hears

PersonReport ReportOf(const PersonState& state) {
    PersonReport report{.pose = {{net_UnpackValue16(state.place[0]), net_UnpackValue16(state.place[1]),
                                  net_UnpackValue16(state.place[2])},
                                 Lengthen(state.heading),
                                 Lengthen(state.pitch)},
                        .parent = state.bits & STATE_RIDES ? state.vehicle : DCB_NONE,
                        .velocity = {state.speed[0] * (1 << PersonState::SPEED_SHIFT),
                                     state.speed[1] * (1 << PersonState::SPEED_SHIFT),
                                     state.speed[2] * (1 << PersonState::SPEED_SHIFT)},
                        .flags = FlagsOf(state.bits),
                        .runs = (state.bits & STATE_RUNS) != 0};
    if (report.parent == DCB_NONE) report.pose.position = report.pose.position + client_State.world_origin;
    return report;
}

// Alive, dead, or back again, when the message that said so is late or came before him.
void TakeLife(const PersonState& state, PersonDcb* person) {
    bool dead = state.bits & STATE_DEAD, wasDead = person->flags & DCB_DEAD;
    if (dead == wasDead) return;
    if (dead) {
        person->hit_animation = state.animation;
        person->health = 0;
        person_Event(person, EVENT_KILLED, 0);
        return;
    }
    person_Resurrect(person);
    sim_ResetMotionState(person);
    if (person == player_Local) client_ResetLocalState();
}

void TakeSeat(const PersonState& state, PersonDcb* person) {
    int seat = SlotOf(*person);
    if (!(state.bits & STATE_SEATED)) {
        if (seat >= 0) dcb_Dismount(person, person->mounted_on);
        return;
    }
    VehicleDcb* vehicle = dcb_AsVehicle(dcb_FromHandle(state.vehicle));
    if (!vehicle || !vehicle->item)
        net_SendToServer(UnknownObjectRequest{{state.vehicle}});
    else if (person->mounted_on != vehicle || seat != state.seat)
        dcb_TakeSeat(person, vehicle, state.seat);
}

void TakeWeapon(const PersonState& state, PersonDcb* person) {
    if (person->weapon_id == state.weapon || person->mount_kind == MOUNT_GUNNER || (person->flags & DCB_DEAD)) return;
    wpn_PutInHands(person, wpn_GetDef(state.weapon));
}

// His own program moves him: he hears only where he was put, and what became of him.
void TakePlace(const PersonState& state, PersonDcb* person) {
    const VehicleDcb* carrier = dcb_AsVehicle(dcb_FromHandle(state.vehicle));
    bool known = !(state.bits & STATE_RIDES) || (carrier && carrier->item);
    if (person->place_count == state.place_count || (state.bits & STATE_SEATED) || !known) return;
    person->place_count = state.place_count;
    PersonReport report = ReportOf(state);
    report.velocity = {};
    person_TakeReport(person, report);
    person_JumpToReport(person);
    sim_ResetMotionState(person);
}

void Apply(const PersonState& state, PersonDcb* person) {
    person->flags = (person->flags & ~DCB_HIDDEN) | (state.bits & STATE_HIDDEN ? DCB_HIDDEN : 0u);
    TakeLife(state, person);
    TakeSeat(state, person);
    if (person == player_Local) return TakePlace(state, person);
    TakeWeapon(state, person);
    person->control = state.control & (SENT_CONTROLS | CONTROL_STANCE);
    PersonReport report = ReportOf(state);
    const VehicleDcb* carrier = dcb_AsVehicle(dcb_FromHandle(report.parent));
    if (report.parent != DCB_NONE && !(carrier && carrier->item)) {
        if (carrier) net_SendToServer(UnknownObjectRequest{{report.parent}});
        return;
    }
    if (state.bits & STATE_SEATED) {
        person->net_pose.yaw = report.pose.yaw;
        person->net_pose.pitch = report.pose.pitch;
        return;
    }
    bool placed = person->place_count != state.place_count;
    person->place_count = state.place_count;
    person_TakeReport(person, report);
    if (placed) person_JumpToReport(person);
}

// --- A client tells

OwnState DescribeOwn(const PersonDcb& player) {
    PersonReport report = person_Describe(player);
    OwnState state{.bits = BitsOf(report),
                   .place_count = player.place_count,
                   .control = static_cast<uint8_t>(player.control & SENT_CONTROLS),
                   .weapon = player.weapon_id,
                   .heading = Shorten(player.pose.yaw),
                   .pitch = Shorten(player.pose.pitch),
                   .axes = {player.axis_forward, player.axis_strafe, player.axis_turn, player.axis_lean},
                   .vehicle = report.parent,
                   .position = report.pose.position};
    if (SlotOf(player) >= 0) state.bits = static_cast<uint8_t>((state.bits | STATE_SEATED) & ~STATE_RIDES);
    ShortenSpeed(report.velocity, OwnState::SPEED_SHIFT, state.speed);
    server_RankObjectsFor(&player, state.watched);
    return state;
}

// --- The server hears

bool IsOnTheMap(FixedVec at) {
    constexpr Fixed EDGE = 0x40000000;
    return std::ranges::all_of(std::initializer_list<Fixed>{at.x, at.y, at.z},
                               [](Fixed axis) { return axis > -EDGE && axis < EDGE; });
}

void HoldWeapon(ServerPlayerSlot* slot, int number) {
    PersonDcb* player = slot->player;
    const WeaponDef* weapon = wpn_GetDef(number);
    if (player->weapon_id == number || player->mount_kind == MOUNT_GUNNER || player->mount_kind == MOUNT_DRIVER) return;
    WeaponSlot* held = weapon ? wpn_FindSlotByDef(weapon, slot->weapons.data()) : nullptr;
    if (weapon && !held) return;
    player->weapon = held;
    player->weapon_id = static_cast<uint8_t>(held ? number : WEAPON_NONE);
}

void Watch(ServerPlayerSlot* slot, const OwnState& state) {
    for (size_t i = 0; i < WATCHED_MOST; ++i) {
        const DCB* object = dcb_FromHandle(state.watched[i].handle);
        slot->watched[i] = {object && object->item ? state.watched[i].handle : DCB_NONE, state.watched[i].priority};
    }
}

void Follow(const OwnState& state, ServerPlayerSlot* slot) {
    PersonDcb* player = slot->player;
    Watch(slot, state);
    if ((player->flags & DCB_DEAD) || state.place_count != player->place_count) return;
    HoldWeapon(slot, state.weapon);
    player->control = (player->control & CONTROL_STANCE) | (state.control & SENT_CONTROLS);
    player->net_pose.yaw = Lengthen(state.heading);
    player->net_pose.pitch = std::clamp(Lengthen(state.pitch), -ANGLE_QUARTER, ANGLE_QUARTER);
    bool sits = SlotOf(*player) >= 0, says = state.bits & STATE_SEATED;
    if (sits && says) {
        player->axis_forward = state.axes[0];
        player->axis_strafe = state.axes[1];
        player->axis_turn = state.axes[2];
        player->axis_lean = state.axes[3];
    }
    if (sits || says) return;   // one of the two does not know yet
    PersonReport report{.pose = {state.position, player->net_pose.yaw, player->net_pose.pitch},
                        .parent = state.bits & STATE_RIDES ? state.vehicle : DCB_NONE,
                        .velocity = {state.speed[0] * (1 << OwnState::SPEED_SHIFT),
                                     state.speed[1] * (1 << OwnState::SPEED_SHIFT),
                                     state.speed[2] * (1 << OwnState::SPEED_SHIFT)},
                        .flags = FlagsOf(state.bits),
                        .runs = (state.bits & STATE_RUNS) != 0};
    const VehicleDcb* carrier = dcb_AsVehicle(dcb_FromHandle(report.parent));
    bool known = report.parent == DCB_NONE || (carrier && carrier->item);
    if (known && IsOnTheMap(state.position)) person_TakeReport(player, report);
}

}   // namespace

int person_NetSync(NetSyncRecord* record) {
    PersonDcb* person = dcb_AsPerson(record->object);
    if (record->mode == SYNC_SERVER_WRITES || record->mode == SYNC_CLIENT_WRITES) {
        if (!person) return -1;
        bool own = record->mode == SYNC_CLIENT_WRITES;
        if (own ? record->kind != SYNC_PLAYER_STATE : record->kind != SYNC_WORLD_UPDATE) return -1;
        if (own) {
            OwnState state = DescribeOwn(*person);
            net_WriteMessage(record->out, state);
        } else {
            PersonState state = Describe(*person);
            net_WriteMessage(record->out, state);
        }
        return 0;
    }
    if (record->mode == SYNC_SERVER_READS) {
        OwnState state;
        ServerPlayerSlot* slot = server_FindSlotByDcb(person);
        if (record->kind != SYNC_PLAYER_STATE || !slot || !ReadState(record->in, &state)) return -1;
        Follow(state, slot);
        return 0;
    }
    PersonState state;
    if (record->kind != SYNC_WORLD_UPDATE || !ReadState(record->in, &state)) return -1;
    if (person && person->item) Apply(state, person);
    return 0;
}
