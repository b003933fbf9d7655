// Servers that refuse, stall, lie and never end: each costs one line in the log and nothing else.
#include "fetched.h"
#include "menu/core/grid.h"
#include "support/online/scriptedserver.h"
#include <thread>

// Puts one badly behaved server after another before the client and expects a failed answer, a
// single line in the log and a client that still works. Each row of Misdeeds holds an answer and
// the reason the log must give. The fixture starts the transfer in its constructor, so both
// parameterized tests begin with it under way. Time is moved on by a test clock, so limits of
// minutes pass within seconds. Two more tests check that slow pictures and long pauses do no harm.
static const std::string OK = "HTTP/1.0 200 OK\r\n";

struct Misdeed {
    const char* name;
    ScriptedAnswer answer;
    const char* reason;              // part of the line in the log
    const char* address = nullptr;   // in place of the server's
};

static std::vector<Misdeed> Misdeeds() {
    // One megabyte above the limit for a body, and far above the 64 KB for a head.
    const std::string tooMuch(17 << 20, 'x');
    // Drips sends one byte a tick, so it is never silent for 30 seconds. At 100 ms a tick its 9999
    // bytes would take over 16 minutes, and the limit of 2 minutes ends it.
    return {
        {"SaysNothing", {"", true}, "says nothing for 30 seconds"},
        {"StopsInItsHead", {"HTTP/1.0 200", true}, "says nothing for 30 seconds"},
        {"Drips", {OK + "\r\n" + std::string(9999, 'x'), false, 1}, "longer than 2 minutes"},
        {"ClosesAtOnce", {""}, "without an answer"},
        {"ClosesInItsHead", {"HTTP/1.0 200 OK\r\nContent-Length: 3"}, "ends in its head"},
        {"CutsTheBody", {OK + "Content-Length: 9\r\n\r\nshort"}, "cut short"},
        {"Claims2GB", {OK + "Content-Length: 2147483648\r\n\r\nx", true}, "larger than 16 MB"},
        {"ClaimsMoreThanNumbersHold",
         {OK + "Content-Length: 99999999999999999999999\r\n\r\nx", true},
         "larger than 16 MB"},
        {"NeverEnds", {OK + "\r\n" + tooMuch, true}, "larger than 16 MB"},
        {"HeadNeverEnds", {OK + tooMuch, true}, "longer than 64 KB"},
        {"NeverEndsWithoutHead", {tooMuch, true}, "larger than 16 MB"},
        {"RedirectsInACircle", {"HTTP/1.0 302 Found\r\nLocation: /page.png\r\n\r\n"}, "redirects without end"},
        {"RedirectsToNowhere", {"HTTP/1.0 302 Found\r\n\r\n"}, "to nowhere"},
        {"RedirectsToAFile", {"HTTP/1.0 302 Found\r\nLocation: file://game.cfg\r\n\r\n"}, "no http address"},
        {"RedirectsToTls", {"HTTP/1.0 301 Moved\r\nLocation: https://127.0.0.1/\r\n\r\n"}, "no http address"},
        {"Has404", {"HTTP/1.0 404 Not Found\r\nContent-Length: 4\r\n\r\ngone"}, "answers 404"},
        {"HasNoStatus", {"HTTP/1.0 fine\r\n\r\nbody"}, "answers 0"},
        {"Refuses", {}, "refuses the connection", "http://127.0.0.1:1/page.png"},
        {"HasNoName", {}, "no such host", "http://no..such.host/page.png"},
        {"HasNoAddress", {}, "no such host", "http://300.1.1.1..x/page.png"},
    };
}

struct HostileServers : WebTest, testing::WithParamInterface<Misdeed> {
    // Members are destroyed before the base class, so web_Shutdown in ~WebTest runs when server
    // and clock are already gone.
    TestClock clock;
    ScriptedServer server;

