// The way through the menus and back, with the mouse and the keys, on the starter content's pages.
#include "audio/music/music.h"
#include "combat/wounds/death.h"
#include "core/files/pff.h"
#include "core/input/keyboard.h"
#include "game/game.h"
#include "game/role.h"
#include "game/settings/profile.h"
#include "game/text/colours.h"
#include "game/text/messages.h"
#include "hud/messageline.h"
#include "input/console/prompt.h"
#include "input/input.h"
#include "menu/screens/death/death.h"
#include "menu/screens/screens.h"
#include "menu/widgets/lists/list.h"
#include "menu/widgets/lists/spinlist.h"
#include "missions/campaign.h"
#include "missions/missiontable.h"
#include "net/client/client.h"
#include "net/session/session.h"
#include "server/fire/shots.h"
#include "server/rules/gameover.h"
#include "support/missions/ownmission.h"
#include "support/program.h"
#include "support/sound.h"
#include "support/window.h"
#include "world/objects/dcb/persondcb.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/seats/places.h"
#include <algorithm>
#include <gtest/gtest.h>
#include <utility>

// Plays the menus through MenuProgram: a test clicks, presses keys and lets ticks pass, then
// compares the screen's name, the program's state and the game's own globals. The usual path is
// ChooseMission, which opens a mission on its DEATH screen, then ComeIn, after which Screen() is
// empty while the world runs. Events such as a game's end or a change of role are made by writing
// to globals like game_ExitReason or game_Role. Those are shared with the running program, so
// several tests put them back before they go on. The static helpers carry out steps that the tests
// combine.
static constexpr int WIDTH = 640, HEIGHT = 480;   // the death screen is opened by a frame

static bool IsDead() { return player_Local->flags & DCB_DEAD; }
// Not those of the comrades, who may be in a fight.
static auto OwnShots() {
    // Compares the shooter's handle in each round with that of the player, so a count of zero
    // means that the click which brought the player in did not also fire their weapon.
    return std::ranges::count(server_FiredRounds(), dcb_HandleOf(player_Local), &FiredRound::shooter);
}
// The distance is fixed-point, so callers compare it with multiples of FIXED_ONE: below 3 *
// FIXED_ONE is within three units. Point n must exist, as it is dereferenced.
static Fixed DistanceToPoint(int n) {
    return math_Length(player_Local->pose.position - dcb_GetInsertionPoint(n)->pose.position);
}

TEST(Screens, TheListHasTheMissionsForOnePlayerAndTheirBriefings) {
    // An unchanged mission of the test's own. It stands in the list as "*A grey morning" and
    // starts as aown.bms.
    OwnMission own([](MissionFile&) {});
    MenuProgram program;
    mission_Table.push_back({.fileName = "duel.bms", .gameType = 0});
    // This row has no title, so the list shows its file name. Both rows must be in the table
    // before PLAY_ALONE opens the list.
    mission_Table.push_back({.fileName = "plain.bms"});
    EXPECT_NE(program.Find<_StaticWnd>("VERSION")->GetText(), "");
    program.Click("PLAY_ALONE");
    auto* list = program.Find<_ListWnd>("IA_LIST");
    std::vector<std::string> rows;
    for (int i = 0; i < list->GetItemCount(); ++i) rows.emplace_back(list->GetItemText(i));
    // The checks below read the first and last rows and the neighbours of one between them, so a
    // shorter list ends the test here.
    ASSERT_GE(rows.size(), 3u);
    auto first = std::ranges::find(rows, "*A grey morning");   // behind the campaign
    EXPECT_EQ(rows.front(), "1. First Light");
    EXPECT_EQ(*(first - 1), "6. Last Light");
    EXPECT_EQ(*(first + 1), "Tarn Island");
    EXPECT_EQ(rows.back(), "plain.bms");

    program.ClickItem("IA_LIST", "Tarn Island");
    EXPECT_TRUE(program.Find<_StaticWnd>("BRIEFING")->GetText().starts_with("The rebels"));
    program.ClickItem("IA_LIST", "*A grey");
    // This mission has no briefing, so the text of Tarn Island must be cleared and not merely left
    // standing.
    EXPECT_EQ(program.Find<_StaticWnd>("BRIEFING")->GetText(), "");
    program.Key(KEY_ENTER);
    EXPECT_EQ(program.State(), "Game Loop");
    EXPECT_EQ(game_Start.mission_file, "aown.bms");
    // A fresh GameSettings gives the default, so starting a mission for one player must not have
    // changed the stored player limit.
    EXPECT_EQ(cfg_Settings.mpmaxplayers, GameSettings().mpmaxplayers);
}

