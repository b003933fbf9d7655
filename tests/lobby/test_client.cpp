// The lobby client against the service's stand-in: what it learns, what it says, and how it takes a refusal.
#include "core/input/keyboard.h"
#include "core/text/format.h"
#include "game/game.h"
#include "lobby/client.h"
#include "lobby/errors.h"
#include "lobby/online.h"
#include "lobby/statements.h"
#include "menu/core/gamemenu.h"
#include "menu/online.h"
#include "net/client/admission.h"
#include "net/client/handlers/handlers.h"
#include "net/messages/mission.h"
#include "net/messages/players.h"
#include "vexa/np/enumerator.h"
#include "vexa/text/address.h"
#include "world/env/environment.h"

// --- The gateway

static std::string Vars(std::initializer_list<const char*> lines) {
    std::string text;
    // Each entry becomes a whole line of a reply: "POSTIPPORT 99" turns into "VAR POSTIPPORT 99"
    // with CR and LF behind it.
    for (const char* line : lines) text += std::string("VAR ") + line + "\r\n";
    return text;
}

// One reply mixes good lines with lines that must not disturb them: a remark, an empty line,
// lower-case names, a VAR without a value and a CONST. A port that is no number, "x1", is read as
// 0 and does not fail the query.
TEST_F(LobbyTest, ReadsWhatTheGatewaySays) {
    service.reply = "// hello\r\n\r\nvar lobbyname Main\r\nVAR TWOWORDS\r\nCONST METEXT 1\r\n" +
                    Vars({"POSTIPADDRESS 127.0.0.9", "POSTIPPORT 99", "METIPADDRESS 127.0.0.1", "METIPPORT x1",
                          "GLSVSSRIMS 500", "STARTUPURL \"http://here/?v=[ver1]&d=[DOMAINNAME]&t=[GT]\""});
    // Seventeen lobbies are offered and sixteen are kept. The last one kept ends in :16, so the
    // list is filled from the front and the surplus is dropped.
    for (int i = 1; i <= 17; ++i) *service.reply += "VAR UDPSKYHARBOR 127.0.0.1:" + std::to_string(i) + "\r\n";
    ASSERT_EQ(QZUClientManager::RunGateQuery(), 0);
    EXPECT_TRUE(QZUClientManager::HasGateInfo());
    EXPECT_EQ(lobby_Gate.lobby_name, "Main");
    EXPECT_EQ(VexaNet::AddrToText(lobby_Gate.post_address), "127.0.0.9");
    EXPECT_EQ(lobby_Gate.post_port, 99);
    EXPECT_EQ(lobby_Gate.statistics_port, 0);
    EXPECT_EQ(lobby_Gate.character_interval, 500);
    EXPECT_EQ(lobby_Gate.start_url, "http://here/?v=3&d=???&t=fqp:test");
    EXPECT_EQ(lobby_Gate.udp_lobbies.size(), 16u);
    EXPECT_EQ(lobby_Gate.udp_lobbies.back(), "127.0.0.1:16");

    service.reply = "";   // asked once, it is not asked again
    // The cookie is emptied first, so that the text found in it at the end can only have come from
    // StartGateQuery(). The empty reply set above would end a real query in GATE_FAILED, so
    // GATE_DONE shows that the first answer still holds.
    mnu_SetOnlineCookie("MyInstalledExpBits", "");
    EXPECT_EQ(QZUClientManager::StartGateQuery(), 0);
    EXPECT_EQ(lobby_GateManager.state, GATE_DONE);
    EXPECT_NE(mnu_GetOnlineCookie("MyInstalledExpBits"), "");   // new menus have to hear it, too
}

TEST_F(LobbyTest, LooksUpTheStatisticsHostBesideTheGame) {
    for (const auto& [host, address] : {std::pair("localhost", "127.0.0.1"), std::pair("nobody.invalid", "0.0.0.0")}) {
        // A finished query is not repeated, so the second round would otherwise check the answer
        // of the first.
        ForgetGateway();
        service.reply = Vars({"POSTIPADDRESS 127.0.0.9", "POSTIPPORT 99", "METIPPORT 9", "METLABEL x"}) +
                        "VAR METIPADDRESS " + host + "\r\n";
        ASSERT_EQ(QZUClientManager::RunGateQuery(), 0);
        EXPECT_EQ(VexaNet::AddrToText(lobby_Gate.statistics_address), address);
    }
}

