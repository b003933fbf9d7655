// Loading pages: style strings, screens, history, handlers, and what a faulty page does.
#include "heard.h"
#include "menu/cache/caches.h"
#include "menu/cache/formats.h"
#include "menu/widgets/text/static.h"

using MenuPages = MenuTest;

TEST(MenuStyles, DefinitionsAreReadAndPutIn) {
    const struct {
        const char *file, *page, *result;
    } cases[] = {
        {"A one two three  // why\n", "[%a%]", "[one two three]"},
        {"\xEF\xBB\xBF"
         "A 1 \\\n  2\\\r\n3\nB x/y\\\\z",
         "%A%%B%", "1 23x/y\\\\z"},
        {"A 1\nB %A%\na 2", "%A% %B%", "2 %A%"},
        {"#if 0\nA 1\n#if 1\nA 2\n#else\nA 3\n#endif\n# x\n#else\nB 4\n#endif\nC 5", "%A%%B%%C%", "%A%45"},
        {"#if 1\nA 1\n#else\nA 2\n#endif\nB #7", "%A%%B%", "1#7"},
        {"A 1", "50% of %A% <raw_text>%A%</RAW_TEXT>%A%%", "50% of 1 <raw_text>%A%</RAW_TEXT>1%"},
    };
    for (const auto& c : cases) {
        MenuStyle style;
        std::string page = c.page;
        EXPECT_EQ(style.Parse(c.file), 0) << c.file;
        EXPECT_TRUE(style.Substitute(&page, 1000));
        EXPECT_EQ(page, c.result);
    }
    for (const char* malformed : {"A 1\nB", "A 1\nB\nC 2", "A 1\nB% 2", "A 1\n#define B"}) {
        MenuStyle style;
        EXPECT_EQ(style.Parse(malformed), 2) << malformed;
        EXPECT_TRUE(style.Find("a"));
    }
}

TEST_F(MenuPages, AnUnchangedPageIsSkippedAndAChangedOneWins) {
    menu->AddHandler(OnMenu);
    menu.Load("A", test_Window("STATIC", "OLD", {}));
    menu.Load("A", test_Window("STATIC", "OLD", {}));
    EXPECT_EQ(Heard(), Lines{"3 A"});
    menu.Load("a", test_Window("static", "NEW", {}));
    EXPECT_FALSE(menu->FindWindow("A", "OLD"));
    EXPECT_TRUE(menu->Find<_StaticWnd>("A", "new"));
}

TEST_F(MenuPages, HistoryGoesBackButNeverPastAMarker) {
    for (const char* screen : {"A", "B", "C"}) menu.Open(screen, "");
    menu->AddHandler(OnMenu);
    EXPECT_EQ(menu->ActivateScreen("NONE", PUSH_HISTORY), MENU_FAILED);
    menu->PopScreen();
    EXPECT_EQ(Heard(), (Lines{"6 C", "5 B"}));

    menu->MarkHistory();
    menu->ActivateScreen({}, PUSH_HISTORY);
    menu->PopScreen();
    EXPECT_FALSE(menu->GetActiveScreenName());
    menu->ActivateScreen("C", WITHOUT_HISTORY);
    menu->ActivateScreen("C", PUSH_HISTORY);
    menu->ClearHistory(/*reactivate=*/true);
    EXPECT_STREQ(menu->GetActiveScreenName(), "B");
    menu->PopScreen();
    EXPECT_STREQ(menu->GetActiveScreenName(), "A");
}

TEST_F(MenuPages, HandlersAreBoundByNameAgainAfterEachLoad) {
    menu->AddHandler("A", "GO", HEAR_PRESS, OnWindow);
    menu->AddHandler("a", "go", HEAR_PRESS, OnWindow);
    menu.Load("B", test_Window("BUTTON", "GO", {}));
    menu.Load("A", test_Window("PLAIN", "", {}, test_Window("BUTTON", "GO", {})));
    menu->FindWindow("B", "GO")->FirePressed();
    menu->FindWindow("A", "GO")->FirePressed();
    EXPECT_EQ(Heard(), Lines{"GO"});
}

TEST_F(MenuPages, TheScreenSizeReachesEveryWindow) {
    menu.Load("A", test_Window("PLAIN", "TOP", {}, test_Window("BUTTON", "GO", {10, 10, 20, 20})));
    menu->SetScreenSize(1280, 720);
    const MenuPoint corner = menu->FindWindow("A", "GO")->GetScale().ToScreen(MenuPoint{800, 600});
    EXPECT_EQ(corner.x, 1280);
    EXPECT_EQ(corner.y, 720);
    EXPECT_EQ(menu->FindWindow("A", "GO")->GetRect(), (MenuRect{10, 10, 20, 20}));
}

TEST_F(MenuPages, AWindowWithoutASizeTakesThatOfItsPictureOrText) {
    const std::string font = "<FONT><NAME>Arial22.x</NAME></FONT>";
    menu.Open("A", test_Window("PLAIN", "IMAGE", {5, 5, 0, 0},
                               "<APPEARANCE STATE=DEFAULT TYPE=IMAGE HEIGHT=16>test_cells.png</APPEARANCE>") +
                       test_Window("STATIC", "TEXT", {100, 50, 0, 0}, font + "<STRING JUSTIFY=CENTER>Hello</STRING>"));
    EXPECT_EQ(menu.Get("IMAGE")->GetRect(), (MenuRect{5, 5, 37, 21}));
    const MenuSize size = FontCache_MeasureText("Hello", FontCache_Load("Arial22"));
    EXPECT_GT(size.width, 20);
    EXPECT_EQ(menu.Get("TEXT")->GetRect(), (MenuRect{0, 0, size.width, size.height}.Moved(100 - size.width / 2, 50)));
    EXPECT_EQ(_Window::ParseFlagNames("afunc_blend, ASRC_TEXTURE|NONSENSE+COLOR_TEXTURE"), 0x431u);
}

