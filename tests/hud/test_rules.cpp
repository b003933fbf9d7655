// The HUD's rules that need no picture: its layout file, markers, blips, grid, tips, radio names and result texts.
#include "audio/game/sound.h"
#include "cine/cine.h"
#include "combat/rules/score/gameinfo.h"
#include "core/bytes/bytes.h"
#include "core/files/files.h"
#include "core/text/ascii.h"
#include "core/text/textres.h"
#include "game/settings/profile.h"
#include "game/text/messages.h"
#include "hud/debug/dbginfo.h"
#include "hud/elements/elements.h"
#include "hud/map/footprints.h"
#include "hud/map/grid.h"
#include "hud/markers.h"
#include "hud/overlays/overlays.h"
#include "hud/overlays/panels/panels.h"
#include "hud/overlays/radio.h"
#include "hud/overlays/tips.h"
#include "hud/stage.h"
#include "net/client/client.h"
#include "shell/loop/gameloop.h"
#include "support/sound.h"
#include "support/support.h"
#include "world/models/gpm.h"
#include "world/objects/mission/tables.h"
#include "world/objects/seats/seats.h"
#include <algorithm>
#include <filesystem>
#include <gtest/gtest.h>

class HudRules : public testing::Test {
protected:
    PlayedGame game{"island.bms", 0, 0};
    void TearDown() override { hud_Layout = {}; }
    static void Layout(const char* text) { ascii_ParseText(text, hud_ParseLayoutLine); }
};

TEST_F(HudRules, LayoutValuesAreReadAsWritten) {
    Layout("aglcolor 255 0 0 300\nhud_textcolor 0 255 0\nweapon_textcolor 0 255 0\nalphafade 100 40 2\n"
           "HUDDECLUT_CHAT 1,0,1,0\nHUDWEAPONNAME 12.9 -3.5 0 Center\nHUDLS_MOREAV ls_more.tga 200 3\n"
           "VEHICLE_HUD\nsid JEEP\nemplace 6 1 2 3 4 5 6 7 8 9 10\nVEHICLE_END\nsid Jeep\ndriver 5 5\nVEHICLE_END");
    const HudLayout& l = hud_Layout;
    EXPECT_EQ(l.height_colour, 0xFF00012Cu);
    EXPECT_EQ(l.text_colour, 0xFF00FF00u);
    EXPECT_EQ(l.weapon_text_colour, 0x0000FF00u);
    EXPECT_EQ(std::tuple(l.fade_most, l.fade_least, l.fade_ticks), std::tuple(255, 102, 124));
    EXPECT_EQ(l.declutter[HUDDECLUT_CHAT], 5);
    EXPECT_EQ(std::tuple(l.weapon_name.x, l.weapon_name.y, l.weapon_name.align), std::tuple(12, -3, ALIGN_CENTRED));
    EXPECT_EQ(l.slot_more.at.x, -56);
    const VehicleHudInfo& truck = *dcb_FindBySsn(SSN_TRUCK)->item->hud;
    EXPECT_EQ(truck.guns[3].y, 8);
    EXPECT_NE(truck.driver.x, 5);   // the second block was never opened
}

TEST_F(HudRules, EachFaultyLineIsReportedOnceAndTheRestIsRead) {
    ProblemLog log;
    hud_Init();
    EXPECT_TRUE(log.Lines().empty());   // the starter layout has none
    Layout("HUDCLIP x y\nHUDSTANCE 9 0 0 st_sit.tga\nArmorIcon nothing.tga 1 2\nHUDHEALT 1\nHUDCTR 1\nHUDHEAT "
           "1\nHUDORDERS 7 8");
    EXPECT_EQ(log.Lines().size(), 5u);
    EXPECT_TRUE(log.Mentions("hudpos.def, line 3: ArmorIcon: there is no picture nothing.tga"));
    EXPECT_EQ(hud_Layout.orders.y, 8);
}

