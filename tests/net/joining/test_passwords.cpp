// A game's password and those of its sides. A guest has one to give.
#include "game/game.h"
#include "net/client/fireteams.h"
#include "net/session/joining/lan.h"
#include "net/session/session.h"
#include "net/together.h"
#include "server/admin/commands.h"
#include "server/rules/teams.h"
#include "server/server.h"
#include "server/slots/admission.h"
#include "server/slots/slots.h"

static constexpr int REFUSED = -1, WATCHES = 0;

// The side that they play on.
static int Join(Party& party, const char* name, const char* password, bool watches = false) {
    PartyMember& guest = party.Join(name, {.arguments = {"/PASSWORD", password}});
    if (watches) guest.Ask([] { net_JoinTarget.only_watches = true; });
    auto hasEntered = [&] { return guest.Ask([] { return client_State.entered; }); };
    EXPECT_TRUE(party.Until([&] { return hasEntered() || guest.State() == "MainMenu"; })) << guest.Log();
    if (!hasEntered()) return REFUSED;
    party.Tick(TICKS_PER_SECOND);   // the world update says who watches
    return guest.Ask([] { return client_State.spectator ? WATCHES : int{player_Local->team}; });
}

TEST(Passwords, TheGamesOpensTheSideThatHasNone) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_tdm.bms",
                                    .lines = "startdelay 0\nmpnumspectatorsmax 2\nmphostgamepassword \"open\"\n"
                                             "mphostsidepassworda \"blue\"\n",
                                    .arguments = {"/SERVEONLY"}});
    EXPECT_TRUE(host.Ask([] { return (net_ComputeServerFlags() & SERVER_PASSWORD) != 0; }));   // the lists show it
    EXPECT_EQ(Join(party, "Vic", "open"), 2);
    EXPECT_EQ(Join(party, "Ann", "OPEN"), 2) << "a password decides more than the balance";
    EXPECT_EQ(Join(party, "Bob", "blue"), 1);
    EXPECT_EQ(Join(party, "Eve", "guess"), REFUSED);
    EXPECT_EQ(Join(party, "Max", "guess", /*watches=*/true), REFUSED);
    EXPECT_EQ(Join(party, "Kim", "open", /*watches=*/true), WATCHES);

    std::string log = host.Log();
    EXPECT_NE(log.find("Eve(127.0.0.1) may not come in: \"The password is wrong.\""), log.npos) << log;

    // Nor does anything lead past it later.
    PartyMember& vic = *party.members[1];
    vic.Ask([] { client_SendTeamChange(); });
    EXPECT_TRUE(party.Until([&] { return vic.HasRead("the other one has a password"); }, 5));
    host.Ask([] {
        game_Match.autobalance = 1;
        server_BalanceSides();
    });
    EXPECT_EQ(host.Ask([] { return int{server_GetSlot(1)->team}; }), 2);
}

// Who has set all three alike wants one, and even sides.
TEST(Passwords, ThreeThatAreAlikeFillBothSides) {
    Party party;
    party.Host(
        {.mission = "arena_tdm.bms",
         .lines = "startdelay 0\nmphostgamepassword \"x\"\nmphostsidepassworda \"x\"\nmphostsidepasswordb \"x\"\n",
         .arguments = {"/SERVEONLY"}});
    EXPECT_EQ(Join(party, "Vic", "x") + Join(party, "Ann", "x"), 3);
}

TEST(Passwords, TheHostGivesEachPlayerTheirOwn) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n", .arguments = {"/SERVEONLY"}});
    uint32_t seed = host.Ask([] { return server_State.player_password_seed = 0x51AC73D; });
    std::string ofVic = server_PlayerPassword(seed, "Vic");
    EXPECT_EQ(ofVic.size(), 8u);
    EXPECT_EQ(Join(party, "Eve", ofVic.c_str()), REFUSED);
    EXPECT_NE(Join(party, "Vic", ofVic.c_str()), REFUSED);
    host.Ask([] { server_State.player_password_seed = 0; });
    EXPECT_NE(Join(party, "Ann", "any"), REFUSED);
}
