// The five player profiles: names, options, appearance and key bindings, kept in "player.sav", and their loadouts in
// "weapon.sav" (in an expansion's folder while one is active).
// Loaded at start-up; the menus edit the records in place and call profile_Save.
#pragma once
#include "game/settings/loadout.h"
#include <array>
#include <cstdint>
#include <string>
#include <vector>

inline constexpr int PROFILES = 5;
inline constexpr size_t PROFILE_BINDINGS = 190;

// One bindable action as the player has it.
struct ProfileBinding {
    uint16_t id = 0;       // its command
    uint16_t action = 0;   // its row in the input action table
    uint32_t flags = 0;    // AF_...
    uint32_t value = 0;
    uint32_t section = 0;   // of the key help, in the low 16 bits
    uint32_t order = 0;     // within the section; 0: last
    uint16_t key[2] = {}, modifier[2] = {};
    uint16_t mouse = 0, mouseModifier = 0;
    uint8_t joystick = 0, joystickModifier = 0;
    std::string description;   // key of its text in the key help's "Text", up to 37 characters
    bool operator==(const ProfileBinding&) const = default;
};

struct PlayerProfile {
    std::string name;     // 16 characters
    bool noName = true;   // the player has not given one
    int autoReload = 1;
    int noAutoMedic = 0;
    int gpsIcons = 1;
    int voice[2] = {};            // by side; 0: the appearance's own
    int mouseSensitivity = 128;   // 4 to 511
    int invertMouse = 0, mouseSmoothing = 0;
    int joystick = 0, invertJoystick = 0, forceFeedback = 0;
    int keepWeapons = 0, noZeroing = 0;
    int difficulty = 1;
    int campaign = -1;                         // the last one played; only the file needs it
    int characterSwitches[4] = {};             // single player: see charattr_ApplyProfileSwitches
    int upstreamLevel = 0, upstreamMode = 0;   // of the console's network tests
    int tipsSeen = 0, tipsKnown = 0;           // a bit for each TipId: shown once; twice, and no more
    std::string hello[3];                      // texts for the host, 127 characters each
    std::vector<ProfileBinding> bindings;
    bool operator==(const PlayerProfile&) const = default;
};

struct ProfileStore {
    std::array<PlayerProfile, PROFILES> profiles;
    std::array<LoadoutRecord, PROFILES> loadouts;   // the same index
    int current = -1;                               // -1: none
};
extern ProfileStore profile_Store;
PlayerProfile* profile_Current();   // null: none
LoadoutRecord* profile_CurrentLoadout();

void profile_Load();   // a damaged file is kept beside, and the defaults hold
void profile_Save();
// How a name, also that of the online service's characters, writes what was typed: "oe" for an o with two dots. It
// takes A to Z, digits, blanks, "-" and "."; "": this cannot stand in it.
std::string profile_SpellInName(char typed);
// At most 16 characters. False: it is empty or has a blank at an end, which leaves the player without a name.
bool profile_SetName(PlayerProfile* profile, std::string_view name);
const char* profile_DefaultName();   // what everybody is called who has not given a name
void profile_Select(int index);      // 0 to 4; others: none
void profile_SetDefaults(int index, const char* singlePlayerWeapon = "WPN_M4AUTO");

// Before a mission.
bool profile_ApplySessionOptions();   // options into game_Start, keys into the input actions; false: no profile
void profile_ApplyToGame();           // options and video options into the mission's copies
// Those that may also change while it runs:
void profile_ApplyOptions();
void profile_ApplyBindings();
void profile_FollowKeyboard();   // after another layout was chosen: the keys that the player has never changed

std::vector<ProfileBinding> profile_DefaultBindings();

// The files' bytes, for the above and for tests. Reading gives false, and changes nothing, for a damaged one.
std::vector<uint8_t> profile_WritePlayers(const std::array<PlayerProfile, PROFILES>& profiles);
bool profile_ReadPlayers(const std::vector<uint8_t>& data, std::array<PlayerProfile, PROFILES>* profiles);
std::vector<uint8_t> profile_WriteLoadouts(const std::array<LoadoutRecord, PROFILES>& loadouts);
bool profile_ReadLoadouts(const std::vector<uint8_t>& data, std::array<LoadoutRecord, PROFILES>* loadouts);
