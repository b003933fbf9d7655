// Particles, weather and beams in the running game.
#include "core/math/random.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/settings/switches.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/machine/caps.h"
#include "render/lights/lights.h"
#include "render/weapon/beams.h"
#include "scenes.h"
#include "shell/loop/gameloop.h"
#include "support/support.h"
#include "world/objects/dcb/life.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/collide/parts.h"
#include "worldrender/effects/trails/trails.h"
#include "worldrender/effects/wakes/wakes.h"
#include "worldrender/effects/weather/drops.h"
#include "worldrender/effects/weather/weather.h"
#include "worldrender/particles/draw/shaders.h"
#include <gtest/gtest.h>

namespace {

// Runs the game on one island mission through PlayedGame and checks what particles, weather, wakes
// and beams leave behind. A test places the player or a rotor, plays a number of frames, then
// reads live state such as ptl_Manager and wake_Rings, or compares two drawn pictures. The helpers
// below boil that state down to a count, an offset or a colour. The fixture holds
// DEBUG_IGNORE_PLAYERS on for the length of each test, and several tests end by requiring that log
// has collected no lines.
struct Village : testing::Test {
    void SetUp() override { game_DebugFlags |= DEBUG_IGNORE_PLAYERS; }
    void TearDown() override { game_DebugFlags &= ~DEBUG_IGNORE_PLAYERS; }
    ProblemLog log;
};

// Matches by prefix, so "Effect_Rw" counts the dust and the water effects of a rotor together.
int CountEffects(std::string_view prefix) {
    return static_cast<int>(std::ranges::count_if(
        ptl_Manager->LiveEffects(), [&](const ParticleEffect* e) { return e->def->GetId().starts_with(prefix); }));
}

// The effect must still be live, as the result of Find is used unchecked. The first system whose
// id ends in "smoke" decides. In these float vectors y is height and z points east, whereas in the
// fixed vectors z is height.
Vec3 SmokeOf(const DCB* fire) {   // its middle, from the fire
    for (const auto& system : ptl_Manager->Find(fire->effect)->systems)
        if (system->Params().id.ends_with("smoke"))
            return system->Bounds().Centre() - math_FixedToFloatVec(fire->pose.position);
    return {};
}

// Looks only at the red byte of each pixel and counts a difference above 12: 100 against 112 is no
// change, 100 against 113 is one. Both pictures must have the same size, since the loop runs over
// the first.
int CountChanged(const Picture& a, const Picture& b) {
    int changed = 0;
    for (size_t i = 0; i < a.pixels.size(); ++i)
        changed += std::abs(int(a.pixels[i] >> 16 & 255) - int(b.pixels[i] >> 16 & 255)) > 12;
    return changed;
}

uint32_t Middle(const Picture& picture) {
    // For 640 x 480 this is 481 * 640 / 2 = 153920, which is row 240, column 320.
    return picture.pixels[static_cast<size_t>((picture.height + 1) * picture.width / 2)];
}
// Green is ignored: red has only to be more than twice blue, so a tint from the background does
// not upset the answer.
bool IsRed(uint32_t c) { return (c >> 16 & 255) > 2 * (c & 255); }
bool IsBlue(uint32_t c) { return (c & 255) > 2 * (c >> 16 & 255); }

}   // namespace

TEST_F(Village, FiresBurnLeanInTheWindRestInAPauseAndDoNotPileUp) {
    PlayedGame game("island.bms", 0);
    game.Play(200);
    const DCB* fire = game.FindStatic(CAMP_FIRE_SSN);
    Vec3 smoke = SmokeOf(fire);
    EXPECT_GT(smoke.y, 2);
    // The dot product with the unit wind vector is the distance the smoke has drifted downwind,
    // whatever the wind's direction.
    EXPECT_GT(math_Dot(smoke, math_Normalize(math_FixedToFloatVec(weather_GetWind()))), 1);
    EXPECT_GT(SmokeOf(game.FindStatic(200)).y, 6) << "the chimney";

    game.Press(ACTION_PAUSE);
    // Measured after the pause key, so the 20 frames that follow must leave the bounds exactly
    // equal, not merely close.
    smoke = SmokeOf(fire);
    game.Play(20);
    EXPECT_EQ(SmokeOf(fire), smoke);

    int effects = ptl_CountEffects();
    for (int i = 0; i < 5; ++i) {
        // Asks the running loop for a restart, five times over. A restart that kept old effects
        // would raise the count each time.
        game_ExitReason = EXIT_RESTART;
        game.Play(3);
        EXPECT_EQ(ptl_CountEffects(), effects);
    }
    game.Restart();
    EXPECT_EQ(ptl_CountEffects(), effects);
    // The fire is looked up afresh after the restarts. The 300 frames give its last particles time
    // to die, after which exactly one effect fewer may be left.
    dcb_KillObject(game.FindStatic(CAMP_FIRE_SSN));
    game.Play(300);
    EXPECT_EQ(ptl_CountEffects(), effects - 1);
    EXPECT_EQ(log.Lines(), std::vector<std::string>{});
}

