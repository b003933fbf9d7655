// Emitters and their particles, tick by tick.
#include "fixture.h"
#include "game/game.h"
#include "world/objects/dcb/dcb.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/particles/systems/super.h"

using ParticleSystems = ParticleTest;

static void ExpectNear(Vec3 a, Vec3 b, float within) {
    EXPECT_LT(math_Length(a - b), within) << a.x << " " << a.y << " " << a.z;
}

TEST_F(ParticleSystems, EmitsByRateBurstDelayAndCurve) {
    test_AddParticles(Table("half", [](int i) { return i < 128 ? 128 : 0; }));
    const struct {
        const char* keys;
        int ticks, live;
    } cases[] = {
        {"", 900, 20},
        {"emit_burst = 3;", 900, 60},
        {"emit_delay = 1;|emit_rate = 4;", 62, 0},
        {"emit_delay = 1;|emit_rate = 4;", 63, 1},
        {"emit_rate_func = half;", 900, 12},
        {"emit_maxoverride = 5;", 900, 5},
        {"flags = FOREVEREMIT;|emit_dur = 1;|emit_maxoverride = 99;", 620, 20},
        {"emit_rate = 1e9;|emit_maxoverride = 50;", 1, 50},
    };
    for (const auto& c : cases) {
        EffectHandle effect = Start(std::string("age = 100;|") + c.keys);
        test_TickParticles(c.ticks);
        EXPECT_EQ(Live(effect), c.live) << c.keys;
    }
}

TEST_F(ParticleSystems, EndsWhenItsLastParticleHasAged) {
    EffectHandle effect = Start(ONCE + "age = 0.5;"), immortal = Start(ONCE + "age = 0.5;|flags = NEVERAGE;");
    test_TickParticles(32);
    EXPECT_NEAR(First(effect).life_position, 254, 1);
    test_TickParticles(1);
    EXPECT_FALSE(ptl_IsEffectLive(effect));
    EXPECT_EQ(Live(immortal), 1);
    ptl_RemoveAllEffects();
    EXPECT_EQ(ptl_Manager->budget_used, 0u);
}

TEST_F(ParticleSystems, MovesByGravityDragWindAndOrbit) {
    const struct {
        const char* keys;
        Vec3 position, velocity;   // after a second
    } cases[] = {
        {"gravity = 100;", {0, -4.75f, 0}, {0, -9.73f, 0}},
        {"speed = 10;|spread = 0;|drag = 100;", {0, 6.32f, 0}, {0, 3.68f, 0}},
        {"move = GRAVITATE;|gravity = 50;|y_offset = 10;", {0, 7.62f, 0}, {0, -4.87f, 0}},
        {"move = GRAVITATE;|gravity = 50;|y_offset = 10;|gravity_mask = 1, 0, 1;", {0, 10, 0}, {}},
        {"flags = GLOBALWIND;", {2.98f, 0, 0}, {}},
        {"flags = SIGNEDROTATIONS;|move = NORMAL ORBIT;|orbitalspeed = 90.7;|orbital_axis = 0, 0, 1;|y_offset = 2;|"
         "speed = 1;|spread = 0;",
         {-0.99f, 0, 2},
         {-1, 0, 0}},
    };
    const Vec3 origin{100, 50, -70};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.keys);
        EffectHandle effect = Start(ONCE + c.keys);
        ptl_Manager->wind = {3, 0, 0};
        FixedVec at = math_FloatToFixedVec(origin);
        ptl_MoveEffect(effect, &at);
        test_TickParticles(63);
        ExpectNear(First(effect).position - origin, c.position, 0.03f);
        ExpectNear(First(effect).velocity, c.velocity, 0.03f);
    }
}

