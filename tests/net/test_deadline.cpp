// A guest's line is dead for a minute, as when a router starts again. What the host has said meanwhile comes soon
// after, though the host limits what it sends again.
#include "game/role.h"
#include "net/client/client.h"
#include "net/session/peers.h"
#include "support/party/relay.h"
#include "vexa/np/connection.h"
#include <gtest/gtest.h>

// Ten a second: many times as much as in a lively game.
static constexpr auto SPEAK = [] {
    static constexpr uint8_t UNKNOWN = 255;
    for (const NetworkConnection& peer : net_Peers())
        if (!peer.IsLocal()) peer.np->SendMessage(UNKNOWN, Bytes(200));
};

static int Unheard(PartyMember& host) {
    return host.Ask([] { return net_Peers().back().np->QueueLength(); });
}

TEST(DeadLine, WhatWasSaidMeanwhileComesSoon) {
    static constexpr int MESSAGES = 600, TICKS_EACH = 6, USUAL = 20;
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms", .lines = "startdelay 0\n"});
    Relay relay(party);
    PartyMember& vic = party.Join("Vic");
    auto plays = [&] { return vic.Ask([] { return player_Local && client_State.entered; }); };
    ASSERT_TRUE(party.Until(plays, 90));
    relay.loss = 100;
    for (int i = 0; i < MESSAGES; ++i) {
        host.Ask(SPEAK);
        party.Tick(TICKS_EACH);
    }
    ASSERT_GE(Unheard(host), MESSAGES);
    relay.loss = 10;
    EXPECT_TRUE(party.Until([&] { return Unheard(host) < USUAL; }, 40));
    EXPECT_TRUE(plays());
}
