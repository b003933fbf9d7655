// Trails, wakes, rotor wash and weather by themselves.
#include "fixture.h"
#include "game/game.h"
#include "scenes.h"
#include "worldrender/effects/trails/presets.h"
#include "worldrender/effects/trails/ribbons.h"
#include "worldrender/effects/trails/trails.h"
#include "worldrender/effects/wakes/wakes.h"

static constexpr Fixed M = FIXED_ONE;

TEST(Trails, KeepTheNewestPointsAndFreeThemselves) {
    game_Flags = 0;
    trail_Init();
    Trail* trail = trail_Alloc(99);
    trail_AddPoint(trail, {});
    EXPECT_TRUE(trail->points.empty());
    for (int i = 1; i <= 20; ++i) trail_AddPoint(trail, {i, 0, 0});
    ASSERT_EQ(trail->points.size(), 12u);
    EXPECT_EQ(trail->points[0].position.x, 9);
    while (trail_Alloc(TRAIL_SMOKE)) {
    }
    trail_End(trail);
    for (int i = 0; i < 23; ++i) trail_Tick();
    game_Flags = GAME_PAUSED;
    trail_Tick();
    game_Flags = 0;
    EXPECT_EQ(trail_Alloc(TRAIL_RED), nullptr);
    trail_Tick();
    EXPECT_EQ(trail_Alloc(TRAIL_RED), trail);
    trail_Init();
}

TEST(Trails, ComputedPresetsHaveTheirColours) {
    const struct {
        int type, points;
        size_t age;
        uint32_t color;
    } cases[] = {{3, 112, 1, 0xFAC0C0C0}, {5, 64, 0, 0xBDC0C0C0},  {8, 32, 31, 0xBAFF2020}, {9, 20, 4, 0xF0070000},
                 {9, 20, 6, 0xD0060000},  {9, 20, 17, 0x20010000}, {10, 20, 5, 0xE0000700}, {10, 20, 18, 0x10000000},
                 {11, 32, 1, 0x007C3E3E}, {12, 32, 16, 0x00204020}};
    for (const auto& c : cases) {
        EXPECT_EQ(trail_GetPreset(c.type).Points(), c.points) << c.type;
        EXPECT_EQ(trail_GetPreset(c.type).colors[c.age], c.color) << c.type << " " << c.age;
    }
}

TEST(Wakes, FadeInAndOutOnTheirGrid) {
    for (int i = 0; i < 32; ++i) wake_Tick();
    wake_Add(0x38000, -0x8000, 1);
    EXPECT_EQ(wake_Rings[0].x, 2 * M);
    EXPECT_EQ(wake_Rings[0].y, -2 * M);
    for (auto [ticks, alpha] : {std::pair{11, 11 / 12.0f}, {1, 1.0f}, {19, 0.05f}}) {
        for (int i = 0; i < ticks; ++i) wake_Tick();
        EXPECT_FLOAT_EQ(wake_Rings[0].alpha, alpha);
    }
    for (int i = 0; i < 200; ++i) wake_Add(0, 0, 0.5f);
    wake_Tick();
    EXPECT_EQ(wake_Rings[0].age, 1) << "the next one moved down, and aged in the same tick";
    EXPECT_EQ(wake_FindFree(), &wake_Rings[127]);
    for (int i = 0; i < 32; ++i) wake_Tick();
}

class RotorWashes : public ParticleTest {
    void TearDown() override {
        rotorwash_Reset();
        ParticleTest::TearDown();
    }
};

TEST_F(RotorWashes, BelongToTheirOwnerAndDoNothingUntilMoved) {
    RotorWashHandle unmoved = rotorwash_Create(3, 12 * M, 15 * M, M);
    EXPECT_EQ(unmoved, 0x8000);
    envState.waterLevel = -M;
    game_TickCount += 8 - game_TickCount % 8;
    rotorwash_Tick();
    EXPECT_EQ(rotorwash_FindVolume({}), 0);
    EXPECT_FALSE(wake_Rings[0].in_use);
    EXPECT_EQ(rotorwash_Move(unmoved, 4, {}, M, M, 0), nullptr);
    rotorwash_Delete(unmoved, 4);
    for (int i = 1; i < 127; ++i) ASSERT_EQ(rotorwash_Create(5, M, M, M), 0x8000 + i);
    EXPECT_EQ(rotorwash_Create(5, M, M, M), 0);
    rotorwash_Delete(unmoved, 3);
    EXPECT_EQ(rotorwash_Create(5, M, M, M), unmoved);
}

TEST_F(RotorWashes, PushDownAndOutAndCurlBack) {
    RotorWashHandle rotor = test_PlaceRotor({0, 0, 115 * M});
    envState.waterLevel = 90 * M;
    const struct {
        FixedVec position, velocity, pushed;
    } cases[] = {
        {{6 * M, 0, 100 * M}, {}, {256, 0, -1024}},
        {{0, 6 * M, 91 * M}, {0, 0, -M}, {0, 1024, 0}},
        {{13 * M, 0, 100 * M}, {1600, 0, 0}, {988, 0, 128}},
        {{20 * M, 0, 100 * M}, {5, 5, 5}, {5, 5, 5}},
    };
    for (auto c : cases) {
        rotorwash_Push(rotor, &c.position, &c.velocity);
        EXPECT_EQ(c.velocity, c.pushed) << c.velocity.x << " " << c.velocity.y << " " << c.velocity.z;
    }
    FixedVec at{0, 0, 100 * M}, velocity;
    EXPECT_NEAR(rotorwash_PushDirect(rotor, &at, &velocity), M * 4 / 3, 3);
    EXPECT_NEAR(velocity.z, -M / 6, 2);

    Fixed falloff = 0;
    FixedVec direction;
    EXPECT_EQ(rotorwash_SampleAt({0, -3 * M, 100 * M}, &falloff, &direction), rotor);
    EXPECT_EQ(falloff, M * 3 / 4);
    EXPECT_EQ(direction, (FixedVec{0, -M, 0}));
    EXPECT_EQ(rotorwash_GetBend({0, 0, 100 * M}), FixedVec{}) << "straight down";
    EXPECT_EQ(rotorwash_GetBend({0, -6 * M, 100 * M}), (FixedVec{0, -M / 2, 0})) << "half of its reach below it";
    EXPECT_EQ(rotorwash_GetBend({0, -12 * M, 100 * M}), FixedVec{}) << "beside it";
    EXPECT_EQ(rotorwash_GetBend({0, -6 * M, 80 * M}), FixedVec{}) << "far below";
    EXPECT_TRUE(rotorwash_QueryPush({0, 0, 100 * M}, 8 * M));
    EXPECT_FALSE(rotorwash_QueryPush({4 * M, 0, 100 * M}, 8 * M));
    EXPECT_FALSE(rotorwash_QueryPush({0, 0, 116 * M}, 8 * M));
}
