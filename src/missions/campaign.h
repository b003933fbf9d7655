// The campaign: the missions whose titles have numbers, and which of them each player has won. Kept in "campaign.txt",
// with a line for each win: the profile and the mission's file.
#pragma once
#include <string_view>

struct MissionEntry;

bool campaign_Has(const MissionEntry& mission);
bool campaign_IsWon(int profile, std::string_view missionFile);   // as of the last of these two:
void campaign_Load();
void campaign_KeepWin(int profile, std::string_view missionFile);
void campaign_Forget(int profile);   // they begin anew
