// What the crews of the proving ground do besides driving: firing, riding along, falling.
#include "combat/rounds/ordnance/ordnance.h"
#include "combat/rounds/rounds.h"
#include "combat/weapons/mounts/muzzles.h"
#include "game/actions/actions.h"
#include "input/input.h"
#include "render/objects/transforms.h"
#include "support/missions/driven.h"
#include "vehicles/ai/record.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/seats/seats.h"
#include "world/sim/view/camera.h"
#include <cmath>
#include <gtest/gtest.h>

// Angle units in a degree: 2^32 / 360, cut to a whole number. Dividing by it gives degrees.
static constexpr double DEGREE = 11930464;

// Takes the first active round, whoever fired it, so the pool must hold no older ones when a test
// asks.
static Round* FindRound() {
    for (Round& round : rounds_GetPool())
        if (round.active) return &round;
    return nullptr;
}

// The row of the vehicle's seat list that a slot has; -1: none.
static int RowOf(VehicleDcb* vehicle, int slot, DCB* objects[SEATS_LISTED]) {
    // Both arrays are filled row by row, and only the first `count` rows mean anything. The object
    // of a row is what carries that seat, which for a gunner can be the gun and not the hull.
    // Callers therefore hand objects[row] to dcb_TakeSeat.
    int seats[SEATS_LISTED];
    int count = dcb_FindSeatVehicle(objects, seats, vehicle);
    for (int row = 0; row < count; ++row)
        if (seats[row] == slot) return row;
    return -1;
}

// The pitch is in degrees, positive upwards. `flies` marks a vehicle that has to be in the air
// before its gun is tried.
struct GunRow {
    const char* name;
    int item, slot;
    float pitch;
    bool flies;
};
static constexpr GunRow GUNS[] = {
    {"the jeep's gun", ITEM_JEEP, SEAT_GUNNER, 5, false},
    {"the tank's cannon", ITEM_TANK, SEAT_GUNNER, 5, false},
    {"the helicopter's nose gun", ITEM_HELICOPTER, SEAT_DRIVER, -15, true},
};

TEST(Aboard, GunsFireWhereTheirCrewLooks) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    PersonDcb* player = game.player;
    for (const GunRow& gun : GUNS) {
        SCOPED_TRACE(gun.name);
        VehicleDcb* vehicle = game.Find(gun.item);
        DCB* objects[SEATS_LISTED];
        int row = RowOf(vehicle, gun.slot, objects);
        ASSERT_GE(row, 0);
        ASSERT_TRUE(dcb_TakeSeat(player, dcb_AsVehicle(objects[row]), gun.slot));
        if (gun.flies) {
            // The rotor is given its speed at once, so the 200 ticks go into climbing and not into
            // starting up.
            vehicle->rotor_speed = 0xCCCCCC0;
            game.Play(200, {ACTION_LEAN_RIGHT});
        }
        // Looking 20 degrees off the hull tells a gun that follows its gunner from one that merely
        // points ahead.
        player->pose.yaw = vehicle->pose.yaw + static_cast<Angle>(20 * DEGREE);
        player->pose.pitch = static_cast<Angle>(gun.pitch * DEGREE);
        // Time for the gun to swing round before the shot.
        game.Play(120);
        FixedPose before = vehicle->pose;
        // The key stays down until the release is queued below.
        inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
        game.Play(3);
        const Round* round = FindRound();
        ASSERT_TRUE(round);
        // The round is read within three ticks of the key, while its velocity still shows the
        // direction of the barrel.
        FixedVec v = round->velocity;
        EXPECT_NEAR(math_FixedAtan2(v.y, v.x) / DEGREE, player->pose.yaw / DEGREE, 1);
        EXPECT_NEAR(math_FixedAtan2(v.z, math_Length2D(v.x, v.y)) / DEGREE, gun.pitch, 1);
        inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
        game.Play(5);
        if (gun.item == ITEM_TANK) {
            EXPECT_GT(std::abs((vehicle->pose.pitch - before.pitch) / DEGREE), 0.2) << "the shot rocks it";
        }
        // The same key that boards also gets out, which frees the player for the next gun.
        game.Press(ACTION_USE);
        game.Play(2);
        EXPECT_EQ(player->mounted_on, nullptr);
        game.Play(200);
        // Rounds still in the pool would be found by FindRound() in the next pass and judged
        // against the wrong gun.
        rounds_Init();
    }
}

