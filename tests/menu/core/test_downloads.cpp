// Templates and downloaded pages: what they can do, and what a hostile server must not get done with them.
#include "heard.h"
#include "menu/cache/caches.h"
#include "menu/web/client.h"
#include "menu/widgets/text/edit.h"
#include "support/online/scriptedserver.h"
#include <filesystem>

// Feeds pages and templates to a menu from a scripted server and checks what they manage to do.
// Replace, Body and PRESS_BODY put together the text of a template; Download serves it under a
// fresh name, hands the menu a page that names it, and lets menu and server take turns until the
// traffic has settled. Afterwards Requests tells what was fetched or posted, Heard what was sent
// to the program, and menu.problems what was logged. Attacks is a table of such templates, which
// GetNowhere runs one by one through the same checks.
static std::string Replace(const char* screen, const char* name, const char* parent, const std::string& body) {
    return std::string("{ACTION: REPLACE TYPE: WINDOW SCREEN: ") + screen + " NAME: " + name + " PARENT: " + parent +
           "\n" + body + "}";
}

// The window is itself a button, so an action placed inside it runs when BODY is pressed. Its form
// 9 keeps it out of the form 1 that the tests post.
static std::string Body(const std::string& inside) {
    return Replace("QZ_MULTI_PLAYER", "BODY", "SKYHARBOR",
                   test_Window("BUTTON FORM=9", "BODY", {0, 0, 100, 100}, inside));
}

static const std::string PRESS_BODY = "{ACTIVATE: BODY }";

struct MenuDownloads : MenuTest {
    ScriptedServer server;
    std::string template_file = "page.mnx";

    MenuDownloads() {
        const std::string reset = test_Window("BUTTON", "RESET", {}, Action("APPMSG", "RESET"));
        const std::string secret = test_Window("STATIC", "PASSWORD", {}, "<STRING>secret</STRING>");
        const std::string typed = test_Window("EDIT PASSWORD", "GAME_PASSWORD", {}, "<STRING>secret</STRING>");
        auto screen = [](const char* name, const std::string& windows) {
            return test_Screen(name,
                               test_Window("PLAIN", name, {}, test_Window("PLAIN", "MAIN", {0, 0, 800, 600}, windows)));
        };
        // The player and host screens hold what a template must not touch: a RESET that sends a
        // message when pressed, and a PASSWORD with text in it. HOSTMNX and the BODY inside
        // SKYHARBOR are there beforehand as the windows that templates may replace.
        file_Replace("all.mnu",
                     screen("PLAYER_INFO", reset + secret) + screen("INGAME", "") +
                         screen("MULTI_PLAYER_HOST", reset + secret + test_Window("PLAIN", "HOSTMNX", {})) +
                         screen("QZ_MULTI_PLAYER", typed + test_Window("PLAIN", "SKYHARBOR", {0, 0, 800, 600},
                                                                       test_Window("STATIC", "BODY", {}))));
        menu->LoadScreenFile("all.mnu");
        menu->ActivateScreen(ONLINE_SCREEN, PUSH_HISTORY);
        menu->AddHandler(OnMessage);
        web_SetServiceHost(SERVICE_START_PAGE, server.Url());   // strangers may do even less
    }

    void Serve() {
        constexpr int TICKS = 5;   // there, back, and what that sets going
        for (int i = 0; i < TICKS; ++i) {
            // The menu goes first, so that its requests are out when the server ticks. The Update
            // after the loop takes in the last answers.
            menu->Update();
            server.Tick();
        }
        menu->Update();
    }

    // Each under a name of its own: templates are cached.
    void Download(const std::string& text, PageBlocks page = {}) {
        server.answers["/" + template_file] = test_WebPage(text);
        // exchange returns the name just served and leaves a longer one for the next call:
        // page.mnx, then another-page.mnx, then another-another-page.mnx.
        page.template_file = std::exchange(template_file, "another-" + template_file);
        menu->OnPageRead(server.Url(), page);
        Serve();
        menu->Draw();
    }

    // The paths that were fetched and the forms that were posted.
    Lines Requests() const {
        Lines lines;
        for (const std::string& request : server.requests) {
            // For "GET /now HTTP/1.0" the slash is at 4, so the path starts at 5 and ends before
            // the blank at 8, which gives "now". A query is cut off in the same way. For a POST
            // the body counts, which begins four characters on, behind the empty line.
            const size_t path = request.find('/') + 1;
            lines.push_back(request.starts_with("POST")
                                ? request.substr(request.find("\r\n\r\n") + 4)
                                : request.substr(path, request.find_first_of("? ", path) - path));
        }
        return lines;
    }
};