TEST(Screens, TheCampaignGoesOnWhereThePlayerIs) {
    MenuProgram program;
    // Opens the list, reads which row is selected on arrival and leaves with Escape, so it must be
    // called from the first page. An empty string means that no row is selected.
    auto next = [&] {
        program.Click("PLAY_ALONE");
        auto* list = program.Find<_ListWnd>("IA_LIST");
        std::string title(list->CountSelected() ? list->GetItemText(list->GetFirstSelected()) : "");
        program.Key(KEY_ESCAPE);
        return title;
    };
    EXPECT_EQ(next(), "1. First Light");
    // Needs the list to be open already. It starts the selected mission, ends it with the given
    // winner and returns to the first page, giving back the file that was played. A winner of 1
    // moves the campaign on, and 0 counts as a loss.
    auto play = [&](int winner) {
        program.Click("ACCEPT");   // at once
        program.Tick(20);
        std::string mission = game_Start.mission_file;
        server_GameOver(winner);
        game_ExitReason = EXIT_GAME_OVER;
        program.Tick(5);
        program.Click("OK");   // of the results
        program.Key(KEY_ESCAPE);
        return mission;
    };
    program.Click("PLAY_ALONE");
    EXPECT_EQ(play(0), "tarn1.bms");
    EXPECT_EQ(next(), "1. First Light");
    program.Click("PLAY_ALONE");
    EXPECT_EQ(play(1), "tarn1.bms");
    EXPECT_EQ(next(), "2. Lights Out");

    // Who has lost a mission may want it again, whichever it is.
    program.Click("PLAY_ALONE");
    program.ClickItem("IA_LIST", "5.");
    EXPECT_EQ(play(0), "tarn5.bms");
    // The lost mission stays selected although the campaign's next one is still the second, which
    // CAMPAIGN_NEXT goes on saying.
    EXPECT_EQ(next(), "5. Iron");
    program.Click("PLAY_ALONE");
    EXPECT_EQ(program.Find<_StaticWnd>("CAMPAIGN_NEXT")->GetText(), "Next in the campaign: 2. Lights Out");
    program.ClickItem("IA_LIST", "1.");
    EXPECT_EQ(play(1), "tarn1.bms");
    // Winning an earlier mission again neither sets the campaign back nor skips one, and it ends
    // the hold of the lost fifth.
    EXPECT_EQ(next(), "2. Lights Out");
    cfg_Settings.player_index = 1;   // another player begins anew
    // The setting and the current profile are switched together. Wins are kept by player index,
    // hence the 1 given to campaign_KeepWin and campaign_Forget below.
    profile_Select(1);
    EXPECT_EQ(next(), "1. First Light");
    for (const char* mission : {"tarn1.bms", "tarn2.bms", "tarn3.bms"}) campaign_KeepWin(1, mission);
    EXPECT_EQ(next(), "4. The Long Way Round");
    for (const char* mission : {"tarn4.bms", "tarn5.bms", "tarn6.bms"}) campaign_KeepWin(1, mission);
    // With all six missions won there is no next one, so no row is selected.
    EXPECT_EQ(next(), "");
    campaign_Forget(1);
    EXPECT_EQ(next(), "1. First Light");
}

