// Whole programs in an online game: the lobby lists it, looks at who wants to come in, and gives the host commands.
#include "combat/player/player.h"
#include "game/game.h"
#include "game/text/messages.h"
#include "lobby/client.h"
#include "lobby/lobby.h"
#include "menu/frontend.h"
#include "menu/online.h"
#include "net/session/joining/lan.h"
#include "net/session/manager.h"
#include "net/session/quality.h"
#include "net/together.h"
#include "server/senders.h"
#include "server/slots/slots.h"
#include "support/online/service.h"
#include "vexa/text/scramble.h"
#include "world/env/environment.h"

// Runs a host and its guests as programs of their own, with the service working once in each of
// the party's ticks. Begin() brings a host into the lobby's list, and Join() sends a guest to it
// with tickets and a link. The tests then compare what the service has heard with what each
// program says of itself through Ask(), which runs a function inside that program. Such functions
// take what they need as arguments. Nothing happens at once between programs, so results are
// awaited with Until(), and an expected silence is given some ticks before it is checked.
static constexpr char HOST_FILE[] =
    "mission \"arena_dm.bms\"\nstartdelay 0\nnetworkconnecttype 1\ngame_name \"A match\"\n";

// How the service knows the program that it has given this file.
static const std::string TAG = "fqp:harbour", TAG_FILE = VexaScramble::EncodeText(TAG, "H4RBOURT4G");

// Looks for the whole line, not a part of it, in two of the member's logs. The text travels as an
// argument because the search runs in the other program.
static bool HasLine(PartyMember& member, const std::string& text) {
    return member.Ask(
        [](std::string wanted) {
            for (const MessageLog* log : {&hud_SystemLog, &hud_ThirdLog})
                for (const MessageLine& line : log->lines)
                    if (line.text == wanted) return true;
            return false;
        },
        text);
}

class Online : public testing::Test {
protected:
    // Returns when the host plays, is listed and has told the service its PCIDKey. After that,
    // game can be used to make tickets.
    void Begin(bool wantsTickets = false) {
        service.wants_tickets = wantsTickets;
        // Set before the host starts: without the service's ticks the host would wait for the
        // gateway and the lobby in vain.
        party.onTick = [this] { service.Tick(); };
        host = &party.Start("Host", {.arguments = {"/HOST", "host.cfg", "/MANY"},
                                     .files = {{"host.cfg", HOST_FILE}, {"gt.ssc", TAG_FILE}, service.Marker()}});
        ASSERT_TRUE(party.Until([&] { return IsPlaying(*host); }, 120));
        ASSERT_TRUE(party.Until([&] { return service.FindGame("A match") != nullptr; }));
        game = service.FindGame();
        ASSERT_TRUE(party.Until([&] { return game->game.contains("PCIDKey"); }));
    }

    // As from the service's join page.
    PartyMember& Join(const std::string& name, const std::vector<std::pair<std::string, std::string>>& tickets) {
        PartyMember& guest = party.Start(name, {.arguments = {"/MANY"}});
        // Lets the new program run a little before it is asked for anything.
        party.Tick(5);
        for (const auto& [key, value] : tickets)
            guest.Ask([](std::string k, std::string v) { mnu_SetOnlineCookie(k, v); }, key, value);
        // The port is the one from which the host talks to the lobby. Lobby and game share a
        // socket, so the guest finds the game there. Type, link and wish are set in a single
        // Ask().
        guest.Ask(
            [](int port, int appId) {
                cfg_Settings.networkconnecttype = NET_ONLINE;
                lobby_Link = {.address = ADDRESS_SELF, .port = port, .app_id = appId};
                net_JoinTarget = {};
                mainmenu_Wish = WISH_JOIN;
            },
            game->connection->port, std::atoi(game->game["AppId"].c_str()));
        return guest;
    }

    int Slots() {
        return host->Ask(
            [] { return static_cast<int>(std::ranges::count_if(server_Slots(), &ServerPlayerSlot::inUse)); });
    }

    // Declared before party and so destroyed after it, since the party's onTick uses the service.
    TestService service;
    Party party;
    PartyMember* host = nullptr;
    // Belongs to the service. It is of no use once the lobby has stopped and has to be fetched
    // again with FindGame().
    ServiceVisitor* game = nullptr;
};

TEST_F(Online, TheLobbyKnowsWhoPlaysAndHearsOnlyWhatChanges) {
    Begin();
    EXPECT_EQ(game->identity["GateTag"], TAG);
    PartyMember& vic = Join("Vic", service.MakeTickets(game, "Victor", "account-1"));
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }, 120)) << vic.Log();
    EXPECT_EQ(game->game["MissionName"], host->Ask([] { return server_GetMissionTitle(); }));
    ASSERT_TRUE(game->players.contains(1));
    EXPECT_EQ(game->players[1]["PlayerName"], "Victor");   // as the ticket has it
    // The program was started as Vic, but the ticket's name counts, for the guest itself as well
    // as for the lobby.
    EXPECT_EQ(vic.Ask([] { return game_Start.player_name; }), "Victor");
    EXPECT_EQ(game->players[1]["PlayerPCID"], "account-1");

    size_t before = service.heard.size();
    ASSERT_TRUE(party.Until([&] { return service.heard.size() > before; }));   // each half minute a new key
    // Skips the statement's name and reads the number behind it: "ClientHostUpdate 3" gives 3. Ten
    // or fewer means that the host sent changes and not its whole list.
    EXPECT_LE(std::atoi(service.heard.back().c_str() + std::string("ClientHostUpdate ").size()), 10)
        << service.heard.back();
    party.Remove(&vic);
    EXPECT_TRUE(party.Until([&] { return !game->players.contains(1); }));
    EXPECT_GE(service.reports.size(), 2u);
}

