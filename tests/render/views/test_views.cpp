// What the player sees lying down, through sights and through a scope.
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/frame/renderstate.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/material/material.h"
#include "render/frame/frame.h"
#include "render/frame/world.h"
#include "support/game.h"
#include "world/env/environment.h"
#include "world/objects/avatars.h"
#include "world/objects/classes/ctrlreg.h"
#include "world/objects/dcb/persondcb.h"
#include "worldrender/terrain/foliage/foliage.h"
#include <gtest/gtest.h>

// Whoever lies in the grass is hidden by it, by the distance; the player's own body lies at the camera and behind it.
TEST(Views, ThePlayerLiesDownAndLooksAtTheirOwnBody) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    game.Place(20, -70, 130);
    game.Press(ACTION_PRONE);
    game.Play(60);
    ASSERT_TRUE(game.player->control & CONTROL_PRONE);
    for (float pitch : {60.0f, 20.0f, 0.0f, -20.0f, -60.0f}) {
        game.player->pose.pitch = static_cast<Angle>(static_cast<int64_t>(pitch * 11930464.7));
        game.Play(2);
        for (bool outside : {false, true}) {
            game_Session.outside_view = outside;
            Picture picture = game.Draw();
            EXPECT_EQ(picture.width, 320);
        }
    }
}

// The sum of the green that something leaves in the lower half of an empty picture of 320 by 240.
template <class F> static int GreenOnBlack(F&& draw) {
    Ghw::BeginScene();
    Ghw::SetClearColor(0);
    Ghw::Clear(nullptr, CLEAR_TARGET | CLEAR_ZBUFFER);
    render_SendCamera();
    draw();
    Ghw::EndScene();
    GpuRect low{0, 120, 320, 240};
    std::vector<uint32_t> pixels(320 * 120);
    Ghw::ReadBackBuffer(&low, pixels.data(), 320 * 120, 1);
    int sum = 0;
    for (uint32_t c : pixels) sum += static_cast<int>(c >> 8 & 255);
    return sum;
}

TEST(Views, SightsComeBeforeAScopeAndHeatShowsThroughPlants) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok && player_Weapon());
    game.Place(-75, -60, 40, -20);
    game.Play(2);
    WeaponDef& weapon = *player_Weapon();
    player_State.zoomed = true;
    player_State.zoom = {};
    for (auto [kinds, dark] : {std::pair<uint32_t, bool>(WF_SCOPED, true), {WF_SCOPED | WF_SIGHTED, false}}) {
        weapon.flags1 = (weapon.flags1 & ~(WF_SCOPED | WF_SIGHTED | WF_NO_CARD_SWITCH)) | kinds;
        EXPECT_EQ((game.Draw().pixels[5 * 320 + 5] >> 8 & 255) < 40, dark) << kinds;   // beside the round picture
    }

    // The world pass alone: in the meadow it draws nothing but plants.
    envState.waterLevel = 0;
    auto brightness = [](bool thermal) {
        return GreenOnBlack([=] { render_DrawWorld(&render_Camera, false, thermal); });
    };
    int plain = brightness(false);
    EXPECT_LT(brightness(true), plain / 2);
}

// Sand or meadow, whatever somebody else in the picture wears.
TEST(Views, ThePlayersSleevesAreTheirOwn) {
    PlayedGame game("arena_dm.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    auto drawnAfter = [&](int othersUniform) {
        ctrlreg_Set(REG_TEX_CAMO1, othersUniform);
        std::vector<uint32_t> pixels = game.Draw().pixels;
        pixels.erase(pixels.begin(), pixels.begin() + 160 * 320);   // above the hands the sea glitters
        return pixels;
    };
    auto meadow = drawnAfter(0);
    EXPECT_EQ(drawnAfter(1), meadow);
    avatar_Table.BindObject(game.player, avatar_Table.ListCombos(/*row=*/0, /*entry=*/1).at(0));
    auto sand = drawnAfter(1);
    EXPECT_NE(sand, meadow);
    EXPECT_EQ(drawnAfter(0), sand);
}

TEST(Views, FarPlantsHideWhatIsDrawnAfterThem) {
    PlayedGame game("island.bms", 320, 240);
    ASSERT_TRUE(game.ok);
    game.Place(-75, -60, 40, -15);
    FixedPose& pose = game.player->pose;
    FixedVec meadow = pose.position;
    pose.position = math_PointAhead(pose, -40 * FIXED_ONE);
    game.player->previous = pose;
    game.Draw();
    auto behind = [&](int layers) {
        return GreenOnBlack([&] {
            for (int layer = 0; layer < layers; ++layer) foliage_DrawPatches(layer, meadow, 4 * FIXED_ONE, 8);
            Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_NO_LIGHTING);
            Ghw::SetColor(0xffffffff);
            Ghw::SetDrawDepth(0.9999f);
            Ghw::DrawQuad({0, 0, 1, 1}, {0, 0, 320, 240});
        });
    };
    EXPECT_LT(behind(4), behind(0) - 10 * 255);
}

// The lantern's pane shines by itself; the ground and the post are only lit by it.
TEST(Views, OnlyWhatShinesGlows) {
    for (int antialiasing : {0, 2}) {
        SCOPED_TRACE(antialiasing);
        GameSettings settings;
        settings.fbeffects_level = 3;
        settings.antialias_mode = antialiasing;
        PlayedGame game("island.bms", 320, 240, false, settings);
        ASSERT_TRUE(game.ok);
        ASSERT_EQ(Ghw::device.antialias, antialiasing != 0);
        game.SetHour(23);
        game.PlaceAt(254, -3, 0, 0, 27);   // the pane is in the middle of the picture
        game.Play(10);
        Picture with = game.Draw();
        game_Video.fbeffects_level = 2;
        Picture without = game.Draw();
        auto gain = [&](int x, int y) {
            auto red = [=](const Picture& p) { return static_cast<int>(p.pixels[size_t(y * 320 + x)] >> 16 & 255); };
            return red(with) - red(without);
        };
        EXPECT_GT(gain(160 - 10, 120), 8);
        EXPECT_GT(gain(160 + 10, 120), 8);
        for (auto [x, y] : {std::pair(160, 200), {100, 120}, {220, 120}, {40, 230}}) EXPECT_NEAR(gain(x, y), 0, 3);
    }
}
