// Which of the 255 weapons a player may take: 0 never, 1 always, 2 from the armory, 3 as the mission says. Without a
// list all are 1; then a mission's text (a name, a NUL and the state for each, an empty name at the end) has its say.
// It may also name classes: "sniper" with 0 is one that nobody plays there.
#pragma once
#include <array>
#include <cstdint>
#include <string_view>

extern std::array<uint8_t, 255> game_WeaponAvailability;   // the running match's; clients are told it
void game_ChooseWeapons();   // on the host at mission start, from its settings and the mission
void game_ApplyWeaponAvailability(uint8_t* table, const uint8_t* list, std::string_view text);
uint16_t game_MissionClasses();   // bit n: the mission allows class n
