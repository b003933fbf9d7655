// The online screen as a player uses it, against the test site on nginx.
#include "game/settings/settings.h"
#include "menu/cache/images.h"
#include "reveal.h"
#include "support/online/listdocument.h"
#include "support/online/scriptedserver.h"
#include "support/support.h"
#include "visitor.h"
#include <filesystem>
#include <gtest/gtest.h>

// Plays the online screen through a Visitor that clicks and types, against a test site that serves
// the pages and keeps the requests it got. The tests check both ends: what windows and tables
// show, and which requests and form fields reached the site. The fixture removes "cache" and
// "qz_cdata.coo" before each test, so that none starts with what an earlier one stored there.
// Within a test, visitors made one after the other on the same site stand for repeated visits.
struct Online : testing::Test {
    Online() {
        std::filesystem::remove_all("cache");
        std::filesystem::remove("qz_cdata.coo");
    }

    // The added "&" lets the first field match like the others and keeps NAME from matching inside
    // another name; it also makes at the place of the name in form itself. In "A=1&NAME=x", at is
    // 4 and the value starts at 4 + 4 + 1 = 9. For the last field find gives npos and substr stops
    // at the end. A missing field gives "none", an empty one "".
    static std::string Field(const std::string& form, const std::string& name) {
        const size_t at = ("&" + form).find("&" + name + "=");
        return at == form.npos ? "none" : form.substr(at + name.size() + 1, form.find('&', at) - at - name.size() - 1);
    }
    static void DoubleClick(MenuPoint at) {
        const MenuPoint pixel = mnu_Menu->GetScale().ToScreen(at);
        mouse_OnInput({.action = MouseAction::Press, .x = pixel.x, .y = pixel.y, .button = 1, .clicks = 2});
        mouse_OnInput({.action = MouseAction::Release, .x = pixel.x, .y = pixel.y, .button = 1});
    }
};

TEST_F(Online, APlayerLogsInAndSeesTheGames) {
    // The page's key hides the fields of its forms.
    TestSite site(40, "location = /index.html { add_header Set-Cookie \"EPASK=17:3233:tide; Path=/\"; }");
    Visitor visitor(site);
    ASSERT_TRUE(visitor.OpenStartPage());
    EXPECT_EQ(visitor.Screen(), ONLINE_SCREEN);
    EXPECT_TRUE(std::string(visitor.Find<_StaticWnd>("NEWS")->GetText()).starts_with("Tonight at eight"));
    EXPECT_FALSE(visitor.Find("LOGIN")->IsEnabled());
    visitor.Click("NAME");
    visitor.Type(SITE_NAME);
    EXPECT_FALSE(visitor.Find("LOGIN")->IsEnabled());
    visitor.Click("PASSWORD");
    visitor.Type(SITE_PASSWORD);
    EXPECT_TRUE(visitor.Find("LOGIN")->IsEnabled());
    visitor.Click("LOGIN");
    ASSERT_TRUE(visitor.Sees("SERVERS"));
    ASSERT_TRUE(visitor.HasRows(40));
    const std::string picture = site.Url("locked.png");
    // The picture comes over the network, so the cache is asked again and again until it has the
    // width of 60.
    EXPECT_TRUE(visitor.Until([&] {
        return ImageCache_Width(ImageCache_Load(picture, IMAGE_FROM_ADDRESS, DRAW_STANDARD_TRANSPARENT)) == 60;
    }));
    visitor.Click("RADIO_TAB_GAMES");
    EXPECT_STREQ(visitor.Find("MAIN_ACTIVE_NAME")->GetValue(), SITE_NAME);
    EXPECT_STREQ(visitor.Find("MAIN_ACTIVE_KILLS")->GetValue(), "42");

    const std::vector<TestWebRequest> requests = site.Requests(7);
    std::string lines;
    // Cuts off the query and the protocol. The search starts at 5 to pass the blank after GET or
    // POST: "GET /games.lst?x=1 HTTP/1.1" leaves "GET /games.lst".
    for (const TestWebRequest& request : requests)
        lines += request.line.substr(0, request.line.find_first_of("? ", 5)) + " ";
    EXPECT_EQ(
        lines,
        "GET /index.html GET /login.mnx POST /login GET /lobby.html GET /lobby.mnx GET /games.lst GET /locked.png ");
    // The lines below index into the requests, so a wrong number must end the test here.
    ASSERT_EQ(requests.size(), 7u);
    EXPECT_EQ(requests[0].cookies.find("EPASK"), std::string::npos) << requests[0].cookies;
    EXPECT_NE(requests[4].cookies.find("; EPASK=17:3233:tide;; ExpBits=1;"), std::string::npos) << requests[4].cookies;
    const std::string& form = requests[2].form;
    EXPECT_EQ(Field(form, "EPASK"), "17:3233:tide");
    // 2753 undoes the power 17 of the cookie for the modulus 3233 = 61 * 53, since 17 * 2753 =
    // 46801 = 15 * 60 * 52 + 1. The pad "tide" comes from the cookie as well.
    EXPECT_EQ(test_Reveal(Field(form, "NAME"), 2753, 3233, "tide"), SITE_NAME);
    EXPECT_EQ(test_Reveal(Field(form, "PASSWORD"), 2753, 3233, "tide"), SITE_PASSWORD);
    EXPECT_EQ(test_Reveal(Field(form, "Product"), 2753, 3233, "tide"), "game");
}

