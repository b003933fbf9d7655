#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "game/actions/actions.h"
#include "game/console/console.h"
#include "game/console/prompt.h"
#include "game/game.h"
#include "game/input/input.h"
#include "game/input/recording.h"
#include "support/support.h"
#include <filesystem>
#include <gtest/gtest.h>

// A world as simple as it can be: what the commands do to it depends on their order and values.
static struct {
    std::vector<int> commands;
    int64_t place = 1;
} world;

static int OnCommand(int command, int value, int b, int c, int negate) {
    world.commands.push_back(command);
    for (int number : {command, value, b, c, negate, inp_IsActionHeld(ACTION_FIRE) ? 1 : 0})
        world.place = world.place * 31 + number;
    return 1;
}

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
        inp_Modes[MODE_TROOP].command = inp_Modes[MODE_TANK].command = OnCommand;
        inp_SetMode(MODE_TROOP);
        game_Flags = 0;
        game_TickCount = 0;
        game_Options = {};
        game_ResetForNewGame();
        inp_BeginMission();
        Tick();
        world = {};
    }
    void TearDown() override {
        rec_Close();
        inp_EndMission();
        inp_Modes[MODE_TROOP].command = inp_Modes[MODE_TANK].command = nullptr;
        inp_SetMode(MODE_NULL);
    }
    static std::vector<int> Tick() {
        world.commands.clear();
        inp_ReadMouse();
        inp_Tick();
        ++game_TickCount;
        return world.commands;
    }
};
using Commands = std::vector<int>;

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

TEST_F(InputTest, TheConsoleKnowsActionsByNameAndHiddenOnesByWord) {
    EXPECT_TRUE(console_ExecuteLine("Scope_Scale 300"));
    EXPECT_TRUE(console_ExecuteLine("ironhide"));
    EXPECT_FALSE(console_ExecuteLine("nonsense"));
    EXPECT_FALSE(console_ExecuteLine("scope_scale much"));
    EXPECT_EQ(Tick(), (Commands{ACTION_SCOPE_SCALE, 122}));
}

// Recordings

static void PlayAFewSeconds(const std::function<void()>& tick) {
    uint32_t state = 1;
    auto next = [&state](int most) { return static_cast<int>((state = state * 1664525 + 1013904223) >> 16) % most; };
    static constexpr int KEYS[] = {'W', 'A', 'S', 'D', 'R', '1', '3', KEY_CTRL, KEY_SPACE};
    for (int i = 0; i < 300; ++i) {
        Key(KEYS[next(std::size(KEYS))], next(2));
        Button(1, next(3) == 0);
        mouse_OnInput({.action = MouseAction::Move, .dx = next(40) - 20, .dy = next(20) - 10});
        if (next(30) == 0) inp_QueueDeferredAction(ACTION_FIRE, game_TickCount + 5, 7);
        tick();
    }
}

TEST_F(InputTest, ARecordedRunEndsOnTheSameTickInTheSamePlace) {
    for (const auto& file : std::filesystem::directory_iterator("."))
        if (file.path().extension() == ".rcf") std::filesystem::remove(file);
    ASSERT_TRUE(file_Replace("fqrc000.rcf", "somebody else's"));
    game_Start.playerName = "Ann";
    game_Start.missionFile = "island.bms";
    game_Start.carryFlags = 0x80000001;
    rec_StartRecording();
    PlayAFewSeconds([] { Tick(); });
    int64_t place = world.place;
    int lastTick = game_TickCount - 1;
    rec_Close();
    EXPECT_EQ(file_GetSize("fqrc000.rcf"), 15);

    SetUp();
    game_Start = {};
    rec_StartPlayback("fqrc001.rcf");
    ASSERT_TRUE(rec_IsPlaying());
    EXPECT_EQ(game_Start.playerName, "Ann");
    EXPECT_EQ(game_Start.missionFile, "island.bms");
    EXPECT_EQ(game_Start.carryFlags, 0x80000001);
    Key('W', true);   // whatever the player does now
    while (!rec_HasEnded() && game_TickCount < 1000) Tick();
    EXPECT_EQ(game_TickCount - 1, lastTick);
    EXPECT_EQ(world.place, place);
    EXPECT_EQ(game_ExitReason, EXIT_LEFT);
}

TEST_F(InputTest, ARecordingsHeaderStandsAtItsPlaces) {
    std::filesystem::remove("fqrc002.rcf");
    game_Start = {.missionFile = "abc.bms", .playerName = "Bob", .carryFlags = 5, .gpsIcons = -1};
    rec_StartRecording();
    ActionRecord action = {152, 9, {1, -2, 3}};
    rec_WriteAction(action);
    rec_Close();
    Bytes data;
    ASSERT_TRUE(file_ReadDiskAll("fqrc002.rcf", &data));
    ASSERT_EQ(data.size(), 84u + 20 + 20);
    EXPECT_EQ(std::string(&data[0], &data[4]), std::string("Bob\0", 4));
    EXPECT_EQ(std::string(&data[40], &data[48]), std::string("abc.bms\0", 8));
    EXPECT_EQ(Bytes(&data[76], &data[84]), (Bytes{5, 0, 0, 0, 255, 255, 255, 255}));
    EXPECT_EQ(Bytes(&data[84], &data[96]), (Bytes{152, 0, 0, 0, 9, 0, 0, 0, 1, 0, 0, 0}));
}

TEST_F(InputTest, DamagedRecordingsPlayNothing) {
    game_Start.playerName = "Ann";
    ProblemLog problems;
    rec_StartPlayback("nowhere.rcf");
    EXPECT_FALSE(rec_IsPlaying());
    Bytes file(84);
    std::copy_n("../../secret", 12, &file[40]);
    ASSERT_TRUE(file_Replace("bad.rcf", file));
    rec_StartPlayback("bad.rcf");
    EXPECT_FALSE(rec_IsPlaying());
    EXPECT_EQ(game_Start.playerName, "Ann");
    EXPECT_EQ(problems.Lines().size(), 2u);

    std::fill(file.begin(), file.end(), 'x');   // texts without an end
    ASSERT_TRUE(file_Replace("long.rcf", file));
    rec_StartPlayback("long.rcf");
    EXPECT_TRUE(rec_HasEnded());   // only a header
    EXPECT_EQ(game_Start.playerName, std::string(31, 'x'));
}
