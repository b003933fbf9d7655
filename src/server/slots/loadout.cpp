#include "server/slots/loadout.h"
#include "combat/weapons/classes/camouflage.h"
#include "combat/weapons/slots/carried.h"
#include "net/messages/combat.h"
#include "net/session/send.h"
#include "server/slots/playerlist.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/persondcb.h"
#include <utility>

// The kind of round that they chose for a weapon holds for all that fire the same ammunition.
static void TakeArmourGrades(ServerPlayerSlot* slot) {
    slot->armour_grades = {};
    for (const LoadoutItem& item : loadout_Unpack(slot->loadout_block))
        if (const WeaponDef* weapon = wpn_GetDefByName(item.name); weapon && item.type > 0)
            slot->armour_grades[static_cast<uint8_t>(weapon->round_type)] = static_cast<uint8_t>(item.type);
}

void server_LoadSlotWeapons(ServerPlayerSlot* slot) {
    if (!slot->player) return;
    mainmenu_UnpackLoadout(&slot->loadout_names, slot->loadout_block);
    TakeArmourGrades(slot);
    slot->ammo = {};
    wpn_ClearSlots(slot->weapons.data(), slot->player);
    wpnslots_loadall(slot->weapons.data(), slot->player, slot->loadout_names);
}

void server_ListSlotWeapons(ServerPlayerSlot* slot) {
    slot->loadout_names = {};
    size_t next = 0;
    for (const WeaponSlot& held : slot->weapons)
        if (held.weapon && next < slot->loadout_names.size()) slot->loadout_names[next++] = {true, held.weapon->name};
}

void server_ResetSlotWeapons(ServerPlayerSlot* slot) {
    for (const LoadoutWeapon& entry : slot->loadout_names) {
        WeaponDef* weapon = entry.inUse && slot->player ? wpn_GetDefByName(entry.name) : nullptr;
        if (weapon) wpn_InitSlotForDef(slot->weapons.data(), weapon, slot->player);
    }
}

void server_RefillLoadout(ServerPlayerSlot* slot) {
    if (!slot->player) return;
    if (slot->respawn_in_place)
        wpn_FillClips(slot->weapons.data(), slot->player);
    else
        wpn_GiveLoadoutRounds(slot->weapons.data(), slot->player, /*packedLoadout=*/{});
}

void server_ReloadSlotWeapons(ServerPlayerSlot* slot) {
    server_ResetSlotWeapons(slot);
    server_RefillLoadout(slot);
}

void server_SetClass(ServerPlayerSlot* slot, int characterClass) {
    if (!slot->player) return;
    slot->player_class = static_cast<uint32_t>(characterClass);
    bool isUnhurt = slot->player->health > 0 && slot->player->health >= dcb_GetMaxHealth(slot->player);
    bool changes = std::exchange(slot->player->character_class, characterClass) != characterClass;
    charattr_Dress(slot->player);
    if (isUnhurt) slot->player->health = static_cast<int16_t>(dcb_GetMaxHealth(slot->player));   // classes differ
    if (changes) net_Send(Relayed(TO_REMOTE_PLAYERS), server_DescribePlayer(*slot, INFO_CLASS));
}

void server_RearmSlot(ServerPlayerSlot* slot) {
    if (!slot->player) return;
    server_LoadSlotWeapons(slot);
    server_ListSlotWeapons(slot);
    wpn_GiveLoadoutRounds(slot->weapons.data(), slot->player, slot->loadout_block);
}

void server_SendLoadout(ServerPlayerSlot* slot) {
    LoadoutMessage message{static_cast<int>(slot->player_class)};
    for (const LoadoutItem& item : loadout_Unpack(slot->loadout_block))
        if (int weapon = wpn_FindByName(item.name); weapon != WEAPON_NONE)
            message.entries.push_back({weapon, {item.amount[0], item.amount[1], item.type}});
    net_Send(ToSlot(slot), std::move(message));
}

void server_UpdateCarriedWeights() {
    for (ServerPlayerSlot& slot : server_Slots())
        if (slot.in_use && slot.player)
            slot.player->carried_weight = wpn_GetCarriedWeight(slot.weapons.data(), slot.player);
}