// 5,000 games that take more than a second to come.
TEST_F(Online, ALongListFillsTheTableWhileItArrives) {
    constexpr int GAMES = 5000;
    TestSite site(GAMES, "location = /games.lst { limit_rate 500k; }");
    Visitor visitor(site);
    ASSERT_TRUE(visitor.LogIn());
    _TableWnd* table = visitor.Table("SERVERS");
    // The slowed transfer leaves time to see the table part full: more than 1000 rows, but not
    // all.
    ASSERT_TRUE(visitor.Until([&] { return table->GetRowCount() > 1000; }));
    EXPECT_LT(table->GetRowCount(), GAMES);

    // Again, half way: nothing is left of the first list.
    visitor.Click("RELOAD");
    // More than 1000 rows stood here a moment ago, so fewer now shows that the reload emptied the
    // table.
    EXPECT_LT(table->GetRowCount(), 1000);
    int steps = 0, last = 0;
    ASSERT_TRUE(visitor.Until(
        [&] {
            // Counts how often the row number changed between two looks: 0, 400, 400, 900 makes 2
            // steps. A table filled in one go would give 1.
            steps += std::exchange(last, table->GetRowCount()) != table->GetRowCount();
            return table->GetRowCount() == GAMES;
        },
        30000));
    EXPECT_GT(steps, 4);
    EXPECT_EQ(std::string(visitor.Find("GLB_QZ_INFO")->GetValue()).substr(0, 21), "Total: 5000 Servers /");
    visitor.Until([] { return false; }, 200);
    EXPECT_EQ(table->GetRowCount(), GAMES);

    // By players, most of them last; then the other way round.
    const MenuPoint players{table->GetScreenRect().left + 540, table->GetScreenRect().top + 5};
    auto countOf = [&](int row) { return std::atoi(std::string(table->GetCellText(row, 4)).c_str()); };
    visitor.Click(players);
    // The first click may sort upwards; a second one on the same column turns the order round.
    if (countOf(0) < countOf(GAMES - 1)) visitor.Click(players);
    EXPECT_EQ(countOf(0), 16);
    EXPECT_EQ(countOf(GAMES - 1), 0);

    visitor.Click("SEARCH");
    visitor.Type("Old Lighthouse 62");
    int shown = 0, first = TABLE_NONE;
    // Goes from the last row to row 0, so first ends as the lowest shown row. ++shown is never 0
    // here; it only counts.
    for (int row = GAMES; row-- > 0;)
        if (table->IsRowShown(row) && ++shown) first = row;
    EXPECT_EQ(shown, 7);   // 62 and 620 to 625
    ASSERT_NE(first, TABLE_NONE);
    auto* games = visitor.Find<_GLBTableWnd>("SERVERS");
    const int playing = games->CountPlayers("PlayersFiltered");
    EXPECT_GT(playing, 0);
    EXPECT_LT(playing, games->CountPlayers("PlayersCapacity"));

    // A double click opens the page for that very game.
    while (first != TABLE_NONE && !(table->IsRowShown(first) && table->IsRowEnabled(first))) ++first;
    // Sorting moves the rows, so the row's data and not its number leads to the server record.
    const int id = mnu_Menu->GetServerList().servers[static_cast<size_t>(table->GetRowData(first))].id;
    int line = 0;
    for (int row = 0; row < first; ++row) line += table->IsRowShown(row);
    const size_t before = site.Requests().size();
    visitor.MoveTo(visitor.RowPoint("SERVERS", line));
    DoubleClick(visitor.RowPoint("SERVERS", line));
    visitor.Tick(2);
    EXPECT_TRUE(visitor.Sees("SERVERS"));
    // The & after the id matters: without it, 62 would also match 620.
    EXPECT_TRUE(site.Requests(before + 1)[before].line.starts_with("GET /join.html?id=" + std::to_string(id) + "&"));
}

