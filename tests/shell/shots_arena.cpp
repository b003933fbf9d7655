// Cove Farm, the arena of the network games: as players find it, and what its games are about.
#include "support/game.h"
#include "world/objects/dcb/pools.h"

static constexpr float EAST = 105, NORTH = -80;   // its middle

static Picture Stand(const char* mission, float x, float y, float heading, float pitch = 0, float up = 0) {
    PlayedGame game(mission, 1280, 720);
    game.Play(700);   // the start's count-down is over
    game.Place(EAST + x, NORTH + y, heading, pitch);
    game.Play(40);
    if (up) game.player->pose.position.z += math_ToFixed(up);
    return game.Draw();
}

SHOT(arena_above) { return Stand("arena_ctf.bms", -75, -45, 38, -25, 45); }
SHOT(arena_yard) { return Stand("arena_ctf.bms", -61, 5, -15); }
SHOT(arena_bay) { return Stand("arena_ctf.bms", -42, -33, 165); }
SHOT(arena_square) { return Stand("arena_aas.bms", -22, -8, 15); }
SHOT(arena_lane) { return Stand("arena_dm.bms", -44, -27, 15); }
SHOT(arena_targets) { return Stand("arena_sd.bms", 30, 4, 10); }
SHOT(arena_armory) { return Stand("arena_tdm.bms", -54, -10, -50); }
