#include "game/role.h"

GameRole game_Role;
PersonDcb* player_Local;
