// Programs that play together: they find each other, and one that is gone is noticed.
#include "combat/player/player.h"
#include "game/actions/actions.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "server/slots/slots.h"
#include "support/party/party.h"
#include "world/objects/dcb/persondcb.h"
#include <gtest/gtest.h>

TEST(Party, AHostPlaysTheMissionOfItsFile) {
    Party party;
    PartyMember& host = party.Host();
    ASSERT_TRUE(party.Until([&] { return host.Ask([] { return player_Local != nullptr; }); }));
    party.Tick(62);
    EXPECT_EQ(host.State(), "Game Loop");
    EXPECT_EQ(host.Ask([] { return server_GetHostSlot()->name; }), "Host");
    EXPECT_EQ(host.Ask([](int more) { return player_Local->health + more; }, 1),
              host.Ask([] { return player_Local->health; }) + 1);
}

TEST(Party, AnotherProgramIsAdmitted) {
    Party party;
    GameSettings settings;
    settings.networkconnecttype = NET_ONLINE;   // the screen where both were last: the command line means the network
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .settings = settings});
    PartyMember& guest = party.Join("Vic", {.settings = settings});
    auto isAdmitted = [] { return server_Slots()[1].inUse && server_Slots()[1].connection->state >= JOIN_ADMITTED; };
    ASSERT_TRUE(party.Until([&] { return host.Ask(isAdmitted); })) << host.Log() << guest.Log();
    EXPECT_EQ(host.Ask([] { return server_Slots()[1].name; }), "Vic");
}
