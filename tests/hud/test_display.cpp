// The HUD in the running game, by what it draws.
#include "combat/player/aim/aim.h"
#include "combat/player/player.h"
#include "combat/weapons/slots/rounds.h"
#include "core/text/ascii.h"
#include "game/settings/switches.h"
#include "game/text/colours.h"
#include "game/text/messages.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/modes.h"
#include "gfx/ghw/frame/scene.h"
#include "gfx/ghw/resource/object.h"
#include "gfx/system/camera.h"
#include "hud/debug/dbginfo.h"
#include "hud/elements/elements.h"
#include "hud/map/icons.h"
#include "hud/map/map.h"
#include "hud/markers.h"
#include "hud/overlays/overlays.h"
#include "hud/serverscreen/serverscreen.h"
#include "hud/stage.h"
#include "hud/subject.h"
#include "hud/toolkit/project.h"
#include "input/console/console.h"
#include "input/console/prompt.h"
#include "missions/save/save.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/session/quality.h"
#include "render/frame/frame.h"
#include "render/manager/manager.h"
#include "server/rules/gameover.h"
#include "shell/loop/gameloop.h"
#include "support/support.h"
#include "world/sim/view/camera.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <utility>

namespace {

// Where two pictures differ, within a part of the virtual screen.
struct Difference {
    int pixels = 0, strength = 0;
    ScreenRect box = {INT32_MAX, INT32_MAX, -1, -1};
};
Difference Compare(const Picture& a, const Picture& b, ScreenRect part = {0, 0, HUD_WIDTH, HUD_HEIGHT}) {
    Difference d;
    ScreenRect r = hud_ToPixels(part);
    for (int y = r.top; y < r.bottom; ++y)
        for (int x = r.left; x < r.right; ++x) {
            auto at = static_cast<size_t>(y * a.width + x);
            int most = 0;
            for (int shift : {0, 8, 16})
                most = std::max(most, std::abs(int(a.pixels[at] >> shift & 255) - int(b.pixels[at] >> shift & 255)));
            if (most < 24) continue;
            d = {
                d.pixels + 1,
                d.strength + most,
                {std::min(d.box.left, x), std::min(d.box.top, y), std::max(d.box.right, x), std::max(d.box.bottom, y)}};
        }
    return d;
}

constexpr ScreenRect CORNER_MAP = {766, 10, 986, 226}, STANCE = {10, 675, 90, 760}, ROUNDS = {884, 734, 1012, 754};

class HudDisplay : public testing::Test {
protected:
    PlayedGame game{"island.bms", 640, 480};
    void SetUp() override {
        game.Place(-88, -60, 35);
        game.Play(200);
        game.Draw();
    }
    void TearDown() override { hud_Layout = {}; }

    // What the HUD adds to the picture.
    Difference Added(ScreenRect part = {0, 0, HUD_WIDTH, HUD_HEIGHT}) {
        uint32_t flags = hud_GetDisplayFlags();
        hud_SetDisplayFlags(0);
        Picture bare = game.Draw();
        hud_SetDisplayFlags(flags);
        return Compare(bare, game.Draw(), part);
    }
    static void SetMode(int width, int height) {
        ASSERT_EQ(Ghw::ChangeMode(width, height, /*windowed=*/true, CLASS_C32_D32, 0, /*vsync=*/false), 0);
        gfx_Manager.PublishSize();
    }
    Picture DrawBetweenTicks() {
        Picture picture = game.Draw();
        sim_FrameFraction = FIXED_ONE / 2;
        cam_UpdateView();
        render_DrawFrame();
        Ghw::ReadBackBuffer(nullptr, picture.pixels.data(), static_cast<int>(picture.pixels.size()), 1);
        return picture;
    }
    float Gap() {
        game.Draw();
        return hud_GetCrosshairGap() / static_cast<float>(scr_Main.width);
    }
};

class NetworkDisplay : public testing::Test {
protected:
    PlayedGame game{"arena_tdm.bms", 640, 480};
    void SetUp() override { game.Play(200); }
    void TearDown() override {
        hud_Layout = {};
        net_ResetNetIcon();
    }
};

}   // namespace