TEST_F(Online, PlayersDetailsAndPings) {
    TestSite site(20);
    Visitor visitor(site);
    ASSERT_TRUE(visitor.LogIn() && visitor.HasRows(20));
    const int players = mnu_Menu->GetServerList().total_players;
    EXPECT_EQ(visitor.Table("PLAYERS")->GetRowCount(), players);
    EXPECT_EQ(visitor.Find<_GLBTableWnd>("PLAYERS")->CountPlayers("PlayersFiltered"), players);

    // "Err" where nobody may ping.
    _TableWnd* table = visitor.Table("SERVERS");
    EXPECT_TRUE(visitor.Until([&] { return table->GetCellText(0, 5) != "???"; }));
    const std::string ping(table->GetCellText(0, 5));
    EXPECT_TRUE(ping == "Err" || (ping[0] >= '0' && ping[0] <= '9')) << ping;

    int disabled = 0, row = 0;
    for (int each = 0; each < 20; ++each) disabled += !table->IsRowEnabled(each);
    EXPECT_EQ(disabled, 2);   // games of another version
    EXPECT_FALSE(visitor.Find("GLB_INFO_BUTTON")->IsEnabled());
    while (table->GetCellText(row, 4).starts_with("0/") || table->IsRowEnabled(row)) ++row;
    visitor.Click(visitor.RowPoint("SERVERS", row));
    visitor.Click("JOIN");   // not this one
    const ServerRecord& server = mnu_Menu->GetServerList().servers[static_cast<size_t>(table->GetRowData(row))];
    mnu_Menu->RefreshServerList();   // the service has news of the player: the game stays chosen
    visitor.Click("GLB_INFO_BUTTON");
    const std::string details = visitor.Find<_MEditWnd>("GLB_INFO_SERVER")->GetText();
    EXPECT_TRUE(details.starts_with(std::string(server.Value(0)) + "\n\n")) << details;
    EXPECT_EQ(visitor.Table("SERVERS", "GLB_INFO_PLAYER")->GetRowCount(), static_cast<int>(server.players.size()));
    EXPECT_FALSE(table->IsVisible());
    visitor.Click("RELOAD");   // what the details showed is gone
    EXPECT_TRUE(table->IsVisible());
    EXPECT_FALSE(visitor.Find("GLB_INFO_BUTTON")->IsEnabled());

    // What is chosen behind the other tab is not joined.
    ASSERT_TRUE(visitor.HasRows(20));
    visitor.Tick();
    for (row = 0; !table->IsRowEnabled(row);) ++row;
    visitor.Click(visitor.RowPoint("SERVERS", row));
    EXPECT_EQ(table->GetSelectedRow(), row);
    visitor.Click("RADIO_TAB_PLAYERS");
    visitor.Click("JOIN");
    // Looks at all requests of the test, so it covers both clicks on JOIN: the one on a disabled
    // game and this one behind the other tab.
    for (const TestWebRequest& request : site.Requests()) EXPECT_EQ(request.line.find("join"), request.line.npos);
}

