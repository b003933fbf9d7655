// The network games, each from joining to game over and into the next one: programs of their own, whose
// players do nothing but what a player can.
#include "combat/player/player.h"
#include "core/text/format.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/gametypes.h"
#include "hud/overlays/panels/panels.h"
#include "input/input.h"
#include "net/client/client.h"
#include "net/client/players.h"
#include "server/slots/slots.h"
#include "support/missions/walkthrough.h"
#include "support/party/party.h"
#include "support/party/relay.h"
#include "world/objects/dcb/pools.h"
#include "world/objects/items/itemdef.h"
#include "world/objects/mission/fader.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <gtest/gtest.h>

// The places' middles.
struct Middle {
    float east, north;
};
static constexpr Middle FARM{105, -80}, SKERRY{-88, -414}, VILLAGE{-33, -21}, MOOR{-235, -35};

struct Order {
    WalkStep step;
    int rest = 0;   // seconds to stay there
};
static Order GoIn(Middle place, float x, float y, int rest = 0) {
    return {{.deed = Deed::GO, .x = place.east + x, .y = place.north + y}, rest};
}
static Order Go(float x, float y, int rest = 0) { return GoIn(FARM, x, y, rest); }
static Order Shoot(int ssn) { return {{.deed = Deed::SHOOT, .number = ssn}}; }
static constexpr Order STAND = {{.deed = Deed::OVER}};

struct Match {
    const char* name;                    // of its mission
    const char* lines;                   // of the host's file
    int seconds;                         // after which it has to be over
    int winner;                          // a side; 0: none
    bool always;                         // not only in long runs
    std::vector<Order> orders[3] = {};   // of the host and the guests
};

void PrintTo(const Match& match, std::ostream* out) { *out << match.name; }

struct Standing {
    bool entered, over, reported;
    int winner, tick;
};
static Standing Look(PartyMember* member) {
    return member->Ask([] {
        bool entered = player_Local && client_State.entered;
        bool reported = !client_Players.report.columns.empty();
        return Standing{entered, game_Session.game_over, reported, game_Session.winner, game_TickCount};
    });
}

// What a member's screen says when it is over: who has won, and everybody's result.
static std::string ReadReport(PartyMember* member) {
    return member->Ask([] {
        const GameOverReport& report = client_Players.report;
        const GameOverResult& over = client_State.game_over;
        std::string text = text_Format("winner %i %i, sides %i %i,", over.winner, report.reason, over.side_results[0],
                                       over.side_results[1]);
        for (int i = 0; i < 2; ++i) text += text_Format(" %s %i", over.names[i].c_str(), over.results[i]);
        for (const GameOverReport::Player& p : report.players)
            text +=
                text_Format("\n%s of %i: %i, %i kills, %i deaths", p.name.c_str(), p.team, p.result, p.kills, p.deaths);
        for (const ResultLine& line : overlay_GetResultLines())
            if (!line.text.starts_with("Time left")) text += "\r" + line.text;
        return text;
    });
}

// What a member does in the next tick; who is dead comes back. True: the step is done.
static bool Act(PartyMember* member, const WalkStep& step) {
    return member->Ask(
        [](WalkStep next) {
            static Walker walker;
            if (!player_Local) return false;
            bool waits = (player_Local->flags & DCB_DEAD) || client_State.choosing_insertion;
            if (!waits) return walker.Act(next);
            if (game_TickCount % 60 == 0) inp_QueueAction(ACTION_RESPAWN);
            return false;
        },
        step);
}

// What everybody has to find as the host has it, also who comes late.
static std::string DescribeWorld(PartyMember* member) {
    return member->Ask([] {
        std::string text;
        auto add = [&text](const char* what, const DCB& object, int value) {
            text += text_Format("%s %i: %i\n", what, dcb_GetIndex(dcb_PoolOf(&object), &object), value);
        };
        for (const StaticDcb& object : dcb_Static()) {
            if (!object.item) continue;
            if (object.item->attrib & ITEM_SPAWN_POINT) add("point", object, object.team);
            if (object.first_fader >= 0) add("door", object, fader_Get(object.first_fader)->state == FADER_OPEN);
        }
        for (const VehicleDcb& object : dcb_Moving()) {
            if (!object.item) continue;
            if (object.flags & DCB_DEAD) add("wreck", object, 1);
            if (gametype_IsFlagItem(object.item->id)) add("flag", object, dcb_GetIndex(POOL_PEOPLE, object.carrier));
        }
        for (const PersonDcb& person : dcb_People())
            if (person.item && person.flags & DCB_DEAD) text += text_Format("%s %i is dead\n", person.name, person.ssn);
        return text;
    });
}