TEST_F(MenuPages, LettersKeepTheirShapeOnAWiderScreen) {
    const int font = FontCache_Load("Arial22");
    auto pixels = [&](int width, int height) {
        mnu_Menu->SetScreenSize(width, height);
        return FontCache_MeasureText("MMMMMMMM", font, /*flags=*/0, mnu_Menu->GetScale()).width;
    };
    EXPECT_NEAR(pixels(2560, 1080), pixels(1920, 1080), 1);
    EXPECT_LT(pixels(1440, 1080), pixels(1920, 1080) * 4 / 5) << "a narrower one has no room for them";
    mnu_Menu->SetScreenSize(800, 600);
}

TEST_F(MenuPages, TextsAreCutAndWrappedWithoutBreakingTags) {
    const int font = FontCache_Load("Arial22");
    auto width = [&](std::string_view text, uint32_t flags = 0) {
        return FontCache_MeasureText(text, font, flags).width;
    };
    EXPECT_EQ(FontCache_CutText("ab<C 7F0000>cd\\\\e", font, width("abc") + 1), "ab<C 7F0000>c");
    EXPECT_EQ(FontCache_CutText("ab<C 7F0000>cd\\\\e", font, width("abcd") + 1), "ab<C 7F0000>cd");
    EXPECT_EQ(width("a<b>\\c"), width("ac"));
    EXPECT_EQ(width("a<b>\\c", MENU_TEXT_PLAIN), width("a\\<b>\\\\c"));

    const MenuSize box{width("mmm mmm") + 4, 2 * FontCache_LineHeight(font)};
    auto count = [&](std::string_view text) { return FontCache_CountLines(text, {font}, box); };
    EXPECT_EQ(count("mmm <B>mmm mmm mmm").total, 2);
    EXPECT_EQ(count("m mmmmmm mmm\r\nm").total, 4);
    EXPECT_EQ(count(std::string(15, 'm')).total, 3);
    EXPECT_EQ(count(std::string(15, 'm')).fitting, 2);
}

TEST_F(MenuPages, AFaultyPageGivesOneLineAndTheOldScreenStays) {
    std::string deep = "\n";
    for (int i = 0; i <= MENU_MOST_DEPTH; ++i) deep += "<WINDOW TYPE=STATIC><X></X>";
    const struct {
        std::string page, line;
    } cases[] = {
        {"<SCREEN>\n<NAME>A</NAME>\n<WINDOW TYPE=\"STATIC>", "bad.mnu, line 3: a quoted value without an end"},
        {"<SCREEN></SCREEN>\r\n</SCREEN>", "bad.mnu, line 2: an end tag without an open element"},
        {"\n\n\nwords", "bad.mnu, line 4: text outside every element"},
        {"<SCREEN>\n<!-- a\nb", "bad.mnu, line 2: a comment without an end"},
        {"<SCREEN><NAME>A</NAME>" + deep, "bad.mnu, line 2: windows are nested more than 64 deep"},
        {"", "the menu page bad.mnu is missing or empty"},
    };
    menu.Open("A", test_Window("BUTTON", "A", {0, 0, 50, 50}, Action("SCREEN FILE=bad.mnu", "A")));
    _Window* button = menu.Get("A");
    for (const auto& c : cases) {
        ProblemLog log;
        file_Replace("bad.mnu", c.page);
        menu.Click(10, 10);
        EXPECT_EQ(log.Lines(), Lines{c.line});
        EXPECT_EQ(menu.Get("A"), button);
    }
}

TEST_F(MenuPages, AMissingPictureOrFontIsNamedOnce) {
    const std::string window = test_Window("STATIC", "TEXT", {0, 0, 50, 50},
                                           "\n<APPEARANCE STATE=DEFAULT TYPE=IMAGE>none.png</APPEARANCE>\n"
                                           "<FONT><NAME>none</NAME></FONT><STRING>Text</STRING>");
    file_Replace("page.mnu", test_Screen("A", window + window));
    EXPECT_EQ(menu->LoadScreenFile("page.mnu"), MENU_OK);
    menu->ActivateScreen("A", PUSH_HISTORY);
    mnu_FlushCaches();
    menu->Draw();
    EXPECT_EQ(menu.problems.Lines(), (Lines{"page.mnu, line 2: the picture none.png cannot be loaded",
                                            "page.mnu, line 3: the font none.fnt cannot be loaded"}));
}

TEST_F(MenuPages, AnAppearanceWithoutAStateEndsTheReading) {
    menu.Open("A", "<WINDOW TYPE=PLAIN NAME=W>\n<APPEARANCE></APPEARANCE>" + test_Window("PLAIN", "CHILD", {}) +
                       "</WINDOW>");
    EXPECT_TRUE(menu.Get("W") && !menu.Get("CHILD"));
    EXPECT_TRUE(menu.problems.Mentions("line 2: an appearance needs a STATE"));
}

TEST_F(MenuPages, APngComesOutWithItsTopRowFirst) {
    test_WritePng("rows.png", 3, 2, [](int x, int y) { return 0x80102030u + static_cast<uint32_t>(x + y * 0x10000); });
    MenuImage image;
    ASSERT_EQ(mnu_LoadImage(&image, "ROWS.PNG"), 0);
    EXPECT_EQ(image.pixels[2], 0x80102032u);
    EXPECT_EQ(image.pixels[3], 0x80112030u);
}