TEST_F(MenuDownloads, APageFillsItsTemplateAndPostsItsForm) {
    // @A@ becomes "a+b @B@", and @B@ in turn "&amp;c", which the window reads as "&c". The post
    // encodes plus, blank and ampersand, hence a%2Bb%20%26c. ID=7 comes from the page's form 1, by
    // way of @WL3_FORM_1@.
    const std::string user = test_Window("STATIC FORM=1", "USER", {}, "<STRING>@A@</STRING>");
    Download(Body("@WL3_FORM_1@" + user + Action("FORM_POST TARGET_FORM=1", "login")) + PRESS_BODY,
             {.substitutions = {{"", "x"}, {"@A@", "a+b @B@"}, {"@B@", "&amp;c"}},
              .forms = {{1, {{"ID", "7"}}}},
              .globals = {{"GREETING", "Hello"}}});
    EXPECT_EQ(Requests(), (Lines{"page.mnx", "ID=7&USER=a%2Bb%20%26c"}));
    EXPECT_STREQ(menu->GetVariable("greeting"), "Hello");
    EXPECT_EQ(menu.problems.Lines(), Lines{});
}

TEST_F(MenuDownloads, TitlesAreCommandsAndARefreshWaits) {
    menu->AddHandler(OnMenu);
    // What stands before the bracket is dropped from the title. The first refresh has 60 seconds
    // to go and is not fetched, while the second goes out at once, without its trailing blank and
    // line break.
    menu->OnPageRead(server.Url("/a"), {.title = "12. [hostkey=5]", .refresh_address = "later", .refresh_seconds = 60});
    menu->Update();
    menu->OnPageRead(server.Url(), {.title = "[RESTARTQZ]", .refresh_address = "now \r\n"});
    Serve();
    EXPECT_TRUE(menu->IsDownloading());
    // A null page means that the fetch failed. It ends the download and is heard as event 8, as in
    // the test of failed pages below.
    menu->OnPageReceived("now", nullptr);
    EXPECT_FALSE(menu->IsDownloading());
    EXPECT_EQ(Heard(), (Lines{"7 [hostkey=5]", "11 [RESTARTQZ]", "8 "}));
    EXPECT_EQ(Requests(), Lines{"now"});
}

TEST_F(MenuDownloads, ALocalTemplateReachesEveryScreenAndTheHostPanelIsOpenToAll) {
    const std::string label = test_Window("STATIC", "RESET", {}, "<STRING>@ERROR_MSG@</STRING>");
    file_Replace("error.mnx", Replace("PLAYER_INFO", "RESET", "MAIN", label));
    // A template from the disk may replace RESET on PLAYER_INFO. The same from the server is
    // refused, as the OtherScreen entry below shows, while HOSTMNX on the host screen is open to
    // it.
    EXPECT_EQ(menu->OpenPage("error.mnx", {{"@ERROR_MSG@", "No."}}), MENU_OK);
    EXPECT_STREQ(menu->FindWindow("PLAYER_INFO", "RESET")->GetValue(), "No.");
    Download(Replace("MULTI_PLAYER_HOST", "HOSTMNX", "MAIN", test_Window("PLAIN", "HOSTMNX", {1, 2, 3, 4})));
    EXPECT_TRUE(menu->FindWindow("MULTI_PLAYER_HOST", "HOSTMNX")->IsDownloaded());
}

TEST_F(MenuDownloads, ThePlayersOwnClickOrKeySendsAMessage) {
    // The same kind of action is refused when the template presses BODY itself, as in the Message
    // entry below. Here the press is the player's, once by mouse within BODY's 100 by 100 and once
    // by hotkey.
    Download(Body(Action("APPMSG", "UPDATE") + "<HOTKEY>u</HOTKEY>"));
    menu.Click(10, 10);
    menu.Type("u");
    EXPECT_EQ(Heard(), (Lines{"UPDATE", "UPDATE"}));
}

