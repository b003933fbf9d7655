// The frame's decisions in the running game: when nothing may be shown, and when one looks through an optic.
#include "combat/player/player.h"
#include "combat/rules/spectator.h"
#include "combat/wounds/death.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/settings.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/system/camera.h"
#include "gfx/system/gsys.h"
#include "hud/hud.h"
#include "net/client/client.h"
#include "render/frame/view.h"
#include "render/manager/manager.h"
#include "render/optics/optics.h"
#include "render/post/passes.h"
#include "render/queue/queue.h"
#include "shell/loop/gameloop.h"
#include "shell/start/graphics.h"
#include "support/game.h"
#include "support/gpu/muted_gpu.h"
#include "world/env/environment.h"
#include "world/models/animstates.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/seats/seats.h"
#include "world/sim/view/camera.h"
#include "worldrender/effects/weather/drops.h"
#include "worldrender/effects/weather/weather.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <utility>

static uint32_t FramesShown(int draws = 1) {
    uint32_t before = Ghw::device.framesPresented;
    for (int i = 0; i < draws; ++i) Sniper_Draw();
    return Ghw::device.framesPresented - before;
}

TEST(Frame, IsLeftOutWhenThereIsNothingToShow) {
    PlayedGame game("island.bms", 640, 480);
    ASSERT_TRUE(game.ok);
    EXPECT_EQ(FramesShown(3), 3u);
    game_Session.save_load_pending = true;
    EXPECT_EQ(FramesShown(), 0u);
    game_Session.save_load_pending = false;
    PersonDcb* player = std::exchange(player_Local, nullptr);
    EXPECT_EQ(FramesShown(), 0u);
    player_Local = player;
    ASSERT_EQ(Ghw::BeginScene(), 0);   // the frame cannot open its own
    EXPECT_EQ(FramesShown(), 0u);
    Ghw::EndScene();
    EXPECT_EQ(FramesShown(), 1u);
}

// The car has let them go, but until the camera steps back the picture is still theirs.
TEST(Frame, WhoDiesAtTheWheelSeesNoStreetWithoutTheirCar) {
    constexpr int JEEP = 100;
    PlayedGame game("island.bms", 320, 200);
    ASSERT_TRUE(game.ok);
    for (bool outside : {true, false}) {
        game.Restart();
        ASSERT_TRUE(dcb_TakeSeat(game.player, dcb_AsVehicle(dcb_FindBySsn(JEEP)), SEAT_DRIVER));
        game_Session.outside_view = outside;
        for (int i = 0; i < 60; ++i) game.Play(1), Sniper_Draw();
        const FixedVec place = cam_View.pose.position;
        const int mode = cam_View.mode;
        EXPECT_EQ(mode, outside ? CAMERA_CHASE : CAMERA_EYES);
        person_Hurt(game.player, 10000, ANIM_DEATH_BULLET);
        int frames = 0;
        for (; frames < 10 && cam_View.mode != CAMERA_DEAD; ++frames) {
            EXPECT_EQ(cam_View.mode, mode);
            EXPECT_LT(math_Length(cam_View.pose.position - place), FIXED_ONE / 10) << outside << " " << frames;
            game.Play(1);
            Sniper_Draw();
        }
        EXPECT_GT(frames, 1);
        EXPECT_LT(frames, 5);
    }
}

// A slow card tells some frames late that hills hide the water.
TEST(Frame, HiddenWaterIsNotMirrored) {
    MutedGpu gpu;
    gpu.framesLate = 1000;   // nothing is known
    PlayedGame game("island.bms", 640, 480);
    ASSERT_TRUE(game.ok);
    game.Place(-178, -140, 55, -4);   // at the shore
    auto targetsOf = [&](int frames) {
        int before = gpu.targets;
        for (int i = 0; i < frames; ++i) Sniper_Draw();
        return gpu.targets - before;
    };
    for (int late : {0, 2}) {
        gpu.framesLate = 1000;
        game.Play(5);
        targetsOf(10);
        int mirrored = targetsOf(4);
        gpu.framesLate = late;
        targetsOf(4);
        EXPECT_LT(targetsOf(4), mirrored) << late;
    }
}

