// Disk files by their old-style names: folders end in "\" or "/", letters are in any case. Every name of the
// program's data and settings passes through here; the file layer with its archives is core/files.
// Names are UTF-8 or, where they are not, Windows-1252.
// The game itself does not call disk_RemoveFolder and disk_SetReadOnly.
#pragma once
#include <cstdint>
#include <cstdio>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// The path as the system spells it. Of several that differ only in case, the exact one wins, then the first in
// order. disk_Find gives "" when nothing is there; disk_PathFor keeps the missing part as it was written, so that
// it can be created.
std::string disk_Find(std::string_view name);
std::string disk_PathFor(std::string_view name);

// The modes of fopen, "x" among them (must not exist yet); close it with fclose. Folders do not open. Null: failed.
std::FILE* disk_Open(std::string_view name, const char* mode);
// Only programs that ask are kept out. False: another one has it.
bool disk_LockWhole(std::FILE* file, bool shared = false);

// Written beside the old file and renamed over it; false leaves the old one as it was. An owner-only file is
// never readable by others, not even while it is written.
bool disk_Replace(std::string_view name, std::span<const uint8_t> data, bool ownerOnly = false);

struct DiskEntry {
    std::string name;   // without its folder
    uint64_t size = 0;
    bool folder = false, readOnly = false, hidden = false;   // hidden: begins with a point
    int64_t created = 0, accessed = 0, written = 0;          // UTC, milliseconds since 1970
};
bool disk_Stat(std::string_view name, DiskEntry* entry);
// "maps\*.bms": "*" and "?" in the last part; "*.*" matches every name. Sorted by name in any case; without "."
// and "..".
std::vector<DiskEntry> disk_List(std::string_view pattern);
bool disk_Match(std::string_view pattern, std::string_view name);

bool disk_Delete(std::string_view name);   // a file or a link, never a folder
bool disk_Rename(std::string_view from, std::string_view to);
bool disk_MakeFolder(std::string_view name);     // one level; true when it is there afterwards
bool disk_RemoveFolder(std::string_view name);   // only an empty one
bool disk_SetReadOnly(std::string_view name, bool readOnly);
bool disk_SetOwnerOnly(std::string_view name);   // others can neither read nor write it
bool disk_SetTimes(std::string_view name, int64_t accessed, int64_t written);
