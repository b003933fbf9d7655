// An operator at work beside the players: whole programs, and a client that shares no code with them.
#include "combat/rules/score/gameinfo.h"
#include "combat/weapons/availability.h"
#include "game/game.h"
#include "game/role.h"
#include "input/console/console.h"
#include "server/admin/console/console.h"
#include "server/cycle.h"
#include "server/slots/slots.h"
#include "support/party/party.h"
#include "support/peers/remoteclient.h"
#include "world/objects/dcb/persondcb.h"
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <gtest/gtest.h>

// Works a host through the text lines of its admin console and checks in each player's program
// what came of it. An Operator logs in over a RemoteClient of its own, and Ask sends one line and
// gives back the last answer while the party keeps running, since the host can answer only as long
// as it runs. An answer tells what the host took in; the guests hear of it later, so their state
// is polled with Until. The party must outlive the Operator, and its first member has to be the
// host.
class Operator {
public:
    // The client is built with the port that Open returns, so the console listens before anybody
    // connects. Login waits until there is a key, and its answer is waited for here, so that it is
    // not taken for the answer to the first Ask.
    explicit Operator(Party* party) : party_(party), client_(Open(*party->members[0])) {
        Wait([&] { return !client_.key.empty(); });
        client_.Login("anna", "word");
        Wait([&] { return !client_.answers.empty(); });
    }
    // Old answers are cleared before the line goes out, so what is returned came after it. If
    // nothing comes within five seconds, or the line is closed, the result is empty and a
    // comparison with the expected text fails.
    std::string Ask(const std::string& line) {
        client_.answers.clear();
        client_.SendText(line);
        Wait([&] { return !client_.answers.empty(); });
        return client_.answers.empty() ? "" : client_.answers.back();
    }

private:
    static int Open(PartyMember& host) {
        return host.Ask([] {
            // The stream is a temporary that closes at the semicolon, so the file is complete when
            // LoadConfig reads it. Port 0 leaves the choice to the system, which is why the port
            // has to be asked for afterwards.
            std::ofstream("admin.cfg") << "ip_restrict = 127.0.0.1\nanna word FFFFFFFF\n";
            admin_Console.LoadConfig("admin.cfg");
            admin_Console.Listen(0);
            return admin_Console.Port();
        });
    }
    // Reads the client in every round, as its answers would not arrive otherwise. A closed line
    // ends the wait early and counts as done, so callers look at the answers and not at the
    // result.
    bool Wait(const std::function<bool()>& done) {
        return party_->Until(
            [&] {
                client_.Read();
                return done() || client_.Closed();
            },
            /*seconds=*/5);
    }
    Party* party_;
    RemoteClient client_;
};

static bool IsInGame(PartyMember& member) {
    return member.Ask([] { return player_Local && !(player_Local->flags & DCB_HIDDEN) && !game_Session.game_over; });
}