TEST_F(HudRules, MarkersLightTheirSectorForASecond) {
    game.Place(-88, -60, 35);
    int now = game_TickCount;
    hud_Reset();
    hud_AddDirMarker(nullptr, Beside(game, 0, 30), MARKER_HURT);
    hud_AddDirMarker(nullptr, Beside(game, 30, 0), MARKER_NEAR_MISS);
    hud_AgeDirMarkers(now + 61, game.player->pose);
    EXPECT_TRUE(hud_GetMarkerSectors().hurt[5] && hud_GetMarkerSectors().near_miss[2]);
    EXPECT_EQ(std::ranges::count(hud_GetMarkerSectors().hurt, true), 1);
    hud_AgeDirMarkers(now + 62, game.player->pose);
    EXPECT_FALSE(hud_GetMarkerSectors().hurt[5]);

    for (int n = 0; n < 128; ++n) EXPECT_TRUE(hud_AddDirMarker(nullptr, {}, MARKER_HURT));
    EXPECT_FALSE(hud_AddDirMarker(nullptr, {}, MARKER_HURT));
    hud_Reset();
    game_Match.mpattrib |= RULE_NO_TRACERS;
    EXPECT_FALSE(hud_AddDirMarker(nullptr, {}, MARKER_HURT));
}

TEST_F(HudRules, MissilesStayListedUntilTheNextTick) {
    hud_TrackObject(game.player);
    hud_TrackObject(game.player);
    EXPECT_EQ(hud_GetTrackedObjects().size(), 1u);
    game.Play(1);
    EXPECT_TRUE(hud_GetTrackedObjects().empty());
}

TEST_F(HudRules, BlipsAgeButHousesStay) {
    blip_ClearAll();
    DCB *truck = dcb_FindBySsn(SSN_TRUCK), *house = dcb_FindBySsn(SSN_HOUSE), *guard = dcb_FindBySsn(SSN_GUARD);
    blip_ApplyList(std::array<BlipListEntry, 5>{{{dcb_HandleOf(truck), 10, 40},
                                                 {dcb_HandleOf(house)},
                                                 {dcb_HandleOf(guard), 3, 28},
                                                 {dcb_HandleOf(guard), 3, 50},
                                                 {0x5000}}});
    EXPECT_EQ(blip_FindByObject(truck)->colour, mapColours[23]);
    EXPECT_EQ(blip_FindByObject(guard), nullptr);
    blip_Track(guard, {3 * FIXED_ONE, 4 * FIXED_ONE, 0}, 1984, TRACKER_DESIGNATED, 10);
    blip_Age(1983);
    uint32_t distance;
    EXPECT_TRUE(blip_FindByObject(truck) && blip_FindNearestTracker({}, TRACKER_DESIGNATED, 2, &distance, nullptr));
    EXPECT_EQ(distance, 5u * FIXED_ONE);
    blip_Age(1);
    EXPECT_FALSE(blip_FindByObject(truck) || blip_FindNearestTracker({}, TRACKER_DESIGNATED, 0, &distance, nullptr));
    EXPECT_EQ(blip_FixedPart()[0].life, 0);
    EXPECT_TRUE(blip_FindByObject(house));
    blip_Update(dcb_HandleOf(house), 0, 0, BLIP_REMOVE, 0);
    EXPECT_FALSE(blip_FindByObject(house));
}

TEST_F(HudRules, GridSquaresCountFromTheMissionsOrigin) {
    constexpr Fixed SQUARE = 300 * FIXED_ONE;
    for (auto [coordinate, name] :
         {std::pair{0, "A"}, {-1, "ZZ"}, {-SQUARE, "ZY"}, {26 * SQUARE, "AA"}, {27 * SQUARE, "AB"}})
        EXPECT_EQ(hud_FormatGridColumn(coordinate), name);
    EXPECT_EQ(hud_FormatGridReference({-749 * FIXED_ONE, -599 * FIXED_ONE, 0}), "(A,0)");
    EXPECT_EQ(hud_FormatGridReference({-751 * FIXED_ONE, -601 * FIXED_ONE, 0}), "(ZZ,-1)");
    EXPECT_EQ(hud_FormatGridReference({0, FIXED_ONE, 0}), "(C,2)");
}

TEST(HudGrid, TheCampaignHasTheIslandsGrid) {
    PlayedGame game{"tarn1.bms", 0, 0};
    EXPECT_EQ(hud_FormatGridReference({0, FIXED_ONE, 0}), "(C,2)");
}

