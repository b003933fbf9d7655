// The player in a saved game. Word k of their record stands at byte 4 k:
//
//      0  handle of their object               19  scope up; binoculars up; night vision on
//      4  number of the selected slot        22  night vision's gain; the sights' dot; elevation
//      5  slot to come back to after a       25  categories fired; blocked
//         quick switch; 6 its own slot      357  number of their goals; the one passed over; up to 128 goals
//      7  slot in their hands, counted from 1 488  the goal that the HUD points to
//                                             523  the loadout text that an armory shows, 2048 bytes; older files: none
//                                            1035  the difficulty, counted from 1; older files: 0, which is Normal
//
// 0 is no slot. All else is zero: it is made anew.
#include "combat/player/player.h"
#include "combat/player/aim/goals.h"
#include "combat/player/hands/zoom.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/states.h"
#include "game/game.h"
#include "missions/save/objects.h"
#include "missions/save/sections.h"
#include "server/slots/loadout.h"
#include "server/slots/slots.h"
#include <algorithm>

static constexpr size_t GOALS_MOST = 128;
static constexpr size_t HAND_AT = 4 * 7, OPTICS_AT = 4 * 19, GOALS_AT = 4 * 357, SELECTED_GOAL_AT = 4 * 488;
static constexpr size_t LOADOUT_AT = 4 * 523, DIFFICULTY_AT = 4 * 1035;

static int32_t NumberOf(const WeaponSlot* slot) {
    const WeaponSlot* slots = player_State.slots;
    return slot >= slots && slot < slots + WEAPON_SLOTS ? static_cast<int32_t>(slot - slots) : 0;
}

static void Slot(FieldWriter& at, size_t offset, const WeaponSlot* slot) { at.Number(offset, NumberOf(slot)); }
static void Slot(FieldReader& at, size_t offset, WeaponSlot*& slot) {
    int32_t number = 0;
    at.Number(offset, number);
    slot = number > 0 && number < WEAPON_SLOTS ? &player_State.slots[number] : nullptr;
}

// Of them and their optics. `zoomed` is the scope, which is raised and not set.
template <typename Fields> static void DescribePlayer(Fields at, LocalPlayer& p, bool& zoomed) {
    at.Number(4 * 4, p.selected);
    Slot(at, 4 * 5, p.saved);
    Slot(at, 4 * 6, p.special);
    at.template As<int32_t>(OPTICS_AT, zoomed);
    at.template As<int32_t>(OPTICS_AT + 4, p.binoculars_asked);
    at.template As<int32_t>(OPTICS_AT + 8, p.night_vision);
    at.Number(OPTICS_AT + 12, p.night_vision_gain);
    at.Number(OPTICS_AT + 16, p.sights_dot);
    at.Number(OPTICS_AT + 20, p.elevation);
    at.Number(OPTICS_AT + 24, p.fired_categories);
    at.Number(OPTICS_AT + 28, p.blocked_categories);
}

template <typename Fields> static void DescribeGoals(Fields at, PlayerGoals& goals) {
    auto count = static_cast<uint32_t>(std::min(goals.list.size(), GOALS_MOST));
    at.Number(GOALS_AT, count);
    at.Object(GOALS_AT + 4, goals.skipped);
    if constexpr (Fields::RESTORES) goals.list.resize(std::min<size_t>(count, GOALS_MOST));
    for (size_t i = 0; i < std::min<size_t>(count, GOALS_MOST); ++i) at.Object(GOALS_AT + 8 + 4 * i, goals.list[i]);
    if constexpr (Fields::RESTORES) std::erase(goals.list, nullptr);
    at.Object(SELECTED_GOAL_AT, goals.selected);
}

// At a gun their own weapon waits in the gun's slot.
static const WeaponSlot* OwnWeapon() {
    const WeaponSlot* slot = player_Local->weapon;
    return slot && slot->saved_slot ? slot->saved_slot : slot;
}

void save_WritePlayer(std::span<uint8_t> record) {
    FieldWriter at(record);
    at.Object(0, player_Local);
    const WeaponSlot* own = OwnWeapon();
    at.Number(HAND_AT, own ? NumberOf(own) + 1 : 0);
    bool zoomed = player_State.zoomed;
    DescribePlayer(at, player_State, zoomed);
    DescribeGoals(at, player_Goals);
    std::ranges::copy(game_Start.loadout.substr(0, LOADOUT_TEXT - 1), record.subspan(LOADOUT_AT).begin());
    at.Number(DIFFICULTY_AT, game_Start.difficulty + 1);
}

DcbHandle save_GetPlayerHandle(std::span<const uint8_t> record) {
    uint32_t handle = 0;
    FieldReader(record).Number(0, handle);
    return static_cast<DcbHandle>(std::min<uint32_t>(handle, DCB_NONE));
}

// --- Weapons