TEST_F(HudDisplay, CountsFollowShotsAndIconsFlare) {
    int full = hud_Subject.loaded, reserve = hud_Subject.reserve;
    game.Play(200);
    int resting = Added(ROUNDS).strength, standing = Added(STANCE).strength;
    FireBurst(game, 20);
    game.Draw();
    int fired = full - hud_Subject.loaded;
    EXPECT_GT(fired, 0);
    game.Press(ACTION_RELOAD);
    for (int tick = 0; tick < 400 && wpn_GetLoaded(player_Slot(), game.player) < full; ++tick) game.Play(1);
    game.Draw();
    game.Play(2);
    EXPECT_EQ(std::pair(hud_Subject.loaded, hud_Subject.reserve), std::pair(full, reserve - fired));
    EXPECT_GT(Added(ROUNDS).strength, resting * 11 / 10);

    for (int action : {ACTION_CROUCH, ACTION_STAND}) {
        game.Press(action);
        game.Play(2);
        game.Draw();
    }
    game.Play(2);
    EXPECT_GT(Added(STANCE).strength, standing * 11 / 10);
}

TEST_F(HudDisplay, HealthChangesColour) {
    for (auto [percent, level] : {std::pair{80, HEALTH_GOOD}, {60, HEALTH_MIDDLE}, {40, HEALTH_BAD}}) {
        game.player->health = static_cast<int16_t>(dcb_GetMaxHealth(game.player) * percent / 100);
        Picture picture = game.Draw();
        auto [x, y] = hud_ToPixels(HudPoint{110, 744});
        uint32_t shown = picture.pixels[static_cast<size_t>(y * 640 + x)];
        for (int shift : {0, 8, 16})   // the sun's glare lies over it
            EXPECT_NEAR(shown >> shift & 255, hud_Layout.health_colours[level] >> shift & 255, 10);
    }
}

TEST_F(HudDisplay, TheCrosshairOpensAndClosesAndCoversOneAngleAtEverySize) {
    float standing = Gap();
    game.Play(60, {ACTION_FORWARD});
    EXPECT_GT(Gap(), standing);
    game.Play(200);
    FireBurst(game, 20);
    EXPECT_GT(Gap(), standing);
    game.Press(ACTION_PRONE);
    game.Play(250);
    EXPECT_LT(Gap(), standing / 2);
    game.Press(ACTION_STAND);
    game.Play(250);

    SetMode(1280, 720);
    constexpr ScreenRect MIDDLE = {430, 300, 594, 468};
    ScreenRect arms = Added(MIDDLE).box;
    EXPECT_NEAR((arms.right - arms.left) / 2.0, standing * 1280 + 11.5 * 1280 / HUD_WIDTH, 2);
    EXPECT_NEAR((arms.bottom - arms.top) / 2.0, standing * 1280 + 11.5 * 720 / HUD_HEIGHT, 2);
    game.Press(ACTION_CROSSHAIR);
    EXPECT_EQ(Added(MIDDLE).pixels, 0);
}

TEST_F(HudDisplay, TheRangeIsThatOfTheWall) {
    DCB* house = game.FindStatic(SSN_HOUSE);
    int ranges[2];
    for (int n = 0; n < 2; ++n) {
        game.PlaceAt(SSN_HOUSE, 8.0f + 4.0f * static_cast<float>(n), 1.5f, 180, 8);
        game.Play(2);
        game.Draw();
        EXPECT_EQ(hud_Subject.target, house);
        ranges[n] = hud_Subject.range;
    }
    EXPECT_NEAR(math_ToFloat(ranges[1] - ranges[0]), 4, 0.5);
    game.Place(-88, -60, 35, 60);
    game.Play(2);
    game.Draw();
    EXPECT_GT(hud_Subject.range, AIM_REACH);
}

