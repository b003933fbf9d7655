// What the server keeps of itself, and tells the online service: times, log, reports and the announcement.
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "game/game.h"
#include "lobby/lobby.h"
#include "net/client/client.h"
#include "net/session/manager.h"
#include "net/session/peers.h"
#include "net/session/session.h"
#include "platform/socket.h"
#include "server/admin/advertise.h"
#include "server/rules/gameover.h"
#include "server/server.h"
#include "server/slots/slots.h"
#include "server/stats/records.h"
#include "server/stats/reports.h"
#include "server/stats/serverlog.h"
#include "support/host.h"
#include "support/party/party.h"
#include "vexa/service/ping.h"
#include "vexa/text/address.h"
#include "vexa/wire/manager.h"
#include "world/world.h"
#include <algorithm>
#include <chrono>
#include <thread>

static std::string ReadServerLog() {
    server_FlushLog();
    Bytes data;
    file_ReadDiskAll("_svrlog.txt", &data);
    return {data.begin(), data.end()};
}

// A stranger who knocks without end, also under others' addresses, fills neither the disk nor the screen; and who is
// refused beside a single one is still told of.
TEST(ServerLog, TellsOfThoseWhoAreRefusedButNotOfEachTime) {
    constexpr uint32_t STRANGER = 0x0100000A;
    server_EnableLog(true);
    server_LogRefusal(STRANGER, "Eve\nPlayer Vic", "The password is wrong.");
    for (int i = 0; i < 1000; ++i) server_LogRefusal(STRANGER, "Eve", "The password is wrong.");
    server_LogRefusal(STRANGER + 1, "", "The server is full.");
    std::string log = ReadServerLog();
    EXPECT_TRUE(log.starts_with("Eve?Player Vic(10.0.0.1) may not come in: \"The password is wrong.\" - ")) << log;
    EXPECT_NE(log.find("\n11.0.0.1 may not come in: \"The server is full.\" Before, 1000 more were refused. - "),
              log.npos)
        << log;
    EXPECT_EQ(std::ranges::count(log, '\n'), 2);
    for (uint32_t forged = 0; forged < 10000; ++forged) server_LogRefusal(forged, "Eve", "The password is wrong.");
    EXPECT_LE(std::ranges::count(ReadServerLog(), '\n'), 60);
    server_EnableLog(false);
}

TEST(ServerStatistics, CountACycleAndACompletion) {
    StatsTimes times;
    for (StatsState state :
         {STATS_LOADING, STATS_WAITING, STATS_PLAYING, STATS_GAME_OVER, STATS_GAME_OVER, STATS_LOADING, STATS_PLAYING})
        stats_SetSlotState(&times, state);
    EXPECT_EQ(times.completions, 1);
    EXPECT_EQ(times.cycles, 1);
}

TEST(ServerLog, WritesTwentyLinesAtOnceAndTheRestWhenItEnds) {
    auto lines = [] {
        Bytes data;
        file_ReadDiskAll("_svrlog.txt", &data);
        return std::ranges::count(data, '\n');
    };
    server_EnableLog(true);
    server_Log(std::string(600, 'x'));
    for (int i = 2; i < 20; ++i) server_Log("line");
    EXPECT_EQ(lines(), 0);
    server_Log("line 20");
    EXPECT_EQ(lines(), 20);
    Bytes data;
    file_ReadDiskAll("_svrlog.txt", &data);
    EXPECT_EQ(std::ranges::count(data, 'x'), 511);
    server_Log("line 21");
    server_FlushLog();
    EXPECT_EQ(lines(), 21);
    server_EnableLog(false);
    server_Log("unheard");
    server_FlushLog();
    EXPECT_FALSE(file_Exists("_svrlog.txt"));
}

