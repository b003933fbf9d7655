// Players who spoil the game: who kills his own side or himself too often is sent away, and who hoards a flag loses it.
#pragma once

void server_TeamKillCheck();   // once a second