TEST_F(HudDisplay, AHouseAheadLiesAboveTheMapsMiddleAndStays) {
    DCB* house = game.FindStatic(SSN_HOUSE);
    blip_Age(120 * TICKS_PER_SECOND);
    LookAt(game, house->pose.position);
    Picture with = game.Draw();
    ASSERT_TRUE(blip_FindByObject(house));
    blip_Update(dcb_HandleOf(house), 0, 0, BLIP_REMOVE, 0);
    ScreenRect at = Compare(with, game.Draw(), {806, 50, 946, 186}).box;
    HudPoint middle = hud_ToPixels(HudPoint{876, 118});
    EXPECT_NEAR((at.left + at.right) / 2.0, middle.x, 1.5);
    EXPECT_NEAR((at.top + at.bottom) / 2.0,
                middle.y - hud_MetresBetween(house->pose.position, game.player->pose.position) * 110 / 327.68, 1.5);
}

// The host names each thing again every half a minute, and not while the game is paused.
TEST_F(HudDisplay, TheMapKeepsWhatItKnowsThroughAPauseAndAHiddenDisplay) {
    const DCB* truck = dcb_FindBySsn(SSN_TRUCK);
    game.Play(30 * TICKS_PER_SECOND);
    game.Draw();
    ASSERT_TRUE(blip_FindByObject(truck));
    for (bool paused : {true, false}) {
        paused ? game_Flags |= GAME_PAUSED : game_Options.hud_detail = DECLUTTER_ALL;
        game.Play(40 * TICKS_PER_SECOND);
        game_Flags &= ~GAME_PAUSED;
        game_Options.hud_detail = DECLUTTER_NONE;
        game.Draw();
        EXPECT_TRUE(blip_FindByObject(truck)) << paused;
    }
}

TEST_F(HudDisplay, WithoutGpsIconsTheComradesLeaveTheMap) {
    Picture with = game.Draw();
    game_Options.gps_icons = false;
    EXPECT_GT(Compare(with, game.Draw(), CORNER_MAP).pixels, 0);
}

// Nor is who has yet to choose where to come in.
TEST_F(HudDisplay, WhoOnlyWatchesIsOnNoMap) {
    StagedNetworkGame staged(GAMETYPE_TDM);
    PersonDcb* mate = dcb_AsPerson(dcb_FindBySsn(SSN_FRIEND));
    mate->pose.position = mate->previous.position = Beside(game, 30, 10);
    client_Players.entries.resize(2);
    ClientPlayerEntry& entry = client_Players.entries[1];
    auto isShown = [&] {
        entry = {};
        Picture without = game.Draw();
        entry = {.in_use = true, .slot = 1, .object = mate, .name = "Ann"};
        return Compare(without, game.Draw(), CORNER_MAP).pixels > 0;
    };
    EXPECT_TRUE(isShown());
    mate->flags |= DCB_HIDDEN;
    EXPECT_FALSE(isShown());
    client_Players.entries.resize(1);
}

TEST_F(HudDisplay, WhoWatchesIsOnNoHill) {
    constexpr ScreenRect ZONE_LINE = {432, 152, 592, 168};
    StagedNetworkGame staged(GAMETYPE_KOTH);
    AddMarker(game.player->pose.position, itm_Get(itm_FindById(ITEM_ID_ZONE)))->zone_radius = 20;
    EXPECT_GT(Added(ZONE_LINE).pixels, 0);
    client_State.spectator = true;
    EXPECT_EQ(Added(ZONE_LINE).pixels, 0);
    client_State.spectator = false;
}

TEST_F(HudDisplay, AGunnersCrosshairIsTighter) {
    constexpr int MEDIC = 5, GUNNER = 7;
    game.player->character_class = MEDIC;
    float usual = Gap();
    game.player->character_class = GUNNER;
    EXPECT_NEAR(Gap() / usual, 0.75f, 0.02f);
}

TEST_F(HudDisplay, AGuardWhoHitsFromTheLeftLightsTheLeftSlice) {
    ASSERT_TRUE(GetShotFromTheLeft(game));
    Picture hit = game.Draw();
    EXPECT_TRUE(hud_GetMarkerSectors().hurt[5]);
    EXPECT_EQ(std::ranges::count(hud_GetMarkerSectors().hurt, true), 1);
    hud_ClearMarkers();
    ScreenRect at = Compare(hit, game.Draw(), CORNER_MAP).box;
    HudPoint middle = hud_ToPixels(HudPoint{876, 118});
    EXPECT_LT(at.right, middle.x);
    EXPECT_NEAR((at.top + at.bottom) / 2.0, middle.y, 3);
}

