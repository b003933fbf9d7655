// Character classes: how well each kind of soldier hides, aims, reloads and bears wounds. Read once, at program start,
// from the sections CHARACTER1, CHARACTER2 ... of "charattr.def". A server can switch single values off for everybody;
// both ends compare a checksum of each class.
// The game itself does not call charattr_SetValue.
#pragma once
#include "core/math/fixed.h"
#include <cstdint>
#include <string>

struct DCB;

// The classes that players choose from, as PersonDcb::character_class has them.
enum CharacterClass { CHARACTER_MEDIC = 5, CHARACTER_SNIPER, CHARACTER_GUNNER, CHARACTER_RIFLEMAN, CHARACTER_ENGINEER };

// Entries: what can be asked for and switched off.
enum CharEntry {
    CHAR_ATTRIBUTES,
    CHAR_CLASS,   // its number
    CHAR_STEALTH,
    CHAR_HP_BONUS,
    CHAR_MANA_BONUS,
    CHAR_RECOIL_MUTE,
    CHAR_XHAIR_MUTE,
    CHAR_SCOPE_MUTE,
    CHAR_XHAIRDX_MUTE,
    CHAR_RELOAD_MUTE,
    CHAR_JUNGLE_CAMMO,
    CHAR_DESERT_CAMMO,
    CHAR_ARCTIC_CAMMO,
    CHAR_RUN_MODIFIER,
    CHAR_ENTRIES,
};
enum CharAttribute : uint32_t {
    CHARATTR_AUTO_SCOPE = 0x1,
    CHARATTR_SPREAD_BONUS = 0x2,
    CHARATTR_KNIFE_BONUS = 0x4,
    CHARATTR_MEDIC = 0x8,
    CHARATTR_WATER_GIRL = 0x20,
};

bool charattr_Load();
void charattr_Free();   // no classes, and nothing switched off
bool charattr_AttributesEnabled();
bool charattr_HasAttribute(int characterClass, uint32_t attributes);   // any of them
bool charattr_GetValue(int characterClass, int entry, float* out);     // false: switched off, or no such class
bool charattr_GetIntValue(int characterClass, int entry, int* out);
int charattr_GetCamouflage(int characterClass, int kind);             // one of the three entries; never switched off
bool charattr_SetValue(int characterClass, int entry, float value);   // false also for camouflage and the run
void charattr_EnableValue(int entry, bool enabled);
// Before a single-player game: each of game_Start.character_switches takes one entry away from all classes.
inline constexpr CharEntry CHARACTER_OPTIONS[] = {CHAR_ATTRIBUTES, CHAR_RECOIL_MUTE, CHAR_XHAIR_MUTE, CHAR_SCOPE_MUTE};
void charattr_ApplyProfileSwitches();

// What the rules ask. Only players have a class: for all others a value stays as it is.
bool charattr_Has(const DCB* person, CharAttribute attribute);
int32_t charattr_Raise(const DCB* person, CharEntry bonus, int32_t value);   // a bonus of 0.2 gives a fifth more
int32_t charattr_Lower(const DCB* person, CharEntry mute, int32_t value);    // a mute or stealth of 0.2 a fifth less
// How far a shot may stray, in the unit of a weapon's "error": that of the weapon, plus recoil and moving.
Fixed charattr_GetSpread(const DCB* person, Fixed weaponError, bool scoped);
Fixed charattr_GetCrosshairSpread(const DCB* person, Fixed weaponError, bool scoped);   // shows the recoil doubled
Fixed charattr_ScaleRun(const DCB* person, Fixed step);                                 // "RUN_MODIFIER" is in percent

uint32_t charattr_PackRuleFlags();   // the server's word: what is switched off
void charattr_UnpackRuleFlags(uint32_t word);
uint32_t charattr_Crc(int characterClass, uint32_t mix);   // both ends mix in the same value

std::string charattr_GetLabel(int characterClass);
std::string charattr_DescribeEntry(int characterClass, int entry);   // a line of the debug page
void charattr_DebugPage();                                           // of the local player's class