// With the mouse, with the keys, and as it was left.
TEST(Screens, TheDifficultyIsChosenBesideTheMissions) {
    // The default is taken from a fresh profile and written back at the end, because this test
    // changes the stored profile too.
    const int usual = PlayerProfile().difficulty;
    MenuProgram program;
    profile_Current()->difficulty = usual;
    // Starts the selected mission with Enter and reads the player's health once the game runs.
    // EXIT_LEFT leads straight back to the list without a page in between, so the next difficulty
    // can be chosen at once.
    auto play = [&] {
        program.Key(KEY_ENTER);
        program.Tick(20);
        EXPECT_EQ(program.State(), "Game Loop");
        const int health = player_Local->health;
        game_ExitReason = EXIT_LEFT;
        program.Tick(5);
        EXPECT_EQ(program.Screen(), "SINGLE_PLAYER");
        return health;
    };
    program.Click("PLAY_ALONE");
    EXPECT_EQ(program.Find<_SpinListWnd>("DIFFICULTY")->GetCurrentText(), "Normal");
    const std::string help(program.Find<_StaticWnd>("DIFFICULTY_HELP")->GetText());
    const int health = play();
    program.Click("SPINLISTWND_DOWN");
    EXPECT_EQ(program.Find<_SpinListWnd>("DIFFICULTY")->GetCurrentText(), "Easy");
    EXPECT_NE(program.Find<_StaticWnd>("DIFFICULTY_HELP")->GetText(), help);
    EXPECT_EQ(play(), 2 * health);
    EXPECT_EQ(program.Find<_SpinListWnd>("DIFFICULTY")->GetCurrentText(), "Easy");
    program.Key(KEY_RIGHT);
    program.Key(KEY_RIGHT);
    // From Easy, two steps to the right pass Normal and reach the setting after it. If Normal
    // gives 100 health, Easy gives 200 and this one 50.
    EXPECT_EQ(play(), health / 2);
    // Reads the profile again from where it is stored, so the check below sees what was saved and
    // not what is still in memory.
    profile_Load();
    EXPECT_EQ(profile_Current()->difficulty, 2);
    profile_Current()->difficulty = usual;
    profile_Save();
}

TEST(Screens, TheArrowKeysWalkThroughTheMissions) {
    MenuProgram program;
    program.Click("PLAY_ALONE");
    program.ClickItem("IA_LIST", "1.");
    program.Key(KEY_DOWN);
    program.Key(KEY_DOWN);
    // Two steps down from the first row reach the third. Its briefing is copied, as the window's
    // text changes with the next key: down to the fourth, up to the third again, which Enter then
    // starts as tarn3.bms.
    const std::string briefing(program.Find<_StaticWnd>("BRIEFING")->GetText());
    program.Key(KEY_DOWN);
    EXPECT_NE(program.Find<_StaticWnd>("BRIEFING")->GetText(), briefing);
    program.Key(KEY_UP);
    EXPECT_EQ(program.Find<_StaticWnd>("BRIEFING")->GetText(), briefing);
    program.Key(KEY_ENTER);
    EXPECT_EQ(program.State(), "Game Loop");
    EXPECT_EQ(game_Start.mission_file, "tarn3.bms");
}

TEST(Screens, AMissionThatCannotLoadSaysSoAndLeadsBackToTheList) {
    ProblemLog problems;
    MenuProgram program;
    program.Click("PLAY_ALONE");
    // Only the file name in the table is changed, after the list was opened, so the mission can
    // still be chosen and the failure comes when it is loaded.
    mission_Table[mlist_Find("island.bms")].fileName = "gone.bms";
    program.ChooseMission();
    program.Tick(2);
    ASSERT_EQ(program.Screen(), "POST_MENU");
    EXPECT_EQ(program.Find<_StaticWnd>("MESSAGE")->GetText(), "The mission could not be loaded.\nMission: gone.bms");
    program.Click("OK");
    EXPECT_EQ(program.Screen(), "SINGLE_PLAYER");
}

TEST(Screens, WithoutItsFirstPageTheProgramSaysSoAndEnds) {
    // In this style the child process starts the test program anew instead of going on from a
    // fork, which matters when other threads may be running.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    std::filesystem::create_directories("expansion/broken");
    // The page is there but consists of a single '<', so finding the file is not enough to pass.
    file_Replace("expansion/broken/broken.pff", pff_Build({{"main.mnu", {'<'}}}));
    EXPECT_EXIT(MenuProgram(0, 0, "broken"), testing::ExitedWithCode(EXIT_FAILURE), "missing or damaged: main.mnu");
    std::filesystem::remove("game.cfg");
}

