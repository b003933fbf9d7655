// What the rows of the fuzzer share: the content, the pools, and the seeds.
#include "core/files/files.h"
#include "core/math/fixed.h"
#include "fuzz/readers.h"
#include "support/places.h"
#include "support/support.h"
#include "vexa/text/str.h"
#include "world/objects/dcb/pools.h"
#include <filesystem>
#include <fstream>

void fuzz_SetUp() {
    math_Init();
    test_UseContent();
    dcb_CreatePools();
}

bool fuzz_WithGame(const std::function<bool()>& play) {
    file_SetPreferDisk(false);
    bool played = play();
    pff_CloseAll();
    fuzz_SetUp();
    return played;
}

std::vector<PffFile> fuzz_Seeds(const FuzzRow& row) {
    if (row.seed) return {{"seed", row.seed()}};
    std::vector<PffFile> seeds;
    for (const PffEntry& entry : pff_GetArchive(0)->entries) {
        if (!VexaStr::MatchNoCase(entry.name, row.files)) continue;
        seeds.push_back({entry.name, {}});
        file_ReadAll(entry.name, &seeds.back().data);
    }
    return seeds;
}

// file_Replace, and writing over a file, would wait for the disk.
void fuzz_WriteFile(const std::string& name, const Bytes& bytes) {
    std::filesystem::remove(name);
    std::ofstream(name, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
}

bool fuzz_Run(const FuzzRow& row, const Bytes& bytes) {
    std::string file = row.files;
    if (file.starts_with('*')) file.replace(0, 1, "input");
    if (!file.empty()) fuzz_WriteFile(file, bytes);
    bool before = file_SetPreferDisk(true);
    bool accepted = row.read({bytes, file});
    file_SetPreferDisk(before);
    if (!file.empty()) std::filesystem::remove(file);
    return accepted;
}
