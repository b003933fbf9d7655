// "weapon.def" is read as the game reads it, so that its author sees here what is wrong with it. weapons.txt lists what
// came out.
#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/log/log.h"
#include "core/memory.h"
#include "maker.h"
#include "world/models/animmap.h"
#include "world/models/models.h"

static std::string_view View(const Bytes& text) { return {reinterpret_cast<const char*>(text.data()), text.size()}; }

static int problems;

// Saved games name weapons by it.
static void CheckStatIds() {
    for (int id = 1; id < WEAPONS_MOST; ++id)
        if (const WeaponDef* weapon = wpn_GetDef(id); weapon && !weapon->name.empty())
            if (!weapon->statid || wpn_FindByStatId(weapon->statid) != weapon)
                log_Problem("%s has no \"statid\" of its own", weapon->name.c_str());
}

void make_CheckWeapons(MakeContent* content) {
    auto weapons = content->files.find("weapon.def");
    if (weapons == content->files.end()) return;
    problems = 0;
    log_SetSink([](std::string_view line) {
        ++problems;
        log_Info("%s", std::string(line).c_str());
    });
    make_WithArchive(*content, "", [&] {
        mem_Init(0, 0);
        animmap_Init();
        ammo_LoadFile("ammo.def");
        wpn_ResetTable();
        wpn_ParseText(View(weapons->second.data));
        CheckStatIds();
        content->reports["weapons.txt"] = wpn_DescribeTable();
        animmap_Shutdown();
        modelgpm_FreeAll();
    });
    log_SetSink(nullptr);
    if (problems) make_Fail({weapons->second.source, {}}, 0, "the game would complain about it, as said above");
}