// A host could else write over the next columns how many play there.
TEST_F(Online, ALongNameStaysInItsColumn) {
    TestSite site(1);
    Visitor visitor(site, 800, 600);
    ASSERT_TRUE(visitor.LogIn() && visitor.HasRows(1));
    const MenuPoint row = visitor.RowPoint("SERVERS", 0);
    auto draw = [&](const std::string& name) {
        site.Put("games.lst", ListDocument()
                                  .Begin()
                                  .Fields({"ServerName", "GameType", "MissionName", "Players", "MaxPlayers"})
                                  .Servers({{.id = 1, .values = {name, "DM", "Cove", "1", "2"}}})
                                  .End());
        visitor.Click("RELOAD");
        EXPECT_TRUE(visitor.HasRows(1));
        // The pointer goes to the same spot for both pictures, so that it cannot make them differ.
        visitor.MoveTo({20, 20});
        return visitor.Draw();
    };
    const Picture usual = draw("W"), endless = draw(std::string(1000, 'W'));
    const int columnEnd = visitor.Table("SERVERS")->GetScreenRect().left + 250;
    auto differ = [&](int from, int to) {
        int count = 0;
        for (int x = from; x < to; ++x) {
            const size_t at = static_cast<size_t>(row.y) * 800 + static_cast<size_t>(x);
            count += usual.pixels[at] != endless.pixels[at];
        }
        return count;
    };
    // The name column has to differ, or the two pictures could be equal merely because the long
    // name never arrived.
    EXPECT_GT(differ(row.x, columnEnd), 20);
    EXPECT_EQ(differ(columnEnd, columnEnd + 300), 0);
}

TEST_F(Online, GamesThatComeDuringALookElsewhereAreThereAfterwards) {
    TestSite site(20);
    Visitor visitor(site);
    ASSERT_TRUE(visitor.LogIn() && visitor.HasRows(20));
    mnu_Menu->LoadServerList(site.Url("games.lst"), /*ping=*/false);
    mnu_Menu->ActivateScreen("MULTI_PLAYER_HOST", PUSH_HISTORY);   // before anything has come
    // The list has to fill while another screen is up, and the table has to show it once BACK
    // returns.
    ASSERT_TRUE(visitor.Until([] { return mnu_Menu->GetServerList().servers.size() == 20; }));
    visitor.Click("BACK");
    EXPECT_EQ(visitor.Screen(), ONLINE_SCREEN);
    EXPECT_TRUE(visitor.HasRows(20));
}

TEST_F(Online, WithoutAPageThereIsAnErrorAndAWayBack) {
    TestSite site(1);
    ProblemLog problems;
    // What a provider shows before it is paid, and other answers that are no page of a service.
    site.Put("provider.html", "<HTML><HEAD><TITLE>Welcome to the hotel</TITLE></HEAD>Your room number: <INPUT></HTML>");
    // The length is given because the text begins with a zero byte; without it the string would be
    // empty.
    site.Put("garbage.html", std::string("\0\xFF<<&<{", 7));
    site.Put("endless.html", std::string((1 << 20) + 1, ' '));
    for (const std::string& address : {site.Url("nowhere.html"), std::string("http://127.0.0.1:1/"), std::string(),
                                       site.Url("provider.html"), site.Url("garbage.html"), site.Url("endless.html")}) {
        Visitor visitor(site);
        main_Switches.startPage = address;
        visitor.Click("QZ_MULTI_PLAYER");
        ASSERT_TRUE(visitor.Sees("ERROR_TEXT")) << address;
        EXPECT_TRUE(std::string(visitor.Find("ERROR_TEXT")->GetValue()).starts_with("The page of the online service"));
        visitor.Click("BACK");
        EXPECT_EQ(visitor.Screen(), "STARTUP");
        // The same visitor tries a good address next, so an error must not outlast the way back.
        main_Switches.startPage = site.Url("index.html");
        EXPECT_TRUE(visitor.OpenStartPage());
    }
}

