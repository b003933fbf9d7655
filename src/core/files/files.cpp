/*
 * Finds files on disk or in archives and reads them whole or in pieces. Find turns a name into a
 * Source, which hides where the bytes come from; whole-file readers drop theirs at once, while
 * file_Open and file_OpenDisk keep theirs as the one current file for file_Read and file_Seek.
 * Text files have handles of their own and bypass the archives. All this state is shared without a
 * lock, so it belongs to the main thread, as Find asserts.
 */
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/log/assert.h"
#include "core/memory.h"
#include "core/text/names.h"
#include "platform/files/diskfile.h"
#include "platform/system/process.h"
#include <algorithm>
#include <climits>
#include <filesystem>
#include <map>
#include <utility>

namespace fs = std::filesystem;

using FilePtr = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;
static FilePtr None() { return {nullptr, std::fclose}; }

namespace {

// One opened file, on disk or in an archive.
struct Source {
    FilePtr disk = None();
    PffPlace entry;
    size_t size = 0, at = 0;

    explicit operator bool() const { return disk || entry.entry; }
    size_t Read(void* buffer, size_t count) {
        // The inner min matters after a seek past the end: at 120 of 100 it leaves 0, where a
        // plain subtraction would wrap to a huge count.
        count = std::min(count, size - std::min(size, at));
        size_t got = disk ? std::fread(buffer, 1, count, disk.get()) : pff_Read(entry, at, buffer, count);
        at += got;
        return got;
    }
    void Seek(size_t position) {
        // pff_Read is told the position on each call, but a disk file keeps its own, so the two
        // must move together.
        at = position;
        if (disk) std::fseek(disk.get(), static_cast<long>(position), SEEK_SET);
    }
};

}   // namespace

static constexpr int CURRENT_HANDLE = 1;   // text files have higher ones

static struct {
    bool preferDisk = false;
    std::vector<std::string> folders;
    Source current;
    std::map<int, FilePtr> texts;
} files;

static Source OpenOnDisk(std::string_view path) {
    Source source;
    source.disk.reset(disk_Open(path, "rb"));
    if (!source.disk) return source;
    std::fseek(source.disk.get(), 0, SEEK_END);
    long size = std::ftell(source.disk.get());
    // Sizes and positions leave this layer as int, so a larger file counts as not opened.
    if (size < 0 || size > INT_MAX) return {};
    source.size = static_cast<size_t>(size);
    source.Seek(0);
    return source;
}

// The search order, once for all operations.
static Source Find(std::string_view name) {
    ASSERT(process_IsMainThread());
    if (name.empty()) return {};
    if (files.preferDisk || !pff_AnyOpen()) {
        for (const std::string& folder : files.folders)
            if (Source source = OpenOnDisk(folder + "/" + std::string(name))) return source;
        if (Source source = OpenOnDisk(name)) return source;
    }
    Source source;
    source.entry = pff_Find(name);
    if (source.entry.entry) source.size = source.entry.entry->size;
    return source;
}

bool file_SetPreferDisk(bool on) { return std::exchange(files.preferDisk, on); }
bool file_PrefersDisk() { return files.preferDisk; }
void file_AddSearchFolder(std::string_view folder) { files.folders.emplace_back(folder); }
void file_ClearSearchFolders() { files.folders.clear(); }

// Heeds neither the prefer-disk flag nor the search folders, so a loose file listed here may not
// be the one that Find would pick.
std::vector<FoundFile> file_FindAll(std::string_view pattern) {
    std::vector<FoundFile> found;
    for (const DiskEntry& file : disk_List(pattern))
        if (!file.folder) found.push_back({file.name, /*loose=*/true});
    for (int slot = 0; slot < PFF_SLOTS; ++slot)
        if (const PffArchive* archive = pff_GetArchive(slot))
            for (const PffEntry& entry : archive->entries)
                if (entry.inUse && disk_Match(pattern, entry.name)) found.push_back({entry.name, /*loose=*/false});
    return found;
}