TEST_F(HudDisplay, TheWaypointsPointerShowsOnItsSide) {
    Picture before = game.Draw();
    StageWaypoint(Beside(game, 0, -300));
    ScreenRect at = Compare(before, game.Draw(), CORNER_MAP).box;
    HudPoint middle = hud_ToPixels(HudPoint{876, 118});
    EXPECT_GT(at.left, middle.x + 30);
    EXPECT_NEAR((at.top + at.bottom) / 2.0, middle.y, 3);
}

TEST_F(HudDisplay, AFriendsTagStandsWhereTheRendererPutsHisHead) {
    PersonDcb* comrade = dcb_AsPerson(dcb_FindBySsn(SSN_FRIEND));
    dcb_FindBySsn(SSN_FRIEND + 1)->flags |= DCB_HIDDEN;
    for (auto [width, height, zoomed] : {std::tuple{640, 480, false}, {1280, 720, false}, {1280, 720, true}}) {
        SetMode(width, height);
        if (zoomed) game.Aim("WPN_M4AUTO");
        FixedVec halfWay = Beside(game, 12, zoomed ? 0.5f : 4), halfStep = {0, FIXED_ONE / 4, 0};
        comrade->previous.position = halfWay - halfStep;
        comrade->pose.position = halfWay + halfStep;
        game.player->previous.yaw -= 0x1000000;   // the player turns
        game_Options.friendly_tags = TAGS_OFF;
        Picture without = DrawBetweenTicks();
        game_Options.friendly_tags = TAGS_BRIEF;
        Picture with = DrawBetweenTicks();

        Vec3 head = math_FixedToFloatVec(halfWay + FixedVec{0, 0, comrade->eye_offset.z + FIXED_ONE / 4});
        Vec3 clip = math_TransformFloat(gsys_Camera.viewProjection, head);
        float depth = gsys_ViewDepth(head);
        HudPoint expected = {static_cast<int>((1 + clip.x / depth) * static_cast<float>(width) / 2),
                             static_cast<int>((1 - clip.y / depth) * static_cast<float>(height) / 2)};
        HudPoint near = hud_ToVirtual(expected);
        ScreenRect tag = Compare(without, with, {near.x - 12, near.y - 40, near.x + 12, near.y + 5}).box;
        EXPECT_NEAR(tag.left, expected.x, 2) << width << zoomed;
        EXPECT_NEAR(tag.bottom, expected.y, 2) << width << zoomed;
    }
}

TEST_F(HudDisplay, AFriendHasANameAndIsWarnedOf) {
    DCB* comrade = dcb_FindBySsn(SSN_FRIEND);
    comrade->pose.position = comrade->previous.position = Beside(game, 6, 0);
    game.Play(1);
    LookAt(game, comrade->pose.position + FixedVec{0, 0, 0x13000});
    Picture before = game.Draw();
    EXPECT_TRUE(hud_AimsAtFriend());
    EXPECT_EQ(hud_GetPersonNameText(comrade), "Holt");
    game_Match.mpattrib |= RULE_NO_FRIENDLY_FIRE_WARNING;
    EXPECT_GT(Compare(before, game.Draw(), {499, 371, 526, 398}).pixels, 16);
}

// The seeker keeps its target until it looks again, some ticks later.
TEST(HudLock, WhatTheRocketLocksOnIsBoxedAndBehindThePlayerAtTheEdge) {
    ArmedGame game(640, 480);
    DCB* truck = LockOnTheTruck(game);
    ASSERT_TRUE(truck);
    auto box = [&game](ScreenRect part) {
        Picture with = game.Draw();
        GMaterial* material = std::exchange(hud_Textures.target_box.material, nullptr);
        Difference d = Compare(with, game.Draw(), part);
        hud_Textures.target_box.material = material;
        return d.pixels;
    };
    game.Draw();
    HudPoint at = hud_ToVirtual(hud_ProjectToScreen(truck->pose.position).pixel);
    EXPECT_GT(box({at.x - 40, at.y - 70, at.x + 40, at.y + 30}), 30);

    game.player->pose.yaw -= ANGLE_QUARTER + ANGLE_QUARTER / 2;
    game.player->previous = game.player->pose;
    EXPECT_GT(box({0, 200, 52, 600}), 30);
    EXPECT_EQ(hud_ProjectToScreen(truck->pose.position).edges, EDGE_BEHIND | EDGE_LEFT);
}