TEST_F(HudRules, AHousesFootprintIsOutlinedOnlyOnItsOutside) {
    const GpmModel& model = *dcb_FindBySsn(SSN_HOUSE)->model;
    const Footprint& footprint = hud_GetFootprint(model);
    float length = 0;
    for (size_t i = 0; i < footprint.outline.size(); i += 2)
        length += std::hypot(footprint.outline[i].x - footprint.outline[i + 1].x,
                             footprint.outline[i].y - footprint.outline[i + 1].y);
    FixedVec extent = model.collision.bounds.max - model.collision.bounds.min;
    float round = 2 * math_ToFloat(extent.x + extent.y);
    EXPECT_NEAR(length, round, 0.2f * round);
    EXPECT_LT(footprint.triangles.size(), 100u);
}

TEST_F(HudRules, ATipNamesTheReboundKeyAndStopsAtItsLimit) {
    ASSERT_TRUE(inp_ParseBinding("CTRL-O", &inp_GetAction(ACTION_NIGHT_VISION)));
    game.Press(ACTION_NIGHT_VISION);
    EXPECT_NE(mrclippy_GetText().find("Press Ctrl-O to"), std::string::npos) << mrclippy_GetText();
    game.Press(ACTION_MENU);   // takes the tip away, and nothing else
    game.Play(64);
    EXPECT_EQ(mrclippy_GetText(), "");
    EXPECT_EQ(game_ExitReason, EXIT_NONE);
    Sniper_Restart();
    mrclippy_OnEvent(TIP_NIGHT_VISION_ON);
    EXPECT_FALSE(mrclippy_IsShowing());

    for (int expected : {KB_SCOPEELEVATION, GP_SCOPE_USEBINOC, KB_SCOPEELEVATION, GP_SCOPE_USEBINOC, TIP_NONE}) {
        mrclippy_Reset(/*clearCounters=*/false);
        mrclippy_OnEvent(TIP_ELEVATION_ON);
        EXPECT_EQ(mrclippy_Get().tip, expected);
    }
    EXPECT_EQ(mrclippy_ExpandText("a$nothing$b\\t$key_help"), "a???b\tF1");
    inp_ResetActions();
}

// Each mission resets the counts that hold for it.
TEST_F(HudRules, ATipThatWasSeenTwiceIsKnown) {
    for (bool expected : {true, true, false, false}) {
        mrclippy_Reset(/*clearCounters=*/true);
        mrclippy_OnEvent(TIP_BOAT);
        game.Play(5);
        EXPECT_EQ(mrclippy_IsShowing(), expected);
        profile_Save();   // and each start of the program reads what they knew
        profile_Load();
    }
    profile_Select(1);   // another player of the machine
    mrclippy_Reset(/*clearCounters=*/true);
    mrclippy_OnEvent(TIP_BOAT);
    EXPECT_TRUE(mrclippy_IsShowing());
    profile_Select(0);
    std::filesystem::remove("player.sav");
    std::filesystem::remove("weapon.sav");
}

TEST_F(HudRules, ATipWaitsUntilTheScopeIsDown) {
    ASSERT_TRUE(game.Aim("WPN_M4AUTO"));
    EXPECT_EQ(mrclippy_Get().tip, KB_SCOPEELEVATION);
    game.Play(12 * 62);
    EXPECT_EQ(mrclippy_GetText(), "");
    EXPECT_FALSE(mrclippy_IsShowing());   // or Escape would take away what nobody sees
    game.Press(ACTION_TOGGLE_SCOPE);
    game.Play(20);
    EXPECT_NE(mrclippy_GetText().find("set the scope"), std::string::npos);
    EXPECT_TRUE(mrclippy_IsShowing());
    for (bool shown : {true, false, true}) {   // beside the small map, not over the large one
        game.Press(ACTION_MAP);
        EXPECT_EQ(mrclippy_IsShowing(), shown);
    }
}

TEST_F(HudRules, ATipWaitsUntilTheFightIsOver) {
    mrclippy_OnEvent(TIP_BOAT);
    FireBurst(game, 5);
    EXPECT_EQ(mrclippy_GetText(), "");
    game.Play(6 * TICKS_PER_SECOND);
    EXPECT_TRUE(mrclippy_IsShowing());
    hud_AddDirMarker(nullptr, game.player->pose.position, MARKER_NEAR_MISS);
    game.Play(1);
    EXPECT_FALSE(mrclippy_IsShowing());
}

