// Whole programs in an online game: the lobby lists it, looks at who wants to come in, and gives the host commands.
#include "game/game.h"
#include "lobby/client.h"
#include "lobby/lobby.h"
#include "menu/frontend.h"
#include "menu/online.h"
#include "net/session/lan.h"
#include "net/session/manager.h"
#include "net/session/quality.h"
#include "net/together.h"
#include "server/senders.h"
#include "server/slots/slots.h"
#include "support/service.h"
#include "world/env/environment.h"

class Online : public testing::Test {
protected:
    void Begin(bool wantsTickets = false) {
        service.wants_tickets = wantsTickets;
        party.onTick = [this] { service.Tick(); };
        std::string lines = "mission \"arena_dm.bms\"\nstartdelay 0\nnetworkconnecttype 1\ngame_name \"A match\"\n";
        host = &party.Start(
            "Host", {.arguments = {"/HOST", "host.cfg", "/MANY"}, .files = {{"host.cfg", lines}, service.Marker()}});
        ASSERT_TRUE(party.Until([&] { return IsPlaying(*host); }, 120));
        ASSERT_TRUE(party.Until([&] { return service.FindGame("A match") != nullptr; }));
        game = service.FindGame();
        ASSERT_TRUE(party.Until([&] { return game->game.contains("PCIDKey"); }));
    }

    // As from the service's join page.
    PartyMember& Join(const std::string& name, const std::vector<std::pair<std::string, std::string>>& tickets) {
        PartyMember& guest = party.Start(name, {.arguments = {"/MANY"}});
        party.Tick(5);
        for (const auto& [key, value] : tickets)
            guest.Ask([](std::string k, std::string v) { mnu_SetOnlineCookie(k, v); }, key, value);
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

    TestService service;
    Party party;
    PartyMember* host = nullptr;
    ServiceVisitor* game = nullptr;
};

TEST_F(Online, TheLobbyKnowsWhoPlaysAndHearsOnlyWhatChanges) {
    Begin();
    PartyMember& vic = Join("Vic", service.MakeTickets(game, "Victor", "account-1"));
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }, 120)) << vic.Log();
    EXPECT_EQ(game->game["MissionName"], host->Ask([] { return server_GetMissionTitle(); }));
    ASSERT_TRUE(game->players.contains(1));
    EXPECT_EQ(game->players[1]["PlayerName"], "Victor");   // as the ticket has it
    EXPECT_EQ(game->players[1]["PlayerPCID"], "account-1");

    size_t before = service.heard.size();
    ASSERT_TRUE(party.Until([&] { return service.heard.size() > before; }));   // each half minute a new key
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
    forged.back().second = "0000";
    PartyMember& mallory = Join("Mallory", forged);
    ASSERT_TRUE(party.Until([&] { return mallory.Ask([] { return net_Manager.last_disconnect.valid != 0; }); }));
    EXPECT_EQ(mallory.Ask([] { return net_Manager.last_disconnect.secondCode; }), 44);
    EXPECT_EQ(mallory.Ask([] { return net_Manager.last_disconnect.number1; }), 6001);
    EXPECT_EQ(Slots(), 2);
}

TEST_F(Online, TheMatchGoesOnWithoutTheLobby) {
    Begin();
    service.StopLobby();
    game = nullptr;
    auto iconBlinks = [] { return net_Icon.lobby_alpha == 255; };
    ASSERT_TRUE(party.Until([&] { return host->Ask(iconBlinks); }));
    party.Tick(300);
    EXPECT_TRUE(IsPlaying(*host));
    service.StartLobby();
    ASSERT_TRUE(party.Until([&] { return service.FindGame("A match") != nullptr; }));
    game = service.FindGame();
    ASSERT_TRUE(party.Until([&] { return !game->players.empty() && game->game.contains("Players"); }));
    EXPECT_EQ(game->setup["ReconnectCounter"], "1");
    EXPECT_TRUE(party.Until([&] { return !host->Ask(iconBlinks); }));
}