// Needs a running mission with no menu over it. A failed ASSERT leaves only this helper, and the
// calling test goes on.
static void PauseAndGoOn(MenuProgram& program) {
    program.Key(KEY_ESCAPE);
    ASSERT_EQ(program.Screen(), "INGAME");
    int stoodAt = game_WorldTicks;
    Angle heading = player_Local->pose.yaw;
    // The repeat of a held Escape must not close the menu that its first press opened. The release
    // follows, so that the next press counts as a new one.
    key_OnKey({.code = KEY_ESCAPE, .down = true, .repeat = true});   // it is still held
    key_OnKey({.code = KEY_ESCAPE});
    // Mouse movement during the pause must not be saved up and turn the player afterwards, which
    // the comparison of yaw at the end shows.
    program.MoveTo({700, 100});
    program.Tick(10);
    EXPECT_EQ(game_WorldTicks, stoodAt);
    program.Key(KEY_ESCAPE);
    program.Tick(5);
    EXPECT_EQ(program.Screen(), "");
    EXPECT_GT(game_WorldTicks, stoodAt);
    EXPECT_EQ(player_Local->pose.yaw, heading);
}

// The world stands still from the menu to the question's answer.
static void SaveFromTheMenu(MenuProgram& program) {
    program.Key(KEY_ESCAPE);
    EXPECT_NE(program.Find<_StaticWnd>("GAME_HELP")->GetText().find("F5 saves"), std::string::npos);
    int stoodAt = game_WorldTicks;
    // The key is taken from the binding for saving. By then Screen() is empty, so it is the open
    // question alone that must hold the world still.
    program.Key(inp_GetAction(ACTION_SAVE).key[0]);
    program.Tick(10);
    EXPECT_EQ(program.Screen(), "");
    EXPECT_EQ(prompt_Get().kind, PROMPT_SAVE);
    EXPECT_EQ(game_WorldTicks, stoodAt);
    program.Key(KEY_ESCAPE);
    program.Tick(5);
    EXPECT_FALSE(prompt_IsOpen());
    EXPECT_GT(game_WorldTicks, stoodAt);
}

// Over the armory and the map the mission goes on, but not for who is away.
TEST(Screens, AMissionWaitsUnderAMenuWhoseWindowIsLeft) {
    MenuProgram program(WIDTH, HEIGHT);
    program.ChooseMission();
    program.ComeIn();
    // The letter keys follow one another, so this is KEY_A + 14, the key O.
    program.Key(KEY_A + 'O' - 'A');
    ASSERT_EQ(program.Screen(), "CMAP");
    // The first tick lets a change of focus take effect before the count is read. Five more then
    // show whether the world moves.
    auto runs = [&program] {
        program.Tick(1);
        int before = game_WorldTicks;
        program.Tick(5);
        return game_WorldTicks > before;
    };
    EXPECT_TRUE(runs());
    test_GiveFocus(false);
    EXPECT_FALSE(runs());
    test_GiveFocus(true);
    EXPECT_TRUE(runs());
    EXPECT_EQ(program.Screen(), "CMAP");
}

static void Abort(MenuProgram& program) {
    program.Key(KEY_ESCAPE);
    program.Click("ABORT");
    // While the question is open, a click beside it must not reach the button under it. Had
    // RESTART worked, the INGAME screen would be gone below.
    program.Click("RESTART");   // beside the question
    program.Key(KEY_ESCAPE);    // is "no"
    EXPECT_EQ(program.Screen(), "INGAME");
    EXPECT_FALSE(program.Find("CONFIRM")->IsVisible());
    program.Click("ABORT");
    program.Click("CONFIRM_YES");
    program.Tick(2);
}

// Without the bands where videos move.
static bool LookAlike(const Picture& a, const Picture& b) {
    // Pixels lie row by row, so with a height of 480 the rows from 60 up to, but not including,
    // 420 are compared. Both pictures must be WIDTH by HEIGHT, as std::equal does not check the
    // length of the second.
    constexpr int TOP = HEIGHT / 8, BOTTOM = HEIGHT * 7 / 8;
    return std::equal(a.pixels.begin() + TOP * WIDTH, a.pixels.begin() + BOTTOM * WIDTH,
                      b.pixels.begin() + TOP * WIDTH);
}

