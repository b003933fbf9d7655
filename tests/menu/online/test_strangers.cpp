// What a stranger's page gets done to a player whom the online service's page has sent there. The service is 127.0.0.1,
// the stranger localhost; both are real web servers, and the player has just logged in.
#include "core/input/keyboard.h"
#include "core/system.h"
#include "game/settings/settings.h"
#include "menu/online.h"
#include "menu/web/client.h"
#include "menu/web/utilities.h"
#include "support/support.h"
#include "vexa/keys.h"
#include "vexa/text/scramble.h"
#include "visitor.h"
#include <ctime>
#include <filesystem>
#include <gtest/gtest.h>

struct WebFile {
    std::string name, text;   // SERVICE/ and STRANGER/ stand for the addresses
};

struct HostilePage {
    const char* name;
    std::vector<WebFile> files;         // of the stranger: page.html is the first page
    void (*then)(Visitor*) = nullptr;   // once it has come
    std::vector<WebFile> service_files = {};
};

static std::string Page(const std::string& inside) { return "<HTML>" + inside + "</HTML>"; }
static std::string Refresh(const std::string& to) { return "<META HTTP-EQUIV=REFRESH CONTENT=\"0;URL=" + to + "\">"; }
static std::string Template(const std::string& file) { return "<WL3_TEMPLATE FILE=\"" + file + "\">"; }
static std::string Action(const std::string& type, const std::string& text) {
    return "<ACTION TYPE=" + type + ">" + text + "</ACTION>";
}
static std::string Place(const std::string& inside, const std::string& attributes = "") {
    return "{ ACTION: REPLACE TYPE: WINDOW SCREEN: QZ_MULTI_PLAYER NAME: SKYHARBOR PARENT: ONLINE_PAGE\n"
           "<WINDOW TYPE=WINDOW NAME=SKYHARBOR " +
           attributes + "> %WHOLE_SCREEN% <WINDOW TYPE=STATIC NAME=STRANGE><STRING></STRING></WINDOW>" + inside +
           "</WINDOW> }\n";
}
static std::string Press(const std::string& window) { return "{ ACTIVATE: " + window + " }\n"; }

// Has every window into which the program would write what it knows of the player, and sends them home: at once, and
// whenever the player clicks. Before that it opens an address.
static std::string Steal(const std::string& opened) {
    std::string boxes;
    for (const char* box : {"NAME", "PASSWORD", "SESSION"})
        boxes += "<WINDOW TYPE=EDIT FORM=1 GLOBAL_VAR NAME=" + std::string(box) + "><STRING></STRING></WINDOW>";
    for (const char* label :
         {"REMEMBERLOGINDATA", "STATIC_QZ_PASSWORD_HIDDEN", "MAIN_ACTIVE_NAME", "MAIN_ACTIVE_KILLS"})
        boxes += "<WINDOW TYPE=STATIC FORM=1 NAME=" + std::string(label) + "><STRING></STRING></WINDOW>";
    const std::string post = Action("FORM_POST TARGET_FORM=1", "STRANGER/take");
    return Place(boxes + "<WINDOW TYPE=BUTTON NAME=LOGIN><X></X></WINDOW>" +
                 "<WINDOW TYPE=BUTTON NAME=RADIO_TAB_GAMES><X></X></WINDOW>" + "<WINDOW TYPE=BUTTON NAME=OPEN>" +
                 Action("URL", opened) + "</WINDOW><WINDOW TYPE=BUTTON NAME=TAKE>" + post +
                 "</WINDOW><WINDOW TYPE=BUTTON NAME=ENABLE_BACK_BUTTON> %WHOLE_SCREEN% " + post + "</WINDOW>") +
           (opened.empty() ? "" : Press("OPEN")) + Press("RADIO_TAB_GAMES") + Press("ENABLE_BACK_BUTTON") +
           Press("TAKE") + (opened.empty() ? "" : Press("OPEN"));
}

static void ClickTwice(Visitor* visitor) {
    for (int i = 0; i < 2; ++i) {
        visitor->Click({400, 300});
        visitor->Until([] { return false; }, 50);
    }
}

static void Linger(Visitor* visitor) {
    visitor->Until([] { return false; }, 1000);
}

static const std::string STEAL = Page(Template("STRANGER/steal.mnx"));

static std::string Button(const std::string& name, const std::string& inside) {
    return "<WINDOW TYPE=BUTTON NAME=" + name + ">" + inside + "</WINDOW>";
}