// Who begins in a boat had theirs during the opening, which hides it.
TEST(Tips, WaitUntilTheOpeningIsOver) {
    PlayedGame game("tarn4.bms", 0, 0, /*firstStart=*/false, {}, PlayedGame::WITH_OPENING);
    ASSERT_TRUE(game.ok);
    ASSERT_TRUE(cine_IsCameraActive());
    for (int seconds = 0; seconds < 60 && cine_IsCameraActive(); ++seconds) {
        EXPECT_FALSE(mrclippy_IsShowing());
        game.Play(TICKS_PER_SECOND);
    }
    ASSERT_FALSE(cine_IsCameraActive());
    EXPECT_EQ(mrclippy_Get().tip, KB_BOAT);
    EXPECT_TRUE(mrclippy_IsShowing());
}

// Nobody ages the markers then, and bullets that pass the camera leave some.
TEST_F(HudRules, WhoWatchesOrHasNoDisplayIsNotUnderFireForEver) {
    hud_Reset();
    hud_AddDirMarker(nullptr, game.player->pose.position, MARKER_NEAR_MISS);
    EXPECT_TRUE(hud_IsUnderFire());
    game_TickCount += 2 * TICKS_PER_SECOND;
    EXPECT_FALSE(hud_IsUnderFire());
}

TEST_F(HudRules, LabelsMoveApart) {
    std::vector<ScreenRect> others;
    for (auto [label, top] : {std::pair{ScreenRect{0, 0, 40, 10}, 0},
                              {ScreenRect{30, 5, 70, 15}, 10},
                              {ScreenRect{20, 2, 60, 12}, 20},
                              {ScreenRect{70, 5, 90, 15}, 5}}) {
        ScreenRect moved = label;
        hud_MakeRoom(&moved, LABEL_MOVES_DOWN, &others);
        EXPECT_EQ(moved.top, top);
    }
}

TEST_F(HudRules, EscapeClosesOneThingAtATimeAndTheTipLast) {
    for (int action : {ACTION_NIGHT_VISION, ACTION_MAP, ACTION_KEY_HELP, ACTION_HISTORY, ACTION_RADIO})
        game.Press(action);
    auto open = [] {
        return std::array{game_Session.radio_menu, game_Session.history_panel, game_Session.key_help_page != 0,
                          game_Options.map_view != 0, mrclippy_IsShowing()};
    };
    std::array expected = {true, true, true, true, true};
    for (bool& next : expected) {
        EXPECT_EQ(open(), expected);
        game.Press(ACTION_MENU);
        next = false;
    }
    EXPECT_EQ(open(), expected);
    EXPECT_EQ(game_ExitReason, EXIT_NONE);
}

TEST_F(HudRules, LeavingASeatTakesItsTipAway) {
    VehicleDcb* boat = StageSeats(game);
    mrclippy_OnEvent(TIP_BOAT);
    ASSERT_TRUE(mrclippy_IsShowing());
    dcb_Dismount(game.player, boat);
    EXPECT_FALSE(mrclippy_IsShowing());
}

TEST_F(HudRules, RadioNamesFollowGameClassAndSeat) {
    PersonDcb* p = game.player;
    p->character_class = 5;
    EXPECT_EQ(overlay_GetMessageSoundName(3, NAME_RADIO, p), "RAD_3");
    EXPECT_EQ(overlay_GetMessageSoundName(8, NAME_EMOTE_NUMBERS, p), "EMO_MEDIC1");
    EXPECT_EQ(overlay_FindRadioMessage(10, p)->value, 8000);
    {
        StagedNetworkGame network(GAMETYPE_DM);
        EXPECT_EQ(overlay_GetMessageSoundName(9, NAME_RADIO, p), "RAD_MP_DM1");
        EXPECT_EQ(overlay_FindRadioMessage(9, p), nullptr);
    }
    StageSeats(game)->item->unit_type = 12;
    EXPECT_EQ(overlay_BuildMessageName(9, NAME_RADIO, p), "RAD_DB_1");
    EXPECT_TRUE(overlay_GetMessageSoundName(9, NAME_RADIO | NAME_WITH_VOICE, p).ends_with("_RAD_WL_1"));
    p->mounted_on->item->unit_type = 3;
    p->mount_kind = MOUNT_PASSENGER;
    EXPECT_EQ(overlay_GetMessageSoundName(10, NAME_RADIO, p), "RAD_HO_PASS2");
}

