#include "combat/weapons/availability.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/bytes/bytes.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/settings.h"
#include "missions/missiontable.h"

static constexpr int WEAPONS = 255;

std::array<uint8_t, 255> game_WeaponAvailability = [] {
    std::array<uint8_t, 255> always;
    always.fill(1);
    return always;
}();

void game_ApplyWeaponAvailability(uint8_t* table, const uint8_t* list, std::string_view text) {
    for (int i = 0; i < WEAPONS; ++i) table[i] = list ? list[i] : 1;
    ByteReader in(text.data(), text.size());
    for (std::string name = in.TextZ(); !name.empty(); name = in.TextZ()) {
        uint8_t state = in.U8();
        int weapon = wpn_FindByName(name);
        if (weapon < WEAPONS && !in.Failed()) table[weapon] = state == 0xFF ? 3 : state;
    }
}

void game_ChooseWeapons() {
    int mission = mlist_Find(game_Start.mission_file);
    const std::string& wanted = mission >= 0 ? mission_Table[static_cast<size_t>(mission)].available : std::string();
    game_ApplyWeaponAvailability(game_WeaponAvailability.data(), /*list=*/nullptr, wanted);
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
