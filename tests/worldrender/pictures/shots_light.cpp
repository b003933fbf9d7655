// The island in its light, with all that stands on it: shadows on the ground, the sun over the fields, the moon.
#include "support/game.h"
#include "world/objects/dcb/persondcb.h"
#include "world/sim/view/camera.h"
#include "world/terrain/surfaces.h"

// Metres as missions count them, `up` from the ground.
static Picture From(float x, float y, float up, float heading, float pitch, float hour, bool scorched = false) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.SetHour(hour);
    game.Place(x, y, heading, pitch);
    FixedVec at = math_PointAhead(game.player->pose, 8 * FIXED_ONE);
    if (scorched) {
        polytrn_AddScorch(at.x, at.y, 2);
        polytrn_AddScorch(at.x + 9 * FIXED_ONE, at.y - 4 * FIXED_ONE, 7);
        polytrn_AddScorch(at.x + 14 * FIXED_ONE, at.y + 12 * FIXED_ONE, 8);
    }
    game.Play(20);
    cam_View.free = true;
    cam_View.pose = game.player->pose;
    cam_View.pose.position.z += static_cast<Fixed>(up * 65536);
    Picture picture = game.Draw();
    cam_View.free = false;
    return picture;
}

SHOT(light_shadows) { return From(-75, -60, 40, 40, -25, 9.5f); }
SHOT(light_sunset) { return From(-40, -60, 1.7f, 160, 8, 17.4f); }
SHOT(light_moon) { return From(-75, -60, 1.7f, 34, 20, 20.5f); }
SHOT(light_bay) { return From(-150, -95, 1.7f, -60, -5, 14); }
SHOT(light_scorched) { return From(-75, -60, 7, 34, -25, 11, true); }