TEST(Screens, IntoAMissionAndOutOfItAgainAndAgain) {
    ProblemLog problems;
    MenuProgram program(WIDTH, HEIGHT);
    program.Click("PLAY_ALONE");
    program.MoveTo(program.Middle("BACK"));   // the pointer belongs to the picture
    Picture before = program.Draw();
    // The second round shows that leaving a mission once has not spoilt anything that the next one
    // needs.
    for (int round = 0; round < 2; ++round) {
        program.ChooseMission();
        ASSERT_EQ(program.Screen(), "DEATH");
        program.ComeIn();
        ASSERT_EQ(program.Screen(), "");
        PauseAndGoOn(program);
        SaveFromTheMenu(program);

        program.Key(KEY_ESCAPE);
        program.Click("RESTART");
        // A restart begins the count of ticks anew. A mission merely resumed would be far beyond 5
        // by now.
        EXPECT_LT(game_TickCount, 5);
        EXPECT_FALSE(game_IsPaused());
        program.ComeIn();
        Abort(program);
        ASSERT_EQ(program.Screen(), "SINGLE_PLAYER");
    }
    program.MoveTo(program.Middle("BACK"));
    program.Key(KEY_ESCAPE);
    game_Start.mission_file.clear();   // on which the list would stand
    program.Click("PLAY_ALONE");
    program.MoveTo(program.Middle("BACK"));
    EXPECT_TRUE(LookAlike(program.Draw(), before));   // pictures, frames and letters have come back
    {
        SoundRecorder recorder;
        // The silence is checked first, so that a later peak can only come from the click.
        Music_Stop();
        EXPECT_EQ(recorder.Take(0.1).Peak(), 0);
        program.Click("BACK");
        EXPECT_GT(recorder.Take(0.1).Peak(), 1000);   // and so has the click
    }
    program.Click("EXIT");
    EXPECT_EQ(program.State(), "");
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
}

TEST(Screens, TheClickThatEndsThePauseIsHeardToItsEnd) {
    MenuProgram program(WIDTH, HEIGHT);
    program.ChooseMission();
    program.ComeIn();
    program.Key(KEY_ESCAPE);
    program.MoveTo(program.Middle("HIDDEN_BACK"));
    // The pointer is already on the button when recording starts. The click then closes the menu
    // that the button belongs to, and its sound must go on without it.
    program.Tick();
    SoundRecorder recorder;
    Music_Stop();
    EXPECT_EQ(recorder.Take(0.1).Peak(), 0);
    program.Click("HIDDEN_BACK");
    ASSERT_EQ(program.Screen(), "");
    EXPECT_GT(recorder.Take(0.1).Peak(), 1000);
}