// The fire of a helicopter that fell was a string of beads.
TEST_F(ParticleSystems, AFastFireLeavesOneTail) {
    EffectHandle effect = Start("flags = FOREVEREMIT POSITIONINTERPOLATE GLOBALWIND;|emit_dur = 1000;|emit_rate = 32;|"
                                "age = 1;|emit_maxoverride = 99;|scale = 1.6;");
    double east = 0;
    auto fly = [&](int ticks, double metres) {
        for (int i = 0; i < ticks; ++i) {
            FixedVec at = test_Metres(east += metres, 0, 0);
            ptl_MoveEffect(effect, &at);
            test_TickParticles(1);
        }
        std::vector<float> places;
        for (const Particle& p : test_System(effect).Particles()) places.push_back(p.position.z);   // east
        std::ranges::sort(places);
        return places;
    };
    EXPECT_NEAR(fly(120, 0).size(), 32, 1) << "at rest as many as ever";
    std::vector<float> tail = fly(120, 0.72);   // 45 m/s
    EXPECT_GT(tail.back() - tail.front(), 15);
    for (size_t i = 1; i < tail.size(); ++i) EXPECT_LT(tail[i] - tail[i - 1], 0.6f);
    size_t before = tail.size();
    east += 500;   // it was put somewhere else
    for (float place : fly(1, 0)) EXPECT_TRUE(place <= tail.back() || place > tail.back() + 499) << place;
    EXPECT_LE(fly(60, 0).size(), before);
}

// Files that were made without it in mind: a fast one would be full and pause, or run out early.
TEST_F(ParticleSystems, WhatHasNoRoomForATailEmitsAsAtRest) {
    const std::string each = "emit_rate = 32;|age = 1;|scale = 1.6;|flags = POSITIONINTERPOLATE ";
    for (const char* keys :
         {"FOREVEREMIT GLOBALWIND;|emit_dur = 1000;", "FOREVEREMIT GLOBALWIND;|emit_dur = 1000;|age_adj = 0.2;",
          "GLOBALWIND;|emit_dur = 5;|emit_maxoverride = 99;",
          "FOREVEREMIT YAWANDPITCH;|emit_dur = 1000;|emit_maxoverride = 99;"}) {
        EffectHandle effect = Start(each + keys);
        double east = 0;
        for (int tick = 0; tick < 240; ++tick) {
            FixedVec at = test_Metres(east += 0.72, 0, 0);   // 45 m/s
            ptl_MoveEffect(effect, &at);
            test_TickParticles(1);
        }
        ASSERT_TRUE(ptl_IsEffectLive(effect)) << keys;
        std::vector<float> places;
        for (const Particle& p : test_System(effect).Particles()) places.push_back(p.position.z);   // east
        std::ranges::sort(places);
        ASSERT_GT(places.size(), 28u) << keys;
        EXPECT_LE(places.size(), 37u) << keys;
        EXPECT_GT(places.back(), east - 2) << keys;
        std::erase_if(places, [&](float place) { return place < east - 34; });   // farther back some have died
        for (size_t i = 1; i < places.size(); ++i) EXPECT_LT(places[i] - places[i - 1], 2.2f) << keys;
    }
}

TEST_F(ParticleSystems, ADistributedBurstLiesEvenlyRoundTheSpawnDirection) {
    EffectHandle effect =
        Start(ONCE + "flags = BURSTDISTRIBUTE EMITVECTOR;|emit_burst = 4;|speed = 1;|spread = 90;|spread_skip = 90;");
    FixedVec east = test_Metres(3, 0, 0);
    ptl_MoveEffect(effect, nullptr, &east);
    test_TickParticles(1);
    auto particles = test_System(effect).Particles();
    ASSERT_EQ(particles.size(), 4u);
    for (size_t i = 0; i < 4; ++i) {
        EXPECT_NEAR(particles[i].velocity.z, 0, 1e-4);
        EXPECT_NEAR(math_Dot(particles[i].velocity, particles[(i + 1) % 4].velocity), 0, 1e-4);
        ExpectNear(particles[i].velocity, particles[(i + 2) % 4].velocity * -1, 1e-4f);
    }
}

