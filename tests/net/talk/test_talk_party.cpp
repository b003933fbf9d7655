// Two programs in one match: what their players say, do to each other and see of it.
#include "combat/player/aim/goals.h"
#include "combat/player/player.h"
#include "core/input/keyboard.h"
#include "game/actions/actions.h"
#include "game/game.h"
#include "game/text/colours.h"
#include "game/text/messages.h"
#include "hud/overlays/tips.h"
#include "input/console/console.h"
#include "input/console/prompt.h"
#include "net/client/client.h"
#include "net/client/fireteams.h"
#include "net/client/players.h"
#include "net/client/talk/calls.h"
#include "net/messages/talk.h"
#include "net/session/manager.h"
#include "platform/system/timer.h"
#include "server/life/respawn.h"
#include "server/rules/gameover.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "support/party/party.h"
#include "support/party/relay.h"
#include "vexa/np/connection.h"
#include "vexa/wire/manager.h"
#include "world/objects/dcb/pools.h"
#include <array>
#include <gtest/gtest.h>

// Runs several game programs as one party and checks that what one player does arrives in the
// others' programs. Ask runs a lambda inside a member's program, so these lambdas capture nothing,
// get what they need as arguments and hand back plain values. Until ticks the whole party until a
// condition holds or its time is up. The fixture waits until both programs list both players; Host
// then has slot 0, Vic slot 1, and the next to join slot 2.
static bool IsIn(PartyMember& member) {
    return member.Ask(
        [] { return player_Local && client_State.entered && client_GetPlayer(0) && client_GetPlayer(1); });
}

// The handler that counts is set in the host's program, so the number must be read through
// host.Ask.
static int linesTogether = 0;   // on the host

static std::string SystemLine(PartyMember& member) {
    return member.Ask([] { return hud_SystemLog.lines[0].text; });
}

class TalkingParty : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(party.Until([this] { return IsIn(host) && IsIn(vic); }));
    }

    // Has to be declared before the two members, which are made from it in the order of
    // declaration.
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms"});
    PartyMember& vic = party.Join("Vic");
};

// The colour tells who else reads it, not whose side has said it.
TEST_F(TalkingParty, BothReadWhatEitherSays) {
    vic.Ask([] { inp_SendChatLine("hello"); });
    EXPECT_TRUE(party.Until([&] { return SystemLine(host) == "Vic: hello"; }, 5));
    EXPECT_TRUE(party.Until([&] { return SystemLine(vic) == "Vic: hello"; }, 5));
    for (PartyMember* reader : {&host, &vic})
        EXPECT_EQ(static_cast<uint32_t>(reader->Ask([] { return hud_SystemLog.lines[0].colour; })), COLOUR_TEAM_1);
    host.Ask([] { inp_SendChatLine("and you"); });
    EXPECT_TRUE(party.Until([&] { return SystemLine(vic) == "Host: and you"; }, 5));
}

// Who types fast is heard a moment later, and where packets are lost the lines behind them come together.
TEST_F(TalkingParty, NoLineIsLostWhetherTypedFastOrOnABadLine) {
    static constexpr int LINES = 40;
    Relay relay(party);
    // The loss is set before Ann joins, so joining may take longer too, and she gets 120 to do it
    // instead of the usual limit.
    relay.loss = 5;
    PartyMember& ann = party.Join("Ann");
    ASSERT_TRUE(party.Until([&] { return IsIn(ann); }, 120));
    host.Ask([] {
        static uint32_t last = 0;   // when one came, milliseconds
        net_Manager.protocol->hostEvents.onMessage = [](VexaNPConnection*, uint8_t id, auto) {
            if (id != TextRequest::ID) return;
            // Compared before the time is renewed. Zero stands for no line yet, so the first one
            // is not counted.
            linesTogether += last && time_TickMs() - last < LINE_PERIOD;
            last = time_TickMs();
        };
    });
    int heard = 0;
    for (int i = 0; i < LINES; ++i) {
        ann.Ask([](int n) { inp_SendChatLine("Line " + std::to_string(n) + "."); }, i);
        if (i % 4) party.Tick(TICKS_PER_SECOND + 2);   // every fourth at once with the next
    }
    // Lines that were held back or lost on the way get this long to arrive before they are
    // counted.
    party.Tick(15 * TICKS_PER_SECOND);
    for (int i = 0; i < LINES; ++i) heard += host.HasRead("Ann: Line " + std::to_string(i) + ".");
    EXPECT_EQ(heard, LINES);
    // Only recorded, since how many come close together depends on which packets are lost.
    RecordProperty("lines that came within a second of another", host.Ask([] { return linesTogether; }));
}

