// Makes missions: reads what lies beside a mark-up mission, and writes both forms.
#include "core/math/fixed.h"
#include "core/memory.h"
#include "game/settings/loadout.h"
#include "games.h"
#include "missionplan.h"
#include "missions/load/bms.h"
#include "missions/load/markup.h"
#include "missions/report.h"
#include "rooms.h"
#include "script.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemfile.h"
#include "world/terrain/data/description.h"
#include "world/terrain/terrain.h"
#include <algorithm>
#include <filesystem>
#include <optional>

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

// The file of that name beside the source, which may be missing.
static std::optional<MakeSource> Beside(const MakeSource& source, const char* extension) {
    MakeSource other = source;
    other.file.replace_extension(extension);
    other.path = std::filesystem::path(source.path).replace_extension(extension).string();
    return std::filesystem::exists(other.file) ? std::optional(other) : std::nullopt;
}

struct Equipment {
    std::string weapons, available;   // as MissionFile has them
};

// NAME.loadout has a weapon a line: what the player begins with. "never WPN_SCOUT", "armory WPN_SCOUT" and "never
// sniper" are what a match withholds. Only ".bms" missions can name them.
static Equipment ReadEquipment(const MakeSource& source) {
    std::optional<MakeSource> list = Beside(source, ".loadout");
    if (!list) return {};
    std::vector<LoadoutItem> items;
    std::string available;
    Script(*list, {}).Run([&](const std::string& word, Words& line) {
        bool never = word == "never";
        if (!never && word != "armory") return void(items.push_back({word}));
        std::string name = line.Name();
        bool isClass = std::ranges::count(CLASS_NAMES, name);
        if (!name.starts_with("WPN_") && !isClass) line.Fail("%s is neither a weapon nor a class", name.c_str());
        if (isClass && !never) line.Fail("an armory gives weapons, and %s is a class", name.c_str());
        available.append(name).append({'\0', never ? '\0' : '\2'});
    });
    if (!available.empty()) available += '\0';
    return {loadout_Pack(items), available};
}

// They stand in world/, and the mission there or in a folder of its own.
static void ReadItems(const MakeSource& source) {
    Bytes items = make_Read(make_InWorld(source, "items.def"));
    itm_ParseText({reinterpret_cast<const char*>(items.data()), items.size()}, "items.def");
}

// A route takes the first marker of a number: a second one under it would send somebody elsewhere.
static void CheckRoutes(const MakeSource& source, const MarkupMission& mission) {
    for (const MissionRoute& route : mission.routes)
        for (uint32_t i = 0; i < route.count; ++i) {
            auto stands = std::ranges::count_if(mission.objects, [&](const MarkupObject& object) {
                return object.marker && static_cast<uint32_t>(object.record.ssn) == route.points[i];
            });
            if (stands != 1)
                make_Fail(source, 0, "%d markers have the number %u, which route %d names", static_cast<int>(stands),
                          route.points[i], static_cast<int>(&route - mission.routes));
        }
}

// NAME.bms, and NAME.txt, which lists what stands where and what happens.
static void AddBinary(const MakeSource& source, const std::string& name, const MarkupMission& mission,
                      const Equipment& equipment, const MissionPlan* plan, MakeContent* content) {
    CheckRoutes(source, mission);
    MissionFile binary = markup_ToMission(mission, polytrn_GetGroundHeight);
    binary.weapons = equipment.weapons;
    binary.available = equipment.available;
    if (plan) plan->AddTo(&binary);
    content->Add(source, name + ".bms", bms_Write(binary));
    dcb_CreatePools();
    bms_Build(binary, source.path);
    rooms_KeepOffGround(source, *content);
    content->reports[name + ".txt"] = mission_Describe() + (plan ? plan->Describe() : "");
    dcb_FreePools();
}

