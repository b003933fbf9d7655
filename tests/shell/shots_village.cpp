// The village as a place for a fight, in the shape of today's screens.
#include "support/game.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"

static Picture See(float x, float y, float heading, float pitch = 0, float hour = 9.5f) {
    PlayedGame game("island.bms", 1280, 720);
    if (!game.ok) return Picture(1, 1);
    game.SetHour(hour);
    game.Place(x, y, heading, pitch);
    game.Play(20);
    return game.Draw();
}

SHOT(village_path) { return See(-80, -53, 38, 2, 15); }
SHOT(village_street) { return See(-52, -31, 36, 4, 14); }
SHOT(village_ruin) { return See(-24, -14, 345, 2, 15); }
SHOT(village_farm) { return See(-47, -1, 35, 2, 12); }
SHOT(village_moonlit) { return See(-28, -16, 190, 4, 1); }
SHOT(village_grass) { return See(-104, -62, 15, -14); }

SHOT(village_above) {
    PlayedGame game("island.bms", 1280, 720);
    if (!game.ok) return Picture(1, 1);
    game.SetHour(10);
    game.Play(2);
    FixedVec eye{-10 * FIXED_ONE, -72 * FIXED_ONE, 0};
    eye.z = polytrn_GetGroundHeight(eye.x, eye.y) + 55 * FIXED_ONE;
    cam_View.free = true;
    cam_View.pose = {eye, ANGLE_QUARTER / 3 * 4, -ANGLE_QUARTER / 2, 0};
    return game.Draw();
}
