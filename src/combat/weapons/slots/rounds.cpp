#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/slots/guns.h"
#include "combat/weapons/slots/slots.h"
#include "combat/weapons/states/states.h"
#include "game/game.h"
#include "game/role.h"
#include "server/slots/slots.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>

AmmoPools wpn_LocalPools;

AmmoPools* wpn_PoolsOf(const DCB* owner) {
    if (AmmoPools* kept = server_GetSlotAmmo(owner)) return kept;
    return owner == player_Local ? &wpn_LocalPools : nullptr;
}

// Class 0 is that of weapons which need no rounds, such as knives; it is there like the others.
static bool IsClass(int id) { return id >= 0 && id < AMMO_CLASSES; }

// --- Carried rounds --------------------------------------------------------------------------------------------

// The gun whose rounds are theirs: the one that they operate or drive, or that they are. Null: none.
static WeaponSlot* GunOf(const DCB* owner) {
    bool atControls = owner->mount_kind == MOUNT_GUNNER || owner->mount_kind == MOUNT_DRIVER;
    return wpn_GetVehicleWeaponState(atControls ? owner->mounted_on : owner);
}

static bool HasNoHandsFree(const DCB* owner) {
    return owner->mount_kind == MOUNT_DRIVER || owner->mount_kind == MOUNT_GUNNER;
}

// Null: a driver, who has none.
static int16_t* ManaOf(const DCB* owner) {
    if (owner->mount_kind == MOUNT_DRIVER) return nullptr;
    return &const_cast<DCB*>(owner->mount_kind == MOUNT_GUNNER && owner->mounted_on ? owner->mounted_on : owner)->mana;
}

int wpn_GetPlayerAmmo(int ammoClass, const DCB* owner) {
    const AmmoPools* pools = wpn_PoolsOf(owner);
    return pools && IsClass(ammoClass) ? pools->carried[static_cast<size_t>(ammoClass)] : 0;
}

int wpn_TakePlayerAmmo(int rounds, int ammoClass, const DCB* owner) {
    int now = wpn_GetPlayerAmmo(ammoClass, owner);
    return now <= 0 ? now : wpn_PoolsOf(owner)->carried[static_cast<size_t>(ammoClass)] = std::max(now - rounds, 0);
}

// The stored amount, which the option of unlimited ammunition hides.
static int StoredAmmo(int ammoClass, const DCB* owner) {
    if (!IsClass(ammoClass)) return 0;
    if (ammoClass == CLASS_MANA) return ManaOf(owner) ? *ManaOf(owner) : 0;
    if (const WeaponSlot* gun = GunOf(owner)) return gun->carried;
    if (HasNoHandsFree(owner)) return 0;
    return wpn_PoolsOf(owner) ? wpn_GetPlayerAmmo(ammoClass, owner) : UNLIMITED;
}

int wpn_GetAmmo(int ammoClass, const DCB* owner) {
    bool unlimited = IsClass(ammoClass) && (game_Flags & GAME_UNLIMITED_AMMO);
    return unlimited ? ammoclass_max_carry[static_cast<size_t>(ammoClass)] : StoredAmmo(ammoClass, owner);
}

int wpn_SetAmmo(int rounds, int ammoClass, DCB* owner) {
    if (!IsClass(ammoClass)) return 0;
    auto id = static_cast<size_t>(ammoClass);
    if (ammoClass == CLASS_MANA) {
        if (!ManaOf(owner)) return 0;
        *ManaOf(owner) = static_cast<int16_t>(std::clamp(rounds, 0, INT16_MAX));
        return std::min(rounds, ammoclass_max_carry[id]);
    }
    if (WeaponSlot* gun = GunOf(owner)) return wpn_GunSetRounds(gun, rounds);
    if (HasNoHandsFree(owner)) return 0;
    AmmoPools* pools = wpn_PoolsOf(owner);
    return pools ? pools->carried[id] = std::min(rounds, ammoclass_max_carry[id]) : UNLIMITED;
}

int wpn_SetSlotAmmo(const WeaponSlot* slot, DCB* owner, int rounds) {
    return slot->weapon ? wpn_SetAmmo(rounds, slot->weapon->ammoclass, owner) : 0;
}

int wpn_AddAmmo(int rounds, int ammoClass, DCB* owner) {
    if (WeaponSlot* gun = GunOf(owner); gun && ammoClass != CLASS_MANA) return wpn_GunAddRounds(gun, rounds);
    int now = StoredAmmo(ammoClass, owner);
    if (now == UNLIMITED || !IsClass(ammoClass)) return now;
    int64_t most = ammoclass_max_carry[static_cast<size_t>(ammoClass)];
    int64_t sum = std::max<int64_t>(std::min(int64_t{now} + rounds, most), 0);   // below 0 would be unlimited
    return wpn_SetAmmo(static_cast<int>(sum), ammoClass, owner);
}

