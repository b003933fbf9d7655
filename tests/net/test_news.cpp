// What a match says: how it stands, what has been destroyed, who has won and what comes next, alike to everybody.
#include "game/game.h"
#include "game/text/messages.h"
#include "hud/debug/dbginfo.h"
#include "hud/elements/elements.h"
#include "hud/overlays/panels/panels.h"
#include "net/messages/mission.h"
#include "net/session/send.h"
#include "net/together.h"
#include "server/rules/teams.h"
#include "world/objects/items/itemdef.h"

static std::string ReadScore(PartyMember& member) {
    return member.Ask([] {
        std::string text;
        for (const HudScoreLine& line : hud_GetScoreLines()) text += line.text + "\n";
        return text;
    });
}

static bool HasRead(PartyMember& member, const std::string& line) {
    return member.Ask(
        [](std::string wanted) {
            return std::ranges::any_of(hud_ChatLog.lines, [&](const MessageLine& l) { return l.text == wanted; });
        },
        line);
}

struct ScoreCase {
    const char *mission, *score;
};
class Scores : public Together, public testing::WithParamInterface<ScoreCase> {};

TEST_P(Scores, StayOnTheDisplay) {
    host = &party.Host({.mission = GetParam().mission, .lines = "startdelay 0\nmax_kills 30\nkothlimit 5\n"});
    ASSERT_TRUE(party.Until([&] { return host->Ask([] { return client_State.entered; }); }));
    guest = &party.Join("Vic");
    EXPECT_TRUE(party.Until([&] { return ReadScore(*guest) == GetParam().score; }, 60)) << ReadScore(*guest);
}
INSTANTIATE_TEST_SUITE_P(Kinds, Scores,
                         testing::Values(ScoreCase{"arena_dm.bms", "0/30  Host\n0/30  Vic\n"},
                                         ScoreCase{"arena_tdm.bms", "0/30  Tarnwatch\n0/30  Rebels\n"},
                                         ScoreCase{"arena_koth.bms", " 5:00  Host\n 5:00  Vic\n"},
                                         ScoreCase{"arena_sd.bms", "0/2  Tarnwatch\n0/2  Rebels\n"},
                                         ScoreCase{"arena_aas.bms", "1/3  Tarnwatch\n1/3  Rebels\n"}));

// The regular table comes every five seconds only.
TEST_F(Together, WhoComesAndGoesIsCountedAtOnce) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    auto expectPlayers = [&](int count) {
        party.Tick(70);
        for (PartyMember* viewer : {host, guest}) {
            EXPECT_EQ(viewer->Ask([] { return client_Players.scoreboard.players; }), count) << viewer->Name();
            EXPECT_EQ(viewer->Ask([] { return client_Players.scoreboard.rows.size(); }), count) << viewer->Name();
        }
    };
    for (int round = 0; round < 3; ++round) {
        PartyMember& third = party.Join("Zoe");
        ASSERT_TRUE(party.Until([&] { return IsPlaying(third); }));
        expectPlayers(3);
        party.Remove(&third);
        expectPlayers(2);
    }
}

TEST_F(Together, ADestroyedTargetIsToldAndCounted) {
    ASSERT_NO_FATAL_FAILURE(Begin(/*badLine=*/false, "arena_sd.bms"));
    host->Ask(
        [](DcbHandle by) {
            auto isTarget = [](DCB& object) {
                return object.item && (object.item->attrib & ITEM_SD) && object.team == 1;
            };
            for (int pool : {POOL_MOVING, POOL_STATIC})
                for (int i = 0; i < dcb_GetCount(pool); ++i)
                    if (DCB* target = dcb_GetObject(pool, i); isTarget(*target)) {
                        target->killer = dcb_FromHandle(by);
                        target->health = 0;
                        if (target->on_event) target->on_event(target, EVENT_BLAST, 0);
                        return;
                    }
        },
        guests);
    const char* news = "Vic has destroyed a target of the Tarnwatch: 1 of 2.";
    for (PartyMember* member : {host, guest}) {
        EXPECT_TRUE(party.Until([&] { return HasRead(*member, news); }, 10)) << member->Name();
        EXPECT_TRUE(party.Until([&] { return ReadScore(*member) == "0/2  Tarnwatch\n1/2  Rebels\n"; }, 10));
    }
}