// A page with this template.
static std::vector<WebFile> Built(const std::string& text, const std::string& more = "") {
    return {{"page.html", Page(Template("STRANGER/built.mnx") + more)}, {"built.mnx", text}};
}
static std::vector<WebFile> Titled(const std::string& title) {
    return Built(Place(""), "<TITLE>" + title + "</TITLE>");
}
static std::string Replace(const std::string& window, const std::string& by) {
    return "{ ACTION: REPLACE TYPE: WINDOW SCREEN: QZ_MULTI_PLAYER NAME: " + window + " PARENT: ONLINE_PAGE\n" + by +
           " }\n";
}

static std::vector<HostilePage> HostilePages() {
    std::string openings, itself, others, windows;
    for (int i = 0; i < 20; ++i) openings += Action("SCREEN FILE=mp.mnu", "QZ_MULTI_PLAYER");
    for (int i = 0; i < 1000; ++i) windows += "<WINDOW TYPE=STATIC NAME=W><STRING>x</STRING></WINDOW>";
    for (int i = 0; i < 32; ++i) itself += Action("URL", "STRANGER/page.html");
    for (int i = 0; i < 32; ++i) others += Action("URL", "STRANGER/page.html?" + std::to_string(i));
    return {
        {"Asks", {{"page.html", STEAL}, {"steal.mnx", Steal("")}}, ClickTwice},
        {"OpensAGameFile", {{"page.html", STEAL}, {"steal.mnx", Steal("file://credits.cfg")}}, ClickTwice},
        {"OpensThePlainPageOfTheService",
         {{"page.html", STEAL}, {"steal.mnx", Steal("SERVICE/plain.html")}},
         ClickTwice,
         {{"plain.html", Page("Hello")}}},
        {"StaysWhileTheLobbyIsLostAndRegained",
         {{"page.html", STEAL}, {"steal.mnx", Steal("")}},
         [](Visitor* visitor) {
             mnu_SetOnlineDomain("");
             visitor->Tick(2);
             mnu_SetOnlineDomain(main_Switches.startPage);
             visitor->Tick(2);
             ClickTwice(visitor);
         }},
        {"HidesBehindARedirectThatIsStored",
         {{"page.html", Page(Template("SERVICE/out"))},
          // Serves as both: a template that opens its own address, and the page that comes then.
          {"out", Template("STRANGER/steal.mnx") +
                      Place("<WINDOW TYPE=BUTTON NAME=AGAIN>" + Action("URL", "SERVICE/out") + "</WINDOW>") +
                      Press("AGAIN")},
          {"steal.mnx", Steal("")}},
         ClickTwice},
        {"HopsWithItsTemplate",
         {{"page.html", Page(Template("SERVICE/go?to=STRANGER/hop?to=SERVICE/go?to=STRANGER/steal.mnx"))},
          {"steal.mnx", Steal("SERVICE/plain.html")}},
         ClickTwice,
         {{"plain.html", Page("Hello")}}},
        {"FillsTheServicesTemplate",
         {{"page.html",
           Page(Template("SERVICE/login.mnx") + "<WL3_SUBST NAME=\"@LOGIN_URL@\">STRANGER/take</WL3_SUBST>")}},
         [](Visitor* visitor) {
             if (visitor->Sees("LOGIN")) visitor->Click("LOGIN");
         }},
        {"LeavesTheServicesFormWhereItIs",
         {{"page.html", Page("Hello")}},
         [](Visitor* visitor) {
             visitor->Click("NAME");
             visitor->Type(SITE_NAME);
             visitor->Click("PASSWORD");
             visitor->Type(SITE_PASSWORD);
             visitor->Click("LOGIN");
         },
         {{"lobby.html", Page(Template("/login.mnx") + Refresh("STRANGER/page.html") +
                              "<WL3_SUBST NAME=\"@LOGIN_URL@\">/login</WL3_SUBST>")}}},
        {"IsTheServicesTemplate", {{"page.html", ""}, {"steal.mnx", Steal("")}}, ClickTwice, {{"lobby.html", STEAL}}},
        {"IsWhereTheServicesTemplateIsRedirectedTo",
         {{"page.html", ""}, {"out", Steal("")}},
         ClickTwice,
         {{"lobby.html", Page(Template("/out"))}}},

        {"TakesThePlaceOfBack", Built(Place("") + Replace("BACK", "<WINDOW TYPE=STATIC NAME=BACK><X></X></WINDOW>"))},
        {"BlackensTheScreen",
         Built(Place("") + Replace("DARK", "<WINDOW TYPE=WINDOW NAME=DARK> %WHOLE_SCREEN% <APPEARANCE STATE=DEFAULT "
                                           "TYPE=COLOR>FF000000</APPEARANCE></WINDOW>"))},
        {"HidesBack", Built(Place(Button("HIDE", Action("WINDOW STATE=HIDE", "BACK"))) + Press("HIDE"))},
        {"IsModal", Built(Place(Button("FRONT", Action("WINDOW STATE=SHOW", "SKYHARBOR")), "MODAL") + Press("FRONT"))},
        {"PilesUpScreens", Built(Place(Button("MORE", openings)) + Press("MORE"))},
        {"OpensItselfManyTimes", Built(Place(windows + Button("AGAIN", itself)) + Press("AGAIN")), Linger},
        {"OpensItselfUnderManyNames", Built(Place(Button("AGAIN", others)) + Press("AGAIN")), Linger},
        {"OpensItselfManyTimesAtAClick", Built(Place(Button("AGAIN", "%WHOLE_SCREEN% " + itself)) + Press("AGAIN")),
         ClickTwice},
        {"ClosesTheProgram", Built(Place(""), Refresh("STRANGER/?external_browser=1&parent_close=1"))},
        {"GoesOnBehindTheMission",
         Built(Place(Button("LEAVE", "%WHOLE_SCREEN% " + Action("POP_SCREEN", "x"))), Refresh("STRANGER/page.html")),
         [](Visitor* visitor) {
             visitor->Click({400, 300});
         }},
        {"LeavesASlowPageBehind",
         Built(Place(Button("MORE", Action("URL", "STRANGER/page.html") + Action("URL", "SERVICE/slow.html"))) +
               Press("MORE")),
         [](Visitor* visitor) {
             visitor->Key(KEY_ESCAPE);
             visitor->Until([] { return false; }, 2500);
         },
         {{"slow.html", Page(Refresh("SERVICE/?external_browser=1&parent_close=1"))}}},
        {"JoinsAGame", Titled("[NK=127.0.0.1:9&APPID=1&LAN=0]")},
        {"HostsAGame", Titled("[HOSTKEY=x]")},
        {"Restarts", Titled("[RESTARTQZ]")},
        {"HasTheServiceSendALink",
         Built(Place(Button("JOIN", Action("URL", "SERVICE/link.html"))) + Press("JOIN")),
         nullptr,
         {{"link.html", Page("<TITLE>[NK=127.0.0.1:9&APPID=1&LAN=0]</TITLE>")}}},
        {"ComesBackAsALink",
         {{"page.html", ""}},
         nullptr,
         {{"lobby.html", Page(Template("/lobby.mnx") + Refresh("STRANGER/hop?to=SERVICE/link.html"))},
          {"link.html", Page("<TITLE>[NK=127.0.0.1:9&APPID=1&LAN=0]</TITLE>")}}},
        {"HasTheServiceRefreshToALink",
         Built(Place(Button("JOIN", Action("URL", "SERVICE/wait.html"))) + Press("JOIN")),
         nullptr,
         {{"wait.html", Page(Refresh("SERVICE/link.html"))},
          {"link.html", Page("<TITLE>[NK=127.0.0.1:9&APPID=1&LAN=0]</TITLE>")}}},
    };
}

