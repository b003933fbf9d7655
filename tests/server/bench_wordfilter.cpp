// One chat line against a full list.
#include "server/admin/wordfilter.h"
#include <benchmark/benchmark.h>
#include <random>

static void WordFilterLine(benchmark::State& state) {
    WordFilter filter;
    std::mt19937 dice(1);
    static constexpr const char* SYLLABLES[] = {"fum", "ble", "wort", "gri", "nok", "bog", "fin", "sno", "rk", "fud",
                                                "ge",  "ta",  "mi",   "lo",  "pe",  "sha", "cha", "tho", "vu", "zi"};
    while (filter.CountPatterns() < PatternTable::MOST - 64) {
        std::string word;
        for (int i = 0; i < 3; ++i) word += SYLLABLES[dice() % std::size(SYLLABLES)];
        filter.AddWord(word, WORD_O);
        if (dice() % 8 == 0) filter.AddExclusion(word + "s");
    }
    WordFilter_SetLimit(4);
    WordCounts counts;
    for (auto _ : state)
        benchmark::DoNotOptimize(
            filter.Check("I am going round the back of the farm, cover me from the wall there!", &counts));
    WordFilter_SetLimit(16);
}
BENCHMARK(WordFilterLine);
