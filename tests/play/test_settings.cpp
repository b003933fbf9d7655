// What missions, settings and switches say reaches the running game.
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/settings/switches.h"
#include "game/state.h"
#include "game/text/gametext.h"
#include "gfx/ghw/device/records.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/texture/texture.h"
#include "gfx/image/image.h"
#include "input/input.h"
#include "missions/missiontable.h"
#include "net/session/session.h"
#include "platform/gpu/gpu_pixels.h"
#include "server/life/respawn.h"
#include "server/slots/slots.h"
#include "shell/loop/gameloop.h"
#include "shell/start/graphics.h"
#include "support/game.h"
#include "support/gpu/gpu_recorder.h"
#include "support/missions/ownmission.h"
#include "world/env/daytime.h"
#include "world/models/gpm.h"
#include "world/objects/avatars.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/tables.h"
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace {

// TearDown runs after a failed ASSERT too, so no mission name or loose-file setting passes from
// one test to the next.
struct Applied : testing::Test {
    void TearDown() override { game_Start = {}; }
};

TEST_F(Applied, ALooseMissionBringsItsSkyAndItsTexts) {
    OwnMission own([](MissionFile& mission) {
        test_MakeFoggy(mission);
        MissionHeader& header = mission.header;
        header.map_flags |= MAP_POOR_AIM;
        header.sun_angle = 180;
        header.sun_parameter = 60;
        header.player_value = 0.5f;
    });
    PlayedGame game("island.bms", 0);
    // Kept from the island as it is, to be compared with the colour under the changed mission.
    uint32_t water = envState.waterColour;
    EXPECT_EQ(mission_Table.at(static_cast<size_t>(mlist_Find("aown.bms"))).title, "A grey morning");
    Sniper_Clear();   // the menu begins a new session
    // Both have to be set before the session starts and the game restarts, since these take the
    // mission from here.
    game_Start.mission_file = "aown.bms";
    game_Start.loose_file = true;
    ASSERT_TRUE(net_StartSinglePlayer());
    game.Restart();
    game.SetHour(6);
    EXPECT_STREQ(text_GetMissionString("Info", "TITLE"), "A grey morning");
    EXPECT_EQ(env_GetFogDistance(/*underwater=*/false), 60 * FIXED_ONE);
    EXPECT_EQ(envState.Fog.target, 0x586058u);
    EXPECT_NEAR(math_ToFloat(env_GetSunPosition().y), -0.5f, 0.02f) << "it rises in the south";
    // Only the lowest byte is compared, and it has to be half of what it was, rounded down.
    EXPECT_EQ(envState.waterColour & 0xFF, (water & 0xFF) / 2);
    EXPECT_EQ(game.player->health, 50);

    ServerPlayerSlot* slot = server_FindSlotByDcb(game.player);
    slot->entryFlags |= ENTRY_CHOOSING;   // the choice where to come in, which a PlayedGame skips
    // Coming in by choice must clear the flag and still give the mission's half health of 50.
    server_RequestRespawn(slot, SPAWN_DEFAULT);
    EXPECT_FALSE(slot->entryFlags & ENTRY_CHOOSING);
    EXPECT_EQ(game.player->health, 50);
}

// What a plan asks for, in degrees of the compass and above the horizon; the header has the path's beginning and lean.
TEST_F(Applied, SunAndMoonStandWhereThePlanPutsThem) {
    struct {
        const char* mission;
        double bearing, height;
    } const LIGHTS[] = {{"tarn1.bms", 185, 35}, {"tarn2.bms", 160, 49}, {"tarn3.bms", 245, 17}, {"tarn5.bms", 325, 50}};
    for (const auto& light : LIGHTS) {
        PlayedGame game(light.mission, 0);
        FixedVec at = env_GetLightPosition();
        // With x first the angle runs clockwise from north, as on a compass: x = 1, y = 0 gives
        // 90.
        double bearing = std::atan2(at.x, at.y) * 180 / std::numbers::pi;
        // atan2 gives -180 to 180, so a bearing of 325 arrives as -35 and needs the full circle
        // added.
        EXPECT_NEAR(bearing < 0 ? bearing + 360 : bearing, light.bearing, 2) << light.mission;
        // The arcsine of z is the height above the horizon only because the light's position has
        // length 1.
        EXPECT_NEAR(std::asin(math_ToFloat(at.z)) * 180 / std::numbers::pi, light.height, 2) << light.mission;
    }
}

// An existing picture lends its size, and each of its pixels is then overwritten. The ASSERT
// leaves only this helper, not the test that calls it.
void WriteMagentaPicture(const char* name) {
    GImageRecord picture;
    ASSERT_EQ(ImportPCXFromPff32(&picture, "mnurelod.pcx"), 0);
    std::fill_n(picture.pixels.get(), picture.width * picture.height, 0xFFFF00FF);
    ExportPCX32(picture, name);
}

// As the README tells an author to do it.
TEST_F(Applied, ALooseMarkupMissionBringsItsFogItsNamesAndItsPicture) {
    test_UseContent();
    Bytes island = test_ReadSource("world/island.npj");
    std::string text(island.begin(), island.end());
    // The fog tag goes in just before the terrain's file name. Were that tag not in the text,
    // insert would throw.
    file_Replace("fog.npj", text.insert(text.find("<TERRAIN_FILE>"), "<FOG_DISTANCE>60</FOG_DISTANCE>"));
    file_Replace("fog.bin", txt_Build({{"Locations", "LOCATION000", "Nowhere"}}));
    WriteMagentaPicture("fog.pcx");
    // The project, the texts and the picture share the name "fog", and only the project is named
    // to the game.
    game_Start.loose_file = true;
    PlayedGame game("fog.npj", 320, 240);
    // Removed before the first ASSERT, so a failure leaves no files behind for other tests.
    for (const char* name : {"fog.npj", "fog.bin", "fog.pcx"}) std::filesystem::remove(name);
    ASSERT_TRUE(game.ok);

    GpuRect middle{160, 120, 161, 121};   // of the loading screen, which still stands
    uint32_t shown = 0;
    Ghw::ReadBackBuffer(&middle, &shown, 1, 1);
    // Only the top two bits of each channel count, which leaves room for rounding on the way to
    // the screen: red and blue must be at least 0xC0, green below 0x40.
    EXPECT_EQ(shown & 0xC0C0C0, 0xC000C0u);
    game.Play(40);
    EXPECT_EQ(env_GetFogDistance(/*underwater=*/false), 60 * FIXED_ONE);
    EXPECT_STREQ(mission_LocationNames[0], "Nowhere");
}

TEST_F(Applied, TheLowestCompressionLevelCompressesSmallTextures) {
    constexpr int CRATE = 110;
    for (int level : {0, 2}) {
        GameSettings settings;
        settings.object_texdetail = 0;
        settings.texcompression_level = level;
        PlayedGame game("island.bms", 320, 240, /*firstStart=*/false, settings);
        // A software renderer never compresses; graphics cards do.
        Ghw::device.quirks.dxt1 = Ghw::device.quirks.dxt3 = Ghw::device.quirks.dxt5 = true;
        // The quirks could be set only once the device was there, so the game starts again to load
        // its textures under them.
        game.Restart();
        const GTexture* texture = obj_FindBySsn(POOL_MOVING, CRATE)->model->materials.at(0).layers.at(0).texture;
        // Level 0 has to compress and level 2 must not.
        EXPECT_EQ(gpu_IsDxt(texture->format), level == 0);
    }
}

TEST_F(Applied, AGuardWaitsAtAPointOfHisRoute) {
    OwnMission own([](MissionFile& mission) {
        // Three seconds are 186 ticks, and the measurements below are made to fit this.
        for (MissionObjectRecord& marker : mission.markers) marker.respawn = 3;   // seconds
    });
    game_Start.loose_file = true;
    PlayedGame game("aown.bms", 0);
    const DCB* guard = obj_FindBySsn(POOL_PEOPLE, 10);   // he starts on a point
    auto metresIn = [&](int ticks) {
        FixedVec from = guard->pose.position;
        game.Play(ticks);
        return math_ToFloat(math_Length(guard->pose.position - from));
    };
    // The first 170 ticks end within the wait. The next 170 last until tick 340, which leaves
    // about 150 ticks after the wait to walk more than a metre.
    EXPECT_LT(metresIn(170), 0.3f);
    EXPECT_GT(metresIn(170), 1);
}

TEST_F(Applied, AddOnsChangeItemsInTheOrderOfTheirNames) {
    // Written in the reverse of their names' order, so that the order of writing cannot explain
    // the result: items_a.def sets 3 hit points, then items_b.def sets 7, which stays.
    file_Replace("items_b.def", "begin \"Box\"\r\nid 9001\r\nlike 5401\r\nhp 7\r\nend\r\n");
    file_Replace("items_a.def", "begin \"Box\"\r\nid 9001\r\nlike 5401\r\nhp 3\r\nend\r\n");
    PlayedGame game("island.bms", 0);
    for (const char* name : {"items_a.def", "items_b.def"}) std::filesystem::remove(name);
    const ItemDef* box = itm_Get(itm_FindById(9001));
    ASSERT_NE(box, nullptr);
    EXPECT_EQ(box->hp, 7);
}

TEST_F(Applied, TheClockGoesOnOverARestartWhenAsked) {
    for (int keeps : {0, 1}) {
        GameSettings settings;
        settings.mptodcontinuity = keeps;
        PlayedGame game("island.bms", 0, 0, /*firstStart=*/false, settings);
        game.SetHour(15);
        // The restart is only asked for here; the next tick carries it out.
        game_ExitReason = EXIT_RESTART;
        game.Play(1);
        // The division drops the minutes. Without continuity the clock is back at 8, the hour at
        // which the mission begins.
        EXPECT_EQ(env_GetTimeOfDay() / CLOCK_HOUR, keeps ? 15 : 8);
    }
}

TEST_F(Applied, GunAndHudStayAsTheyWereSwitched) {
    PlayedGame game("island.bms", 0);
    inp_ExecuteCommand(ACTION_HIDE_GUN);
    inp_ExecuteCommand(ACTION_HUD_DETAIL);
    game.Restart();
    EXPECT_EQ(game_Options.show_gun, 0);
    EXPECT_EQ(game_Options.hud_detail, 1);
}

TEST_F(Applied, TheScopeScaleSlowsARaisedWeapon) {
    PlayedGame game("island.bms", 0);
    // Gives how far the same movement of 100 turns the player, so that two states of the weapon
    // can be compared.
    auto turn = [&game] {
        Angle before = game.player->pose.yaw;
        inp_ExecuteCommand(ACTION_LOOK_HEADING, 100);
        return game.player->pose.yaw - before;
    };
    // 128 of 256 is a half. It is set before the first turn too, so only raising the weapon
    // differs between the two measurements.
    inp_ExecuteCommand(ACTION_SCOPE_SCALE, 128);
    Angle lowered = turn();
    game.Play(80);
    ASSERT_TRUE(game.Aim("WPN_M4AUTO"));
    EXPECT_EQ(turn(), lowered / 2);
    // Full scale again, since TearDown resets only game_Start.
    inp_ExecuteCommand(ACTION_SCOPE_SCALE, 256);
}

TEST_F(Applied, ANewProfileHasEachSidesOwnLook) {
    // A saved profile or a table already filled would be used in place of the defaults, so both go
    // before the game starts.
    std::filesystem::remove("weapon.sav");
    avatar_Table.Clear();
    PlayedGame game("island.bms", 0);
    const LoadoutSide* sides = profile_CurrentLoadout()->side;
    EXPECT_STREQ(avatar_Table.GetComboName1(sides[0].combination), "MILLER");
    EXPECT_STREQ(avatar_Table.GetComboName1(sides[1].combination), "FARROW");
    EXPECT_EQ(sides[1].nationality, 1);
}

TEST_F(Applied, TheHostRulesTheGpsIcons) {
    PlayedGame game("island.bms", 0);
    // The setting says no icons, yet it counts only in a network game: alone, they stay on.
    cfg_Settings.mp_gpsicons = 0;
    for (bool network : {false, true}) {
        game_Role.network_game = network;
        profile_ApplyToGame();
        EXPECT_EQ(game_Options.gps_icons, !network);
    }
    game_Role.network_game = false;
}

TEST_F(Applied, TheWatersQualityHasTwoSpellings) {
    GameSettings settings;
    // This is the spelling without an underscore; it has to reach the same field, water_quality.
    std::string problem;
    ASSERT_TRUE(cfg_ReadSettings("version 1\nWATERQUALITY 3\n", &settings, &problem));
    EXPECT_EQ(settings.water_quality, 3);
}

TEST_F(Applied, WithoutTheCardOfTheSettingsTheFirstOneDraws) {
    // Declared before the game and so destroyed after it, as is the device below, which the game
    // uses to its end.
    ProblemLog problems;   // this device compiles no effects
    GpuRecorder gpu;
    PlayedGame game("island.bms", 640, 480);
    Sniper_Clear();
    main_CloseGraphics();
    // Cards are numbered from 0, so their count is the first number that no card has. The graphics
    // were closed because the setting is applied on opening.
    cfg_Settings.hw3d_deviceno = static_cast<int>(gpu.adapters.size());
    EXPECT_TRUE(main_OpenGraphics(/*firstStart=*/false));
    EXPECT_EQ(Ghw::device.adapter, 0);
}

TEST_F(Applied, Force30ReachesAFullScreen) {
    ProblemLog problems;   // this device compiles no effects
    GpuRecorder gpu;
    PlayedGame game("island.bms", 640, 480);
    Sniper_Clear();
    main_CloseGraphics();
    main_Switches = {};
    // Read between closing and opening, as the switch takes effect when the device is set up.
    switches_Read({"/FORCE30"}, &main_Switches);
    ASSERT_TRUE(main_OpenGraphics(/*firstStart=*/false));
    // Each picture stays for two blanks of the screen, which makes 30 a second at 60 Hz.
    EXPECT_EQ(gpu.presentation.verticalBlanks, 2);
}

}   // namespace
