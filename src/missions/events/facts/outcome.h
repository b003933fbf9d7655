// The mission's win and lose conditions, 1 to 31: which are announced to the player and which are met. Events set them,
// the HUD and the end screens show them, saves keep them. Meeting one ends nothing: that is an action of its own.
// Only the first eight have texts and scores.
#pragma once
#include <cstdint>

struct EventOutcome {
    uint32_t win_met = 0, lose_met = 0;   // bit n: condition n
    uint32_t win_active = 0, lose_active = 0;
};
extern EventOutcome evt_Outcome;
void evt_RestoreOutcome(const EventOutcome& outcome);   // of a saved game, with the texts for the end screens

void evt_GetMetConditions(uint32_t* win, uint32_t* lose);
void evt_GetActiveConditions(uint32_t* win, uint32_t* lose);

void evt_MeetWinCondition(int condition);
void evt_MeetLoseCondition(int condition);
void evt_ShowWinCondition(int condition, bool active, bool sound);   // sound: also at the clients of a network game
void evt_ShowLoseCondition(int condition, bool active, bool sound);
