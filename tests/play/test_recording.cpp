// A recorded walk in the running program, played back.
#include "combat/player/player.h"
#include "core/files/files.h"
#include "core/input/keyboard.h"
#include "core/input/mouse.h"
#include "game/game.h"
#include "game/state.h"
#include "input/input.h"
#include "input/recording.h"
#include "support/game.h"
#include <filesystem>
#include <gtest/gtest.h>

static constexpr int KEYS[] = {'W', 'A', 'S', 'D', 'R', '1', '3', KEY_CTRL, KEY_SPACE};

static void Key(int code, bool down) { key_OnKey({.code = static_cast<uint8_t>(code), .down = down}); }
static void FireButton(bool down) {
    mouse_OnInput({.action = down ? MouseAction::Press : MouseAction::Release, .button = 1, .clicks = 1});
}

// One tick; `trace` then depends on where the player stood, looked and what the weapon did, in every tick so far.
static void Tick(PlayedGame& game, int64_t* trace) {
    game.Play(1);
    const FixedPose& pose = player_Local->pose;
    const WeaponSlot* slot = player_Slot();
    // The order of the numbers counts as well as their values: from 1, the numbers 1 and 2 give
    // 994, but 2 and 1 give 1024. Two traces can be compared only if they started from the same
    // value.
    for (int number : {pose.position.x, pose.position.y, pose.position.z, int{pose.yaw}, int{pose.pitch},
                       int{slot->state}, int{slot->loaded}, int{inp_IsActionHeld(ACTION_FIRE)}})
        *trace = *trace * 31 + number;
}

static void PlayAFewSeconds(PlayedGame& game, int64_t* trace) {
    // A fixed seed gives the same input in each run of the test.
    uint32_t state = 1;
    // The upper 16 bits of the state, brought into 0 to most - 1; the low bits of such a generator
    // repeat after few steps. The first call turns 1 into 1015568748, whose upper half is 15496,
    // and 15496 % 9 = 7 picks KEY_CTRL.
    auto next = [&state](int most) { return static_cast<int>((state = state * 1664525 + 1013904223) >> 16) % most; };
    for (int i = 0; i < 300; ++i) {
        int key = KEYS[next(std::size(KEYS))];
        Key(key, next(2));
        FireButton(next(3) == 0);
        mouse_OnInput({.action = MouseAction::Move, .dx = next(40) - 20, .dy = next(20) - 10});
        if (next(30) == 0) inp_QueueAction(ACTION_FIRE, 7);
        Tick(game, trace);
    }
    // Nothing may stay held, or it would reach into the playback.
    for (int key : KEYS) Key(key, false);
    FireButton(false);
}

TEST(Recording, ARunEndsOnTheSameTickInTheSamePlace) {
    PlayedGame game("island.bms", 0, 0);
    ASSERT_TRUE(game.ok);
    std::filesystem::remove("fqrc001.rcf");
    // This name is taken, so the recording has to go to the next one, and the 15 bytes here must
    // survive it.
    ASSERT_TRUE(file_Replace("fqrc000.rcf", "somebody else's"));
    game_Start.player_name = "Ann";
    game_Start.carry_flags = 0x80000001;
    Fixed startX = player_Local->pose.position.x;
    int64_t recorded = 1, playedBack = 1;
    rec_StartRecording();
    PlayAFewSeconds(game, &recorded);
    int ticks = game_TickCount;
    rec_Close();
    // Had the player stood still, equal traces would say little.
    EXPECT_NE(player_Local->pose.position.x, startX);
    EXPECT_EQ(std::filesystem::file_size("fqrc000.rcf"), 15u);

    game.Restart();
    // Cleared, so that the values checked below can only have come from the recording.
    game_Start.player_name = game_Start.mission_file = "";
    game_Start.carry_flags = 0;
    rec_StartPlayback("fqrc001.rcf");
    ASSERT_TRUE(rec_IsPlaying());
    EXPECT_EQ(game_Start.player_name, "Ann");
    EXPECT_EQ(game_Start.mission_file, "island.bms");
    EXPECT_EQ(game_Start.carry_flags, 0x80000001);
    Key('W', true);   // whatever the player does now
    while (!rec_HasEnded() && game_TickCount < 1000) Tick(game, &playedBack);
    EXPECT_EQ(game_TickCount, ticks);
    EXPECT_EQ(playedBack, recorded);
    EXPECT_EQ(game_ExitReason, EXIT_LEFT);

    Key('W', false);
    game_Start = {};
    state_Run(nullptr);   // the menu that the mission's end has queued is nothing to the next test
}