TEST(Aboard, OnASlopeTheCannonPointsWhereItsGunnerLooks) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    VehicleDcb* tank = game.Find(ITEM_TANK);
    tank->pose.pitch = static_cast<Angle>(-15 * DEGREE);
    tank->pose.roll = static_cast<Angle>(10 * DEGREE);
    // The angles were changed by hand, so the flag that says the matrix is set must go too, or the
    // old matrix would still count.
    tank->flags &= ~DCB_MATRIX_SET;
    DCB* objects[SEATS_LISTED];
    int row = RowOf(tank, SEAT_GUNNER, objects);
    ASSERT_GE(row, 0);
    ASSERT_TRUE(dcb_TakeSeat(game.player, dcb_AsVehicle(objects[row]), SEAT_GUNNER));
    game.Play(30);
    // Had the tank settled level, the checks below would pass without a slope, so more than 10
    // degrees of pitch must be left.
    ASSERT_GT(std::abs(Turned(0, PitchOf(tank))), 10);
    for (float aside : {-60.f, 0.f, 45.f}) {
        SCOPED_TRACE(aside);
        game.player->pose.yaw = tank->pose.yaw + static_cast<Angle>(aside * DEGREE);
        // Half the hull's pitch is neither level nor in line with the hull: with the tank at -15
        // degrees the gunner looks at -7.5.
        game.player->pose.pitch = tank->pose.pitch / 2;
        game.Play(5);
        FixedPose muzzle;
        wpn_GetMuzzlePosition(&muzzle, /*direction=*/nullptr, game.player->mounted_on, game.player->weapon);
        // The difference is taken as an Angle, so it wraps, and two headings on either side of
        // half a turn still come out close.
        EXPECT_NEAR(Angle{muzzle.yaw - game.player->pose.yaw} / DEGREE, 0, 0.2);
        EXPECT_NEAR(Angle{muzzle.pitch - game.player->pose.pitch} / DEGREE, 0, 0.2);
    }
}

TEST(Aboard, WhoStandsOnTheBargeStaysOnIt) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    VehicleDcb* barge = game.Find(ITEM_BARGE);
    ASSERT_TRUE(barge);
    game.Put(barge, -120, -230, 270);
    PersonDcb* mate = obj_CreatePersonFromTemplate(*game.player);   // drives, as computers do
    ASSERT_TRUE(mate);
    // The copy has the player's flags, and without this there would be two players.
    mate->flags &= ~DCB_PLAYER;
    ASSERT_TRUE(dcb_TakeSeat(mate, barge, SEAT_DRIVER));
    PersonDcb* player = game.player;
    // Let fall from 2 m above the barge's origin; after 60 ticks he must be standing on it.
    player->pose.position = barge->pose.position + FixedVec{0, 0, 2 * FIXED_ONE};
    game.Play(60);
    EXPECT_EQ(player->support, barge);
    // His offset from the barge, in world axes. It can be compared after the trip only because the
    // barge keeps its heading, which the goal yaw below sees to.
    FixedVec start = barge->pose.position, stood = player->pose.position - start;
    barge->vehicle_ai->state = barge->vehicle_ai->requested_state = GROUND_FOLLOWWP;
    barge->vehicle_ai->goal.yaw = barge->pose.yaw;
    for (int tick = 0; tick < 400; ++tick) {
        // Written before every tick, so that the barge runs at full water speed whatever the last
        // tick left there.
        barge->vehicle_ai->speed = barge->item->water_speed;
        game.Play(1);
    }
    // It must really have travelled, or standing still on it would prove nothing.
    EXPECT_GT(math_ToFloat(math_Length(barge->pose.position - start)), 20);
    EXPECT_LT(math_ToFloat(math_Length(player->pose.position - barge->pose.position - stood)), 0.5f);
    EXPECT_EQ(player->support, barge);

    dcb_ServerDismount(mate);
    game.Play(60);
    EXPECT_EQ(mate->support, barge) << "he stands up on its deck";
}

