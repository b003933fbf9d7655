// The figures behind the physics cores: pushes and spins, springs, leaning, contacts, tilts and damage.
#include "vehicles/physics/body/tilt.h"
#include "vehicles/physics/contacts.h"
#include "vehicles/physics/lean.h"
#include "vehicles/physics/suspension.h"
#include "vehicles/track.h"

namespace {

constexpr FixedVec START = {100 * FIXED_ONE, -100 * FIXED_ONE, GROUND};
constexpr FixedVec X = {FIXED_ONE, 0, 0}, Y = {0, FIXED_ONE, 0}, Z = {0, 0, FIXED_ONE};
constexpr Angle FIFTH_LEFT = 2386092, FIFTH_RIGHT = -2386239;   // 0.2 degrees

Corners FlatCorners(const VehicleDcb* v) {
    return veh_GetFootprintCorners(2 * FIXED_ONE, 4 * FIXED_ONE, Y, X, v->pose.position);
}

TEST_F(Track, CornersAreNumberedLikeWheels) {
    Corners c = veh_GetFootprintCorners(2 * FIXED_ONE, 4 * FIXED_ONE, Y, X, {});
    EXPECT_EQ(c[0], (FixedVec{2 * FIXED_ONE, FIXED_ONE, 0}));
    EXPECT_EQ(c[1], (FixedVec{2 * FIXED_ONE, -FIXED_ONE, 0}));
    EXPECT_EQ(c[2], (FixedVec{-2 * FIXED_ONE, -FIXED_ONE, 0}));
    EXPECT_EQ(c[3], (FixedVec{-2 * FIXED_ONE, FIXED_ONE, 0}));
    FixedMatrix frame;
    FixedVec centre;
    c[0].z = c[3].z = FIXED_ONE;   // the left side is up: 26.6 degrees of roll
    veh_FrameFromCorners(c, &frame, &centre);
    FixedPose pose;
    math_MatrixToAngles(&pose, frame);
    EXPECT_NEAR(ToDegrees(pose.roll), 26.565, 0.01);
    EXPECT_NEAR(ToDegrees(pose.pitch), 0, 0.01);
    EXPECT_EQ(centre, (FixedVec{0, 0, FIXED_ONE / 2}));
}

TEST_F(Track, CornersOfTheOtherSide) {
    VehicleDcb* v = PutCar(START);
    for (int i = -1; i < 5; ++i) {
        Corners corners = {};
        veh_MoveMirrorCorner(&corners, i, X);
        veh_SetMirrorWheelAir(v, i, 100 + i);
        bool is = i >= 0 && i < 4;
        for (int c = 0; c < 4; ++c) {
            constexpr int MIRROR[] = {1, 0, 3, 2};
            EXPECT_EQ(corners[static_cast<size_t>(c)].x, is && c == MIRROR[i] ? FIXED_ONE : 0) << i << ' ' << c;
        }
    }
    EXPECT_EQ(std::vector(v->wheel_air, v->wheel_air + 4), (std::vector<int32_t>{101, 100, 103, 102}));
}

TEST_F(Track, TheFirstPushOnACornerWinsAndALockRefusesAll) {
    VehicleDcb* v = PutCar(START);
    veh_AddImpulse(v, 1, 700, Z);
    veh_AddImpulse(v, 1, 900, X);
    veh_AddImpulse(v, 4, 900, X);
    EXPECT_EQ(v->impulses[1].strength, 700);
    v->push_lock = true;
    veh_AddImpulse(v, 2, 900, X);
    EXPECT_EQ(v->impulses[2].strength, 0);
    v->push_lock = false;

    veh_ApplyImpulses(v, FlatCorners(v));
    EXPECT_TRUE(v->spin_active);
    EXPECT_EQ(v->impulses[1].strength, 0);
    veh_ResetPhysicsState(v);
    veh_SetImpulse(v, 0, 900, {});   // without a direction it moves nothing
    veh_ApplyImpulses(v, FlatCorners(v));
    FixedMatrix still;
    math_FixedIdentity(&still);
    for (int i = 0; i < 9; ++i) EXPECT_NEAR(v->spin_matrix.r[i / 3][i % 3], still.r[i / 3][i % 3], 100);
}

TEST_F(Track, ASpinStaysUntilItIsResetOrDecaysInItsTime) {
    VehicleDcb* v = PutCar(START);
    v->pose.yaw = Degrees(70);
    FixedMatrix pose;
    math_AnglesToMatrix(&pose, v->pose);
    Corners corners = veh_GetFootprintCorners(2 * FIXED_ONE, 4 * FIXED_ONE, math_GetFixedAxisY(pose),
                                              math_GetFixedAxisX(pose), v->pose.position);
    auto rollNow = [&] {
        FixedMatrix body = pose;
        veh_ApplySpin(v, &body);
        FixedPose angles;
        math_MatrixToAngles(&angles, body);
        EXPECT_NEAR(ToDegrees(angles.yaw), 70, 0.1);
        return ToDegrees(angles.roll);
    };
    for (int corner : {0, 3}) veh_SetImpulse(v, corner, 0x3000, Z);
    veh_ApplyImpulses(v, corners);
    double whole = rollNow();
    EXPECT_NEAR(whole, 5.35, 0.05) << "0x3000 over a track of two metres";
    EXPECT_NEAR(rollNow(), whole, 0.01);

    v->spin_start_tick = game_WorldTicks;
    v->spin_ticks = 40;
    game_WorldTicks += 20;
    rollNow();   // each call leaves the spin of its time for the next
    EXPECT_NEAR(rollNow(), whole / 2, 0.05);
    game_WorldTicks += 20;
    rollNow();
    EXPECT_FALSE(v->spin_active);
    EXPECT_EQ(rollNow(), 0);
}

TEST_F(Track, UprightAndCapsizedKeepTheHeading) {
    VehicleDcb* v = PutCar(START);
    FixedMatrix body;
    v->pose.yaw = Degrees(-130);
    v->pose.pitch = Degrees(20);
    v->pose.roll = Degrees(165);
    v->overturned = v->wrecked = true;
    veh_SetUpright(v, &body);
    EXPECT_GT(math_GetFixedAxisZ(body).z, 0xE000);
    EXPECT_NEAR(ToDegrees(v->pose.yaw), -130, 0.01);
    EXPECT_NEAR(ToDegrees(v->pose.roll), 0, 0.01);
    EXPECT_FALSE(v->overturned || v->wrecked);
    veh_Capsize(v, &body);
    EXPECT_LT(math_GetFixedAxisZ(body).z, -0xE000);
    EXPECT_NEAR(ToDegrees(v->pose.yaw), -130, 0.01);
    EXPECT_TRUE(v->wrecked);
}

TEST_F(Track, Springs) {
    VehicleDcb* v = PutCar(START);
    EXPECT_EQ(veh_GetSuspRest(item), 52427);
    v->bounce[2].energy = 50'000'000;
    v->bounce_energy = 60'000'000;
    EXPECT_EQ(veh_SpringCompress(v, 2, 2000), 2000);
    EXPECT_EQ(v->susp_comp[2], 2000);
    EXPECT_EQ(v->bounce[2].energy, 30'000'000) << "5 x 2 x 2000 x 2000 / 2";
    EXPECT_EQ(v->bounce_energy, 40'000'000);
    v->susp_comp[2] = susp_travel;
    EXPECT_EQ(veh_SpringCompress(v, 2, 2000), 0);
    EXPECT_EQ(v->bounce[2].amplitude, susp_travel - 52427);
    EXPECT_EQ(v->bounce[2].energy, 0);

    // It swings back within one wave, and less each time.
    item.shock = 15;
    int swings = 0;
    for (int before = v->bounce[2].amplitude; swings < 200 && v->bounce[2].amplitude; ++swings) {
        veh_SpringSwing(v, 2);
        EXPECT_LE(v->susp_comp[2], before);
    }
    EXPECT_LT(swings, 100);
    EXPECT_EQ(item.shock, 10);
    v->susp_comp[0] = 600;
    EXPECT_EQ(veh_SpringRelax(v, 0), -511);
    EXPECT_EQ(veh_SpringRelax(v, 0), -89);

    v->drive_speed = 1000;
    Corners even = FlatCorners(v), uneven = even;
    uneven[3].z -= 0x1501;
    EXPECT_FALSE(veh_CornerSpreadCheck(v, even));
    EXPECT_TRUE(veh_CornerSpreadCheck(v, uneven));
    EXPECT_EQ(v->drive_speed, 500);
}

TEST_F(Track, LeanRates) {
    item.lean = 12;
    item.lean_velocity = 10;
    VehicleDcb* v = PutCar(START);
    auto boat = [v](double steer, Fixed lean) {
        v->lean_angle = Degrees(steer);
        v->spin_rate = {};
        veh_LeanBoat(v, lean);
        return v->spin_rate.roll;
    };
    EXPECT_EQ(boat(1, 161), FIFTH_RIGHT) << "straight on: it stands up";
    EXPECT_EQ(boat(1, -161), FIFTH_LEFT);
    EXPECT_EQ(boat(1, 160), 0);
    EXPECT_EQ(boat(10, -5), FIFTH_LEFT) << "a right turn raises the left side";
    EXPECT_EQ(boat(-10, 5), -FIFTH_LEFT);
    EXPECT_GT(boat(10, 500), 0);
    EXPECT_EQ(boat(10, 9831), 0) << "beyond its limit of 12 x 819.2";

    item.lean_velocity = 60;
    auto bike = [v](double steer, Fixed lean, Fixed speed) {
        v->lean_angle = Degrees(steer);
        v->drive_speed = speed;
        veh_LeanBike(v, lean);
        return ToDegrees(v->spin_rate.roll);
    };
    EXPECT_NEAR(bike(10, 0, 0x1001), 0.6, 0.001);
    EXPECT_NEAR(bike(-10, 0, 0x1001), -0.6, 0.001);
    EXPECT_EQ(bike(10, 0, 0x1000), 0) << "too slow to lean";
    EXPECT_NEAR(bike(0, 4096, 0x1001), -0.3, 0.001);
    EXPECT_EQ(bike(0, 256, 0x1001), 0);
}

TEST_F(Track, GradesOfTheGround) {
    struct {
        double slope, up, aside;   // metres a metre; in radii: the push of a sphere that lies a tenth too deep
        ContactGrade grade;
    } cases[] = {{0, 0.1, 0, CONTACT_GROUND},
                 {0.7, 0.1, 0, CONTACT_GROUND},
                 {0.93, 0.1, 0.681 / 8, CONTACT_SLIPS},
                 {1.1, 0.1, 0.74 / 4, CONTACT_SLOWS},
                 {1.3, 0.1, 0.793, CONTACT_STOPS}};
    VehicleDcb* v = PutCar(START);
    for (const auto& c : cases) {
        Shape([&](int x, int) { return x < 90 ? 10 : 10 + c.slope * std::min(x - 90, 40); });
        double ground = 10 + c.slope * 20, radius = 0.5;
        double touching = radius / std::sqrt(1 + c.slope * c.slope);   // of its centre over the ground
        ContactProbeSet set;
        veh_SetSlopes(&set, item);
        set.count = 1;
        set.probes[0].radius = math_ToFixed(radius);
        set.probes[0].centre = {110 * FIXED_ONE, -100 * FIXED_ONE, math_ToFixed(ground + touching - 0.05)};
        EXPECT_EQ(veh_ProbeContactSet(v, &set), c.grade) << c.slope;
        EXPECT_NEAR(math_ToFloat(set.probes[0].push.z), radius * c.up, 0.01) << c.slope;
        EXPECT_NEAR(math_ToFloat(set.probes[0].push.x), -radius * c.aside, 0.01) << c.slope;
        EXPECT_EQ(set.any_hard, c.grade == CONTACT_STOPS);
        set.probes[0].centre.z += 20 * FIXED_ONE;
        EXPECT_EQ(veh_ProbeContactSet(v, &set), CONTACT_GROUND);
        EXPECT_EQ(set.probes[0].push, FixedVec{}) << "far above it";
        EXPECT_GT(set.probes[0].gap, 19 * FIXED_ONE);
    }
}

TEST_F(Track, AHeavyVehiclePushesLightOnesAside) {
    ItemDef light = item, fence = item;
    light.mass = 1;
    fence.attrib = ITEM_MOVECB;
    VehicleDcb *tank = PutCar(START), *bike = Put(&light, *jeep, START), *plank = Put(&fence, *jeep, START);
    Meets(tank, {bike, plank});
    ContactProbeSet set;
    veh_SetSlopes(&set, item);
    set.count = 1;
    set.probes[0] = {.centre = START + Z, .radius = FIXED_ONE / 2};
    EXPECT_EQ(veh_ProbeContacts(tank, &set), CONTACT_GROUND);
    EXPECT_EQ(set.hit, nullptr);
    EXPECT_TRUE(bike->flags & DCB_MOVED);
    light.mass = 2;
    EXPECT_EQ(veh_ProbeContacts(tank, &set), CONTACT_STOPS);
    EXPECT_EQ(set.hit, bike);
}

TEST_F(Track, ShotsRockAVehicleForFortyTicks) {
    VehicleDcb* tank = PutCar(START);
    auto tilt = [tank] {
        FixedMatrix body;
        math_AnglesToMatrix(&body, tank->pose);
        veh_ApplySpin(tank, &body);
        FixedPose angles;
        math_MatrixToAngles(&angles, body);
        return angles;
    };
    veh_ApplyRecoilTilt(tank, 6, -X);   // it fires ahead: the rear goes down
    EXPECT_GT(ToDegrees(tilt().pitch), 0.01);
    EXPECT_TRUE(tank->push_lock);
    EXPECT_EQ(tank->tilt_dir, -X);
    veh_ApplyRecoilTilt(tank, 6, Z);
    EXPECT_NEAR(ToDegrees(tilt().pitch), 0, 0.01) << "straight up: no side is pushed";
    game_WorldTicks += 40;
    tilt();
    EXPECT_FALSE(tank->push_lock) << "its lock ends all the same";

    veh_ApplyHitTilt(tank, 17, -Y, START + Z);
    EXPECT_NEAR(ToDegrees(tilt().roll), 0, 0.01) << "from straight above";
    veh_ApplyHitTilt(tank, 17, -Y, START + Y);
    EXPECT_GT(ToDegrees(tilt().roll), 1) << "a hit on the left lifts the left";
    game_WorldTicks += 40;
    tilt();
    EXPECT_FALSE(tank->push_lock);
}

}   // namespace
