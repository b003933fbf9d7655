// Who goes without a word: a guest, and the host.
#include "combat/player/player.h"
#include "game/gametypes.h"
#include "net/client/client.h"
#include "net/session/peers.h"
#include "server/slots/slots.h"
#include "support/party/party.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/sim/soldier/person.h"
#include <gtest/gtest.h>

class Leaving : public testing::Test {
protected:
    void SetUp() override {
        for (PartyMember* member : {&host, &guest})
            ASSERT_TRUE(party.Until([&] { return member->Ask([] { return player_Local && client_State.entered; }); }))
                << member->Log();
    }
    Party party;
    PartyMember& host = party.Host({.mission = "arena_ctf.bms", .lines = "startdelay 0\n"});
    PartyMember& guest = party.Join("Vic");
};

static DCB* FindFlag(int team) {
    int id = team == 1 ? ITEM_ID_FLAG_TEAM_1 : ITEM_ID_FLAG_TEAM_2;
    for (DCB& thing : dcb_Moving())
        if (thing.item && thing.item->id == id) return &thing;
    for (DCB& thing : dcb_Static())
        if (thing.item && thing.item->id == id) return &thing;
    return nullptr;
}

// With the flag that they carry.
TEST_F(Leaving, ASilentGuestLosesTheSlotAtTheTimeout) {
    host.Ask([] {   // it believes no guest who is suddenly there
        PersonDcb* player = server_Slots()[1].player;
        player->pose.position = FindFlag(3 - player->team)->pose.position;
        sim_ResetMotionState(player);
    });
    auto carries = [] { return server_Slots()[1].player && server_Slots()[1].player->carried; };
    ASSERT_TRUE(party.Until([&] { return host.Ask(carries); }, 5));
    guest.Kill();
    party.Tick(100 * 62);
    EXPECT_TRUE(host.Ask([] { return server_Slots()[1].inUse; }));
    EXPECT_TRUE(party.Until([&] { return host.Ask([] { return !server_Slots()[1].inUse; }); }, 30));
    EXPECT_TRUE(host.Ask([] { return !FindFlag(1)->carrier && !FindFlag(2)->carrier; }));
    EXPECT_EQ(host.State(), "Game Loop");
}

TEST_F(Leaving, WhoIsSentAwayButStaysLosesTheSlotAllTheSame) {
    guest.Kill();   // who does not even hear it
    host.Ask([] { server_Slots()[1].Disconnect("", PUNT_BANNED, ""); });
    party.Tick(3 * 62);
    EXPECT_TRUE(host.Ask([] { return server_Slots()[1].inUse; }));
    EXPECT_TRUE(party.Until([&] { return host.Ask([] { return !server_Slots()[1].inUse; }); }, 5));
}

// At once: there is no world without it.
TEST_F(Leaving, TheHostsEndLeadsItsGuestsOut) {
    party.Remove(&host);
    EXPECT_TRUE(party.Until([&] { return guest.State() == "MainMenu"; }, 1));
    EXPECT_NE(guest.Log().find("The server has closed."), std::string::npos) << guest.Log();
}

// It says no good-bye, and a silent line may come back; but its port tells.
TEST_F(Leaving, SoDoesAHostThatIsKilled) {
    host.Kill();
    EXPECT_TRUE(party.Until([&] { return guest.State() == "MainMenu"; }, 6));
    EXPECT_NE(guest.Log().find("The server has closed."), std::string::npos) << guest.Log();
}

TEST_F(Leaving, SoDoesOneThatWasStartedAgain) {
    host.Kill();
    std::string port = std::to_string(party.port);
    party.Host({.mission = "arena_ctf.bms",
                .lines = "mplanserverportmin " + port + "\nmplanserverportmax " + port + "\n",
                .name = "Second"});
    EXPECT_TRUE(party.Until([&] { return guest.State() == "MainMenu"; }, 12));
    EXPECT_NE(guest.Log().find("The server has closed."), std::string::npos) << guest.Log();
}
