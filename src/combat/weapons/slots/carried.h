// What a loadout comes to in a player's hands: their rounds and the weight of it all. Server and client reckon alike.
#pragma once
#include "core/math/fixed.h"
#include <string_view>

struct DCB;
struct WeaponDef;
struct WeaponSlot;

const WeaponDef* wpn_FindOtherAmmoVariant(const WeaponDef* weapon);   // the first that comes with it; null: none

// The start rounds of their class, in place of which stand the clips that the loadout asks for; then full clips.
void wpn_GiveLoadoutRounds(WeaponSlot* slots, DCB* owner, std::string_view packedLoadout);

Fixed wpn_GetCarriedWeight(const WeaponSlot* slots, const DCB* owner);
