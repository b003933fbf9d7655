// Rates of a peer's connection, measured by bandwidth probes.
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

struct NetRateSampler {
    static constexpr size_t SAMPLES = 512;
    enum Total { BYTES, SECOND, THIRD, COUNT, TOTALS };

    uint32_t start = 0, elapsed = 0;   // milliseconds of the system
    std::array<uint64_t, TOTALS> totals = {};
    uint32_t shortest = 0, longest = 0;   // round trips in milliseconds
    std::vector<std::array<uint32_t, 4>> samples;

    // As of the last net_UpdateRateSample.
    std::array<uint32_t, TOTALS> per_second = {};
    uint32_t average_time = 0;   // of the shortest and the longest
};

void net_ResetRates(NetRateSampler* rates);
void net_AddRateSample(NetRateSampler* rates, uint32_t bytes, uint32_t time, uint32_t second, uint32_t third);
void net_UpdateRateSample(NetRateSampler* rates);