TEST_F(Village, WithoutParticlesNothingComplainsAndTheWorldIsTheSame) {
    PlayedGame game("island.bms", 0);
    // Replays the same start and returns both random states at the end. A particle that drew from
    // either generator would shift it, so equal pairs show that the simulation does not depend on
    // particles being there.
    auto run = [&] {
        game.Restart();
        test_PlaceRotor(test_OnGround(-140, -100, 8));
        game.Play(100);
        return std::pair(math_GetRandomStateA(), math_GetRandomStateB());
    };
    auto with = run();
    ptl_Shutdown();
    main_Switches.noParticles = true;
    EXPECT_EQ(run(), with);
    EXPECT_EQ(ptl_CountEffects(), 0);
    EXPECT_EQ(log.Lines(), std::vector<std::string>{});
}

TEST_F(Village, ARotorRaisesDustAndSprayBendsSmokeAndLeavesNothing) {
    PlayedGame game("island.bms", 0);
    const DCB* fire = game.FindStatic(CAMP_FIRE_SSN);
    // With the wind stopped, a change in the smoke between calm and the later measurement comes
    // from the rotor alone.
    weather_SetWind(0, 0);
    game.PlaceAt(CAMP_FIRE_SSN, 5, 0, 0);
    game.Play(250);
    Vec3 calm = SmokeOf(fire);
    // Five metres west of the fire and nine above it, so the wash should press the smoke down and
    // push it east.
    RotorWashHandle rotor = test_PlaceRotor(fire->pose.position + test_Metres(-5, 0, 9));
    game.Play(300);
    EXPECT_LT(SmokeOf(fire).y, calm.y - 1);
    EXPECT_GT(SmokeOf(fire).z, calm.z + 0.3f) << "east, away from the rotor";
    EXPECT_GT(CountEffects("Effect_RwDust"), 0);
    EXPECT_EQ(CountEffects("Effect_RwWater"), 0);
    // The first rotor goes before the second is placed, so that only one stands over the water.
    rotorwash_Delete(rotor, ROTOR_OWNER);

    game.Place(-178, -140, 0);
    rotor = test_PlaceRotor(test_OnGround(-215, -165, 15));
    game.Play(40);
    EXPECT_EQ(CountEffects("Effect_RwWater"), 1);
    EXPECT_NEAR(wake_Rings[0].intensity, 0.5f, 0.01f);
    rotorwash_Delete(rotor, ROTOR_OWNER);
    game.Play(150);
    // The shorter prefix covers dust and water at once. The 150 frames let both die out and the
    // wake ring be given back.
    EXPECT_EQ(CountEffects("Effect_Rw"), 0);
    EXPECT_FALSE(wake_Rings[0].in_use);
    EXPECT_EQ(log.Lines(), std::vector<std::string>{});
}

TEST_F(Village, RainFallsRoundTheShedButNotInIt) {
    PlayedGame game("island.bms", 0);
    game.PlaceAt(267, 0, 0, 0);
    test_SetRain(FIXED_ONE / 2);
    FixedVec shed = game.FindStatic(267)->pose.position;
    int onTheRoof = 0, beside = 0;
    for (int frame = 0; frame < 300; ++frame) {
        game.Play(1);
        // The eye walks straight through the shed at head height, from x -30 in frame 0 to +29.8
        // in frame 299, passing its centre in frame 150.
        FixedVec eye = shed + test_Metres(frame * 0.2 - 30, 0, 1.7);
        auto drops = weather_Wrap(eye);
        ASSERT_EQ(drops.size(), 1536u);
        for (const WeatherDrop& drop : drops) {
            FixedVec from = drop.position - shed;
            Fixed aside = math_Length2D(from.x, from.y);
            // A drop is low while it is still above its stopping height and less than 2 m above
            // the shed's origin. One past its stop has already landed and does not count as rain
            // indoors.
            bool low = drop.position.z >= drop.stop && from.z < 2 * FIXED_ONE;
            ASSERT_LE(std::abs(drop.position.x - eye.x), 16 * FIXED_ONE);
            ASSERT_FALSE(low && aside < math_ToFixed(1.4));
            // Low drops this near have failed the assertion above, so those counted here are
            // higher up or have already reached their stop.
            onTheRoof += aside < math_ToFixed(1.4);
            beside += low && aside < 5 * FIXED_ONE;
        }
    }
    // Without these two counts the test would also pass if no drop ever came near the shed.
    EXPECT_GT(onTheRoof, 0);
    EXPECT_GT(beside, 0);
}

