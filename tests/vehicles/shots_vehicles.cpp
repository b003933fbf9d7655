// The proving ground and its vehicles: whole and manned, burning, bursting, and what is left of them.
#include "game/actions/actions.h"
#include "support/driven.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include <cmath>

// From the side and ahead, looking at its middle.
static void LookAt(const DCB* object, float distance, float around, float height) {
    float heading = static_cast<float>(object->pose.yaw / 683565275.6) + around * 0.0174533f;
    FixedVec at = object->pose.position;
    auto turn = [](float radians) {
        return static_cast<Angle>(static_cast<int64_t>(std::lround(double{radians} * 683565275.6)));
    };
    cam_View.free = true;
    cam_View.pose = {{at.x + math_ToFixed(distance * std::cos(heading)),
                      at.y + math_ToFixed(distance * std::sin(heading)), at.z + math_ToFixed(height)},
                     turn(heading + 3.14159f),
                     turn(-std::atan2(height - 1.2f, distance)),
                     0};
}

static Picture See(float x, float y, float heading, float pitch) {
    DrivenGame game(1024, 768);
    if (!game.ok) return Picture(1, 1);
    game.Place(x, y, heading, pitch);
    game.Play(20);
    return game.Draw();
}
SHOT(proving_start) { return See(50, -85, 0, 0); }
SHOT(proving_row) { return See(74, -62, 235, -6); }
SHOT(proving_aircraft) { return See(50, -84, 180, -2); }
SHOT(proving_bridge) { return See(112, -96, 215, -2); }
SHOT(proving_jump) { return See(98, -92, 30, -4); }
SHOT(proving_boats) { return See(216, -102, 0, -3); }
SHOT(proving_house) { return See(66, -110, 215, 0); }