TEST_F(MenuDownloads, VariablesFillItsBoxesButNotWithAnotherScreensText) {
    auto box = [](const char* name) { return test_Window("EDIT GLOBAL_VAR FORM=1", name, {0, 0, 50, 20}); };
    menu.Load("OPTIONS", box("KEY"));
    menu->Find<_EditWnd>("OPTIONS", "KEY")->InsertText("secret", 1);
    ASSERT_STREQ(menu->GetVariable("KEY"), "secret");
    Download(Body(box("USER")));
    menu.Get<_EditWnd>("USER")->InsertText("me", 1);

    // Three boxes, three outcomes: KEY stays empty because its text was typed on the OPTIONS
    // screen, USER keeps what was typed into an earlier page's box, and CLAN takes the value that
    // this page brings along.
    Download(Body(box("KEY") + box("USER") + box("CLAN") + Action("FORM_POST TARGET_FORM=1", "login")) + PRESS_BODY,
             {.globals = {{"CLAN", "ours"}}});
    EXPECT_EQ(Requests().back(), "KEY=&USER=me&CLAN=ours");
}

TEST_F(MenuDownloads, EverNewDrawFlagsDoNotLoadAPictureEverAgain) {
    int highest = 0;
    for (uint32_t flags = 0; flags < 100; ++flags) {
        const int handle = ImageCache_Load("test_cells.png", IMAGE_FROM_FILE, flags);
        ASSERT_NE(handle, 0);
        // The highest handle shows how many pictures were added. An entry for each of the 100 flag
        // values would take it far beyond 20.
        highest = std::max(highest, handle);
    }
    EXPECT_LT(highest, 20);
}

TEST_F(MenuDownloads, ATablesPictureComesFromTheWebInPlaceOfThePlaceholder) {
    test_WritePng("art.png", 24, 12, [](int, int) { return 0xFF208040; });
    Bytes picture;
    file_ReadDiskAll("art.png", &picture);
    server.answers["/art.png"] = test_WebPage(std::string(picture.begin(), picture.end()));
    // The table's picture is expected to get the handle after this one, so no other picture may be
    // loaded in between. Both rows show the same picture, which must be fetched once.
    const int art = ImageCache_Load("test_cells.png", IMAGE_FROM_FILE, DRAW_STANDARD_TRANSPARENT) + 1;
    const std::string column = "<COLUMN COUNT=1><SUBST VALUE=a URL>" + server.Url("/art.png?1") + "</SUBST></COLUMN>";
    const std::string rows = "<ITEMS><ROW><ITEM COLUMN=0>a</ITEM></ROW><ROW><ITEM COLUMN=0>a</ITEM></ROW></ITEMS>";
    menu.Open("S", test_Window("TABLE", "W", {0, 0, 100, 100}, "<FONT><NAME>Arial22</NAME></FONT>" + column + rows));
    EXPECT_EQ(ImageCache_Width(art), 4);   // the placeholder's
    Serve();
    EXPECT_EQ(ImageCache_Width(art), 24);
    EXPECT_EQ(server.requests.size(), 1u);
    EXPECT_EQ(menu.problems.Lines(), Lines{});
}

TEST_F(MenuDownloads, ADamagedPictureIsFetchedAgain) {
    test_WritePng("art.png", 24, 12, [](int, int) { return 0xFF208040; });
    Bytes file;
    file_ReadDiskAll("art.png", &file);
    const std::string whole(file.begin(), file.end());
    auto load = [&] { return ImageCache_Load(server.Url("/art.png"), IMAGE_FROM_ADDRESS, DRAW_STANDARD_TRANSPARENT); };
    // Half a file arrives but cannot be decoded. The second load has to return the same handle and
    // still ask the server again, or the placeholder would stay for good.
    server.answers["/art.png"] = test_WebPage(whole.substr(0, whole.size() / 2));
    const int art = load();
    Serve();
    EXPECT_EQ(ImageCache_Width(art), 4);   // the placeholder's
    server.answers["/art.png"] = test_WebPage(whole);
    EXPECT_EQ(load(), art);
    Serve();
    EXPECT_EQ(ImageCache_Width(art), 24);
    EXPECT_EQ(menu.problems.Lines().size(), 1u);
}

TEST_F(MenuDownloads, AFailedPageAndAFailedTemplateAreTold) {
    const ScriptedAnswer missing = {"HTTP/1.0 404 Not Found\r\n\r\n"};
    server.answers["/page"] = server.answers["/template.mnx"] = missing;
    menu->AddHandler(OnMenu);
    menu->OpenUrl(server.Url("/page"));
    Serve();
    menu->OnPageRead(server.Url(), {.template_file = "template.mnx"});
    Serve();
    EXPECT_EQ(Heard(), (Lines{"8 ", "8 "}));
    EXPECT_FALSE(menu->IsDownloading());
    EXPECT_EQ(menu.problems.Lines().size(), 2u);
}

