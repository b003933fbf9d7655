/*
 * Keeps a map of actions by name and fills one of them at a time from lines that are already split
 * into words. An "action" line finds or adds an entry, clears it and makes it the open one; the
 * lines after it go first to ReadReference, which looks names up in other tables, and then, if the
 * keyword is not one of those, to ReadValue. "end" closes the entry. The open entry is state
 * shared between calls, so a block without its end refuses the next one until act_CloseOpen runs.
 * Entries are not erased, so pointers to them stay good.
 */
#include "combat/weapons/defs/actiondef.h"
#include "audio/game/sound.h"
#include "combat/weapons/powerups/powerup.h"
#include "combat/weapons/states/states.h"
#include "combat/weapons/words.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "game/text/gametext.h"
#include "world/objects/classes/ctrlreg.h"
#include "worldrender/particles/particles.h"
#include <map>

static constexpr size_t NAME_LENGTH = 63, POINT_LENGTH = 17;

static struct {
    std::map<std::string, ActionDef, NameOrder> actions;
    ActionDef* open = nullptr;
} table;

ActionDef* act_GetOpen() { return table.open; }
void act_CloseOpen() { table.open = nullptr; }

// The name is cut to 63 characters here just as in act_FindOrAdd, so a longer name still finds the
// entry that was stored under its shortened key.
ActionDef* act_FindByName(std::string_view name) {
    auto found = table.actions.find(std::string(name.substr(0, NAME_LENGTH)));
    return found == table.actions.end() ? nullptr : &found->second;
}

// A known name is returned even when the table is full; the limit counts for new ones alone. A
// std::map leaves its nodes in place when it grows, so the pointers that weapons keep survive
// later additions.
ActionDef* act_FindOrAdd(std::string_view name) {
    if (ActionDef* known = act_FindByName(name)) return known;
    if (table.actions.size() >= ACTIONS_MOST) return nullptr;
    std::string key(name.substr(0, NAME_LENGTH));
    ActionDef& action = table.actions[key];
    action.name = key;
    return &action;
}

// The new value is built with a copy of the name before it is assigned, so the name outlives the
// reset. The entry keeps its address, and whoever points to it sees the defaults.
void act_ResetDef(ActionDef* action) { *action = {.name = action->name}; }
void act_ResetAll() {
    for (auto& [name, action] : table.actions) act_ResetDef(&action);
}

// What the line "function NAME" of an action may name. Up to four numbers behind the name are the action's `param`. An
// action without the line runs its state's function: "wpn_std_fire" for "fire".
struct FunctionRow {
    const char* name;
    ActionFunction function;
};
// "wpn_std_null" is a function that does nothing, not a null pointer: FinishWeapon takes a null
// function as a gap and fills it with the state's default.
static constexpr FunctionRow FUNCTIONS[] = {
    {"wpn_std_null", [](ActionDef*, WeaponSlot*, DCB*) {}},
    {"wpn_std_idle", wpn_std_idle},
    {"wpn_std_emptyidle", wpn_std_emptyidle},
    {"wpn_std_fire", wpn_std_fire},
    {"wpn_std_recoil", wpn_std_recoil},
    {"wpn_std_reload", wpn_std_reload},
    {"wpn_std_empty", wpn_std_empty},
    {"wpn_std_switchto", wpn_std_switchto},
    {"wpn_std_switchfrom", wpn_std_switchfrom},
    {"wpn_std_switchrank", wpn_std_switchrank},
    {"wpn_std_scopeup", wpn_std_scopeup},
    {"wpn_std_scopeup_map", wpn_std_scopeup_map},
    {"wpn_std_scopedown", wpn_std_scopedown},
    {"wpn_std_scopedown_map", wpn_std_scopedown_map},
    {"wpn_std_switchfrom_map", wpn_std_switchfrom_map},
};

ActionFunction act_FindFunction(const char* name) {
    for (const FunctionRow& row : FUNCTIONS)
        if (name_Same(row.name, name)) return row.function;
    return nullptr;
}

static PowerupFunction FindPowerupFunction(const char* name) {
    if (name_Same(name, "powerup_pickup")) return powerup_pickup;
    return name_Same(name, "powerup_respawn") ? powerup_respawn : nullptr;
}

// Returns 1 on a problem, else 0. If a block is still open, that block stays open and the new one
// is not started. The prefix "WPN_RIFLE" and the name "fire" give "WPN_RIFLE_fire".
static int Open(const char* name, std::string_view prefix, const std::string& place) {
    const char* problem = nullptr;
    if (table.open) {
        problem = "forgot an end";
    } else {
        std::string full = prefix.empty() ? name : std::string(prefix) + "_" + name;
        table.open = act_FindOrAdd(full);
        if (table.open)
            act_ResetDef(table.open);
        else
            problem = "ran out of action table space";
    }
    if (problem) log_Problem("Error parsing action %s: %s%s", name, problem, place.c_str());
    return problem != nullptr;
}

