// .pff archives: many files in one, with a directory at the end.
// file_* finds their entries by name; this header is for who opens archives, lists them or writes them.
// The layout stands above the reader in pff.cpp.
#pragma once
#include "core/bytes/bytes.h"
#include <string>
#include <string_view>
#include <vector>

inline constexpr int PFF_SLOTS = 16;

struct PffEntry {
    bool inUse;
    std::string name;     // at most 15 characters when stored
    uint32_t offset, size;
};
struct PffArchive {
    std::string path;
    std::vector<PffEntry> entries;
    void* file;
};

bool pff_Open(int slot, std::string_view path);        // one clear line when it is cut off or damaged
void pff_Close(int slot);
PffArchive* pff_GetArchive(int slot);                  // null: none, or no such slot
bool pff_OpenCurrent(std::string_view path);           // the archive searched before the slots
void pff_CloseCurrent();
void pff_CloseAll();

struct PffFile {
    std::string name;
    Bytes data;
};
Bytes pff_Build(const std::vector<PffFile>& files);    // empty when a name is too long or stands twice