// Silence and a useless answer end in different states with different texts. ForgetGateway() is
// not called between the rows: a failed query, unlike a finished one, must not stand in the way of
// the next.
TEST_F(LobbyTest, TellsABadGatewayFromASilentOneAndAsksAgain) {
    struct Row {
        std::string reply;
        GateState state;
        const char* key;
    };
    // In order: no answer, a lobby name without a value, a missing port, and an address that is
    // none. The last three did get an answer, so they are GATE_BAD_REPLY.
    const Row rows[] = {
        {"", GATE_FAILED, "QZEC16"},
        {"// nothing\r\nVAR LOBBYNAME\r\n", GATE_BAD_REPLY, "QZEC25"},
        {Vars({"LOBBYNAME Main", "POSTIPADDRESS 127.0.0.1"}), GATE_BAD_REPLY, "QZEC25"},
        {Vars({"LOBBYNAME Main", "POSTIPADDRESS here", "POSTIPPORT 9"}), GATE_BAD_REPLY, "QZEC25"},
    };
    for (const Row& row : rows) {
        service.reply = row.reply;
        uint32_t start = time_TickMs();
        EXPECT_EQ(QZUClientManager::RunGateQuery(), -1) << row.reply;
        EXPECT_EQ(lobby_GateManager.state, row.state) << row.reply;
        EXPECT_EQ(lobby_GateErrorKey(lobby_GateManager.state, /*started=*/true), row.key);
        // This is the game's time, which moves only when something sleeps. The limit is ten
        // seconds with a tenth to spare.
        EXPECT_LE(time_TickMs() - start, 10100u);
        EXPECT_FALSE(QZUClientManager::HasGateInfo());
    }
    // Without a reply of the test's own the service gives its usual one. Connect() has to succeed
    // from the failed state that the last row left behind.
    service.reply.reset();
    EXPECT_EQ(Connect(), 0);
}

// A bad reply has two texts: QZEC15 here, and QZEC25 when started is true, as in the test above.
// The connection codes checked here follow 25 minus the code, so -1 gives 26, -11 gives 36 and -23
// gives 48. The exception is -24, which gives 17 and not 49.
TEST(LobbyErrors, HaveTheKeysOfTheirTexts) {
    EXPECT_EQ(lobby_GateErrorKey(GATE_NO_HOST, /*started=*/false), "QZEC19");
    EXPECT_EQ(lobby_GateErrorKey(GATE_WORKER_FAILED, /*started=*/false), "QZEC24");
    EXPECT_EQ(lobby_GateErrorKey(GATE_BAD_REPLY, /*started=*/false), "QZEC15");
    EXPECT_EQ(lobby_ConnectErrorKey(-1), "QZEC26");
    EXPECT_EQ(lobby_ConnectErrorKey(-11), "QZEC36");
    EXPECT_EQ(lobby_ConnectErrorKey(-23), "QZEC48");
    EXPECT_EQ(lobby_ConnectErrorKey(-24), "QZEC17");
    EXPECT_STREQ(QZUClientManager::MsgCodeName(3004), "QZUSERVERMSGCODE_APPIDSDONOTMATCH");
    EXPECT_STREQ(QZUClientManager::MsgCodeName(5000), "QZUSERVERMSGCODE_UNKNOWNERROR");
}

TEST(LobbyErrors, EachTellsThePlayerWhatToDo) {
    Bytes source = test_ReadSource("text/menutxt.txt");
    std::string texts(source.begin(), source.end());
    // The line break before the key and the blank after it make sure that a line starts with
    // exactly this key. The number has two digits, so 7 is looked for as QZEC07.
    for (int i = 1; i <= 60; ++i) EXPECT_NE(texts.find(text_Format("\nQZEC%02d ", i)), texts.npos) << i;
}

// --- The connection

