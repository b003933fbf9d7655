// libFuzzer's entries. FUZZ_ROW names the row, whose seeds are written to "corpus/"; without it the rows are listed.
// A fuzzer gets far with many short inputs: long seeds come in pieces, and the large files stay away where there are
// smaller ones.
#include "core/log/log.h"
#include "fuzz/readers.h"
#include <algorithm>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>

static const FuzzRow* chosen;

// The coverage counters. The compiler declares these names itself wherever it counts, so it does not count here.
extern "C" uint8_t __start___sancov_cntrs[], __stop___sancov_cntrs[];
extern "C" void __sanitizer_set_death_callback(void (*callback)());

// libFuzzer would take its first input for the one that fails here.
static void LeaveFuzzer() {
    __sanitizer_set_death_callback(nullptr);
    std::signal(SIGABRT, SIG_DFL);
}

static void WriteSeeds() {
    if (chosen->piece) {
        uint32_t number = 0;
        for (Bytes piece; !(piece = chosen->piece(number)).empty(); ++number)
            fuzz_WriteFile("corpus/piece" + std::to_string(number), piece);
        return;
    }
    static constexpr size_t LARGE = 65536;
    std::vector<PffFile> seeds = fuzz_Seeds(*chosen);
    auto size = [](const PffFile& seed) { return seed.data.size(); };
    size_t smallest = std::ranges::min(seeds, {}, size).data.size();
    for (const PffFile& seed : seeds)
        if (seed.data.size() <= std::max(smallest, LARGE)) fuzz_WriteFile("corpus/" + seed.name, seed.data);
}

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    const char* name = std::getenv("FUZZ_ROW");
    for (const FuzzRow& row : fuzz_Rows()) {
        if (!name) std::printf("%s %d\n", row.name, row.seconds);
        if (name && std::strcmp(name, row.name) == 0) chosen = &row;
    }
    if (!chosen) std::exit(name ? EXIT_FAILURE : EXIT_SUCCESS);
    log_SetSink([](std::string_view) {});
    fuzz_SetUp();
    WriteSeeds();
    fuzz_KeepGames(*chosen, {__start___sancov_cntrs, __stop___sancov_cntrs}, LeaveFuzzer);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const Bytes bytes(data, data + size);
    fuzz_ShareInput(bytes);
    fuzz_Run(*chosen, bytes);
    return 0;
}
