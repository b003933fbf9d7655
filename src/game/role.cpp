#include "game/role.h"

GameRules game_Rules;
PersonDcb* player_Local;