int wpn_TakeAmmo(int rounds, int ammoClass, DCB* owner) {
    if (WeaponSlot* gun = GunOf(owner); gun && ammoClass != CLASS_MANA) return wpn_GunTakeCarried(rounds, gun);
    int now = StoredAmmo(ammoClass, owner);
    return now == UNLIMITED ? now : wpn_SetAmmo(std::max(now - rounds, 0), ammoClass, owner);
}

// --- Loaded rounds ---------------------------------------------------------------------------------------------

int wpn_GetClipRounds(int clipClass, const DCB* owner) {
    const AmmoPools* pools = wpn_PoolsOf(owner);
    if (clipClass <= 0 || clipClass >= ammoclass_GetCount()) return 0;
    if (const WeaponSlot* gun = GunOf(owner)) return gun->loaded;
    return pools && !HasNoHandsFree(owner) ? pools->clips[static_cast<size_t>(clipClass)] : 0;
}

void wpn_SetClipRounds(int clipClass, DCB* owner, int rounds) {
    AmmoPools* pools = wpn_PoolsOf(owner);
    if (clipClass <= 0 || clipClass >= ammoclass_GetCount() || !pools || HasNoHandsFree(owner)) return;
    pools->clips[static_cast<size_t>(clipClass)] = rounds;
}

static bool SharesClip(const WeaponSlot* slot, const DCB* owner) {
    return slot->weapon->ammobucket && !slot->mount && owner && wpn_PoolsOf(owner);
}

int wpn_GetLoaded(const WeaponSlot* slot, const DCB* owner) {
    if (!slot->weapon) return 0;
    return SharesClip(slot, owner) ? wpn_GetClipRounds(slot->weapon->ammobucket, owner) : slot->loaded;
}

void wpn_SetLoaded(WeaponSlot* slot, DCB* owner, int rounds) {
    if (SharesClip(slot, owner))
        wpn_SetClipRounds(slot->weapon->ammobucket, owner, rounds);
    else
        slot->loaded = static_cast<uint16_t>(std::clamp(rounds, 0, UINT16_MAX));
}

int wpn_GetRounds(const WeaponSlot* slot, const DCB* owner, int* carried, int* loaded) {
    int inHand = slot->weapon ? wpn_GetAmmo(slot->weapon->ammoclass, owner) : 0;
    int inClip = slot->weapon && slot->weapon->clipsize != -1 ? wpn_GetLoaded(slot, owner) : 0;
    if (carried) *carried = inHand;
    if (loaded) *loaded = inClip;
    return inHand + inClip;
}

bool wpn_HasAnyAmmo(const WeaponSlot* slot, const DCB* owner) {
    int carried, loaded;
    wpn_GetRounds(slot, owner, &carried, &loaded);
    return carried != 0 || loaded > 0;
}

bool wpn_CanReload(const WeaponSlot* slot, const DCB* owner) {
    if (!slot->weapon) return false;
    int carried = wpn_GetAmmo(slot->weapon->ammoclass, owner);
    return carried == UNLIMITED || carried >= std::max(slot->weapon->ammo_per_shot, 1);
}

int wpn_CountClips(const WeaponSlot* slot, const DCB* owner) {
    if (!slot->weapon) return 0;
    int size = slot->weapon->clipsize;
    if (size == -1) return -1;
    if (slot->weapon->ammobucket >= ammoclass_GetCount()) return 0;
    int rounds = wpn_GetRounds(slot, owner);
    return std::clamp(size > 0 ? rounds / size : rounds, 0, 127);
}

void wpn_UseRound(WeaponSlot* slot, DCB* owner) {
    if (slot->mount && slot->weapon && slot->weapon->ammobucket) {   // such a gun is fed from what it carries
        wpn_GunTakeCarried(slot->weapon->ammo_per_shot, slot);
        return;
    }
    int loaded = wpn_GetLoaded(slot, owner);
    if (loaded > 0) wpn_SetLoaded(slot, owner, loaded - 1);
}

// --- Reloading -------------------------------------------------------------------------------------------------

static void Fill(WeaponSlot* slot, DCB* owner) {
    const WeaponDef* w = slot->weapon;
    if (!w || w->clipsize == -1) return;
    slot->phase &= static_cast<uint8_t>(~PHASE_RELOAD_ASKED);
    int carried = game_Flags & GAME_UNLIMITED_AMMO ? UNLIMITED : StoredAmmo(w->ammoclass, owner);
    if (carried == UNLIMITED || w->ammo_per_shot == 0) return wpn_SetLoaded(slot, owner, w->clipsize);
    int64_t all = carried + int64_t{wpn_GetLoaded(slot, owner)} * w->ammo_per_shot;
    int64_t loaded = std::min<int64_t>(w->clipsize, all / w->ammo_per_shot);
    auto left = static_cast<int>(all - loaded * w->ammo_per_shot);
    if (slot->mount)
        slot->carried = static_cast<int16_t>(left);
    else
        wpn_SetAmmo(left, w->ammoclass, owner);
    wpn_SetLoaded(slot, owner, static_cast<int>(loaded));
}