// Their kinds of rounds come with it.
void save_RestoreLoadout(std::span<const uint8_t> record) {
    std::span<const uint8_t> text = record.subspan(LOADOUT_AT, LOADOUT_TEXT);
    std::vector<LoadoutItem> items = loadout_Unpack({reinterpret_cast<const char*>(text.data()), text.size()});
    std::erase_if(items, [](const LoadoutItem& item) { return !wpn_GetDefByName(item.name); });
    ServerPlayerSlot* slot = server_FindSlotByDcb(player_Local);
    if (items.empty() || !slot) return;
    slot->loadoutBlock = game_Start.loadout = loadout_Pack(items);
    server_LoadSlotWeapons(slot);
}

// | 780 rounds loaded, of weapons with a clip of their own | 128 times: class, rounds in its clip, rounds carried |
void save_WriteAmmo(std::span<uint8_t> record) {
    FieldWriter at(record);
    const AmmoPools* pools = wpn_PoolsOf(player_Local);
    for (size_t i = 0; i < size_t{WEAPON_SLOTS}; ++i) {
        const WeaponSlot& slot = player_State.slots[i];
        if (slot.weapon && !slot.weapon->ammobucket) at.Number(4 * i, int32_t{slot.loaded});
    }
    for (size_t c = 0; c < size_t{AMMO_CLASSES} && pools; ++c) {
        size_t offset = 4 * size_t{WEAPON_SLOTS} + 12 * c;
        at.Number(offset, static_cast<int32_t>(c));
        at.Number(offset + 4, int32_t{pools->clips[c]});
        at.Number(offset + 8, int32_t{pools->carried[c]});
    }
}

void save_RestoreAmmo(std::span<const uint8_t> record) {
    FieldReader at(record);
    AmmoPools* pools = wpn_PoolsOf(player_Local);
    for (size_t c = 0; c < size_t{AMMO_CLASSES} && pools; ++c) {
        size_t offset = 4 * size_t{WEAPON_SLOTS} + 12 * c;
        at.Number(offset + 4, pools->clips[c]);
        at.Number(offset + 8, pools->carried[c]);
        pools->clips[c] = std::clamp(pools->clips[c], UNLIMITED, INT16_MAX);
        pools->carried[c] = std::clamp(pools->carried[c], UNLIMITED, INT16_MAX);
    }
    for (size_t i = 0; i < size_t{WEAPON_SLOTS}; ++i) {
        WeaponSlot& slot = player_State.slots[i];
        if (slot.weapon && !slot.weapon->ammobucket) at.As<int32_t>(4 * i, slot.loaded);
    }
}

void save_WriteSlots(std::span<uint8_t> record) {
    for (size_t i = 0; i < size_t{WEAPON_SLOTS}; ++i)
        save_WriteSlot(&player_State.slots[i], record.subspan(i * SAVED_SLOT_SIZE, SAVED_SLOT_SIZE));
}

void save_RestoreSlots(std::span<const uint8_t> record) {
    for (size_t i = 0; i < size_t{WEAPON_SLOTS}; ++i)
        save_RestoreSlot(record.subspan(i * SAVED_SLOT_SIZE, SAVED_SLOT_SIZE), &player_State.slots[i], player_Local);
}

void save_TakeHandWeapon(std::span<const uint8_t> record, uint32_t weaponStat) {
    FieldReader at(record);
    int32_t hand = 0;
    at.Number(HAND_AT, hand);
    WeaponSlot* slot = hand > 0 && hand <= WEAPON_SLOTS ? &player_State.slots[hand - 1] : nullptr;
    if (!slot || !slot->weapon) {
        WeaponDef* weapon = weaponStat ? wpn_FindByStatId(static_cast<int>(weaponStat)) : nullptr;
        slot = weapon ? wpn_FindSlotByDef(weapon, player_State.slots) : nullptr;
    }
    player_State.asked = slot;
    if (slot) wpn_EndChange(slot);
    wpn_TakeInHand(player_Local, slot);
    player_ResetZoom();
    if (slot) wpn_SetCrosshair(slot, &slot->weapon->crosshair);
}

// --- All else

// The game goes on at the difficulty that it was started with now, and the wounds keep their share: each step halves
// what the player can take.
static void FitHealth(FieldReader at) {
    int32_t counted = 0;
    at.Number(DIFFICULTY_AT, counted);
    const int saved = counted ? std::clamp(counted, 1, 3) - 1 : 1, steps = game_Start.difficulty - saved;
    const int health = player_Local->health;
    if (health <= 0) return;
    const int fitted = steps < 0 ? health << -steps : health >> steps;
    player_Local->health = static_cast<int16_t>(std::clamp(fitted, 1, INT16_MAX));
}

void save_RestorePlayer(std::span<const uint8_t> record) {
    FieldReader at(record);
    LocalPlayer& p = player_State;
    bool zoomed = false;
    DescribePlayer(at, p, zoomed);
    p.selected = std::clamp(p.selected, 0, WEAPON_SLOTS - 1);
    p.night_vision_gain = std::clamp(p.night_vision_gain, 0, 4);
    p.sights_dot = std::clamp(p.sights_dot, 0, 2);
    if (zoomed) player_ToggleZoom();
    FitHealth(at);
    player_Goals = {};
    DescribeGoals(at, player_Goals);
}
