// A guard of the starter mission, face to face.
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include <cmath>

// From the front and a little to one side.
static Picture Meet(float distance, float aside, float hour = 9.5f) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.SetHour(hour);
    game.Play(400);
    for (PersonDcb& person : dcb_People()) {
        if (!person.item || &person == game.player) continue;
        float heading = static_cast<float>(person.body_yaw) / 11930464.7f, along = heading * 3.14159265f / 180;
        game.Place(math_ToFloat(person.pose.position.x) + distance * std::cos(along),
                   math_ToFloat(person.pose.position.y) + distance * std::sin(along), heading + 180 + aside);
        break;
    }
    game.Play(4);
    return game.Draw();
}
SHOT(game_guard_face) { return Meet(0.8f, 0); }
SHOT(game_guard) { return Meet(5, -12); }
SHOT(game_guard_sunlit) { return Meet(0.8f, -15, 15); }