TEST_F(Village, AGuardsBeamRunsEightMetresOrToTheWall) {
    PlayedGame game("island.bms", 0);
    game.Play(5);
    PersonDcb* guard = nullptr;
    for (PersonDcb& person : dcb_People())
        if (person.ssn == 10) guard = &person;
    auto beamFromHere = [&] {
        // Puts the guard exactly where the player was just placed, previous pose and body
        // included, so game.Place and game.PlaceAt choose where the beam starts.
        guard->pose = guard->previous = game.player->pose;
        guard->body_yaw = guard->pose.yaw;
        return render_GetLaserBeam(*guard);
    };
    game.Place(20, -70, 0);
    EXPECT_EQ(beamFromHere().size(), 32u);
    game.PlaceAt(200, 4.8f, -2, 180);
    std::vector<TrailPoint> beam = beamFromHere();
    ASSERT_GT(beam.size(), 3u);
    FixedMatrix toHouse;
    FixedVec end;
    // The inverse matrix brings the beam's end into the house's own axes, where the front wall is
    // at x = 3. The guard stands at 4.8 facing it, so the beam should stop after about 1.8 m.
    math_InvertFixed(sim_GetObjectMatrix(game.FindStatic(200)), &toHouse);
    geo_TransformPoint(toHouse, beam.back().position, &end);
    EXPECT_NEAR(math_ToFloat(end.x), 3, 0.1) << "the front wall";
    EXPECT_TRUE(render_GetLaserBeam(*game.player).empty());
}

TEST_F(Village, TheStoveIsSeenOnlyWithItsRoomAndTheCommandHidesAllParticles) {
    PlayedGame game("island.bms", 640, 480);
    const ParticleEffect* stove = ptl_Manager->Find(game.FindStatic(STOVE_SSN)->effect);
    // Moves the player relative to an object, plays and draws there, then reports whether the
    // stove's effect counts as visible. The stove pointer is held across calls, so the effect has
    // to stay alive throughout.
    auto look = [&](int ssn, float ahead, float turn, float pitch) {
        game.PlaceAt(ssn, ahead, 0, turn, pitch);
        game.Play(2);
        Sniper_Draw();
        game.Play(40);
        return stove->visible;
    };
    const DynLight* glow = light_Get(game.FindStatic(STOVE_SSN)->light);
    ASSERT_TRUE(glow);
    EXPECT_EQ(glow->owner, game.FindStatic(200)) << "or it would shine through the wall";
    EXPECT_FALSE(look(200, -8, 0, 0)) << "behind the house, which has no window there";
    EXPECT_TRUE(look(STOVE_SSN, 1.5f, 180, -35));
    Picture burning = game.Draw();
    game.Press(ACTION_SHOW_PARTICLES);
    Picture cold = game.Draw();
    // Both pictures are already taken, so this toggle cannot affect the comparison that follows.
    EXPECT_TRUE(ptl_ToggleVisible());
    EXPECT_GT(CountChanged(burning, cold), 300);
    EXPECT_EQ(log.Lines(), std::vector<std::string>{});
}

TEST_F(Village, SmokeIsDrawnInOrderAndOverTheWater) {
    PlayedGame game("island.bms", 640, 480, false, test_AllEffectsOn());
    test_Define(test_Cloud("red", "255, 0, 0") + test_Cloud("blue", "0, 0, 255"));
    FixedVec sea = test_OnGround(-215, -165, 1.5);
    test_Spawn("red", sea + test_Metres(-0.5, 0, 0));
    test_Spawn("blue", sea + test_Metres(0.5, 0, 0));
    game.Play(2);
    // From the west the red cloud is a metre nearer and must cover the blue one; from the east it
    // is the other way round. Red is spawned first in both views, so drawing in spawn order would
    // fail one of them.
    test_LookAt(game, sea + test_Metres(-5, 0, 3), sea);
    EXPECT_TRUE(IsRed(Middle(game.Draw())));
    test_LookAt(game, sea + test_Metres(5, 0, 3), sea);
    EXPECT_TRUE(IsBlue(Middle(game.Draw())));

    test_Define(test_Emitter(
        "huge", "age = 99;|scale = 60;|graphic1 = \"\";"));   // its centre is behind the camera's right edge
    test_Spawn("huge", sea + test_Metres(2, 20, 0));
    Picture before = game.Draw();
    game.Play(1);
    // At least a quarter of the picture, 76,800 pixels, has to change, which fails if the particle
    // is culled by its centre, 20 m to the side and only 3 m ahead.
    EXPECT_GT(CountChanged(before, game.Draw()), 640 * 480 / 4);
}