TEST(HudPrompts, WhoWalksUpToTheGunIsOfferedIt) {
    ArmedGame game(640, 480);
    game.StandBehind(ArmedGame::Find(HEAVY_GUN));
    Picture with = game.Draw();
    hud_SetDisplayFlags(0);
    EXPECT_GT(Compare(with, game.Draw(), {400, 560, 624, 620}).pixels, 200);
}

TEST(HudLock, AMountedLauncherHasAnotherSightWhereItReachesNothing) {
    ArmedGame game(640, 480);
    game.StandBehind(ArmedGame::Find(HEAVY_GUN));
    game.Press(ACTION_USE);
    game.Play(80);
    WeaponDef& w = *player_Weapon();
    const WeaponDef before = w;
    w.flags1 |= WF_LOLLYPOP;
    w.flags2 |= WF2_SHOW_HUD_PIP;
    w.crosshair = w.crosshair2 = hud_Textures.turret_pip;
    for (auto [pitch, reaches] : {std::pair{-ANGLE_QUARTER / 6, true}, {ANGLE_QUARTER / 6, false}}) {
        game.player->pose.pitch = pitch;
        game.Play(200);
        auto isShown = [&game](HudImage& sight) {
            Picture with = game.Draw();
            GMaterial* material = std::exchange(sight.material, nullptr);
            Difference d = Compare(with, game.Draw(), {462, 334, 562, 434});
            sight.material = material;
            return d.pixels > 50;
        };
        EXPECT_EQ(isShown(w.crosshair), reaches);
        EXPECT_EQ(isShown(w.crosshair2), !reaches);
    }
    w = before;
}

TEST_F(HudDisplay, BinocularsDoNotShowTheViewFromBehindTheVehicle) {
    StageSeats(game);
    game.Press(ACTION_BINOCULARS);
    EXPECT_TRUE(player_State.binoculars);
    game_Session.outside_view = true;
    game.Draw();
    game.Play(1);
    EXPECT_FALSE(player_State.binoculars);
}

TEST_F(HudDisplay, TheMapFollowsThePlayerInAViewWithoutAHud) {
    game.Press(ACTION_MAP);
    game_Session.text_screen = true;
    game.Place(20, -70, 0);
    game.Play(2);
    game.Draw();
    game_Session.text_screen = false;
    EXPECT_EQ(hud_MetresBetween(hud_Subject.pose.position, game.player->pose.position), 0);
}

TEST_F(HudDisplay, PanelsComeByTheirActionsAndEscapeClosesThem) {
    Picture bare = game.Draw();
    for (int action : {ACTION_HISTORY, ACTION_KEY_HELP, ACTION_BRIEFING, ACTION_INFO_PAGES, ACTION_SCORE_PANEL,
                       ACTION_RADIO, ACTION_EMOTES, ACTION_OBJECTIVES}) {
        game.Press(action);
        EXPECT_GT(Compare(bare, game.Draw()).pixels, 2000) << action;
        game.Press(ACTION_MENU);
        ASSERT_EQ(game_ExitReason, EXIT_NONE);
    }
    game.Press(ACTION_BRIEFING);
    for (int turns = 0; turns < 3; ++turns) {
        game.Draw();
        game.Press(ACTION_PAGE_DOWN);
    }
    EXPECT_EQ(overlay_Pages.index, 1);
    game.Press(ACTION_MENU);

    game.Press(ACTION_CHAT);
    Picture empty = game.Draw();
    Type(game, "Hello there");
    EXPECT_GT(Compare(empty, game.Draw(), {100, 628, 300, 656}).pixels, 60);
}