// One parameter is the whole word; more of them share it, the last ones a byte each.
static int32_t PackParams(const AsciiLine& l, int32_t otherwise) {
    auto p = [&](size_t i) { return static_cast<uint32_t>(word_Int(l.token[i + 1])); };
    // The count includes the keyword and the function's name, so 3 means one parameter. "function
    // wpn_std_fire 1 2 3" has a count of 5 and packs to 1 << 16 | 2 << 8 | 3 = 66051. The masks
    // keep a negative later parameter from spilling into the bits above it. Without parameters, or
    // with more than four, the old value stays.
    switch (l.count) {
    case 3:
        return static_cast<int32_t>(p(1));
    case 4:
        return static_cast<int32_t>(p(1) << 16 | (p(2) & 0xFFFF));
    case 5:
        return static_cast<int32_t>(p(1) << 16 | (p(2) & 0xFF) << 8 | (p(3) & 0xFF));
    case 6:
        return static_cast<int32_t>(p(1) << 24 | (p(2) & 0xFF) << 16 | (p(3) & 0xFF) << 8 | (p(4) & 0xFF));
    default:
        return otherwise;
    }
}

static int Delay(const char* text) { return name_Same(text, "auto") ? DELAY_AUTO : word_Int(text); }

// Names that lead elsewhere: false when there is no such thing.
static bool ReadReference(const AsciiLine& l, ActionDef& a, bool* known) {
    const char *word = l.token[0], *value = l.token[1];
    *known = true;
    if (name_Same(word, "particle")) {
        a.particle = ptl_FindStockEffect(value);
        // A name that is not found counts as an error only once the effects are ready; until then
        // 0 is accepted. The sounds below follow the same rule with their banks.
        return a.particle != 0 || !ptl_IsReady();
    }
    if (name_Same(word, "soundset") || name_Same(word, "soundsetend")) {
        SndTrigSet*& set = name_Same(word, "soundset") ? a.soundset : a.soundsetend;
        set = snd_FindSound(value);
        return set || !snd_HasBanks();
    }
    if (name_Same(word, "ctrlreg")) {
        a.ctrlreg = ctrlreg_FindByName(value);
        return a.ctrlreg != 0;
    }
    if (name_Same(word, "function")) {
        a.function = act_FindFunction(value);
        // One keyword serves weapons and powerups, so the name is looked up in both lists. "null"
        // is in neither and is let through with both pointers null.
        a.powerup_function = FindPowerupFunction(value);
        if (!a.function && !a.powerup_function && !name_Same(value, "null")) return false;
        a.param = PackParams(l, a.param);
        return true;
    }
    *known = false;
    return true;
}

static bool ReadValue(const AsciiLine& l, ActionDef& a) {
    const char *word = l.token[0], *value = l.token[1];
    if (name_Same(word, "delaystart"))
        a.delaystart = Delay(value);
    else if (name_Same(word, "delay") || name_Same(word, "delayend"))
        a.delay = Delay(value);
    else if (name_Same(word, "anim"))
        a.anim_name = std::string(value).substr(0, NAME_LENGTH);
    else if (name_Same(word, "particleuserpoint"))
        a.particleuserpoint = std::string(value).substr(0, POINT_LENGTH);
    else if (name_Same(word, "action_value"))
        a.action_value = word_Int(value);
    else if (name_Same(word, "ctrlreginc"))
        a.ctrlreginc = word_Int(value);
    else if (name_Same(word, "texttoken"))
        a.text = text_FindMissionOrGameString(value);
    else if (name_Same(word, "dupsound")) {
        // A count of 1 is stored as 0, while 3 stays 3.
        a.dup_count = word_Int(value) == 1 ? 0 : word_Int(value);
        a.dup_interval = word_Int(l.token[2]);
    } else
        return false;
    return true;
}

int act_ParseLine(const AsciiLine& line, int lineNumber, std::string_view file, std::string_view prefix) {
    std::string place = text_Format(" (%.*s, line %i)", static_cast<int>(file.size()), file.data(), lineNumber);
    const char* word = line.token[0];
    if (name_Same(word, "action")) return Open(line.token[1], prefix, place);
    if (name_Same(word, "end")) {
        table.open = nullptr;
        return 0;
    }
    // Lines of a block that could not be opened end up here and are dropped, so one failed
    // "action" line does not cause a message for each line below it.
    if (!table.open) return 0;
    bool isReference;
    if (!ReadReference(line, *table.open, &isReference)) {
        log_Problem("Couldn't find %s (%s) for action (%s)%s", word, line.token[1], table.open->name.c_str(),
                    place.c_str());
        // An unknown function gives 0, unlike the other references: the pointer stays null, and
        // for a weapon FinishWeapon puts the default function in its place.
        return !name_Same(word, "function");
    }
    if (!isReference && !ReadValue(line, *table.open))   // a slip of the pen; the action works without it
        log_Problem("Error parsing action %s: unrecognized token %s%s", table.open->name.c_str(), word, place.c_str());
    return 0;
}
