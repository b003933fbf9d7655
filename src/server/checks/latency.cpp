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
    for (int i = 0; i < slot.sampleCount; ++i) sum += slot.latencySamples[static_cast<size_t>(i)];
    return slot.sampleCount ? sum / slot.sampleCount : 0;
}

static void Judge(ServerPlayerSlot* slot, int latency) {
    auto isTooOften = [](int& breaches, bool breach) {
        breaches = breach ? breaches + 1 : 0;
        return breaches > BREACHES_ALLOWED;
    };
    if (isTooOften(slot->minPingCount, game_Match.dominpingcheck && latency < game_Match.minping))
        server_PuntSlot(slot, CODE_LOW_PING, "", "minping");
    if (isTooOften(slot->maxPingCount, game_Match.domaxpingcheck && latency > game_Match.maxping))
        server_PuntSlot(slot, CODE_HIGH_PING, "", "maxping");
}

void server_OnPing(ServerPlayerSlot* slot, const PingRequest& request) {
    if (request.wants_echo)
        return net_Send(ToSlot(slot), PingMessage{{request.time, /*wants_echo=*/false}}, DELIVER_ONCE);
    int latency = slot->isHostSlot ? 0 : static_cast<int>(std::min(time_TickMs() - request.time, 60000u));
    const auto most = static_cast<int>(slot->latencySamples.size());
    slot->latencySamples[static_cast<size_t>(slot->nextSample)] = latency;
    slot->nextSample = (slot->nextSample + 1) % most;
    slot->sampleCount = std::min(slot->sampleCount + 1, most);
    if (game_Role.network_game && !slot->isHostSlot) Judge(slot, latency);
}
