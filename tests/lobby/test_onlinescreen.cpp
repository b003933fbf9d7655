// From the main menu into an online game and back, by clicks alone; and what the player reads when it fails.
#include "lobby/client.h"
#include "lobby/lobby.h"
#include "support/support.h"
#include "visitors.h"
#include <filesystem>
#include <fstream>

// Drives whole programs by mouse and keyboard against a scripted service and compares what the
// screens show with what the players should read. A test sets the service's fields, such as reply,
// answers or refuse_play, before the click they should affect, then waits with party.Until or
// Await, because service and pages advance as the party ticks. LogIn has to come before hosting or
// joining, and a game has to be listed before JoinFirst, which waits for exactly one row. Expected
// errors are written out or looked up by key with TextOf.
TEST_F(Visitors, WithoutAServiceThereIsOnePageThatSaysSo) {
    service.reply = "";   // silence
    PartyMember& vic = Visit("Vic");
    ASSERT_TRUE(Click(vic, "QZ_MULTI_PLAYER"));
    // After 496 ticks of silence there must still be no error, and the next wait then has to bring
    // it, so a time-out that comes too early fails as well as one that never comes.
    party.Tick(62 * 8);
    EXPECT_EQ(Text(vic, "ERROR_TEXT"), "");
    ASSERT_TRUE(party.Until([&] { return !Text(vic, "ERROR_TEXT").empty(); }, 4));
    EXPECT_TRUE(Text(vic, "ERROR_TEXT").starts_with("No online service answers.")) << Text(vic, "ERROR_TEXT");
    ASSERT_TRUE(Click(vic, "BACK"));
    EXPECT_EQ(Screen(vic), "STARTUP");

    ASSERT_TRUE(Click(vic, "QZ_MULTI_PLAYER"));
    // 62 ticks are well within the 496 that passed without an error above, so the question is
    // still open when BACK is clicked.
    party.Tick(62);
    ASSERT_TRUE(Click(vic, "BACK"));   // while it is being asked
    EXPECT_EQ(Screen(vic), "STARTUP");

    // An empty reply is silence, while no reply at all puts the service back to answering by
    // itself, which LogIn needs.
    service.reply.reset();
    LogIn(vic);
    EXPECT_EQ(Text(vic, "MAIN_ACTIVE_NAME"), "Vic");
}

TEST_F(Visitors, OneHostsAndAnotherJoinsByADoubleClick) {
    PartyMember& ann = Visit("Ann");
    LogIn(ann);
    BeginMatch(ann);
    PartyMember& vic = Visit("Vic");
    LogIn(vic);
    OpenList(vic, 1);
    std::string row = vic.Ask([] {
        auto* table = mnu_Menu->Find<_TableWnd>({}, "GLB_TABLE");
        std::string cells;
        for (int column = 0; column < 5; ++column) cells.append(table->GetCellText(0, column)) += "|";
        return cells;
    });
    ServiceVisitor* game = service.FindGame();
    const ServiceVars& host = game->players[0];
    EXPECT_EQ(host.at("PlayerName"), "Ann");
    EXPECT_EQ(host.at("PlayerTeam"), "1");
    EXPECT_NE(host.at("PlayerType"), "0");
    // The name is the one Visit made from Ann's, and the fourth cell is 1 because Ann is still
    // alone in her match.
    EXPECT_EQ(row, "Anns match|" + game->game["GameType"] + "|" + game->game["MissionName"] + "|1|" +
                       game->game["MaxPlayers"] + "|");
    JoinFirst(vic);
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }, 120)) << Text(vic, "ERROR_TEXT") << vic.Log();
    EXPECT_TRUE(IsPlaying(ann));
    // Vic playing and the service knowing of him are two events, so the entry is awaited before it
    // is read.
    ASSERT_TRUE(party.Until([&] { return game->players.size() == 2; }));
    EXPECT_EQ(game->players[1]["PlayerName"], "Vic");
    EXPECT_EQ(game->players[1]["PlayerPCID"], "account-Vic");

    // Vic comes back to the service's pages, and the lobby has seen it.
    LeaveGame(vic);
    EXPECT_TRUE(party.Until([&] { return !game->players.contains(1); }));
    ASSERT_TRUE(Await([&] { return Offers(vic, "ALL_GAMES"); })) << Screen(vic) << vic.Log();

    // So does the host, whose game is gone, and who hosts another one.
    LeaveGame(ann);
    ASSERT_TRUE(party.Until([&] { return !service.FindGame(); }, 20)) << Screen(ann) << ann.Log();
    // Vic has to see the empty list before Ann hosts again. Otherwise the old row could satisfy
    // JoinFirst's wait for one row, and he would try to join a game that is gone.
    OpenList(vic, 0);
    ASSERT_TRUE(Await([&] { return Offers(ann, "ALL_GAMES"); }));
    BeginMatch(ann);
    JoinFirst(vic);
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }, 120)) << Text(vic, "ERROR_TEXT") << vic.Log();
}

