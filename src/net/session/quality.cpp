#include "net/session/quality.h"
#include "game/game.h"
#include "game/role.h"
#include "game/state.h"
#include "game/ticks.h"
#include "lobby/client.h"
#include "net/client/client.h"
#include "net/session/manager.h"
#include "platform/system/timer.h"
#include "server/checks/latency.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include <algorithm>
#include <numeric>
#include <utility>

NetQualityMeter net_Quality;
NetIcon net_Icon;

static struct {
    std::array<int, 10> latencies = {};   // milliseconds
    int count = 0, next = 0;
    int problems = 0;   // since they were last read
} line;                 // the client's

void net_AddClientLatency(int milliseconds) {
    line.latencies[static_cast<size_t>(line.next)] = milliseconds;
    line.next = (line.next + 1) % static_cast<int>(line.latencies.size());
    line.count = std::min(line.count + 1, static_cast<int>(line.latencies.size()));
}

void net_CountClientProblem() { ++line.problems; }

void net_ResetQualityMeter() {
    int kept = net_Quality.override_value;
    net_Quality = {.override_value = kept};
    line = {};
}

// --- The meter

struct Readings {
    int latency = 0;   // milliseconds
    float problems = 0;
    bool any = true;
};

// Of those who have been in the game for a while: loading makes everybody slow.
static Readings ReadServer() {
    static constexpr int SETTLED = 30 * TICKS_PER_SECOND;
    int players = 0, latency = 0, problems = 0;
    for (ServerPlayerSlot& slot : server_Slots()) {
        if (!slot.inUse || slot.isHostSlot || slot.framesAlive < SETTLED) continue;
        ++players;
        latency += server_GetLatency(slot);
        problems += std::exchange(slot.lineProblems, 0);
    }
    if (!players) return {.any = false};
    return {latency / players, static_cast<float>(problems) / static_cast<float>(players)};
}

static Readings ReadClient() {
    int sum = std::accumulate(line.latencies.begin(), line.latencies.end(), 0);
    return {line.count ? sum / line.count : 0, static_cast<float>(std::exchange(line.problems, 0))};
}

static void Measure(NetQualitySide* side, const Readings& readings) {
    static constexpr int LATENCY_MOST = 900;   // milliseconds
    std::array<int, NetQualitySide::MEASURES> sample = {
        std::clamp(256 - 16 * std::min(state_FrameStatistics().rate, 16), 1, 255),
        std::max(std::min(readings.latency, LATENCY_MOST) * 255 / LATENCY_MOST, 1),
        std::max(static_cast<int>(std::min(readings.problems, 2.0f) * 255 * 0.5f), 1)};
    if (!readings.any) sample[NetQualitySide::LATENCY] = sample[NetQualitySide::PROBLEMS] = 0;
    side->next = (side->next + 1) % NetQualitySide::SAMPLES;
    for (size_t i = 0; i < sample.size(); ++i) {
        auto& ring = side->ring[i];
        ring[static_cast<size_t>(side->next)] = sample[i];
        side->averages[i] = std::accumulate(ring.begin(), ring.end(), 0) / NetQualitySide::SAMPLES;
    }
    side->value = *std::ranges::max_element(side->averages);
}

void net_UpdateQuality() {
    NetQualityMeter& meter = net_Quality;
    bool counts = game_Role.host ? server_State.start_countdown : client_State.waits.start_countdown;
    bool plays = !game_Session.game_over && !counts;
    if (game_Role.host && plays)
        Measure(&meter.server, ReadServer());
    else
        meter.server = {};
    if (game_Role.client && !game_Role.host && plays)
        Measure(&meter.client, ReadClient());
    else
        meter.client = {};
    meter.value = meter.override_value >= 0 ? meter.override_value : std::max(meter.server.value, meter.client.value);
    meter.level = meter.value < 1     ? QUALITY_UNKNOWN
                  : meter.value < 85  ? QUALITY_GOOD
                  : meter.value < 170 ? QUALITY_FAIR
                                      : QUALITY_POOR;
}

// --- The icons

static constexpr int FLASH_TICKS = 155, FLASH_FADES = 31, BLINK_TICKS = 10;
static constexpr uint32_t QUIET_MS = 10000;

void net_ResetNetIcon() { net_Icon = {}; }
void net_SetNetIconLevel(int level) { net_Icon.level = std::clamp(level, 0, 4); }

static bool IsQuiet() { return net_Icon.quiet_until && static_cast<int32_t>(net_Icon.quiet_until - time_TickMs()) > 0; }

void net_ReportNetProblem(NetProblem problem) {
    if (problem == PROBLEMS_FORGOTTEN) {
        net_Icon.problems = net_Icon.problem_ticks = net_Icon.problem_alpha = 0;
        net_Icon.quiet_until = std::max(time_TickMs() + QUIET_MS, 1u);
    } else if (!IsQuiet()) {
        net_Icon.problems |= problem;
        net_Icon.problem_ticks = FLASH_TICKS;
    }
}

static void Blink(int* ticks, bool* on) {
    if (++*ticks < BLINK_TICKS) return;
    *ticks = 0;
    *on = !*on;
}

static int Towards(int alpha, int step) { return std::clamp(alpha + step, 0, 255); }

void net_FadeNetIcon() {
    NetIcon& icon = net_Icon;
    for (int i = 0; i < 3; ++i) {
        int& alpha = icon.level_alphas[static_cast<size_t>(i)];
        alpha = Towards(alpha, icon.level == i + 1 ? 4 : -4);
    }
    if (icon.problem_ticks && --icon.problem_ticks) {
        icon.problem_alpha = Towards(icon.problem_alpha, icon.problem_ticks <= FLASH_FADES ? -10 : 64);
        Blink(&icon.blink_ticks, &icon.blink);
    } else {
        icon.problems = icon.problem_alpha = 0;
    }
    if (net_Manager.game_type != NET_ONLINE) {
        icon.lobby_alpha = 0;
    } else if (lobby_IsValidated()) {
        icon.lobby_alpha = Towards(icon.lobby_alpha, -10);
    } else {
        icon.lobby_alpha = 255;
        Blink(&icon.lobby_ticks, &icon.lobby_blink);
    }
}
