// Sides: who fights whom. A team's number alone does not tell. In a game without sides all players have the same one
// and are enemies, as some soldiers of a mission are everybody's. Team 0 is nobody's: no enemy and no comrade.
//
// What is a team's, as a flag, a zone or a vehicle that only its people may drive, goes by the number.
#pragma once
#include <cstdint>

struct DCB;

inline constexpr int8_t TEAM_OF_ONE = -1;   // the side of who fights everybody, and of rounds that nobody fired

int8_t SideOf(const DCB* object);   // its team, or TEAM_OF_ONE

// Both are false when one of them is null. Everybody is their own comrade.
bool AreComrades(const DCB* a, const DCB* b);
bool AreEnemies(const DCB* a, const DCB* b);