// How the match stands, and what the member has to do in it.
static std::string DescribeMatch(PartyMember* member) {
    return member->Ask([] {
        const ClientScoreboard& board = client_Players.scoreboard;
        std::string text = text_Format("%i players\n", board.players);
        for (const ClientScoreRow& row : board.rows)
            text += text_Format("%s: %i, %i points\n", row.name.c_str(), row.result, row.points);
        for (const ClientTeamScore& team : board.teams)
            text += text_Format("side: %i, hill %i, objectives %i\n", team.result, team.hill, team.objectives);
        return text;
    });
}

class Matches : public testing::TestWithParam<Match> {
protected:
    static constexpr int GUESTS = 2;

    bool All(bool (*is)(const Standing&)) {
        return std::ranges::all_of(party.members, [&](auto& member) { return is(Look(member.get())); });
    }
    // Scores travel every five seconds.
    void ExpectOneView() {
        PartyMember* host = party.members[0].get();
        for (auto& member : party.members) {
            std::string wrong;
            bool same = party.Until(
                [&] {
                    std::string theirs = DescribeMatch(member.get()) + DescribeWorld(member.get());
                    std::string real = DescribeMatch(host) + DescribeWorld(host);
                    wrong = theirs == real ? "" : theirs + "instead of\n" + real;
                    return wrong.empty();
                },
                /*seconds=*/6);
            EXPECT_TRUE(same) << member->Name() << " has\n" << wrong;
            auto clock = [] { return game_Session.time_left / TICKS_PER_SECOND; };
            EXPECT_NEAR(member->Ask(clock), host->Ask(clock), 1) << member->Name();
        }
    }
    void Play(const Match& match) {
        size_t at[3] = {};
        int rests[3] = {};
        for (int tick = 0; tick < match.seconds * 62; ++tick) {
            for (size_t i = 0; i < party.members.size(); ++i) {
                const std::vector<Order>& orders = match.orders[i];
                const Order& order = at[i] < orders.size() ? orders[at[i]] : STAND;
                bool done = Act(party.members[i].get(), order.step) && ++rests[i] > order.rest * 62;
                if (done) rests[i] = 0, ++at[i];
            }
            party.Tick();
            if (tick % 62 == 0 && All([](const Standing& s) { return s.over; })) return;
            if (tick % (20 * 62) == 0) ExpectOneView();
        }
        ADD_FAILURE() << "it goes on, with the host at step " << at[0] << " and the guests at " << at[1] << ", "
                      << at[2];
    }
    // From joining into the next game.
    void PlayToTheNext(const Match& match) {
        for (int i = 0; i < GUESTS; ++i) {   // one by one, which decides their sides
            party.Join("Guest" + std::to_string(i));
            ASSERT_TRUE(party.Until([&] { return All([](const Standing& s) { return s.entered; }); }, 120));
        }
        party.Tick(62);   // they learn of each other
        Play(match);
        // The report is fetched in pieces, which may get lost.
        ASSERT_TRUE(party.Until([&] { return All([](const Standing& s) { return s.reported; }); }, 40));
        std::string report = ReadReport(party.members[0].get());
        EXPECT_EQ(std::ranges::count(report, '\n'), 1 + GUESTS) << report;
        for (auto& member : party.members) {
            EXPECT_EQ(Look(member.get()).winner, match.winner) << member->Name();
            EXPECT_EQ(ReadReport(member.get()), report) << member->Name();
        }
        ASSERT_TRUE(party.Until([&] { return All([](const Standing& s) { return s.entered && !s.over; }); }, 120));
        EXPECT_EQ(party.members[0]->State(), "Game Loop");
    }
    Party party;
};

static PartyHost HostOf(const Match& match) {
    return {.mission = std::string(match.name) + ".bms",
            .lines = std::string("startdelay 1\nrespawn_time 1\n") + match.lines};
}

TEST_P(Matches, EndByTheirOwnRuleAndBeginAgain) {
    const Match& match = GetParam();
    if (!match.always && !std::getenv("TARNWATCH_LONG")) GTEST_SKIP() << "only with TARNWATCH_LONG=1";
    party.Host(HostOf(match));
    PlayToTheNext(match);
}

// Where a person or a moving thing is, in metres.
struct Place {
    int handle;
    float x, y, z;
    bool operator==(const Place&) const = default;
};
static std::vector<Place> ListPlaces(PartyMember* member) {
    std::string text = member->Ask([] {
        ByteWriter list;
        auto add = [&list](const DCB& object) {
            if (!object.item || (object.flags & DCB_HIDDEN)) return;
            Place place = {dcb_HandleOf(&object), math_ToFloat(object.pose.position.x),
                           math_ToFloat(object.pose.position.y), math_ToFloat(object.pose.position.z)};
            list.Put(&place, sizeof place);
        };
        for (const PersonDcb& person : dcb_People()) add(person);
        for (const VehicleDcb& thing : dcb_Moving()) add(thing);
        return std::string(list.Data().begin(), list.Data().end());
    });
    std::vector<Place> places(text.size() / sizeof(Place));
    std::memcpy(places.data(), text.data(), text.size());
    return places;
}