// Whoever opens the menus would read the key itself.
TEST_F(HudRules, EveryRadioMessageAndEmoteHasWordsAndTheUsualOnesAreSpoken) {
    PersonDcb* p = game.player;
    for (auto [flags, count] : {std::pair{int{NAME_RADIO}, RADIO_FIXED}, {int{NAME_EMOTE_NUMBERS}, EMOTES_FIXED}})
        for (int number = 1; number <= count; ++number) {
            std::string name = overlay_GetMessageSoundName(number, flags | NAME_WITH_VOICE, p);
            EXPECT_TRUE(snd_FindSound(name)) << name;
        }
    auto check = [p] {
        for (int flags : {int{NAME_RADIO}, int{NAME_EMOTE_NUMBERS}})
            for (int number = 1; number <= MESSAGE_NUMBERS; ++number) {
                std::string name = overlay_GetMessageSoundName(number, flags | NAME_FOR_MENU, p);
                EXPECT_NE(overlay_GetMacroText(name, nullptr), nullptr) << name;
            }
    };
    for (GameType type : GAMETYPES) {
        StagedNetworkGame network(type);
        check();
    }
    for (int characterClass = 5; characterClass <= 9; ++characterClass) {
        p->character_class = characterClass;
        check();
    }
    DCB *truck = StageSeats(game), *gun = dcb_FindBySsn(SSN_HOUSE);
    uint8_t& vehicle = truck->item->unit_type;
    for (uint8_t type : {1, 2, 3, 5, 12})   // on wheels, tank, aircraft, boat, motorcycle
        for (int seat : {MOUNT_DRIVER, MOUNT_PASSENGER}) {
            vehicle = type;
            p->mount_kind = seat;
            check();
        }
    gun->parent = truck;
    p->mounted_on = gun;
    p->mount_kind = MOUNT_GUNNER;
    p->weapon = &p->gun;
    for (auto [weapon, type] : {std::pair{"WPN_MOUNTED", 1}, {"WPN_CANNON", 2}}) {
        vehicle = static_cast<uint8_t>(type);
        p->gun.weapon = wpn_GetDefByName(weapon);
        check();
    }
}

static std::string Results() {
    std::string all;
    for (const ResultLine& line : overlay_GetResultLines()) all += std::to_string(line.y) + " " + line.text + "|";
    return all;
}

TEST_F(HudRules, ResultsAndServerPagesHaveEveryText) {
    game_Session.time_left = 4500 * TICKS_PER_SECOND;
    client_State.game_over = {3, {12, 7}, {"<B>Ann", "Bob"}, {5, 5}};
    {
        StagedNetworkGame network(GAMETYPE_TDM);
        EXPECT_EQ(Results(), "300 Yellow wins|382 Tarnwatch : 12|414 Rebels : 7|478 Time left : 1:15:00|");
        game_Info = {.valid = true};
        game_Info.points[VAR_ZONE_QUANTUM] = 10;
        game_Info.points[VAR_DEATH] = -2;
        EXPECT_TRUE(overlay_GetServerPageText(1).ends_with("Points:\r\n\r\nPenalties:\r\nDeath:\t-2\r\n"));
        game_Session.info_pages = true;
        overlay_PageStep(-1);
        game_Session.info_pages = false;
        EXPECT_EQ(overlay_Pages.index, 2);   // the fourth page would be empty
    }
    game_Info.points.fill(1);
    game_Info.points[VAR_UNNAMED] = 0;
    client_State.game_over.winner = 1;
    for (GameType type : GAMETYPES) {
        if (type == GAMETYPE_SINGLE) continue;
        StagedNetworkGame network(type);
        std::string all = Results();
        EXPECT_NE(all.find("|350 "), all.npos) << all;
        EXPECT_EQ(overlay_CountServerPages(), SERVER_PAGES);
        for (int page = 0; page < SERVER_PAGES; ++page) all += overlay_GetServerPageText(page);
        EXPECT_EQ(all.find_first_of("!%"), all.npos) << all;
    }
    EXPECT_EQ(overlay_FormatEndCondition(12, 7), "!?? 7");

    {
        StagedNetworkGame network(GAMETYPE_DM);
        client_State.game_over.results[0] = 6;
        file_Replace("own.bin", txt_Build({{"Overlays", "STROVER_PLAYERWIN", "<cFF4040>%s wins"}}));
        DiskFirst beside;
        ASSERT_TRUE(txt_LoadOverride("own.bin"));   // as an expansion's
        EXPECT_TRUE(Results().starts_with("300 <cFF4040>\\<B>Ann wins|")) << Results();
        txt_LoadOverride(nullptr);
        std::filesystem::remove("own.bin");
    }

    client_State.game_over = {};   // the operator has ended it
    game_Session.time_left = NO_TIME_LIMIT;
    StagedNetworkGame network(GAMETYPE_COOP);
    EXPECT_EQ(Results(), "300 Mission Failed|");
    StagedNetworkGame targets(GAMETYPE_SD);   // where more is not enough
    client_State.game_over.side_results[0] = 1;
    EXPECT_TRUE(Results().starts_with("300 Nobody wins|")) << Results();
}

