// Hands: what a person's upper body shows of their weapon, and how steadily they hold it. Once per world tick for every
// living person, on every machine, before their animations advance.
#pragma once

#include <cstdint>

struct PersonDcb;

// How much moving spoils a player's aim, in tenths of the usual. Scripts change it ("accuracyspread").
inline constexpr int32_t AIM_SPREAD_USUAL = 10;
extern int32_t sim_AimSpread;

void person_TickHands(PersonDcb* person);
