// Openings and end screens, as a player sees them.
#include "cine/player.h"
#include "game/actions/actions.h"
#include "hud/overlays/overlays.h"
#include "missions/events/orders.h"
#include "server/rules/gameover.h"
#include "support/dialogs.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"

static Picture DrawOpening(const char* mission, int tick, int width = 1024, int height = 768) {
    PlayedGame game(mission, width, height, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    while (game.ok && cine_Player.tick < tick && cine_IsPlaying()) game.Play(1);
    return game.Draw();
}

// First Light's whole film, a picture every 24 ticks: cameras that jerk, or pass through something, show here.
SHOT(motion_film) {
    constexpr int COLUMNS = 6, ROWS = 6, WIDTH = 320, HEIGHT = 180, TICKS = 24;
    Strip strip(COLUMNS, ROWS, WIDTH, HEIGHT);
    PlayedGame game("tarn1.bms", WIDTH, HEIGHT, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    game.Play(5 * TICKS);
    for (int i = 0; i < COLUMNS * ROWS; ++i) {
        game.Play(TICKS);
        strip.Add(game.Draw());
    }
    return strip.picture;
}

SHOT(cine_loading) { return DrawOpening("tarn1.bms", 45); }
SHOT(cine_flight) { return DrawOpening("tarn1.bms", 200); }
SHOT(cine_cut) { return DrawOpening("tarn1.bms", 315); }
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

static Picture DrawEnd(const char* mission, int winner, int ticks, int width = 1024, int height = 768,
                       const std::string& text = {}) {
    constexpr int DRAWN_EVERY = 20;
    PlayedGame game(mission, width, height);
    game.Play(100);
    if (winner != 1) overlay_SetFailureText(text.empty() ? "You have shot a villager." : text);
    if (winner == 1) overlay_SetDirectiveText(text.empty() ? "The village is safe." : text, /*won=*/true);
    server_GameOver(winner);
    for (int tick = 0; tick < ticks; tick += DRAWN_EVERY) {
        game.Play(DRAWN_EVERY);
        game.Draw();
    }
    return game.Draw();
}

SHOT(cine_won) { return DrawEnd("tarn1.bms", 1, 1000); }
SHOT(cine_won_wide) { return DrawEnd("tarn1.bms", 1, 1000, 1280, 720); }
SHOT(cine_won_dusk) { return DrawEnd("tarn2.bms", 1, 1000, 1280, 720); }
SHOT(cine_lost) { return DrawEnd("tarn1.bms", 2, 1000); }
SHOT(cine_lost_wide) { return DrawEnd("tarn1.bms", 2, 1000, 1280, 720); }
SHOT(cine_lost_dusk) { return DrawEnd("tarn2.bms", 2, 1000, 1280, 720); }
static const std::string LONG_TEXT =
    "The village is safe, the harbour is yours, the pilot sits by the fire and tells of "
    "the night in the farm's cellar, and nobody asks any more who left the gate open.";
SHOT(cine_won_text) { return DrawEnd("tarn1.bms", 1, 1000, 1024, 768, LONG_TEXT); }
SHOT(cine_lost_text) { return DrawEnd("tarn1.bms", 2, 1000, 1024, 768, LONG_TEXT); }
// As the mission's last event has it: the helicopter comes from the sea, where it waits.
static Picture DrawEnding(int ticks) {
    constexpr int HELICOPTER = 1303, ABOVE_THE_PAD = 2;
    PlayedGame game("tarn3.bms", 1024, 768);
    game.Play(600);
    order_MoveTo(obj_FindBySsn(POOL_MOVING, HELICOPTER), order_FindMarker(ABOVE_THE_PAD));
    server_GameOver(1);
    game.Play(ticks);
    return game.Draw();
}
SHOT(cine_ending) { return DrawEnding(60); }
SHOT(cine_ending_text) { return DrawEnding(350); }
SHOT(cine_ending_sea) { return DrawEnding(600); }

// The morning after the last mission: Lark comes to those who sit round the fire.
SHOT(cine_morning) { return DrawEnd("tarn6.bms", 1, 1900, 1280, 720); }

// The editor in the middle of an opening, with a dialog open.
static Picture DrawEditor(std::initializer_list<const char*> clicks, int width = 1024, int height = 768) {
    PlayedGame game("tarn1.bms", width, height, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    while (game.ok && cine_Player.tick < 200 && cine_IsPlaying()) game.Play(1);
    game.Press(ACTION_CINE_EDITOR);
    game.Play(3);
    DialogUser author([&] { game.Play(1); });
    for (const char* text : clicks) author.Click(text);
    return game.Draw();
}

SHOT(cine_editor) { return DrawEditor({}); }
SHOT(cine_editor_menu) { return DrawEditor({"File"}); }
SHOT(cine_editor_insert) { return DrawEditor({"Insert Event"}); }
SHOT(cine_editor_camera) { return DrawEditor({"Insert Event", "Move Camera", "OK"}); }
SHOT(cine_editor_camera_wide) { return DrawEditor({"Insert Event", "Move Camera", "OK"}, 1280, 720); }
SHOT(cine_editor_camera_small) { return DrawEditor({"Insert Event", "Move Camera", "OK"}, 800, 600); }
SHOT(cine_editor_text) { return DrawEditor({"Insert Event", "Text Fade", "OK"}); }
SHOT(cine_editor_image) { return DrawEditor({"Insert Event", "Image Fade", "OK"}); }
SHOT(cine_editor_load) { return DrawEditor({"File", "Load"}); }
