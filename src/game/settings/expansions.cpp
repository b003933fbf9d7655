#include "game/settings/expansions.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "game/game.h"
#include "platform/files/diskfile.h"

static constexpr const char* ARCHIVE = "tarnwatch.pff";
enum ArchiveSlot { SLOT_EXPANSION, SLOT_GAME };   // searched in this order

static std::string Folder(std::string_view name) { return "expansion/" + std::string(name) + "/"; }

static Expansion Read(const std::string& folder) {
    Bytes data;
    file_ReadDiskAll(Folder(folder) + "info.txt", &data);
    std::string text(data.begin(), data.end());
    std::erase(text, '\r');
    size_t end = std::min(text.find('\n'), text.size());
    std::string name = text.substr(0, end);
    return {folder, name.empty() ? folder : name, text.substr(std::min(end + 1, text.size()))};
}

std::vector<Expansion> exp_List() {
    std::vector<Expansion> found;
    for (const DiskEntry& entry : disk_List("expansion/*"))
        if (entry.folder && file_Exists(Folder(entry.name) + entry.name + ".pff")) found.push_back(Read(entry.name));
    return found;
}

void exp_Choose(std::string_view folder) { cfg_Settings.expansion = file_IsBareName(folder) ? folder : ""; }

bool exp_OpenArchives() {
    pff_Close(SLOT_EXPANSION);
    pff_Close(SLOT_GAME);
    std::string& chosen = cfg_Settings.expansion;
    if (!chosen.empty() && !(file_IsBareName(chosen) && pff_Open(SLOT_EXPANSION, Folder(chosen) + chosen + ".pff"))) {
        log_Problem("The expansion \"%s\" cannot be played", text_Printable(chosen).c_str());
        chosen.clear();
    }
    game_Start.expansion = chosen;
    game_Facts.expansion_name = chosen.empty() ? "" : Read(chosen).name;
    return pff_Open(SLOT_GAME, ARCHIVE);
}
