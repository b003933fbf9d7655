// Presence: once a second, who is alive and who stands in a zone or near a flag; both earn points with time.
// Owns the mission's lists of flags and hills, so that no second has to search the pools.
#pragma once

void server_ListGoals();   // at mission start; also counts each side's flags and targets
void server_ScorePresence();
void server_SendNextFlagState();   // one flag a second, in turn
