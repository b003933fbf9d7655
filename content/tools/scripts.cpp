// Mission scripts are packed as they are. Each is also compiled as the game compiles it, with the objects, texts,
// sounds and effects of its mission, so that its author sees here what is wrong with it.
#include "audio/mission.h"
#include "combat/weapons/ammo/ammodef.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/memory.h"
#include "game/text/gametext.h"
#include "maker.h"
#include "missions/load/bms.h"
#include "missions/load/markup.h"
#include "missions/wac/language/compiler.h"
#include "missions/wac/wac.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemfile.h"
#include "worldrender/particles/particles.h"
#include <algorithm>
#include <cstdlib>

// "game.wac" and "server.wac" have no mission of their own, and so no object to name.
static void LoadMissionOf(const std::string& script) {
    std::string binary = file_SetExtension(script, "bms"), markup = file_SetExtension(script, "npj");
    if (file_ExistsAny(binary))
        mission_LoadBms(binary, /*fromDisk=*/false);
    else if (file_ExistsAny(markup))
        missionxml_Load(markup, /*fromDisk=*/false);
    else
        wac_InitGroups();
    text_LoadMissionTable(script);
}

static std::string Compile(const std::string& script) {
    LoadMissionOf(script);
    wac_ResetProgram();
    wac_CompileFile(script);
    std::string error = wac_GetError();
    text_FreeMissionTable();
    wac_Reset();
    return error;
}

// "island.wac (12) Unknown SSN"; the file may also be one that the script runs.
[[noreturn]] static void Fail(const MakeContent& content, const std::string& error) {
    size_t line = error.find(" ("), message = error.find(") ", line);
    auto file = content.files.find(error.substr(0, line));
    std::string source = file == content.files.end() ? error.substr(0, line) : file->second.source;
    make_Fail({source, {}}, std::atoi(error.c_str() + line + 2), "%s", error.c_str() + message + 2);
}

void make_CheckScripts(const MakeContent& content) {
    auto isScript = [](const auto& entry) { return file_HasExtension(entry.first, ".wac"); };
    if (std::ranges::none_of(content.files, isScript)) return;   // nor need the definitions be whole
    std::string first;
    make_WithArchive(content, "", [&] {
        mem_Init(0, 0);
        dcb_CreatePools();
        text_LoadTables();
        snd_LoadBanks();
        ptl_LoadAll(KEY_DEFINITIONS);
        itm_LoadFile("items.def");
        ammo_LoadFile("ammo.def");
        for (const auto& [name, file] : content.files)
            if (file_HasExtension(name, ".wac"))
                if (std::string error = Compile(name); first.empty()) first = error;
        ptl_Shutdown();
        snd_UnloadBanks();
        text_FreeTables();
        dcb_FreePools();
    });
    if (!first.empty()) Fail(content, first);
}
