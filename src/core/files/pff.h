// .pff archives: many files in one, with a directory at the end.
// file_* finds their entries by name; this header is for who opens archives, lists them or writes them.
// The layout stands above the reader in pff.cpp.
// The game itself does not call pff_OpenCurrent and pff_Build.
#pragma once
#include "core/bytes/bytes.h"
#include <cstdio>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

inline constexpr int PFF_SLOTS = 16;
inline constexpr size_t PFF_NAME = 20;   // bytes of a stored name, its NUL among them

struct PffEntry {
    bool inUse;
    std::string name;
    uint32_t offset, size;
};
struct PffArchive {
    std::string path;
    std::vector<PffEntry> entries;
    std::unordered_map<std::string, size_t> byName;   // lower case, "/" between folders
    std::unique_ptr<std::FILE, int (*)(std::FILE*)> file{nullptr, std::fclose};
};

bool pff_Open(int slot, std::string_view path);   // one clear line when it is missing, cut off or damaged
void pff_Close(int slot);
PffArchive* pff_GetArchive(int slot);          // null: none, or no such slot
bool pff_OpenCurrent(std::string_view path);   // the archive searched before the slots
void pff_CloseCurrent();
void pff_CloseAll();

// For the file layer.
struct PffPlace {
    std::shared_ptr<PffArchive> archive;   // an entry can be read on after its archive was closed
    const PffEntry* entry = nullptr;       // null: found nowhere
};
bool pff_AnyOpen();
PffPlace pff_Find(std::string_view name);                          // in the current archive, then in the slots
PffPlace pff_FindFirst(std::span<const std::string_view> names);   // in the first archive that has one of them
size_t pff_Read(const PffPlace& place, size_t offset, void* buffer, size_t count);   // the bytes that were there

struct PffFile {
    std::string name;
    Bytes data;
};
Bytes pff_Build(const std::vector<PffFile>& files);   // empty, with a line, when a name is too long or stands twice
