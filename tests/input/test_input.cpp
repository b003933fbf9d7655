// From keys to actions, and recordings of them.
#include "combat/player/player.h"
#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "input/console/console.h"
#include "input/console/prompt.h"
#include "input/input.h"
#include "input/recording.h"
#include "server/rules/missionscore.h"
#include "support/support.h"
#include <filesystem>
#include <gtest/gtest.h>

static void Key(int code, bool down) { key_OnKey({.code = static_cast<uint8_t>(code), .down = down}); }
static void Button(int button, bool down) {
    mouse_OnInput({.action = down ? MouseAction::Press : MouseAction::Release, .button = button, .clicks = 1});
}

class InputTest : public testing::Test {
protected:
    void SetUp() override {
        for (int code = 0; code < 256; ++code) Key(code, false);
        for (int button = 1; button <= 5; ++button) Button(button, false);
        inp_ResetActions();
        inp_SetMode(MODE_TROOP);
        game_Flags = 0;
        game_TickCount = 0;
        game_Options = {};
        game_ResetForNewGame();
        game_Start = {.mission_file = "test.bms"};
        inp_BeginMission();
        Tick();
    }
    void TearDown() override {
        rec_Close();
        inp_EndMission();
        inp_SetMode(MODE_NULL);
    }
    // The commands that the tick ran, as a recording of it tells them.
    static std::vector<int> Tick() {
        std::filesystem::remove("fqrc000.rcf");
        rec_StartRecording();
        inp_ReadMouse();
        inp_Tick();
        rec_Close();
        std::vector<int> commands;
        rec_StartPlayback("fqrc000.rcf");
        while (const ActionRecord* record = rec_NextDue(game_TickCount))
            if (record->command != ACTION_LEAVE) commands.push_back(record->command);   // every recording's end
        rec_Close();
        ++game_TickCount;
        return commands;
    }
};
using Commands = std::vector<int>;

TEST_F(InputTest, TheMouseIsAsMuchSlowerAsTheViewIsEnlarged) {
    game_Options.mouse_sensitivity = 8;
    auto countSteps = [] {
        size_t steps = 0;
        for (int i = 0; i < 8; ++i) {
            mouse_OnInput({.action = MouseAction::Move, .dx = 1});
            steps += Tick().size();
        }
        return steps;
    };
    EXPECT_EQ(countSteps(), 8u);
    player_State.binoculars = true;
    EXPECT_EQ(countSteps(), 2u);
    player_State.binoculars = false;
}

TEST_F(InputTest, AModifierChoosesTheActionWhereItMeansOne) {
    inp_SetMode(MODE_TANK);
    Key('1', true);
    EXPECT_EQ(Tick(), Commands{201});
    Key('1', false);
    Tick();
    Key(KEY_CTRL, true);
    Key('1', true);
    EXPECT_EQ(Tick(), Commands{ACTION_SEAT_1});
    Key('1', false);
    Tick();

    inp_SetMode(MODE_TROOP);   // there are no seats here, and Ctrl crouches
    Key('1', true);
    Commands both = Tick();
    EXPECT_TRUE(std::find(both.begin(), both.end(), 201) != both.end());
    EXPECT_TRUE(std::find(both.begin(), both.end(), ACTION_SEAT_1) == both.end());
}

TEST_F(InputTest, AKeyKeepsTheModifierThatItWentDownWith) {
    inp_SetMode(MODE_TANK);
    for (bool late : {true, false}) {   // all of it between two slow frames; or Ctrl is let go before the 1
        SCOPED_TRACE(late);
        Key(KEY_CTRL, true);
        Key('1', true);
        if (!late) {
            EXPECT_EQ(Tick(), Commands{ACTION_SEAT_1});
        }
        Key(KEY_CTRL, false);
        if (late) Key('1', false);
        EXPECT_EQ(Tick(), late ? Commands{ACTION_SEAT_1} : Commands{});
        Key('1', false);
        EXPECT_EQ(Tick(), Commands{});
    }
}

TEST_F(InputTest, MovementRunsWhileItsKeyIsDownAndOthersOnce) {
    Key('W', true);
    Key('R', true);
    EXPECT_EQ(Tick(), (Commands{ACTION_FORWARD, ACTION_RELOAD}));
    EXPECT_EQ(Tick(), Commands{ACTION_FORWARD});
    Key('W', false);
    EXPECT_EQ(Tick(), Commands{});
}

TEST_F(InputTest, ATapBetweenTwoTicksIsNotLost) {
    Button(1, true);
    Button(1, false);
    EXPECT_EQ(Tick(), Commands{ACTION_FIRE});
    int kind = 0;
    EXPECT_TRUE(inp_IsActionHeld(ACTION_FIRE, &kind));
    EXPECT_EQ(kind, INPUT_MOUSE);
    EXPECT_EQ(Tick(), Commands{ACTION_FIRE});   // released
    EXPECT_FALSE(inp_IsActionHeld(ACTION_FIRE));
    Key('R', true);
    Key('R', false);
    EXPECT_EQ(Tick(), Commands{ACTION_RELOAD});
}

