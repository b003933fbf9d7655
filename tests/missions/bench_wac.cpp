// One run of a program that fills the buffer, in the starter mission.
#include "missions/wac/language/compiler.h"
#include "missions/wac/program.h"
#include "missions/wac/wac.h"
#include "support/game.h"
#include <benchmark/benchmark.h>

// Times one wac_Run over a program made by compiling five typical statements in turn until at most
// 40 words of the buffer are free.
static void RunFullProgram(benchmark::State& state) {
    PlayedGame game("island.bms", 0, 0);
    std::string source;
    static constexpr const char* TYPICAL[] = {
        "IF SSNnearSSN SSN_1 SSN_10 20M AND never THEN text \"near\" END ",
        "IF SSNdead SSN_11 OR groupdead 5 ENTER V1 = V1 + 1 END ",
        "IF V1 > 3 AND V2 < V3*2 THEN inc V4 ELSEIF elapse 100000 THEN V5 = 0 END ",
        "IF SSNarea SSN_1 5 AND NOT event 3 THEN inc V6 END ",
        "DOSEQ V7 = 1 NEXT V7 = 2 NEXT V7 = 3 END ",
    };
    wac_ResetProgram();
    // The loop ends only because each compiled statement adds to the words; the margin leaves room
    // for the end mark.
    for (size_t i = 0; wac_Program.words.size() < PROGRAM_WORDS - 40; ++i)
        wac_Compile("full.wac", TYPICAL[i % std::size(TYPICAL)]);
    wac_Program.words.push_back(PROGRAM_END);
    // Compiling is done before the timing starts, so only the run is measured.
    for (auto _ : state) wac_Run(0);
    state.counters["words"] = static_cast<double>(wac_Program.words.size());
}
BENCHMARK(RunFullProgram)->Unit(benchmark::kMicrosecond);
