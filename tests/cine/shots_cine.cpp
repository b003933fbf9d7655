// Openings and end screens, as a player sees them.
#include "cine/player.h"
#include "hud/overlays/overlays.h"
#include "server/rules/gameover.h"
#include "support/game.h"

static Picture DrawOpening(const char* mission, int tick, int width = 1024, int height = 768) {
    PlayedGame game(mission, width, height, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    while (game.ok && cine_Player.tick < tick && cine_IsPlaying()) game.Play(1);
    return game.Draw();
}

SHOT(cine_loading) { return DrawOpening("tarn1.bms", 45); }
SHOT(cine_flight) { return DrawOpening("tarn1.bms", 200); }
SHOT(cine_crossfade) { return DrawOpening("tarn1.bms", 310); }
SHOT(cine_ride) { return DrawOpening("tarn1.bms", 420); }
SHOT(cine_ride_wide) { return DrawOpening("tarn1.bms", 420, 1280, 720); }
SHOT(cine_guard) { return DrawOpening("tarn1.bms", 620); }
SHOT(cine_player) { return DrawOpening("tarn1.bms", 900); }
SHOT(cine_night_flight) { return DrawOpening("tarn2.bms", 200); }
SHOT(cine_night_ride) { return DrawOpening("tarn2.bms", 420); }
SHOT(cine_night_guard) { return DrawOpening("tarn2.bms", 620); }
SHOT(cine_night_player) { return DrawOpening("tarn2.bms", 900); }
SHOT(cine_home_flight) { return DrawOpening("tarn3.bms", 200); }
SHOT(cine_home_ride) { return DrawOpening("tarn3.bms", 420); }
SHOT(cine_home_guard) { return DrawOpening("tarn3.bms", 620); }
SHOT(cine_home_player) { return DrawOpening("tarn3.bms", 900); }

static Picture DrawEnd(const char* mission, int winner, int ticks, int width = 1024, int height = 768) {
    constexpr int DRAWN_EVERY = 20;
    PlayedGame game(mission, width, height);
    game.Play(100);
    if (winner != 1) overlay_SetFailureText("You have shot a villager.");
    server_GameOver(winner);
    for (int tick = 0; tick < ticks; tick += DRAWN_EVERY) {
        game.Play(DRAWN_EVERY);
        game.Draw();
    }
    return game.Draw();
}

SHOT(cine_won) { return DrawEnd("tarn1.bms", 1, 1000); }
SHOT(cine_won_wide) { return DrawEnd("tarn1.bms", 1, 1000, 1280, 720); }
SHOT(cine_lost) { return DrawEnd("tarn1.bms", 2, 1000); }
SHOT(cine_lost_wide) { return DrawEnd("tarn1.bms", 2, 1000, 1280, 720); }
SHOT(cine_ending) { return DrawEnd("tarn3.bms", 1, 300); }
