// Loadouts: what a player carries. A loadout text is a list of fields, each ended by a NUL, the last one empty; every
// four describe an item: its name, two amounts and the ammunition type, "-1" where nothing was chosen.
#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

inline constexpr size_t LOADOUT_TEXT = 2048;
inline constexpr int FIRST_CLASS = 5, RIFLEMAN_CLASS = 8, LAST_CLASS = 9;
inline constexpr const char* CLASS_NAMES[] = {"medic", "sniper", "gunner", "rifleman", "engineer"};   // in files
// The class itself, or the first that may be played: bit n of `allowed` is class n. Where none may, the rifleman; for
// what is no class, what was wanted.
int loadout_PickClass(uint32_t allowed, int wanted);

struct LoadoutSide {
    uint8_t characterClass = 8;
    uint8_t nationality = 0, division = 0;
    uint16_t combination = 0;            // the appearance's packed code; 0: the side's usual one
    std::array<std::string, 16> texts;   // of class c at c - FIRST_CLASS
    bool operator==(const LoadoutSide&) const = default;
};
struct LoadoutRecord {
    LoadoutSide side[2];
    std::string singlePlayer;
    bool operator==(const LoadoutRecord&) const = default;
};

struct LoadoutItem {
    std::string name;
    int amount[2] = {-1, -1};
    int type = -1;
};
std::string loadout_Pack(const std::vector<LoadoutItem>& items);   // cut after the last item that fits
std::vector<LoadoutItem> loadout_Unpack(std::string_view packed);

// What the local player has at hand: 255 entries, one for each weapon definition's number.
inline constexpr int LOADOUT_WEAPONS = 255;
struct LoadoutWeapon {
    bool inUse = false;
    std::string name;   // 31 characters
};
using LoadoutList = std::array<LoadoutWeapon, LOADOUT_WEAPONS>;
void mainmenu_UnpackLoadout(LoadoutList* list, std::string_view packed);

// The weapons that a mission names itself: texts ended by an empty one.
void loadout_SetMissionWeapons(std::string* to, const char* list, size_t most = LOADOUT_TEXT);