static MarkupMission ReadMarkup(const MakeSource& source, const Bytes& text) {
    MarkupMission mission;
    if (markup_Read(text, &mission) != 0) make_Fail(source, 0, "not a mark-up mission");
    return mission;
}

// A mark-up mission is packed as it is and, under the same name, as a ".bms". Of one with scenery only the ".bms" holds
// it all.
void make_Mission(const MakeSource& source, MakeContent* content) {
    ReadItems(source);
    Bytes text = make_WindowsText(make_ReadLines(source));
    MarkupMission mission = ReadMarkup(source, text);
    std::optional<MissionPlan> plan;
    if (std::optional<MakeSource> file = Beside(source, ".plan")) plan.emplace(*file, &mission);

    LoadTerrain(source, mission.header, *content);
    AddBinary(source, source.Stem(), mission, ReadEquipment(source), plan ? &*plan : nullptr, content);
    polytrn_Free();
    if (!plan || !plan->HasScenery()) content->Add(source, source.Stem() + ".npj", text);
    if (std::optional<MakeSource> script = Beside(source, ".wac"))
        content->Add(*script, source.Stem() + ".wac",
                     make_WindowsText(plan ? plan->Resolve(*script) : make_ReadLines(*script)));
}

// What runs on the host of each game of a place: the lines that all places share, then its own.
static Bytes JoinScripts(const MakeSource& place, const MissionPlan& plan) {
    std::vector<std::string> lines = plan.Resolve(make_InWorld(place, "match.wac"));
    if (std::optional<MakeSource> own = Beside(place, ".wac"))
        for (const std::string& line : plan.Resolve(*own)) lines.push_back(line);
    return make_WindowsText(lines);
}

// A place for several game types: NAME.games makes a mission of NAME.npj for each.
static void AddGames(const MakeSource& folder, MakeContent* content) {
    auto file = [&](const std::string& name) { return make_Below(folder, name); };
    MakeSource source = file(folder.Stem() + ".npj"), texts = file(folder.Stem() + ".txt");
    ReadItems(source);
    MarkupMission place = ReadMarkup(source, make_WindowsText(make_ReadLines(source)));
    GamesOfPlace games(file(folder.Stem() + ".games"), &place);
    Equipment equipment = ReadEquipment(make_InWorld(source, "match.loadout"));
    MakeSource map = file(folder.Stem() + ".pcx.png");
    MakeContent drawn;
    drawn.folder = content->folder;
    make_OrKeep(map, &drawn, make_Picture);
    LoadTerrain(source, place.header, *content);
    for (const GamesOfPlace::Game& game : games.All()) {
        MarkupMission mission = games.Select(game, place);
        MakeSource own = file(game.name + ".plan");
        MissionPlan plan(std::filesystem::exists(own.file) ? own : file(folder.Stem() + ".plan"), &mission);
        AddBinary(source, game.name, mission, equipment, &plan, content);
        content->Add(source, game.name + ".wac", JoinScripts(source, plan));
        make_StringTable(texts, content, game.name);
        content->Add(map, game.name + ".pcx", drawn.files.at(folder.Stem() + ".pcx").data);
    }
    polytrn_Free();
}

// A mission with a folder of its own, world/NAME/, where all files have its name. docs/missions.md makes one.
void make_MissionFolder(const MakeSource& folder, MakeContent* content) {
    auto file = [&](const char* extension) { return make_Below(folder, folder.Stem() + extension); };
    auto has = [&](const char* extension) { return std::filesystem::exists(file(extension).file); };
    if (has(".games")) return AddGames(folder, content);
    make_StringTable(file(".txt"), content);
    if (has(".talk")) make_Dialogue(file(".talk"), content);
    if (has(".pcx.png")) make_OrKeep(file(".pcx.png"), content, make_Picture);
    make_Mission(file(".npj"), content);
    for (const char* cinematic : {".cin", ".end"})
        if (has(cinematic)) content->Add(file(cinematic), folder.Stem() + cinematic, make_Read(file(cinematic)));
}
