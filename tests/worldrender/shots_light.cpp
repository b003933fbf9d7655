// The island in its light, with all that stands on it: shadows on the ground, the sun over the fields, the moon.
#include "support/game.h"
#include "world/objects/dcb/persondcb.h"
#include "world/sim/view/camera.h"

// Metres as missions count them, `up` from the ground.
static Picture From(float x, float y, float up, float heading, float pitch, float hour) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.SetHour(hour);
    game.Place(x, y, heading, pitch);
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
