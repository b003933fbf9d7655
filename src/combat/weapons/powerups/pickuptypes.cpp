// The items that weapons are when they lie on the ground. Item definitions last for the whole program, so a weapon
// finds its own again by name when the weapons are read anew.
#include "combat/weapons/powerups/powerup.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "world/models/gpm.h"
#include "world/objects/items/itemdef.h"
#include <cstdio>

static constexpr int FIRST_ID = 9900, LAST_ID = 9999;

template <size_t N> static void SetText(char (&field)[N], const std::string& text) {
    field[text.copy(field, N - 1)] = 0;
}

void powerup_SetupItemType(ItemDef* item) {
    item->attrib |= ITEM_MOVECB | ITEM_POWERUP;
    item->kind = KIND_OBJECT;
    SetText(item->class_tag, "pwrp");
    SetText(item->move_function, "pwrp");
    SetText(item->render_function, "gnrc");
    SetText(item->category, "POWERUP");
    itm_BindHandlers(item);
}

// 0: there is none. `skipped` counts the ids that other items had.
static int FindFreeId(const WeaponDef& weapon, int weaponId, int* skipped) {
    int id = FIRST_ID + weaponId + *skipped;
    if (id > LAST_ID) {
        log_Problem("weapon2: error, exceeded allocated item.def range for weapons");
        return 0;
    }
    for (; const ItemDef* other = itm_Get(itm_FindById(id)); ++id, ++*skipped) {
        err_Log(text_Format("weapon2: %s unable to assign type_id %i, item %s was there, trying higher",
                            weapon.name.c_str(), id, other->name));
        if (id < LAST_ID) continue;
        log_Problem("weapon2: gave up trying to find a type id");
        return 0;
    }
    return id;
}

// Null: no id is left.
static ItemDef* FindOrCreate(const WeaponDef& weapon, int weaponId, int* skipped) {
    std::string name = (weapon.name + "-pwrup").substr(0, sizeof ItemDef::name - 1);
    if (ItemDef* known = itm_Get(itm_FindByName(name))) return known;
    int id = FindFreeId(weapon, weaponId, skipped);
    if (!id) return nullptr;
    ItemDef* item = itm_Get(itm_NewDef(id));
    SetText(item->name, name);
    powerup_SetupItemType(item);
    return item;
}

void wpn_CreatePickupTypes() {
    int skipped = 0;
    for (int id = 1; id < WEAPONS_MOST; ++id) {
        WeaponDef* weapon = wpn_GetDef(id);
        if (!weapon) continue;
        ItemDef* item = FindOrCreate(*weapon, id, &skipped);
        if (!item) return;
        item->weapon_id = id;
        if (const GpmModel* model = weapon->gfx3 ? weapon->gfx3 : weapon->gfx1)
            SetText(item->model_names[0], model->fileName);
        weapon->pickup_type = item->id;
    }
}