// A server without a player of its own, which asks the lobby about everybody's ticket.
TEST_F(Visitors, JoinADedicatedServerWithTheirTickets) {
    service.wants_tickets = true;
    PartyMember& server =
        party.Start("Server", {.arguments = {"/SERVEONLY", "/MANY", "/HOST", "host.cfg"},
                               .files = {{"host.cfg", "mission \"arena_dm.bms\"\nstartdelay 0\nnetworkconnecttype 1\n"
                                                      "dedicated 1\ngame_name \"A server\"\n"},
                                         service.Marker()}});
    ASSERT_TRUE(party.Until([&] { return service.FindGame("A server") != nullptr; })) << server.Log();
    ServiceVisitor* game = service.FindGame();
    ASSERT_TRUE(party.Until([&] { return game->game.contains("PCIDKey"); }));
    PartyMember& vic = Visit("Vic");
    LogIn(vic);
    JoinFirst(vic);
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }, 120)) << Text(vic, "ERROR_TEXT") << vic.Log();
    // One join asks about one ticket. The count runs on through the test, so Mallory's refused
    // request makes it 2.
    EXPECT_EQ(service.CountHeard("ClientPlayerEnterRequest"), 1);

    service.refuse_enter = 6001;
    PartyMember& mallory = Visit("Mallory");
    LogIn(mallory);
    JoinFirst(mallory);
    ASSERT_TRUE(party.Until([&] { return Screen(mallory) == "POST_MENU"; }));
    EXPECT_EQ(Text(mallory, "MESSAGE"), "The online service did not let you in.");
    EXPECT_EQ(service.CountHeard("ClientPlayerEnterRequest"), 2);

    // Mallory reads it, and is back on the service's pages.
    service.refuse_enter = 0;
    ASSERT_TRUE(Click(mallory, "OK"));
    JoinFirst(mallory);
    ASSERT_TRUE(party.Until([&] { return IsPlaying(mallory); }, 120)) << Text(mallory, "ERROR_TEXT") << mallory.Log();
}

TEST_F(Visitors, TypeThePasswordOfAProtectedGame) {
    PartyMember& server =
        party.Start("Server", {.arguments = {"/SERVEONLY", "/MANY", "/HOST", "host.cfg"},
                               .files = {{"host.cfg", "mission \"arena_dm.bms\"\nstartdelay 0\nnetworkconnecttype 1\n"
                                                      "dedicated 1\nmphostgamepassword \"owl\"\n"},
                                         service.Marker()}});
    ASSERT_TRUE(party.Until([&] { return service.FindGame() != nullptr; })) << server.Log();
    PartyMember& vic = Visit("Vic");
    LogIn(vic);
    JoinFirst(vic);
    ASSERT_TRUE(party.Until([&] { return Screen(vic) == "POST_MENU"; })) << vic.Log();
    EXPECT_EQ(Text(vic, "MESSAGE"), "The password is wrong.");
    ASSERT_TRUE(Click(vic, "OK"));

    // The page is opened before the box is clicked, and the click gives the box the typing.
    // JoinFirst then reloads the list once more, so the typed word has to survive a RELOAD.
    OpenList(vic, 1);
    ASSERT_TRUE(Click(vic, "GAME_PASSWORD"));
    Type(vic, "owl");
    JoinFirst(vic);
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }, 120)) << Text(vic, "MESSAGE") << vic.Log();
}

// --- What goes wrong, each with its own text

static std::string TextOf(const char* key) {
    const std::string all = [] {
        const Bytes bytes = test_ReadSource("text/menutxt.txt");
        return std::string(bytes.begin(), bytes.end());
    }();
    // The line break before the key and the blank after it keep QZEC5 from matching QZEC52. Adding
    // 1 steps from the break to the key. In a file that holds a letter, a break, "KEY  Hi" and a
    // break, the first break is at 1, the line starts at 2, the text at 7, and the two characters
    // up to the break at 9 are returned. The key must be present: npos + 1 is 0, which would read
    // from the top of the file.
    const size_t line = all.find(std::string("\n") + key + " ") + 1;
    const size_t text = all.find_first_not_of(' ', line + std::string(key).size());
    return all.substr(text, all.find('\n', text) - text);
}

