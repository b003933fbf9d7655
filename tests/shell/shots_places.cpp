// The same twelve places at a first start's settings, to be compared before and after a change of the picture. With
// "card" before the name they show what a graphics card's owner sees.
#include "game/actions/actions.h"
#include "input/input.h"
#include "render/lights/lights.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include "worldrender/particles/particles.h"
#include <cmath>
#include <optional>

namespace {

// One game with the settings of a first start, whatever the machine has stored, so that pictures
// taken before and after a change can be compared. Most shots need it for a single line: the
// picture is returned by value and the game ends with the temporary Visit.
class Visit {
public:
    // Members are set up in the order of their declaration, so game comes before settings_. It is
    // an optional for that reason: it starts empty, and the body fills it once the settings are
    // there.
    explicit Visit(float hour, const char* mission = "island.bms") : settings_(test_FirstSettings()) {
        game.emplace(mission, 1280, 720, /*firstStart=*/false, settings_);
        if (game->ok) game->SetHour(hour);
    }
    // May be called after other play, for it only moves the player on. A mission that failed to
    // start gives a picture of one pixel.
    Picture From(float x, float y, float heading, float pitch = 0) {
        if (!game->ok) return Picture(1, 1);
        game->Place(x, y, heading, pitch);
        game->Play(20);
        return game->Draw();
    }
    std::optional<PlayedGame> game;

private:
    GameSettings settings_;
};

}   // namespace

SHOT(place_path) { return Visit(15).From(-80, -53, 38, 2); }
SHOT(place_meadow) { return Visit(10).From(-104, -62, 15, -14); }
SHOT(place_square) { return Visit(14).From(-44, -34, 55, -4); }
SHOT(place_dusk) { return Visit(19.2f).From(-52, -31, 36, -2); }
SHOT(place_beach) { return Visit(9).From(-165, -112, 120, -3); }
SHOT(place_wood) { return Visit(15).From(-290, 20, 60, -4); }
SHOT(place_farm) { return Visit(12).From(-47, -1, 35, 0); }
SHOT(place_lamp) { return Visit(23).From(-80, -56, 35, -8); }

SHOT(place_rock) {
    Visit visit(11);
    return visit.From(60, 110, 35, 4);
}

SHOT(place_crag) { return Visit(10).From(118, 196, 50, 6); }   // the highest, over the lookout
SHOT(place_slope) { return Visit(14).From(100, 128, 40, 0); }

// As after the alarm, when the lamps are on.
static Picture AtMast(float x, float y, float heading, float pitch) {
    Visit visit(2, "tarn2.bms");
    // Switched after the mission has started and before From, whose 20 ticks and frame then have
    // the lamps on.
    light_SetSwitch(0, true);
    return visit.From(x, y, heading, pitch);
}
SHOT(place_mast) { return AtMast(146, 145, 48, 8); }
SHOT(place_mastfoot) { return AtMast(157, 160, 200, -14); }
SHOT(place_mastlamp) { return AtMast(142, 147, 45, -15); }

SHOT(place_landing) { return Visit(2, "tarn2.bms").From(180, -68, 45, -12); }
SHOT(place_landingday) { return Visit(14, "tarn2.bms").From(180, -68, 45, -12); }

// A great blast's smoke, where it meets the ground.
SHOT(place_smoke) {
    Visit visit(11);
    visit.From(-104, -62, 15, -4);
    if (!visit.game->ok) return Picture(1, 1);
    FixedVec at = math_PointAhead(visit.game->player->pose, 12 * FIXED_ONE);
    // The point ahead follows the player's pose, so its height is replaced: a quarter of a metre
    // above the ground at that spot.
    at.z = polytrn_GetGroundHeight(at.x, at.y) + FIXED_ONE / 4;
    ptl_SpawnEffect({.name = "Effect_GiantExp", .position = at});
    visit.game->Play(60);
    return visit.game->Draw();
}

SHOT(place_room) {
    Visit visit(9.5f);
    if (!visit.game->ok) return Picture(1, 1);
    visit.game->PlaceAt(200, -1.9f, -2.4f, 40);
    // Frames are drawn between the ticks too, since the eye gets used to the light only as
    // pictures are drawn.
    for (int second = 0; second < 3; ++second) visit.game->Play(62), visit.game->Draw();
    return visit.game->Draw();
}

// A guard from two metres.
SHOT(place_soldier) {
    Visit visit(9.5f);
    if (!visit.game->ok) return Picture(1, 1);
    visit.game->Play(400);
    for (const PersonDcb& guard : dcb_People()) {
        if (!guard.item || &guard == visit.game->player) continue;
        // Yaw becomes degrees, then radians for the sine and cosine. A guard who faces 90 degrees
        // gets the player two metres north of him, looking along 262: back at him, but 8 degrees
        // off the straight line.
        float degrees = static_cast<float>(guard.body_yaw) / 11930464.7f, along = degrees * 3.14159265f / 180;
        return visit.From(math_ToFloat(guard.pose.position.x) + 2 * std::cos(along),
                          math_ToFloat(guard.pose.position.y) + 2 * std::sin(along), degrees + 172, -12);
    }
    return Picture(1, 1);
}

SHOT(place_firing) {
    Visit visit(9.5f);
    visit.From(-75, -60, 40);
    inp_QueueAction(ACTION_FIRE, /*value=*/0, INPUT_MOUSE);
    // A single tick takes up the queued shot; more of them would let the flash pass before the
    // frame is drawn.
    visit.game->Play(1);
    return visit.game->Draw();
}

SHOT(place_above) {
    Visit visit(10);
    if (!visit.game->ok) return Picture(1, 1);
    visit.game->Play(2);
    FixedVec eye{-150 * FIXED_ONE, -120 * FIXED_ONE, 0};
    eye.z = polytrn_GetGroundHeight(eye.x, eye.y) + 60 * FIXED_ONE;
    cam_View.free = true;
    // Yaw is -120 degrees. The division comes first because four quarters make a full turn, which
    // a 32-bit angle cannot hold.
    cam_View.pose = {eye, ANGLE_QUARTER / 3 * -4, -ANGLE_QUARTER / 10, 0};
    return visit.game->Draw();
}