// Shift goes down before L, so that it is already held when L arrives. Both stay down for two
// ticks and then get two ticks to be released.
static void PressShiftL(Party& party, PartyMember& member) {
    for (bool down : {true, false}) {
        member.Ask(
            [](bool isDown) {
                for (uint8_t key : std::array<uint8_t, 2>{KEY_SHIFT, 'L'}) key_OnKey({.code = key, .down = isDown});
            },
            down);
        party.Tick(2);
    }
}

// Their own grenade. Who wants to read only of themselves presses Shift-L.
TEST_F(TalkingParty, EverybodyReadsOfAnAccident) {
    static constexpr int GRENADE = ACTION_WEAPONS + 5;
    PartyMember& late = party.Join("Late");
    ASSERT_TRUE(party.Until([&] { return IsIn(late); }));
    // Brings the start within reach instead of waiting out the whole countdown; the next line
    // waits for it to reach zero.
    host.Ask([] { server_State.start_countdown = 1; });
    ASSERT_TRUE(party.Until([&] { return IsIn(late) && !host.Ask([] { return server_State.start_countdown; }); }));
    PressShiftL(party, late);
    EXPECT_FALSE(late.Ask([] { return game_Session.verbose || game_Session.history_panel; }));
    // Until this has passed, a freshly spawned player would survive the grenade.
    party.Tick(SPAWN_PROTECTION_FRAMES);
    vic.Press(GRENADE);
    party.Tick(2 * TICKS_PER_SECOND);
    // Looks almost straight down, so that the grenade stays at Vic's own feet.
    vic.Ask([] { player_Local->pose.pitch = -80 * ANGLE_DEGREE; });
    vic.Hold(ACTION_FIRE);
    party.Tick(5);
    vic.Hold(ACTION_FIRE, false);
    ASSERT_TRUE(party.Until([&] { return vic.Ask([] { return (player_Local->flags & DCB_DEAD) != 0; }); }, 10));
    party.Tick(5);
    // The accident is told in one of several wordings, so any of the three will do.
    auto reads = [](PartyMember& member) {
        return member.HasRead("Vic had an accident.") || member.HasRead("Vic should read the manual.") ||
               member.HasRead("Vic stood too close.");
    };
    EXPECT_TRUE(reads(vic));
    EXPECT_TRUE(reads(host));
    EXPECT_FALSE(reads(late));
}

// Before it began they could choose anywhere.
TEST_F(TalkingParty, WhoComesIntoAGameThatRunsReadsWhereWeaponsAreChosen) {
    for (bool runs : {false, true}) {
        // A countdown of 60 means that the game has not begun, and 0 that it runs. Only the one
        // who joins in the second case may get the tip.
        host.Ask([](bool begun) { server_State.start_countdown = begun ? 0 : 60; }, runs);
        PartyMember& ann = party.Join(runs ? "Late" : "Early");
        ann.Ask([] { cfg_Settings.enable_gameplaytips = 1; });
        ASSERT_TRUE(party.Until([&] { return IsIn(ann); }));
        party.Tick(20);
        EXPECT_EQ(ann.Ask([] { return mrclippy_Get().tip == GP_ARMORY; }), runs);
    }
}

TEST_F(TalkingParty, AConsoleLineGoesToTheServerAndBack) {
    vic.Type("dirtyupstream 2");   // no server needs to know that one
    // Level 2 shows up as a send loss of 10.
    EXPECT_TRUE(party.Until([&] { return vic.Ask([] { return net_Manager.manager->sendLoss; }) == 10; }, 5));
    vic.Type("kill_list");
    EXPECT_TRUE(party.Until([&] { return vic.Ask([] { return game_Session.kill_list; }); }, 5));
}

TEST_F(TalkingParty, TheScoreboardListsThemAll) {
    EXPECT_TRUE(party.Until([&] { return vic.Ask([] { return client_Players.scoreboard.rows.size(); }) == 2; }, 10));
    EXPECT_EQ(vic.Ask([] { return client_GetPlayer(0)->name; }), "Host");
    EXPECT_EQ(host.Ask([] { return client_GetPlayer(1)->name; }), "Vic");
}