// The key is held for three windows of 64 ticks.
TEST(Aboard, APassengerWhoHoldsTheKeyDropsFlaresOnceASecond) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    VehicleDcb* helicopter = game.Find(ITEM_HELICOPTER);
    ASSERT_TRUE(dcb_TakeSeat(game.player, helicopter, SEAT_DRIVER));
    PersonDcb* passenger = obj_CreatePersonFromTemplate(*game.player);
    // The copy was made from a player who already sat at the controls. Flags, links and mount kind
    // are all cleared, or he would count as seated before he takes his own place.
    passenger->flags &= ~(DCB_PLAYER | DCB_MOUNTED);
    passenger->mounted_on = passenger->parent = nullptr;
    passenger->mount_kind = MOUNT_NONE;
    ASSERT_TRUE(dcb_TakeSeat(passenger, helicopter, 0));
    helicopter->rotor_speed = 0xCCCCCC0;
    game.Play(200, {ACTION_LEAN_RIGHT});
    int drops = 0;
    for (int tick = 0; tick < 3 * 64; ++tick) {
        // The bit is set again for each tick, as a held key would do.
        passenger->control |= CONTROL_HORN;
        game.Play(1);
        int flares = 0;
        for (Round& round : rounds_GetPool()) flares += round.active && rounds_IsFlare(&round);
        // Several flares let go in one tick count as one drop.
        drops += flares > 0;
        // Emptied every tick, so that flares still burning are not counted as a new drop.
        rounds_Init();
    }
    // 192 ticks are three windows long, but the hold may begin in the middle of one and so touch a
    // fourth.
    EXPECT_GE(drops, 3);
    EXPECT_LE(drops, 4);
}

TEST(Aboard, AHelicopterThatIsShotDownFallsAndBurnsOnTheGround) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    VehicleDcb* helicopter = game.Find(ITEM_HELICOPTER);
    ASSERT_TRUE(dcb_TakeSeat(game.player, helicopter, SEAT_DRIVER));
    helicopter->rotor_speed = 0xCCCCCC0;
    game.Play(250, {ACTION_LEAN_RIGHT});
    // High enough that there is a fall to watch.
    ASSERT_GT(HeightOver(helicopter), 20);
    helicopter->health = 0;
    game.Play(100);
    EXPECT_TRUE(helicopter->flags & DCB_DEAD);
    EXPECT_TRUE(game.player->flags & DCB_DEAD);
    int ticks = 0;
    // Stops within a metre of the ground. Reaching 600 ticks means that it never came down, which
    // the next check catches.
    for (; HeightOver(helicopter) > 1 && ticks < 600; ++ticks) game.Play(1);
    EXPECT_LT(ticks, 600);
    game.Play(200);
    FixedPose wreck = helicopter->pose;
    game.Play(60);
    // The whole pose has to match, angles included: a wreck that still rocks or slides by one unit
    // fails.
    EXPECT_EQ(helicopter->pose, wreck) << "it lies still";
}