TEST(Screens, TheDeadChooseWhereTheyComeBack) {
    MenuProgram program(WIDTH, HEIGHT);
    program.ChooseMission();
    program.ComeIn(1);
    EXPECT_LT(DistanceToPoint(1), 3 * FIXED_ONE);
    EXPECT_EQ(OwnShots(), 0);

    program.Tick(700);   // who dies just after coming in has hardly any wait
    person_Hurt(player_Local, 1000, 0);
    program.Tick(5);
    ASSERT_EQ(program.Screen(), "DEATH");
    // Goes to exactly 241 ticks after the death, however many have passed. With a death at tick
    // 700 and the count now at 705, that is 236 more. The shroud is still hidden then and shown
    // two ticks later.
    program.Tick(player_Local->death_tick + 241 - game_TickCount);
    EXPECT_FALSE(program.Find("DEATH_SHROUD")->IsVisible());
    program.Tick(2);
    EXPECT_TRUE(program.Find("DEATH_SHROUD")->IsVisible());
    EXPECT_TRUE(program.Find("STATIC_RESPAWN_MSG1")->IsVisible());
    program.Tick(200);
    EXPECT_FALSE(program.Find("STATIC_RESPAWN_MSG1")->IsVisible());

    // A copy of the view as it was opened, against which panning and zooming are measured.
    MapView fitted = deathscr_Map;
    program.Drag({200, 300}, {300, 250});
    // The map follows the pointer, so dragging right lowers pan_x, and by more the larger the zoom
    // value is. At a zoom of 1, 100 pixels make about -71.5.
    EXPECT_NEAR(math_ToFloat(deathscr_Map.pan_x - fitted.pan_x), -100 * fitted.zoom * 327.68 / 458, 0.2);
    EXPECT_LT(deathscr_Map.pan_y, fitted.pan_y);
    program.Wheel(1);
    EXPECT_FLOAT_EQ(deathscr_Map.zoom, fitted.zoom * 0.85f);
    program.Drag({300, 300}, {200, 300}, /*button=*/3);
    // The factors multiply: one notch of the wheel gives 0.85, and dragging 100 pixels to the left
    // with this button then gives about 1.647 times that.
    EXPECT_NEAR(deathscr_Map.zoom, fitted.zoom * 0.85f * 1.647f, 0.01);
    program.Click({20, 20});
    program.Click(program.InRow("SPAWNPOINTS_LIST", 4));
    program.Tick(20);
    EXPECT_TRUE(IsDead());

    // The marked line is the same place when one above it is lost.
    auto* places = program.Find<_ListWnd>("SPAWNPOINTS_LIST");
    places->SelectItem(2);
    // A point without a team drops out of the list, so the marked row moves from index 2 to 1
    // while its value stays the same. std::exchange keeps the old team so that it can be put back.
    const int team = std::exchange(dcb_GetInsertionPoint(1)->team, 0), marked = places->GetSelectedValue();
    program.Tick(5);
    EXPECT_EQ(places->GetFirstSelected(), 1);
    EXPECT_EQ(places->GetSelectedValue(), marked);
    dcb_GetInsertionPoint(1)->team = static_cast<int8_t>(team);
    program.Tick(5);

    // With the button held until the player is back.
    program.MoveTo(program.InRow("SPAWNPOINTS_LIST", 2));
    program.Button(MouseAction::Press);
    for (int i = 0; i < 4; ++i) program.Tick(30);
    program.Button(MouseAction::Release);
    EXPECT_FALSE(IsDead());
    EXPECT_EQ(program.Screen(), "");
    EXPECT_LT(DistanceToPoint(2), 3 * FIXED_ONE);
    // The button was still down when the player appeared, and must not have been taken for the
    // trigger.
    EXPECT_EQ(OwnShots(), 0);
}

// Who changes sides there reads it on top; in the welcome, before they come in. It also stood over the map, and over
// the button that they had pressed.
TEST(Screens, TheDeathScreenSaysWhatHappensOnce) {
    constexpr const char* NOTICE = "Vic has joined the Rebels.";
    MenuProgram program(WIDTH, HEIGHT);
    program.ChooseMission();
    for (bool dead : {false, true}) {
        SCOPED_TRACE(dead ? "dead" : "yet to come in");
        if (dead) {
            program.ComeIn();
            person_Hurt(player_Local, 1000, 0);
            // Long enough for the shroud, which comes some 240 ticks after the death.
            program.Tick(300);
        }
        game_Start.game_type = GAMETYPE_TDM;
        client_State.last_notice = NOTICE;
        program.Tick(2);
        ASSERT_TRUE(deathscr_CoversView());
        game_Role.network_game = true;   // there others talk meanwhile
        hud_ClearMessages();
        hud_ClearLines();
        Picture silent = program.Draw();
        // Puts a text on the message line and into the log, and returns how much the picture then
        // differs from the silent one. Nothing is cleared between calls, so the second result
        // includes the first text.
        auto added = [&](const char* text) {
            hud_SetMessageLine(text);
            hud_AddSystemMessage(text, static_cast<int>(COLOUR_WHITE), LOG_TICKS);
            return MeanDifference(silent, program.Draw());
        };
        double once = added(NOTICE), news = added("Vic: Come back, all of you!");
        // Put back before the checks, and before the next round comes in as a single player.
        game_Role.network_game = false;
        game_Start.game_type = GAMETYPE_SINGLE;
        // The notice already stands on the screen, so repeating it may add hardly anything: if
        // news is 0.8, once must stay below 0.08. The lower limit on news shows that new talk is
        // really drawn.
        EXPECT_LT(once, news / 10);
        EXPECT_GT(news, 0.5);
    }
}