static int CountWaypoints(PartyMember& member) {
    return member.Ask([] {
        // The waypoint list has places without an item, which are free and not counted.
        return static_cast<int>(std::ranges::count_if(dcb_Waypoints(), [](const DCB& w) { return w.item != nullptr; }));
    });
}

TEST_F(TalkingParty, AFireTeamSharesItsLeadersWaypointsAndHearsTheirRadio) {
    // Puts Vic on the host's side, as a fire team does not reach across sides.
    host.Ask([] { server_SetPlayerTeam(server_Slots()[1].player, server_Slots()[0].team); });
    vic.Ask([] { client_SendJoinFireTeam(0); });
    ASSERT_TRUE(party.Until([&] { return host.Ask([] { return client_GetPlayer(1)->leader; }) == 0; }, 5));

    host.Ask([] {   // one of the host's own before it, so that the two programs number them apart
        player_ReceiveWaypoint(0, 0, "Own", player_Local);
        client_SendWaypoint(NOBODY, player_ReceiveWaypoint(5 * FIXED_ONE, 6 * FIXED_ONE, "Here", player_Local));
    });
    ASSERT_TRUE(party.Until([&] { return CountWaypoints(vic) == 1; }, 5));
    // The shared waypoint is the host's second but Vic's only one. Deleting by the host's number
    // alone would miss it in Vic's program.
    host.Ask([] { client_SendWaypointDelete(&dcb_Waypoints()[1]); });
    EXPECT_TRUE(party.Until([&] { return CountWaypoints(vic) == 0; }, 5));
    EXPECT_EQ(CountWaypoints(host), 1);

    vic.Ask([] { client_SendRadio(1); });
    EXPECT_TRUE(party.Until([&] { return SystemLine(host).starts_with("Vic"); }, 5)) << SystemLine(host);
}

// A side hears nothing of the other's fire teams.
TEST_F(TalkingParty, WhoComesBackToASideKnowsItsFireTeams) {
    PartyMember& ann = party.Join("Ann");
    ASSERT_TRUE(party.Until([&] { return IsIn(ann); }));
    auto changeSide = [](int slot, int team) {
        server_SetPlayerTeam(server_Slots()[static_cast<size_t>(slot)].player, team);
    };
    for (int slot : {0, 1, 2}) host.Ask(changeSide, slot, 1);
    auto sees = [&](int leader) {
        return party.Until([&] { return ann.Ask([] { return client_GetPlayer(1)->leader; }) == leader; }, 5);
    };
    vic.Ask([] { client_SendJoinFireTeam(0); });
    ASSERT_TRUE(sees(0));
    // Ann is on the other side while Vic leaves, so she is not told. Unless her return brings the
    // present state, she would go on seeing Vic under leader 0.
    host.Ask(changeSide, 2, 2);
    party.Tick(62);
    // Joining one's own slot is how a fire team is left.
    vic.Ask([] { client_SendJoinFireTeam(client_State.slot); });   // leaves it
    party.Tick(62);
    host.Ask(changeSide, 2, 1);
    EXPECT_TRUE(sees(NOBODY));
}

TEST_F(TalkingParty, TheyTalkOnWhenTheGameIsOver) {
    host.Ask([] { server_GameOver(1); });
    ASSERT_TRUE(party.Until([&] { return vic.Ask([] { return game_Session.game_over; }); }, 5));
    vic.Press(ACTION_CHAT);
    party.Tick(2);
    ASSERT_TRUE(vic.Ask([] { return prompt_IsOpen(); }));
    // Hands the text straight to what the prompt calls when a line is finished, without typing it.
    vic.Ask([] { prompt_Get().done("well played"); });
    EXPECT_TRUE(party.Until([&] { return SystemLine(host) == "Vic: well played"; }, 5)) << SystemLine(host);
}

TEST_F(TalkingParty, TheReportOfTheGameReachesAll) {
    host.Ask([] { server_GameOver(1); });
    auto reported = [](PartyMember& member) {
        return member.Ask([] { return client_Players.report.players.size(); }) == 2;
    };
    EXPECT_TRUE(party.Until([&] { return reported(host) && reported(vic); }, 10));
    // Only the length is compared, because the players may be listed in either order: HostVic and
    // VicHost both have seven letters.
    EXPECT_EQ(
        vic.Ask([] { return client_Players.report.players[0].name + client_Players.report.players[1].name; }).size(),
        std::string("HostVic").size());
}