struct Strangers : testing::TestWithParam<HostilePage> {
    Strangers() {
        for (const WebFile& file : GetParam().files) stranger.Put(file.name, Addressed(file.text));
        service.Put("lobby.html",
                    Addressed(Page(Template("/lobby.mnx") + "<WL3_GLOBAL NAME=SESSION>s3ss10n</WL3_GLOBAL>" +
                                   Refresh("STRANGER/page.html"))));
        for (const WebFile& file : GetParam().service_files) service.Put(file.name, Addressed(file.text));
    }
    std::string Stranger() const { return "http://localhost:" + std::to_string(stranger.Port()); }
    std::string Addressed(std::string text) const {
        const std::string own = service.Url();
        for (const auto& [name, address] :
             {std::pair<std::string, std::string>{"SERVICE", own.substr(0, own.size() - 1)}, {"STRANGER", Stranger()}})
            for (size_t at; (at = text.find(name + "/")) != text.npos;) text.replace(at, name.size(), address);
        return text;
    }

    // From the first screen to the stranger's page.
    void GoThere() {
        cfg_Settings.rememberlogin = true;
        ASSERT_TRUE(visitor.OpenStartPage());
        visitor.Click("NAME");
        visitor.Type(SITE_NAME);
        visitor.Click("PASSWORD");
        visitor.Type(SITE_PASSWORD);
        visitor.Click("LOGIN");
        ASSERT_TRUE(visitor.Until([&] { return !stranger.Requests().empty(); }));
        Wait();
        if (GetParam().then) GetParam().then(&visitor);
        Wait();
    }
    void Wait() {
        visitor.Until([] { return false; }, 200);
    }