TEST_F(Together, TheNextGameIsNamedAndCountedDownTo) {
    host = &party.Host({.mission = "arena_tdm.bms", .lines = "mission \"arena_koth.bms\"\nreplay 0\nstartdelay 0\n"});
    ASSERT_TRUE(party.Until([&] { return IsPlaying(*host); }));
    guest = &party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsPlaying(*guest); }, 120));
    auto next = [] { return overlay_GetNextGameText(); };
    for (const char* beginning : {"Next: Cove Farm: King of the Hill in 0:4", "That was the last game."}) {
        host->Type("end_game");
        for (PartyMember* member : {host, guest})
            EXPECT_TRUE(party.Until([&] { return member->Ask(next).starts_with(beginning); }, 3)) << member->Ask(next);
        if (*beginning != 'N') break;
        ASSERT_TRUE(party.Until([&] { return IsPlaying(*guest) && guest->Ask(next).empty(); }, 120));
    }
}

// On the results and on the table that follows them.
TEST_F(Together, WhoLedWinsWhenTheHostEndsTheMatch) {
    Begin(/*badLine=*/false, "arena_tdm.bms");
    host->Ask([] { stats_SetCounter(&server_GetTeamRecord(2)->stats, STAT_ENEMY_KILLS, 3); });
    host->Type("end_game");
    for (PartyMember* member : {host, guest}) {
        ASSERT_TRUE(party.Until([&] { return member->Ask([] { return client_State.game_over.time != 0; }); }, 10));
        EXPECT_EQ(member->Ask([] { return overlay_GetResultLines()[0].text; }), "The Rebels win") << member->Name();
    }
}

// Whether time has run out decides it: the guests' clocks are off, and on the hill the host ends it early.
TEST_F(Together, AllReadTheSameReasonForAVictory) {
    Begin(/*badLine=*/true, "arena_tdm.bms");
    host->Ask([] {
        stats_SetCounter(&server_GetTeamRecord(1)->stats, STAT_ENEMY_KILLS, 3);
        game_Session.time_left = 0;
    });
    ASSERT_TRUE(party.Until([&] { return guest->Ask([] { return client_State.game_over.time != 0; }); }, 10));
    auto results = [] {
        std::string text;
        for (const ResultLine& line : overlay_GetResultLines()) text += line.text + "\n";
        return text;
    };
    std::string read = host->Ask(results);
    EXPECT_NE(read.find("led when time ran out"), read.npos) << read;
    EXPECT_EQ(guest->Ask(results), read);
}

// For who looks after a server, and for who writes another one.
TEST_F(Together, TheNetworkPageNamesWhatComesAndWhoIsThere) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    auto page = [] {
        constexpr int NETWORK_PAGE = 13;
        std::string text;
        dbginfo_ShowPage(NETWORK_PAGE);
        for (const DebugLine& line : dbginfo_BuildPage()) text += line.text + "\n";
        dbginfo_ShowPage(0);
        return text;
    };
    std::string guestsPage = guest->Ask(page), hostsPage = host->Ask(page);
    EXPECT_NE(guestsPage.find("10 world update: "), guestsPage.npos) << guestsPage;
    EXPECT_NE(hostsPage.find("Peer \"Vic\": "), hostsPage.npos) << hostsPage;
}

TEST_F(Together, AServerMayMakeAPlayerVanishAndReturn) {
    ASSERT_NO_FATAL_FAILURE(Begin());
    for (bool gone : {true, false}) {
        host->Ask([](bool on) { net_Send(TO_REMOTE_PLAYERS, VanishMessage{on}); }, gone);
        auto isHidden = [] { return (player_Local->flags & DCB_HIDDEN) != 0; };
        EXPECT_TRUE(party.Until([&] { return guest->Ask(isHidden) == gone; }, 3)) << gone;
    }
}
