// The benchmarks' main. A benchmark may start whole programs (party.h): they begin here, too.
#include "support/bench/fresh.h"
#include "support/party/party.h"
#include <benchmark/benchmark.h>

int main(int count, char** arguments) {
    party_RunMember();
    fresh_Run();
    benchmark::Initialize(&count, arguments);
    if (benchmark::ReportUnrecognizedArguments(count, arguments)) return EXIT_FAILURE;
    benchmark::RunSpecifiedBenchmarks();
}