// The name becomes the name of the test, so it must be unique and made of letters and digits.
struct Attack {
    const char* name;
    std::string text;
    const char* refusal;   // part of the line in the log; none: it is harmless, and must stay so
};

static std::string Repeated(const std::string& text, int count) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
}

static std::vector<Attack> Attacks() {
    const auto action = MenuTest::Action;
    const std::string evil = test_Window("STATIC", "EVIL", {});
    // Goes to the host screen, so that whatever follows in the template acts where the RESET and
    // the PASSWORD are.
    const std::string toHost = action("SCREEN FILE=all.mnu", "MULTI_PLAYER_HOST");
    const std::string font = "<FONT><NAME>Arial22</NAME></FONT>";
    auto window = [&](const char* type, const std::string& inside, MenuRect rect = {0, 0, 100, 100}) {
        return Body(font + test_Window(type, "W", rect, inside));
    };
    // Nine times a plain item and a row whose cell names column -7, so the lists and tables below
    // also have to cope with a column that does not exist.
    const std::string items = "<ITEMS>" + Repeated("<ITEM>a</ITEM><ROW><ITEM COLUMN=-7>a</ITEM></ROW>", 9) + "</ITEMS>";
    // The order is by what is tried: windows and presses on other screens, reading what was typed,
    // paths into folders, sheer size or depth, and odd numbers. Names such as local.mnx, again.mnx
    // and private/ are files that GetNowhere writes. DeepBySteps stays below 64 levels in each
    // template text but puts 40 into a window that is already 40 deep, so the limit has to count
    // the windows around it as well.
    return {
        {"OtherScreen", Replace("PLAYER_INFO", "RESET", "MAIN", evil), "may not replace"},
        {"HostsOwnWindow", Replace("MULTI_PLAYER_HOST", "PASSWORD", "HOSTMNX", evil), "may not replace"},
        {"BesideHostPanel", Replace("MULTI_PLAYER_HOST", "X", "MAIN", evil), "may not replace"},
        {"PanelByOtherName", Replace("MULTI_PLAYER_HOST", "HOSTMNX", "MAIN", evil), "may only build"},
        {"Impostor",
         Replace("MULTI_PLAYER_HOST", "HOSTMNX", "MAIN",
                 test_Window("PLAIN", "HOSTMNX", {}, evil + test_Window("EDIT", "password", {}))),
         "may not take the name"},
        {"PressElsewhere", Body(action("SCREEN FILE=all.mnu", "PLAYER_INFO")) + PRESS_BODY + "{ACTIVATE: RESET }",
         "may not press"},
        {"PressOnHost", Body(toHost) + PRESS_BODY + "{ACTIVATE: RESET }", "may not press"},
        {"ByLocalTemplate", Body(action("MNX", "local.mnx")) + PRESS_BODY, "may not replace"},
        {"Message", Body(action("APPMSG", "UPDATE")) + PRESS_BODY, "may not send"},
        {"InGameScreen", Body(action("SCREEN FILE=all.mnu", "ingame")) + PRESS_BODY, "without a mission"},

        {"RemovesByLoading", Body(action("SCREEN FILE=other.mnu", "PLAYER_INFO")) + PRESS_BODY, nullptr},
        {"PictureAsSound", Body("<SOUND STATE=MOUSEIN TRIGGER=X>test_brush.png</SOUND>"), "sound bank"},

        {"FormZero", Body(action("FORM_POST", "post") + toHost) + PRESS_BODY, nullptr},
        {"Field", Body(action("URL FIELD=PASSWORD", "") + toHost) + PRESS_BODY, "may not read"},
        {"FormWithGamePassword", Body(action("FORM_POST", "post")) + PRESS_BODY, nullptr},
        {"FieldWithGamePassword", Body(action("URL FIELD=GAME_PASSWORD", "")) + PRESS_BODY, "may not read"},

        {"PagePath", Body(action("SCREEN FILE=private/secret.mnu", "SECRET")) + PRESS_BODY, "the path"},
        {"TemplatePath", Body(action("MNX", "private\\secret.mnu")) + PRESS_BODY, "the path"},
        {"AddressPath", Body(action("URL", "file://private/secret.mnu")) + PRESS_BODY, "may not open"},
        {"Program", Body(action("URL EXTERNAL_BROWSER", "/bin/sh")) + PRESS_BODY, "web addresses"},
        {"PicturePath", Body("<APPEARANCE STATE=DEFAULT TYPE=IMAGE>private/secret.png</APPEARANCE>"), "the path"},
        {"CursorPath", Body("<CURSOR><FILE>../secret.png</FILE></CURSOR>"), "the path"},
        {"FramePath", Body("<FRAME><BRUSH>/secret.png</BRUSH></FRAME>"), "the path"},
        {"PartPath", window("SCROLL", "<SHUTTLE STATE=DEFAULT TYPE=IMAGE>private/secret.png</SHUTTLE>"), "the path"},
        {"CreditsPath", window("MARQUEE_WND", "<DATASOURCE>private/secret.cfg</DATASOURCE>"), "the path"},
        {"CellPath", window("TABLE", "<ITEMS><ROW><ITEM TYPE=BITMAP>private/secret.png</ITEM></ROW></ITEMS>"),
         "the path"},
        {"SubstitutePath", window("TABLE", "<COLUMN><SUBST VALUE=a FILE>private/secret.png</SUBST></COLUMN>" + items),
         "the path"},
        {"SpinPath", window("SPINLIST", "<ITEMS><ITEM TYPE=IMAGE>private/secret.png</ITEM></ITEMS>"), "the path"},
        {"FontPath", Body("<FONT><NAME>private/secret</NAME></FONT>"), "the path"},
        {"SoundPath", Body("<SOUND STATE=MOUSEIN TRIGGER=X>private/secret.lwf</SOUND>"), "the path"},
        {"TextPath", Body("<TEXT_RSRC>private/secret.bin</TEXT_RSRC><STRING TYPE=ID>A</STRING>"), "the path"},

        {"Growth", Body("<STRING>@G@</STRING>"), "larger than 1 MB"},
        {"UnclosedBlock", Body(evil) + "{ACTIVATE: BODY", "without an end"},
        {"MalformedBody", Replace("QZ_MULTI_PLAYER", "BODY", "SKYHARBOR", "</WINDOW>"), "page.mnx, line 2"},
        {"Deep", Body(Repeated("<WINDOW TYPE=STATIC><X></X>", 20000)), "more than 64 deep"},
        {"DeepParts", Body(Repeated("<WINDOW TYPE=LIST><SCROLLBAR>", 20000)), "more than 64 deep"},
        {"DeepBySteps",
         Body(Repeated("<WINDOW TYPE=X><X></X>", 40) + "<WINDOW TYPE=X NAME=LOW><X></X>") +
             Replace("QZ_MULTI_PLAYER", "X", "LOW", Repeated("<WINDOW TYPE=X><X></X>", 40) + evil),
         "more than 64 deep"},
        {"Many", Body(Repeated("<WINDOW TYPE=X><X></X></WINDOW>", 20000)), "more than 10000 windows"},
        {"Reopening", Body(action("MNX", "again.mnx")) + PRESS_BODY, "keeps opening"},
        {"Refetching", Body(action("URL", "next")) + Repeated(PRESS_BODY, 900), "keeps opening"},
        {"ManyPresses", Body("") + Repeated(PRESS_BODY, 900), "keeps pressing"},
        {"ManyHeaders", Repeated(PRESS_BODY, 5000), "too many headers"},
        {"RemovesAPart", window("LIST", items) + Replace("QZ_MULTI_PLAYER", "LISTWND_SCROLL", "X", ""), nullptr},

        {"CellSize", Body("<FRAME><STENCIL SIZE=2000000000>test_cells.png</STENCIL></FRAME>"), "three by three"},
        {"CellSizeZero", Body("<FRAME><STENCIL>test_cells.png</STENCIL></FRAME>"), "three by three"},
        {"Frames", Body("<APPEARANCE STATE=DEFAULT TYPE=IMAGE HEIGHT=0 MAP_STATE=-9>test_cells.png</APPEARANCE>"),
         nullptr},
        {"RowHeight", window("LIST", "<MIN_ITEM_HEIGHT>0</MIN_ITEM_HEIGHT>" + items), nullptr},
        {"ShuttleTravel", window("SCROLL", "<HEIGHT>2147483647</HEIGHT>"), nullptr},
        {"HugePlace", window("LIST", items, {-2000000000, -2000000000, 2000000000, 2000000000}), nullptr},
        {"Columns",
         window("TABLE", "<COLUMN COUNT=2000000000><HEADER COLUMN=99999 PRIMARY_SORT>a</HEADER></COLUMN>"
                         "<MIN_ITEM_HEIGHT>0</MIN_ITEM_HEIGHT>" +
                             items),
         nullptr},
        {"EditWithoutFont", Body(test_Window("EDIT", "W", {0, 0, 50, 50}, "<STRING>text</STRING>")), nullptr},
        {"NestedEdits",
         Body(Repeated("<WINDOW TYPE=EDIT><X></X>", 50) + "<WINDOW TYPE=COMBOBOX NAME=W><X></X>") + "{ACTIVATE: W }",
         nullptr},
        {"NestedRadioEdits", Body(Repeated("<WINDOW TYPE=RADIOEDIT><X></X>", 50)), nullptr},
    };
}

