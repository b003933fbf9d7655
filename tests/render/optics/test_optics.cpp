// What the player can look through in the starter mission, and what each shows.
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "gfx/ghw/frame/scene.h"
#include "render/frame/frame.h"
#include "render/frame/inset.h"
#include "render/frame/snapshot.h"
#include "render/frame/view.h"
#include "render/optics/optics.h"
#include "render/optics/record.h"
#include "render/queue/entry.h"
#include "support/game.h"
#include "world/objects/dcb/pools.h"
#include "world/sim/view/camera.h"
#include "world/sim/view/frustum.h"
#include "worldrender/terrain/draw/frame.h"
#include "worldrender/terrain/draw/view.h"
#include <gtest/gtest.h>

constexpr int LANTERN = 254;

static int Channel(const Picture& p, int x, int y, int shift) {
    return static_cast<int>(p.pixels[static_cast<size_t>(y * p.width + x)] >> shift & 255);
}
static int Green(const Picture& p, int x, int y) { return Channel(p, x, y, 8); }

TEST(Optics, EachKindIsOnARifleOfThePlayer) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    EXPECT_EQ(player_Weapon()->name, "WPN_M4AUTO");
    EXPECT_TRUE(dcb_FindBySsn(10)->weapon->weapon->flags1 & WF_LASER_BEAM);   // a guard
    game.Play(20);
    struct {
        const char* weapon;
        bool scope, sight, inset, thermal, monitor;
    } const cases[] = {{"WPN_M4AUTO", 1, 0, 0, 0, 0},
                       {"WPN_CARBINE", 0, 1, 0, 0, 0},
                       {"WPN_SCOUT", 0, 0, 1, 0, 0},
                       {"WPN_THERMAL", 1, 0, 0, 1, 0},
                       {"WPN_CAMERA", 1, 0, 0, 0, 1}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.weapon);
        ASSERT_TRUE(game.Aim(c.weapon));
        EXPECT_FALSE(player_Weapon()->loadout_text.empty());
        EXPECT_GT(player_Slot()->loaded, 0);
        FrameView v = view_Choose();
        EXPECT_EQ(std::tie(v.scope, v.sight, v.inset, v.thermal, v.monitor),
                  std::tie(c.scope, c.sight, c.inset, c.thermal, c.monitor));
        game.Draw();
        EXPECT_EQ(player_Weapon()->sights[0].image.material != nullptr, c.sight);
    }
}

// A slot that holds less than 0 answers 0 once, to whoever asks first.
TEST(Optics, NoMagnificationCountsAsOne) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    game.Play(20);
    auto inset = [] { Ghw::BeginScene(), render_DrawInsetScope(false, false), Ghw::EndScene(); };
    struct {
        const char *what, *weapon;
        void (*look)();
    } const cases[] = {
        {"frame", "WPN_M4AUTO", [] { render_Camera.view.fov = view_Choose().fov; }},
        {"snapshot", "WPN_M4AUTO", [] { render_WriteSnapshotPCX("slot1.bmx"); }},
        {"night scope", "WPN_M4AUTO", [] { optics_PrepareScopeNight(cam_View.pose, false); }},
        {"night sights", "WPN_CARBINE", [] { optics_PrepareSightNight(cam_View.pose, false); }},
        {"inset", "WPN_SCOUT", inset},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        ASSERT_TRUE(game.Aim(c.weapon));
        view_Choose();
        auto fovAt = [&](int magnification) {
            player_Slot()->magnification = magnification;
            c.look();
            return render_Camera.view.fov;
        };
        Fixed plain = fovAt(1);
        EXPECT_EQ(fovAt(-1), plain);
        EXPECT_NEAR(fovAt(2), plain / 2, 1);
    }
}

TEST(Optics, MasksReachTheEdgesOfTallScreens) {
    for (auto [width, height] : {std::pair(400, 320), {320, 520}}) {
        SCOPED_TRACE(width);
        PlayedGame game("island.bms", width, height);
        ASSERT_TRUE(game.ok);
        game.Play(20);
        auto brightestAtEdge = [&] {
            Picture p = game.Draw();
            EXPECT_EQ(p.height, height);
            int most = 0;
            for (int x : {1, 8, p.width - 2})
                for (int y : {1, p.height - 2}) most = std::max(most, Green(p, x, y));
            return most;
        };
        EXPECT_GT(brightestAtEdge(), 60);
        for (int command : {ACTION_BINOCULARS, ACTION_TOGGLE_SCOPE, ACTION_NIGHT_VISION}) {
            game.Press(command), game.Play(40);
            EXPECT_LT(brightestAtEdge(), 25) << "command " << command;
            game.Press(command), game.Play(40);
        }
    }
}