// Every second frame has the mirror of the one before, whose view was another.
TEST(Frame, TheWaterMirrorsTheSameWhileSomebodyTurns) {
    PlayedGame game("island.bms", 640, 480);
    ASSERT_TRUE(game.ok);
    game.Place(-178, -140, 55, -4);   // in the water before the shore
    game.Play(100);
    cam_View.free = true;
    cam_View.pose = game.player->pose;
    cam_View.pose.position.z = envState.waterLevel + 2 * FIXED_ONE;
    auto nextFrame = [] {
        Sniper_Draw();
        Picture picture(640, 480);
        const GpuRect all{0, 0, 640, 480};
        Ghw::ReadBackBuffer(&all, picture.pixels.data(), static_cast<int>(picture.pixels.size()), 1);
        return picture;
    };
    for (int more : {0, 1}) {   // one of them begins with a mirror that is a frame old
        game.Draw();
        for (int i = 0; i < more; ++i) Sniper_Draw();
        cam_View.pose.yaw += 4 * ANGLE_DEGREE;
        Picture first = nextFrame(), second = nextFrame();
        EXPECT_LT(MeanDifference(first, second), 0.5);   // looked up at the wrong places: 1
    }
}

// Haze brings the far plane near, but the sky does not end there.
TEST(Frame, CloudsAreSeenWhenRainShortensTheSight) {
    PlayedGame game("tarn1.bms", 640, 480);
    ASSERT_TRUE(game.ok);
    envState.FogDist.current = envState.FogDist.target = 550 * FIXED_ONE;
    envState.Overcast.current = envState.Overcast.target = FIXED_ONE - 1;
    game.Place(-165, -112, 217, 20);   // out to sea
    game.Play(20);
    hud_SetDisplayFlags(0);
    Picture picture = game.Draw();
    uint32_t darkest = 255, brightest = 0;
    for (int y = 160; y < 300; ++y)   // the sky left of a palm
        for (int x = 20; x < 200; ++x) {
            uint32_t green = picture.pixels[static_cast<size_t>(y * 640 + x)] >> 8 & 255;
            darkest = std::min(darkest, green), brightest = std::max(brightest, green);
        }
    EXPECT_GT(brightest - darkest, 10u);   // nothing but haze: 1
}

// A drop that passes right before the eye was a plank across the picture.
TEST(Frame, NoDropIsLargeHoweverNear) {
    PlayedGame game("tarn1.bms", 640, 360);
    ASSERT_TRUE(game.ok);
    game.Place(-165, -112, 217, 45);
    game.Play(20);
    hud_SetDisplayFlags(0);
    game_Options.show_gun = 0;
    envState.Rain.current = 64;   // three drops
    auto seeOne = [&](float ahead) {
        game.Draw();
        for (WeatherDrop& drop : weather_State.drops)
            drop = {math_PointAhead(cam_View.pose, math_ToFixed(ahead)), /*stop=*/-FIXED_ONE};
        return game.Draw();
    };
    for (int kind : {WEATHER_RAIN, WEATHER_SNOW}) {
        weather_SetKind(kind);
        Picture without = seeOne(-4);
        for (float ahead : {0.3f, 1.0f, 2.0f}) {
            Picture with = seeOne(ahead);
            int left = with.width, right = -1;
            for (int i = 0; i < with.width * with.height; ++i)
                if (with.pixels[static_cast<size_t>(i)] != without.pixels[static_cast<size_t>(i)])
                    left = std::min(left, i % with.width), right = std::max(right, i % with.width);
            EXPECT_GE(right, left) << "none is seen " << ahead << " m away";
            EXPECT_LT(right - left, 8) << ahead << " m away, kind " << kind;
        }
    }
}

