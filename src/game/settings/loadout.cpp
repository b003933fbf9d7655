#include "game/settings/loadout.h"
#include "combat/weapons/defs/weapondef.h"
#include <algorithm>
#include <cstdlib>
#include <cstring>

// The fields up to the empty one that ends them; text from outside may lack it.
static std::vector<std::string> Fields(std::string_view packed) {
    std::vector<std::string> fields;
    while (!packed.empty() && packed.front() != '\0') {
        size_t end = std::min(packed.find('\0'), packed.size());
        fields.emplace_back(packed.substr(0, end));
        packed.remove_prefix(std::min(end + 1, packed.size()));
    }
    return fields;
}

int loadout_PickClass(uint32_t allowed, int wanted) {
    if (wanted < FIRST_CLASS || wanted > LAST_CLASS || allowed >> wanted & 1) return wanted;
    for (int first = FIRST_CLASS; first <= LAST_CLASS; ++first)
        if (allowed >> first & 1) return first;
    return RIFLEMAN_CLASS;
}

std::string loadout_Pack(const std::vector<LoadoutItem>& items) {
    std::string packed;
    for (const LoadoutItem& item : items) {
        std::string group = item.name + '\0';
        for (int number : {item.amount[0], item.amount[1], item.type}) group += std::to_string(number) + '\0';
        if (packed.size() + group.size() + 1 > LOADOUT_TEXT) break;
        packed += group;
    }
    return packed.empty() ? packed : packed + '\0';
}

// A name that lacks its numbers does not take the next item's name for one.
std::vector<LoadoutItem> loadout_Unpack(std::string_view packed) {
    auto isNumber = [](const std::string& field) { return field[0] == '-' || (field[0] >= '0' && field[0] <= '9'); };
    std::vector<LoadoutItem> items;
    auto fields = Fields(packed);
    for (size_t i = 0; i < fields.size();) {
        items.push_back({fields[i++]});
        LoadoutItem& item = items.back();
        for (int* number : {&item.amount[0], &item.amount[1], &item.type})
            if (i < fields.size() && isNumber(fields[i])) *number = std::atoi(fields[i++].c_str());
    }
    return items;
}

void mainmenu_UnpackLoadout(LoadoutList* list, std::string_view packed) {
    *list = {};
    size_t next = 0;
    auto add = [&](std::string_view name) {
        if (next < list->size()) (*list)[next++] = {true, std::string(name.substr(0, 31))};
    };
    for (const LoadoutItem& item : loadout_Unpack(packed)) {
        add(item.name);
        const WeaponDef* weapon = wpn_GetDefByName(item.name);
        for (int i = 1; weapon && i <= weapon->loadout_subclasses; ++i)   // its kinds of ammunition
            if (const WeaponDef* variant = wpn_GetDef(wpn_IndexOfDef(weapon) + i)) add(variant->name);
    }
}

void loadout_SetMissionWeapons(std::string* to, const char* list, size_t most) {
    size_t length = 0;
    while (length + 1 < most && list[length]) {
        size_t text = std::strlen(list + length) + 1;
        if (length + text + 1 > most) break;
        length += text;
    }
    to->assign(list, length);
    to->push_back('\0');
}