TEST(Aboard, AJeepPushesPeopleAsideAndAFastOneKills) {
    // The run-up in seconds: none for the jeep that only pushes, three for the one that kills.
    for (int seconds : {0, 3}) {
        SCOPED_TRACE(seconds);
        DrivenGame game;
        ASSERT_TRUE(game.ok);
        VehicleDcb* jeep = game.Find(ITEM_JEEP);
        game.Put(jeep, 50, -70, 150);
        game.Play(60);
        ASSERT_TRUE(dcb_TakeSeat(game.player, jeep, SEAT_DRIVER));
        // The jeep steers to where its driver looks, so this keeps it on a straight line.
        game.player->pose.yaw = jeep->pose.yaw;
        PersonDcb* passer = obj_CreatePersonFromTemplate(*game.player);
        passer->flags &= ~(DCB_PLAYER | DCB_MOUNTED);
        passer->mounted_on = passer->parent = nullptr;
        passer->mount_kind = MOUNT_NONE;
        // Hidden during the run-up and shown again only when he is put before the jeep.
        passer->flags |= DCB_HIDDEN;
        game.Play(seconds * 62, {ACTION_FORWARD});
        passer->flags &= ~DCB_HIDDEN;
        // 3 m ahead of the jeep's origin, with the pitch left at zero so that he is set down level
        // with it.
        passer->pose.position = math_PointAhead({jeep->pose.position, jeep->pose.yaw, 0, 0}, 3 * FIXED_ONE);
        FixedVec stood = passer->pose.position;
        game.Play(60, {ACTION_FORWARD});
        EXPECT_GT(math_Length(passer->pose.position - stood), FIXED_ONE / 4);
        EXPECT_EQ((passer->flags & DCB_DEAD) != 0, seconds > 0);
    }
}

// Frames lie anywhere between two ticks. Whatever the rate, the driver's eyes stay in their place of the cab.
TEST(Aboard, EyesAndHullMoveAsOne) {
    DrivenGame game;
    ASSERT_TRUE(game.ok);
    VehicleDcb* jeep = game.Find(ITEM_JEEP);
    game.Put(jeep, 50, -70, 150);
    game.Play(60);
    ASSERT_TRUE(dcb_TakeSeat(game.player, jeep, SEAT_DRIVER));
    game.player->pose.yaw = jeep->pose.yaw;
    cam_SetTarget(game.player, CAMERA_EYES);
    // Straight ahead to gain speed, then 20 ticks of turning, so that the hull both moves and
    // swings between two ticks.
    game.Play(130, {ACTION_FORWARD});
    game.Play(20, {ACTION_FORWARD, ACTION_STRAFE_LEFT});
    ASSERT_GT(SpeedOf(jeep), 15);
    FixedVec first;
    for (int quarter = 0; quarter <= 4; ++quarter) {
        // From 0, the start of the tick, to FIXED_ONE, its end.
        sim_FrameFraction = quarter * FIXED_ONE / 4;
        cam_UpdateView();
        FixedMatrix hull;
        math_AnglesToMatrix(&hull, sim_GetDrawPose(jeep));
        // The inverse of the pose the hull is drawn with takes the eyes into the hull's own axes.
        // There they stay put if camera and hull are blended alike, however fast the jeep goes.
        math_InvertFixed(hull, &hull);
        FixedVec eyes;
        geo_TransformPoint(hull, cam_View.pose.position, &eyes);
        if (quarter == 0) first = eyes;
        EXPECT_LT(math_Length(eyes - first), 200) << quarter << " quarters of a tick: more than 3 mm";
    }
    // The loop has left the fraction at FIXED_ONE, where the drawn place must equal the pose of
    // the tick.
    Mat4 drawn = render_GetPlace(jeep);
    Mat4 posed = math_ObjectToFloatMatrix(jeep->pose);
    EXPECT_NEAR(drawn.m[3][0], posed.m[3][0], 0.01f);
    sim_FrameFraction = 0;
    drawn = render_GetPlace(jeep);
    // Both ground axes are added up, since the way it goes may lie along either.
    EXPECT_GT(std::abs(drawn.m[3][0] - posed.m[3][0]) + std::abs(drawn.m[3][2] - posed.m[3][2]), 0.05f)
        << "at the tick's start it is drawn where it was";
    // The fraction is global, so the end of the tick is put back for the tests that follow.
    sim_FrameFraction = FIXED_ONE;
}