TEST_F(Online, ATicketIsShownToTheLobby) {
    Begin(/*wantsTickets=*/true);
    PartyMember& vic = Join("Vic", service.MakeTickets(game, "Victor", "account-1"));
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }, 120)) << vic.Log();

    auto forged = service.MakeTickets(game, "Mallory", "account-2");
    // Everything but the last ticket is as the service made it, so the refusal can only be due to
    // that one.
    forged.back().second = "0000";
    PartyMember& mallory = Join("Mallory", forged);
    ASSERT_TRUE(party.Until([&] { return mallory.Ask([] { return net_Manager.last_disconnect.valid != 0; }); }));
    EXPECT_EQ(mallory.Ask([] { return net_Manager.last_disconnect.secondCode; }), 44);
    EXPECT_EQ(mallory.Ask([] { return net_Manager.last_disconnect.number1; }), 6001);
    // The host and Vic: the guest who was turned away must not keep a slot.
    EXPECT_EQ(Slots(), 2);
}

TEST_F(Online, TheMatchGoesOnWithoutTheLobby) {
    Begin();
    service.StopLobby();
    // The visitor it points to belongs to the lobby that has just stopped.
    game = nullptr;
    auto iconBlinks = [] { return net_Icon.lobby_alpha == 255; };
    ASSERT_TRUE(party.Until([&] { return host->Ask(iconBlinks); }));
    party.Tick(300);
    EXPECT_TRUE(IsPlaying(*host));
    service.StartLobby();
    ASSERT_TRUE(party.Until([&] { return service.FindGame("A match") != nullptr; }));
    game = service.FindGame();
    // The game is listed before its variables arrive, so finding it is not enough to check what
    // the host has told.
    ASSERT_TRUE(party.Until([&] { return !game->players.empty() && game->game.contains("Players"); }));
    EXPECT_EQ(game->setup["ReconnectCounter"], "1");
    EXPECT_TRUE(party.Until([&] { return !host->Ask(iconBlinks); }));
}

// The program has to end while it waits for the gateway, for the lobby, or for the answer to its
// wish to host.
TEST_F(Online, ClosingTheProgramEndsEveryWait) {
    party.onTick = [this] { service.Tick(); };
    // Each step undoes the one before it, so that the next program gets further and is stuck at
    // the next wait. Their order matters.
    const std::function<void()> silences[] = {[this] { service.reply = ""; },
                                              [this] {
                                                  service.reply.reset();
                                                  service.is_found = false;
                                              },
                                              [this] {
                                                  service.is_found = true;
                                                  service.answers = false;
                                              }};
    for (const auto& fallSilent : silences) {
        fallSilent();
        PartyMember& server = party.Start("Host", {.arguments = {"/SERVEONLY", "/HOST", "host.cfg", "/MANY"},
                                                   .files = {{"host.cfg", HOST_FILE}, service.Marker()}});
        party.Tick(62);
        // Shows that the program is still waiting, so that its end below is due to Leave() and not
        // to a wait that gave up.
        EXPECT_FALSE(server.Ended());
        server.Leave();
        party.Tick(20);
        EXPECT_TRUE(server.Ended());
        party.Remove(&server);
    }
}

class HostCommands : public Online {
protected:
    void SetUp() override {
        Begin();
        vic = &Join("Vic", service.MakeTickets(game, "Victor", "account-1"));
        ASSERT_TRUE(party.Until([&] { return IsPlaying(*vic); }, 120)) << vic->Log();
    }
    // On the host, soon.
    template <typename Condition> void Expect(const std::string& command, Condition condition) {
        service.Command(*game, command);
        EXPECT_TRUE(party.Until([&] { return host->Ask(condition); }, 5)) << command;
    }
    PartyMember* vic = nullptr;
};