bool file_ExistsAny(std::string_view name) { return static_cast<bool>(Find(name)); }

int file_GetSize(std::string_view name) {
    Source source = Find(name);
    return source ? static_cast<int>(source.size) : -1;
}

// Owns the source, so a disk file is closed on return. A short read leaves the part that came in
// the buffer and gives false; a source that was not found leaves the buffer untouched.
static bool ReadWhole(Source source, Bytes* out) {
    if (!source) return false;
    out->resize(source.size);
    out->resize(source.Read(out->data(), out->size()));
    return out->size() == source.size;
}

bool file_ReadAll(std::string_view name, Bytes* out) { return ReadWhole(Find(name), out); }

void* file_Load(std::string_view name, int* size) {
    Source source = Find(name);
    if (!source) return nullptr;
    auto* block = static_cast<char*>(mem_Alloc(source.size + 1, 4, 0, "LOADED FILE"));
    if (!block) return nullptr;
    if (source.Read(block, source.size) != source.size) return mem_Free(block);
    block[source.size] = '\0';
    // Set only on success, so the caller must test the pointer before using the size.
    if (size) *size = static_cast<int>(source.size);
    return block;
}

// A null buffer asks for the size alone; a real one must have room for that many bytes, and no NUL
// is added.
int file_LoadInto(std::string_view name, void* buffer) {
    Source source = Find(name);
    if (!source || (buffer && source.Read(buffer, source.size) != source.size)) return -1;
    return static_cast<int>(source.size);
}

int file_ReadAt(std::string_view name, void* buffer, int offset, int count) {
    Source source = Find(name);
    // A missing file gives -1 even when the range is bad; a bad range, or an offset past the end,
    // gives 0.
    if (!source) return -1;
    if (offset < 0 || count <= 0) return 0;
    source.Seek(static_cast<size_t>(offset));
    return static_cast<int>(source.Read(buffer, static_cast<size_t>(count)));
}

// A failed open leaves the former current file in place; a good one replaces it, which closes it
// if it was on disk.
int file_Open(std::string_view name) {
    Source source = Find(name);
    if (!source) return -1;
    files.current = std::move(source);
    return CURRENT_HANDLE;
}

int file_Read(void* buffer, int count) {
    return count > 0 && files.current ? static_cast<int>(files.current.Read(buffer, static_cast<size_t>(count))) : 0;
}

int file_Seek(int offset, int origin) {
    if (!files.current) return -1;
    size_t from = origin == 0 ? 0 : origin == 1 ? files.current.at : files.current.size;
    // In 64 bits the sum cannot overflow before the range test. At 40 of 100, an offset of -10
    // from here gives 30, while -50 gives -1 and moves nothing. A place past the end is allowed,
    // and reads there give 0.
    int64_t to = static_cast<int64_t>(from) + offset;
    if (to < 0 || to > INT_MAX) return -1;
    files.current.Seek(static_cast<size_t>(to));
    return static_cast<int>(to);
}

void file_Close() {
    if (files.current.disk) files.current = {};
}

// Tries to open the file, so one that may not be read counts as missing.
bool file_Exists(std::string_view path) { return FilePtr(disk_Open(path, "rb"), std::fclose) != nullptr; }

bool file_IsPlainFile(std::string_view path) {
    std::error_code ignored;
    return fs::is_regular_file(disk_Find(path), ignored);
}

int file_OpenDisk(std::string_view path) {
    Source source = OpenOnDisk(path);
    if (!source) return -1;
    files.current = std::move(source);
    return CURRENT_HANDLE;
}

// Gives 0 when the current file is an archive entry, since file_Open and file_OpenDisk share one
// place.
int file_ReadDisk(void* buffer, int count) { return files.current.disk ? file_Read(buffer, count) : 0; }
void file_CloseDisk() { file_Close(); }

bool file_ReadDiskAll(std::string_view path, Bytes* out) { return ReadWhole(OpenOnDisk(path), out); }