TEST_F(HudRules, NumbersFromOutsideAreChecked) {
    hud_ClearMessages();
    for (int index : {0, 9, -1}) overlay_AnnounceDirective(index, /*isWin=*/true, /*active=*/true, 1);
    EXPECT_EQ(hud_SystemLog.lines[0].text, "");
    overlay_AnnounceDirective(1, /*isWin=*/true, /*active=*/true, 1);
    EXPECT_EQ(hud_SystemLog.lines[0].text, "New objective:");
    hud_ApplyDeclutterLevel(DECLUTTER_ALL);
    hud_SetElementSwitch(HUD_FLASHES, 5);
    EXPECT_FALSE(hud_IsGroupShown(HUDDECLUT_XHAIRS));
    hud_SetElementSwitch(FLASH_WAYPOINT, 50);
    hud_TickMessageTimers(game_TickCount + 20);
    EXPECT_EQ(hud_GetFlash(FLASH_WAYPOINT), 30);
    EXPECT_TRUE(hud_IsGroupShown(HUDDECLUT_XHAIRS));
}

TEST_F(HudRules, ASavedGameKeepsHiddenWaypoints) {
    ByteWriter file;
    HudSaveEntry entry;
    file.U32(7);
    hud_SetWaypointsShown(0);
    hud_WriteSaveBlock(&file, &entry);
    hud_Init();
    ByteReader cut(std::span(file.Data()).first(19)), whole(file.Data());
    EXPECT_FALSE(hud_LoadSaveBlock(&cut, entry));
    EXPECT_EQ(hud_GetWaypointsShown(), 1);
    EXPECT_TRUE(hud_LoadSaveBlock(&whole, entry));
    EXPECT_EQ(hud_GetWaypointsShown(), 0);
}

TEST(HudDebug, ThePicturePageCountsWhatAFrameShows) {
    PlayedGame game("island.bms", 320, 240);
    game.Play(200);   // smoke rises
    dbginfo_ShowPage(14);
    game.Draw();
    game.Draw();
    std::vector<DebugLine> lines = dbginfo_BuildPage();
    ASSERT_EQ(lines[0].text, "Picture");
    auto countOf = [](const DebugLine& line) { return std::stoi(line.text.substr(line.text.find(": ") + 2)); };
    for (size_t i = 1; i <= 5; ++i) EXPECT_GT(countOf(lines[i]), 0) << lines[i].text;
    for (const DebugLine& line : lines)   // and what is in memory for it
        for (const char* name : {"Models: ", "Textures: ", "Targets: "})
            EXPECT_TRUE(line.text.find(name) == line.text.npos || countOf(line) > 0) << line.text;
    dbginfo_ShowPage(0);
}

TEST(HudDebug, TheSoundPagesLanesMoveWithAShot) {
    SoundRecorder recorder;
    PlayedGame game("island.bms", 0, 0);
    dbginfo_ShowPage(4);
    auto loudestOver = [&](int ticks) {
        int loudest = 0;
        for (int tick = 0; tick < ticks; ++tick) {
            recorder.Play(game, 1);
            loudest = std::max(loudest, std::stoi(dbginfo_BuildPage()[5].text));   // the first speaker
        }
        return loudest;
    };
    recorder.Play(game, 500);      // until the comrades have come
    int quiet = loudestOver(50);   // the meters are read every 23 ticks
    inp_QueueAction(ACTION_FIRE, 0, INPUT_MOUSE);
    EXPECT_GT(loudestOver(50), quiet + 5);
    inp_QueueAction(ACTION_FIRE, 0, INPUT_RELEASED);
    game.Play(1);
    dbginfo_ShowPage(0);
}
