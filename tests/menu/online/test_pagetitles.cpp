// What the title of a page may set going: only on the online screen, and only while nothing else begins.
#include "core/input/keyboard.h"
#include "support/support.h"
#include "visitor.h"
#include <gtest/gtest.h>

TEST(PageTitles, StartGamesOnlyOnTheOnlineScreen) {
    static constexpr char LINK[] = "[NK=127.0.0.1:9&APPID=1&LAN=0]";
    ProblemLog problems;   // nobody plays there
    TestSite site(1);
    Visitor visitor(site);
    auto receive = [&](const char* title) {
        mnu_Menu->OnPageRead(site.Url("page.html"), {.title = title});
        visitor.Tick(2);
    };
    auto error = [&] { return std::string(visitor.Find("ERROR_TEXT") ? visitor.Find("ERROR_TEXT")->GetValue() : ""); };
    for (const char* title : {LINK, "[HOSTKEY=x]", "[RESTARTQZ]"}) receive(title);
    EXPECT_EQ(visitor.State() + " " + visitor.Screen(), "MainMenu STARTUP");

    ASSERT_TRUE(visitor.OpenStartPage());
    receive("[HOSTKEY=x]");
    EXPECT_TRUE(error().starts_with("No mission is chosen.")) << error();
    receive("[NK=here]");
    EXPECT_TRUE(error().starts_with("The online service has sent a link")) << error();
    receive("[RESTARTQZ]");
    EXPECT_TRUE(visitor.Sees("LOGIN"));

    // This service has no lobby that could be asked.
    receive(LINK);
    ASSERT_EQ(visitor.State(), "PreMenu");
    visitor.Key(KEY_ESCAPE);
    ASSERT_EQ(visitor.State() + " " + visitor.Screen(), "MainMenu " + std::string(ONLINE_SCREEN));
    EXPECT_TRUE(visitor.Sees("LOGIN"));   // the pages begin anew
}
