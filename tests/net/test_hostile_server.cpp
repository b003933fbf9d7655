// A server that sends rubbish: every message, cut, random and huge. The client plays on, or leaves as after any lost
// game.
#include "combat/player/player.h"
#include "net/client/client.h"
#include "net/session/send.h"
#include "support/party.h"
#include <gtest/gtest.h>
#include <random>

// To everybody but the host's own player. Half of the bytes are small, so that slots, handles and counts name
// something.
static void SendRubbish(uint32_t seed, int count) {
    static constexpr size_t LENGTHS[] = {0, 1, 2, 4, 9, 24, 60, 200, 1000, 4096};
    std::mt19937 random(seed);
    for (int i = 0; i < count; ++i) {
        Bytes body(LENGTHS[random() % std::size(LENGTHS)]);
        for (uint8_t& byte : body) byte = static_cast<uint8_t>(random() % 2 ? random() : random() % 4);
        net_SendToSelected({TARGET_EVERY_PEER | TARGET_NOT_LOCAL}, static_cast<uint8_t>(random() % 140), DELIVER_ONCE,
                           body);
    }
}

TEST(HostileServer, SendsRubbishAndItsClientLivesOn) {
    constexpr int SECONDS = 10, EACH_TICK = 8;
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms"});
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return vic.Ask([] { return player_Local && client_State.entered; }); }));
    for (int tick = 0; tick < SECONDS * 62; ++tick) {
        host.Ask([](int seed) { SendRubbish(static_cast<uint32_t>(seed), EACH_TICK); }, tick);
        party.Tick();
    }
    ASSERT_FALSE(vic.Ended());
    EXPECT_FALSE(vic.State().empty());
    EXPECT_EQ(host.State(), "Game Loop");
}
