// Who only watches a match: what they see and do, and what they are for the others.
#include "combat/rules/spectator.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "hud/overlays/overlays.h"
#include "input/console/console.h"
#include "net/client/fireteams.h"
#include "net/client/players.h"
#include "net/messages/talk.h"
#include "net/session/joining/lan.h"
#include "net/session/send.h"
#include "net/together.h"
#include "server/rules/gameover.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "support/sound.h"
#include "world/objects/dcb/life.h"
#include "world/sim/view/camera.h"

class Watching : public testing::Test {
protected:
    void Begin(const char* mission, const char* lines = "") {
        host = &party.Host(
            {.mission = mission, .lines = std::string("startdelay 0\nmpnumspectatorsmax 2\n") + lines, .name = "Holt"});
        ASSERT_TRUE(party.Until([&] { return IsPlaying(*host); }, 120));
        watcher = &party.Join("Vic");
        watcher->Ask([] { net_JoinTarget.only_watches = true; });
        ASSERT_TRUE(party.Until([&] { return Watches(*watcher); }, 120)) << watcher->Log();
        party.Tick(62);
    }
    static bool Watches(PartyMember& member) {
        return member.Ask([] { return client_State.entered && client_State.spectator; });
    }
    static FixedVec Eyes(PartyMember& member) {
        return member.Ask([] {
            cam_UpdateView();
            return cam_View.pose.position;
        });
    }

    Party party;
    PartyMember *host = nullptr, *watcher = nullptr;
};

TEST_F(Watching, TheirCameraFliesWithTheirKeysAndTheHostTellsThemWhatIsThere) {
    Begin("arena_tdm.bms");
    EXPECT_TRUE(watcher->Ask([] { return game_Session.kill_list; }));
    watcher->Ask([] { player_Local->pose.pitch = ANGLE_QUARTER / 2; });
    for (int key : {ACTION_FORWARD, ACTION_STRAFE_LEFT, ACTION_BACK}) {
        FixedVec from = Eyes(*watcher);
        watcher->Hold(key);
        party.Tick(62);
        watcher->Hold(key, false);
        party.Tick(30);
        FixedVec way = Eyes(*watcher) - from;
        EXPECT_GT(Metres(way), 10) << key;
        EXPECT_EQ(way.z > FIXED_ONE, key == ACTION_FORWARD) << "they go where they look";
    }
    FixedVec theirs = watcher->Ask([] { return player_Local->pose.position; });
    EXPECT_LT(Metres(PlaceOf(*host, HandleOf(*watcher)) - theirs), 1);

    // With a player they follow, they are where that one is.
    watcher->Press(ACTION_SPECTATOR_NEXT);
    host->Ask([] { player_Local->pose.position.x += 300 * FIXED_ONE; });
    party.Tick(62);
    EXPECT_LT(Metres(Eyes(*watcher) - PlaceOf(*host, HandleOf(*host))), 10);
    EXPECT_LT(Metres(PlaceOf(*host, HandleOf(*watcher)) - PlaceOf(*host, HandleOf(*host))), 5);
}

TEST_F(Watching, TheirCameraTurnsWithThePlayerWhomTheyFollow) {
    Begin("arena_dm.bms");
    watcher->Press(ACTION_SPECTATOR_NEXT);
    party.Tick(2);
    auto beside = [&] {   // degrees
        Angle camera = watcher->Ask([] {
            cam_UpdateView();
            return cam_View.pose.yaw;
        });
        return (camera - host->Ask([] { return player_Local->pose.yaw; })) / ANGLE_DEGREE;
    };
    for (int turn : {25, 90, -130}) {
        host->Ask([](int degrees) { player_Local->pose.yaw += degrees * ANGLE_DEGREE; }, turn);
        party.Tick(62);
        EXPECT_NEAR(beside(), 0, 1) << turn;
    }
    host->Ask([] {   // comes back elsewhere
        player_Local->pose.position.x += 20 * FIXED_ONE;
        player_Local->pose.yaw += INT32_MIN;
        sim_ResetMotionState(player_Local);
    });
    party.Tick(12);
    EXPECT_NEAR(beside(), 0, 1) << "it does not swing round them";
    watcher->Hold(ACTION_TURN_LEFT);
    party.Tick(32);
    watcher->Hold(ACTION_TURN_LEFT, false);
    party.Tick(2);
    int chosen = beside();
    EXPECT_GT(chosen, 20);
    host->Ask([] { player_Local->pose.yaw += ANGLE_QUARTER; });
    party.Tick(62);
    EXPECT_NEAR(beside(), chosen, 1) << "they look from the side that they chose";
}

