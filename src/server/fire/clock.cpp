#include "server/fire/clock.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "platform/system/machine.h"
#include "server/server.h"
#include "server/slots/slots.h"

static constexpr int GRACE_PACKETS = 3;   // shots that were on their way when it stopped still count

void server_SetFireClock(ServerPlayerSlot* slot, bool on) {
    FireClock& clock = slot->fireClock;
    uint32_t start = on ? ((machine_Random32() & 0xFF) | 1) << 16 : 0;
    clock.timed = on;
    clock.start = clock.last = clock.next_allowed = start;
    clock.off_frame = on ? 0 : server_State.frame;
    pace_Begin(&clock.pace);
    clock.held_up.clear();
    if (on) clock.spawn_frame = server_State.frame;
    net_Send(ToSlot(slot), FireClockMessage{{start}});
}

void server_AdvanceFireClock(ServerPlayerSlot* slot, uint32_t time) {
    FireClock& clock = slot->fireClock;
    if (clock.timed && time >= clock.start && time >= clock.last) clock.last = time;
}

bool server_IsFireAllowed(const ServerPlayerSlot* slot, uint32_t time) {
    const FireClock& clock = slot->fireClock;
    if (clock.timed) return clock.next_allowed && clock.next_allowed < time;
    return clock.off_frame && server_State.frame - clock.off_frame <= GRACE_PACKETS * server_State.send_interval;
}
