/*
 * Owns the table of weapons and the list of ammunition classes, and finds entries in them by
 * number, name or statistics id. wpn_ResetTable comes first and puts everything back to the
 * built-in state; the file loader then fills the rows, and wpn_ResolveMissionRefs turns the names
 * kept in them into sounds and points of models. A row counts as used when its name is not empty,
 * and the searches rely on that.
 */
#include "combat/weapons/defs/weapondef.h"
#include "audio/game/sound.h"
#include "combat/weapons/defs/weapontable.h"
#include "combat/weapons/mounts/explosives.h"
#include "combat/weapons/slots/rounds.h"
#include "combat/weapons/states/actions.h"
#include "core/text/names.h"
#include "world/models/animmap.h"
#include "world/models/models.h"
#include <algorithm>

// In the order of WeaponState, which indexes it. The words also form the names of actions and of
// default functions, so a changed word changes what the file and act_FindFunction must match.
const char* const wpn_StateNames[WEAPON_STATES] = {"idle",       "emptyidle", "fire",      "recoil",
                                                   "reload",     "empty",     "switchto",  "switchfrom",
                                                   "switchrank", "scopeup",   "scopedown", "overheated"};

WeaponTable wpn_Table;
std::array<int, AMMO_CLASSES> ammoclass_max_carry;

// The classes must be in place in this order, with the empty one at 0 and mana at 1. Row 0 is
// finished last, after act_ResetAll, so that its actions are filled in from cleared entries.
void wpn_ResetTable() {
    wpn_Table = {};
    wpn_Table.classes = {"",
                         "CLASS_MANA",
                         "CLASS_HP",
                         "CLASS_POWER1",
                         "CLASS_POWER2",
                         "CLASS_POWER3",
                         "CLASS_POWER4",
                         "CLASS_POWER5",
                         "CLASS_POWER6",
                         "CLASS_POWER7",
                         "CLASS_POWER8"};
    ammoclass_max_carry = {};
    act_ResetAll();
    ctrlramp_Reset();   // they run for actions
    wpn_Table.rows[0].name = "null";
    wpn_FinishQuietly(&wpn_Table.rows[0]);
}

// Rows

WeaponDef* wpn_GetRow(int id) {
    return id >= 0 && id < WEAPONS_MOST ? &wpn_Table.rows[static_cast<size_t>(id)] : nullptr;
}

WeaponDef* wpn_GetDef(int id) {
    WeaponDef* weapon = wpn_GetRow(id);
    return weapon && !weapon->name.empty() ? weapon : nullptr;
}

int wpn_FindByName(std::string_view name) {
    // An empty name would match the first free row, and "null" would match row 0; both mean that
    // there is no weapon.
    if (name.empty() || name_Same(name, "null")) return WEAPON_NONE;
    for (int id = 0; id < WEAPONS_MOST; ++id)
        if (name_Same(wpn_GetRow(id)->name, name)) return id;
    return WEAPON_NONE;
}

WeaponDef* wpn_GetDefByName(std::string_view name) { return wpn_GetDef(wpn_FindByName(name)); }

WeaponDef* wpn_FindByStatId(int statid) {
    for (WeaponDef& weapon : wpn_Table.rows)
        if (!weapon.name.empty() && weapon.statid == statid) return &weapon;
    return nullptr;
}

int wpn_IndexOfDef(const WeaponDef* weapon) {
    for (int id = 0; id < WEAPONS_MOST; ++id)
        if (wpn_GetRow(id) == weapon) return id;
    return WEAPON_NONE;
}

// Ammunition classes

int ammoclass_GetCount() { return static_cast<int>(wpn_Table.classes.size()) - 1; }

int ammoclass_FindByName(std::string_view name) {
    for (size_t id = 1; id < wpn_Table.classes.size(); ++id)
        if (name_Same(wpn_Table.classes[id], name)) return static_cast<int>(id);
    return 0;
}

int ammoclass_Add(std::string_view name) {
    if (int known = ammoclass_FindByName(name)) return known;
    // The empty class 0 takes one of the 128 places, so 127 can have a name. 0 doubles as the
    // answer for failure.
    if (name.empty() || wpn_Table.classes.size() >= AMMO_CLASSES) return 0;
    wpn_Table.classes.emplace_back(name.substr(0, 64));
    return ammoclass_GetCount();
}

// Missions

static uint8_t FindPoint(const GpmModel* model, const std::string& name) {
    return static_cast<uint8_t>(modelgpm_FindUserpointNumber(model, name));
}

void wpn_ResolveMissionRefs() {
    // An empty name stands for no sound and gives null without a search.
    auto sound = [](const std::string& name) { return name.empty() ? nullptr : snd_FindSound(name); };
    for (WeaponDef& weapon : wpn_Table.rows) {
        if (weapon.name.empty()) continue;
        if (weapon.loadout_text.empty()) weapon.loadout_text = weapon.name;
        weapon.launch_userpoint = FindPoint(weapon.gfx3, weapon.launchuserpoint);
        for (ActionDef* action : weapon.actions) {
            if (!action) continue;
            action->userpoint_1p = FindPoint(weapon.gfx1, action->particleuserpoint);
            action->userpoint_3p = FindPoint(weapon.gfx3, action->particleuserpoint);
        }
        weapon.fireloop_sound = sound(weapon.soundfireloop);
        weapon.trailoff_sound = sound(weapon.soundtrailoff);
        weapon.head_sound = sound(weapon.soundhead);
        weapon.lockedtone_sound = sound(weapon.soundlockedtone);
    }
    wpn_LocalPools.clips = {};
    wpn_FindNamedAmmo();
}

void wpn_ResetAnimObjects() {
    for (WeaponDef& weapon : wpn_Table.rows)
        if (weapon.anim) animmap_SetAnimation(weapon.anim, ANIM_WEAPON_IDLE);
}
