/*
 * Finds, makes, deletes and lists folders by old-style names, which the disk_ calls match to what
 * is on the disk. ParentPath works on the text alone; MakeFolders and DeleteTree use it to climb
 * towards the root. Lists come from disk_List, and ".." is added separately through MatchParent.
 * The std::filesystem calls that can fail take an error code, so failures come back as results.
 */
#include "vexa/files/folder.h"
#include "platform/files/diskfile.h"
#include "vexa/system/time.h"
#include <algorithm>
#include <chrono>
#include <filesystem>

static bool OneMatch(VexaText pattern, bool folder) {
    auto entries = disk_List(pattern);
    return entries.size() == 1 && entries[0].folder == folder;
}

bool VexaDir::FileExists(VexaText pattern) { return OneMatch(pattern, /*folder=*/false); }
bool VexaDir::FolderExists(VexaText pattern) { return OneMatch(pattern, /*folder=*/true); }

int VexaDir::ParentPath(VexaText path, std::string* parent) {
    // "a\b" gives "a" and "C:\x" gives "C:". A bare "x", "\x" and "C:" have no parent, which is
    // what ends the climbing in MakeFolders.
    size_t end = path.find_last_of("\\/:");
    if (end == path.npos || path.back() == ':') return -1;
    end = path.find_last_not_of("\\/", end);
    if (end == path.npos) return -1;
    *parent = path.substr(0, end + 1);
    return 0;
}

int VexaDir::MakeFolders(VexaText path) {
    if (disk_MakeFolder(path)) return 0;
    std::string parent;
    // With only "a" there, "a\b\c" fails at first, "a\b" is made, and then "a\b\c" is tried again.
    return ParentPath(path, &parent) == 0 && MakeFolders(parent) == 0 && disk_MakeFolder(path) ? 0 : -1;
}

int VexaDir::DeleteTree(VexaText path, int flags) {
    std::string real = disk_Find(path);
    real.erase(real.find_last_not_of('/') + 1);   // "link/" would name what the link leads to
    std::error_code error;
    if (real.empty() || !std::filesystem::is_directory(real, error)) return 0;
    // Without CONTENTS a folder that is not empty stays, and the result is -1. Neither call
    // follows a link: the link itself is removed.
    flags& CONTENTS ? std::filesystem::remove_all(real, error) : std::filesystem::remove(real, error);
    if (error) return -1;
    std::string above = real;
    // Climbs until a parent cannot be removed, which is the normal end and no error.
    while (flags & EMPTY_PARENTS && ParentPath(above, &above) == 0 && disk_RemoveFolder(above)) {
    }
    return 0;
}

// The ".." of the pattern's folder. False: the pattern does not match it, or there is no such folder.
static bool MatchParent(VexaText pattern, DiskEntry* parent) {
    // Without a separator, npos + 1 wraps to 0: the whole pattern is the name, and the folder is
    // ".".
    size_t name = pattern.find_last_of("\\/") + 1;
    std::string folder = name ? disk_Find(pattern.substr(0, name)) : ".";
    if (folder.empty() || !disk_Match(pattern.substr(name), "..") || !disk_Stat(folder + "/..", parent)) return false;
    parent->name = "..";
    parent->hidden = false;
    return true;
}

int VexaDir::CountEntries(VexaText pattern) {
    DiskEntry parent;
    int count = static_cast<int>(disk_List(pattern).size());
    // An empty folder lists nothing, so a match of ".." tells it, as 0, from a missing one, as -1.
    return count > 0 || MatchParent(pattern, &parent) ? count : -1;
}

std::string VexaDir::GetCurrent() {
    std::error_code error;
    // On failure the path is empty, and so is the text.
    return std::filesystem::current_path(error).string();
}

int VexaDir::SetCurrent(VexaText path) {
    std::error_code error;
    std::filesystem::current_path(disk_Find(path), error);
    return error ? -1 : 0;
}

VexaDirDate VexaDirDate::FromFileTime(int64_t milliseconds) {
    using namespace std::chrono;
    // Counts from 1970 in UTC: 90061000 ms are 90061 s, or one day and 3661 s, thus 2 January
    // 1970, 01:01:01.
    sys_seconds moment(seconds(milliseconds / 1000));
    auto day = floor<days>(moment);
    year_month_day date(day);
    hh_mm_ss time(moment - day);
    return {static_cast<uint8_t>(unsigned(date.day())),   static_cast<uint8_t>(unsigned(date.month())),
            static_cast<uint16_t>(int(date.year())),      static_cast<uint8_t>(time.hours().count()),
            static_cast<uint8_t>(time.minutes().count()), static_cast<uint8_t>(time.seconds().count()),
            static_cast<uint8_t>(milliseconds % 1000)};
}

std::string VexaDirDate::ToText() const { return VexaDateTime{month, day, year, hour, minute, second, -1}.ToText(); }

std::vector<VexaDirEntry> VexaDirList::Create(VexaText pattern, int flags) {
    std::string folder;
    if (flags & WITH_FOLDER && VexaDir::ParentPath(pattern, &folder) == 0) folder += '\\';
    std::vector<VexaDirEntry> list;
    std::vector<DiskEntry> found = disk_List(pattern);
    if (DiskEntry parent; (flags & WITH_PARENT) && MatchParent(pattern, &parent)) {
        // A name such as "!a" comes before "..", so the parent is not simply put first. The scan
        // stops at the first name that is not lower.
        auto before = [](const DiskEntry& entry) { return VexaStr::CompareNoCase(entry.name, "..") < 0; };
        found.insert(std::ranges::find_if_not(found, before), parent);
    }
    for (const DiskEntry& entry : found) {
        int attributes = (entry.folder ? VexaDirEntry::FOLDER : 0) | (entry.hidden ? VexaDirEntry::HIDDEN : 0) |
                         (entry.readOnly ? VexaDirEntry::READ_ONLY : 0);
        list.push_back({folder + entry.name, static_cast<uint32_t>(entry.size),
                        attributes ? attributes : static_cast<int>(VexaDirEntry::NORMAL),
                        VexaDirDate::FromFileTime(entry.created), VexaDirDate::FromFileTime(entry.accessed),
                        VexaDirDate::FromFileTime(entry.written)});
    }
    // Compares exact characters, so "B" comes before "a". With ANY_CASE the order of disk_List
    // stays.
    if (!(flags & ANY_CASE))
        std::sort(list.begin(), list.end(), [](const auto& a, const auto& b) { return a.name < b.name; });
    return list;
}
