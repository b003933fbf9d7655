// The definitions themselves, for the reader of the file. Others ask ammodef.h.
#pragma once
#include "combat/weapons/ammo/ammodef.h"
#include <vector>

extern std::vector<AmmoDef> ammo_Defs;   // never more than AMMO_MOST, so that they do not move