TEST_F(HudDisplay, EachLevelOfDetailShowsLessAndNoHudNothing) {
    int before = INT32_MAX;
    for (int level = 0; level < 4; ++level, game.Press(ACTION_HUD_DETAIL)) {
        int now = Added().pixels;
        EXPECT_LT(now, before) << level;
        before = now;
    }
    EXPECT_LT(before, 200);   // plants sway between two pictures
    main_Switches.noHud = true;
    Sniper_Restart();
    game.Play(5);
    game.Draw();
    EXPECT_LT(Added(CORNER_MAP).pixels, 200);   // the map has thousands
}

TEST_F(HudDisplay, AMovedElementMovesAndWithoutALayoutTheGameRuns) {
    ascii_ParseText("HUDHEALTH 400 100 600 120", hud_ParseLayoutLine);
    EXPECT_GT(Added({400, 100, 600, 120}).pixels, 1200);
    Sniper_Restart();
    game.Draw();
    EXPECT_LT(Added({400, 100, 600, 120}).pixels, 100);

    hud_FreeImages();
    hud_Layout = {};
    hud_Reset();
    game.Press(ACTION_MAP);
    game.Press(ACTION_BINOCULARS);
    EXPECT_LT(Added(CORNER_MAP).pixels, 200);   // the map has thousands
}

TEST_F(HudDisplay, RestartsAndDisplayModesLeakNothing) {
    auto counts = [this] {
        Sniper_Restart();
        game.Draw();
        return std::pair(Ghw::CountObjects(KIND_TEXTURE), Ghw::CountObjects(KIND_MATERIAL));
    };
    auto before = counts();
    for (int n = 0; n < 19; ++n) Sniper_Restart();
    SetMode(1024, 768);
    int small = font_CharHeight('0', hud_Font);
    game.Draw();
    EXPECT_GT(font_CharHeight('0', hud_Font), small);
    SetMode(640, 480);
    EXPECT_EQ(counts(), before);
    EXPECT_TRUE(dcb_FindBySsn(SSN_TRUCK)->item->hud->diagram.material);
}

// Its list of errors loads the game's fonts anew, while the HUD may still draw with the old plain one.
TEST_F(HudDisplay, AnAbortedLoadFreesNoFontTwice) {
    hud_Layout.font_low = hud_Layout.font_high = "gone.fnt";
    hud_SelectFont(scr_Main.width, scr_Main.height);
    EXPECT_EQ(hud_Font.font, text_Fonts.plain.font);
    text_LoadFonts(scr_Main.width, scr_Main.height);
    int fonts = Ghw::CountObjects(KIND_FONT);
    hud_FreeFont();
    EXPECT_EQ(Ghw::CountObjects(KIND_FONT), fonts);
}

TEST_F(NetworkDisplay, TheConnectionsIconsStandWhereTheLayoutPutsThem) {
    ascii_ParseText("NETWORKINDICATOR 300 4 500 4 600 4", hud_ParseLayoutLine);
    net_ResetNetIcon();
    Picture bare = game.Draw();
    net_SetNetIconLevel(QUALITY_POOR);
    net_ReportNetProblem(PROBLEM_BOTH);
    for (int tick = 0; tick < TICKS_PER_SECOND; ++tick) net_FadeNetIcon();
    Picture poor = game.Draw();
    EXPECT_GT(Compare(bare, poor, {300, 4, 312, 16}).pixels, 10);
    EXPECT_GT(Compare(bare, poor, {500, 4, 524, 16}).pixels, 20);
    EXPECT_EQ(Compare(bare, poor, {0, 0, 60, 20}).pixels, 0);
}

TEST_F(NetworkDisplay, TheKillListMarksOnlyConnectionsOfAKnownQuality) {
    game.Press(ACTION_KILL_LIST);
    game.Play(6 * TICKS_PER_SECOND);   // the next scoreboard
    ASSERT_FALSE(client_Players.scoreboard.rows.empty());
    ClientPlayerEntry& entry = client_Players.entries.at(static_cast<size_t>(client_Players.scoreboard.rows[0].slot));
    int left = entry.team == 2 ? 670 : 170;
    entry.quality = QUALITY_UNKNOWN;
    Picture unknown = game.Draw();
    for (auto [quality, marked] : {std::pair{1, true}, {2, true}, {3, true}, {4, false}}) {
        entry.quality = quality;
        EXPECT_EQ(Compare(unknown, game.Draw(), {left, 105, left + 16, 490}).pixels > 10, marked) << quality;
    }
}

