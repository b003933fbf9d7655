// AI vehicles at work: a turret that follows the player, a gunship that circles them, ropes.
#include "fleet.h"
#include "game/role.h"
#include "world/sim/view/camera.h"

// From a place, in metres from the object, at the object.
static void LookAt(const DCB* object, float x, float y, float height) {
    FixedVec way{math_ToFixed(x), math_ToFixed(y), math_ToFixed(height)};
    cam_View.free = true;
    cam_View.pose = {object->pose.position + way, math_FixedAtan2(-way.y, -way.x),
                     math_FixedAtan2(2 * FIXED_ONE - way.z, math_Length2D(way.x, way.y)), 0};
}

SHOT(fleet_tank) {
    PlayedGame game;
    game.Play(2);
    game.Place(62, 4, 0);
    game.player->flags |= DCB_IMMUNE;
    VehicleDcb* tank = fleet_AddManned({.profile = "", .type = 1296, .x = 90, .heading = 30});
    if (!tank) return Picture(1, 1);
    game.EndTruce();
    dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_FOLLOW_ROUTE, 0, tank);
    game.Play(345);
    LookAt(tank, 5, -14, 6);
    return game.Draw();
}

SHOT(fleet_gunship) {
    PlayedGame game;
    game.Play(2);
    game.Place(62, 4, 0);
    game.player->flags |= DCB_IMMUNE;
    VehicleDcb* helicopter = fleet_AddManned({.profile = "", .type = 1300, .x = 90, .heading = 30});
    if (!helicopter) return Picture(1, 1);
    fleet_Drive(helicopter, 100, {{90, 60}, {0, 60}}, 25, 20);
    game.EndTruce();
    game.Play(1700);
    LookAt(helicopter, 9, -9, 1);
    return game.Draw();
}

SHOT(fleet_rope) {
    PlayedGame game;
    game.Play(2);
    VehicleDcb* helicopter = fleet_Add({.profile = "H_BHawkN", .type = 1281, .x = 70});
    if (!helicopter) return Picture(1, 1);
    fleet_Drive(helicopter, 100, {{90, 10}, {60, 10}}, 25, 25);
    dcb_ApplyAiSetting(AI_SETTING_ROPES, 1, 4, helicopter);
    game.Play(1700);
    LookAt(helicopter, 20, -20, -6);
    return game.Draw();
}