TEST(Optics, NightPicturesHaveTheirOwnDetailOfTheGround) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    game.Place(-75, -60, 40);
    game.Play(20);
    game.Draw();
    auto tilesByDay = [](bool zoomed) {
        polytrn_PrepareFrameView(render_Camera, zoomed);
        return polytrn_View.draw.size();
    };
    optics_PrepareNight(cam_View.pose, true, false);
    size_t goggles = polytrn_View.draw.size();
    EXPECT_LT(goggles, tilesByDay(false));
    player_Slot()->magnification = 1;
    size_t scope = 0, byDay = 0;
    FixedPose eye = cam_View.pose;
    for (int step = 0; step < 8; ++step, eye.position.x += 16 << 16) {   // tiles are large: not every place shows it
        optics_PrepareScopeNight(eye, true);
        scope += polytrn_View.draw.size();
        byDay += tilesByDay(true);
    }
    EXPECT_GT(scope, byDay);
}

TEST(Optics, NightVisionWorksWithoutShaders) {
    struct {
        int textureLevel, stages;
        uint32_t firstOperation;
    } const cases[] = {{2, 3, TOP_DOTPRODUCT3}, {1, 2, TOP_DOTPRODUCT3}, {0, 2, TOP_MODULATE}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.textureLevel);
        GameSettings settings;
        settings.shader_usage_level = 0;
        settings.texture_usage_level = c.textureLevel;
        settings.enable_keyboardtips = 0;   // the box would lie over the picture
        PlayedGame game("island.bms", 320, 240, false, settings);
        ASSERT_TRUE(game.ok && optics.night);
        EXPECT_EQ(optics.night->permutation->setup.count, c.stages);
        EXPECT_EQ(optics.night->permutation->setup.stage[0].colorOp, c.firstOperation);
        game.SetHour(23);
        game.PlaceAt(LANTERN, -3, 0, 0, 27);   // its pane is in the middle of the picture
        game.Press(ACTION_NIGHT_VISION);
        game.Play(10);
        Picture p = game.Draw();
        int pane = 0;
        for (int y = 110; y < 130; ++y)
            for (int x = 155; x < 165; ++x) pane = std::max(pane, Green(p, x, y));
        EXPECT_GT(pane, Green(p, 110, 120) + 40);
        EXPECT_GT(Green(p, 110, 120), 2 * Channel(p, 110, 120, 16));
    }
}

TEST(Optics, TheInsetAddsNothingToTheGlow) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok && game.TakeRifle("WPN_SCOUT"));
    game.PlaceAt(LANTERN, -8, 0, 0, 10);
    game.Play(20);
    game.Draw();
    int glowing = renderQueue.lists[QUEUE_GLOW - 1].count;   // at this level of effects nobody empties it
    EXPECT_GT(glowing, 0);
    ASSERT_TRUE(game.Aim("WPN_SCOUT"));
    game.Draw();
    EXPECT_EQ(renderQueue.lists[QUEUE_GLOW - 1].count, glowing);
}

TEST(Optics, NothingGlowsThroughTheInset) {
    GameSettings settings;
    settings.fbeffects_level = 3;
    PlayedGame game("island.bms", 320, 240, false, settings);
    ASSERT_TRUE(game.ok && game.TakeRifle("WPN_SCOUT"));
    game.SetHour(23);
    game.PlaceAt(LANTERN, -9, 0, 25, 4);   // its pane is where the window will be
    game.Play(20);
    auto mostGlow = [&] {
        Picture with = game.Draw();
        game_Video.fbeffects_level = 2;
        Picture without = game.Draw();
        game_Video.fbeffects_level = 3;
        int most = 0;
        for (int y = 85; y < 130; ++y)
            for (int x = 225; x < 275; ++x) most = std::max(most, Green(with, x, y) - Green(without, x, y));
        return most;
    };
    EXPECT_GT(mostGlow(), 15);
    ASSERT_TRUE(game.Aim("WPN_SCOUT"));
    EXPECT_LT(mostGlow(), 4);
}

TEST(Optics, AThermalScopeAtTheHipLeavesTheGroundAlone) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    game.Place(-75, -60, 40);
    game.Draw();   // the eye begins to adapt
    auto groundWith = [&](const char* weapon) {
        EXPECT_TRUE(game.TakeRifle(weapon));
        Picture p = game.Draw();
        int sum = 0;
        for (int x = 10; x < 60; ++x) sum += Green(p, x, 180);
        return sum / 50;
    };
    int plain = groundWith("WPN_SCOUT");
    EXPECT_NEAR(groundWith("WPN_THERMAL"), plain, 25);
}