TEST_F(HostCommands, FindThePlayerByEachOfTheirNames) {
    std::string place = game->players[1]["PlayerIpAndPort"];
    const std::pair<std::string, std::string> selectors[] = {
        {"ByIndex", "1"}, {"ByName", "victor"}, {"ByName", "*01"}, {"ByPCID", "account-1"}, {"ByIpAndPort", place}};
    for (const auto& [selector, argument] : selectors) {
        // Different in each round, such as "ByIndex1", so that a line left from an earlier
        // selector cannot pass for this one.
        std::string text = selector + argument;
        service.Command(*game, "cmdechoplayer" + selector + " " + argument + " \"" + text + "\"");
        EXPECT_TRUE(party.Until([&] { return HasLine(*vic, text); }, 5)) << text;
        EXPECT_FALSE(HasLine(*host, text));
    }
    // None of these names a player: "Vi" is just the start of Victor, and ByHeart is no selector.
    // A command that finds nobody must not fall back on someone else.
    for (const char* nobody :
         {"ByIndex 7", "ByIndex -1", "ByName Vi", "ByPCID none", "ByIpAndPort here", "ByHeart 1", " 1"})
        service.Command(*game, std::string("PuntPlayer") + nobody);
    party.Tick(62);
    EXPECT_TRUE(IsPlaying(*vic));
}

// The order matters: the weapons are tried while the player lives, and the removal comes last
// because it ends the guest's connection.
TEST_F(HostCommands, ActOnThePlayer) {
    service.Command(*game, "TextChatPlayerByIndex 1 \"to you\"");
    EXPECT_TRUE(party.Until([&] { return HasLine(*vic, "to you"); }, 5));
    Expect("ChangeTeamByIndex 1", [] { return server_GetSlot(1)->player->team == 2; });
    Expect("SwapTeamByIndex 1", [] { return server_GetSlot(1)->player->team == 1; });
    auto loaded = [] {
        auto isLoaded = [](const WeaponSlot& slot) { return slot.weapon && slot.loaded; };
        return std::ranges::any_of(server_GetSlot(1)->weapons, isLoaded);
    };
    // Without a loaded weapon to begin with, the check after DisarmPlayer would hold without the
    // command doing anything.
    ASSERT_TRUE(host->Ask(loaded));
    Expect("DisarmPlayerByIndex 1", [] {
        auto isLoaded = [](const WeaponSlot& slot) { return slot.weapon && slot.loaded; };
        return std::ranges::none_of(server_GetSlot(1)->weapons, isLoaded);
    });
    // Reads the guest's own copy of the weapons, so it shows that the change on the host also
    // reaches the player concerned.
    auto hasFullClip = [] {   // as the guest sees it
        auto isLoaded = [](const WeaponSlot& slot) { return slot.weapon && slot.loaded; };
        return std::ranges::any_of(std::span(player_State.slots, WEAPON_SLOTS), isLoaded);
    };
    EXPECT_TRUE(party.Until([&] { return !vic->Ask(hasFullClip); }, 5));
    Expect("ReloadPlayerByIndex 1", loaded);
    EXPECT_TRUE(party.Until([&] { return vic->Ask(hasFullClip); }, 5));
    Expect("KillPlayerByIndex 1", [] { return (server_GetSlot(1)->player->flags & DCB_DEAD) != 0; });
    EXPECT_TRUE(party.Until([&] { return !IsPlaying(*vic); }, 5));
    service.Command(*game, "PuntPlayerByIndex 1");
    ASSERT_TRUE(party.Until([&] { return vic->Ask([] { return net_Manager.last_disconnect.valid != 0; }); }, 20));
    // Not the 44 of a refused ticket: the guest can tell being sent away from not being let in.
    EXPECT_EQ(vic->Ask([] { return net_Manager.last_disconnect.secondCode; }), 39);
}

TEST_F(HostCommands, ActOnTheMatch) {
    service.Command(*game, "TextChatServer \"to all\"");
    EXPECT_TRUE(party.Until([&] { return HasLine(*vic, "to all") && HasLine(*host, "to all"); }, 5));
    // 99 is cut down to at most 240 ticks. The lower limit leaves room for the ticks that pass
    // before the host is asked. A negative value, as below, ends the tremor.
    Expect("Earthquake 99", [] { return envState.tremorTicks > 200 && envState.tremorTicks <= 240; });
    Expect("Earthquake -1", [] { return envState.tremorTicks == 0; });
    // The hour is in the clock's bits from 24 up, so 1830 gives 18. There is no hour 25, and 2500
    // gives 12.
    Expect("TimeOfDay 1830", [] { return envState.clock >> 24 == 18; });
    Expect("TimeOfDay 2500", [] { return envState.clock >> 24 == 12; });
    service.Command(*game, "Lightning");
    // The command goes to the host, but the strike is looked for at the guest, who has to be told
    // of it.
    EXPECT_TRUE(party.Until([&] { return vic->Ask([] { return envState.nearStrikeTicks > 0; }); }, 5));
    service.Command(*game, "SetServerName \"New name\"");
    service.Command(*game, "SetServerMsg \"Come in\"");
    EXPECT_TRUE(
        party.Until([&] { return game->game["ServerName"] == "New name" && game->game["Msg"] == "Come in"; }, 5));
    Expect("GameOver blue", [] { return game_Session.game_over && game_Session.winner == 1; });

    service.Command(*game, "PuntPlayerByIndex 0");   // the game leaves the list, and goes on
    EXPECT_TRUE(party.Until([&] { return !service.FindGame(); }, 5));
    EXPECT_TRUE(host->Ask([] { return net_Manager.hosting; }));
}