TEST(Screens, EscapeLeadsOutOfTheDeathScreen) {
    MenuProgram program(WIDTH, HEIGHT);
    program.ChooseMission();
    program.Key(KEY_ESCAPE);
    // The first Escape only asks, and "no" stays on the screen. The second time, Enter answers
    // "yes".
    program.Click("CONFIRM_NO");
    EXPECT_EQ(program.Screen(), "DEATH");
    program.Key(KEY_ESCAPE);
    program.Key(KEY_ENTER);
    program.Tick(2);
    EXPECT_EQ(program.Screen(), "SINGLE_PLAYER");
}

TEST(Screens, TheDeadMayTypeAndAreNotAskedAnOldQuestion) {
    MenuProgram program(WIDTH, HEIGHT);
    program.ChooseMission();
    program.Tick(20);
    program.Key(KEY_GRAVE);
    ASSERT_TRUE(prompt_IsOpen());
    program.Key(KEY_SPACE);   // brings back who does not type
    // Escape must close only the prompt, and not also open the question whether to leave.
    program.Key(KEY_ESCAPE);
    EXPECT_FALSE(prompt_IsOpen());
    program.Tick(20);
    ASSERT_EQ(program.Screen(), "DEATH");
    EXPECT_FALSE(program.Find("CONFIRM")->IsVisible());

    program.Click("ABORT");
    ASSERT_TRUE(program.Find("CONFIRM")->IsVisible());
    // Comes back by command while the question is still unanswered. The next death must not open
    // with it showing.
    inp_ExecuteCommand(ACTION_RESPAWN);
    program.Tick(20);
    program.Tick(2);
    ASSERT_EQ(program.Screen(), "");
    person_Hurt(player_Local, 1000, 0);
    program.Tick(5);
    ASSERT_EQ(program.Screen(), "DEATH");
    EXPECT_FALSE(program.Find("CONFIRM")->IsVisible());
}

TEST(Screens, AGuestWithOneLifeReadsWhetherTheyMayWatch) {
    MenuProgram program(WIDTH, HEIGHT);
    program.ChooseMission();
    ASSERT_EQ(program.Screen(), "DEATH");
    const GameRole rules = game_Role;
    game_Role = {.host = false, .network_game = true};
    game_Match.mp_permanent_death = 1;
    player_Local->flags |= DCB_DEAD;
    for (auto [flags, text] : {std::pair<uint32_t, const char*>{SERVER_SPECTATORS, "Click anywhere to watch the game."},
                               {0u, "You return when the next game begins."}}) {
        client_State.server_flags = flags;
        // Called directly, so no tick has to run while the role and the flags are only pretended.
        deathscr_UpdateTexts();
        EXPECT_EQ(program.Find<_StaticWnd>("STATIC_INSTRUCTIONS2_MSG")->GetText(), text);
    }
    player_Local->flags &= ~DCB_DEAD;
    game_Match.mp_permanent_death = 0;
    game_Role = rules;
}

TEST(Screens, AMissionThatEndsUnaskedSaysWhy) {
    MenuProgram program;
    for (auto [reason, why] : {std::pair<int, const char*>{EXIT_GAME_OVER, "The game is over."},
                               {EXIT_LOBBY_SENT_AWAY, "The lobby ended the game."},
                               {EXIT_DISCONNECTED + 1, "The connection to the game was lost."}}) {
        program.ChooseMission();
        game_ExitReason = static_cast<ExitReason>(reason);
        program.Tick(4);
        ASSERT_EQ(program.Screen(), "POST_MENU") << why;
        EXPECT_EQ(program.Find<_StaticWnd>("MESSAGE")->GetText(), why);
        program.Click("OK");
    }
}
