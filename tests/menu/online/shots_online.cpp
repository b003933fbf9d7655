// The online screen with the pages of the test site.
#include "visitor.h"

// Walks a visitor to a state of the online screen and draws it there, at 800x600 and at 1920x1080.
// Longer ways build on shorter ones: details and players start from games, chosen from category,
// and category from categories. Show makes a new site and visitor for each picture, runs one of
// these functions and returns what is drawn.
static void start(Visitor& visitor) { visitor.Click("QZ_MULTI_PLAYER"); }

static void login(Visitor& visitor) {
    visitor.OpenStartPage();
    visitor.Click("NAME");
    visitor.Type("Vic");
}

static void error(Visitor& visitor) {
    main_Switches.startPage += "/nowhere";
    visitor.Click("QZ_MULTI_PLAYER");
    visitor.Sees("ERROR_TEXT");
}

static void games(Visitor& visitor) {
    visitor.LogIn();
    visitor.HasRows(200);
    visitor.Click("RADIO_TAB_GAMES");
    visitor.Tick();   // the list is sorted
    visitor.Click(visitor.RowPoint("SERVERS", 5));
    const _TableWnd* table = visitor.Table("SERVERS");
    visitor.Until([table] { return table->GetCellText(12, 5) != "???"; });
}

static void details(Visitor& visitor) {
    games(visitor);
    visitor.Click("GLB_INFO_BUTTON");
}

static void players(Visitor& visitor) {
    games(visitor);
    visitor.Click("RADIO_TAB_PLAYERS");
    visitor.Click("SEARCH");
    visitor.Type("Player 12");
}

static void categories(Visitor& visitor) {
    // Only what follows the last slash is replaced, so the site's address stays.
    main_Switches.startPage.replace(main_Switches.startPage.rfind('/'), std::string::npos, "/games.html");
    visitor.Click("QZ_MULTI_PLAYER");
    visitor.Sees("ALL_GAMES");
    visitor.Until([] { return mnu_Menu->GetServerList().servers.size() == 200; });
    // The condition is never true, so this simply lets the visitor run until the limit of 100 is
    // used up.
    visitor.Until([] { return false; }, 100);
    visitor.MoveTo(visitor.Middle("SMALL"));
}

static void category(Visitor& visitor) {
    categories(visitor);
    visitor.Click("SMALL");
}

static void chosen(Visitor& visitor) {
    category(visitor);
    visitor.Click("BUSY");
}

static Picture Show(void (*page)(Visitor&), int width, int height) {
    TestSite site;
    Visitor visitor(site, width, height);
    page(visitor);
    return visitor.Draw();
}

// clang-format off
#define PAGE(name)                                              \
    SHOT(menu_online_##name##_800) { return Show(name, 800, 600); } \
    SHOT(menu_online_##name##_1920) { return Show(name, 1920, 1080); }
// clang-format on

PAGE(start)
PAGE(login)
PAGE(error)
PAGE(games)
PAGE(details)
PAGE(players)
PAGE(categories)
PAGE(category)
PAGE(chosen)