TEST_F(LobbyTest, ConnectsAndIsValidated) {
    service.web_domain = "127.0.0.1:8080";
    ASSERT_EQ(Connect(), 0);
    EXPECT_EQ(lobby_Client.state, LOBBY_MENUS);
    EXPECT_EQ(lobby_Client.mode, LOBBY_MODE_MENUS);
    EXPECT_EQ(lobby_Client.service_name, "Harbour");
    EXPECT_EQ(lobby_Client.web_domain, "127.0.0.1:8080");
    ASSERT_EQ(service.visitors.size(), 1u);
    ServiceVisitor& visitor = service.visitors.front();
    EXPECT_EQ(visitor.identity["GateTag"], "fqp:test");
    EXPECT_EQ(visitor.identity["UdpCode1"], "one");
    EXPECT_TRUE(visitor.cookies.contains("TimeZoneBias"));
    // They share the game's socket: the lobby sees where the game will be.
    EXPECT_EQ(visitor.connection->port, net_Manager.manager->Socket()->BoundPort());

    // A second Connect() on a live connection reports success and leaves the state as it was.
    ASSERT_EQ(QZUClientManager::Connect(), 0);   // once is enough
    EXPECT_EQ(lobby_Client.state, LOBBY_MENUS);
    // Choosing another type of game is enough to end the lobby client, with no call to Stop(). The
    // client is inactive at once, but the service learns of it only through the network, hence the
    // wait.
    net_SetGameType(NET_LAN);
    EXPECT_FALSE(lobby_IsActive());
    EXPECT_TRUE(Until([&] { return service.visitors.empty(); }));
}

// Each step has its own code, and where the player can press Escape during the wait, that has
// another: -17 and -16 while the lobby is looked for, -21 and -22 while it verifies. A lobby that
// does not let the player in gives -23.
TEST_F(LobbyTest, SaysWhichStepOfTheConnectionFailed) {
    struct Row {
        bool is_found, verifies, lets_in;
        int escape_after;   // milliseconds; 0: nobody presses it
        int code;
    };
    static constexpr Row ROWS[] = {
        {false, true, true, 0, -17},   {false, true, true, 500, -16}, {true, false, true, 0, -21},
        {true, false, true, 500, -22}, {true, true, false, 0, -23},
    };
    for (const Row& row : ROWS) {
        service.is_found = row.is_found;
        service.verifies = row.verifies;
        service.lets_in = row.lets_in;
        uint32_t start = time_TickMs();
        // Connect() does not return while it waits, so the key has to be pressed from inside its
        // sleep. Asking for GATE_DONE keeps the key away from the gateway's query, which runs
        // first in the first row.
        onSleep = [&] {
            bool waits = lobby_GateManager.state == GATE_DONE && row.escape_after;
            if (waits && time_TickMs() - start > static_cast<uint32_t>(row.escape_after))
                key_OnKey({.code = KEY_ESCAPE, .down = true});
        };
        EXPECT_EQ(Connect(), row.code);
        EXPECT_FALSE(lobby_IsActive());
        EXPECT_LE(time_TickMs() - start, 21000u) << row.code;
    }
    // The handler refers to row and start, which ended with the loop. It has to go before the next
    // Connect() sleeps and calls it.
    onSleep = nullptr;
    service.is_found = service.verifies = service.lets_in = true;
    EXPECT_EQ(Connect(), 0);
}

// --- Hosting and joining