TEST_F(Village, ADeviceResetBringsBackAllThatWasInTheAir) {
    PlayedGame game("island.bms", 320, 240, false, test_AllEffectsOn());
    FixedVec sea = test_OnGround(-215, -165);
    test_LookAt(game, sea + test_Metres(-6, 0, 3), sea + test_Metres(0, 0, 1));
    game.Play(1);
    Picture calm = game.Draw();
    test_Spawn("Effect_CampFire", sea + test_Metres(0, 0, 0.2));
    test_SetRain(FIXED_ONE);
    game.Play(60);
    wake_Add(sea.x, sea.y, 1);
    game.Play(11);
    Trail* trail = trail_Alloc(TRAIL_SMOKE_WIDE);
    for (int i = 0; i < 40; ++i) trail_AddPoint(trail, sea + test_Metres(5, i * 0.5 - 10, 3));
    // One draw is thrown away before the picture that counts, here and again after the reset, so
    // both are compared at the same stage. No frame is played between them, so the world stands
    // still.
    game.Draw();
    Picture before = game.Draw();
    // Makes sure the fire, rain, wake and trail really show; otherwise an empty picture would
    // match itself after the reset.
    ASSERT_GT(CountChanged(calm, before), 5000);

    ASSERT_EQ(Ghw::ChangeMode(320, 240, /*windowed=*/true, CLASS_C32_D32, /*aa=*/0, /*vsync=*/false), 0);
    game.Draw();
    EXPECT_LT(CountChanged(before, game.Draw()), 100);
    EXPECT_EQ(log.Lines(), std::vector<std::string>{});
}

// Without shaders hot air only blurs; it must not show as squares.
TEST_F(Village, HazeIsDrawnWithAndWithoutShaders) {
    PlayedGame game("island.bms", 320, 240, false, test_AllEffectsOn());
    FixedVec fire = game.FindStatic(CAMP_FIRE_SSN)->pose.position;
    test_LookAt(game, fire + test_Metres(2.2, -1.2, 1.2), fire + test_Metres(0, 0, 1.2));
    game.Play(200);
    for (bool shaders : {true, false}) {
        EXPECT_EQ(ptl_Shaders.distort_pixel != nullptr, shaders);
        // Only the effects level differs between the two pictures, so the changed pixels are the
        // haze. The upper bound of 2000 out of 76,800 catches whole squares being drawn.
        game_Video.fbeffects_level = 1;
        Picture still = game.Draw();
        game_Video.fbeffects_level = 2;
        int changed = CountChanged(still, game.Draw());
        EXPECT_GT(changed, 20) << shaders;
        EXPECT_LT(changed, 2000) << shaders;

        GhwState before = Ghw::state;
        // Reloads the particle graphics with no shaders allowed, which sets up the second pass.
        // The limits are put back straight afterwards, so the rest of the renderer keeps its own.
        Ghw::SetShaderLimits(0, 0);
        ptl_UnloadGfx();
        ptl_LoadGfx();
        Ghw::SetShaderLimits(before.vertexShaderLimit, before.pixelShaderLimit);
    }
}

TEST_F(Village, TreesLeanBelowAHelicopter) {
    constexpr int OAK = 2202;
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    std::span<StaticDcb> things = dcb_Static();
    auto oak = std::ranges::find_if(things, [](const DCB& thing) { return thing.item && thing.item->id == OAK; });
    ASSERT_NE(oak, things.end());
    FixedVec foot = oak->pose.position;
    test_LookAt(game, foot + test_Metres(-8, 0, 2),
                foot + test_Metres(0, 0, 10));   // not at the grass, which never rests
    Picture still = game.Draw();
    test_PlaceRotor(foot + test_Metres(0, -6, 12));
    // No frame is played between the pictures, so the difference comes from the rotor. After the
    // reset the tree must stand as it did before.
    EXPECT_GT(CountChanged(still, game.Draw()), 2000);
    rotorwash_Reset();
    EXPECT_LT(CountChanged(still, game.Draw()), 100);
}
