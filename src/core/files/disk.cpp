/*
 * Finds files on a case-sensitive disk by names in any letter case. disk_Open resolves its path
 * first, so both functions follow the same rule.
 */
#include "core/files/disk.h"
#include <algorithm>
#include <filesystem>
#include <strings.h>

namespace fs = std::filesystem;

std::string disk_Resolve(std::string_view path) {
    std::string plain(path);
    std::replace(plain.begin(), plain.end(), '\\', '/');
    std::error_code ignored;
    if (fs::exists(plain, ignored)) return plain;
    fs::path found;
    // With only data/Maps on disk, "DATA\maps\new.txt" gives data/Maps/new.txt: a part without a
    // match stays as given.
    for (const fs::path& part : fs::path(plain)) {
        fs::path next = found / part;
        if (!fs::exists(next, ignored)) {
            fs::path best;
            for (const auto& entry : fs::directory_iterator(found.empty() ? "." : found, ignored)) {
                // A folder lists its entries in no fixed order, so the smallest matching name
                // wins.
                fs::path name = entry.path().filename();
                if (strcasecmp(name.c_str(), part.c_str()) == 0 && (best.empty() || name < best)) best = name;
            }
            if (!best.empty()) next = found / best;
        }
        found = next;
    }
    return found.string();
}

std::FILE* disk_Open(std::string_view path, const char* mode) {
    std::string real = disk_Resolve(path);
    std::error_code ignored;
    // On Linux, fopen can open a folder for reading.
    if (fs::is_directory(real, ignored)) return nullptr;
    return std::fopen(real.c_str(), mode);
}
