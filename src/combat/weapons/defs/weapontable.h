// The table itself, for those who fill it and describe it. Others ask weapondef.h.
#pragma once
#include "combat/weapons/defs/weapondef.h"
#include <vector>

struct WeaponTable {
    std::array<WeaponDef, WEAPONS_MOST> rows;
    std::vector<std::string> classes;   // of ammunition, by number; 0 is none
};
extern WeaponTable wpn_Table;

// Gives a weapon the actions that its block left out, each with its state's own function.
void wpn_FinishQuietly(WeaponDef* weapon);