TEST_F(InputTest, APausedGameTakesOnlyWhatBelongsToThePause) {
    game_Flags |= GAME_PAUSED;
    Key('W', true);
    EXPECT_EQ(Tick(), Commands{});
    EXPECT_FALSE(inp_QueueAction(ACTION_FIRE));
    Key('P', true);
    Tick();
    EXPECT_FALSE(game_IsPaused());
    EXPECT_EQ(Tick(), Commands{ACTION_FORWARD});
}

TEST_F(InputTest, TheQueueTakesThirtyTwoActionsATick) {
    int taken = 0;
    for (int i = 0; i < 40; ++i) taken += inp_QueueAction(ACTION_JUMP);
    EXPECT_EQ(taken, 32);
    EXPECT_EQ(Tick().size(), 32u);
    EXPECT_TRUE(inp_QueueDeferredAction(ACTION_JUMP, game_TickCount + 1));
    EXPECT_EQ(Tick(), Commands{});
    EXPECT_EQ(Tick(), Commands{ACTION_JUMP});
}

TEST_F(InputTest, TypedTextMovesNobody) {
    Key('T', true);
    Tick();
    ASSERT_TRUE(prompt_IsOpen());
    EXPECT_EQ(prompt_Get().text, "");
    Key('W', true);
    key_OnCharacter('w');
    EXPECT_EQ(Tick(), Commands{});
    EXPECT_EQ(prompt_Get().text, "w");
    Key(KEY_ENTER, true);
    Tick();
    EXPECT_FALSE(prompt_IsOpen());
    EXPECT_EQ(Tick(), Commands{});   // W is still down from typing
}

TEST_F(InputTest, TheConsoleGoesWithTheKeyThatOpensIt) {
    auto press = [](int key, char character) {
        Key(key, true);
        key_OnCharacter(static_cast<uint32_t>(character));
        Tick();
    };
    press(KEY_GRAVE, '`');
    key_OnKey({.code = KEY_GRAVE, .down = true, .repeat = true});   // still held
    key_OnCharacter('`');
    Tick();
    ASSERT_TRUE(prompt_IsOpen());
    Key(KEY_GRAVE, false);
    press('E', 'e');
    EXPECT_EQ(prompt_Get().text, "e");
    press(KEY_GRAVE, '`');
    EXPECT_FALSE(prompt_IsOpen());
    EXPECT_EQ(Tick(), Commands{});   // nor does it come back
    Key(KEY_GRAVE, false);
    Tick();
    press(KEY_GRAVE, '`');
    EXPECT_TRUE(prompt_IsOpen());
}

TEST_F(InputTest, TheKillListGoesWithItsKeyOrWithTheNextTap) {
    auto hold = [](int ticks, bool underMenu) {
        Key(KEY_TAB, true);
        for (int tick = 0; tick < ticks; ++tick) Tick();
        bool shown = game_Session.kill_list;
        if (underMenu) inp_ClearControls();   // as it opens, and as it closes
        Key(KEY_TAB, false);
        if (underMenu) inp_ClearControls();
        Tick();
        return std::pair{shown, game_Session.kill_list};
    };
    EXPECT_EQ(hold(40, /*underMenu=*/false), std::pair(true, false));
    EXPECT_EQ(hold(40, /*underMenu=*/true), std::pair(true, false));
    EXPECT_EQ(hold(3, /*underMenu=*/false), std::pair(true, true));
    EXPECT_EQ(hold(3, /*underMenu=*/false), std::pair(false, false));
    EXPECT_TRUE(console_ExecuteLine("kill_list"));
    Tick();
    EXPECT_TRUE(game_Session.kill_list);
}

// The press was the menu's, and so is its release.
TEST_F(InputTest, AKeyThatWentDownUnderAMenuOpensNoList) {
    Key(KEY_TAB, true);
    inp_ClearControls();   // the menu closes
    Tick();
    Key(KEY_TAB, false);
    Tick();
    EXPECT_FALSE(game_Session.kill_list);
}

TEST_F(InputTest, WhoIsAskedWhetherToLeaveSaysYesOrNo) {
    auto answer = [](char letter) {
        inp_ExecuteCommand(ACTION_ASK_TO_LEAVE);
        EXPECT_TRUE(game_Session.quit_confirm);
        Key(letter, true);
        key_OnCharacter(letter);
        EXPECT_EQ(Tick(), Commands{});   // it does nothing else
        Key(letter, false);
        EXPECT_FALSE(game_Session.quit_confirm);
        return game_ExitReason;
    };
    EXPECT_EQ(answer('N'), EXIT_NONE);
    EXPECT_EQ(answer('Y'), EXIT_LEFT);
}

