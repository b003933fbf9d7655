// Cove Farm, the arena of the network games: from the air, and as a player finds it.
#include "support/game.h"

static constexpr float EAST = 105, NORTH = -80;   // its middle

static Picture Stand(float x, float y, float heading, float pitch = 0) {
    PlayedGame game("arena_dm.bms", 1280, 720);
    game.Place(EAST + x, NORTH + y, heading, pitch);
    game.Play(60);
    return game.Draw();
}

SHOT(arena_yard) { return Stand(-58, 0, 0); }
SHOT(arena_square) { return Stand(-20, -4, 20); }
SHOT(arena_lane) { return Stand(-34, 30, -20); }
SHOT(arena_north) { return Stand(0, -40, 90); }
