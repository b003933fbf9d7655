// A full server: programs that join, run about and shoot, through a game over and into the next game. With
// TARNWATCH_LONG=1 there are 63 of them for ten minutes, else a few for one.
#include "game/role.h"
#include "net/client/client.h"
#include "net/session/peers.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "support/party/party.h"
#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>

static bool HasEntered(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered; });
}

// Of all guests, for what the host has sent because of their requests.
static int HighestDebt(PartyMember& host) {
    return host.Ask([] {
        int64_t most = 0;
        for (const NetworkConnection& peer : net_Peers())
            if (!peer.IsLocal()) most = std::max(most, peer.requests.debt);
        return static_cast<int>(most);
    });
}

TEST(Crowd, NobodyIsLostThroughAGameOverAndARestart) {
    bool isLong = std::getenv("TARNWATCH_LONG");
    int guests = isLong ? 63 : 5, minutes = isLong ? 10 : 1;
    Party party;
    PartyMember& host =
        party.Host({.mission = "arena_dm.bms",
                    .lines = "startdelay 1\nrespawn_time 1\nmax_kills 0\nmpmaxplayers " + std::to_string(guests + 1) +
                             "\ntime_limit " + std::to_string(isLong ? 8 : 1) + "\n"});
    int debt = 0;
    party.onTick = [&] { debt = std::max(debt, HighestDebt(host)); };
    for (int i = 0; i < guests; ++i) party.Join("Guest" + std::to_string(i));
    auto allEntered = [&] {
        return std::ranges::all_of(party.members, [](auto& member) { return HasEntered(*member); });
    };
    ASSERT_TRUE(party.Until(allEntered, 120));

    PartyMember& oneMore = party.Join("One more");
    ASSERT_TRUE(party.Until([&] { return oneMore.State() == "MainMenu"; }, 60));
    EXPECT_NE(oneMore.Log().find("The server is full."), std::string::npos) << oneMore.Log();
    party.Remove(&oneMore);

    int before = 0;
    for (int second = 0; second < minutes * 60 + 30 && !HasFailure(); ++second) {
        for (auto& member : party.members) member->Wander();
        party.Tick(62);
        if (second == 60) before = host.MemoryMB();
    }
    ASSERT_TRUE(party.Until(allEntered, 60));
    EXPECT_EQ(host.Ask([] { return server_CountConnectedSlots(); }), guests + 1);
    EXPECT_EQ(host.Ask([] { return server_State.games_ended; }), 1);
    EXPECT_LE(host.MemoryMB(), before + 16);
    EXPECT_LT(debt, 16000) << "who plays must never wait at the gate";
    party.onTick = {};
}