struct HostileTemplates : MenuDownloads, testing::WithParamInterface<Attack> {};

TEST_P(HostileTemplates, GetNowhere) {
    // These files really exist, so that a path which got through would find something and show in
    // the checks below. local.mnx holds a replacement that a local page may make but a downloaded
    // one may not pass on.
    std::filesystem::create_directory("private");
    file_Replace("private/secret.mnu", test_Screen("SECRET", ""));
    test_WritePng("private/secret.png", 4, 4, [](int, int) { return 0u; });
    file_Replace("local.mnx", Replace("PLAYER_INFO", "RESET", "MAIN", test_Window("STATIC", "EVIL", {})));
    file_Replace("other.mnu", test_Screen("OTHER", ""));
    // Fifty presses of BODY, whose action opens this very file again: without a limit, each
    // opening would bring fifty more.
    file_Replace("again.mnx", Repeated(PRESS_BODY, 50));
    PageBlocks page;
    // Each round turns every @G@ into ten. From 3 bytes, five rounds make 300,000 and the sixth
    // 3,000,000, so the 1 MB limit must stop it long before the twentieth.
    page.substitutions.assign(20, {"@G@", Repeated("@G@", 10)});
    // The handle that the next new picture would get. private/secret.png is 4 pixels wide, so a
    // width of 4 there would mean that it was loaded.
    const int nextImage = ImageCache_Load("test_cells.png", IMAGE_FROM_FILE, DRAW_STANDARD_TRANSPARENT) + 1;

    Download(GetParam().text, page);
    // Works whatever window the template has built with a press, a drag and a key. The button is
    // let go outside BODY, so that this does not count as the player's own click, which may send a
    // message.
    menu.Press(90, 50);
    menu.Move(90, 90);
    menu.Release(500, 500);
    menu.Type("a");

    if (GetParam().refusal) {
        EXPECT_TRUE(menu.problems.Mentions(GetParam().refusal)) << testing::PrintToString(menu.problems.Lines());
    }
    EXPECT_EQ(Heard(), Lines{});
    EXPECT_FALSE(menu->IsActiveScreen("INGAME") || menu->IsActiveScreen("SECRET"));
    EXPECT_NE(ImageCache_Width(nextImage), 4);
    EXPECT_TRUE(ImageCache_Load("test_brush.png", IMAGE_FROM_FILE, DRAW_STANDARD));
    for (const char* screen : {"PLAYER_INFO", "MULTI_PLAYER_HOST", "QZ_MULTI_PLAYER"})
        EXPECT_FALSE(menu->FindWindow(screen, "EVIL")) << screen;
    EXPECT_TRUE(menu->FindWindow("PLAYER_INFO", "RESET") && menu->FindWindow("MULTI_PLAYER_HOST", "PASSWORD"));
    // The word is in both password windows and in the names of the forbidden files, so one search
    // covers typed text and paths alike.
    for (const std::string& request : server.requests) EXPECT_EQ(request.find("secret"), request.npos) << request;
}

INSTANTIATE_TEST_SUITE_P(Menu, HostileTemplates, testing::ValuesIn(Attacks()),
                         [](const auto& row) { return row.param.name; });

TEST_F(MenuDownloads, APageCannotNameAPathForItsTemplateOrRefresh) {
    // The scheme is in capitals once and in small letters once, so the check has to hold for both
    // spellings.
    menu->OnPageRead("a", {.refresh_address = "FILE://../secret", .template_file = "file:///etc/secret"});
    menu->Update();
    Serve();
    EXPECT_EQ(Requests(), Lines{});
}
