// The camera of who watches, with several players.
#include "input/input.h"
#include "net/client/client.h"
#include "net/client/talk/console.h"
#include "net/messages/talk.h"
#include "server/rules/match.h"

// Seats players in a match, makes the first to join the local one, and checks whom that player's
// camera shows as others die, hide or are picked by the host. Commands go in through
// inp_ExecuteCommand or client_OnCommand. The outcome is read from spectator_State, which holds
// the mode and target, and from cam_View, which holds what the camera really follows. When nobody
// is left to watch, the mode must fall back to SPECTATE_FREE.
class Spectating : public MatchTest {
protected:
    Spectating() {
        player_Local = Join(0)->player;
        inp_ResetActions();
        spectator_SetAllowed(true);
    }
};

TEST_F(Spectating, GoesRoundTheLivingPlayers) {
    DCB *a = Join(1)->player, *dead = Join(1)->player, *b = Join(2)->player;
    Make(4501);
    // The dead player joined between a and b, so a step from a straight to b shows that he is
    // passed over.
    dead->flags |= DCB_DEAD;
    inp_ExecuteCommand(ACTION_SPECTATOR_MODE);
    EXPECT_EQ(spectator_State.target, a);
    EXPECT_EQ(cam_View.target, a);
    inp_ExecuteCommand(ACTION_SPECTATOR_NEXT);
    EXPECT_EQ(spectator_State.target, b);
    inp_ExecuteCommand(ACTION_SPECTATOR_NEXT);
    EXPECT_EQ(spectator_State.target, a);
    dcb_KillObject(a);
    EXPECT_EQ(spectator_State.target, b);
    dcb_KillObject(b);
    EXPECT_EQ(spectator_State.mode, SPECTATE_FREE);
    EXPECT_EQ(cam_View.target, player_Local);
}

// In a game of one life they watch, too, from then on, and fly about unseen.
TEST_F(Spectating, LeavesWhoIsOutOfTheGame) {
    DCB *a = Join(1)->player, *b = Join(2)->player;
    inp_ExecuteCommand(ACTION_SPECTATOR_NEXT);
    EXPECT_EQ(cam_View.target, a);
    a->flags |= DCB_HIDDEN;
    // The flag is set by hand here, and spectator_MoveBody is the call after which the camera has
    // moved on to b.
    spectator_MoveBody(player_Local);
    EXPECT_EQ(cam_View.target, b);
    b->flags |= DCB_HIDDEN;
    spectator_MoveBody(player_Local);
    EXPECT_EQ(spectator_State.mode, SPECTATE_FREE);
}

// A host may show them what is no player. The key for the next player leads on from there.
TEST_F(Spectating, WatchesWhatTheHostChooses) {
    DCB *player = Join(1)->player, *thing = Make(4501);
    client_State.spectator = true;
    auto show = [](const DCB* object) {
        client_OnCommand(ClientCommandMessage{{"SPECTATORTARGET " + std::to_string(dcb_HandleOf(object))}});
    };
    show(thing);
    spectator_MoveBody(player_Local);
    EXPECT_EQ(cam_View.target, thing);
    inp_ExecuteCommand(ACTION_SPECTATOR_NEXT);
    EXPECT_EQ(cam_View.target, player);
    player->flags |= DCB_DEAD;
    show(thing);
    // The host's order to show a dead player is ignored, and the camera keeps the thing shown
    // before.
    show(player);
    EXPECT_EQ(cam_View.target, thing);
    dcb_KillObject(thing);
    EXPECT_EQ(spectator_State.mode, SPECTATE_FREE);
    client_State.spectator = false;
}

TEST_F(Spectating, KeysMoveTheCameraAndTheSpectatorStaysWhereItWas) {
    DCB* followed = Join(1)->player;
    followed->pose.position = {100 << 16, 0, 500 << 16};
    spectator_CycleMode(-1);
    Fixed before = cam_View.followDistance;
    inp_ExecuteCommand(ACTION_FORWARD);
    EXPECT_LT(cam_View.followDistance, before);
    inp_ExecuteCommand(ACTION_LOOK_PITCH, -30000);
    // The limit is 80 degrees: 80 * 11930464 = 954437120, where 11930464 is 2^32 / 360 cut to a
    // whole number.
    EXPECT_EQ(cam_View.followPitch, -954437120);
    spectator_CycleMode(1);
    EXPECT_EQ(spectator_State.mode, SPECTATE_FREE);
    // The followed player stands at a height of 500, so the local player's own body ends up about
    // 3.8 above him.
    EXPECT_NEAR(math_ToFloat(player_Local->pose.position.z), 503.8f, 0.5f);
}
