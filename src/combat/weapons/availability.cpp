#include "combat/weapons/availability.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/bytes/bytes.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/loadout.h"
#include "game/settings/settings.h"
#include "missions/missiontable.h"

static constexpr int WEAPONS = 255;

std::array<uint8_t, 255> game_WeaponAvailability = [] {
    std::array<uint8_t, 255> always;
    always.fill(1);
    return always;
}();

template <typename Take> static void ForEachState(std::string_view text, Take take) {
    ByteReader in(text.data(), text.size());
    for (std::string name = in.TextZ(); !name.empty(); name = in.TextZ())
        if (uint8_t state = in.U8(); !in.Failed()) take(name, state);
}

void game_ApplyWeaponAvailability(uint8_t* table, const uint8_t* list, std::string_view text) {
    for (int i = 0; i < WEAPONS; ++i) table[i] = list ? list[i] : 1;
    ForEachState(text, [table](const std::string& name, uint8_t state) {
        if (int weapon = wpn_FindByName(name); weapon < WEAPONS) table[weapon] = state == 0xFF ? 3 : state;
    });
}

static std::string_view MissionsText() {
    int mission = mlist_Find(game_Start.mission_file);
    return mission >= 0 ? std::string_view(mission_Table[static_cast<size_t>(mission)].available) : "";
}

void game_ChooseWeapons() {
    game_ApplyWeaponAvailability(game_WeaponAvailability.data(), /*list=*/nullptr, MissionsText());
    for (uint8_t& state : game_WeaponAvailability)
        if (state > 2) state = 1;          // the mission leaves it open
    if (!game_Role.network_game) return;   // the settings are those of hosted games
    for (const auto& [name, state] : cfg_Settings.avail_wpn) {
        int weapon = wpn_FindByName(name);
        bool asTheMissionSays = state < 0 || state > 2;
        if (weapon < WEAPONS && !asTheMissionSays)
            game_WeaponAvailability[static_cast<size_t>(weapon)] = static_cast<uint8_t>(state);
    }
}

uint16_t game_MissionClasses() {
    int classes = 0x3FF;
    ForEachState(MissionsText(), [&classes](const std::string& name, uint8_t state) {
        for (int c = FIRST_CLASS; c <= LAST_CLASS; ++c)
            if (!state && name_Same(name, CLASS_NAMES[c - FIRST_CLASS])) classes &= ~(1 << c);
    });
    return static_cast<uint16_t>(classes);
}