TEST_F(Watching, TheyAreNamedAsWatchersAndCountForNobody) {
    Begin("arena_tdm.bms");
    EXPECT_TRUE(host->HasRead("Vic has come to watch."));
    EXPECT_FALSE(host->HasRead("Vic has joined"));
    std::string names = watcher->Ask([] {
        std::string all;
        for (const ClientScoreRow& row : client_Players.scoreboard.rows) all += row.name + ' ';
        return all;
    });
    EXPECT_TRUE(names == "Holt Vic " || names == "Vic Holt ") << names;
    party.Tick(320);   // the next scoreboard
    for (PartyMember* member : {host, watcher}) {
        EXPECT_EQ(member->Ask([] { return client_Players.scoreboard.players; }), 2);
        EXPECT_EQ(member->Ask([] { return client_Players.scoreboard.spectators; }), 1);
        EXPECT_EQ(member->Ask([] { return int{client_GetPlayer(1)->object->team}; }), 0);
        EXPECT_TRUE(
            member->Ask([] { return overlay_GetServerInfoText().find("\nPlayers:\t1\r") != std::string::npos; }));
    }
}

TEST_F(Watching, TheyWriteWhenTheMatchIsOver) {
    Begin("arena_dm.bms");
    watcher->Ask([] { inp_SendChatLine("he is behind you"); });
    EXPECT_TRUE(party.Until([&] { return watcher->HasRead("Nobody reads you"); }, 2));
    host->Ask([] { server_GameOver(0); });
    ASSERT_TRUE(party.Until([&] { return watcher->Ask([] { return game_Session.game_over; }); }, 10));
    watcher->Ask([] { inp_SendChatLine("well played"); });
    EXPECT_TRUE(party.Until([&] { return host->HasRead("well played"); }, 5));
    EXPECT_FALSE(host->HasRead("behind you"));
}

// Two of three want the third to go: seven tenths of the players, and not of all who are there.
TEST_F(Watching, TheyHaveNoVoteAndTakeNoWeightFromTheOthers) {
    Begin("arena_dm.bms", "puntvote 1\nvotenumplayersreq 2\nvotepercent 0.7\n");
    PartyMember &ann = party.Join("Ann"), &bob = party.Join("Bob");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(ann) && IsPlaying(bob); }, 120));
    bob.ExpectEnd();
    int slot = bob.Ask([] { return client_State.slot; });
    for (PartyMember* voter : {host, &ann}) voter->Ask([](int against) { client_SendVote(against); }, slot);
    EXPECT_TRUE(party.Until([&] { return host->HasRead("Bob has left"); }, 10));
}

// They have done nothing, and that is more than the player has.
TEST_F(Watching, NobodyWinsAMatchByWatchingIt) {
    Begin("arena_dm.bms");
    host->Ask([] {
        server_Slots()[0].stats.counters[STAT_ENEMY_KILLS] = -1;
        server_GameOver(0);
    });
    ASSERT_TRUE(party.Until([&] { return watcher->Ask([] { return game_Session.game_over; }); }, 10));
    EXPECT_EQ(watcher->Ask([] { return client_State.game_over.names[0]; }), "Holt");
    EXPECT_EQ(watcher->Ask([] { return client_State.game_over.names[1]; }), "");
}
