// Request 47: a player chooses their class and their weapons, when they come in and at an armory.
#include "server/slots/loadout.h"
#include "combat/weapons/availability.h"
#include "combat/weapons/slots/slots.h"
#include "core/text/names.h"
#include "game/game.h"
#include "game/role.h"
#include "lobby/lobby.h"
#include "net/session/manager.h"
#include "server/server.h"
#include "server/setup/setup.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/persondcb.h"

static constexpr int TEAMS = 4;

static bool IsClass(int number) { return number >= FIRST_CLASS && number <= LAST_CLASS; }

uint16_t server_AllowedClasses() {
    constexpr int AS_THE_MISSION_SAYS = 2;
    uint16_t ofMission = game_MissionClasses(), classes = 0;
    for (int c = FIRST_CLASS; c <= LAST_CLASS; ++c) {
        int state = cfg_Settings.avail_class[c];
        auto bit = static_cast<uint16_t>(1 << c);
        if (state == AS_THE_MISSION_SAYS ? ofMission & bit : state) classes |= bit;
    }
    return classes;
}

static bool MayChange(const ServerPlayerSlot& slot) {
    bool plays = slot.IsInGame() && !(slot.player->flags & DCB_DEAD) && !(slot.entryFlags & ENTRY_CHOOSING);
    return !plays || (slot.entryFlags & ENTRY_FREE_LOADOUT) || server_State.start_countdown ||
           (slot.player->flags & DCB_AT_ARMORY);
}

// What every loadout brings although no list offers it. The medical pack has its own class filter.
static bool IsStandard(const WeaponDef& weapon) {
    return name_Same(weapon.name, "WPN_KNIFE") || name_Same(weapon.name, "WPN_KNIFE2") ||
           name_Same(weapon.name, "WPN_MEDPACK");
}

static bool MayCarry(const ServerPlayerSlot& slot, const WeaponDef& weapon, int characterClass) {
    static constexpr uint32_t RED = 1, BLUE = 2;
    uint32_t side = slot.team == 1 || slot.team == 3 ? BLUE : slot.team == 2 || slot.team == 4 ? RED : RED | BLUE;
    if (weapon.teamfilter && !(weapon.teamfilter & side)) return false;
    if (weapon.charfilter && !(weapon.charfilter >> (characterClass - FIRST_CLASS) & 1)) return false;
    auto index = static_cast<size_t>(wpn_IndexOfDef(&weapon));
    if ((!weapon.loadout_selectable && !IsStandard(weapon)) || index >= game_WeaponAvailability.size()) return false;
    uint8_t state = game_WeaponAvailability[index];
    return state == 2 ? (slot.player->flags & DCB_AT_ARMORY) != 0 : state != 0;
}

static std::string PackAllowed(const ServerPlayerSlot& slot, const LoadoutRequest& request, int characterClass) {
    std::vector<LoadoutItem> items;
    uint32_t handsFull = 0;   // bits of weapon classes: as in the menus, of all but grenades there is one
    for (const LoadoutEntry& entry : request.entries) {
        const WeaponDef* weapon = entry.weapon ? wpn_GetDef(entry.weapon) : nullptr;   // row 0 is no weapon
        if (!weapon || !MayCarry(slot, *weapon, characterClass)) continue;
        uint32_t hand =
            weapon->loadout_selectable && weapon->weapon_class != WC_GRENADE ? 1u << weapon->weapon_class : 0;
        if (handsFull & hand) continue;
        handsFull |= hand;
        items.push_back({weapon->name, {entry.counts[0], entry.counts[1]}, entry.counts[2]});
    }
    return loadout_Pack(items);
}

static bool MayTakeClass(const ServerPlayerSlot& slot, int asked) {
    if (asked == 0) return true;
    return IsClass(asked) && (!slot.waits.armory || server_State.start_countdown);
}

static void TakeClass(ServerPlayerSlot* slot, int characterClass) {
    server_SetClass(slot, characterClass);
    if (net_Manager.game_type == NET_ONLINE) lobby_PlayerVars.SetInt(slot->number, "PlayerType", characterClass);
    bool free = slot->entryFlags & ENTRY_FREE_LOADOUT;
    if (!free && slot->IsInGame()) slot->waits.armory = game_Match.armorytimer;
    slot->entryFlags &= static_cast<uint8_t>(~ENTRY_FREE_LOADOUT);
}

// The dead are armed when they return, and who sits at a gun keeps it.
static bool HasFreeHands(const PersonDcb& p) {
    return !(p.flags & DCB_DEAD) && p.mount_kind != MOUNT_GUNNER && p.mount_kind != MOUNT_DRIVER;
}

// A refusal is the loadout as it is.
void server_OnLoadout(ServerPlayerSlot* slot, const LoadoutRequest& request) {
    bool knownSide = request.team >= 1 && request.team <= TEAMS;
    if (!MayChange(*slot) || !MayTakeClass(*slot, request.character_class) || (game_IsTeamGame() && !knownSide))
        return server_SendLoadout(slot);
    int wanted = request.character_class ? request.character_class : static_cast<int>(slot->playerClass);
    int characterClass = loadout_PickClass(server_AllowedClasses(), wanted);
    slot->loadoutBlock = PackAllowed(*slot, request, characterClass);
    TakeClass(slot, characterClass);
    server_RearmSlot(slot);
    if (request.selected >= 0 && request.selected < WEAPON_SLOTS && HasFreeHands(*slot->player)) {
        WeaponSlot& asked = slot->weapons[static_cast<size_t>(request.selected)];
        if (asked.weapon && !(asked.weapon->flags2 & WF2_NO_SELECT)) wpn_TakeInHand(slot->player, &asked);
    }
    server_SendLoadout(slot);
}
