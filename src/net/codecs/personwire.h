// What the two records of a person have in common: their own program's, and the server's. Only for personstate.cpp and
// ownstate.cpp.
#pragma once
#include "net/codecs/replication.h"
#include "net/messages/message.h"
#include "world/sim/soldier/remote.h"
#include <algorithm>
#include <limits>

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

inline constexpr uint32_t SENT_CONTROLS = CONTROL_DIRECTION | CONTROL_MOVE | CONTROL_FREE_LOOK | CONTROL_JUMP |
                                          CONTROL_LEAN_LEFT | CONTROL_LEAN_RIGHT;   // in a vehicle its own bits

inline uint16_t person_Shorten(Angle angle) {
    return static_cast<uint16_t>(static_cast<uint32_t>(angle + 0x8000) >> 16);
}
inline Angle person_Lengthen(uint16_t angle) { return static_cast<Angle>(static_cast<uint32_t>(angle) << 16); }

template <typename State> bool person_ReadState(ByteReader* in, State* state) {
    size_t left = in->Left();
    *state = net_ReadMessage<State>(in);
    if (left < state->Size()) in->Fail();
    return !in->Failed();
}

inline uint8_t person_BitsOf(const PersonReport& report) {
    return static_cast<uint8_t>((report.flags & DCB_AIRBORNE ? STATE_AIRBORNE : 0) |
                                (report.flags & DCB_IN_WATER ? STATE_IN_WATER : 0) | (report.runs ? STATE_RUNS : 0) |
                                (report.parent != DCB_NONE ? STATE_RIDES : 0));
}

inline uint32_t person_FlagsOf(uint8_t bits) {
    return (bits & STATE_AIRBORNE ? DCB_AIRBORNE : 0u) | (bits & STATE_IN_WATER ? DCB_IN_WATER : 0u);
}

template <typename Axis> void person_ShortenSpeed(FixedVec speed, int shift, Axis (&out)[3]) {
    constexpr int MOST = std::numeric_limits<Axis>::max();
    Fixed axes[] = {speed.x, speed.y, speed.z};
    for (int i = 0; i < 3; ++i) out[i] = static_cast<Axis>(std::clamp(axes[i] / (1 << shift), -MOST, MOST));
}

int person_SlotOf(const PersonDcb& person);   // the occupant slot of their seat; -1: they have none

int person_WriteOwn(const PersonDcb& player, const NetSyncRecord& record);   // a client, of its own player
int person_ReadOwn(PersonDcb* player, const NetSyncRecord& record);          // the server
