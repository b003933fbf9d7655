// The file layer: names are looked up in folders and .pff archives, with either slash and in any letter case.
//
// The search order: while the prefer-disk flag is set, and while no archive is open at all, each search folder,
// then the plain name, then the current archive, then the archives in slots 0 to 15. Otherwise the archives only.
// The first place that holds the name serves.
//
// Most loaders want file_ReadAll and a ByteReader. The operations on "the current file" serve code that reads
// a long file in pieces. Main thread only.
// The game itself does not call file_ReadAt, nor what adds search folders, takes files piece by piece or gives text
// files a handle.
#pragma once
#include "core/bytes/bytes.h"
#include <string>
#include <string_view>
#include <vector>

bool file_SetPreferDisk(bool on);   // returns the previous flag
bool file_PrefersDisk();
// While one lives, files beside the program count too: those of a loose mission, a player's own key list.
class DiskFirst {
public:
    explicit DiskFirst(bool on = true) : before_(file_SetPreferDisk(on || file_PrefersDisk())) {}
    ~DiskFirst() { file_SetPreferDisk(before_); }
    DiskFirst(const DiskFirst&) = delete;
    DiskFirst& operator=(const DiskFirst&) = delete;

private:
    bool before_;
};
void file_AddSearchFolder(std::string_view folder);
void file_ClearSearchFolders();

struct FoundFile {
    std::string name;
    bool loose;   // beside the program, not in an archive
};
// What matches "*.bms" beside the program, then in the archives by slot. A name may come several times.
std::vector<FoundFile> file_FindAll(std::string_view pattern);

bool file_ExistsAny(std::string_view name);
int file_GetSize(std::string_view name);   // -1: found nowhere
bool file_ReadAll(std::string_view name, Bytes* out);
// A tagged block for mem_Free, or null; a NUL follows the data.
void* file_Load(std::string_view name, int* size = nullptr);
int file_LoadInto(std::string_view name, void* buffer);   // the size; reads when there is a buffer
int file_ReadAt(std::string_view name, void* buffer, int offset, int count);

int file_Open(std::string_view name);   // makes it the current file; -1: found nowhere
int file_Read(void* buffer, int count);
int file_Seek(int offset, int origin);   // 0 start, 1 here, 2 end; the new position, or -1
void file_Close();                       // an archive entry stays open

// Disk files by their exact path (either slash, any letter case), no archive searched.
bool file_Exists(std::string_view path);
bool file_IsPlainFile(std::string_view path);
int file_OpenDisk(std::string_view path);
int file_ReadDisk(void* buffer, int count);
void file_CloseDisk();
bool file_ReadDiskAll(std::string_view path, Bytes* out);
// Writes beside the old file and renames over it; false leaves the old one as it was.
bool file_Replace(std::string_view path, std::span<const uint8_t> data, bool ownerOnly = false);
bool file_Replace(std::string_view path, std::string_view text, bool ownerOnly = false);
bool main_CopyFile(std::string_view from, std::string_view to);   // over an old one, with its times

// Text files with a handle. Mode 1 reads, 2 writes (created when missing). -1: it cannot be opened.
int file_OpenText(std::string_view name, int mode);
bool file_ReadLine(int handle, std::string* line);        // without its line end; false at the end
void file_WriteLine(int handle, std::string_view text);   // ends it with CR LF
void file_Close(int handle);

// Only the part after the last slash or backslash counts, and there the text from its first point on.
bool file_HasExtension(std::string_view name, std::string_view extension);          // ".npz", any case
std::string file_SetExtension(std::string_view name, std::string_view extension);   // "aip"; replaced or appended
std::string_view file_BareName(std::string_view path);
bool file_IsBareName(std::string_view name);    // no separator, no "..": what a name from outside must be
bool file_StaysInside(std::string_view path);   // where it may have folders: all below the program's own