TEST_F(LobbyTest, HostsAListedGame) {
    std::string key;
    cfg_Settings.game_name = "My game";
    // More than the lobby takes: 70 is announced as 64.
    cfg_Settings.mpmaxplayers = 70;
    ASSERT_EQ(Host(&key), 0) << key;
    ServiceVisitor* game = service.FindGame("My game");
    ASSERT_TRUE(game);
    EXPECT_EQ(game->setup["MaxPlayers"], "64");
    EXPECT_EQ(game->setup["LobbyName"], "Harbour");
    EXPECT_EQ(game->game["AppId"], std::to_string(net_GetAppId()));
    EXPECT_TRUE(lobby_Client.game_server_id.starts_with("G"));

    // Three calls, but two updates are heard. The first sends everything, the second finds no
    // change and sends nothing, and the third sends the one variable set in between, which is the
    // 1 in "ClientHostUpdate 1".
    QZUClientManager::UpdateHost(/*all=*/true);
    QZUClientManager::UpdateHost(/*all=*/false);   // nothing has changed
    lobby_HostVars.Set(0, "Msg", "Come in");
    QZUClientManager::UpdateHost(/*all=*/false);
    ASSERT_TRUE(Until([&] { return service.CountHeard("ClientHostUpdate") == 2; }));
    EXPECT_EQ(service.heard.back(), "ClientHostUpdate 1");
    EXPECT_EQ(game->game["Msg"], "Come in");

    // Leaving the list does not end the connection, so the game can be listed again without
    // another Connect().
    EXPECT_EQ(QZUClientManager::StopHosting(), 1);
    EXPECT_TRUE(Until([&] { return !service.FindGame(); }));
    EXPECT_EQ(QZUClientManager::StartHostingOrPlaying(/*hosts=*/true, &key), 0) << key;
}

TEST_F(LobbyTest, ARefusalHasItsOwnTextAndTheNextTryWorks) {
    struct Row {
        bool hosts;
        int code;
        const char* key;
    };
    // The text depends on the code and on what was asked for: 1009 gives QZEC57 to a host and
    // QZEC14 to someone who wants to play.
    static constexpr Row ROWS[] = {
        {true, 1001, "QZEC53"},  {true, 1004, "QZEC54"},  {true, 1005, "QZEC55"},  {true, 1008, "QZEC56"},
        {true, 1009, "QZEC57"},  {true, 1010, "QZEC58"},  {true, 1011, "QZEC60"},  {false, 3000, "QZEC04"},
        {false, 3001, "QZEC05"}, {false, 3002, "QZEC06"}, {false, 3003, "QZEC07"}, {false, 3004, "QZEC08"},
        {false, 3005, "QZEC09"}, {false, 3006, "QZEC10"}, {false, 200, "QZEC11"},  {false, 203, "QZEC12"},
        {false, 205, "QZEC13"},  {false, 1009, "QZEC14"},
    };
    ASSERT_EQ(Connect(), 0);
    std::string key;
    for (const Row& row : ROWS) {
        (row.hosts ? service.refuse_host : service.refuse_play) = row.code;
        EXPECT_EQ(QZUClientManager::StartHostingOrPlaying(row.hosts, &key), -1);
        EXPECT_EQ(key, row.key) << row.code;
        // A refusal leads back to the menus with the connection intact, which is why a single
        // Connect() serves every row.
        EXPECT_EQ(lobby_Client.state, LOBBY_MENUS);
    }
    service.refuse_host = service.refuse_play = 0;
    EXPECT_EQ(QZUClientManager::StartHostingOrPlaying(/*hosts=*/true, &key), 0);
}

TEST_F(LobbyTest, GivesUpOnAnAnswerThatDoesNotComeAndIgnoresItLater) {
    ASSERT_EQ(Connect(), 0);
    // Set after Connect(), so that the connection stands and just the answers to the requests
    // below are missing.
    service.answers = false;
    std::string key;
    uint32_t start = time_TickMs();
    EXPECT_EQ(QZUClientManager::StartHostingOrPlaying(/*hosts=*/true, &key), -1);
    EXPECT_EQ(key, "QZEC52");
    EXPECT_EQ(QZUClientManager::StartHostingOrPlaying(/*hosts=*/false, &key), -1);
    EXPECT_EQ(key, "QZEC02");
    // Both waits together, host's and player's, so about a minute of the game's time for each.
    EXPECT_LE(time_TickMs() - start, 121000u);
    onSleep = [] { key_OnKey({.code = KEY_ESCAPE, .down = true}); };
    EXPECT_EQ(QZUClientManager::StartHostingOrPlaying(/*hosts=*/false, &key), -1);
    EXPECT_EQ(key, "QZEC03");
    onSleep = nullptr;

    // The answers come when nobody waits for them any more. Both report success, and neither may
    // move the client out of the menus. Pass() gives them time to arrive; without it the check
    // would hold before they were read.
    ServiceVisitor& visitor = service.visitors.front();
    service.Say(visitor, "ServerHostResult", {{"Success", "1"}});
    service.Say(visitor, "ServerPlayResult", {{"Success", "1"}});
    Pass(500);
    EXPECT_EQ(lobby_Client.state, LOBBY_MENUS);
}

