// Players who spoil the game: who kills their own side or themselves too often is sent away, and who hoards a flag
// loses it.
#pragma once

struct ServerPlayerSlot;

// After the kill has scored. Who steps into a comrade's fire again and again must not have them sent away: each counts
// twice at most, also if they leave and come back.
void server_CountComradeKilled(ServerPlayerSlot* killer, const ServerPlayerSlot& victim);

void server_TeamKillCheck();   // once a second
