// "WEAPON" of the administration console: which weapons a player may take.
#include "combat/weapons/availability.h"
#include "combat/weapons/defs/weapondef.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/settings/settings.h"
#include "net/session/send.h"
#include "server/admin/console/commands.h"
#include "server/setup/setup.h"

static constexpr char USAGE[] = "USAGE -  WEAPON [LIST | SET] [# | ALL] [ALWAYS | NEVER | ARMORY]";
static constexpr size_t PAGE = 4095;   // characters
enum : uint8_t { NEVER, ALWAYS, FROM_ARMORY };

static bool IsListed(size_t weapon) {
    const WeaponDef* def = wpn_GetDef(static_cast<int>(weapon));
    return def && def->loadout_selectable;
}

static AdminReplies List() {
    static constexpr const char* WORDS[] = {"NEVER ", "ALWAYS", "ARMORY"};
    std::string text;
    for (size_t i = 0; i < game_WeaponAvailability.size(); ++i)
        if (IsListed(i))
            text += text_Format("%3zu.  %s\t%s\n", i, WORDS[game_WeaponAvailability[i]],
                                wpn_GetDef(static_cast<int>(i))->name.c_str());
    return {text.substr(0, PAGE)};
}

// The next mission fills the table anew, from the settings of this run.
static void Allow(size_t weapon, uint8_t state) {
    game_WeaponAvailability[weapon] = state;
    if (const WeaponDef* def = wpn_GetDef(static_cast<int>(weapon)))
        cfg_SetValue(std::string("avail_wpn_") + def->name, std::to_string(state), CfgLife::THIS_RUN);
}

AdminReplies admin_Weapon(AdminWords words) {
    if (!words.empty() && name_Same(words[0], "LIST")) return List();
    if (words.size() < 3 || !name_Same(words[0], "SET")) return {USAGE};
    uint8_t state = name_Same(words[2], "ARMORY") ? FROM_ARMORY : name_Same(words[2], "NEVER") ? NEVER : ALWAYS;
    if (name_Same(words[1], "ALL")) {
        for (size_t i = 0; i < game_WeaponAvailability.size(); ++i)
            if (IsListed(i)) Allow(i, state);
        server_SendWeaponAvailability(TO_REMOTE_PLAYERS);
        return {"OK - All weapons availbility changed."};
    }
    int number = 0;
    size_t weapon = admin_ReadNumber(words[1], &number) ? static_cast<uint8_t>(number) : game_WeaponAvailability.size();
    if (weapon >= game_WeaponAvailability.size()) return {"ERROR - Weapon Not Found."};
    Allow(weapon, state);
    server_SendWeaponAvailability(TO_REMOTE_PLAYERS);
    return {"OK - Weapon availbility changed."};
}
