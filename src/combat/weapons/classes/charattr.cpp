#include "combat/weapons/classes/charattr.h"
#include "combat/weapons/words.h"
#include "core/bytes/bytes.h"
#include "core/bytes/crc.h"
#include "core/log/log.h"
#include "core/text/cfg.h"
#include "core/text/format.h"
#include "game/game.h"
#include "game/role.h"
#include "hud/debug/dbginfo.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include <algorithm>
#include <array>
#include <cmath>

static constexpr int CLASSES = 16;
static constexpr WordRow ATTRIBUTES[] = {{"AutoScope", CHARATTR_AUTO_SCOPE},
                                         {"SpreadBonus", CHARATTR_SPREAD_BONUS},
                                         {"KnifeBonus", CHARATTR_KNIFE_BONUS},
                                         {"Medic", CHARATTR_MEDIC},
                                         {"WaterGirl", CHARATTR_WATER_GIRL}};
static constexpr const char* KEYS[CHAR_ENTRIES] = {
    "ATTRIBUTES", nullptr,        "STEALTH",     "HPBONUS",      "MANABONUS",    "RECOIL_MUTE",  "XHAIR_MUTE",
    "SCOPE_MUTE", "XHAIRDX_MUTE", "RELOAD_MUTE", "JUNGLE_CAMMO", "DESERT_CAMMO", "ARCTIC_CAMMO", "RUN_MODIFIER"};

static bool IsFloat(int entry) { return entry >= CHAR_STEALTH && entry <= CHAR_RELOAD_MUTE; }
static bool IsInt(int entry) { return entry >= CHAR_JUNGLE_CAMMO && entry <= CHAR_RUN_MODIFIER; }

struct CharAttrClass {
    int number = 0;   // 0: not in use
    uint32_t attributes = 0;
    std::array<float, CHAR_ENTRIES> reals = {};
    std::array<int, CHAR_ENTRIES> numbers = {};
};
static std::array<CharAttrClass, CLASSES> classes;
static std::array<bool, CHAR_ENTRIES> disabled;

// Class 17 is class 1 again.
static CharAttrClass& Get(int characterClass) {
    return classes[static_cast<size_t>((characterClass - 1) & (CLASSES - 1))];
}

static bool IsOpen(int characterClass, int entry) {
    return entry >= 0 && entry < CHAR_ENTRIES && Get(characterClass).number && !disabled[static_cast<size_t>(entry)];
}

static void ReadClass(CharAttrClass* c, const std::string& label, CfgRecord* file) {
    for (int entry = 0; entry < CHAR_ENTRIES; ++entry) {
        auto i = static_cast<size_t>(entry);
        if (IsFloat(entry)) cfg_GetLabelItem(label, KEYS[i], /*text=*/nullptr, 0, &c->reals[i], CFG_FLOAT, 1, file);
        if (IsInt(entry)) cfg_GetLabelItem(label, KEYS[i], /*text=*/nullptr, 0, &c->numbers[i], CFG_INT, 1, file);
    }
    char word[64];
    for (int n = 1; cfg_GetLabelItem(label, "ATTRIBUTES", word, sizeof word, /*out=*/nullptr, CFG_TEXT, n, file); ++n)
        if (const WordRow* row = word_Find(ATTRIBUTES, word))
            c->attributes |= row->value;
        else
            log_Problem("charattr.def: %s has an unknown attribute, %s", label.c_str(), text_Printable(word).c_str());
}

bool charattr_Load() {
    classes = {};
    CfgRecord file;
    if (!cfg_Load("charattr.def", &file)) {
        log_Problem("Server ERROR! Could not load charattr definitions.");
        return false;
    }
    for (int n = 1; n <= CLASSES; ++n) {
        std::string label = "CHARACTER" + std::to_string(n);
        if (!cfg_FindLabel(label, &file)) break;
        Get(n).number = n;
        ReadClass(&Get(n), label, &file);
    }
    cfg_Free(&file);
    return true;
}