// As well as in play.
TEST_F(NetworkDisplay, WhatOthersSayIsReadWhereThereIsTimeToAnswer) {
    auto shown = [this](int y) {
        hud_ClearMessages();
        Picture silent = game.Draw();
        hud_AddSystemMessage("Vic: Well played, all of you. Again?", static_cast<int>(COLOUR_WHITE), LOG_TICKS);
        return Compare(silent, game.Draw(), {8, y, 340, y + 24}).strength;
    };
    int least = shown(512) / 2;
    ASSERT_GT(least, 1000);

    game_Options.map_view = MAP_FULL_SCREEN;
    EXPECT_GT(shown(512), least) << "on the map";
    game_Options.map_view = 0;
    server_GameOver(1);
    game.Play(5);
    EXPECT_GT(shown(682), least) << "over the results";
}

TEST_F(NetworkDisplay, TheServersScreenShowsTheHistory) {
    auto draw = [this] {
        for (int twice = 0; twice < 2; ++twice) server_TogglePlayerPanel();   // so that it draws at once
        game_Role.client = false;
        Picture picture = game.Draw();
        game_Role.client = true;
        return picture;
    };
    Picture bare = draw();
    game.Press(ACTION_HISTORY);
    EXPECT_GT(Compare(bare, draw()).pixels, 2000);
}

TEST_F(HudDisplay, DebugPagesShowLiveValuesAndScroll) {
    auto page = [] {
        std::string all;
        for (const DebugLine& line : dbginfo_BuildPage()) all += line.text + "\n";
        return all;
    };
    auto show = [this](int number) {
        console_ExecuteLine("debug_page " + std::to_string(number));
        game.Play(1);
    };
    show(1);
    EXPECT_EQ(dbginfo_BuildPage().size(), 16u);
    show(2);
    std::string morning = page();
    game.SetHour(23);
    EXPECT_NE(page(), morning);
    EXPECT_EQ(morning.find("DCB"), morning.npos);
    game.Press(ACTION_PAGE_DOWN);
    EXPECT_NE(page().find("DCB"), morning.npos);
    EXPECT_NE(page().find("Num Events: " + std::to_string(mission_Header.event_count)), morning.npos);
    show(3);
    std::string before = page();
    game.Play(90, {ACTION_FORWARD});
    EXPECT_NE(page(), before);
    show(15);
    EXPECT_TRUE(page().find("Move Gun(" + player_Weapon()->name + ")") != before.npos);
    float place = player_Weapon()->pos.position[0];
    console_ExecuteLine("debug_page 15 1 5");
    game.Play(1);   // it moves once, however often the page is built
    for (int i = 0; i < 3; ++i) page();
    EXPECT_EQ(player_Weapon()->pos.position[0], place + 5 * 256);
    show(16);
    before = page();
    game.Play(10, {ACTION_FIRE});
    EXPECT_NE(page().find("Shots\n  " + player_Weapon()->name), before.npos) << page();
    show(0);
    EXPECT_EQ(page(), "");
}

TEST_F(HudDisplay, WhoSavesOrLoadsSeesTheSavedGames) {
    auto listed = [this](int command) {
        game.Press(command);
        EXPECT_TRUE(prompt_IsOpen());
        Picture open = game.Draw();
        prompt_Close();
        return Compare(open, game.Draw(), {120, 50, 904, 340}).pixels;
    };
    constexpr int SWAYING = 200;   // of plants, between two pictures
    EXPECT_LT(listed(ACTION_LOAD), SWAYING);
    ASSERT_TRUE(save_SaveToSlot(1, "At the landing"));
    EXPECT_GT(listed(ACTION_LOAD), 5 * SWAYING);
    EXPECT_GT(listed(ACTION_SAVE), 5 * SWAYING);
    EXPECT_LT(listed(ACTION_CHAT), SWAYING);
    save_DeleteAll();
}
