// Computer drivers and what is in their way: houses, walls and trees, and each other.
#include "combat/wounds/death.h"
#include "fleet.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/traces.h"
#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>
#include <random>

namespace {

constexpr int SECOND = 62;
constexpr int JEEP = 1201, LORRY = 1293, TANK = 1296, MOTORCYCLE = 1291;

// Some room for a vehicle, on ground that is not steep.
bool IsOpen(float x, float y) {
    Fixed low = INT32_MAX, high = INT32_MIN;
    for (int dx = -4; dx <= 4; ++dx)
        for (int dy = -4; dy <= 4; ++dy) {
            FixedVec at = {math_ToFixed(x) + dx * FIXED_ONE, math_ToFixed(y) + dy * FIXED_ONE, 0};
            Fixed ground = polytrn_GetGroundHeight(at.x, at.y);
            low = std::min(low, ground);
            high = std::max(high, ground);
            at.z = ground + 20 * FIXED_ONE;
            if (sim_TraceSegment(at, nullptr, nullptr, false) > ground + FIXED_ONE / 4) return false;
        }
    return high - low < 2 * FIXED_ONE;
}

std::pair<float, float> PickPlace(std::mt19937* dice) {
    constexpr float VILLAGE = 60;   // to each side of its middle
    auto pick = [dice] { return static_cast<float>((*dice)() % 1000) * VILLAGE / 500 - VILLAGE; };
    for (;;)
        if (float x = pick(), y = pick(); IsOpen(x, y)) return {x, y};
}

struct Meadow : testing::Test {
    PlayedGame game{"island.bms", 0};
    void SetUp() override {
        game.Play(2);
        std::fill(polytrn.heights.begin(), polytrn.heights.end(), uint16_t{20 * 256});
    }
    static VehicleDcb* Put(int type, float x, int heading = 90) {
        return fleet_AddManned({.profile = "truck", .type = type, .x = x, .y = -100, .heading = heading});
    }
};

}   // namespace

// Two minutes each, wherever six places of the village lie. Without detours they stand for half of it.
TEST(Detours, NobodyStandsAtAWallForLong) {
    PlayedGame game("island.bms", 0);
    int stood = 0, driven = 0, longest = 0;
    for (int type : {JEEP, LORRY, TANK, MOTORCYCLE})
        for (unsigned seed : {3, 4}) {
            game.Restart();
            game.Play(2);
            std::mt19937 dice(seed);
            auto [x, y] = PickPlace(&dice);
            VehicleDcb* vehicle = fleet_AddManned({.profile = "truck", .type = type, .x = x, .y = y});
            ASSERT_TRUE(vehicle);
            std::pair<float, float> p[6];
            for (auto& place : p) place = PickPlace(&dice);
            fleet_Drive(vehicle, 100, {p[0], p[1], p[2], p[3], p[4], p[5]}, 8);
            int stands = 0;
            for (int second = 0; second < 120 && vehicle->health > 0; ++second) {
                FixedPose before = vehicle->pose;
                game.Play(SECOND);
                bool turned = std::abs(int64_t{Angle(vehicle->pose.yaw - before.yaw)}) > ANGLE_QUARTER / 18;
                bool still = math_Length(vehicle->pose.position - before.position) < FIXED_ONE / 2 && !turned;
                stands = still ? stands + 1 : 0;
                stood += still;
                longest = std::max(longest, stands);
                ++driven;
            }
        }
    RecordProperty("stood", stood);
    EXPECT_LT(stood, driven / 5);
    EXPECT_LT(longest, 12);
}

// Drums stand in the corner of two garden walls. Who is squeezed in there was thrown into the air.
TEST(Detours, ACornerHoldsALorryOnTheGround) {
    PlayedGame game("island.bms", 0);
    for (float north : {13.0f, 14.0f, 15.0f, 16.0f}) {
        SCOPED_TRACE(north);
        game.Restart();
        game.Play(2);
        VehicleDcb* lorry = fleet_AddManned({.profile = "truck", .type = LORRY, .x = -38, .y = north});
        ASSERT_TRUE(lorry);
        fleet_Drive(lorry, 100, {{-20, 15}, {-38, north}});
        Fixed highest = 0;
        for (int tick = 0; tick < 40 * SECOND; ++tick) {
            game.Play(1);
            FixedVec at = lorry->pose.position;
            highest = std::max(highest, at.z - polytrn_GetGroundHeight(at.x, at.y));
        }
        EXPECT_LT(math_ToFloat(highest), 0.8f);
    }
}

TEST_F(Meadow, ADriverWaitsBehindAnotherButPassesWhatIsLeftThere) {
    for (auto [type, ahead] : {std::pair{JEEP, LORRY}, {LORRY, TANK}, {TANK, TANK}}) {
        SCOPED_TRACE(testing::Message() << type << " behind " << ahead);
        VehicleDcb *first = Put(ahead, 340), *second = Put(type, 315);
        ASSERT_TRUE(first && second);
        dcb_ApplyAiSetting(AI_SETTING_ORDER, AI_ORDER_PARK, 0, first);
        fleet_Drive(second, 100, {{400, -100}, {300, -100}});
        for (int tick = 0; tick < 20 * SECOND; ++tick) {
            game.Play(1);
            ASSERT_GE(second->drive_speed, 0) << "it backs off";
        }
        EXPECT_LT(second->pose.position.x, first->pose.position.x);

        person_Hurt(dcb_AsPerson(first->driver), INT16_MAX, 0);
        int ticks = 0;
        while (second->vehicle_ai->steer.point == 0 && ++ticks < 60 * SECOND) game.Play(1);
        EXPECT_LT(ticks, 60 * SECOND);
        for (VehicleDcb& own : dcb_Moving())
            if (own.item_index) dcb_KillObject(&own);
    }
}

TEST_F(Meadow, TwoWhoMeetGetPastEachOther) {
    for (int type : {JEEP, TANK}) {
        SCOPED_TRACE(type);
        VehicleDcb *one = Put(type, 315), *other = Put(type, 370, 270);
        ASSERT_TRUE(one && other);
        fleet_Drive(one, 100, {{400, -100}, {300, -100}});
        fleet_Drive(other, 101, {{300, -100}, {400, -100}});
        int ticks = 0;
        bool arrived[2] = {};
        while (!(arrived[0] && arrived[1]) && ++ticks < 90 * SECOND) {
            game.Play(1);
            arrived[0] |= one->vehicle_ai->steer.point == 1;
            arrived[1] |= other->vehicle_ai->steer.point == 1;
        }
        EXPECT_LT(ticks, 90 * SECOND);
        for (VehicleDcb& own : dcb_Moving())
            if (own.item_index) dcb_KillObject(&own);
    }
}