void charattr_Free() {
    classes = {};
    disabled = {};
}

bool charattr_AttributesEnabled() { return !disabled[CHAR_ATTRIBUTES]; }
bool charattr_HasAttribute(int characterClass, uint32_t attributes) {
    const CharAttrClass& c = Get(characterClass);
    return charattr_AttributesEnabled() && c.number && c.attributes & attributes;
}

bool charattr_GetValue(int characterClass, int entry, float* out) {
    if (!IsOpen(characterClass, entry)) return false;
    auto i = static_cast<size_t>(entry);
    if (IsFloat(entry))
        *out = Get(characterClass).reals[i];
    else if (IsInt(entry) && entry != CHAR_RUN_MODIFIER)
        *out = static_cast<float>(static_cast<uint32_t>(Get(characterClass).numbers[i]));
    else
        return false;
    return true;
}

bool charattr_GetIntValue(int characterClass, int entry, int* out) {
    if (!IsInt(entry) || !IsOpen(characterClass, entry)) return false;
    *out = Get(characterClass).numbers[static_cast<size_t>(entry)];
    return true;
}

int charattr_GetCamouflage(int characterClass, int kind) {
    bool known = IsInt(kind) && kind != CHAR_RUN_MODIFIER && Get(characterClass).number;
    return known ? Get(characterClass).numbers[static_cast<size_t>(kind)] : 0;
}

bool charattr_SetValue(int characterClass, int entry, float value) {
    if (!IsOpen(characterClass, entry)) return false;
    if (entry == CHAR_ATTRIBUTES)
        Get(characterClass).attributes = static_cast<uint32_t>(static_cast<int64_t>(value));
    else if (IsFloat(entry))
        Get(characterClass).reals[static_cast<size_t>(entry)] = value;
    else
        return false;
    return true;
}

void charattr_EnableValue(int entry, bool enabled) {
    if (entry >= 0 && entry < CHAR_ENTRIES) disabled[static_cast<size_t>(entry)] = !enabled;
}

// The values stay: the next game may be another profile's.
void charattr_ApplyProfileSwitches() {
    disabled = {};   // what another server has switched off ends with its game
    for (size_t i = 0; i < std::size(CHARACTER_OPTIONS); ++i)
        charattr_EnableValue(CHARACTER_OPTIONS[i], !game_Start.character_switches[i]);
}

// --- Applied to a person ----------------------------------------------------------------------------------------

// 0: none.
static int ClassOf(const DCB* object) {
    const PersonDcb* person = dcb_AsPerson(object);
    return person && (person->flags & DCB_PLAYER) ? person->character_class : 0;
}

// The value comes from a file or a server: it may be anything.
static Fixed ShareOf(const DCB* person, CharEntry entry, float most) {
    float share = 0;
    if (!ClassOf(person) || !charattr_GetValue(ClassOf(person), entry, &share) || std::isnan(share)) return 0;
    return math_ToFixed(std::clamp(share, -0.9f, most));
}

bool charattr_Has(const DCB* person, CharAttribute attribute) {
    return ClassOf(person) && charattr_HasAttribute(ClassOf(person), attribute);
}

int32_t charattr_Raise(const DCB* person, CharEntry bonus, int32_t value) {
    return value + math_Mul(value, ShareOf(person, bonus, /*most=*/10));
}

int32_t charattr_Lower(const DCB* person, CharEntry mute, int32_t value) {
    return value - math_Mul(value, ShareOf(person, mute, /*most=*/1));
}

static Fixed SpreadOf(const DCB* object, Fixed weaponError, bool scoped, int recoilShift) {
    const PersonDcb* person = dcb_AsPerson(object);
    if (!person) return weaponError;
    Fixed spread = charattr_Lower(person, scoped ? CHAR_SCOPE_MUTE : CHAR_XHAIR_MUTE, weaponError);
    spread += charattr_Lower(person, CHAR_RECOIL_MUTE, person->recoil >> recoilShift);
    spread += charattr_Lower(person, CHAR_XHAIRDX_MUTE, person->aim_error >> 7);
    return charattr_Has(person, CHARATTR_SPREAD_BONUS) ? spread - spread / 4 : spread;
}

