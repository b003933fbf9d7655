// The player's weapons in the running game.
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "support/game.h"
#include <algorithm>

// Each picture is a moment of what the player does.
class Acts {
public:
    Acts(int columns, int rows) : strip_(columns, rows, WIDTH, HEIGHT), game_("island.bms", WIDTH, HEIGHT) {
        if (!game_.ok) return;
        game_.Place(-75, -60, 40, -4);
        game_.Play(30);
    }
    Acts& Press(int command) {
        if (game_.ok) game_.Press(command);
        return *this;
    }
    Acts& WalkToAWall() {
        if (!game_.ok) return *this;
        game_.PlaceAt(200, 2.2f, -9, 90);
        game_.Play(150, {ACTION_FORWARD});
        return *this;
    }
    Acts& After(int ticks) {
        if (!game_.ok) return *this;
        game_.Play(ticks);
        strip_.Add(game_.Draw());
        return *this;
    }
    Picture Take() { return strip_.picture; }

private:
    static constexpr int WIDTH = 560, HEIGHT = 420;
    Strip strip_;
    PlayedGame game_;
};

SHOT(weapons_hands) {
    Acts s(3, 2);
    s.After(0).Press(ACTION_WEAPONS + 2).After(80).Press(ACTION_WEAPONS + 1).After(80);
    s.Press(ACTION_WEAPONS + 2).After(80).Press(ACTION_TOGGLE_SCOPE).After(20).Press(ACTION_WEAPONS + 3).After(80);
    return s.Take();
}

// Up to the eye and down again; the binoculars; and a wall, which must not cut through the gun.
SHOT(weapons_views) {
    Acts s(4, 2);
    s.Press(ACTION_TOGGLE_SCOPE)
        .After(7)
        .After(20)
        .Press(ACTION_CYCLE_NEXT)
        .After(2)
        .Press(ACTION_TOGGLE_SCOPE)
        .After(20);
    s.Press(ACTION_BINOCULARS).After(5).Press(ACTION_BINOCULARS).After(5);
    s.WalkToAWall().After(10).Press(ACTION_WEAPONS + 2).After(80);
    return s.Take();
}

// Pictures that a weapon lays over its scope: one that stays, one that slides with the zeroing, one that is scaled.
SHOT(weapons_sights) {
    Acts s(2, 1);
    WeaponDef& w = *player_Weapon();
    w.sights_count = 3;
    w.sights[0] = {.image = {.file = "BinoCH.tga"}, .material_mode = 0x631, .x = 312, .y = 184, .w = 400, .h = 400};
    w.sights[1] = {.image = {.file = "BinoCH.tga"},
                   .material_mode = 0x631,
                   .x = 462,
                   .y = 334,
                   .w = 100,
                   .h = 100,
                   .slides = true,
                   .slide = 60};
    w.sights[2] = {.image = {.file = "BinoCH.tga"},
                   .material_mode = 0x632,
                   .x = 112,
                   .y = 284,
                   .w = 200,
                   .h = 200,
                   .scales = true};
    s.Press(ACTION_TOGGLE_SCOPE)
        .After(20)
        .Press(ACTION_ZERO_UP)
        .Press(ACTION_ZERO_UP)
        .Press(ACTION_SIGHTS_DOT)
        .After(2);
    return s.Take();
}

SHOT(weapons_reload) {
    Acts s(4, 4);
    player_Slot()->loaded = 3;
    s.Press(ACTION_RELOAD).After(10);
    for (int i = 0; i < 7; ++i) s.After(18);
    s.Press(ACTION_WEAPONS + 2).After(80);
    player_Slot()->loaded = 3;
    s.Press(ACTION_RELOAD).After(10);
    for (int i = 0; i < 6; ++i) s.After(15);
    return s.Take();
}

// The rifle goes, the pistol comes: a frame every four ticks, from the moment when its key is pressed.
SHOT(motion_weapon) {
    static constexpr int COLUMNS = 6, ROWS = 3, WIDTH = 300, HEIGHT = 200, EVERY = 4;
    Strip strip(COLUMNS, ROWS, WIDTH, HEIGHT);
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    if (!game.ok) return strip.picture;
    game.Place(-75, -60, 40, -4);
    game.Play(30);
    game.Draw();
    game.Press(ACTION_WEAPONS + 2);
    for (int i = 0; i < COLUMNS * ROWS; ++i) {
        strip.Add(game.Draw());
        game.Play(EVERY);
    }
    return strip.picture;
}
