// Light and shine in the running game, and what it draws after a restart.
#include "game/game.h"
#include "game/role.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/material/material.h"
#include "render/frame/world.h"
#include "render/lights/lights.h"
#include "render/queue/entry.h"
#include "shell/loop/gameloop.h"
#include "support/game.h"
#include "support/support.h"
#include "world/env/daytime.h"
#include "world/models/models.h"
#include "world/objects/dcb/pools.h"
#include "world/terrain/surfaces.h"
#include "worldrender/env/fog.h"
#include "worldrender/env/sky/celestial.h"
#include "worldrender/env/sky/sky.h"
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace {

constexpr int WIDTH = 160, HEIGHT = 120;

struct Window {
    int left, top, right, bottom;
};
constexpr Window NEAR_GROUND{10, 80, 70, 115};   // left of the gun

std::vector<int> Greens(const Picture& p, Window w) {
    std::vector<int> greens;
    for (int y = w.top; y < w.bottom; ++y)
        for (int x = w.left; x < w.right; ++x)
            greens.push_back(static_cast<int>(p.pixels[static_cast<size_t>(y * p.width + x)] >> 8 & 255));
    return greens;
}
double Mean(const Picture& p, Window w) {
    std::vector<int> greens = Greens(p, w);
    double sum = 0;
    for (int green : greens) sum += green;
    return sum / static_cast<double>(greens.size());
}

TEST(Restarts, FacesAreStillThereAtTheHighestSettings) {
    GameSettings settings;
    static_cast<VideoOptions&>(settings) = {3, 3, 3, 3, 3, 3, 2, 0, 0, 3, 3, 2, 2};
    PlayedGame game("island.bms", WIDTH, HEIGHT, false, settings);
    ASSERT_TRUE(game.ok);
    for (int restart = 0; restart < 3; ++restart) {
        Sniper_Restart();
        game.player = player_Local;
        game_Session.black_frames = 0;
        modelgpm_ForEach([](GpmModel& model) {
            for (const GpmMaterial& material : model.materials)
                for (const MaterialLayer& layer : material.layers)
                    ASSERT_TRUE(!layer.texture || GTex2D::IsValid(layer.texture) || GTex3D::IsValid(layer.texture))
                        << layer.textureName;
        });
        // Between the two guards of the square: the nearer gets a moving face, the other may wear the model's own.
        FixedVec guard = dcb_FindBySsn(10)->pose.position;
        game.Place(math_ToFloat(guard.x) - 1, math_ToFloat(guard.y) - 2, 60);
        game.Play(2);
        EXPECT_GT(Mean(game.Draw(), NEAR_GROUND), 20);
    }
}

TEST(Light, TheMoonShinesOnModels) {
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    game.SetHour(1);
    game.Play(2);
    render_SetupLighting(false);
    EXPECT_GT(renderQueue.lighting.sun[2], 0.08f);
}

TEST(Light, TheSkyLeavesTheFogAsItFoundIt) {
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    game.Draw();
    env_ApplyFog(false, /*grey=*/true);
    sky_Draw(/*grey=*/true, false);
    EXPECT_EQ(Ghw::state.fogColor, 0x808080u);
}

// What it sees depends on how it has adapted. It must not go back and forth between two levels: each is seen as a flash
// of the whole picture.
TEST(Light, TheEyeAdaptsWithoutFlicker) {
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    int flashes = 0;
    for (float hour = 7; hour < 18; hour += 0.5f) {
        game.SetHour(hour);
        uint32_t last = 0, before = 0;
        for (int tick = 0; tick < 1200; ++tick) {
            env_Tick();
            env_ApplyFog(/*underwater=*/false, /*grey=*/false);
            uint32_t now = envState.Gain.current;
            flashes += now != last && now == before;
            before = std::exchange(last, now);
        }
    }
    EXPECT_EQ(flashes, 0);
}

TEST(Light, GroundInViewFollowsTheSun) {
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    env_AutoGain = 0;   // the eye would adapt; a mission's start sets it again
    game.SetHour(12);
    game.Place(-32, -12, 200, -30);
    game.Play(2);
    game.Draw();
    constexpr int32_t EARLY = 0x6400000;                                              // a quarter past six
    for (int32_t clock = 12 * CLOCK_HOUR; clock > EARLY; clock -= CLOCK_HOUR / 4) {   // by small steps, as a clock runs
        env_SetClock(clock);
        Sniper_Draw();
    }
    env_SetTimeOfDay(EARLY);
    env_SetDayLength(1440);
    game.Play(5);
    double noonTiles = Mean(game.Draw(), NEAR_GROUND);
    game.Play(10);   // the light's next epoch
    for (int frame = 0; frame < 130; ++frame) Sniper_Draw();
    double early = Mean(game.Draw(), NEAR_GROUND);
    EXPECT_LT(early, noonTiles * 0.85);

    game.SetHour(12);
    EXPECT_GT(Mean(game.Draw(), NEAR_GROUND), early + 10);
    env_SetTimeOfDay(EARLY);
    game.Play(1);
    EXPECT_NEAR(Mean(game.Draw(), NEAR_GROUND), early, 2) << "a script has set the clock: no ground in the old sun";
}

TEST(Light, SixteenLampsReachTheGroundAndOnlyFromAbove) {
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    game.SetHour(23);
    game.Place(-150, -95, 0, -40);   // on the bare path
    game.Play(2);
    auto lamp = [&](Fixed height) {
        LightHandle light = light_Create(game.player->pose.position + FixedVec{FIXED_ONE, 0, height}, 8 * FIXED_ONE,
                                         0x101010, LIGHT_STEADY, 0);
        light_SetFlags(light, LIGHT_NO_CORONA, 0);
        return light;
    };
    double last = Mean(game.Draw(), NEAR_GROUND);
    LightHandle buried = lamp(-3 * FIXED_ONE);
    EXPECT_NEAR(Mean(game.Draw(), NEAR_GROUND), last, 1);
    light_Free(buried);
    for (int lamps = 4; lamps <= 16; lamps += 4) {
        for (int i = 0; i < 4; ++i) lamp(2 * FIXED_ONE);
        double now = Mean(game.Draw(), NEAR_GROUND);
        EXPECT_GT(now, last + 10) << lamps;
        last = now;
    }
}

TEST(Light, NoPlantStandsGreenInACrater) {
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    game.Place(20, -70, 0, -35);
    game.Play(2);
    auto brightest = [&] { return std::ranges::max(Greens(game.Draw(), {10, 40, 70, 115})); };
    int green = brightest();
    for (int i = 0; i < 3; ++i) polytrn_AddScorchSized(22 * FIXED_ONE, -69 * FIXED_ONE, 2, 12 * FIXED_ONE);
    EXPECT_LT(brightest(), green / 2);
}

TEST(Light, PlantsFadeInTheFog) {
    PlayedGame game("island.bms", 4 * WIDTH, 4 * HEIGHT);   // or far tufts would be too small to see
    ASSERT_TRUE(game.ok);
    game.Place(20, -70, 0, -10);
    game.Play(2);
    envState.FogDist.current = envState.FogDist.target = 12 * FIXED_ONE;
    Picture picture = game.Draw();
    double fog = Mean(picture, {160, 60, 300, 62});
    for (int row = 80; row < 320; ++row) {   // where the ground has nearly gone, no tuft stands dark before it
        Window line{160, row, 300, row + 1};
        if (Mean(picture, line) < 0.85 * fog) continue;
        EXPECT_GT(std::ranges::min(Greens(picture, line)), 0.7 * fog) << row;
    }
}

// The sky's and the lamps' colours have the eye's gain in them; the effects must not apply it again.
TEST(Light, WallsBrightenByTheEyesGainOnlyOnce) {
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    game.PlaceAt(200, -1.9f, -2.4f, 40);
    auto seenWith = [&](uint32_t gain) {
        envState.irisPercent = 0;
        envState.irisCenter = static_cast<float>(gain) / 64;
        for (int second = 0; second < 4; ++second) game.Draw(), game.Play(62);
        return Mean(game.Draw(), {40, 30, 75, 70});
    };
    double dim = seenWith(0x20);
    EXPECT_NEAR(seenWith(0x40) / dim, 2, 0.3);
}

TEST(Light, TheSunDoesNotDazzleThroughALowRoof) {
    constexpr int SHED = 267;
    PlayedGame game("island.bms", WIDTH, HEIGHT);
    ASSERT_TRUE(game.ok);
    game.SetHour(11);
    auto dazzles = [&](float ahead, int ticks, int frames) {
        game.PlaceAt(SHED, ahead, 0, 0);
        Vec3 sun = env_GetSunDirection();
        game.player->pose.yaw = static_cast<Angle>(std::atan2(-sun.x, sun.z) / std::numbers::pi * 2 * ANGLE_QUARTER);
        game.player->pose.pitch = static_cast<Angle>(std::asin(sun.y) / std::numbers::pi * 2 * ANGLE_QUARTER);
        for (int frame = 0; frame < frames; ++frame) {
            game.Play(ticks / frames);
            Sniper_Draw();
        }
        return (envState.Iris.target & 255) < 0x30;   // the eye narrows from 0x40
    };
    EXPECT_TRUE(dazzles(8, 24, 24));
    EXPECT_FALSE(dazzles(0, 24, 24));
    EXPECT_TRUE(dazzles(8, 24, 3)) << "a slow machine";
    EXPECT_FALSE(dazzles(0, 24, 3)) << "a slow machine";

    EXPECT_TRUE(dazzles(8, 24, 24));
    int seen = game_TickCount;
    game.Restart();
    game.SetHour(11);
    EXPECT_FALSE(dazzles(0, seen - game_TickCount, 1)) << "the last mission's sun";
}

TEST(Light, StarsLieAboveAndNeverOverflow) {
    PlayedGame game("island.bms", 0);
    ASSERT_TRUE(game.ok);
    for (const StarRecord& star : celestial_GetStars()) {
        ASSERT_NEAR(math_Length(star.direction), FIXED_ONE, 4);
        ASSERT_GT(star.direction.z, 0);
        ASSERT_LE(star.brightness + star.twinkleMask, 255);
    }
}

}   // namespace
