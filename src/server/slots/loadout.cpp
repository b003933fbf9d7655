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
    slot->armourGrades = {};
    for (const LoadoutItem& item : loadout_Unpack(slot->loadoutBlock))
        if (const WeaponDef* weapon = wpn_GetDefByName(item.name); weapon && item.type > 0)
            slot->armourGrades[static_cast<uint8_t>(weapon->round_type)] = static_cast<uint8_t>(item.type);
}

void server_LoadSlotWeapons(ServerPlayerSlot* slot) {
    if (!slot->player) return;
    mainmenu_UnpackLoadout(&slot->loadoutNames, slot->loadoutBlock);
    TakeArmourGrades(slot);
    slot->ammo = {};
    wpn_ClearSlots(slot->weapons.data(), slot->player);
    wpnslots_loadall(slot->weapons.data(), slot->player, slot->loadoutNames);
}

void server_ListSlotWeapons(ServerPlayerSlot* slot) {
    slot->loadoutNames = {};
    size_t next = 0;
    for (const WeaponSlot& held : slot->weapons)
        if (held.weapon && next < slot->loadoutNames.size()) slot->loadoutNames[next++] = {true, held.weapon->name};
}

void server_ResetSlotWeapons(ServerPlayerSlot* slot) {
    for (const LoadoutWeapon& entry : slot->loadoutNames) {
        WeaponDef* weapon = entry.inUse && slot->player ? wpn_GetDefByName(entry.name) : nullptr;
        if (weapon) wpn_InitSlotForDef(slot->weapons.data(), weapon, slot->player);
    }
}

void server_RefillLoadout(ServerPlayerSlot* slot) {
    if (!slot->player) return;
    if (slot->respawnInPlace)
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
    slot->playerClass = static_cast<uint32_t>(characterClass);
    bool isUnhurt = slot->player->health > 0 && slot->player->health >= dcb_GetMaxHealth(slot->player);
    bool changes = std::exchange(slot->player->character_class, characterClass) != characterClass;
    charattr_Dress(slot->player);
    int most = dcb_GetMaxHealth(slot->player);   // classes differ
    if (isUnhurt || slot->player->health > most) slot->player->health = static_cast<int16_t>(most);
    if (changes) net_Send(Relayed(TO_REMOTE_PLAYERS), server_DescribePlayer(*slot, INFO_CLASS));
}

void server_RearmSlot(ServerPlayerSlot* slot) {
    if (!slot->player) return;
    server_LoadSlotWeapons(slot);
    server_ListSlotWeapons(slot);
    wpn_GiveLoadoutRounds(slot->weapons.data(), slot->player, slot->loadoutBlock);
}

void server_SendLoadout(ServerPlayerSlot* slot) {
    LoadoutMessage message{static_cast<int>(slot->playerClass)};
    for (const LoadoutItem& item : loadout_Unpack(slot->loadoutBlock))
        if (int weapon = wpn_FindByName(item.name); weapon != WEAPON_NONE)
            message.entries.push_back({weapon, {item.amount[0], item.amount[1], item.type}});
    net_Send(ToSlot(slot), std::move(message));
}

void server_UpdateCarriedWeights() {
    for (ServerPlayerSlot& slot : server_Slots())
        if (slot.inUse && slot.player)
            slot.player->carried_weight = wpn_GetCarriedWeight(slot.weapons.data(), slot.player);
}