    HostileServers() {
        server.answers["/page.png"] = GetParam().answer;
        server.answers["/next"] = test_WebPage("fine");
        const std::string url = GetParam().address ? GetParam().address : server.Url("/page.png");
        // Even a host that does not exist is accepted here; its failure reaches the waiter later.
        EXPECT_EQ(web_Fetch({}, url, Note(), FETCH_EXCLUSIVE | FETCH_STORE), MENU_OK);
    }
    // The program's clock runs 100 times as fast as the look-up of a name, and as what is on its way between the two.
    void RunUntilAnswered() {
        // 3000 rounds of 100 ms are 300 seconds on the test clock, enough for both the 30 seconds
        // of silence and the 2 minutes in all.
        for (int i = 0; i < 3000 && answers.empty(); ++i) {
            web_Update();
            server.Tick();
            clock.Pass(100);
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
};

TEST_P(HostileServers, CostOneLineAndTheNextPageLoads) {
    RunUntilAnswered();
    ASSERT_EQ(answers.size(), 1u);
    EXPECT_TRUE(answers[0].ends_with("/page.png failed")) << answers[0];
    ASSERT_EQ(problems.Lines().size(), 1u) << testing::PrintToString(problems.Lines());
    EXPECT_TRUE(problems.Mentions(GetParam().reason)) << problems.Lines()[0];
    EXPECT_TRUE(problems.Mentions("http://")) << problems.Lines()[0];
    // The fetch asked for storing, but nothing of a failed transfer may stay in the cache.
    EXPECT_EQ(FilesInCache(), 0u);

    // RunUntilAnswered stops as soon as there is an answer, so the old one has to go first.
    answers.clear();
    web_Fetch({}, server.Url("/next"), Note(), FETCH_EXCLUSIVE);
    RunUntilAnswered();
    EXPECT_EQ(answers, Lines{server.Url("/next") + " fine"});
}

TEST_P(HostileServers, CanBeLeftAtAnyTime) {
    for (int i = 0; i < 3; ++i) {
        web_Update();
        server.Tick();
    }
    // Some rows have failed by now and others are still waiting, so the number is compared and not
    // assumed.
    const size_t before = answers.size();
    web_Shutdown();
    web_InitCache();
    for (int i = 0; i < 3; ++i) {
        // Three minutes in all exceed both limits: a transfer that outlived the shutdown would
        // time out here and call its waiter.
        clock.Pass(60000);
        web_Update();
    }
    EXPECT_EQ(answers.size(), before);
}

// The row's name becomes part of the test's name, so it must be unique and made of letters and
// digits.
INSTANTIATE_TEST_SUITE_P(Web, HostileServers, testing::ValuesIn(Misdeeds()),
                         [](const auto& row) { return row.param.name; });

// Ten pictures of a server that says nothing: the page does not wait for them.
TEST_F(WebTest, ASlowPictureDoesNotHoldUpThePage) {
    ScriptedServer server;
    server.answers["/page"] = test_WebPage("fine");
    for (char name = 'a'; name < 'k'; ++name) web_Fetch({}, server.Url(std::string("/") + name), Note(), FETCH_STORE);
    web_Fetch({}, server.Url("/page"), Note(), FETCH_EXCLUSIVE);
    for (int i = 0; i < 4; ++i) {
        web_Update();
        server.Tick();
    }
    EXPECT_EQ(answers, Lines{server.Url("/page") + " fine"});
}

// The menus, and their transfers with them, stand still during a game.
TEST_F(WebTest, ALongGameDoesNotEndATransfer) {
    TestClock clock;
    ScriptedServer server;
    server.answers["/page"] = test_WebPage("fine");
    server.answers["/page"].bytes_a_tick = 8;
    web_Fetch({}, server.Url("/page"), Note(), 0);
    for (int i = 0; i < 20; ++i) {
        // Ten minutes between two updates are more than either limit allows, yet must not be
        // charged to the transfer.
        if (i == 4) clock.Pass(600000);
        web_Update();
        server.Tick();
    }
    EXPECT_EQ(answers, Lines{server.Url("/page") + " fine"});
}
