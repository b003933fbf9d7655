// libFuzzer's entries. FUZZ_ROW names the row, whose seeds are written to "corpus/"; without it the rows are listed.
#include "core/log/log.h"
#include "fuzz/readers.h"
#include <cstdio>
#include <cstdlib>
#include <cstring>

static const FuzzRow* chosen;

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    const char* name = std::getenv("FUZZ_ROW");
    for (const FuzzRow& row : fuzz_Rows()) {
        if (!name) std::printf("%s %d\n", row.name, row.seconds);
        if (name && std::strcmp(name, row.name) == 0) chosen = &row;
    }
    if (!chosen) std::exit(name ? EXIT_FAILURE : EXIT_SUCCESS);
    log_SetSink([](std::string_view) {});
    fuzz_SetUp();
    for (const PffFile& seed : fuzz_Seeds(*chosen)) fuzz_WriteFile("corpus/" + seed.name, seed.data);
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    fuzz_Run(*chosen, Bytes(data, data + size));
    return 0;
}