TEST_F(ParticleSystems, ShapesLeaveTheirInsideEmpty) {
    for (int shape : {EMIT_BOX, EMIT_ELLIPSOID, EMIT_RING}) {
        EffectHandle effect =
            Start(ONCE + "emit_burst = 200;|emit_shape_size = 4, 4, 4;|emit_shape_size_skip = 3, 3, 3;|emit_shape = " +
                  std::to_string(shape) + ";");
        test_TickParticles(1);
        for (const Particle& p : test_System(effect).Particles()) {
            Vec3 v = p.position;
            float reach = shape == EMIT_BOX ? 2 * std::max({std::abs(v.x), std::abs(v.y), std::abs(v.z)})
                                            : math_Length(Vec3{v.x, shape == EMIT_RING ? 0 : v.y, v.z});
            ASSERT_NEAR(reach, 3.5f, 0.501f) << shape;
        }
    }
}

TEST_F(ParticleSystems, ChildrenComeOnTheWayOrAtDeathAndTakeAfterTheirParent) {
    test_AddParticles(test_Emitter("kid",
                                   "emit_rate = 10;|emit_dur = 0.5;|emit_burst = 1;|age = 1;|flags = USEPARENTSCALE "
                                   "USEPARENTCOLOR USEPARENTROTATIONS YAWANDPITCH CONTROLEDALLIGNMENT;"));
    std::string parent = ONCE +
                         "child_id = kid;|scale = 7;|orientation = 30, 0, 45;|color1 = 1, 2, 3;|color2 = 1, 2, 3;|"
                         "color3 = 1, 2, 3;|color4 = 1, 2, 3;|graphic1 = a.tga;|";
    EffectHandle trailing = Start(parent + "age = 0.9;|flags = YAWANDPITCH;"),
                 dying = Start(parent + "age = 0.5;|flags = ONMYDEATH;");
    test_TickParticles(30);
    EXPECT_EQ(Live(dying, 1), 0);
    ptl_StopEffect(trailing);
    test_TickParticles(20);
    EXPECT_EQ(Live(trailing, 1), 5) << "a stop passes the children over";
    Particle kid = First(trailing, 1);
    EXPECT_EQ(kid.size, 7);
    EXPECT_EQ(kid.color, 0xFF010203);
    EXPECT_EQ(kid.angle, 45);
    EXPECT_EQ(static_cast<_ParticleSuperSystem&>(test_System(trailing, 1)).Extras()[0].yaw, 30);
    EXPECT_EQ(test_System(dying).Params().id, "kid");
    EXPECT_EQ(Live(dying), 1);
    ptl_MoveEffect(dying, nullptr, nullptr, FIXED_ONE);
    test_TickParticles(70);
    EXPECT_EQ(ptl_CountEffects(), 0);
}

TEST_F(ParticleSystems, WaterAndTheEmittersHeightEndParticles) {
    test_AddParticles("");
    ptl_SetWaterLevel(FIXED_ONE);
    std::string rising = ONCE + "speed = 2;|spread = 0;|";
    EffectHandle bubble = Start(rising + "flags = BELOWH20;"),
                 clipped = Start(rising + "flags = INITIALYCLIP;|gravity = 80;");
    EffectHandle drop = Start(ONCE + "y_offset = 2;|speed = -2;|spread = 0;|flags = ABOVEH20;");
    test_TickParticles(30);
    EXPECT_EQ(Live(bubble) + Live(drop) + Live(clipped), 3);
    test_TickParticles(8);
    EXPECT_EQ(ptl_CountEffects(), 0);
}

TEST_F(ParticleSystems, AManualEffectEmitsWhenAskedAndPicksFixTheRanges) {
    EffectHandle manual = Start("age = 2;|age_adj = 1;", SPAWN_MANUAL),
                 picked = Start("emit_rate_adj = 1;|emit_dur_adj = 2;");
    ptl_MoveEffect(manual, nullptr, nullptr, 0, /*agePick=*/1);
    ptl_MoveEffect(picked, nullptr, nullptr, /*emissionPick=*/FIXED_ONE);
    EXPECT_EQ(test_System(picked).GetCounts().remaining, 36);
    test_TickParticles(2000);
    ptl_EmitAt(manual, test_Metres(1, 2, 3));
    ASSERT_EQ(Live(manual), 1);
    EXPECT_EQ(First(manual).position, (Vec3{-2, 3, 1}));
    EXPECT_NEAR(First(manual).life_left, 1, 0.001);
    ptl_StopEffect(manual);
    test_TickParticles(65);
    EXPECT_FALSE(ptl_IsEffectLive(manual));
}