// French keyboards type digits only with Shift, Russian ones no Latin letters.
TEST_F(InputTest, MenusTakeTheirKeysWhateverTheseType) {
    auto press = [](int key, uint32_t types) {
        Key(key, true);
        if (types) key_OnCharacter(types);
        Tick();
        Key(key, false);
        Tick();
    };
    press('V', 'v');
    ASSERT_TRUE(game_Session.radio_menu);
    press('2', 0xE9);
    EXPECT_FALSE(game_Session.radio_menu);
    press('V', 'v');
    Key(KEY_CTRL, true);
    press('2', 0);   // another seat
    Key(KEY_CTRL, false);
    EXPECT_TRUE(game_Session.radio_menu);
    press(KEY_PAD_0 + 2, 0);   // keys that steer type nothing
    EXPECT_FALSE(game_Session.radio_menu);

    mission_Score.saves_allowed = 3;
    press(KEY_F1 + 4, 0);
    ASSERT_TRUE(prompt_IsOpen());
    press('4', '\'');
    EXPECT_EQ(prompt_Get().most, 0u);   // there are three
    press('3', '"');
    EXPECT_GT(prompt_Get().most, 0u);   // they give it a name
    EXPECT_EQ(prompt_Get().text, "");
    prompt_Close();

    inp_ExecuteCommand(ACTION_ASK_TO_LEAVE);
    press('N', 0x442);
    EXPECT_FALSE(game_Session.quit_confirm);
}

TEST_F(InputTest, AVehiclesKeysMeanNothingToWhoWalks) {
    game_Session.outside_view = false;
    for (InputModeId mode : {MODE_TROOP, MODE_TANK}) {
        inp_SetMode(mode);
        EXPECT_EQ(inp_IsForNow(inp_GetAction(ACTION_CHASE_VIEW)), mode == MODE_TANK);
        EXPECT_EQ(inp_IsForNow(inp_GetAction(ACTION_SEAT_1)), mode == MODE_TANK);
        EXPECT_EQ(inp_IsForNow(inp_GetAction(ACTION_BINOCULARS)), mode == MODE_TROOP);
        EXPECT_TRUE(inp_IsForNow(inp_GetAction(ACTION_RELOAD)));
        Key(KEY_F1 + 6, true);
        Tick();
        Key(KEY_F1 + 6, false);
        Tick();
        EXPECT_EQ(game_Session.outside_view, mode == MODE_TANK);
    }
}

TEST_F(InputTest, TheConsoleKnowsActionsByNameAndHiddenOnesByWord) {
    EXPECT_TRUE(console_ExecuteLine("Scope_Scale 300"));
    EXPECT_TRUE(console_ExecuteLine("ironhide"));
    EXPECT_FALSE(console_ExecuteLine("nonsense"));
    EXPECT_FALSE(console_ExecuteLine("scope_scale much"));
    EXPECT_EQ(Tick(), (Commands{ACTION_SCOPE_SCALE, 122}));
}

// Recordings

TEST_F(InputTest, ARecordingsHeaderStandsAtItsPlaces) {
    std::filesystem::remove("fqrc000.rcf");
    game_Start = {.mission_file = "abc.bms", .player_name = "Bob", .carry_flags = 5, .gps_icons = -1};
    rec_StartRecording();
    ActionRecord action = {152, 9, {1, -2, 3}};
    rec_WriteAction(action);
    rec_Close();
    Bytes data;
    ASSERT_TRUE(file_ReadDiskAll("fqrc000.rcf", &data));
    ASSERT_EQ(data.size(), 84u + 20 + 20);
    EXPECT_EQ(std::string(&data[0], &data[4]), std::string("Bob\0", 4));
    EXPECT_EQ(std::string(&data[40], &data[48]), std::string("abc.bms\0", 8));
    EXPECT_EQ(Bytes(&data[76], &data[84]), (Bytes{5, 0, 0, 0, 255, 255, 255, 255}));
    EXPECT_EQ(Bytes(&data[84], &data[96]), (Bytes{152, 0, 0, 0, 9, 0, 0, 0, 1, 0, 0, 0}));
}

TEST_F(InputTest, DamagedRecordingsPlayNothing) {
    game_Start.player_name = "Ann";
    ProblemLog problems;
    rec_StartPlayback("nowhere.rcf");
    EXPECT_FALSE(rec_IsPlaying());
    Bytes file(84);
    std::copy_n("../../secret", 12, &file[40]);
    ASSERT_TRUE(file_Replace("bad.rcf", file));
    rec_StartPlayback("bad.rcf");
    EXPECT_FALSE(rec_IsPlaying());
    EXPECT_EQ(game_Start.player_name, "Ann");
    EXPECT_EQ(problems.Lines().size(), 2u);

    std::fill(file.begin(), file.end(), 'x');   // texts without an end
    ASSERT_TRUE(file_Replace("long.rcf", file));
    rec_StartPlayback("long.rcf");
    EXPECT_TRUE(rec_HasEnded());   // only a header
    EXPECT_EQ(game_Start.player_name, std::string(31, 'x'));
}