TEST_F(Visitors, ReadWhyTheyDoNotComeIn) {
    const struct {
        const char* key;
        void (*break_it)(TestService*);
        void (*mend_it)(TestService*);
    } CASES[] = {
        {"QZEC25", [](TestService* s) { s->reply = "NEWS none\r\n"; }, [](TestService* s) { s->reply.reset(); }},
        {"QZEC42", [](TestService* s) { s->is_found = false; }, [](TestService* s) { s->is_found = true; }},
        {"QZEC46", [](TestService* s) { s->verifies = false; }, [](TestService* s) { s->verifies = true; }},
        {"QZEC48", [](TestService* s) { s->lets_in = false; }, [](TestService* s) { s->lets_in = true; }},
    };
    PartyMember& vic = Visit("Vic");
    for (const auto& row : CASES) {
        // The fault is set before the click that goes online and undone before the next row, so no
        // error can come from two of them at once.
        row.break_it(&service);
        ASSERT_TRUE(Click(vic, "QZ_MULTI_PLAYER"));
        EXPECT_TRUE(party.Until([&] { return !Text(vic, "ERROR_TEXT").empty(); }, 70)) << row.key;
        EXPECT_EQ(Text(vic, "ERROR_TEXT"), TextOf(row.key)) << row.key;
        row.mend_it(&service);
        ASSERT_TRUE(Click(vic, "BACK"));
    }
    LogIn(vic);
    TestService::Say(service.visitors.front(), "ServerLeaveSkyharbor", {{"MsgCode", "7"}});
    ASSERT_TRUE(party.Until([&] { return !Text(vic, "ERROR_TEXT").empty(); }, 5));
    EXPECT_EQ(Text(vic, "ERROR_TEXT"), "The online service has ended your visit (reason 7).");
    ASSERT_TRUE(Click(vic, "BACK") && Click(vic, "QZ_MULTI_PLAYER"));
    EXPECT_TRUE(Await([&] { return Offers(vic, "ALL_GAMES"); }));   // still logged in

    // The visit now ends while Vic is on the host screen. BACK from the error has to return him
    // there, and a second BACK to the service's pages.
    ASSERT_TRUE(Click(vic, "HOST"));
    TestService::Say(service.visitors.back(), "ServerLeaveSkyharbor", {{"MsgCode", "6"}});
    ASSERT_TRUE(party.Until([&] { return !Text(vic, "ERROR_TEXT").empty(); }, 5));
    ASSERT_TRUE(Click(vic, "BACK"));
    ASSERT_EQ(Screen(vic), "MULTI_PLAYER_HOST");
    ASSERT_TRUE(Click(vic, "BACK"));
    EXPECT_TRUE(Await([&] { return Offers(vic, "ALL_GAMES"); })) << Screen(vic) << Text(vic, "ERROR_TEXT");
}

TEST_F(Visitors, ReadWhyTheyMayNotHost) {
    // Silence stands last, because it leaves service.answers false for the hosting after the loop,
    // which must still be waiting when the window is closed.
    static constexpr std::pair<int, const char*> REFUSALS[] = {{1001, "QZEC53"}, {1004, "QZEC54"}, {1005, "QZEC55"},
                                                               {1008, "QZEC56"}, {1009, "QZEC57"}, {1011, "QZEC60"},
                                                               {1010, "QZEC58"}, {0, "QZEC52"}};   // 0: silence
    PartyMember& ann = Visit("Ann");
    LogIn(ann);
    for (const auto& [code, key] : REFUSALS) {
        // For 1001 the service answers with that refusal; for 0 it does not answer, and the text
        // comes when the waiting has run out.
        service.refuse_host = code;
        service.answers = code != 0;
        Host(ann);
        EXPECT_TRUE(party.Until([&] { return !Text(ann, "ERROR_TEXT").empty(); }, 70)) << key;
        EXPECT_EQ(Text(ann, "ERROR_TEXT"), TextOf(key)) << code;
        ASSERT_TRUE(Click(ann, "BACK") && Click(ann, "QZ_MULTI_PLAYER"));
    }
    Host(ann);
    party.Tick(10);
    ann.Leave();   // the window's close button ends the waiting, too
    party.Tick(20);
    EXPECT_TRUE(ann.Ended());
}

