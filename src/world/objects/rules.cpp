/*
 * Storage for the running game's settings and the local player, shared by including code.
 */
#include "world/objects/rules.h"

GameRules game_Rules;
PersonDcb* player_Local;
