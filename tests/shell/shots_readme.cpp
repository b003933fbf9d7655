// The pictures of README.md. When the game looks different: `./check shots card readme_`, then with each of them
// `convert build/shots/readme_fight_card.png -shave 1x1 -resize 1280x720! -quality 85 docs/fight.jpg`.
// Three more are campaign_long_way_round_harbour, campaign_iron_bridge and campaign_last_light.
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "game/ticks.h"
#include "hud/hud.h"
#include "missions/events/airlift.h"
#include "missions/events/orders.h"
#include "support/missions/driven.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"
#include <cmath>

static constexpr int WIDTH = 1280, HEIGHT = 720;
static constexpr float DEGREE = 0.0174533f;

struct Spot {
    float x, y;   // metres east and north
};
// So many metres from an object, in this direction.
static Spot From(const DCB* object, float metres, float degrees) {
    const FixedVec& at = object->pose.position;
    return {math_ToFloat(at.x) + metres * std::cos(degrees * DEGREE),
            math_ToFloat(at.y) + metres * std::sin(degrees * DEGREE)};
}

static Angle ToAngle(float degrees) { return static_cast<Angle>(static_cast<int64_t>(degrees * 11930464.7)); }

static void PutSoldier(int ssn, Spot spot) {
    DCB* soldier = obj_FindBySsn(POOL_PEOPLE, ssn);
    Fixed x = math_ToFixed(spot.x), y = math_ToFixed(spot.y);
    soldier->pose.position = {x, y, polytrn_GetGroundHeight(x, y)};
    soldier->previous = soldier->pose;
}

// "First Light": at the west end of the village, with the comrades under fire.
SHOT(readme_fight) {
    constexpr int FARROW = 2, BRANDT = 3;
    constexpr float HEADING = 30;
    PlayedGame game("tarn1.bms", WIDTH, HEIGHT);
    game.Place(-70, -48, HEADING);
    PutSoldier(FARROW, From(game.player, 6, HEADING + 26));
    PutSoldier(BRANDT, From(game.player, 8, HEADING - 17));
    game.Play(30);
    game.EndTruce();
    for (int tick = 0; tick < 40; ++tick) {
        game.player->health = 100;
        game.Play(1);
        player_State.hurt = 0;   // or the picture may be red
    }
    return game.Draw();
}

// The proving ground: a lorry bursts ahead of the jeep.
SHOT(readme_drive) {
    DrivenGame game(WIDTH, HEIGHT);
    VehicleDcb *jeep = game.Find(ITEM_JEEP), *lorry = game.Find(ITEM_LORRY);
    game.Board(jeep);
    game.Press(ACTION_CHASE_VIEW);
    game.Play(80, {ACTION_FORWARD});
    Spot ahead = From(jeep, 34, HeadingOf(jeep) + 7);
    game.Put(lorry, ahead.x, ahead.y, HeadingOf(jeep) + 70);
    lorry->health = 0;
    for (int i = 0; i < 600 && !(lorry->flags & DCB_DEAD); ++i) game.Play(1, {ACTION_FORWARD});
    for (int i = 0; i < 4; ++i) {
        game.Play(6, {ACTION_FORWARD});
        game.Draw();   // the camera follows
    }
    return game.Draw();
}

// "The Way Home": the helicopter comes for the pilot.
SHOT(readme_airlift) {
    constexpr int PILOT = 8, LANDING_PLACE = 1;
    constexpr float DIRECTION = 225, DISTANCE = 11;
    PlayedGame game("tarn3.bms", WIDTH, HEIGHT);
    hud_SetDisplayFlags(0);
    order_MoveTo(obj_FindBySsn(POOL_PEOPLE, PILOT), order_FindMarker(LANDING_PLACE));
    PutSoldier(PILOT, {184, -60});
    airlift_CallHelicopter(PILOT, LANDING_PLACE);
    game.Place(170, -93, 48);
    game.Play(24 * TICKS_PER_SECOND);
    const VehicleDcb* helicopter = nullptr;   // the last: others stand on the island
    for (const VehicleDcb& vehicle : dcb_Moving())
        if (vehicle.item && vehicle.item->unit_type == 3) helicopter = &vehicle;
    if (!helicopter) return Picture(1, 1);
    cam_View.free = true;
    for (int i = 0; i < 4; ++i) {   // the eye gets used to the sky
        game.Play(51);
        Spot eye = From(helicopter, DISTANCE, DIRECTION);
        FixedVec at{math_ToFixed(eye.x), math_ToFixed(eye.y), 0};
        at.z = polytrn_GetGroundHeight(at.x, at.y) + math_ToFixed(1.2f);
        float up = std::atan2(math_ToFloat(helicopter->pose.position.z - at.z) + 1.5f, DISTANCE);
        cam_View.pose = {at, ToAngle(DIRECTION - 180), ToAngle(up / DEGREE), 0};
        game.Draw();
    }
    return game.Draw();
}
