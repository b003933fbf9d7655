// The grammar of "powerup.def"
//
//     powerup FIRST_AID             ; the name that an item's "powerup" line gives
//         hp 50                     ; -1 fills up; "mana" likewise
//         weapon WPN_SHOTGUN        ; with its start rounds
//         allammo                   ; the start rounds of all their weapons
//         ammo CLASS_556 60         ; -1: as many as can be carried
//         respawn_time 30           ; seconds; without it, it is gone for good
//         max_respawns 3            ; it can be had so often
//         action pickup             ; or "respawn"; the lines of a weapon's action
//             soundset PICKUP_AID
//         end
//     end
//
// Case does not count. A faulty line is named in the log and left out.
#include "combat/weapons/powerups/powerup.h"
#include "combat/weapons/words.h"
#include "core/bytes/scramble.h"
#include "core/log/log.h"
#include "core/text/ascii.h"
#include "core/text/format.h"
#include <deque>
#include <map>
#include <optional>

static constexpr size_t NAME_LENGTH = 16;

static struct {
    std::deque<PowerupDef> defs;   // objects point at them
    std::map<int, PowerupDef> weapons;
} table;

static struct {
    std::string file;
    int line = 0;
    std::optional<PowerupDef> open;
    bool inAction = false;
} loader;

void powerup_FreeAll() { table = {}; }

PowerupDef* powerup_FindByName(std::string_view name) {
    for (PowerupDef& def : table.defs)
        if (name_Same(def.name, name.substr(0, NAME_LENGTH))) return &def;
    return nullptr;
}

// A missing action is the one that all powerups share; one without a "function" line still does what it is there for.
static void CompleteAction(ActionDef** action, const char* sharedName, PowerupFunction function) {
    if (!*action) *action = act_FindOrAdd(sharedName);
    if (*action && !(*action)->powerup_function) (*action)->powerup_function = function;
}

static void CompleteActions(PowerupDef* def) {
    CompleteAction(&def->pickup_action, "powerup_pickup", powerup_pickup);
    CompleteAction(&def->respawn_action, "powerup_respawn", powerup_respawn);
}

PowerupDef* powerup_GetWeaponPickup(int weaponId) {
    PowerupDef* def = &table.weapons[weaponId];
    def->weapon = weaponId;
    CompleteActions(def);
    return def;
}

// Lines

static std::string Describe(const char* message, const char* keyword = nullptr, const char* param = nullptr) {
    std::string text =
        text_Format("%s(%i): %s", loader.file.c_str(), loader.line, loader.open ? loader.open->name.c_str() : "");
    if (keyword) text += text_Format(" at %s", keyword);
    if (param) text += text_Format(" with param %s", param);
    return text + ": " + message;
}

static void Report(const char* message, const char* keyword = nullptr, const char* param = nullptr) {
    log_Problem("%s", Describe(message, keyword, param).c_str());
}

static void Store() {
    if (table.defs.size() < POWERUPS_MOST) {
        err_Log(Describe("loaded"));
        CompleteActions(&table.defs.emplace_back(*loader.open));
    } else {
        Report("Attempted to allocate too many PowerUp Defs");
    }
    loader.open.reset();
}

static void End(const AsciiLine& l) {
    if (loader.inAction) {
        if (const ActionDef* action = act_GetOpen())
            err_Log(Describe("loaded action", /*keyword=*/nullptr, action->name.c_str()));
        act_ParseLine(l, loader.line, loader.file, {});
        loader.inAction = false;
    } else if (loader.open) {
        Store();
    } else {
        Report("definition missing start");
    }
}

static void OpenAction(const AsciiLine& l, PowerupDef& def) {
    loader.inAction = true;   // the lines up to its end are no powerup's, whatever it is called
    bool pickup = name_Same(l.token[1], "pickup");
    if (!pickup && !name_Same(l.token[1], "respawn")) return Report("Invalid for powerup", l.token[0], l.token[1]);
    act_ParseLine(l, loader.line, loader.file, def.name);
    (pickup ? def.pickup_action : def.respawn_action) = act_GetOpen();
}

static void ReadWeapon(const AsciiLine& l, PowerupDef& def) {
    int id = name_Same(l.token[1], "all") ? POWERUP_ALL : wpn_FindByName(l.token[1]);
    if (id == WEAPON_NONE) return Report("Weapon not found", l.token[0], l.token[1]);
    def.weapon = id;
}

static void ReadAmmo(const AsciiLine& l, PowerupDef& def) {
    int id = ammoclass_FindByName(l.token[1]);
    if (!id) return Report("ammo class error", l.token[0], l.token[1]);
    def.ammo[static_cast<size_t>(id)] = word_Int(l.token[2]);
}

static void ReadKeyword(const AsciiLine& l, PowerupDef& def) {
    static constexpr struct {
        const char* word;
        int PowerupDef::*field;
    } NUMBERS[] = {{"respawn_time", &PowerupDef::respawn_time},
                   {"max_respawns", &PowerupDef::max_respawns},
                   {"hp", &PowerupDef::hp},
                   {"mana", &PowerupDef::mana}};
    const char* word = l.token[0];
    for (auto row : NUMBERS)
        if (name_Same(row.word, word)) {
            def.*row.field = word_Int(l.token[1]);
            return;
        }
    if (name_Same(word, "action")) return OpenAction(l, def);
    if (name_Same(word, "weapon")) return ReadWeapon(l, def);
    if (name_Same(word, "ammo")) return ReadAmmo(l, def);
    if (!name_Same(word, "allammo")) return Report("unrecognized token", word);
    def.allammo = true;
}

// The block that lacks its end is complete as it stands, and the next one begins.
static void EndUnfinished() {
    if (!loader.open) return;
    Report("definition missing end");
    act_CloseOpen();
    loader.inAction = false;
    Store();
}

static int ReadLine(const AsciiLine* line, int number) {
    if (!line) {
        EndUnfinished();
        return 0;
    }
    loader.line = number;
    const AsciiLine& l = *line;
    if (name_Same(l.token[0], "powerup")) {
        EndUnfinished();
        loader.open = PowerupDef{std::string(l.token[1]).substr(0, NAME_LENGTH)};
    } else if (name_Same(l.token[0], "end")) {
        End(l);
    } else if (loader.inAction) {
        act_ParseLine(l, number, loader.file, loader.open->name);
    } else if (loader.open) {
        ReadKeyword(l, *loader.open);
    }
    return 0;
}

static void Begin(std::string_view name) {
    powerup_FreeAll();
    act_CloseOpen();
    loader = {std::string(name)};
}

int powerup_LoadFile(std::string_view name) {
    Begin(name);
    return ParseASCIIFile(name, ReadLine, KEY_WEAPONS);
}

void powerup_ParseText(std::string_view text, std::string_view name) {
    Begin(name);
    ascii_ParseText(text, ReadLine);
}