TEST(Operator, PlayersSeeWhatIsDone) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n"});
    PartyMember& guest = party.Join("Vic");
    ASSERT_TRUE(party.Until([&] { return IsInGame(host) && IsInGame(guest); }));
    Operator anna(&party);

    RemoteClient anybody(host.Ask([] { return admin_Console.Port(); }));
    anybody.SendText("QUERY");
    // Waits for the end of the line and not for the first answer, so that the count of one below
    // covers all that was sent to a client that never logged in.
    party.Until([&] { return anybody.Read(), anybody.Closed(); }, 5);
    ASSERT_EQ(anybody.answers.size(), 1u);
    EXPECT_NE(anybody.answers[0].find("CURRENT # PLAYERS: 2\r\n"), std::string::npos) << anybody.answers[0];
    EXPECT_NE(anybody.answers[0].find("\nVic             \t 1\t"), std::string::npos) << anybody.answers[0];

    EXPECT_EQ(anna.Ask("PLAYER KILL 1"), "OK - Player Killed.");
    EXPECT_TRUE(party.Until([&] { return guest.Ask([] { return (player_Local->flags & DCB_DEAD) != 0; }); }, 5));
    EXPECT_EQ(anna.Ask("CHAT SEND Be nice"), "OK - Chat sent.");
    EXPECT_TRUE(party.Until([&] { return guest.HasRead("Be nice"); }, 5));
    guest.Ask([] { inp_SendChatLine("Who is that?"); });
    // The guest's line needs time to reach the host, so the operator asks again in each round
    // until it is there.
    EXPECT_TRUE(
        party.Until([&] { return anna.Ask("CHAT GET").find("Vic: Who is that?\r\n") != std::string::npos; }, 5));
    EXPECT_EQ(anna.Ask("WEAPON SET 5 NEVER"), "OK - Weapon availbility changed.");
    EXPECT_TRUE(party.Until([&] { return guest.Ask([] { return game_WeaponAvailability[5] == 0; }); }, 5));
    anna.Ask("SET GameTime 3");
    // The division drops the fraction: anything from two minutes to just under three gives 2, so
    // three minutes read as 2 once the first tick is gone.
    EXPECT_TRUE(
        party.Until([&] { return guest.Ask([] { return game_Session.time_left / TICKS_PER_MINUTE; }) == 2; }, 5));

    for (const char* change : {"SET KillLimit 7", "SET Tracers 0"})
        EXPECT_EQ(anna.Ask(change), "OK - Setting Changed.") << change;
    // Captures nothing, like the other lambdas that are run in a member's program. The rule is
    // looked up as well as the setting, because the list could be out of date when game_Match is
    // right.
    auto hasNewRules = [] {
        const EndCondition* limit = gameinfo_GetFlagRule(&game_Info, 0);   // what the information page lists
        return game_Match.max_kills == 7 && (game_Match.mpattrib & RULE_NO_TRACERS) && limit && limit->value == 7;
    };
    EXPECT_TRUE(party.Until([&] { return guest.Ask(hasNewRules); }, 5));
    EXPECT_EQ(guest.Ask([] { return game_Session.time_left / TICKS_PER_MINUTE; }), 2) << "their clock goes on";

    EXPECT_EQ(anna.Ask("SET VotePercent inf"), "ERROR - Value Not Readable.");
    EXPECT_EQ(anna.Ask("SET ServerPassword sesame"), "OK - Setting Changed.");
    PartyMember& stranger = party.Join("Max");
    stranger.ExpectEnd();
    PartyMember& friendly = party.Join("Ann", {.arguments = {"/PASSWORD", "sesame"}});
    EXPECT_TRUE(party.Until([&] { return IsInGame(friendly); }));
    EXPECT_TRUE(party.Until([&] { return friendly.Ask(hasNewRules); }, 5)) << "who comes later has them, too";
    // Asked only after Ann, who joined later and with the password, is in the game, so Max has had
    // at least as much time.
    EXPECT_FALSE(IsInGame(stranger));

    EXPECT_EQ(anna.Ask("CMD ban_player 99"), "ERROR - There is no player 99 to ban.");
    EXPECT_EQ(anna.Ask("PLAYER PUNT 1"), "OK - Player punted.");
    EXPECT_TRUE(party.Until([&] { return guest.State() != "Game Loop"; }, 10));
    // Host and Ann are left: Vic was punted and Max never got in. The host is polled separately,
    // as it may notice the leaving later than the guest.
    EXPECT_TRUE(party.Until([&] { return host.Ask([] { return server_CountConnectedSlots(); }) == 2; }, 10));
}