TEST_F(Online, AServerThatKeepsSilentDoesNotHoldUpTheNextVisit) {
    TestSite site(1);
    ScriptedServer silent;
    Visitor visitor(site);
    main_Switches.startPage = silent.Url();
    visitor.Click("QZ_MULTI_PLAYER");
    // The silent server is ticked in the loop until the request has reached it, so BACK leaves
    // while an answer is still owed.
    ASSERT_TRUE(visitor.Until([&] {
        silent.Tick();
        return !silent.requests.empty();
    }));
    visitor.Click("BACK");
    main_Switches.startPage = site.Url("index.html");
    EXPECT_TRUE(visitor.OpenStartPage());
}

TEST_F(Online, ARememberedLoginStandsInForThePassword) {
    TestSite site(1);
    // Each call is a new visit with its own Visitor. An empty expectedName means that no login is
    // remembered and both fields must be typed; otherwise LOGIN is enabled at once. A failed
    // ASSERT leaves only this lambda, so later visits still run.
    auto logIn = [&](bool remember, const char* expectedName) {
        Visitor visitor(site);
        cfg_Settings.rememberlogin = remember;
        ASSERT_TRUE(visitor.OpenStartPage());
        EXPECT_STREQ(visitor.Find("NAME")->GetValue(), expectedName);
        EXPECT_EQ(visitor.Find("STATIC_QZ_PASSWORD_HIDDEN")->IsVisible(), *expectedName != '\0');
        EXPECT_EQ(visitor.Find("LOGIN")->IsEnabled(), *expectedName != '\0');
        if (!*expectedName) {
            visitor.Click("NAME");
            visitor.Type(SITE_NAME);
            visitor.Click("PASSWORD");
            visitor.Type(SITE_PASSWORD);
        }
        visitor.Click("LOGIN");
        EXPECT_TRUE(visitor.Sees("SERVERS"));
    };
    logIn(true, "");
    logIn(true, SITE_NAME);
    std::string form;
    // Ends with the last form sent, that of the second visit, which typed no password.
    for (const TestWebRequest& request : site.Requests())
        if (!request.form.empty()) form = request.form;
    // Empty and not "none": the field is sent, but without a value.
    EXPECT_EQ(Field(form, "PASSWORD"), "");
    EXPECT_GT(Field(form, "REMEMBERLOGINDATA").size(), 20u) << form;
    logIn(false, "");   // no such thing is wanted
    logIn(true, "");    // and so it is forgotten
}

// Serves the site for a player: `./check site`.
TEST(DISABLED_TestSite, StaysUp) {
    TestSite site;
    static constexpr int USUAL_PORT = 7597;   // where every program of this machine asks
    // The optional lets the gateway be made anew: if Port gives 0 for the usual one, emplace
    // replaces it by a gateway without a fixed port.
    std::optional<TestGateway> gateway(std::in_place, GATEWAY_REPLY, USUAL_PORT);
    if (!gateway->Port()) gateway.emplace(GATEWAY_REPLY);
    std::printf("The gateway is at 127.0.0.1:%d: \"_devzell.txt\" names it where that is not %d.\n", gateway->Port(),
                USUAL_PORT);
    std::printf("Serving the test site. Visit it with\n    ./play /STARTPAGE %s\nCtrl-C ends it.\n",
                site.Url("index.html").c_str());
    std::fflush(stdout);
    for (; site.Runs(); time_Sleep(10)) gateway->Tick();
}
