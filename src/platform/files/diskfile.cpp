/*
 * Turns old-style names into real paths and does the disk work on them. Walk resolves a name part
 * by part against what is really in each folder, and the public functions build on it through
 * disk_Find, for things that must exist, or disk_PathFor, for things that may be created. An empty
 * path means failure and is checked before the system is asked to change anything. Listing reads a
 * folder with NamesIn, filters with disk_Match and fills the entries with Stat.
 */
#include "platform/files/diskfile.h"
#include "core/text/names.h"
#include "platform/files/textcode.h"
#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <memory>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

// An empty folder name means the current one. A folder that can't be opened gives an empty list,
// the same as an empty folder.
static std::vector<std::string> NamesIn(const std::string& folder) {
    std::vector<std::string> names;
    std::unique_ptr<DIR, int (*)(DIR*)> dir(opendir(folder.empty() ? "." : folder.c_str()), closedir);
    if (!dir) return names;
    while (const dirent* entry = readdir(dir.get()))
        if (std::strcmp(entry->d_name, ".") != 0 && std::strcmp(entry->d_name, "..") != 0)
            names.emplace_back(entry->d_name);
    // readdir gives no useful order. Sorting by bytes makes Walk choose the same file each time
    // when several names differ only in case.
    std::sort(names.begin(), names.end());
    return names;
}

// stat follows links, so a link whose target is gone counts as missing.
static bool Exists(const std::string& path) {
    struct stat info;
    return stat(path.c_str(), &info) == 0;
}

// Walks the name part by part. `found` becomes false at the first part that is not there.
static std::string Walk(std::string_view name, bool* found) {
    std::string text = text_IsUtf8(name) ? std::string(name) : text_AnsiToUtf8(name);
    text.resize(std::strlen(text.c_str()));   // a NUL from outside ends the name for us as it does for the system
    std::replace(text.begin(), text.end(), '\\', '/');
    *found = !text.empty();
    // The exact spelling wins, and the folders needn't be read at all.
    if (Exists(text)) return text;

    std::string path;
    for (size_t at = 0; at < text.size();) {
        size_t end = std::min(text.find('/', at), text.size());
        std::string part = text.substr(at, end - at);
        // With "Maps\A.BMS" and a disk that holds "maps/a.bms", "Maps" is replaced by "maps" and
        // then "A.BMS" by "a.bms". After the first part without a match the rest is copied as
        // written. Empty parts, from a leading or doubled slash, pass through unchanged.
        if (*found && !part.empty() && !Exists(path + part)) {
            std::vector<std::string> names = NamesIn(path);
            auto match =
                std::find_if(names.begin(), names.end(), [&](const auto& other) { return name_Same(other, part); });
            if (match != names.end())
                part = *match;
            else
                *found = false;
        }
        path += part;
        if (end < text.size()) path += '/';
        at = end + 1;
    }
    return path;
}

std::string disk_Find(std::string_view name) {
    bool found;
    std::string path = Walk(name, &found);
    return found && Exists(path) ? path : std::string();   // a link may lead nowhere
}

std::string disk_PathFor(std::string_view name) {
    bool found;
    return Walk(name, &found);
}

std::FILE* disk_Open(std::string_view name, const char* mode) {
    bool found;
    std::string path = Walk(name, &found);
    struct stat info;
    // fopen can open a folder for reading, and only the later reads would fail.
    if (found && stat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode)) return nullptr;
    // "e": what this program starts does not inherit its files.
    return path.empty() ? nullptr : std::fopen(path.c_str(), (std::string(mode) + "e").c_str());
}

// Doesn't wait: LOCK_NB makes it fail at once when the lock is taken. The lock goes when the file
// is closed.
bool disk_LockWhole(std::FILE* file, bool shared) {
    return flock(fileno(file), (shared ? LOCK_SH : LOCK_EX) | LOCK_NB) == 0;
}

bool disk_Replace(std::string_view name, std::span<const uint8_t> data, bool ownerOnly) {
    std::string path = disk_PathFor(name);
    if (path.empty()) return false;
    // A settings file that its owner keeps elsewhere and links to stays a link.
    if (std::unique_ptr<char, void (*)(void*)> real(realpath(path.c_str(), nullptr), std::free); real)
        path = real.get();
    struct stat old;
    bool existed = stat(path.c_str(), &old) == 0;
    // rename needs write permission for the folder only, so without this check a read-only file
    // would be replaced all the same.
    if (existed && (!S_ISREG(old.st_mode) || access(path.c_str(), W_OK) != 0)) return false;

    // In the same folder, since rename can't cross file systems. mkostemp replaces the six X in
    // place.
    std::string fresh = path + ".new-XXXXXX";
    int file = mkostemp(fresh.data(), O_CLOEXEC);   // readable by its owner alone
    if (file < 0) return false;
    bool good = true;
    // write may take only part of the data, so it continues from what is done. An interrupted call
    // is repeated; any other failure ends the loop.
    for (size_t done = 0; good && done < data.size();) {
        ssize_t wrote = write(file, data.data() + done, data.size() - done);
        if (wrote > 0)
            done += static_cast<size_t>(wrote);
        else
            good = wrote < 0 && errno == EINTR;
    }
    if (!ownerOnly) {
        // The mask can only be read by setting it, so it is put back at once. A new file under
        // mask 022 gets 0644; an existing one keeps its permissions.
        mode_t mask = umask(0);
        umask(mask);
        good = good && fchmod(file, existed ? old.st_mode & 0777 : 0666 & ~mask) == 0;
    }
    // Without this a power cut can leave an empty file in place of both. ./check writes thousands and needs none.
    static const bool hurry = std::getenv("TARNWATCH_HURRY") != nullptr;
    good = good && (hurry || fsync(file) == 0);
    // close stands first so that it runs even after a failure. The old file is replaced only if
    // every step before went well.
    good = close(file) == 0 && good && rename(fresh.c_str(), path.c_str()) == 0;
    if (!good) unlink(fresh.c_str());
    return good;
}

