// A guard of the starter mission, face to face.
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include <cmath>

SHOT(game_guard_face) {
    PlayedGame game;
    if (!game.ok) return Picture(1, 1);
    game.SetHour(9.5f);
    for (PersonDcb& person : dcb_People()) {
        if (!person.item || &person == game.player) continue;
        float heading = static_cast<float>(person.body_yaw) / 11930464.7f, along = heading * 3.14159265f / 180;
        game.Place(math_ToFloat(person.pose.position.x) + 0.8f * std::cos(along),
                   math_ToFloat(person.pose.position.y) + 0.8f * std::sin(along), heading + 180);
        break;
    }
    return game.Draw();
}
