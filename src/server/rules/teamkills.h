// Players who spoil the game: who kills their own side or themselves too often is sent away, and who hoards a flag
// loses it.
#pragma once

void server_TeamKillCheck();   // once a second
