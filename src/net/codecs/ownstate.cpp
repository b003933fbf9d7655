// A client's own player on their way to the server, which believes where they are, what they do and hold, and whom they
// watch; never health, side or death.
#include "combat/weapons/slots/slots.h"
#include "net/codecs/personwire.h"
#include "server/checks/way.h"
#include "server/slots/slots.h"
#include "server/updates/ranking.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"

namespace {

// | StateBit, 1 | place count, 1 | control word, 1 | weapon, 1 | heading, 2 | pitch, 2 |
// | seated: axes, 4 x 1 | riding: the vehicle's handle | not seated: position | speeds, 3 x 2 |
// | four times: handle of an object that they watch | its priority, 2 |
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

// --- A client tells

OwnState DescribeOwn(const PersonDcb& player) {
    PersonReport report = person_Describe(player);
    OwnState state{.bits = person_BitsOf(report),
                   .place_count = player.place_count,
                   .control = static_cast<uint8_t>(player.control & SENT_CONTROLS),
                   .weapon = player.weapon_id,
                   .heading = person_Shorten(player.pose.yaw),
                   .pitch = person_Shorten(player.pose.pitch),
                   .axes = {player.axis_forward, player.axis_strafe, player.axis_turn, player.axis_lean},
                   .vehicle = report.parent,
                   .position = report.pose.position};
    if (person_SlotOf(player) >= 0) state.bits = static_cast<uint8_t>((state.bits | STATE_SEATED) & ~STATE_RIDES);
    person_ShortenSpeed(report.velocity, OwnState::SPEED_SHIFT, state.speed);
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
    wpn_TakeInHand(player, held);
}

void Watch(ServerPlayerSlot* slot, const OwnState& state) {
    for (size_t i = 0; i < WATCHED_MOST; ++i) {
        const DCB* object = dcb_FromHandle(state.watched[i].handle);
        slot->watched[i] = {object && object->item ? state.watched[i].handle : DCB_NONE, state.watched[i].priority};
    }
}

// Who only watches is where their camera is, and does nothing there.
void Fly(const OwnState& state, PersonDcb* watcher) {
    if (state.bits & (STATE_SEATED | STATE_RIDES) || !IsOnTheMap(state.position)) return;
    watcher->pose = {state.position, person_Lengthen(state.heading),
                     std::clamp(person_Lengthen(state.pitch), -ANGLE_QUARTER, ANGLE_QUARTER), 0};
}

// Without a report they go on like this, and their shots may begin as much farther on.
FixedVec SpeedOf(const OwnState& state) {
    static constexpr Fixed FASTEST = FIXED_ONE / 5;   // 12 m a second; a fall may be faster
    auto axis = [&](int i) { return state.speed[i] * (1 << OwnState::SPEED_SHIFT); };
    FixedVec speed = math_Shorten({axis(0), axis(1), 0}, FASTEST);
    speed.z = std::min(axis(2), FASTEST);
    return speed;
}

void Follow(const OwnState& state, ServerPlayerSlot* slot) {
    PersonDcb* player = slot->player;
    Watch(slot, state);
    if ((player->flags & DCB_DEAD) || state.place_count != player->place_count) return;
    if (slot->isSpectator) return Fly(state, player);
    if (slot->entryFlags & ENTRY_CHOOSING) return;   // they are nowhere yet
    HoldWeapon(slot, state.weapon);
    player->control = (player->control & CONTROL_STANCE) | (state.control & SENT_CONTROLS);
    player->net_pose.yaw = person_Lengthen(state.heading);
    player->net_pose.pitch = std::clamp(person_Lengthen(state.pitch), -ANGLE_QUARTER, ANGLE_QUARTER);
    bool sits = person_SlotOf(*player) >= 0, says = state.bits & STATE_SEATED;
    if (sits && says) {
        player->axis_forward = state.axes[0];
        player->axis_strafe = state.axes[1];
        player->axis_turn = state.axes[2];
        player->axis_lean = state.axes[3];
    }
    if (sits) server_BeginWay(slot);   // they go nowhere by themselves
    if (sits || says) return;          // one of the two does not know yet
    PersonReport report{.pose = {state.position, player->net_pose.yaw, player->net_pose.pitch},
                        .parent = state.bits & STATE_RIDES ? state.vehicle : DCB_NONE,
                        .velocity = SpeedOf(state),
                        .flags = person_FlagsOf(state.bits),
                        .runs = (state.bits & STATE_RUNS) != 0};
    const VehicleDcb* carrier = dcb_AsVehicle(dcb_FromHandle(report.parent));
    bool known = report.parent == DCB_NONE || (carrier && carrier->item);
    if (!known || !IsOnTheMap(state.position) || !server_TakeWay(slot, &report)) return;
    if (IsOnTheMap(report.pose.position)) person_TakeReport(player, report);
}

}   // namespace

int person_WriteOwn(const PersonDcb& player, const NetSyncRecord& record) {
    if (record.kind != SYNC_PLAYER_STATE) return -1;
    OwnState state = DescribeOwn(player);
    net_WriteMessage(record.out, state);
    return 0;
}

int person_ReadOwn(PersonDcb* player, const NetSyncRecord& record) {
    OwnState state;
    ServerPlayerSlot* slot = server_FindSlotByDcb(player);
    if (record.kind != SYNC_PLAYER_STATE || !slot || !person_ReadState(record.in, &state)) return -1;
    Follow(state, slot);
    return 0;
}
