#include "server/checks/latency.h"
#include "game/game.h"
#include "game/role.h"
#include "net/session/send.h"
#include "platform/system/timer.h"
#include "server/requests.h"
#include "server/senders.h"
#include "server/slots/slots.h"
#include <algorithm>

static constexpr int BREACHES_ALLOWED = 20;   // in a row
enum : int { CODE_LOW_PING = 36, CODE_HIGH_PING = 37 };

int server_GetLatency(const ServerPlayerSlot& slot) {
    int sum = 0;
    for (int i = 0; i < slot.latency.count; ++i) sum += slot.latency.samples[static_cast<size_t>(i)];
    return slot.latency.count ? sum / slot.latency.count : 0;
}

static void Judge(ServerPlayerSlot* slot, int latency) {
    LatencyRecord& record = slot->latency;
    auto isTooOften = [](int& breaches, bool breach) {
        breaches = breach ? breaches + 1 : 0;
        return breaches > BREACHES_ALLOWED;
    };
    if (isTooOften(record.too_low, game_Match.dominpingcheck && latency < game_Match.minping))
        server_PuntSlot(slot, CODE_LOW_PING, "", "minping");
    if (isTooOften(record.too_high, game_Match.domaxpingcheck && latency > game_Match.maxping))
        server_PuntSlot(slot, CODE_HIGH_PING, "", "maxping");
}

void server_OnPing(ServerPlayerSlot* slot, const PingRequest& request) {
    if (request.wants_echo)
        return net_Send(ToSlot(slot), PingMessage{{request.time, /*wants_echo=*/false}}, DELIVER_ONCE);
    int latency = slot->isHostSlot ? 0 : static_cast<int>(std::min(time_TickMs() - request.time, 60000u));
    LatencyRecord& record = slot->latency;
    record.samples[static_cast<size_t>(record.next)] = latency;
    record.next = (record.next + 1) % static_cast<int>(record.samples.size());
    record.count = std::min(record.count + 1, static_cast<int>(record.samples.size()));
    if (game_Role.network_game && !slot->isHostSlot) Judge(slot, latency);
}
