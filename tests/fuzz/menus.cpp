// The menus' rows: what is read is also clicked, typed into and drawn.
#include "fuzz/readers.h"
#include "fuzz/seeds.h"
#include "menu/videos/ivf.h"
#include "menu/web/client.h"
#include "menu/web/http/http.h"
#include "platform/vp8.h"
#include "support/menu.h"
#include "support/online/listdocument.h"

static void Use(TestMenu& menu) {
    menu->ActivateScreen(ONLINE_SCREEN, PUSH_HISTORY);
    for (int y = 25; y < MENU_GRID_HEIGHT; y += 40) {
        for (int x : {30, 230, 500}) menu.Click(x, y);
        menu.Type("g1");
    }
    menu->Draw();
}

bool fuzz_MenuPage(const FuzzInput& input) {
    TestMenu menu;
    bool loaded = menu->LoadScreenFile(input.file) == MENU_OK;
    Use(menu);
    return loaded;
}

Bytes fuzz_MenuPageSeed() { return seed_Text(test_Screen(ONLINE_SCREEN, test_EveryWindow(2))); }

bool fuzz_MenuStyle(const FuzzInput& input) {
    MenuStyle style;
    std::string page(input.Text());
    return style.Parse(input.Text()) == 0 && style.Substitute(&page, TEMPLATE_MOST_BYTES);
}

bool fuzz_MenuTemplate(const FuzzInput& input) {
    TestMenu menu;
    menu.Open(ONLINE_SCREEN, test_Window("PLAIN", "MAIN", {0, 0, MENU_GRID_WIDTH, MENU_GRID_HEIGHT}));
    const PageBlocks page{.substitutions = {{"Item", "@WL3_FORM_1@"}}, .forms = {{1, {{"ID", "7"}}}}};
    bool applied = menu->ApplyPageBlocks("template", input.Text(), page, PAGE_DOWNLOADED) == MENU_OK;
    Use(menu);
    return applied;
}

Bytes fuzz_MenuTemplateSeed() {
    return seed_Text("{ACTION: REPLACE TYPE: WINDOW SCREEN: QZ_MULTI_PLAYER NAME: LEFT PARENT: MAIN ACTIVATE: ONE\n" +
                     test_EveryWindow(0) + "}");
}

bool fuzz_Video(const FuzzInput& input) {
    constexpr size_t MOST_FRAMES = 5;
    std::optional<IvfVideo> video = ivf_Read(input.bytes);
    VideoDecoder decoder;
    VideoPicture picture;
    for (size_t i = 0; video && i < std::min(video->frames.size(), MOST_FRAMES); ++i)
        if (decoder.Decode(video->BytesOf(video->frames[i]), VIDEO_MOST_WIDTH, VIDEO_MOST_HEIGHT))
            decoder.GetPicture(&picture);
    return video && !picture.pixels.empty();
}

// ---- The web client ----

bool fuzz_WebAnswer(const FuzzInput& input) {
    const std::string_view text = input.Text();
    const WebHead head = web_ParseHeaders(text.substr(0, web_HeadLength(text)));
    web_MaskHead(text);
    web_MaskForm(text);
    WebPageMask().Mask(text);
    web_FormatHttpDate(head.modified);
    web_SplitUrl(web_ResolveUrl("http://127.0.0.1:81/a?b", head.location));
    return head.status == 200 && !head.cookies.empty();
}

bool fuzz_CookieFile(const FuzzInput& input) {
    ByteReader in(input.bytes);
    web_LoadPersistentCookies(in);
    ByteWriter out;
    web_SavePersistentCookies(out, /*rememberLogin=*/true);
    web_CookieHeaderForUrl("127.0.0.1");
    const bool loaded = web_GetCookie({}, "PERSISTENTA").has_value();
    web_FreeCookies();
    return loaded;
}

Bytes fuzz_CookieFileSeed() {
    web_SetCookie("PERSISTENTA", "one");
    ByteWriter out;
    web_SavePersistentCookies(out, /*rememberLogin=*/true);
    web_FreeCookies();
    return out.Release();
}

bool fuzz_CacheIndex(const FuzzInput& input) {
    file_Replace("cache\\art.png", "x");
    fuzz_WriteFile("cache/mru.txt", input.bytes);
    web_InitCache();
    web_Shutdown();
    return file_Exists("cache\\art.png");
}

// ---- The online service's documents ----

bool fuzz_OnlinePage(const FuzzInput& input) {
    PageBlocks page;
    if (!web_ParsePage(input.Text(), &page)) return false;
    TestMenu menu;
    menu.Open(ONLINE_SCREEN, test_Window("PLAIN", "MAIN", {0, 0, MENU_GRID_WIDTH, MENU_GRID_HEIGHT}));
    page.template_file.clear();
    page.refresh_address.clear();
    menu->OnPageRead("http://127.0.0.1/", page);
    const Bytes filled = fuzz_MenuTemplateSeed();
    menu->ApplyPageBlocks("template", {reinterpret_cast<const char*>(filled.data()), filled.size()}, page,
                          PAGE_DOWNLOADED);
    Use(menu);
    return !page.title.empty();
}

Bytes fuzz_OnlinePageSeed() {
    return seed_Text("<TITLE>[NK=1</TITLE><META HTTP-EQUIV=REFRESH CONTENT='9;URL=/a'><WL3_TEMPLATE FILE=a.mnx>"
                     "<WL3_SUBST NAME=Item>&lt;WINDOW&gt; &#37;&Auml;</WL3_SUBST><WL3_GLOBAL NAME=A>b</WL3_GLOBAL>"
                     "<WL3_FORM VALUE=1><FORM NAME=F ACTION=/go><INPUT NAME=a VALUE=\"b\"></WL3_FORM>"
                     "<WL3_DEFINE NAME=dozen SOURCE=F><WL3_COND NAME=Edit IF=\"EXISTS a\" THEN=x ELSE=y>");
}

bool fuzz_GameList(const FuzzInput& input) {
    TestMenu menu;
    menu.Open(ONLINE_SCREEN, test_GameTable("GAMES"));
    menu->SetCookie("CHARGLSVSSENABLE", "1");
    menu->SetCookie("CHARGLSVSSDATA", "[QFX]KILLS=42");
    fuzz_WriteFile("games.lst", input.bytes);
    menu->LoadServerList("file://games.lst", /*ping=*/false);
    for (int again = 0; again < 2; ++again) {
        menu.Click(100, 30);
        menu->Update();
        menu.Click(50, 425);   // details
        menu->Draw();
    }
    return !menu->GetServerList().servers.empty();
}

Bytes fuzz_GameListSeed() {
    return seed_Text(
        ListDocument()
            .Begin()
            .Fields({"ServerName", "FQStatRestrictArrayString", "Players"})
            .Servers({{7, 1, {"<B>One", "KILLS[1,-1]&KILLS[-1,9]", "2"}, {"Vic", "Ann"}}, {8, 1, {"2", "", "x"}, {}}})
            .End());
}
