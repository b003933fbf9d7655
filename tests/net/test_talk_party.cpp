// Two programs in one match: what their players say, do to each other and see of it.
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "game/console/console.h"
#include "game/game.h"
#include "game/text/messages.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "net/client/talk/calls.h"
#include "net/client/teams/fireteams.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "support/party.h"
#include "world/objects/dcb/persondcb.h"
#include <gtest/gtest.h>

static bool IsIn(PartyMember& member) {
    return member.Ask(
        [] { return player_Local && client_State.entered && client_GetPlayer(0) && client_GetPlayer(1); });
}

static std::string SystemLine(PartyMember& member) {
    return member.Ask([] { return hud_SystemLog.lines[0].text; });
}

class TalkingParty : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(party.Until([this] { return IsIn(host) && IsIn(vic); }));
    }

    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms"});
    PartyMember& vic = party.Join("Vic");
};

TEST_F(TalkingParty, BothReadWhatEitherSays) {
    vic.Ask([] { inp_SendChatLine("hello"); });
    EXPECT_TRUE(party.Until([&] { return SystemLine(host) == "Vic: hello"; }, 5));
    EXPECT_TRUE(party.Until([&] { return SystemLine(vic) == "Vic: hello"; }, 5));
    host.Ask([] { inp_SendChatLine("and you"); });
    EXPECT_TRUE(party.Until([&] { return SystemLine(vic) == "Host: and you"; }, 5));
}

TEST_F(TalkingParty, AConsoleLineGoesToTheServerAndBack) {
    vic.Type("dirtyupstream 2");
    vic.Type("kill_list");
    EXPECT_TRUE(party.Until([&] { return vic.Ask([] { return game_Session.killList; }); }, 5));
}

TEST_F(TalkingParty, TheScoreboardListsThemAll) {
    EXPECT_TRUE(party.Until([&] { return vic.Ask([] { return client_Players.scoreboard.rows.size(); }) == 2; }, 10));
    EXPECT_EQ(vic.Ask([] { return client_GetPlayer(0)->name; }), "Host");
    EXPECT_EQ(host.Ask([] { return client_GetPlayer(1)->name; }), "Vic");
}
