// The campaign's missions, as they begin and where they are decided.
#include "cine/player.h"
#include "game/actions/actions.h"
#include "game/ticks.h"
#include "hud/hud.h"
#include "missions/events/airlift.h"
#include "missions/events/orders.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/seats/seats.h"
#include "world/sim/view/camera.h"
#include "world/terrain/ground.h"

// Each shot starts its own PlayedGame on one campaign mission, brings it to a moment worth seeing
// and returns the frame that Draw gives. The plain ones only place the player and play some ticks,
// so that the world settles around him; others first move objects, call the helicopter or take a
// seat. Those objects belong to the running mission, so the game has to be started before anything
// is looked up or moved. The wide pictures at the end take StandAt's pose and hand it to Look,
// which frees the camera from the player.
SHOT(campaign_first_light) {
    PlayedGame game("tarn1.bms", 1280, 720);
    game.Play(120);
    return game.Draw();
}

SHOT(campaign_first_light_village) {
    PlayedGame game("tarn1.bms", 1280, 720);
    game.Place(-86, -60, 35);
    game.Play(60);
    return game.Draw();
}

SHOT(campaign_lights_out) {
    PlayedGame game("tarn2.bms", 1280, 720);
    game.Play(120);
    return game.Draw();
}

SHOT(campaign_lights_out_mast) {
    PlayedGame game("tarn2.bms", 1280, 720);
    game.Place(146, 145, 48, 14);
    game.Play(60);
    return game.Draw();
}

SHOT(campaign_way_home) {
    PlayedGame game("tarn3.bms", 1280, 720);
    game.Play(120);
    return game.Draw();
}

SHOT(campaign_way_home_landing) {
    PlayedGame game("tarn3.bms", 1280, 720);
    game.Place(204, -62, 150);
    game.Play(60);
    return game.Draw();
}

// The helicopter has landed, and two men get out to fetch the third.
SHOT(campaign_airlift) {
    // PILOT is the number by which he is found among the people; LANDING_PLACE is a marker's
    // number, and the order and the helicopter must get the same one.
    constexpr int PILOT = 8, LANDING_PLACE = 1;
    PlayedGame game("tarn3.bms", 1280, 720);
    DCB* pilot = obj_FindBySsn(POOL_PEOPLE, PILOT);
    order_MoveTo(pilot, order_FindMarker(LANDING_PLACE));
    pilot->pose.position = {184 * FIXED_ONE, -68 * FIXED_ONE, pilot->pose.position.z};
    airlift_CallHelicopter(PILOT, LANDING_PLACE);
    // The pilot is 4 metres east and 5 north of here. Headings count from east towards north, so
    // he is at about 51 degrees, and 48 has him near the middle.
    game.Place(180, -73, 48, 4);
    game.Play(31 * TICKS_PER_SECOND);
    return game.Draw();
}

SHOT(campaign_long_way_round) {
    PlayedGame game("tarn4.bms", 1280, 720);
    game.Play(120);
    return game.Draw();
}

// The harbour from the jetty, and where the tank waits for its fuel.
SHOT(campaign_long_way_round_harbour) {
    PlayedGame game("tarn4.bms", 1280, 720);
    game.Play(60);
    game.Press(ACTION_USE);   // out of the boat
    // Getting out needs ticks of its own; Place comes after them, when the player no longer sits
    // in the boat.
    game.Play(20);
    game.Place(-90, -134, 88);
    game.Play(60);
    return game.Draw();
}

// The jetty and its mirror image, from the water.
SHOT(campaign_long_way_round_jetty) {
    PlayedGame game("tarn4.bms", 1280, 720);
    game.Play(60);
    game.Press(ACTION_USE);
    game.Play(20);
    game.Place(-72, -145, 150);
    game.Play(60);
    return game.Draw();
}

SHOT(campaign_long_way_round_farm) {
    PlayedGame game("tarn4.bms", 1280, 720);
    game.Play(60);
    game.Press(ACTION_USE);
    game.Play(20);
    game.Place(97, -102, 42);
    game.Play(60);
    return game.Draw();
}

SHOT(campaign_iron) {
    PlayedGame game("tarn5.bms", 1280, 720);
    game.Play(120);
    return game.Draw();
}

SHOT(campaign_iron_bridge) {
    PlayedGame game("tarn5.bms", 1280, 720);
    game.Place(127, -214, 255, -8);
    game.Play(60);
    return game.Draw();
}

SHOT(campaign_iron_battery) {
    PlayedGame game("tarn5.bms", 1280, 720);
    game.Place(58, -334, 245, -6);
    game.Play(60);
    return game.Draw();
}

SHOT(campaign_last_light) {
    PlayedGame game("tarn6.bms", 1280, 720);
    game.Play(120);
    return game.Draw();
}

