// Game over: when a game ends, who has won, and the count-down after which the mission is left.
#pragma once

struct ServerPlayerSlot;

void server_CheckWinConditions();   // once a second
void server_GameOver(int winner);   // a team, 0 for none; in a game for one player 1 wins and all else loses
void server_EndGameCommand();       // without a winner

void server_TellGameOver(ServerPlayerSlot* slot);   // and takes them out of the game
void server_TickEndCountdown();                     // once a frame