// Datagrams are lost, doubled and late, but nobody leaves, and once they rest all see the same.
TEST_P(Matches, PassOverABadLine) {
    const Match& match = GetParam();
    if (!std::getenv("TARNWATCH_LONG")) GTEST_SKIP() << "only with TARNWATCH_LONG=1";
    party.Host(HostOf(match));
    Relay relay(party);
    ASSERT_NO_FATAL_FAILURE(PlayToTheNext(match));
    party.Tick(62 * 4);
    std::vector<Place> before = ListPlaces(party.members[0].get());
    party.Tick(62 * 2);
    std::vector<Place> after = ListPlaces(party.members[0].get());
    std::erase_if(after, [&](const Place& place) { return std::ranges::find(before, place) == before.end(); });
    EXPECT_GE(after.size(), party.members.size());
    for (auto& member : party.members) {
        std::vector<Place> seen = ListPlaces(member.get());
        for (const Place& real : after) {
            auto found = std::ranges::find(seen, real.handle, &Place::handle);
            ASSERT_NE(found, seen.end()) << member->Name() << " does not see " << real.handle;
            EXPECT_LT(std::hypot(found->x - real.x, found->y - real.y, found->z - real.z), 0.25f)
                << member->Name() << " sees " << real.handle;
        }
    }
}

struct LateCase {
    const char* mission;
    std::vector<Order> orders;   // of the host
    const char* shows;           // what is not so from the start; things go by their place in the pool
};
void PrintTo(const LateCase& late, std::ostream* out) { *out << late.mission; }

class LateJoiner : public testing::TestWithParam<LateCase> {};

TEST_P(LateJoiner, SeesTheWorldAsTheHostDoes) {
    const LateCase& late = GetParam();
    Party party;
    PartyMember& host = party.Host({.mission = late.mission, .lines = "startdelay 1\n"});
    PartyMember* guest = &party.Join("Early");
    ASSERT_TRUE(party.Until([&] { return Look(&host).entered && Look(guest).entered; }));
    size_t at = 0;
    int rest = 0;
    auto obey = [&] {
        if (Act(&host, late.orders[at].step) && ++rest > late.orders[at].rest * 62) ++at, rest = 0;
        return at == late.orders.size();
    };
    ASSERT_TRUE(party.Until(obey, /*seconds=*/200));
    guest = &party.Join("Late");
    ASSERT_TRUE(party.Until([&] { return Look(guest).entered; }));
    party.Tick(2 * 62);
    std::string world = DescribeWorld(&host);
    EXPECT_NE(world.find(late.shows), world.npos) << world;
    for (auto& member : party.members) EXPECT_EQ(DescribeWorld(member.get()), world) << member->Name();
}

static const LateCase LATE_CASES[] = {
    {"arena_ctf.bms", {Shoot(-2), Go(54.5, 0), Go(-18.3f, 15.7f)}, "Early 0 is dead"},
    {"arena_coop.bms", {Shoot(40)}, "40 is dead"},
    {"arena_aas.bms", {Go(0, -9, 90)}, "point 1: 1"},
    {"arena_sd.bms", {Shoot(810)}, "wreck 18"},
};
INSTANTIATE_TEST_SUITE_P(Arena, LateJoiner, testing::ValuesIn(LATE_CASES));

