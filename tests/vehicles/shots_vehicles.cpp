// The proving ground and its vehicles: whole and manned, burning, bursting, and what is left of them.
#include "game/actions/actions.h"
#include "hud/hud.h"
#include "support/missions/driven.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <cmath>

// From the side and ahead, looking at its middle.
static void LookAt(const DCB* object, float distance, float around, float height) {
    // 683565275.6 angle units make a radian, since a full turn is 2^32 units. `around` is in
    // degrees from the nose: 40 looks at the object from ahead and to one side.
    float heading = static_cast<float>(object->pose.yaw / 683565275.6) + around * 0.0174533f;
    FixedVec at = object->pose.position;
    // The camera's heading can pass half a turn, so the value is rounded to a wide integer first
    // and then narrowed, which wraps it round the circle.
    auto turn = [](float radians) {
        return static_cast<Angle>(static_cast<int64_t>(std::lround(double{radians} * 683565275.6)));
    };
    cam_View.free = true;
    // Half a turn more than the bearing faces the camera back at the object. Its pitch aims 1.2 m
    // above the object's origin: from 12 m away and 3 m up that is atan2(1.8, 12), about 8.5
    // degrees down.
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
SHOT(proving_bay) { return See(56, -64, 158, 0); }
SHOT(proving_house) { return See(66, -110, 215, 0); }

// Four pictures on a sheet: driven, on fire, bursting, and its wreck.
static Picture LifeOf(int item, float distance, float x = 0, float y = 0) {
    constexpr int WIDTH = 640, HEIGHT = 420;
    // Without a game or a vehicle the sheet comes back blank but at full size.
    Picture sheet(2 * WIDTH, 2 * HEIGHT);
    DrivenGame game(WIDTH, HEIGHT);
    VehicleDcb* vehicle = game.ok ? game.Find(item) : nullptr;
    if (!vehicle) return sheet;
    int count = 0;
    // Each call fills the next cell. For count 3 that is the second row and second column,
    // starting at pixel 420 * 1280 + 640.
    auto take = [&] {
        // The vehicle has moved since the last picture, so the camera is aimed anew each time.
        LookAt(vehicle, distance, 40, distance * 0.25f);
        Picture picture = game.Draw();
        for (int row = 0; row < HEIGHT; ++row)
            std::copy_n(
                &picture.pixels[static_cast<size_t>(row * picture.width)], WIDTH,
                &sheet.pixels[static_cast<size_t>((count / 2 * HEIGHT + row) * sheet.width + count % 2 * WIDTH)]);
        ++count;
    };
    // Decides two things below: whether it is taken up first, and whether its driver stays in when
    // it bursts.
    bool flies = vehicle->item->unit_type == 3 || vehicle->item->unit_type == 4;
    game.Board(vehicle);
    // x = 0 means that the vehicle starts from its own place; the boat and the barge are given one
    // on the water.
    if (x != 0) game.Put(vehicle, x, y, 270);
    if (flies) game.Play(62 * 22, {ACTION_LEAN_RIGHT});
    game.Play(150, {ACTION_FORWARD, ACTION_STRAFE_LEFT});
    take();
    // One point below the critical mark, so it is badly damaged but not yet destroyed.
    vehicle->health = static_cast<int16_t>(vehicle->item->criticalhp - 1);
    game.Play(250);
    take();
    // Those on the ground get out before the end; in an aircraft the player stays aboard.
    if (!flies) game.Leave();
    // Zero health alone does not set DCB_DEAD: the game does so while it plays, hence the wait.
    vehicle->health = 0;
    // Single ticks find the moment of death, so that the third picture comes 14 ticks after it for
    // each vehicle. The limit of 600 lets the sheet be finished even if the flag never comes.
    for (int i = 0; i < 600 && !(vehicle->flags & DCB_DEAD); ++i) game.Play(1);
    game.Play(14);
    take();
    game.Play(600);
    take();
    return sheet;
}
SHOT(vehicle_jeep) { return LifeOf(ITEM_JEEP, 9); }
SHOT(vehicle_lorry) { return LifeOf(ITEM_LORRY, 12); }
SHOT(vehicle_tank) { return LifeOf(ITEM_TANK, 13); }
SHOT(vehicle_bike) { return LifeOf(ITEM_BIKE, 5); }
SHOT(vehicle_amphibian) { return LifeOf(ITEM_AMPHIBIAN, 11); }
SHOT(vehicle_train) { return LifeOf(ITEM_TRAIN, 10); }
SHOT(vehicle_boat) { return LifeOf(ITEM_BOAT, 12, 300, -140); }
SHOT(vehicle_barge) { return LifeOf(ITEM_BARGE, 14, 300, -140); }
SHOT(vehicle_helicopter) { return LifeOf(ITEM_HELICOPTER, 17); }
SHOT(vehicle_plane) { return LifeOf(ITEM_PLANE, 17); }

// What whoever drives sees.
static Picture FromTheSeat(int item, int slot = 0) {
    DrivenGame game(640, 480);
    VehicleDcb* vehicle = game.ok ? game.Find(item) : nullptr;
    // The tiny picture tells Seats() by its width that there is nothing to copy.
    if (!vehicle || !game.Board(vehicle)) return Picture(1, 1);
    // Slot 0 is where boarding puts the player, so only other slots need a key: slot 1 presses the
    // second seat's.
    if (slot) game.Press(ACTION_SEAT_1 + slot);
    game.Play(100);
    return game.Draw();
}
static Picture Seats() {
    // Four columns and three rows hold exactly the twelve entries below; a thirteenth would be
    // written past the end.
    Picture sheet(4 * 640, 3 * 480);
    int n = 0;
    // The first entry names the pair type, which the bare braces after it then take on.
    for (auto [item, slot] : {std::pair{ITEM_JEEP, 0},
                              {ITEM_JEEP, 1},
                              {ITEM_TANK, 0},
                              {ITEM_TANK, 1},
                              {ITEM_BIKE, 0},
                              {ITEM_LORRY, 0},
                              {ITEM_AMPHIBIAN, 0},
                              {ITEM_TRAIN, 0},
                              {ITEM_BOAT, 0},
                              {ITEM_BARGE, 0},
                              {ITEM_HELICOPTER, 0},
                              {ITEM_PLANE, 0}}) {
        Picture p = FromTheSeat(item, slot);
        // A picture of another width is skipped but still counted, so its cell stays blank and the
        // others keep their places. Entry 5 goes to row 1, column 1.
        for (int row = 0; row < p.height && p.width == 640; ++row)
            std::copy_n(&p.pixels[static_cast<size_t>(row * 640)], 640,
                        &sheet.pixels[static_cast<size_t>((n / 4 * 480 + row) * sheet.width + n % 4 * 640)]);
        ++n;
    }
    return sheet;
}
SHOT(vehicle_seats) { return Seats(); }

SHOT(proving_bridge_falls) {
    Picture sheet(1280, 480);
    DrivenGame game(640, 480);
    DCB* bridge = game.ok ? game.FindStatic(201) : nullptr;
    if (!bridge) return sheet;
    game.Place(92, -94, 270, -4);
    bridge->health = 0;
    for (int n = 0; n < 2; ++n) {
        // The second wait adds to the first: the pictures show the bridge 40 and 440 ticks after
        // its health is gone.
        game.Play(n ? 400 : 40);
        Picture p = game.Draw();
        for (int row = 0; row < 480; ++row)
            std::copy_n(&p.pixels[static_cast<size_t>(row * 640)], 640,
                        &sheet.pixels[static_cast<size_t>(row * 1280 + n * 640)]);
    }
    return sheet;
}

// The campaign's last goal, from the hit until the sea is empty.
SHOT(motion_ship) {
    constexpr int SHIP = 95, WIDTH = 300, HEIGHT = 200;
    // Six by four cells take the 24 pictures of the loop.
    Strip strip(6, 4, WIDTH, HEIGHT);
    PlayedGame game("tarn6.bms", WIDTH, HEIGHT);
    DCB* ship = game.ok ? obj_FindBySsn(POOL_MOVING, SHIP) : nullptr;
    if (!ship) return strip.picture;
    hud_SetDisplayFlags(0);
    game.Place(-72, -98, 0);
    ship->pose.position = {-130 * FIXED_ONE, -262 * FIXED_ONE, ship->pose.position.z};   // where it lands its men
    game.Play(60);
    // Aimed once, before the hit. The camera does not follow, so the ship is seen to sink out of
    // the picture.
    LookAt(ship, 34, 60, 7);
    game.Draw();
    ship->health = 0;
    for (int i = 0; i < 24; ++i) {
        // Short steps for the burst, long ones for the sinking: 6 * 8 + 18 * 40 = 768 ticks in
        // all.
        game.Play(i < 6 ? 8 : 40);
        strip.Add(game.Draw());
    }
    return strip.picture;
}

// From outside: it turns off beside a house, which comes between.
SHOT(motion_jeep) {
    constexpr int WIDTH = 300, HEIGHT = 200;
    constexpr float HOUSE_EAST = 59.5f, HOUSE_NORTH = -122;
    Strip strip(6, 4, WIDTH, HEIGHT);
    DrivenGame game(WIDTH, HEIGHT);
    VehicleDcb* jeep = game.ok ? game.Find(ITEM_JEEP) : nullptr;
    if (!jeep || !game.Board(jeep)) return strip.picture;
    hud_SetDisplayFlags(0);
    // Heading 90 is north, so it starts 22 m south of the house and drives towards it.
    game.Put(jeep, HOUSE_EAST, HOUSE_NORTH - 22, 90);
    game.Press(ACTION_CHASE_VIEW);
    game.Draw();
    while (jeep->pose.position.y < math_ToFixed(HOUSE_NORTH - 2)) game.Play(1, {ACTION_FORWARD});
    // One picture every third tick gives 24, as many as the strip has cells.
    for (int tick = 0; tick < 72; ++tick) {
        // The player's view steers the jeep. 45 ticks of 2 degrees make a quarter turn to the
        // right, and the last 27 ticks hold that course.
        if (tick < 45) game.player->pose.yaw -= 2 * ANGLE_DEGREE;
        game.Play(1, {ACTION_FORWARD});
        if (tick % 3 == 2) strip.Add(game.Draw());
    }
    return strip.picture;
}