void wpn_ReloadSlot(DCB* owner, int slotNumber) {
    if (PersonDcb* person = dcb_AsPerson(owner)) person->reload = 80;
    if (WeaponSlot* gun = GunOf(owner)) return Fill(gun, owner);
    WeaponSlot* slots = wpn_SlotsOf(owner);
    if (!slots && owner->weapon) Fill(owner->weapon, owner);   // a computer soldier's only one
    if (slots && slotNumber >= 0 && slotNumber < WEAPON_SLOTS) Fill(&slots[slotNumber], owner);
}

void wpn_GiveStartRounds(WeaponSlot* slot, DCB* owner) {
    const WeaponDef* w = slot->weapon;
    if (!w || !w->ammo_per_shot || w->clipsize == -1) return;
    wpn_SetLoaded(slot, owner, 0);
    wpn_SetSlotAmmo(slot, owner, w->startrounds);
    Fill(slot, owner);
}

// How many more than these they have; unlimited rounds are just enough.
static int Surplus(const WeaponSlot* slot, const DCB* owner, int rounds) {
    int carried = 0;
    int all = wpn_GetRounds(slot, owner, &carried);
    return carried == UNLIMITED ? 0 : all - rounds;
}

static int StartRounds(const WeaponDef* w, int characterClass) {
    static constexpr size_t PLACES[] = {1, 2, 3, 5, 6};   // in "classrounds", from the medic to the engineer
    bool listed = characterClass >= CHARACTER_MEDIC && characterClass <= CHARACTER_ENGINEER;
    int own = listed ? w->classrounds[PLACES[characterClass - CHARACTER_MEDIC]] : 0;
    return own ? own : w->startrounds;
}

// Of what somebody of their class begins with; 0 for an empty slot.
static int CountMissing(const WeaponSlot* slot, const DCB* owner) {
    const PersonDcb* person = dcb_AsPerson(owner);
    if (!slot->weapon) return 0;
    return std::max(-Surplus(slot, owner, StartRounds(slot->weapon, person ? person->character_class : 0)), 0);
}

bool wpn_IsAmmoFull(const DCB* owner, int weaponId) {
    if (!game_Role.host) return false;
    if (const WeaponSlot* gun = GunOf(owner)) return wpn_GunIsFull(gun->mount);
    WeaponSlot* slots = wpn_SlotsOf(owner);
    if (!slots) return false;
    if (weaponId == ALL_WEAPONS)
        return std::ranges::none_of(std::span(slots, WEAPON_SLOTS),
                                    [owner](const WeaponSlot& slot) { return CountMissing(&slot, owner) > 0; });
    const WeaponDef* weapon = wpn_GetDef(weaponId);
    const WeaponSlot* slot = weapon ? wpn_PlaceOf(slots, weapon) : nullptr;
    return slot && slot->weapon && Surplus(slot, owner, slot->weapon->startrounds) >= 0;
}

void wpn_TopUpRounds(WeaponSlot* slots, DCB* owner) {
    for (const WeaponSlot& slot : std::span(slots, WEAPON_SLOTS))
        if (int missing = CountMissing(&slot, owner)) wpn_AddAmmo(missing, slot.weapon->ammoclass, owner);
    wpn_FillClips(slots, owner);
}

void wpn_FillClips(WeaponSlot* slots, DCB* owner) {
    if (owner->mount_kind == MOUNT_GUNNER) return;
    for (WeaponSlot& slot : std::span(slots, WEAPON_SLOTS)) {
        if (!slot.weapon || !slot.weapon->ammo_per_shot) continue;
        slot.next_state = WS_IDLE;
        Fill(&slot, owner);
    }
}

void wpn_EmptyClips(WeaponSlot* slots, DCB* owner) {
    if (owner->mount_kind == MOUNT_GUNNER) return;
    for (WeaponSlot& slot : std::span(slots, WEAPON_SLOTS)) {
        if (!slot.weapon || !slot.weapon->ammo_per_shot) continue;
        slot.next_state = WS_IDLE;
        wpn_SetLoaded(&slot, owner, 0);
    }
}

void wpn_CollectStartRounds(const WeaponSlot* slots, std::array<int, AMMO_CLASSES>* carried, int characterClass) {
    *carried = {};
    for (const WeaponSlot& slot : std::span(slots, WEAPON_SLOTS))
        if (const WeaponDef* w = slot.weapon)
            (*carried)[static_cast<size_t>(w->ammoclass)] = StartRounds(w, characterClass);
}
