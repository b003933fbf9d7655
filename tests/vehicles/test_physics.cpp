// What players see of the physics cores: how a vehicle of each kind falls, rolls, floats, leans and stops.
#include "vehicles/track.h"
#include <random>

namespace {

constexpr FixedVec START = {100 * FIXED_ONE, -100 * FIXED_ONE, GROUND};
FixedVec Above(double metres) { return START + FixedVec{0, 0, math_ToFixed(metres)}; }
double East(const VehicleDcb* v) { return math_ToFloat(v->pose.position.x - START.x); }
double Height(const VehicleDcb* v) { return math_ToFloat(v->pose.position.z - GROUND); }

TEST_F(Track, ACarFallsOnItsSpringsAndComesToRest) {
    VehicleDcb* car = PutCar(Above(2));
    Drive(car, 32);
    EXPECT_LT(Height(car), -0.02) << "the springs give way";
    EXPECT_GT(Height(car), -0.2);
    Drive(car, 100);
    FixedPose rest = car->pose;
    EXPECT_NEAR(Height(car), 0, 0.002);
    Drive(car, 500);
    EXPECT_EQ(car->pose, rest) << "parked: not even the last bit moves";
    EXPECT_EQ(car->health, item.hp) << "two metres do no harm";
}

TEST_F(Track, ADropCostsHealthByMass) {
    VehicleDcb* light = PutCar(Above(6));
    Drive(light, 80);
    EXPECT_EQ(item.hp - light->health, 119);
    item.mass = 8;
    item.hp = 3000;
    VehicleDcb* heavy = PutCar(Above(6));
    Drive(heavy, 80);
    EXPECT_NEAR(item.hp - heavy->health, 1587, 5);
    item.hp = 1000;
    VehicleDcb* weak = PutCar(Above(6));
    weak->last_attacker = light;
    Drive(weak, 80);
    EXPECT_EQ(weak->health, 0);
    EXPECT_EQ(weak->last_attacker, nullptr) << "nobody is credited with a fall";
}

TEST_F(Track, ACarClimbsARampAndJumpsOffItsEnd) {
    Shape([](int x, int) { return x < 120 || x > 130 ? 10.0 : 10 + (x - 120) * 0.3; });
    VehicleDcb* car = PutCar(START);
    Drive(car, 5);
    car->drive_speed = 60 * KMH;
    double steepest = 0, flight = 0, highest = 0;
    for (int i = 0; i < 300; ++i) {
        Drive(car, 1);
        if (East(car) < 30) steepest = std::max(steepest, ToDegrees(car->pose.pitch));
        if (East(car) > 32) flight += (car->flags & DCB_AIRBORNE) != 0;
        highest = std::max(highest, Height(car));
    }
    EXPECT_NEAR(steepest, 16.7, 1.5);
    EXPECT_GT(highest, 3.2) << "it goes on upwards";
    EXPECT_GT(flight, 30);
    EXPECT_NEAR(Height(car), 0, 0.05);
    EXPECT_NEAR(ToDegrees(car->pose.pitch), 0, 1);
    EXPECT_FALSE(car->overturned);
}

TEST_F(Track, ACarStopsAtAHouseAndCrossesABridge) {
    VehicleDcb* car = PutCar(START);
    ItemDef building;
    building.kind = KIND_BUILDING;
    auto house = MakeBox(10, 10, 5), bridge = MakeBox(20, 10, 1);
    Meets(car, {Put(&building, *house, START + FixedVec{30 * FIXED_ONE, 0, 0})});
    for (int i = 0; i < 300; ++i) {
        if (car->traction) car->drive_speed = 40 * KMH;
        Drive(car, 1);
        EXPECT_LT(East(car), 23) << "its front is at the wall";
    }
    double place = East(car);
    Drive(car, 1);
    EXPECT_NEAR(East(car), place, 0.002) << "it does not tremble there";

    VehicleDcb* other = PutCar(Above(1));
    Meets(other, {Put(&building, *bridge, START)});
    for (int i = 0; i < 100; ++i) {
        if (i == 20) other->drive_speed = 20 * KMH;
        Drive(other, 1);
        if (i > 5) {
            EXPECT_NEAR(Height(other), 1, 0.001) << i;
        }
    }
    EXPECT_GT(East(other), 5);
}

TEST_F(Track, ACarShovesABikeAheadOfIt) {
    ItemDef light = item;
    light.mass = 1;
    auto shape = MakeBox(2.1, 0.7, 1);
    VehicleDcb *car = PutCar(START), *bike = Put(&light, *shape, START + FixedVec{12 * FIXED_ONE, 0, 0});
    bike->pose.yaw = Degrees(90);   // across its way
    DCB *ofCar[] = {bike}, *ofBike[] = {car};
    car->nearby = ofCar;
    bike->nearby = ofBike;
    car->nearby_count = bike->nearby_count = 1;
    for (int i = 0; i < 240; ++i) {
        if (car->traction) car->drive_speed = std::min(car->drive_speed + 100, 50 * KMH);
        --game_WorldTicks;   // both move in the same tick
        Drive(car, 1);
        Tick(
            bike, [bike] { veh_PhysicsBike(bike, MOVE_LAND); }, 250);
        ASSERT_NEAR(Height(bike), 0, 0.1) << "it is not pressed into the ground";
    }
    EXPECT_GT(East(car), 30) << "the bike does not stop it";
    EXPECT_GT(East(bike), 20);
}

TEST_F(Track, ACarThatBrushesAnotherWhichLeansIsNotThrownAside) {
    for (int lean : {-4, 4}) {
        SCOPED_TRACE(lean);
        VehicleDcb *car = PutCar(START), *other = PutCar(START + FixedVec{0, math_ToFixed(1.75), 0});
        Drive(car, 100);
        other->pose.roll = Degrees(lean);
        dcb_BuildMatrix(&other->matrix, other);
        Meets(car, {other});
        for (int tick = 0; tick < 60; ++tick) {
            FixedVec before = car->pose.position;
            if (car->traction) car->drive_speed = 5 * KMH;
            Drive(car, 1);
            EXPECT_LT(math_ToFloat(math_Length(car->pose.position - before)), 0.1f);
        }
        car->item_index = other->item_index = 0;
    }
}

TEST_F(Track, ACarThatRollsOverBurnsOnItsRoof) {
    VehicleDcb* car = PutCar(Above(1));
    Drive(car, 5);
    car->pose.roll = Degrees(160);
    car->overturned = true;
    car->flags |= DCB_KEEP_OVERTURNED;
    Drive(car, 400);
    EXPECT_TRUE(car->wrecked);
    EXPECT_FALSE(car->traction);
    FixedMatrix m;
    math_AnglesToMatrix(&m, car->pose);
    EXPECT_LT(math_GetFixedAxisZ(m).z, -0xC000) << "flat on its roof";
    EXPECT_NEAR(Height(car), 1.7, 0.6);
    EXPECT_EQ(car->health, item.criticaldrain) << "burnt out, five points a tick";
}

TEST_F(Track, ACarThatFallsOnItsNoseOrTailComesToRestOnItsRoof) {
    for (double pitch : {75.0, -75.0})
        for (double roll : {0.0, 70.0}) {
            SCOPED_TRACE(pitch + roll);
            VehicleDcb* car = PutCar(Above(4));
            car->flags |= DCB_AIRBORNE;
            car->pose.pitch = Degrees(pitch);
            car->pose.roll = Degrees(roll);
            Drive(car, 500);
            FixedPose rest = car->pose;
            Drive(car, 100);
            EXPECT_EQ(car->pose, rest) << "it does not rock for ever";
            EXPECT_TRUE(car->wrecked);
            FixedMatrix m;
            math_AnglesToMatrix(&m, car->pose);
            EXPECT_GT(std::abs(math_GetFixedAxisZ(m).z), 0xFF00) << "flat, on its roof or its wheels";
        }
}

TEST_F(Track, WhatLandsOnOneEndComesDownOnTheOther) {
    auto tank = MakeBox(6.4, 3.2, 2.4), bike = MakeBox(2.1, 0.7, 1);
    for (bool tracked : {true, false})
        for (double pitch : {40.0, -40.0}) {
            SCOPED_TRACE(pitch + tracked);
            item.mass = tracked ? 40 : 2;
            VehicleDcb* v = Put(&item, tracked ? *tank : *bike, Above(4));
            v->flags |= DCB_AIRBORNE;
            v->pose.pitch = Degrees(pitch);
            for (int i = 0; i < 150; ++i)
                Tick(
                    v, [=] { tracked ? veh_PhysicsTracked(v, MOVE_LAND) : veh_PhysicsBike(v, MOVE_LAND); }, 250);
            EXPECT_NEAR(ToDegrees(v->pose.pitch), 0, 0.2);
            EXPECT_NEAR(Height(v), 0, 0.01);
            EXPECT_FALSE(v->wrecked);
        }
}

TEST_F(Track, AClientLeavesHealthAndOverturningToTheHost) {
    game_Role.host = false;
    VehicleDcb* car = PutCar(Above(6));
    Drive(car, 80);
    EXPECT_EQ(car->health, item.hp);
    car->pose.roll = Degrees(160);
    car->flags |= DCB_MOVED;
    car->moved_tick = game_WorldTicks;
    Drive(car, 60);
    EXPECT_NEAR(ToDegrees(car->pose.roll), 0, 1) << "the host has not said that it lies on its roof";
    car->pose.roll = Degrees(160);
    car->flags |= DCB_KEEP_OVERTURNED;
    Drive(car, 100);
    EXPECT_GT(std::abs(ToDegrees(car->pose.roll)), 150);
    EXPECT_TRUE(car->flags & DCB_KEEP_OVERTURNED);
    car->flags &= ~DCB_KEEP_OVERTURNED;
    Drive(car, 5);
    EXPECT_NEAR(ToDegrees(car->pose.roll), 0, 1);
}

TEST_F(Track, ATankSettlesAndStopsDeadAtAWall) {
    item.mass = 40;
    auto shape = MakeBox(6.4, 3.2, 2.4), house = MakeBox(10, 10, 5);
    VehicleDcb* tank = Put(&item, *shape, Above(1));
    auto drive = [tank](int ticks) {
        for (int i = 0; i < ticks; ++i)
            Tick(
                tank, [tank] { veh_PhysicsTracked(tank, MOVE_LAND); }, 250);
    };
    drive(100);
    FixedPose rest = tank->pose;
    drive(100);
    EXPECT_EQ(tank->pose, rest);
    EXPECT_NEAR(Height(tank), 0, 0.002);
    ItemDef building;
    building.kind = KIND_BUILDING;
    Meets(tank, {Put(&building, *house, START + FixedVec{15 * FIXED_ONE, 0, 0})});
    tank->drive_speed = 40 * KMH;
    drive(80);
    EXPECT_EQ(tank->drive_speed, 0);
    EXPECT_NEAR(East(tank), 10 - 3.2, 0.2);
    EXPECT_LT(tank->health, item.hp) << "at 40 km/h, head-on";
}

TEST_F(Track, ATankSlidesAlongAWallThatItGrazes) {
    item.mass = 40;
    auto shape = MakeBox(6.4, 3.2, 2.4), wall = MakeBox(80, 0.6, 2);
    VehicleDcb* tank = Put(&item, *shape, START);
    tank->pose.yaw = Degrees(-5);
    ItemDef building;
    building.kind = KIND_BUILDING;
    Meets(tank, {Put(&building, *wall, START + FixedVec{30 * FIXED_ONE, -5 * FIXED_ONE / 2, 0})});
    for (int i = 0; i < 300; ++i) {
        if (tank->traction) tank->drive_speed = std::max(tank->drive_speed, 10 * KMH);
        Tick(
            tank, [tank] { veh_PhysicsTracked(tank, MOVE_LAND); }, 250);
    }
    EXPECT_GT(East(tank), 10);
    EXPECT_EQ(tank->health, item.hp);
}

TEST_F(Track, ABikeLeansIntoATurnAndStandsUpAgain) {
    item.mass = 2;
    item.lean = 28;
    item.lean_velocity = 60;
    auto shape = MakeBox(2.1, 0.7, 1);
    VehicleDcb* bike = Put(&item, *shape, Above(0.3));
    auto drive = [bike](int ticks) {
        for (int i = 0; i < ticks; ++i) {
            if (bike->traction) bike->drive_speed = bike->vehicle_ai->current_speed;
            Tick(
                bike, [bike] { veh_PhysicsBike(bike, MOVE_LAND); }, 250);
        }
    };
    drive(60);
    EXPECT_NEAR(Height(bike), 0, 0.01);
    bike->vehicle_ai->current_speed = 40 * KMH;
    drive(40);
    EXPECT_GT(East(bike), 4) << "a parked bike starts";
    bike->steer_angle = Degrees(6);   // to the right
    drive(60);
    EXPECT_NEAR(ToDegrees(bike->pose.roll), 21, 1) << "its left side is up";
    bike->steer_angle = Degrees(-6);
    drive(120);
    EXPECT_NEAR(ToDegrees(bike->pose.roll), -21, 1);
    bike->steer_angle = 0;
    drive(100);
    EXPECT_NEAR(ToDegrees(bike->pose.roll), 0, 0.3);
    EXPECT_FALSE(bike->overturned);
}

TEST_F(Track, ABikeKeepsItsGripOverHillsAndDownThem) {
    Shape([](int x, int) { return 14 - 4 * std::cos((x - 100) * 0.12); });   // slopes of up to 25 degrees
    item.mass = 2;
    auto shape = MakeBox(2.1, 0.7, 1);
    VehicleDcb* bike = Put(&item, *shape, Above(0.1));
    bike->vehicle_ai->current_speed = 30 * KMH;
    int held = 0, ticks = 0;
    for (; East(bike) < 150 && ticks < 2000; ++ticks) {
        if (bike->traction) bike->drive_speed = std::min(bike->drive_speed + 100, 30 * KMH);
        Tick(
            bike, [bike] { veh_PhysicsBike(bike, MOVE_LAND); }, 250);
        held += bike->traction;
    }
    EXPECT_LT(ticks, 2000);
    EXPECT_GT(held, ticks * 8 / 10);
    EXPECT_FALSE(bike->overturned);
}

TEST_F(Track, ABoatLiesLevelRaisesItsBowAndHeels) {
    Shape([](int, int) { return 2.0; });
    envState.waterLevel = GROUND;
    item.lean = 12;
    item.lean_velocity = 10;
    item.pitch = 8;
    item.pitch_velocity = 3;
    auto shape = MakeBox(6, 2.2, 1.5);
    VehicleDcb* boat = Put(&item, *shape, Above(0.5));
    auto sail = [boat](int ticks, Fixed speed) {
        for (int i = 0; i < ticks; ++i) {
            boat->vehicle_ai->current_speed = speed;
            boat->previous = boat->pose;
            boat->drive_speed += std::clamp(speed - boat->drive_speed, -200, 200);
            boat->velocity.x = boat->drive_speed;
            boat->velocity.z -= !(boat->flags & DCB_IN_WATER) ? 167 : boat->motion_latch_a ? 0x209E : 0;
            boat->pose.position = boat->pose.position + boat->velocity;
            ++game_WorldTicks;
            veh_PhysicsBoat(boat, MOVE_BOAT);
        }
    };
    sail(200, 0);
    double still = Height(boat);
    EXPECT_NEAR(still, -0.55, 0.02);
    EXPECT_NEAR(ToDegrees(boat->pose.pitch), 0, 0.05);
    sail(60, 0);
    EXPECT_NE(Height(boat), still) << "it rocks";
    EXPECT_NEAR(Height(boat), still, 0.01);

    sail(1500, 60 * KMH);
    EXPECT_GT(ToDegrees(boat->pose.pitch), 1);
    EXPECT_LT(ToDegrees(boat->pose.pitch), 4);
    EXPECT_LT(Height(boat), -0.2) << "it does not climb out of the water";
    boat->steer_angle = Degrees(-6);   // to the left
    sail(120, 60 * KMH);
    EXPECT_NEAR(ToDegrees(boat->pose.roll), -8.6, 0.5);
    boat->steer_angle = 0;
    sail(200, 0);
    EXPECT_NEAR(ToDegrees(boat->pose.roll), 0, 0.1);
    EXPECT_NEAR(Height(boat), still, 0.02);
}

TEST_F(Track, AHelicopterHoversWithoutTurningByItself) {
    item.spring = 0;
    item.unit_type = 3;
    auto shape = MakeBox(8, 2.2, 2.5);
    VehicleDcb* helicopter = Put(&item, *shape, Above(20));
    helicopter->pose = {Above(20), Degrees(37), Degrees(-5.3), Degrees(2.7)};
    FixedPose before = helicopter->pose;
    for (int i = 0; i < 5000; ++i) veh_PhysicsHelicopter(helicopter);
    EXPECT_EQ(helicopter->pose.position, before.position);
    EXPECT_EQ(helicopter->pose.yaw, before.yaw);
    EXPECT_NEAR(ToDegrees(helicopter->pose.pitch), -5.3, 0.01);
    EXPECT_NEAR(ToDegrees(helicopter->pose.roll), 2.7, 0.01);

    helicopter->pose.pitch = helicopter->pose.roll = 0;
    for (int i = 0; i < 400; ++i) {
        helicopter->velocity.z = helicopter->flags & DCB_AIRBORNE ? -5000 : -250;
        helicopter->pose.position.z += helicopter->velocity.z;
        veh_PhysicsHelicopter(helicopter);
    }
    EXPECT_NEAR(Height(helicopter), 0, 0.01);
    EXPECT_FALSE(helicopter->flags & DCB_AIRBORNE);
    EXPECT_EQ(helicopter->health, item.hp);

    helicopter->on_side = true;
    helicopter->traction = false;
    helicopter->pose.position.z -= 250;
    veh_PhysicsHelicopter(helicopter);
    EXPECT_TRUE(helicopter->traction) << "a skid on the ground is enough";
}

// Whatever an item file says, and whatever the vehicle runs into: every result stays within its type.
TEST_F(Track, RandomValuesAndControlsDoNoHarm) {
    std::mt19937 dice(7);
    auto pick = [&dice](std::initializer_list<int> of) { return of.begin()[dice() % of.size()]; };
    Shape([](int x, int y) { return 10 + (x * 7 + y * 3) % 5 * 0.8; });
    auto shape = MakeBox(4, 2, 1.5), none = MakeBox(0, 0, 0);
    for (int round = 0; round < 300; ++round) {
        ItemDef odd = item;
        for (int32_t* value :
             {&odd.spring, &odd.spring_comp, &odd.shock, &odd.mass, &odd.torque, &odd.lean, &odd.lean_velocity,
              &odd.pitch, &odd.pitch_velocity, &odd.bob, &odd.flip, &odd.max_slope, &odd.slip_slope})
            *value = pick({0, 1, 5, 10, 40, -1, -1000, 1 << 30, INT32_MAX, INT32_MIN});
        envState.waterLevel = pick({0, 0, 11 * FIXED_ONE, 100 * FIXED_ONE});
        VehicleDcb* one = Put(&odd, round % 7 ? *shape : *none, Above(1));
        VehicleDcb* two = Put(&odd, *shape, Above(1) + FixedVec{2 * FIXED_ONE, 0, 0});
        Meets(one, {two});
        for (int i = 0; i < 60; ++i) {
            if (i % 10 == 0) {
                one->drive_speed = pick({0, 5000, -5000, 40000, INT32_MAX, INT32_MIN});
                one->velocity = {pick({0, 9000, -9000, 1 << 24}), pick({0, 9000}), pick({0, -300, 60000, -60000})};
                one->pose.roll = pick({0, 1 << 30, INT32_MIN});
                one->pose.pitch = pick({0, 0, 1 << 30, -(1 << 30)});
                one->hand_brake_on = pick({0, 1});
                one->bike_down = one->bike_fallen = pick({0, 1});
                one->steer_angle = pick({0, 1 << 28, -(1 << 28)});
                one->vehicle_ai->current_speed = pick({0, 9000, -9000});
            }
            Tick(one, [&] {
                switch (round % 5) {
                case 0:
                    return veh_PhysicsWheeled(one, i & 1 ? MOVE_AMPHIBIOUS : MOVE_LAND);
                case 1:
                    return veh_PhysicsTracked(one, MOVE_LAND);
                case 2:
                    return veh_PhysicsBike(one, MOVE_LAND);
                case 3:
                    return veh_PhysicsHelicopter(one);
                default:
                    return veh_PhysicsBoat(one, MOVE_BOAT);
                }
            });
            ASSERT_GE(one->health, 0);
        }
        dcb_ResetPools();
    }
}

}   // namespace
