/*
 * Keeps a tree of keys in one text file, registry.txt, and holds nothing in memory between calls.
 * Reading loads the whole file and looks up one entry. Changing goes through Update, which takes a
 * lock, loads, applies the change and saves. Keys are stored flat under their full paths, so a
 * parent is known only by being the beginning of a longer path. Normal brings paths into one form
 * first, because lookups compare them whole.
 */
#include "platform/files/keystore.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "platform/files/diskfile.h"
#include "platform/system/machine.h"
#include <algorithm>
#include <cstdlib>
#include <fcntl.h>
#include <iterator>
#include <map>
#include <pwd.h>
#include <sys/file.h>
#include <unistd.h>

// The file: a line "[key]" for each key, below it a line "name=text" for each value. Control characters, "%" and
// what would mean something at its place are written as "%" and two hexadecimal digits.

using Values = std::map<std::string, std::string, NameOrder>;
using Keys = std::map<std::string, Values, NameOrder>;

static constexpr const char* ROOTS[] = {"HKEY_CLASSES_ROOT", "HKEY_CURRENT_USER",   "HKEY_LOCAL_MACHINE",
                                        "HKEY_USERS",        "HKEY_CURRENT_CONFIG", "HKEY_DYN_DATA"};

// With "=" as special, "50%=x" becomes "50%25%3Dx". Bytes from 128 up pass unchanged, which keeps
// UTF-8 readable in the file.
static std::string Encode(std::string_view text, std::string_view special) {
    std::string out;
    for (char c : text) {
        if (static_cast<unsigned char>(c) >= 32 && c != '%' && special.find(c) == special.npos)
            out += c;
        else
            out += text_Format("%%%02X", static_cast<unsigned char>(c));
    }
    return out;
}

static std::string Decode(std::string_view text) {
    std::string out;
    for (size_t i = 0; i < text.size(); ++i) {
        // A "%" with fewer than two characters after it is kept as it stands.
        if (text[i] == '%' && i + 2 < text.size()) {
            out += static_cast<char>(std::strtol(std::string(text.substr(i + 1, 2)).c_str(), nullptr, 16));
            i += 2;
        } else {
            out += text[i];
        }
    }
    return out;
}

std::string store_Folder() {
    const char* config = std::getenv("XDG_CONFIG_HOME");
    const char* home = std::getenv("HOME");
    // HOME may be missing or empty, so the user database is asked next.
    if (!home || !*home)
        if (const passwd* user = getpwuid(getuid())) home = user->pw_dir;
    // A relative XDG_CONFIG_HOME is ignored, as it would depend on the current folder.
    std::string folder = config && *config == '/' ? config : std::string(home ? home : "") + "/.config";
    // disk_MakeFolder makes one level only, so the parent comes first.
    disk_MakeFolder(folder);
    folder += "/tarnwatch";
    disk_MakeFolder(folder);
    return folder;
}

static Keys Load() {
    Keys keys;
    Bytes file;
    // No file yet simply means an empty store.
    if (!file_ReadDiskAll(store_Folder() + "/registry.txt", &file)) return keys;
    std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
    Values* values = nullptr;
    for (size_t at = 0; at < text.size();) {
        size_t end = std::min(text.find('\n', at), text.size());
        std::string_view line = text.substr(at, end - at);
        at = end + 1;
        // The first "=" separates, since Encode hides those in names; a value may contain more of
        // them.
        size_t equals = line.find('=');
        // Encode also hides "[" in names, so a saved value can't be taken for a key. Values before
        // the first key are dropped, and of two equal names the later one wins.
        if (line.starts_with('[') && line.ends_with(']'))
            values = &keys[Decode(line.substr(1, line.size() - 2))];
        else if (values && equals != line.npos)
            (*values)[Decode(line.substr(0, equals))] = Decode(line.substr(equals + 1));
    }
    return keys;
}

static bool Save(const Keys& keys) {
    std::string text;
    for (const auto& [key, values] : keys) {
        text += '[' + Encode(key, "]") + "]\n";
        for (const auto& [name, value] : values) text += Encode(name, "=[") + '=' + Encode(value, "") + '\n';
    }
    // The file is replaced as a whole, so readers, which take no lock, find either the old state
    // or the new one.
    return disk_Replace(store_Folder() + "/registry.txt", {reinterpret_cast<const uint8_t*>(text.data()), text.size()},
                        /*ownerOnly=*/true);
}

// One program at a time changes the file.
template <typename Change> static bool Update(Change change) {
    // The lock has its own file because Save puts a new file in place of registry.txt; a lock on
    // that would stay with the old one.
    std::string path = store_Folder() + "/registry.lock";
    int lock = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock < 0) return false;
    flock(lock, LOCK_EX);
    // Loaded only after the lock is held, or a change saved by another program in between would be
    // lost.
    Keys keys = Load();
    // A change that returns false leaves the file untouched.
    bool done = change(keys) && Save(keys);
    close(lock);
    return done;
}

// Without doubled or trailing backslashes; empty when it does not name a key below a root.
static std::string Normal(std::string_view key) {
    std::string out;
    for (size_t at = 0; at <= key.size();) {
        size_t end = std::min(key.find('\\', at), key.size());
        // Empty parts are skipped, so "HKEY_USERS\\a\" becomes "HKEY_USERS\a". The letters keep
        // their case.
        if (end > at) out += (out.empty() ? "" : "\\") + std::string(key.substr(at, end - at));
        at = end + 1;
    }
    std::string root = out.substr(0, out.find('\\'));
    bool known = std::any_of(std::begin(ROOTS), std::end(ROOTS), [&](const char* r) { return name_Same(root, r); });
    // A root alone is refused, because it is no longer than its own name.
    return known && root.size() < out.size() ? out : std::string();
}

// Expects a path from Normal. For "HKEY_USERS\a\b" it enters "HKEY_USERS\a" and then the whole
// path, but not the root. Keys that exist keep their values.
static void Make(Keys& keys, const std::string& key) {
    for (size_t end = key.find('\\'); end != key.npos;) {
        end = key.find('\\', end + 1);
        keys[key.substr(0, end)];
    }
}

bool store_HasKey(std::string_view key) { return Load().contains(Normal(key)); }

bool store_MakeKey(std::string_view key) {
    std::string path = Normal(key);
    return !path.empty() && Update([&](Keys& keys) {
        Make(keys, path);
        return true;
    });
}

bool store_IsKeyPath(std::string_view key) { return !Normal(key).empty(); }

bool store_DeleteKey(std::string_view key) {
    std::string path = Normal(key), below = path + '\\';
    return !path.empty() && Update([&](Keys& keys) {
        // The backslash at the end of `below` keeps "a\bc" when "a\b" is deleted. The key itself
        // is one character shorter, so it gets a backslash before the comparison. Nothing erased
        // gives false, and nothing is saved.
        return std::erase_if(keys, [&](const auto& entry) {
                   std::string head = entry.first.substr(0, below.size());
                   if (head.size() < below.size()) head += '\\';
                   return name_Same(head, below);
               }) > 0;
    });
}

// *text changes only on success.
bool store_Read(std::string_view key, std::string_view name, std::string* text) {
    Keys keys = Load();
    auto found = keys.find(Normal(key));
    if (found == keys.end()) return false;
    auto value = found->second.find(std::string(name));
    if (value == found->second.end()) return false;
    *text = value->second;
    return true;
}

bool store_Write(std::string_view key, std::string_view name, std::string_view text) {
    std::string path = Normal(key);
    return !path.empty() && Update([&](Keys& keys) {
        Make(keys, path);
        keys[path][std::string(name)] = text;
        return true;
    });
}