bool file_Replace(std::string_view path, std::span<const uint8_t> data, bool ownerOnly) {
    return disk_Replace(path, data, ownerOnly);
}

bool file_Replace(std::string_view path, std::string_view text, bool ownerOnly) {
    return file_Replace(path, std::span(reinterpret_cast<const uint8_t*>(text.data()), text.size()), ownerOnly);
}

// The times are taken first, since reading may change the access time, and set last, since writing
// sets new ones. If only the last step fails, the copy exists although the result is false.
bool main_CopyFile(std::string_view from, std::string_view to) {
    DiskEntry entry;
    Bytes data;
    return disk_Stat(from, &entry) && file_ReadDiskAll(from, &data) && file_Replace(to, data) &&
           disk_SetTimes(to, entry.accessed, entry.written);
}

int file_OpenText(std::string_view name, int mode) {
    FilePtr file(disk_Open(name, mode == 2 ? "wb" : "rb"), std::fclose);
    if (!file) return -1;
    // One above the highest open handle: with 2 and 3 open, closing 2 makes the next one 4; with
    // none open it is 2 again.
    int handle = files.texts.empty() ? CURRENT_HANDLE + 1 : files.texts.rbegin()->first + 1;
    files.texts.emplace(handle, std::move(file));
    return handle;
}

bool file_ReadLine(int handle, std::string* line) {
    line->clear();
    auto found = files.texts.find(handle);
    if (found == files.texts.end()) return false;
    // An int, so that EOF differs from the byte 255.
    int c;
    while ((c = std::fgetc(found->second.get())) != EOF && c != '\n') line->push_back(static_cast<char>(c));
    // "a\r\n\r\nb" gives "a", an empty line and "b", and only then false.
    if (c == EOF && line->empty()) return false;
    if (!line->empty() && line->back() == '\r') line->pop_back();
    return true;
}

void file_WriteLine(int handle, std::string_view text) {
    auto found = files.texts.find(handle);
    if (found == files.texts.end()) return;
    std::fwrite(text.data(), 1, text.size(), found->second.get());
    std::fwrite("\r\n", 1, 2, found->second.get());
}

void file_Close(int handle) {
    if (handle == CURRENT_HANDLE) file_Close();
    // Erasing closes the file through its FilePtr; an unknown handle does nothing.
    files.texts.erase(handle);
}

std::string_view file_BareName(std::string_view path) {
    size_t slash = path.find_last_of("/\\");
    return slash == path.npos ? path : path.substr(slash + 1);
}

// "map.v2.npz" has the extension ".v2.npz", so it does not match ".npz".
bool file_HasExtension(std::string_view name, std::string_view extension) {
    std::string_view bare = file_BareName(name);
    size_t point = bare.find('.');
    std::string_view own = point == bare.npos ? std::string_view() : bare.substr(point);
    return name_Same(own, extension);
}

std::string file_SetExtension(std::string_view name, std::string_view extension) {
    size_t folder = name.size() - file_BareName(name).size();
    // Searching behind the folders spares their points: "maps.old/a.bms" with "aip" becomes
    // "maps.old/a.aip".
    size_t point = name.find('.', folder);
    return std::string(name.substr(0, point)).append(".").append(extension);
}

// A colon could name a drive, and a NUL would end the path early in C functions. Two points are
// refused anywhere, so "a..b" fails too.
bool file_IsBareName(std::string_view name) {
    return !name.empty() && name.find_first_of("/\\:") == name.npos && name.find('\0') == name.npos && name != "." &&
           name.find("..") == name.npos;
}

// Tests each piece between separators as a bare name. An empty piece fails, which rules out "/a",
// "a//b" and "a/".
bool file_StaysInside(std::string_view path) {
    while (true) {
        size_t separator = std::min(path.find_first_of("/\\"), path.size());
        if (!file_IsBareName(path.substr(0, separator))) return false;
        if (separator == path.size()) return true;
        path.remove_prefix(separator + 1);
    }
}