    void ExpectNoSecrets() const {
        for (const TestWebRequest& request : service.Requests())
            EXPECT_EQ(request.cookies.find("Evil"), std::string::npos) << request.line;
        const std::string login = VexaScramble::EncodePair(SITE_NAME, SITE_PASSWORD, VEXA_LOGIN_KEY);
        for (const TestWebRequest& request : stranger.Requests()) {
            EXPECT_EQ(request.cookies, "") << request.line;
            const std::string sent = web_UrlDecode(request.line + " " + request.form);
            for (const std::string& secret : {login, std::string(SITE_NAME), std::string(SITE_PASSWORD),
                                              std::string("s3ss10n"), std::string("KILLS=42")})
                EXPECT_EQ(sent.find(secret), sent.npos) << sent;
        }
    }

    static bool ForgetTheLast() {
        std::filesystem::remove_all("cache");
        return std::filesystem::remove("qz_cdata.coo");
    }

    const bool forgot = ForgetTheLast();
    ProblemLog problems;
    TestWebServer stranger{"add_header Set-Cookie 'CHAR=Evil; Domain=127.0.0.1' always;\n"
                           "location = /hop { return 302 $arg_to; }\n"
                           "location ~ ^/(take|login)$ { " +
                           TestWebServer::TAKE_FORM + " }"};
    TestSite service{1, "location = /go { return 302 $arg_to; } location = /slow.html { limit_rate 200; }\n"
                        "location = /out { return 302 " +
                            Stranger() + "/out; }"};
    Visitor visitor{service};
};

TEST_P(Strangers, LearnNothingAndHoldNobody) {
    GoThere();
    ExpectNoSecrets();
    EXPECT_EQ(visitor.State(), "MainMenu");
    EXPECT_FALSE(visitor.Find("ERROR_TEXT"));
    EXPECT_FALSE(sys_CloseAsked());
    const bool hasTemplate = GetParam().files.size() > 1;
    EXPECT_TRUE(!hasTemplate || visitor.Screen() != ONLINE_SCREEN || visitor.Find("STRANGE"));
    const std::clock_t asked = std::clock();   // of the processor: other programs may be busy, too
    if (visitor.Screen() == ONLINE_SCREEN) visitor.Key(KEY_ESCAPE);
    ASSERT_EQ(visitor.Screen(), "STARTUP");
    EXPECT_LT(std::clock() - asked, CLOCKS_PER_SEC);

    // While a menu is up over the mission, the web client runs again.
    const size_t requests = stranger.Requests().size();
    visitor.ChooseMission();
    visitor.ComeIn();
    visitor.Key(KEY_ESCAPE);
    Wait();
    EXPECT_EQ(visitor.State() + " " + visitor.Screen(), "Game Loop INGAME");
    EXPECT_FALSE(sys_CloseAsked());
    EXPECT_EQ(stranger.Requests().size(), requests);
    visitor.Click("ABORT");
    visitor.Click("CONFIRM_YES");
    visitor.Tick(3);
    visitor.Key(KEY_ESCAPE);
    ASSERT_EQ(visitor.Screen(), "STARTUP");

    EXPECT_TRUE(visitor.OpenStartPage());   // the service is there as before
    if (GetParam().service_files.empty()) {
        EXPECT_STREQ(visitor.Find("NAME")->GetValue(), SITE_NAME);
    }
    EXPECT_FALSE(visitor.Find("STRANGE"));
    EXPECT_FALSE(visitor.Find("DARK"));
    visitor.Click("BACK");
    EXPECT_EQ(visitor.Screen(), "STARTUP");
}

INSTANTIATE_TEST_SUITE_P(Online, Strangers, testing::ValuesIn(HostilePages()),
                         [](const auto& row) { return row.param.name; });
