// The running game: the starter mission as a player sees it.
#include "support/game.h"

static Picture See(float x, float y, float heading, float pitch, float hour) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.SetHour(hour);
    game.Place(x, y, heading, pitch);
    game.Play(20);
    return game.Draw();
}

SHOT(game_start) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.Play(60);
    return game.Draw();
}
SHOT(game_village) { return See(-75, -60, 40, 0, 9.5f); }
SHOT(game_square) { return See(-44, -44, 70, 2, 9.5f); }
SHOT(game_house) { return See(-40, -4, 150, 2, 9.5f); }
