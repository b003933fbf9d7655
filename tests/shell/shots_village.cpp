// The village as a place for a fight, in the shape of today's screens.
#include "support/game.h"
#include "world/env/daytime.h"
#include "world/objects/dcb/persondcb.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "world/terrain/surfaces.h"
#include <algorithm>
#include <cmath>
#include <numbers>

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
SHOT(village_moonlit) { return See(-30, -19, 255, 4, 1); }
SHOT(village_grass) { return See(-104, -62, 15, -14); }

SHOT(village_lamp) { return See(-80, -56, 35, -8, 23); }
SHOT(village_wall) { return See(-29, -15, 70, 10, 14.5f); }

// The doors of a cottage, which opens, and of a house that is locked.
SHOT(village_doors) {
    PlayedGame game("island.bms", 1280, 720);
    if (!game.ok) return Picture(1, 1);
    constexpr int COTTAGE = 414, LOCKED = 402;
    Picture both(1280, 720);
    for (int half : {0, 1}) {
        game.PlaceAt(half ? LOCKED : COTTAGE, 7, half ? 0 : -1, 180, -2);
        game.Play(20);
        Picture one = game.Draw();
        for (int y = 0; y < 720; ++y)
            std::copy_n(one.pixels.begin() + y * 1280 + 320, 640, both.pixels.begin() + y * 1280 + half * 640);
    }
    return both;
}

// By day, once the eye has got used to the room.
SHOT(village_bedroom) {
    PlayedGame game("island.bms", 1280, 720);
    if (!game.ok) return Picture(1, 1);
    constexpr int STOVE = 491;
    game.PlaceAt(STOVE, 1.5f, -1.2f, 145, -15);
    for (int second = 0; second < 3; ++second) game.Play(62), game.Draw();
    return game.Draw();
}

SHOT(village_crater) {
    PlayedGame game("island.bms", 1280, 720);
    if (!game.ok) return Picture(1, 1);
    constexpr int BLAST = 2;
    polytrn_AddScorch(25 * FIXED_ONE, -70 * FIXED_ONE, BLAST);
    game.Place(19, -70, 0, -16);
    game.Play(20);
    return game.Draw();
}

// Under the roof of the boat shed, and towards the sun above it.
SHOT(village_shed) {
    PlayedGame game("island.bms", 1280, 720);
    if (!game.ok) return Picture(1, 1);
    game.SetHour(10);
    game.PlaceAt(267, 0, 0, 0);
    Vec3 sun = env_GetSunDirection();
    game.player->pose.yaw = static_cast<Angle>(std::atan2(-sun.x, sun.z) / std::numbers::pi * 2 * ANGLE_QUARTER);
    game.player->pose.pitch = static_cast<Angle>(std::asin(sun.y) / std::numbers::pi * 2 * ANGLE_QUARTER);
    game.Play(2);
    for (int i = 0; i < 6; ++i) game.Draw();   // glare comes slowly
    return game.Draw();
}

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