// What comes after a game on a host, with a player who stays on.
TEST(Operator, TheCycleGoesOnWithEverybodyInIt) {
    Party party;
    PartyMember& host = party.Host({.mission = "arena_dm.bms", .lines = "mission \"arena_tdm\"\nstartdelay 0\n"});
    PartyMember& guest = party.Join("Vic");
    Operator anna(&party);
    auto plays = [&](const char* mission) {
        return party.Until(
            [&] {
                auto file = [] { return game_Start.mission_file; };
                return host.Ask(file) == mission && guest.Ask(file) == mission && IsInGame(host) && IsInGame(guest);
            },
            /*seconds=*/120);
    };
    // Waits until the host is out of the old game. Where the same mission follows, plays would
    // otherwise be true at once, for the game that is just ending.
    auto next = [&] {
        EXPECT_EQ(anna.Ask("MISSION CYCLE"), "OK - Server is cycling...");
        return party.Until([&] { return !IsInGame(host); }, 20);
    };
    auto team = [] { return int{player_Local->team}; };
    ASSERT_TRUE(plays("arena_dm.bms"));
    // The last number is the place in the list: arena_ctf goes behind the two missions that are
    // there, and arena_tdm goes to place 0, from where it is removed again. The 1 given with it
    // survives as the (2x) that the list shows at the older arena_tdm entry.
    EXPECT_EQ(anna.Ask("MISSION ADD arena_ctf 0 2 ONESHOT"), "OK - Entry Added\n");
    EXPECT_EQ(anna.Ask("MISSION ADD arena_tdm.bms 1 0"), "OK - Entry Added\n");
    EXPECT_EQ(anna.Ask("MISSION REMOVE 0"), "OK - Mission Removed.");   // its mark stays with the mission
    ASSERT_TRUE(next() && plays("arena_tdm.bms"));
    int hosts = host.Ask(team), guests = guest.Ask(team);
    // Sides are 1 and 2, so a sum of 3 means one player on each. The second half must then show
    // the two numbers exchanged.
    EXPECT_EQ(hosts + guests, 3);
    ASSERT_TRUE(next() && plays("arena_tdm.bms"));
    EXPECT_EQ(anna.Ask("MISSION LIST"), "0: arena_dm.bms - () () () <> <>\n"
                                        "1: arena_tdm.bms - (2x) (IS FLIPPED) () <CURRENT MISSION> <>\n"
                                        "2: arena_ctf.bms - () () (ONE_SHOT) <> <>\n");
    EXPECT_EQ(host.Ask(team), guests);
    EXPECT_EQ(guest.Ask(team), hosts);
    ASSERT_TRUE(next() && plays("arena_ctf.bms"));
    guests = guest.Ask(team);
    party.Tick(TICKS_PER_SECOND);   // who has just come hears nothing yet
    EXPECT_EQ(anna.Ask("PLAYER SWAPTEAM 1"), "OK - Player Swapped.");
    EXPECT_TRUE(party.Until([&] { return guest.Ask(team) == 3 - guests; }, 5));
    EXPECT_TRUE(
        party.Until([&] { return host.HasRead("Vic has joined the ") && guest.HasRead("Vic has joined the "); }, 5));
    ASSERT_TRUE(next() && plays("arena_dm.bms"));
    // Three entries less arena_ctf, which was added as ONESHOT and has been played.
    EXPECT_EQ(host.Ask([] { return server_MissionCycle().entries.size(); }), 2u);

    party.Tick(TICKS_PER_SECOND);   // the guest has been told where to begin
    auto height = [] { return player_Local->pose.position.z / FIXED_ONE; };
    int ground = guest.Ask(height);
    EXPECT_EQ(anna.Ask("PETERRABBIT FLING 1"), "OK - Hippity Hoppity");
    // Polled, because the height is only reached for a moment of the flight.
    EXPECT_TRUE(party.Until([&] { return guest.Ask(height) > ground + 50; }, 5));
}

