#include "core/math/fixed.h"
#include "core/memory/memory.h"
#include "game/settings/loadout.h"
#include "maker.h"
#include "missions/load/bms.h"
#include "missions/load/markup.h"
#include "missions/report.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemfile.h"
#include "world/terrain/data/description.h"
#include "world/terrain/terrain.h"
#include <filesystem>

// Mark-up missions measure heights from the ground, ".bms" files from the sea. So the terrain, which is made already,
// is loaded as the game does it.
static void LoadTerrain(const MakeSource& source, const MissionHeader& header, const MakeContent& content) {
    bool loaded = false;
    make_WithArchive(content, "terrain/", [&] {
        mem_Init(0, 0);
        math_Init();
        loaded = polytrn_LoadDescription(header.terrain, header.environment);
        if (loaded) polytrn_Start(0, {}, true);
    });
    if (!loaded) make_Fail(source, 0, "its terrain \"%s\" does not load", header.terrain);
}

// What the player begins with: NAME.loadout has a weapon a line. Only ".bms" missions can name them.
static std::string ReadWeapons(const MakeSource& source) {
    std::filesystem::path file = source.file;
    file.replace_extension(".loadout");
    if (!std::filesystem::exists(file)) return {};
    std::vector<LoadoutItem> items;
    for (const std::string& name : make_ReadLines({source.path, file}))
        if (!name.empty()) items.push_back({name});
    return loadout_Pack(items);
}

// A mark-up mission is packed as it is and, under the same name, as a ".bms". NAME.txt lists what stands where.
void make_Mission(const MakeSource& source, MakeContent* content) {
    Bytes items = make_Read({"world/items.def", source.file.parent_path() / "items.def"});
    itm_ParseText({reinterpret_cast<const char*>(items.data()), items.size()}, "items.def");

    Bytes text = make_WindowsText(make_ReadLines(source));
    MarkupMission mission;
    if (markup_Read(text, &mission) != 0) make_Fail(source, 0, "not a mark-up mission");
    LoadTerrain(source, mission.header, *content);
    MissionFile binary = markup_ToMission(mission, polytrn_GetGroundHeight);
    polytrn_Free();
    binary.weapons = ReadWeapons(source);
    content->Add(source, source.Stem() + ".bms", bms_Write(binary));
    content->Add(source, source.Stem() + ".npj", text);

    dcb_CreatePools();
    bms_Build(binary, source.path);
    content->reports[source.Stem() + ".txt"] = mission_Describe();
    dcb_FreePools();
}