// Empty: nothing comes. What other programs still send to this port's last owner does not count.
static std::string ReceiveFrom(int socket, int sender) {
    char buffer[65536];
    uint32_t address;
    int port, length = SOCKET_NOTHING;
    for (int i = 0; i < 200 && length < 0; ++i) {
        length = udp_Receive(socket, &address, &port, buffer, sizeof buffer);
        if (length >= 0 && port != sender) length = SOCKET_NOTHING;
        if (length < 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return {buffer, static_cast<size_t>(std::max(length, 0))};
}

static std::string Unscrambled(std::string text) {
    txtscr_Descramble(text.data(), static_cast<int>(text.size()), KEY_STATISTICS);
    return text;
}

// An online game whose gateway names this test as the place for reports and announcements.
class OnlineHost : public WorldTest {
protected:
    void SetUp() override {
        WorldTest::SetUp();
        cfg_Settings.mpipaddressstring = "127.0.0.1";
        int port = 0;
        uint32_t address = 0;
        ASSERT_TRUE(socket_GetBound(socket, &address, &port));
        lobby_Gate = {.lobby_name = "Harbour \"one\"",
                      .post_address = ADDRESS_SELF,
                      .post_port = port,
                      .statistics_label = "L1",
                      .statistics_address = ADDRESS_SELF,
                      .statistics_port = port};
        net_SetGameType(NET_ONLINE);
        ASSERT_EQ(net_SetSocketMode(SOCKET_HOST), 0);
    }
    ~OnlineHost() override {
        socket_Close(&socket);
        lobby_Gate = {};
        lobby_HostVars.Clear();
        lobby_PlayerVars.Clear();
        cfg_Settings = {};
    }

    std::string Receive() { return ReceiveFrom(socket, net_Manager.manager->Socket()->BoundPort()); }
    std::string ReceiveReport() { return Unscrambled(Receive()); }

    TestHost host{2};
    int socket = udp_Open(ADDRESS_SELF, 0);
};

TEST_F(OnlineHost, ReportsItsServerAndALanGameDoesNot) {
    game_Start.game_type = 0;   // "DM"
    cfg_Settings.mpmaxplayers = 8;
    stats_ResetRecord(&stats_Server);
    stats_Server.country_code = "XY";
    stats_Server.spent[STATS_PLAYING] = 61999;
    stats_Server.completions = 2;
    net_SetGameType(NET_LAN);
    stats_SendServerReport();
    net_SetGameType(NET_ONLINE);
    stats_SendServerReport();
    EXPECT_EQ(ReceiveReport(),
              "METPROTOCOL 1\r\nBLOCK \"SERVER\"\r\n\tLABEL \"L1\"\r\n\tLOBBY \"Harbour 'one'\"\r\n"
              "\tGAMETYPE \"DM\"\r\n\tRUNNING 0\r\n\tLOADINGMISSION 0\r\n\tWAITINGTOBEGIN 0\r\n"
              "\tPLAYING 61\r\n\tGAMEOVERSTATS 0\r\n\tNUMMISSIONCOMPLETES 2\r\n\tNUMCYCLES 0\r\n"
              "\tGCC \"XY\"\r\n\tGV \"V1.7.1.9\"\r\n\tMAXPLAYERS 8\r\n\tMOSTPLAYERS 1\r\nENDBLOCK\r\n");
    EXPECT_EQ(Receive(), "");
}

TEST_F(OnlineHost, ReportsAPlayerAfterTheMissionThatTheyPlayed) {
    lobby_Gate.extended_metrics = 1;
    NetworkConnection peer;
    peer.info = {.version_text = "1.0",
                 .country_code = "AB",
                 .country = "Aland",
                 .language = "Old\nTongue",
                 .time_zone_bias = -60,
                 .pc_id = "PC7"};
    ServerPlayerSlot slot;
    slot.inUse = true;
    slot.connection = &peer;
    stats_Mission.mission_file = "arena_dm.bms";
    stats_SendPlayerMissionReport(slot);   // who has not been in it
    slot.state = SLOT_AFTER_GAME;
    stats_SendPlayerMissionReport(slot);
    std::string report = ReceiveReport();
    EXPECT_NE(report.find("BLOCK \"PLAYERMISSION\"\r\n"), report.npos) << report;
    EXPECT_NE(report.find("\tMISSIONFILENAME \"arena_dm.bms\"\r\n\tPCC \"AB\"\r\n"), report.npos) << report;
    EXPECT_NE(report.find("\tPCOUNTRYNAME \"Aland\"\r\n\tPLANG \"Old?Tongue\"\r\n\tPTZB -60\r\nENDBLOCK\r\n"),
              report.npos)
        << report;
    EXPECT_EQ(Receive(), "");
    slot.connection = nullptr;
}

TEST_F(OnlineHost, ReportsPingsTheShortestFirst) {
    lobby_Gate.statistics_ping = 1;
    stats_SendPingReport();   // there are none
    for (auto [address, ms] : {std::pair{0x0500000Au, 42u}, {0x0600000Au, 7u}}) {
        VexaPingEntry* entry = net_GetPingManager()->AddTarget(VexaNet::AddrToText(address), 0);
        entry->address = address;
        entry->roundTrip = ms;
        entry->state = VexaPingEntry::ANSWERED;
    }
    stats_SendPingReport();
    std::string report = ReceiveReport();
    EXPECT_TRUE(report.ends_with("\tENTRY\r\n\t\tBIP1 10\r\n\t\tBIP2 0\r\n\t\tBIP3 0\r\n\t\tBIP4 6\r\n\t\tMS 7\r\n"
                                 "\tENDENTRY\r\n\tENTRY\r\n\t\tBIP1 10\r\n\t\tBIP2 0\r\n\t\tBIP3 0\r\n\t\tBIP4 5\r\n"
                                 "\t\tMS 42\r\n\tENDENTRY\r\nENDBLOCK\r\n"))
        << report;
}

TEST_F(OnlineHost, AnnouncesItselfInOneLine) {
    net_Manager.session.name = "A = fine? game";
    game_Session.time_left = 7440;
    server_PublishInfo();
    std::string line = Receive();
    EXPECT_TRUE(line.starts_with("Harbour \"one\"  HostKey = --- LobbyName = Harbour+\"one\" ")) << line;
    for (const char* part : {" ServerName = A+++fine++game ", " Players = 1 ", " MaxPlayers = 2 ", " TimeLeft = 2 ",
                             " Ver1 = 3 Ver2 = 2345"})
        EXPECT_NE(line.find(part), line.npos) << part << line;
    std::string name;
    lobby_HostVars.Get(0, "ServerName", &name);
    EXPECT_EQ(name, "A = fine? game");
    EXPECT_TRUE(server_RepublishInfo());
    EXPECT_NE(Receive().find(" p="), line.npos);
}

// What the online service hears of two missions, of the player who was there, and of the end.
TEST(Reports, TellOfARunningServer) {
    int announcements = udp_Open(ADDRESS_SELF, 0), reports = udp_Open(ADDRESS_SELF, 0);
    auto portOf = [](int socket) {
        uint32_t address;
        int port = 0;
        return socket_GetBound(socket, &address, &port) ? port : 0;
    };
    Party party;
    PartyMember& server =
        party.Host({.mission = "arena_dm.bms", .lines = "startdelay 0\n", .arguments = {"/SERVEONLY"}});
    PartyMember& vic = party.Join("Vic");
    auto plays = [&] {
        return party.Until(
            [&] { return vic.Ask([] { return game_ExitReason == 0 && player_Local && client_State.entered; }); });
    };
    ASSERT_TRUE(plays());
    // The service is not there: the test stands for it once the players have come.
    server.Ask(
        [](int announcementPort, int reportPort) {
            lobby_Gate = {.lobby_name = "Harbour",
                          .post_address = ADDRESS_SELF,
                          .post_port = announcementPort,
                          .statistics_label = "L1",
                          .statistics_address = ADDRESS_SELF,
                          .statistics_port = reportPort};
        },
        portOf(announcements), portOf(reports));
    auto next = [&](int seconds) {
        party.Tick(seconds * TICKS_PER_SECOND);
        server.Ask([] {
            server_GameOver(/*winner=*/0);
            server_State.end_countdown = TICKS_PER_SECOND;
        });
        party.Tick(2 * TICKS_PER_SECOND);
        EXPECT_TRUE(plays());
    };
    next(1);
    EXPECT_EQ(ReceiveFrom(reports, party.port) + ReceiveFrom(announcements, party.port),
              "");   // it is a game of the LAN

    server.Ask([] {
        net_Manager.game_type = NET_ONLINE;
        server_State.has_reported = false;
    });
    next(30);
    next(5);
    server.Ask([] { stats_Server.country_code = "XY"; });
    server.Leave();
    party.Tick(2 * TICKS_PER_SECOND);

    std::string blocks;
    std::vector<int> played;
    for (std::string report; report = Unscrambled(ReceiveFrom(reports, party.port)), !report.empty();) {
        EXPECT_TRUE(report.starts_with("METPROTOCOL 1\r\nBLOCK \"") && report.ends_with("\r\nENDBLOCK\r\n")) << report;
        std::string block = report.substr(22, report.find('"', 22) - 22);
        blocks += block + ' ';
        bool namesCountry = block != "PLAYER" || report.find("\tGCC \"XY\"\r\n") != report.npos;
        EXPECT_TRUE(namesCountry) << report;
        if (block == "PLAYERMISSION") played.push_back(std::atoi(report.c_str() + report.find("\tPLAYING ") + 9));
    }
    EXPECT_EQ(blocks, "SERVERMISSION PLAYERMISSION ID SERVERMISSION PLAYERMISSION PLAYER SERVER ");
    ASSERT_EQ(played.size(), 2u);
    EXPECT_NEAR(played[0], 30, 8);
    EXPECT_NEAR(played[1], 5, 4);   // each mission by itself
    std::string line = ReceiveFrom(announcements, party.port);
    EXPECT_TRUE(line.starts_with("Harbour  HostKey = --- LobbyName = Harbour ")) << line;
    EXPECT_NE(line.find(" Players = 1 MaxPlayers = "), line.npos) << line;
    for (int socket : {announcements, reports}) socket_Close(&socket);
}