TEST_F(Visitors, ReadWhyTheyMayNotPlay) {
    static constexpr std::pair<int, const char*> REFUSALS[] = {
        {200, "QZEC11"},  {203, "QZEC12"},  {1009, "QZEC14"}, {3000, "QZEC04"}, {3001, "QZEC05"}, {3002, "QZEC06"},
        {3003, "QZEC07"}, {3004, "QZEC08"}, {3005, "QZEC09"}, {3006, "QZEC10"}, {100, "QZEC13"},  {0, "QZEC02"}};
    PartyMember& ann = Visit("Ann");
    LogIn(ann);
    BeginMatch(ann);
    PartyMember& vic = Visit("Vic");
    LogIn(vic);
    // Checks the error and brings Vic back to the service's pages, ready for the next JoinFirst. A
    // failed ASSERT in it returns from the lambda, not from the test.
    auto fail = [&](const char* key) {
        EXPECT_TRUE(party.Until([&] { return !Text(vic, "ERROR_TEXT").empty(); }, 70)) << key;
        EXPECT_EQ(Text(vic, "ERROR_TEXT"), TextOf(key));
        ASSERT_TRUE(Click(vic, "BACK") && Click(vic, "QZ_MULTI_PLAYER"));
    };
    for (const auto& [code, key] : REFUSALS) {
        service.refuse_play = code;
        service.answers = code != 0;
        JoinFirst(vic);
        fail(key);
    }
    JoinFirst(vic);   // still silent
    party.Tick(62);
    EXPECT_FALSE(Offers(vic, "BACK"));   // nobody would hear it
    EXPECT_EQ(Text(vic, "WAITING_HELP"), TextOf("JOINING_HELP"));
    // Escape goes in as a press and a release inside Vic's program. It gives up the wait with
    // QZEC03, where waiting to the end gave QZEC02.
    vic.Ask([] {
        for (bool down : {true, false}) key_OnKey({.code = KEY_ESCAPE, .down = down});
    });
    fail("QZEC03");
    service.answers = true;
    pages.join_title = "[NK=nowhere]";
    JoinFirst(vic);
    fail("ERR_BADLINK");

    pages.join_title = "[RESTARTQZ]";
    // The list is opened before counting, so that the connection made on coming back is already in
    // visits and the restart adds exactly one.
    OpenList(vic, 1);
    const int visits = service.CountHeard("ClientConnected");
    JoinFirst(vic);
    EXPECT_TRUE(Await([&] { return Offers(vic, "ALL_GAMES"); })) << Text(vic, "ERROR_TEXT");
    EXPECT_EQ(service.CountHeard("ClientConnected"), visits + 1);

    pages.join_title.clear();
    JoinFirst(vic);
    ASSERT_TRUE(party.Until([&] { return IsPlaying(vic); }, 120)) << Text(vic, "ERROR_TEXT") << vic.Log();
    TestService::Say(service.visitors.back(), "ServerLeaveSkyharbor", {{"MsgCode", "7"}});
    ASSERT_TRUE(party.Until([&] { return Screen(vic) == "POST_MENU"; }, 10)) << Screen(vic);
    EXPECT_TRUE(IsPlaying(ann));
    ASSERT_TRUE(Click(vic, "OK"));   // and Vic goes online again
    EXPECT_TRUE(Await([&] { return Offers(vic, "ALL_GAMES"); })) << Text(vic, "ERROR_TEXT");
}

// The gateway's tag holds the access word, and the start page's address may name the tag.
TEST_F(Visitors, FindNoAccessWordInTheirLogs) {
    service.start_page += "?tag=[GT]";
    GameSettings settings;
    // The blank turns into %20 in an address and stays a blank elsewhere. The search below
    // therefore looks for the four characters before it, which both forms share.
    settings.mpgateaccessword = "w0rd ly";
    PartyMember& vic =
        party.Start("Vic", {.arguments = {"/MANY", "/CONNECTLOG", "/MENULOG", "/INOUT", "/NETFLOW2", "/ERRLOG"},
                            .settings = settings,
                            .files = {service.Marker()}});
    ASSERT_TRUE(party.Until([&] { return Screen(vic) == "STARTUP"; }));
    LogIn(vic);
    // Shows that the word really went out with the first request. Without this, logs that lack it
    // would prove nothing.
    EXPECT_TRUE(pages.Server().requests[0].find("?tag=fqp:w0rd%20ly") != std::string::npos)
        << pages.Server().requests[0];
    vic.Leave();
    party.Tick(20);
    std::string logs;
    for (const auto& file : std::filesystem::directory_iterator(vic.Folder())) {
        const std::string name = file.path().filename();
        if (!name.ends_with(".txt")) continue;
        std::ifstream in(file.path());
        const std::string text{std::istreambuf_iterator<char>(in), {}};
        logs += name + " ";
        // Reports each hit with its line, up to 200 characters. For a hit on the first line rfind
        // gives npos, and npos + 1 is 0, the start of the text. ++at makes the next search begin
        // behind the hit.
        for (size_t at = 0; (at = text.find("w0rd", at)) != text.npos; ++at)
            ADD_FAILURE() << name << ": " << text.substr(text.rfind('\n', at) + 1, 200);
    }
    EXPECT_NE(logs.find("_connectlog.txt"), logs.npos) << logs;
    EXPECT_NE(logs.find("_mnulib2.txt"), logs.npos) << logs;
}
