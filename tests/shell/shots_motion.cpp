// How people move, as a player sees it: a picture every few ticks.
#include "combat/rounds/range.h"
#include "world/sim/view/camera.h"

static constexpr int COLUMNS = 6, WIDTH = 300, HEIGHT = 200;

// One's own death in the campaign, from the shot until the flash hides it.
SHOT(motion_death) {
    Strip strip(COLUMNS, 4, WIDTH, HEIGHT);
    PlayedGame game("tarn1.bms", WIDTH, HEIGHT);
    if (!game.ok) return strip.picture;
    game.Place(-70, -48, 35);
    game.Play(175);   // so that the game is over while they fall
    PersonDcb* enemy = nullptr;
    for (PersonDcb& person : dcb_People())
        if (person.item_index && person.team == 2) enemy = &person;
    if (!enemy) return strip.picture;
    FixedVec chest = ChestOf(game.player);
    FixedPose toEnemy{chest, game.player->pose.yaw - Degrees(15)};
    enemy->pose.position = OnGround(math_PointAhead(toEnemy, 25 * FIXED_ONE));
    game.player->health = 1;
    game.Draw();
    Range::Shoot("RIFLE_556", math_PointAhead(toEnemy, 3 * FIXED_ONE), chest, enemy);
    for (int i = 0; i < COLUMNS * 4; ++i) {
        game.Play(i < COLUMNS * 2 ? 4 : 24);
        strip.Add(game.Draw());
    }
    return strip.picture;
}

// A comrade who runs, stops, and kneels before he has quite stopped.
SHOT(motion_comrade) {
    Strip strip(COLUMNS, 3, WIDTH, HEIGHT);
    Range range(2 * WIDTH, 2 * HEIGHT);
    if (!range.game.ok) return strip.picture;
    PersonDcb* man = Range::PutDummy(Meadow(0, 0), 180, 1);
    wpn_ArmSoldiers();
    man->control = CONTROL_MOVE;
    range.game.Play(60);
    cam_View.free = true;
    cam_View.pose = {man->pose.position + Metres(-1.5, -4, 1), ANGLE_QUARTER, 0, 0};
    range.game.Draw();
    for (int i = 0; i < COLUMNS * 3; ++i) {
        if (i == 3) man->control = 0;
        if (i == 11) man->control = CONTROL_CROUCH;
        range.game.Play(i < 3 ? 2 : 1);
        strip.Add(range.game.Draw());
    }
    return strip.picture;
}