TEST_F(ParticleSystems, AStaleHandleLeavesTheRecordsNextUserAlone) {
    EffectHandle old = Start("emit_maxoverride = 1;"), held = old;
    ptl_SetEffectCallback(old, ptl_ClearHandle, &held);
    while (test_Spawn("p0")) {
    }
    EXPECT_EQ(ptl_CountEffects(), 1024);
    ptl_KillEffect(old);
    test_TickParticles(1);
    EXPECT_FALSE(held);
    EffectHandle next = test_Spawn("p0");
    ASSERT_EQ(next.index, old.index);
    ptl_StopEffect(old);
    ptl_KillEffect(old);
    test_TickParticles(1);
    EXPECT_EQ(Live(next), 1);
}

TEST_F(ParticleSystems, AnObjectsEffectsFollowItAndStopWithIt) {
    test_AddParticles(test_Emitter("fire", "flags = FOREVEREMIT POSITIONRELATIVE;") + test_Emitter("bang", ONCE));
    DCB object, other;
    EffectHandle fire = object.effect = other.effect = ptl_SpawnEffect({.name = "fire", .owner = &object});
    test_TickParticles(1);
    object.pose.position = test_Metres(0, 0, 5);
    ptl_UpdateObjectEffect(&object);
    test_TickParticles(1);
    EXPECT_EQ(First(fire).position.y, 5);
    ptl_DetachObjectEffect(&other);
    EXPECT_EQ(other.effect, fire) << "not its own";

    EffectHandle bang = ptl_SpawnEffect({.name = "bang", .owner = &object});
    ptl_ForgetObject(&object);
    test_TickParticles(1);
    EXPECT_EQ(Live(bang), 1) << "what it ended in still plays";
    test_TickParticles(200);
    EXPECT_EQ(ptl_CountEffects(), 0);
}

TEST_F(ParticleSystems, TheBudgetRefusesWhatDoesNotFit) {
    EffectHandle large = Start("emit_maxoverride = 29000;"), late = Start("emit_maxoverride = 200;");
    test_TickParticles(1);
    EXPECT_EQ(Live(large), 1);
    EXPECT_EQ(Live(late), 0);
    EXPECT_TRUE(log.Mentions("SYSTEM: p1 could not alloc mem for 200 particles"));
}

TEST_F(ParticleSystems, TheTickTakesLightAndWindFromTheWorld) {
    Start("");
    envState.Gain.current = 0x12807F40;
    weather_SetWind(90, 36);
    EXPECT_EQ(weather_GetWind(), (FixedVec{-10082, 0, 0}));
    game_Flags = 0;
    ptl_Tick();
    weather_Clear();
    EXPECT_EQ(ptl_Manager->direct_light, 0x12FFFE80u);
    ExpectNear(ptl_Manager->wind, {0, 0, -9.538f}, 0.01f);
}

TEST_F(ParticleSystems, TheEventHookHearsAnEffectsLifeAndCanKeepItsRecord) {
    test_AddParticles(test_Emitter("puff", ONCE + "age = 0.05;"));
    std::vector<int> heard;
    ptl_Manager->event_user = &heard;
    ptl_Manager->event_hook = [](_ParticleManager&, ParticleEvent event, const void*, void* user) {
        static_cast<std::vector<int>*>(user)->push_back(event);
        return event != PTL_EVENT_EFFECT_REMOVED;
    };
    EffectHandle effect = test_Spawn("puff");
    test_TickParticles(10);
    EXPECT_EQ(heard, (std::vector<int>{PTL_EVENT_EFFECT_CREATED, PTL_EVENT_MESSAGE, PTL_EVENT_SYSTEM_CREATED,
                                       PTL_EVENT_SYSTEM_DELETED, PTL_EVENT_EFFECT_REMOVED}));
    EXPECT_EQ(ptl_CountEffects(), 0);
    EXPECT_TRUE(ptl_Manager->Find(effect));
}