// The cycle runs round twice while the operator changes it, and loses nobody. With TARNWATCH_LONG=1 the server is full.
TEST(Operator, AFullServerStaysFullThroughTheCycle) {
    // Only whether the variable is set counts; its value is not read.
    bool isLong = std::getenv("TARNWATCH_LONG");
    int guests = isLong ? 64 : 2;
    Party party;
    PartyMember& server =
        party.Host({.mission = "arena_tdm.bms",
                    .lines = "mission \"arena_ctf\"\nstartdelay 0\nmpmaxplayers " + std::to_string(guests) + "\n",
                    .arguments = {"/SERVEONLY"}});
    Operator anna(&party);
    EXPECT_EQ(anna.Ask("MISSION ADD arena_tdm.bms 1 2"), "OK - Entry Added\n");   // the one that is there, too
    EXPECT_EQ(anna.Ask("MISSION REMOVE 2"), "OK - Mission Removed.");
    EXPECT_EQ(anna.Ask("MISSION ADD arena_koth.bms 0 1 ONESHOT"), "OK - Entry Added\n");
    for (int i = 0; i < guests; ++i) party.Join("Guest" + std::to_string(i));

    auto plays = [&](const std::string& mission) {
        return party.Until(
            [&] {
                return std::ranges::all_of(party.members, [&](auto& member) {
                    bool there = member->Ask([] { return game_Start.mission_file; }) == mission;
                    // The server runs with /SERVEONLY, so it has to have the mission but is not
                    // asked for a player in the game.
                    return there && (member.get() == &server || IsInGame(*member));
                });
            },
            /*seconds=*/300);
    };
    // One digit for each player slot in slot order, such as "12", so two games can be compared
    // player by player as long as all keep their slots.
    auto teams = [&] {
        return server.Ask([] {
            std::string text;
            for (const ServerPlayerSlot& slot : server_Slots())
                if (server_IsPlayerSlot(slot)) text += static_cast<char>('0' + slot.team);
            return text;
        });
    };
    ASSERT_TRUE(plays("arena_tdm.bms"));
    PartyMember& oneMore = party.Join("One more");
    ASSERT_TRUE(party.Until([&] { return oneMore.State() == "MainMenu"; }, 60));
    EXPECT_NE(oneMore.Log().find("The server is full."), std::string::npos) << oneMore.Log();
    // Has to go before the next plays, which waits for every member of the party and would wait in
    // vain for one at the main menu.
    party.Remove(&oneMore);

    // Each row starts in the mission of the row before, the first in arena_tdm. That one is played
    // twice for its two halves; arena_koth drops out after one game, so adding arena_dm at 0 makes
    // the list dm, tdm, ctf. SETNEXT 0 then skips ctf, and REMOVE 1 takes out tdm, so that ctf
    // follows dm.
    struct {
        const char* change;   // before it ends
        const char* then;
    } games[] = {{"", "arena_tdm.bms"},
                 {"", "arena_koth.bms"},
                 {"", "arena_ctf.bms"},
                 {"MISSION ADD arena_dm.bms 0 0", "arena_dm.bms"},
                 {"", "arena_tdm.bms"},
                 {"", "arena_tdm.bms"},
                 {"MISSION SETNEXT 0", "arena_dm.bms"},
                 {"MISSION REMOVE 1", "arena_ctf.bms"},
                 {"", "arena_dm.bms"}};
    int before = 0;
    for (const auto& [change, then] : games) {
        for (int second = 0; second < 10; ++second) {
            for (auto& member : party.members) member->Wander();
            party.Tick(TICKS_PER_SECOND);
        }
        std::string sides = teams();
        // Taken before the cycle moves on, like the sides: the same mission again means a second
        // half.
        bool again = server.Ask([] { return game_Start.mission_file; }) == then;
        bool changed = !*change || anna.Ask(change).starts_with("OK - ");
        EXPECT_TRUE(changed) << change;
        EXPECT_EQ(anna.Ask("MISSION CYCLE"), "OK - Server is cycling...");
        ASSERT_TRUE(party.Until([&] { return !IsInGame(*party.members[1]); }, 20));
        ASSERT_TRUE(plays(then)) << then << "\n" << anna.Ask("MISSION LIST");
        if (again) {
            // Turns '1' into '2' and '2' into '1', so "12" becomes "21".
            for (char& team : sides) team = static_cast<char>('1' + '2' - team);
            EXPECT_EQ(teams(), sides);
        }
        EXPECT_EQ(server.Ask([] { return server_CountConnectedSlots(); }), guests);
        int memory = server.MemoryMB();
        if (isLong) std::printf("%s: the server has %d MB\n", then, memory);
        // Measured once, in the first arena_dm game. The last row ends in the same mission, so the
        // final comparison is between equal games, with 16 MB of room.
        if (!before && std::string_view(then) == "arena_dm.bms") before = memory;
    }
    EXPECT_LE(server.MemoryMB(), before + 16);
}
