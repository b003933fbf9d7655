#include "combat/weapons/ammo/ammodef.h"
#include "combat/weapons/ammo/ammotable.h"
#include "core/text/names.h"

std::vector<AmmoDef> ammo_Defs;

static AmmoDef Neutral() {
    AmmoDef ammo;
    ammo.velocity = ammo.max_age = 0;
    return ammo;
}

int ammo_GetCount() { return static_cast<int>(ammo_Defs.size()); }

AmmoDef* ammo_GetDef(int index) {
    static AmmoDef neutral;
    if (index >= 0 && index < ammo_GetCount()) return &ammo_Defs[static_cast<size_t>(index)];
    if (!ammo_Defs.empty()) return &ammo_Defs[0];
    neutral = Neutral();
    return &neutral;
}

int ammo_FindByName(std::string_view name) {
    for (size_t i = 0; i < ammo_Defs.size(); ++i)
        if (name_Same(ammo_Defs[i].name, name)) return static_cast<int>(i);
    return 0;
}

AmmoEffect ammo_GetEffect(const AmmoDef& ammo, int tag) {
    for (const AmmoDef* from : {&ammo, static_cast<const AmmoDef*>(ammo_GetDef(0))})
        if (auto found = from->effects.find(tag); found != from->effects.end()) return found->second;
    return {};
}

SndTrigSet* ammo_GetDirtSound(int index) {
    return index >= 0 && index < ammo_GetCount() ? ammo_GetEffect(*ammo_GetDef(index), TAG_DIRT).sound : nullptr;
}

void ammo_FreeAll() { ammo_Defs.clear(); }
