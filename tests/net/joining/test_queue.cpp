// The join queue: a server without a free place keeps whoever comes, as long as others may still watch.
#include "combat/player/player.h"
#include "game/text/messages.h"
#include "net/client/admission.h"
#include "net/client/client.h"
#include "net/session/peers.h"
#include "support/party/party.h"
#include <gtest/gtest.h>

static bool HasEntered(PartyMember& member) {
    return member.Ask([] { return player_Local && client_State.entered; });
}

static std::string LastLines(PartyMember& member) {
    return member.Ask([] {
        std::string text;
        for (const auto& line : hud_SystemLog.lines) text += line.text + "\n";
        return text;
    });
}

TEST(JoinQueue, WhoWaitedIsToldSoAndTheOthersAreNot) {
    Party party;
    PartyMember& host =
        party.Host({.mission = "arena_dm.bms", .lines = "startdelay 1\nmpmaxplayers 2\nmpnumspectatorsmax 2\n"});
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return HasEntered(host) && HasEntered(vic); }));
    PartyMember& ann = party.Join("Ann");
    party.Tick(20 * 62);
    EXPECT_EQ(ann.State(), "PreMenu");
    EXPECT_NE(ann.Log().find("You are next."), std::string::npos) << ann.Log();
    EXPECT_EQ(LastLines(vic).find("waited"), std::string::npos) << LastLines(vic);

    party.Remove(&vic);
    ASSERT_TRUE(party.Until([&] { return HasEntered(ann); }));
    party.Tick(62);
    EXPECT_NE(LastLines(ann).find("You have waited"), std::string::npos) << LastLines(ann);
}

// Also if somebody connected before them and was slower to answer.
TEST(JoinQueue, WhoIsNextComesNext) {
    Party party;
    PartyMember& host =
        party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\nmpmaxplayers 2\nmpnumspectatorsmax 2\n"});
    PartyMember& vic = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return HasEntered(host) && HasEntered(vic); }));
    PartyMember &ann = party.Join("Ann"), &bob = party.Join("Bob");
    auto place = [](PartyMember& member) { return member.Ask([] { return int{client_Admission.place}; }); };
    ASSERT_TRUE(party.Until([&] { return place(ann) + place(bob) == 3; }));
    host.Ask([] {
        NetworkConnection &last = net_Peers().back(), &before = *std::prev(net_Peers().end(), 2);
        if (before.queue_number < last.queue_number) std::swap(before.queue_number, last.queue_number);
    });
    party.Tick(2 * 62);
    PartyMember &next = place(ann) == 1 ? ann : bob, &other = place(ann) == 1 ? bob : ann;
    party.Remove(&vic);
    EXPECT_TRUE(party.Until([&] { return HasEntered(next); }));
    EXPECT_EQ(other.State(), "PreMenu");
}
