// Mission scripts are packed as they are. Each is also compiled as the game compiles it, with the objects, texts,
// sounds and effects of its mission, so that its author sees here what is wrong with it.
#include "audio/mission/mission.h"
#include "combat/weapons/ammo/ammodef.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/memory/memory.h"
#include "game/text/gametext.h"
#include "maker.h"
#include "missions/load/bms.h"
#include "missions/load/markup.h"
#include "missions/wac/language/compiler.h"
#include "missions/wac/wac.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemfile.h"
#include "worldrender/particles/particles.h"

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

void make_CheckScripts(const MakeContent& content) {
    std::map<std::string, std::string> errors;   // by source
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
                if (std::string error = Compile(name); !error.empty()) errors[file.source] = error;
        ptl_Shutdown();
        snd_UnloadBanks();
        text_FreeTables();
        dcb_FreePools();
    });
    for (const auto& [source, error] : errors) make_Fail({source, {}}, 0, "%s", error.c_str());
}