TEST_F(LobbyTest, ALostLobbyComesBackAndLearnsOfTheGameAgain) {
    std::string key;
    ASSERT_EQ(Host(&key), 0) << key;
    // Set while the game is listed and just before the lobby goes. The returning lobby knows
    // nothing of it, so the name can reach the service only if the client sends its variables
    // again after it has reconnected.
    lobby_PlayerVars.Set(3, "PlayerName", "Vic");
    service.StopLobby();
    ASSERT_TRUE(Until([] { return !lobby_IsConnected(); }));
    EXPECT_EQ(lobby_Client.mode, LOBBY_MODE_HOSTING);
    // While it is looked for, anyone may say that they are it.
    ASSERT_TRUE(Until([] { return lobby_Client.connection->enumerator->active; }));
    VexaNPSessionInfo info;
    // Read from its lowest byte, 0x0200007F is 127.0.0.2. The reply must neither enter the list of
    // sessions nor start a connection.
    lobby_Client.connection->enumerator->OnReply(0x0200007F, 4096, info);
    EXPECT_TRUE(lobby_Client.connection->enumerator->Sessions().empty());
    EXPECT_NE(lobby_Client.connection->state, NP_CONNECTING);

    service.StartLobby();
    // One update is enough: it has to carry the players as well, which the name in slot 3 shows.
    ASSERT_TRUE(Until([&] { return service.CountHeard("ClientHostUpdate") == 1; }));
    ServiceVisitor* game = service.FindGame();
    ASSERT_TRUE(game);
    EXPECT_EQ(game->setup["ReconnectCounter"], "1");
    EXPECT_EQ(game->players[3]["PlayerName"], "Vic");
    EXPECT_TRUE(lobby_IsHosting());
}

// --- What the lobby says by itself

TEST_F(LobbyTest, SendsThePlayerAwayWithoutFallingOverItself) {
    std::string key;
    ASSERT_EQ(Host(&key), 0) << key;
    // The name is written in lower case on purpose: statements are recognised whatever their case.
    // Code 7 is kept as its name in stop_reason.
    service.Say(service.visitors.front(), "serverstophosting", {{"MsgCode", "7"}});
    ASSERT_TRUE(Until([] { return lobby_Client.state == LOBBY_MENUS; }));
    EXPECT_EQ(lobby_Client.stop_reason, "QZUSERVERMSGCODE_SKYHARBORSYSOPPUNT");

    service.Say(service.visitors.front(), "ServerStopPlaying");
    ASSERT_TRUE(Until([] { return game_ExitReason == EXIT_LOBBY_SENT_AWAY; }));
    // TearDown() does not reset this global, so the wish to leave would remain for the tests that
    // follow.
    game_ExitReason = EXIT_NONE;
}

// In the menus and in a game alike: whoever goes online again connects anew.
TEST_F(LobbyTest, WhoWasSentAwayMayComeBack) {
    std::string key;
    mnu_CreateMenu(MENU_GRID_WIDTH, MENU_GRID_HEIGHT);   // a program without menus would end
    ASSERT_EQ(Host(&key), 0) << key;
    // This ends the connection itself, not just the game as "serverstophosting" does. The state
    // falls to LOBBY_NONE, so the way back is Host(), which connects first.
    service.Say(service.visitors.front(), "ServerLeaveSkyharbor", {{"MsgCode", "8"}});
    ASSERT_TRUE(Until([] { return lobby_Client.state == LOBBY_NONE; }));
    game_ExitReason = EXIT_NONE;
    EXPECT_EQ(Host(&key), 0) << key;

    service.StopLobby();
    ASSERT_TRUE(Until([] { return lobby_Client.state == LOBBY_NONE; }));
    service.StartLobby();
    EXPECT_EQ(Host(&key), 0) << key;
    mnu_DestroyMenu();
}

