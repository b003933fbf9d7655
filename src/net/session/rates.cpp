#include "net/session/rates.h"
#include "platform/system/timer.h"
#include <algorithm>

void net_ResetRates(NetRateSampler* rates) {
    *rates = {};
    rates->start = time_TickMs();
}

void net_AddRateSample(NetRateSampler* rates, uint32_t bytes, uint32_t time, uint32_t second, uint32_t third) {
    if (rates->samples.size() < NetRateSampler::SAMPLES) rates->samples.push_back({bytes, time, second, third});
    const uint32_t values[] = {bytes, second, third, 1};
    for (size_t i = 0; i < std::size(values); ++i) rates->totals[i] += values[i];
    bool first = rates->totals[NetRateSampler::COUNT] == 1;
    rates->shortest = first ? time : std::min(rates->shortest, time);
    rates->longest = std::max(rates->longest, time);
}

void net_UpdateRateSample(NetRateSampler* rates) {
    rates->elapsed = time_TickMs() - rates->start;
    bool measured = rates->elapsed && rates->totals[NetRateSampler::COUNT];
    for (size_t i = 0; i < rates->totals.size(); ++i)
        rates->per_second[i] = measured ? static_cast<uint32_t>(rates->totals[i] * 1000 / rates->elapsed) : 0;
    rates->average_time = measured ? (rates->shortest + rates->longest) / 2 : 0;
}