// What is round stays round, whatever the window, until somebody says that their screen's pixels are not square.
TEST(Frame, AWideWindowIsNotStretched) {
    PlayedGame game("island.bms", 640, 360);
    ASSERT_TRUE(game.ok);
    game.Draw();
    const Mat4& shown = gsys_Camera.projection;
    EXPECT_NEAR(shown.m[1][1] / shown.m[0][0], 640.0f / 360, 0.001f);
    game_Video.display_16x9 = 3;
    gsys_SetViewport(10, 10, 50, 90);   // a menu's small picture
    main_ApplyVideoOptions();
    game.Draw();
    EXPECT_NEAR(shown.m[1][1] / shown.m[0][0], 1.6f, 0.001f);

    ASSERT_EQ(Ghw::ChangeMode(1280, 960, /*windowed=*/true, CLASS_C32_D32, 0, /*vsync=*/false), 0);
    gfx_Manager.PublishSize();
    game.Draw();
    EXPECT_NEAR(shown.m[1][1] / shown.m[0][0], 1.6f, 0.001f);
    EXPECT_EQ(frameFx.copy->width, 1024);   // as sharp as if the mission had begun so
}

TEST(Frame, TheCameraStandsWhereThePlayersStateAndTheHostsRulesPutIt) {
    PlayedGame game("island.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    enum : uint32_t { DRIVES = 1, OUTSIDE = 2, NETWORK = 4, OWN_EYES = 8, CHOOSES = 16, DEAD = 32, SPECTATES = 64 };
    struct {
        const char* what;
        uint32_t state;
        int camera;
    } const cases[] = {
        {"on foot", 0, CAMERA_EYES},
        {"on foot there is no view from outside", OUTSIDE, CAMERA_EYES},
        {"at the wheel", DRIVES, CAMERA_EYES},
        {"behind the vehicle", DRIVES | OUTSIDE, CAMERA_CHASE},
        {"behind it in a network game", DRIVES | OUTSIDE | NETWORK, CAMERA_CHASE},
        {"the host keeps players to their own eyes", DRIVES | OUTSIDE | NETWORK | OWN_EYES, CAMERA_EYES},
        {"that is a rule of network games", DRIVES | OUTSIDE | OWN_EYES, CAMERA_CHASE},
        {"choosing where to come in", CHOOSES | NETWORK, CAMERA_DEAD},
        {"choosing, whatever the rule", CHOOSES | NETWORK | OWN_EYES, CAMERA_DEAD},
        {"a seat was chosen", CHOOSES | NETWORK | DRIVES, CAMERA_EYES},
        {"dead", DEAD, CAMERA_DEAD},
        {"dead, whatever the rule", DEAD | NETWORK | OWN_EYES, CAMERA_DEAD},
        {"a spectator", SPECTATES | NETWORK | OWN_EYES, CAMERA_SPECTATOR},
        {"a spectator has no place to choose", SPECTATES | NETWORK | CHOOSES, CAMERA_SPECTATOR},
    };
    uint32_t flags = game.player->flags;
    game.Play(3);   // so long after a death the camera knows where to stand
    for (const auto& c : cases) {
        auto is = [&](uint32_t what) { return (c.state & what) != 0; };
        game.player->mount_kind = is(DRIVES) ? MOUNT_DRIVER : MOUNT_NONE;
        game.player->flags = is(DEAD) ? flags | DCB_DEAD : flags;
        game_Session.outside_view = is(OUTSIDE);
        game_Role.network_game = is(NETWORK);
        game_Match.mpattrib = is(OWN_EYES) ? RULE_OWN_EYES : 0;
        client_State.choosing_insertion = is(CHOOSES);
        spectator_SetAllowed(is(SPECTATES));
        view_Choose();
        EXPECT_EQ(cam_View.mode, c.camera) << c.what;
        EXPECT_EQ(cam_View.target, game.player) << c.what;
    }
    spectator_SetAllowed(false);
    client_State.choosing_insertion = false;
    game_Role.network_game = false;
    game.player->mount_kind = MOUNT_NONE;
    game.player->flags = flags;
}

TEST(Frame, ACommandLeavesOutTheSkinnedModelsOrAllOthers) {
    PlayedGame game("island.bms", 640, 480);
    ASSERT_TRUE(game.ok);
    auto drawn = [&] {
        game.Draw();
        return RenderQueue::GetStat(3);
    };
    int all = drawn();
    EXPECT_GT(all, 0);
    game.Press(ACTION_SKINNED_PATH);
    EXPECT_GT(drawn(), 0) << "houses and plants";
    game.Press(ACTION_SKINNED_PATH);
    EXPECT_LT(drawn(), all / 2);
    game.Press(ACTION_SKINNED_PATH);
    EXPECT_GT(drawn(), all / 2);
}

TEST(Frame, OpticsNarrowTheViewOnlyAtTheEye) {
    PlayedGame game("island.bms", 640, 480);
    ASSERT_TRUE(game.ok && player_Weapon());
    game.Draw();
    WeaponDef& weapon = *player_Weapon();
    WeaponSlot& slot = *player_Slot();
    weapon.mag_max = 8;
    constexpr Fixed WIDE = 80 << 16, KEPT = 33 << 16;
    struct {
        const char* what;
        uint32_t kind;
        int magnification;
        bool zoomed;
        uint32_t flags, control;
        int camera;
        bool through;
        Fixed fov;
    } const cases[] = {
        {"sights, fourfold", WF_SIGHTED, 4, true, 0, 0, CAMERA_EYES, true, 20 << 16},
        {"sights, as they are", WF_SIGHTED, 1, true, 0, 0, CAMERA_EYES, true, WIDE},
        {"sights, walking", WF_SIGHTED, 4, true, 0, CONTROL_MOVE, CAMERA_EYES, true, 20 << 16},
        {"scope", WF_SCOPED, 4, true, 0, 0, CAMERA_EYES, true, KEPT},
        {"scope, walking", WF_SCOPED, 4, true, 0, CONTROL_MOVE, CAMERA_EYES, false, WIDE},
        {"scope, in water", WF_SCOPED, 4, true, DCB_IN_WATER, 0, CAMERA_EYES, false, WIDE},
        {"not at the eye", WF_SCOPED, 4, false, 0, 0, CAMERA_EYES, false, WIDE},
        {"jumping", WF_SIGHTED, 4, true, DCB_AIRBORNE, 0, CAMERA_EYES, false, WIDE},
        {"from outside", WF_SIGHTED | WF_FORCE_SCOPED, 4, true, 0, 0, CAMERA_CHASE, false, WIDE},
        {"always scoped, in water", WF_FORCE_SCOPED, 4, false, DCB_IN_WATER, 0, CAMERA_EYES, true, KEPT},
    };
    constexpr uint32_t KINDS = WF_SCOPED | WF_SIGHTED | WF_FORCE_SCOPED;
    uint32_t flags = game.player->flags;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        weapon.flags1 = (weapon.flags1 & ~KINDS) | c.kind;
        slot.magnification = c.magnification;
        player_State.zoomed = c.zoomed;
        player_State.zoom.running = false;
        game.player->flags = flags | c.flags;
        game.player->control = c.control;
        cam_View.mode = c.camera;
        envState.FOV.current = KEPT;
        EXPECT_EQ(render_IsViewingThroughOptics(), c.through);
        EXPECT_EQ(envState.FOV.current, c.fov);
    }
    struct {
        const char* what;
        uint32_t kind;
        Fixed water, eyes;
        bool through;
    } const depths[] = {{"no water", WF_SCOPED, 0, -FIXED_ONE, true},
                        {"above it", WF_SCOPED, 5 << 16, (5 << 16) + 1, true},
                        {"at its surface", WF_SCOPED, 5 << 16, 5 << 16, true},
                        {"below it", WF_SCOPED, 5 << 16, (5 << 16) - 1, false},
                        {"sights below it", WF_SIGHTED, 5 << 16, 4 << 16, true},
                        {"always scoped below it", WF_FORCE_SCOPED, 5 << 16, 4 << 16, true}};
    game.player->flags = flags;
    player_State.zoomed = true;
    for (const auto& c : depths) {
        weapon.flags1 = (weapon.flags1 & ~KINDS) | c.kind;
        envState.waterLevel = c.water;
        game.player->pose.position.z = c.eyes - game.player->eye_offset.z;
        EXPECT_EQ(render_IsViewingThroughOptics(), c.through) << c.what;
    }
    envState.FOV.current = KEPT;   // while the gun is on its way, the view narrows by itself
    player_State.zoomed = false;
    weapon.flags1 &= ~KINDS;
    player_State.zoom.running = true;
    render_IsViewingThroughOptics();
    EXPECT_EQ(envState.FOV.current, KEPT);
}