TEST_F(LobbyTest, HearsNobodyElse) {
    ASSERT_EQ(Connect(), 0);
    // A well-formed order to leave, which would be obeyed if it came from the lobby. It is handed
    // straight to lobby_OnMessage() with another connection as its sender, so the sender is the
    // one thing wrong with it.
    VexaStatement document;
    VexaStatementObject::Create(&document, nullptr, "ServerLeaveSkyharbor");
    VexaBuf bytes;
    document.Encode(&bytes);
    VexaNPConnection* stranger = VexaNPConnection::Create(net_Manager.protocol, NP_CLIENT);
    ByteReader body(bytes.Used());
    lobby_OnMessage(stranger, body);
    EXPECT_EQ(lobby_Client.state, LOBBY_MENUS);
    EXPECT_EQ(game_ExitReason, EXIT_NONE);
}

// A handler may end what is being pumped, as leaving a game does.
TEST_F(LobbyTest, CanBeStoppedByItsOwnHandlers) {
    ASSERT_EQ(Connect(), 0);
    // Stop() now runs inside Pump(), while the connection is being removed. Pump() has to get
    // through the rest of its work after the client has been taken down.
    lobby_Client.connection->onRemoved = [](VexaNPConnection*) { QZUClientManager::Stop(); };
    service.StopLobby();
    EXPECT_TRUE(Until([] { return !lobby_IsActive(); }));
}

TEST_F(LobbyTest, AsksForTheCharacterInTheMenusOnly) {
    // With a request every 3000 ms, ten seconds hold about three. Two to four are accepted,
    // because the first may come sooner or later.
    service.more_lines = "VAR GLSVSSREQUEST \"FQ\"\r\nVAR GLSVSSRIMS 3000\r\n";
    ASSERT_EQ(Connect(), 0);
    Pass(10000);
    int asked = service.CountHeard("ClientGLSVSSRequest");
    EXPECT_GE(asked, 2);
    EXPECT_LE(asked, 4);
    std::string key;
    ASSERT_EQ(QZUClientManager::StartHostingOrPlaying(/*hosts=*/true, &key), 0);
    Pass(10000);
    EXPECT_EQ(service.CountHeard("ClientGLSVSSRequest"), asked);
}

TEST_F(LobbyTest, CommandsOnlyWhoHosts) {
    ASSERT_EQ(Connect(), 0);
    // The client is connected but has not asked to host, so none of these may touch the settings
    // or the match. SetUp() cleared the settings, which is why mpreset is expected to be 0.
    for (const char* line : {"SetMPReset 1", "SetServerName Mine", "Earthquake", "Cycle", "PuntPlayerByIndex 0"})
        service.Command(service.visitors.front(), line);
    Pass(500);
    EXPECT_EQ(cfg_Settings.mpreset, 0);
    EXPECT_NE(cfg_Settings.game_name, "Mine");
    EXPECT_EQ(envState.tremorTicks, 0);
    EXPECT_FALSE(game_Session.game_over);
}

TEST_F(LobbyTest, KeepsTheCharactersRecordAsTheServerCountsIt) {
    lobby_Gate.character_request = "FQ";
    // The cookie holds one section for each kind of game. The spare and expansion of the server's
    // info pick [FQ.COOP], so [FQ] must stay as it is.
    mnu_SetOnlineCookie("CHARGLSVSSDATA", "[FQ.COOP]KILLS=7&DEATHS=1[FQ]KILLS=9");
    client_OnServerInfo({.spare = "FQ", .expansion = "COOP"});
    // KILLS goes from 7 to 8. DEATHS is not in the record and stays 1, and MEDALS is not in the
    // cookie and is not added.
    client_OnPlayerRecord({{{"KILLS", 8}, {"MEDALS", 2}}});
    EXPECT_EQ(mnu_GetOnlineCookie("CHARGLSVSSDATA"), "[FQ.COOP]KILLS=8&DEATHS=1[FQ]KILLS=9");
    // Info without these names picks no section, so the 9 kills that follow are written nowhere.
    client_OnServerInfo({});
    client_OnPlayerRecord({{{"KILLS", 9}}});
    EXPECT_EQ(mnu_GetOnlineCookie("CHARGLSVSSDATA"), "[FQ.COOP]KILLS=8&DEATHS=1[FQ]KILLS=9");
}
