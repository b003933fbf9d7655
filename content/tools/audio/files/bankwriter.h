// Writes sound banks; src/audio/banks/bankfile.cpp draws the format.
#pragma once
#include "audio/banks/bank.h"
#include "core/bytes/bytes.h"

struct PlannedEntry {
    std::string name, file;
    uint8_t volume = 255;
};

struct PlannedLayer {
    std::vector<uint32_t> entries;   // a member for each
    // Both are written as 16-bit halves, so neither may exceed 65535.
    uint32_t far_metres = 0, near_metres = 0;
    uint32_t flags = LAYER_DIRECTIONAL | LAYER_FIRST_PERSON | LAYER_OUTSIDE_VIEW;
    uint32_t volume = 255, spread = 255;
    uint32_t pitch = 0x10000;
};

struct PlannedSet {
    std::string name;
    std::vector<PlannedLayer> layers;
    uint32_t pitch = 0x10000, pitch_range = 0;
    uint32_t flags = 0;
};

// Either list may be empty: the header and the section are still written, with a count of 0. The
// entries' order is also that of the file names.
struct PlannedBank {
    std::vector<PlannedEntry> entries;
    std::vector<PlannedSet> sets;
};

Bytes make_BankFile(const PlannedBank& bank);