// From the gun in the helicopter's door, as it hangs over the bay: the ship, and the harbour with its lamp.
SHOT(campaign_last_light_ship) {
    constexpr int HELICOPTER = 90, SHIP = 95, GUN = 1;
    PlayedGame game("tarn6.bms", 1280, 720);
    game.SetHour(20.5f);
    VehicleDcb* helicopter = dcb_AsVehicle(obj_FindBySsn(POOL_MOVING, HELICOPTER));
    DCB* ship = obj_FindBySsn(POOL_MOVING, SHIP);
    ship->pose.position = {-130 * FIXED_ONE, -240 * FIXED_ONE, 12 * FIXED_ONE};
    DCB* objects[SEATS_LISTED];
    int seats[SEATS_LISTED];
    // Fills two lists side by side: entry i names an object and the number of a seat in it. The
    // gun's seat may belong to another object than the helicopter, so both lists are read at GUN.
    dcb_FindSeatVehicle(objects, seats, helicopter);
    dcb_TakeSeat(game.player, dcb_AsVehicle(objects[GUN]), seats[GUN]);
    helicopter->pose.position = {-158 * FIXED_ONE, -285 * FIXED_ONE, 34 * FIXED_ONE};
    helicopter->pose.yaw = -ANGLE_QUARTER / 3;
    game.Play(4);
    // The gun looks out sideways. The helicopter's yaw is -30 degrees, a quarter turn more makes
    // 60, and the ship lies 28 metres east and 45 north, at about 58.
    game.player->pose.yaw = helicopter->pose.yaw + ANGLE_QUARTER;
    game.player->pose.pitch = -ANGLE_QUARTER / 9;
    game.Play(4);
    return game.Draw();
}

// Metres and degrees become a pose, with up counted from the ground at that spot. The angle goes
// through 64 bits because a heading of 255 gives some 3042 million, too much for a signed 32-bit
// number; cut down afterwards, it wraps to the same direction as -105.
static FixedPose StandAt(float east, float north, float heading, float up = 0, float pitch = 0) {
    auto angle = [](float degrees) { return static_cast<Angle>(static_cast<int64_t>(degrees * 11930464.7)); };
    FixedVec at{math_ToFixed(east), math_ToFixed(north), math_ToFixed(up)};
    at.z += polytrn_GetGroundHeight(at.x, at.y);
    return {at, angle(heading), angle(pitch), 0};
}

// For what is shown while missions load, which scripts/loadingpictures.sh makes of these. The player stands behind.
static Picture Look(PlayedGame* game, const FixedPose& eye) {
    // Nothing is played from here on, only drawn, so the caller must have brought the game to the
    // moment it wants.
    hud_SetDisplayFlags(0);
    cam_View.free = true;
    cam_View.pose = eye;
    for (int i = 0; i < 6; ++i) game->Draw();   // the eye gets used to the light
    return game->Draw();
}

// As its film ends.
SHOT(above_tarn1) {
    // The loop stops at the film's tick 950, or sooner if the film is over, so a shorter film
    // cannot keep it waiting.
    PlayedGame game("tarn1.bms", 1366, 768, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    while (cine_Player.tick < 950 && cine_IsPlaying()) game.Play(1);
    return game.Draw();
}

SHOT(above_tarn3) {
    PlayedGame game("tarn3.bms", 1366, 768);
    game.Place(-150, 60, 0);
    game.Play(200);
    return Look(&game, StandAt(-70, -8, 35, 1.8f, 9));
}

SHOT(above_tarn5) {
    constexpr int FARROW = 2, HOLT = 4, TANK = 1300;
    PlayedGame game("tarn5.bms", 1366, 768);
    // Both poses are set, or the previous one would stay at the old place and the move would look
    // like motion.
    auto put = [](DCB* object, const FixedPose& pose) { object->pose = object->previous = pose; };
    put(obj_FindBySsn(POOL_MOVING, TANK), StandAt(127, -203, 255));
    game.Place(134, -185, 0);
    game.Play(120);   // the tank comes to rest on the slope
    // The men come last, with two ticks to play instead of the tank's 120, so they have hardly
    // time to leave their places beside it.
    put(obj_FindBySsn(POOL_PEOPLE, FARROW), StandAt(131, -203.5f, 230));
    put(obj_FindBySsn(POOL_PEOPLE, HOLT), StandAt(127.5f, -207.5f, 200));
    game.Play(2);
    // From here the tank is 7 metres west and 10 south, at about 235 degrees; the player is 8
    // metres north, behind the eye.
    return Look(&game, StandAt(134, -193, 233, 2.4f, -5.5f));
}

SHOT(above_proving) {
    PlayedGame game("proving.bms", 1366, 768);
    game.Place(90, -50, 0);
    game.Play(200);
    return Look(&game, StandAt(69.5f, -64, 230, 2.2f, 2));
}