static int64_t Milliseconds(const statx_timestamp& time) { return time.tv_sec * 1000 + time.tv_nsec / 1000000; }

static bool Stat(const std::string& path, DiskEntry* entry) {
    struct statx info;
    if (statx(AT_FDCWD, path.c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &info) != 0) return false;
    entry->name = path.substr(path.rfind('/') + 1);
    entry->folder = S_ISDIR(info.stx_mode);
    entry->size = entry->folder ? 0 : info.stx_size;
    // Looks at the owner's write bit alone, not at whether this user may write.
    entry->readOnly = !(info.stx_mode & 0200);
    entry->hidden = entry->name.starts_with('.');
    entry->accessed = Milliseconds(info.stx_atime);
    entry->written = Milliseconds(info.stx_mtime);
    // Not every file system records the creation time; the time of writing then stands in for it.
    entry->created = info.stx_mask & STATX_BTIME ? Milliseconds(info.stx_btime) : entry->written;
    return true;
}

bool disk_Stat(std::string_view name, DiskEntry* entry) {
    std::string path = disk_Find(name);
    return !path.empty() && Stat(path, entry);
}

// Matches without recursion. At a mismatch it returns to the last "*" and lets it swallow one more
// character. For "*.bms" and "a.b.bms", the first point fits but "m" then meets a point, so the
// star grows until the second point fits.
bool disk_Match(std::string_view pattern, std::string_view name) {
    if (pattern == "*.*") return true;
    size_t p = 0, n = 0, star = std::string_view::npos, mark = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            mark = n;
        } else if (p < pattern.size() && (pattern[p] == '?' || name_Lower(pattern[p]) == name_Lower(name[n]))) {
            ++p, ++n;
        } else if (star != std::string_view::npos) {
            p = star + 1;
            n = ++mark;
        } else {
            return false;
        }
    }
    while (p < pattern.size() && pattern[p] == '*') ++p;
    // "name.*" also means the name without an extension.
    return p == pattern.size() || (pattern.substr(p) == ".*" && name.find('.') == std::string_view::npos);
}

std::vector<DiskEntry> disk_List(std::string_view pattern) {
    size_t slash = pattern.find_last_of("\\/");
    std::string_view last = slash == std::string_view::npos ? pattern : pattern.substr(slash + 1);
    std::string folder;
    if (slash != std::string_view::npos) {
        // The slash is passed along and comes back at the end of the path, so names can be
        // appended directly.
        folder = disk_Find(pattern.substr(0, slash + 1));
        if (folder.empty()) return {};
    }
    std::vector<DiskEntry> entries;
    for (const std::string& name : NamesIn(folder)) {
        DiskEntry entry;
        // Entries that can't be examined, such as links that lead nowhere, are left out.
        if (disk_Match(last, name) && Stat(folder + name, &entry)) entries.push_back(std::move(entry));
    }
    std::stable_sort(entries.begin(), entries.end(),
                     [](const auto& a, const auto& b) { return name_Before(a.name, b.name); });
    return entries;
}

bool disk_Delete(std::string_view name) {
    // disk_PathFor rather than disk_Find, so that a link that leads nowhere can still be deleted.
    std::string path = disk_PathFor(name);
    return !path.empty() && unlink(path.c_str()) == 0;
}

bool disk_Rename(std::string_view from, std::string_view to) {
    std::string source = disk_Find(from), target = disk_PathFor(to);
    return !source.empty() && !target.empty() && rename(source.c_str(), target.c_str()) == 0;
}

bool disk_MakeFolder(std::string_view name) {
    std::string path = disk_PathFor(name);
    struct stat info;
    // mkdir also fails when the name exists; that counts as success only if it is a folder.
    return !path.empty() &&
           (mkdir(path.c_str(), 0777) == 0 || (stat(path.c_str(), &info) == 0 && S_ISDIR(info.st_mode)));
}

bool disk_RemoveFolder(std::string_view name) {
    std::string path = disk_Find(name);
    return !path.empty() && rmdir(path.c_str()) == 0;
}

bool disk_SetReadOnly(std::string_view name, bool readOnly) {
    std::string path = disk_Find(name);
    struct stat info;
    if (path.empty() || stat(path.c_str(), &info) != 0) return false;
    // Setting clears all three write bits, clearing gives back only the owner's: 0664 becomes 0444
    // and then 0644.
    return chmod(path.c_str(), readOnly ? info.st_mode & 07555 : (info.st_mode & 07777) | 0200) == 0;
}

bool disk_SetOwnerOnly(std::string_view name) {
    std::string path = disk_Find(name);
    return !path.empty() && chmod(path.c_str(), S_IRUSR | S_IWUSR) == 0;
}

// 1500 becomes 1 second and 500000000 nanoseconds.
static timespec ToTimespec(int64_t milliseconds) { return {milliseconds / 1000, milliseconds % 1000 * 1000000}; }

bool disk_SetTimes(std::string_view name, int64_t accessed, int64_t written) {
    std::string path = disk_Find(name);
    timespec times[2] = {ToTimespec(accessed), ToTimespec(written)};
    return !path.empty() && utimensat(AT_FDCWD, path.c_str(), times, 0) == 0;
}
