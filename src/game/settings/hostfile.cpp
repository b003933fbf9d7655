#include "game/settings/hostfile.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "core/text/names.h"

static bool ReadMission(std::string_view value, HostFile* file) {
    bool quoted = value.size() > 2 && value.front() == '"' && value.back() == '"';
    if (quoted) file->missions.emplace_back(value.substr(1, value.size() - 2));
    return quoted;
}

// It may begin as a copy of "game.cfg", whose older versions had the tips, too.
static bool IsNoneOfItsOwn(std::string_view key) {
    return name_Same(key, "version") || name_Same(key, "tips_seen") || name_Same(key, "tips_known");
}

bool host_ReadFile(const std::string& path, HostFile* file, std::string* problem) {
    *file = {};
    Bytes data;
    if (!file_ReadDiskAll(path, &data)) {
        *problem = "it cannot be read";
        return false;
    }
    std::string_view text{reinterpret_cast<const char*>(data.data()), data.size()};
    bool sound = cfg_ForEachLine(text, [&](int number, std::string_view key, std::string_view value) {
        AssignResult result = ASSIGNED;
        if (name_Same(key, "mission"))
            result = ReadMission(value, file) ? ASSIGNED : UNREADABLE_VALUE;
        else if (!IsNoneOfItsOwn(key))
            result = cfg_Assign(&file->settings, key, value), file->values.emplace_back(key, value);
        if (result == ASSIGNED) return true;
        *problem = text_Format("line %d: \"%s\" %s", number, text_Printable(key.substr(0, 40)).c_str(),
                               result == UNKNOWN_KEY ? "is no setting" : "has no readable value");
        return false;
    });
    if (sound && file->missions.empty()) *problem = "it names no mission";
    return sound && !file->missions.empty();
}

void host_ApplyFile(const HostFile& file) {
    for (const auto& [key, value] : file.values) cfg_SetValue(key, value, CfgLife::THIS_RUN);
}
