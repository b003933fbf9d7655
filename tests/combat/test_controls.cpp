// From a command to the control word that the simulation reads.
#include "combat/player/input/commands.h"
#include "combat/player/input/controls.h"
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "net/session/session.h"
#include "support/host.h"
#include "world/world.h"

// Feeds commands to the local player and reads back the control word and the axes that come of
// them. Tick hands over each command as a pressed key, lets player_ApplyInputBits build the word,
// then settles the loop-back connection, because a new stance comes back from the server. The
// person must carry DCB_PLAYER before the host enters the game, since entering is what makes him
// player_Local. game_Flags is global, so the destructor clears what a test has set.
class Controls : public WorldTest {
protected:
    Controls() {
        auto* person = static_cast<PersonDcb*>(Make(4501));
        person->flags |= DCB_PLAYER;
        EXPECT_TRUE(TestHost::Enter());
        EXPECT_EQ(player_Local, person);
    }
    ~Controls() override { game_Flags = 0; }

    static uint32_t Tick(std::initializer_list<int> commands) {
        for (int command : commands) EXPECT_TRUE(player_HandleCommand(command, 0, 1, 0, 0)) << command;
        player_ApplyInputBits();
        net_SettleLoopBack();   // stances are the server's
        return player_Local->control;
    }

    TestHost host;
};

TEST_F(Controls, KeysGiveDirectionsInEighths) {
    constexpr int F = ACTION_FORWARD, B = ACTION_BACK, L = ACTION_STRAFE_LEFT, R = ACTION_STRAFE_RIGHT;
    struct {
        std::initializer_list<int> keys;
        int code;
    } cases[] = {{{F}, 0}, {{F, L}, 1},  {{L}, 2},       {{B, L}, 3},       {{B}, 4},       {{B, R}, 5},
                 {{R}, 6}, {{F, R}, 7},  {{F, L, R}, 0}, {{L, F, B}, 2},    {{B, L, R}, 4}, {{R, F, B}, 6},
                 {{}, -1}, {{F, B}, -1}, {{L, R}, -1},   {{F, B, L, R}, -1}};
    // Codes count eighths of a turn from forward by way of left: forward 0, left 2, back 4, right
    // 6. Opposite keys cancel, so left with forward and back is plain left, 2. Forward is 0 too,
    // so only CONTROL_MOVE tells it from standing still, written here as -1.
    for (auto& [keys, code] : cases) EXPECT_EQ(Tick(keys), code < 0 ? 0 : code | uint32_t{CONTROL_MOVE});
}

TEST_F(Controls, FrozenPlayersOnlyTurn) {
    game_Flags |= GAME_FROZEN;
    EXPECT_EQ(Tick({ACTION_FORWARD, ACTION_STRAFE_LEFT, ACTION_CROUCH, ACTION_LOOK_UP}), 0u);
    EXPECT_EQ(Tick({ACTION_TURN_LEFT}), CONTROL_TURN_LEFT);
}

TEST_F(Controls, StancesStayUntilTheNext) {
    EXPECT_EQ(Tick({ACTION_PRONE}), CONTROL_PRONE);
    // Forward adds nothing but CONTROL_MOVE, as its code is 0; the prone bit remains from the tick
    // before.
    EXPECT_EQ(Tick({ACTION_FORWARD}), CONTROL_PRONE | CONTROL_MOVE);
    EXPECT_EQ(Tick({ACTION_CROUCH}), CONTROL_CROUCH);
    EXPECT_EQ(Tick({ACTION_STAND}), 0u);
}

TEST_F(Controls, PitchEndsAtEightyDegreesAndLyingAtForty) {
    constexpr Angle DEGREE = 11930464;
    player_HandleCommand(ACTION_LOOK_PITCH, 32000, 0, 0, 0);
    EXPECT_EQ(player_Local->pose.pitch, 80 * DEGREE);
    player_HandleCommand(ACTION_LOOK_PITCH_BACK, 32000, 0, 0, 0);
    EXPECT_EQ(player_Local->pose.pitch, -80 * DEGREE);
    // The stance has to be settled with the server first, as the narrower limit of 40 degrees
    // depends on it.
    Tick({ACTION_PRONE});
    player_HandleCommand(ACTION_LOOK_PITCH, 32000, 0, 0, 0);
    EXPECT_EQ(player_Local->pose.pitch, 40 * DEGREE);
}

TEST_F(Controls, AxesCountOnceTheyMoveAndUntilAKeyIsPressed) {
    PersonDcb& p = *player_Local;
    auto tick = [](int forward, int lean) {
        if (forward) player_HandleCommand(ACTION_FORWARD, forward, 3, 0, 0);
        if (lean) player_HandleCommand(ACTION_LEAN_LEFT, lean, 3, 0, 0);
        player_ApplyInputBits();
    };
    tick(-240, 150);   // too little of each
    EXPECT_EQ(p.axis_forward, 0);
    EXPECT_EQ(p.axis_lean, 0);
    // Past the threshold an axis is an eighth of the value, cut towards zero: 1023 / 8 gives 127,
    // 400 / 8 gives 50.
    tick(-1023, 400);
    EXPECT_EQ(p.axis_forward, -127);
    EXPECT_EQ(p.axis_lean, 50);
    // A lean of 0 sends no command at all, and an axis that is not reported in a tick falls back
    // to 0.
    tick(-1000, 0);
    EXPECT_EQ(p.axis_forward, -125);
    EXPECT_EQ(p.axis_lean, 0);
    Tick({ACTION_STRAFE_LEFT});
    EXPECT_EQ(p.axis_forward, 0);
}