static const Match MATCHES[] = {
    {"arena_dm", "max_kills 2\n", 300, 0, true, {{Shoot(-2), Shoot(-3), Shoot(-2)}}},
    {"arena_tdm", "max_kills 2\n", 300, 1, false, {{Shoot(-2), Go(-20, -8, 10), Shoot(-2)}}},
    {"arena_ctf",
     "",
     300,
     1,
     true,
     {{Go(45, 0), Go(56, 0), Go(-56, 0), Go(45, 2.2f), Go(56, 2.2f), Go(-56, 0), Go(45, -2.2f), Go(56, -2.2f),
       Go(-56, 0)}}},
    {"arena_fb", "max_score 1\n", 120, 1, false, {{Go(1.5, 9), Go(-54, 0)}}},
    {"arena_fm", "max_score 1\n", 120, 0, false, {{Go(1.5, 9), Go(-54, 0)}}},
    {"arena_koth", "kothlimit 1\n", 100, 0, false, {{Go(-5, -5, 40), Go(-20, -8), Go(-5, -5)}}},   // all time counts
    {"arena_tkoth", "kothlimit 1\n", 150, 1, false, {{Go(-5, -5)}}},
    {"arena_sd", "", 200, 1, false, {{Shoot(810), Shoot(811)}}},
    {"arena_ad", "", 200, 1, false, {{Shoot(20), Shoot(21), Shoot(22)}}},
    {"arena_aas", "", 300, 1, true, {{Go(0, -9, 90), Go(33, -5, 90)}}},
    {"arena_cac", "", 300, 1, false, {{Go(0, -9, 90), Go(33, -5, 90)}}},
    {"arena_coop",
     "",
     300,
     1,
     false,
     {{Shoot(40), Shoot(41), Shoot(42), Shoot(43), Shoot(44), Shoot(45), Shoot(46), Shoot(47)}}},
    {"arena_dm", "time_limit 1\n", 80, 0, false, {}},

    {"skerry_tkoth", "kothlimit 1\n", 120, 1, true, {{GoIn(SKERRY, -2, 1)}}},
    {"skerry_dm", "max_kills 2\n", 200, 0, false, {{Shoot(-2), Shoot(-3), Shoot(-2)}}},
    {"skerry_tdm", "max_kills 2\n", 200, 1, false, {{Shoot(-2), GoIn(SKERRY, -2, 1, 10), Shoot(-2)}}},
    {"skerry_koth", "kothlimit 1\n", 100, 0, false, {{GoIn(SKERRY, -2, 1)}}},
    {"skerry_fb", "max_score 1\n", 90, 1, false, {{GoIn(SKERRY, -3, 2), GoIn(SKERRY, 0, -27)}}},
    {"skerry_fm", "max_score 1\n", 90, 0, false, {{GoIn(SKERRY, -3, 2), GoIn(SKERRY, 0, -27)}}},

    {"village_ad", "", 200, 1, true, {{Shoot(21), Shoot(20), Shoot(22)}}},
    {"village_dm", "max_kills 2\n", 300, 0, false, {{Shoot(-2), Shoot(-3), Shoot(-2)}}},
    {"village_tkoth", "kothlimit 1\n", 150, 1, false, {{GoIn(VILLAGE, -4, 2)}}},
    {"village_ctf",
     "",
     500,
     1,
     false,
     {{GoIn(VILLAGE, 65, -15), GoIn(VILLAGE, -59.5f, -39), GoIn(VILLAGE, 65, -17), GoIn(VILLAGE, 57.5f, -15),
       GoIn(VILLAGE, -59.5f, -39), GoIn(VILLAGE, 64.5f, -19), GoIn(VILLAGE, 57, -17), GoIn(VILLAGE, -59.5f, -39)}}},
    {"village_coop",
     "",
     700,
     1,
     false,
     {{GoIn(VILLAGE, -59, -43, 180), Shoot(40), Shoot(41), Shoot(42), Shoot(43), Shoot(44), Shoot(45), Shoot(46),
       Shoot(50), Shoot(51), Shoot(47), Shoot(48), Shoot(49)}}},

    {"moor_sd", "", 200, 1, true, {{Shoot(811), Shoot(810)}}},
    {"moor_tdm", "max_kills 2\n", 400, 1, false, {{Shoot(-2), GoIn(MOOR, 0, 0, 10), Shoot(-2)}}},
    {"moor_ctf",
     "",
     700,
     1,
     false,
     {{GoIn(MOOR, 97, -3.5f), GoIn(MOOR, -97, 3.5f), GoIn(MOOR, 97, -1.3f), GoIn(MOOR, -97, 3.5f),
       GoIn(MOOR, 97, -5.7f), GoIn(MOOR, -97, 3.5f)}}},
    {"moor_aas", "", 400, 1, false, {{GoIn(MOOR, -2, 2, 90), GoIn(MOOR, 62, 3, 90)}}},
    {"moor_cac", "", 400, 1, false, {{GoIn(MOOR, -2, 2, 90), GoIn(MOOR, 62, 3, 90)}}},
};
INSTANTIATE_TEST_SUITE_P(Arena, Matches, testing::ValuesIn(MATCHES), [](const auto& match) {
    return std::string(match.param.name) + (match.param.orders[0].empty() ? "_by_time" : "");
});

// What a guest does counts as much.
static const Match GUESTS_MATCHES[] = {
    {"arena_dm", "max_kills 2\n", 300, 0, false, {{}, {Shoot(-1), Shoot(-3), Shoot(-1)}}},
    {"arena_ctf",
     "",
     400,
     2,
     false,
     {{},
      {Go(-45, 0), Go(-56, 0), Go(45, 0), Go(56, 0), Go(-45, 2.2f), Go(-56, 2.2f), Go(45, 0), Go(56, 0), Go(-45, -2.2f),
       Go(-56, -2.2f), Go(45, 0), Go(56, 0)}}},
    {"arena_koth", "kothlimit 1\n", 150, 0, false, {{}, {Go(-5, -5)}}},
};
INSTANTIATE_TEST_SUITE_P(ByAGuest, Matches, testing::ValuesIn(GUESTS_MATCHES),
                         [](const auto& match) { return std::string(match.param.name); });