Fixed charattr_GetSpread(const DCB* person, Fixed weaponError, bool scoped) {
    return SpreadOf(person, weaponError, scoped, /*recoilShift=*/8);
}

Fixed charattr_GetCrosshairSpread(const DCB* person, Fixed weaponError, bool scoped) {
    return SpreadOf(person, weaponError, scoped, /*recoilShift=*/7);
}

Fixed charattr_ScaleRun(const DCB* person, Fixed step) {
    int percent = 0;
    if (ClassOf(person)) charattr_GetIntValue(ClassOf(person), CHAR_RUN_MODIFIER, &percent);
    return step + step * std::clamp(percent, -90, 100) / 100;
}

// --- Both ends of a game -----------------------------------------------------------------------------------------

struct RuleBit {
    uint32_t bit;
    CharEntry entry;
};
static constexpr RuleBit RULE_BITS[] = {{0x1, CHAR_RUN_MODIFIER}, {0x2, CHAR_ATTRIBUTES},   {0x4, CHAR_XHAIR_MUTE},
                                        {0x8, CHAR_RECOIL_MUTE},  {0x10, CHAR_SCOPE_MUTE},  {0x20, CHAR_RELOAD_MUTE},
                                        {0x1000, CHAR_HP_BONUS},  {0x2000, CHAR_MANA_BONUS}};

uint32_t charattr_PackRuleFlags() {
    uint32_t word = 0;
    for (const RuleBit& rule : RULE_BITS)
        if (disabled[rule.entry]) word |= rule.bit;
    return word;
}
void charattr_UnpackRuleFlags(uint32_t word) {
    for (const RuleBit& rule : RULE_BITS) disabled[rule.entry] = word & rule.bit;
}

uint32_t charattr_Crc(int characterClass, uint32_t mix) {
    const CharAttrClass& c = Get(characterClass);
    if (!c.number || c.number != characterClass) return 0;
    ByteWriter record;
    record.I32(c.number);
    record.U32(c.attributes);
    for (float value : c.reals) record.F32(value);
    for (int value : c.numbers) record.I32(value);
    return crc_Compute(record.Data().data(), record.Data().size()) ^ mix;
}

// --- The debug page ----------------------------------------------------------------------------------------------

std::string charattr_GetLabel(int characterClass) {
    switch (characterClass) {
    case 1:
        return "(1) Brackenford SP";
    case 2:
        return "(2) Ranger SP";
    case 3:
        return "(3) 10th Mtn SP";
    case 5:
        return "(5) SpecOps MP";
    case 6:
        return "(6) Medic MP";
    case 7:
        return "(7) Voredo MP";
    case 8:
        return "(8) Gunner MP";
    case 9:
        return "(8) Pilot MP";
    case 10:
        return "(8) Rifleman MP";
    case 11:
        return "(8) Engineer MP";
    default:
        return text_Format("(%d) Invalid Character Type", characterClass);
    }
}

std::string charattr_DescribeEntry(int characterClass, int entry) {
    float value = 0;
    charattr_GetValue(characterClass, entry, &value);
    bool allowed = entry >= 0 && entry < CHAR_ENTRIES && !disabled[static_cast<size_t>(entry)];
    return text_Format("%03d - %12s Value: %3.2f", entry, allowed ? "Is Allowed" : "Not Allowed",
                       static_cast<double>(value));
}

void charattr_DebugPage() {
    int own = player_Local->character_class;
    dbginfo_Print(10, 10, "CharAttr Display - Character " + charattr_GetLabel(own), DEBUG_TITLE);
    dbginfo_Print(20, 30, "[Attribbute Array]");
    for (int entry = 0; entry < CHAR_ENTRIES; ++entry)
        dbginfo_Print(20, 50 + DEBUG_LINE_STEP * entry, charattr_DescribeEntry(own, entry));
}
