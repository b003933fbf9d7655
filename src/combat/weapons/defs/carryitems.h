// What a player can carry, as the menus offer it: "weapon.def" read without its models and sounds, which only a mission
// has. An item's number is its weapon's; item 0 is "None".
#pragma once
#include "combat/weapons/defs/weapondef.h"
#include <vector>

struct CarryItem {
    WeaponDef weapon;         // only what the menus need of it
    std::string round_text;   // its ammunition, in the player's language
};
std::vector<CarryItem> wpn_ReadCarryItems();   // "None" alone when there is no file
// Whether lists of keys name the action. Those of AF_NOT_BY_KEY only if "weapon.def" has a weapon for them: the game's
// own has neither smoke nor flash grenades, but an expansion's may.
bool wpn_IsKeyListed(int command, uint32_t actionFlags);

// The first weapon that comes with this one and takes other ammunition. Null: none.
const CarryItem* wpn_FindSecondAmmo(const std::vector<CarryItem>& items, int index);
