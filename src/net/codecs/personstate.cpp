#include "net/codecs/personstate.h"
#include "combat/weapons/defs/weapondef.h"
#include "combat/weapons/slots/soldiers.h"
#include "combat/wounds/death.h"
#include "game/role.h"
#include "net/client/client.h"
#include "net/codecs/compact.h"
#include "net/codecs/personwire.h"
#include "net/messages/objects.h"
#include "net/session/send.h"
#include "world/objects/classes/classes.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/soldier/person.h"
#include <utility>

int person_SlotOf(const PersonDcb& person) {
    if (!person.mounted_on || !person.mounted_on->item || person.mount_kind == MOUNT_NONE) return -1;
    if (person.mount_kind == MOUNT_GUNNER) return SEAT_GUNNER;
    if (person.mount_kind != MOUNT_PASSENGER) return SEAT_DRIVER;
    const auto& points = person.mounted_on->item->seat_points;
    const auto* slot = std::find(points, points + SEAT_DRIVER, person.seat);
    return slot == points + SEAT_DRIVER ? -1 : static_cast<int>(slot - points);
}

namespace {

// | StateBit, 1 | place count, 1 | control word, health in bits 10 to 15, 2 | weapon, 1 | heading, 2 | pitch, 2 |
// | of the dead: animation, 2 | seated or riding: the vehicle's handle | seated: seat, 1 |
// | else: x, y, z, 3 x 2, relative to what carries them or to the update's origin | moving: speeds, 3 x 1 |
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

// --- Health: the share of their class's full one, 1 to 63; 0: the sender doesn't tell

constexpr int HEALTH_SHIFT = 10, FULL_HEALTH = 63;

uint16_t PackHealth(const PersonDcb& person) {
    int most = std::max(dcb_GetMaxHealth(&person), 1);
    int share = std::clamp<int>(person.health, 0, most) * FULL_HEALTH / most;
    return static_cast<uint16_t>(std::max(share, 1) << HEALTH_SHIFT);
}

// Whoever lives has some left.
void TakeHealth(uint16_t control, PersonDcb* person) {
    int share = control >> HEALTH_SHIFT;
    if (share == 0 || (person->flags & DCB_DEAD)) return;
    person->health = static_cast<int16_t>(std::max(dcb_GetMaxHealth(person) * share / FULL_HEALTH, 1));
}

// --- The server tells

PersonState Describe(const PersonDcb& person) {
    PersonReport report = person_Describe(person);
    PersonState state{
        .bits = person_BitsOf(report),
        .place_count = person.place_count,
        .control = static_cast<uint16_t>((person.control & (SENT_CONTROLS | CONTROL_STANCE)) | PackHealth(person)),
        .weapon = person.weapon_id,
        .heading = person_Shorten(person.pose.yaw),
        .pitch = person_Shorten(person.pose.pitch),
        .animation = static_cast<uint16_t>(person.body_state),
        .vehicle = report.parent};
    if (person.flags & DCB_HIDDEN) state.bits |= STATE_HIDDEN;
    if (person.flags & DCB_DEAD) {
        state.bits |= STATE_DEAD;
        state.heading = person_Shorten(person.body_yaw);
        if (person.flags & DCB_AIRBORNE) report.velocity = person.velocity;   // also before they have begun to fall
    }
    if (int seat = person_SlotOf(person); seat >= 0) {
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
    person_ShortenSpeed(report.velocity, PersonState::SPEED_SHIFT, state.speed);
    if (state.speed[0] || state.speed[1] || state.speed[2]) state.bits |= STATE_MOVES;
    return state;
}

// --- A client hears

PersonReport ReportOf(const PersonState& state) {
    PersonReport report{.pose = {{net_UnpackValue16(state.place[0]), net_UnpackValue16(state.place[1]),
                                  net_UnpackValue16(state.place[2])},
                                 person_Lengthen(state.heading),
                                 person_Lengthen(state.pitch)},
                        .parent = state.bits & STATE_RIDES ? state.vehicle : DCB_NONE,
                        .velocity = {state.speed[0] * (1 << PersonState::SPEED_SHIFT),
                                     state.speed[1] * (1 << PersonState::SPEED_SHIFT),
                                     state.speed[2] * (1 << PersonState::SPEED_SHIFT)},
                        .flags = person_FlagsOf(state.bits),
                        .runs = (state.bits & STATE_RUNS) != 0};
    if (report.parent == DCB_NONE) report.pose.position = report.pose.position + client_State.world_origin;
    return report;
}

// Alive, dead, or back again, when the message that said so is late or came before them.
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
    int seat = person_SlotOf(*person);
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
    bool holdsOn = (person->flags & DCB_DEAD) && state.weapon != WEAPON_NONE;   // the dead only let go
    if (person->weapon_id == state.weapon || person->mount_kind == MOUNT_GUNNER || holdsOn) return;
    wpn_PutInHands(person, wpn_GetDef(state.weapon));
}

// Their own program moves them: they hear only where they were put, and what became of them.
void TakePlace(const PersonState& state, PersonDcb* person) {
    const VehicleDcb* carrier = dcb_AsVehicle(dcb_FromHandle(state.vehicle));
    bool known = !(state.bits & STATE_RIDES) || (carrier && carrier->item);
    if (person->place_count == state.place_count || !known) return;
    person->place_count = state.place_count;
    if (state.bits & STATE_SEATED) return;   // the seat says where they are
    PersonReport report = ReportOf(state);
    FixedVec speed = std::exchange(report.velocity, {});
    person_TakeReport(person, report);
    person_JumpToReport(person);
    if (person->flags & DCB_DEAD)
        person->velocity = speed;   // who died in a seat is put beside it, and falls to where a medic finds them
    else
        sim_ResetMotionState(person);
}

void Apply(const PersonState& state, PersonDcb* person) {
    bool hidden = state.bits & STATE_HIDDEN || (person == player_Local && client_State.vanished);
    person->flags = (person->flags & ~DCB_HIDDEN) | (hidden ? DCB_HIDDEN : 0u);
    TakeLife(state, person);
    TakeSeat(state, person);
    if (person == player_Local) return TakePlace(state, person);
    TakeWeapon(state, person);
    TakeHealth(state.control, person);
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

}   // namespace

static int Write(const PersonDcb& person, const NetSyncRecord& record) {
    if (record.kind != SYNC_WORLD_UPDATE) return -1;
    PersonState state = Describe(person);
    net_WriteMessage(record.out, state);
    return 0;
}

static int Read(PersonDcb* person, const NetSyncRecord& record) {
    PersonState state;
    if (record.kind != SYNC_WORLD_UPDATE || !person_ReadState(record.in, &state)) return -1;
    if (person && person->item) Apply(state, person);
    return 0;
}

int person_NetSync(NetSyncRecord* record) {
    PersonDcb* person = dcb_AsPerson(record->object);
    switch (record->mode) {
    case SYNC_SERVER_WRITES:
        return person ? Write(*person, *record) : -1;
    case SYNC_CLIENT_READS:
        return Read(person, *record);
    case SYNC_CLIENT_WRITES:
        return person ? person_WriteOwn(*person, *record) : -1;
    case SYNC_SERVER_READS:
        return person_ReadOwn(person, *record);
    }
    return -1;
}
