// The way from mouse and keys to windows, ACTIONs and handlers.
#include "heard.h"
#include "menu/cache/caches.h"
#include "menu/widgets/buttons/radio.h"
#include "menu/widgets/lists/combo.h"
#include "platform/desktop/input.h"
#include "support/sound.h"

struct MenuInput : MenuTest {
    MenuInput() { menu->AddHandler({}, {}, HEAR_PRESS, OnWindow); }
    static std::string Page(const std::string& windows) { return test_Window("PLAIN", "", {0, 0, 800, 600}, windows); }
    const std::string twoButtons =
        test_Window("BUTTON", "A", {0, 0, 100, 50}) + test_Window("BUTTON", "B", {0, 50, 100, 100});
};

TEST_F(MenuInput, AClickCountsOnceHoweverQuickAndOnlyWhereItBegan) {
    menu->SetScreenSize(1600, 1200);
    menu.Open("S", Page(twoButtons));
    for (int y : {20, 120}) {
        menu.Press(20, y);
        menu.Release(20, y);
    }
    menu.Move(900, 900);
    menu->Update();
    menu->Update();
    EXPECT_EQ(Heard(), (Lines{"A", "B"}));

    menu.Press(20, 20);
    menu->Update();
    EXPECT_EQ(menu.Get("A")->GetState(), STATE_SELECTED);
    menu.Move(20, 120);
    menu->Update();
    menu.Release(20, 120);
    menu->Update();
    menu->Update();
    EXPECT_EQ(Heard(), Lines{});
    EXPECT_EQ(menu.Get("B")->GetState(), STATE_MOUSEOVER);
}

TEST_F(MenuInput, AButtonHeldOverAChangeOfScreenPressesNothing) {
    menu.Open("S", Page(twoButtons));
    menu.Press(20, 20);
    menu->Update();
    menu->ActivateScreen("S", WITHOUT_HISTORY);
    menu->Update();
    menu.Release(20, 20);
    menu->Update();
    EXPECT_EQ(Heard(), Lines{});
}

TEST_F(MenuInput, AnEditBoxThatComesUnderTheClickTakesTheLetters) {
    menu.Open("S", test_Window("PLAIN", "TOP", {0, 0, 800, 600}));
    menu.Press(20, 20);
    menu.Release(20, 20);
    menu->LoadPageText(test_Window("EDIT", "NAME", {0, 0, 100, 50}), "S", "TOP");
    menu->Update();
    menu.Type("Vic");
    EXPECT_STREQ(menu.Get("NAME")->GetValue(), "Vic");
}

TEST_F(MenuInput, APressOnAWindowThatHidesItselfDoesNotReachTheOneBelow) {
    menu.Open("S", Page(twoButtons + test_Window("BUTTON", "COVER", {0, 0, 100, 100})));
    menu->AddHandler("S", "COVER", HEAR_MOUSE,
                     [](MenuEvent, const WindowEvent& data, int) { data.window->Show(false); });
    menu.Click(20, 20);
    menu->Update();
    EXPECT_EQ(Heard(), Lines{});
}

TEST_F(MenuInput, EachWindowGetsAnEventOnceUnderSeveralTopWindows) {
    menu.Open("S", Page(twoButtons) + test_Window("PLAIN", "X", {}) + test_Window("PLAIN", "Y", {}));
    menu->AddHandler("S", "A", HEAR_MOUSE | HEAR_KEYS, OnWindow, 1);
    menu->AddHandler("S", "B", HEAR_MOUSE, OnWindow, 1);
    menu.Get("A")->SetFocus();
    menu.Get("A")->SetCapture();
    menu.Get("B")->SetPopup();
    menu.Type("x");
    menu.Move(500, 500);
    EXPECT_EQ(Heard(), (Lines{"A", "B", "A"}));
}

TEST_F(MenuInput, HotKeysNeedAWindowThatTakesInputAndNoFocus) {
    menu.Open("S", Page(test_Window("BUTTON HIDDEN", "HIDDEN", {}, "<HOTKEY>g</HOTKEY>") +
                        test_Window("BUTTON", "GO", {}, "<STRING>Start {hot}Game</STRING>" + Action("TAB", "BACK")) +
                        test_Window("BUTTON", "BACK", {}, "<HOTKEY VIRTUAL>VK_ESCAPE</HOTKEY>")));
    EXPECT_STREQ(menu.Get("GO")->GetValue(), "Start Game");
    menu.Key('G');
    menu.Type("g");
    menu.Key(KEY_ESCAPE);
    EXPECT_EQ(Heard(), (Lines{"GO", "BACK"}));
    menu.Get("GO")->SetFocus();
    menu.Key(KEY_ESCAPE);
    menu.Key(KEY_TAB);
    EXPECT_EQ(Heard(), Lines{});
    EXPECT_TRUE(menu.Get("BACK")->HasFocus());
}

TEST_F(MenuInput, EscapeClosesAnOpenListAndOnlyThenThePage) {
    const std::string back = test_Window("BUTTON", "BACK", {}, "<HOTKEY VIRTUAL>VK_ESCAPE</HOTKEY>");
    const std::string combo = test_Window("COMBOBOX", "CHOICE", {0, 0, 100, 20},
                                          "<LIST_BOX><POSITION><TOP>20</TOP><WIDTH>100</WIDTH><HEIGHT>60</HEIGHT>"
                                          "</POSITION></LIST_BOX>");
    menu.Open("S", Page(back + combo));
    const _ListWnd& list = menu.Get<_ComboWnd>("CHOICE")->GetList();
    menu.Click(20, 10);
    ASSERT_TRUE(list.IsVisible());
    Heard();
    menu.Key(KEY_ESCAPE);
    EXPECT_FALSE(list.IsVisible());
    EXPECT_EQ(Heard(), Lines{"CHOICE"});
    menu.Key(KEY_ESCAPE);
    EXPECT_EQ(Heard(), Lines{"BACK"});

    // One that is left open takes no key of the next screen, and has closed for who comes back.
    menu.Click(20, 10);
    menu.Open("T", Page(back));
    menu.Key(KEY_ESCAPE);
    EXPECT_EQ(Heard(), (Lines{"CHOICE", "BACK"}));
    menu->ActivateScreen("S", WITHOUT_HISTORY);
    EXPECT_FALSE(list.IsVisible());
}

TEST_F(MenuInput, AnOpenListHasTheKeyboard) {
    const std::string accept = test_Window("BUTTON", "ACCEPT", {}, "<HOTKEY VIRTUAL>VK_RETURN</HOTKEY>");
    const std::string items = "<ITEMS><ITEM VALUE=1>A</ITEM><ITEM VALUE=2>B</ITEM><ITEM VALUE=3>C</ITEM>"
                              "<ITEM VALUE=4>D</ITEM><ITEM VALUE=5>E</ITEM></ITEMS>";
    const std::string combo = test_Window("COMBOBOX", "CHOICE", {0, 0, 100, 20},
                                          "<LIST_BOX><POSITION><TOP>20</TOP><WIDTH>100</WIDTH><HEIGHT>60</HEIGHT>"
                                          "</POSITION><MIN_ITEM_HEIGHT>20</MIN_ITEM_HEIGHT>" +
                                              items + "</LIST_BOX>");
    menu.Open("S", Page(accept + combo));
    _ListWnd& list = menu.Get<_ComboWnd>("CHOICE")->GetList();
    list.SelectItemByValue(1);
    list.EnableItem(2, false);
    auto press = [&](std::initializer_list<int> keys) {
        menu.Click(20, 10);
        ASSERT_TRUE(list.IsVisible());
        Heard();
        for (int key : keys) menu.Key(key);
        EXPECT_FALSE(list.IsVisible());
    };
    press({KEY_DOWN, KEY_DOWN, KEY_ENTER});   // past the one that cannot be chosen
    EXPECT_EQ(list.GetSelectedValue(), 4);
    EXPECT_EQ(Heard(), Lines{});   // the page is not accepted
    press({KEY_DOWN, KEY_DOWN, KEY_DOWN, KEY_ENTER});
    EXPECT_EQ(list.GetSelectedValue(), 5);
    EXPECT_EQ(list.GetFirstRow(), 2);
    press({KEY_UP, KEY_UP, KEY_UP, KEY_ESCAPE});
    EXPECT_EQ(list.GetSelectedValue(), 5);
    Heard();
    menu.Key(KEY_ENTER);
    EXPECT_EQ(Heard(), Lines{"ACCEPT"});
}

TEST_F(MenuInput, AModalWindowComesToTheFrontAndKeepsInputToItself) {
    const std::string close = test_Window("BUTTON", "NO", {0, 0, 50, 50}, Action("WINDOW STATE=SHOW TOGGLE", "BOX"));
    menu.Open("S", Page(test_Window("PLAIN MODAL HIDDEN", "BOX", {200, 200, 400, 400}, close) +
                        test_Window("BUTTON", "ASK", {0, 0, 100, 50},
                                    Action("WINDOW STATE=SHOW", "BOX") + "<HOTKEY>a</HOTKEY>")));
    menu.Click(20, 20);
    EXPECT_EQ(menu.Get("BOX")->GetParent()->GetChildren().back(), menu.Get("BOX"));
    menu.Click(20, 20);
    menu.Type("a");
    menu.Click(210, 210);
    menu.Click(20, 20);
    EXPECT_EQ(Heard(), (Lines{"ASK", "NO", "ASK"}));
}

TEST_F(MenuInput, ActionsRunLastFirstAndNotThoseOfANamelessAncestor) {
    const std::string child = test_Window("BUTTON", "", {0, 0, 50, 50}, Action("APPMSG", "1") + Action("APPMSG", "2"));
    menu.Open("S", Page(child + Action("APPMSG", "parent")));
    menu->AddHandler(OnMessage);
    menu.Click(20, 20);
    EXPECT_EQ(Heard(), (Lines{"2", "1", ""}));
}

TEST_F(MenuInput, AnActionWithoutItsPagesFileSaysSo) {
    menu.Open("S", Page(test_Window("BUTTON", "", {0, 0, 50, 50}, Action("SCREEN", "S"))));
    menu.Click(20, 20);
    EXPECT_TRUE(menu.problems.Mentions("lacks the FILE"));
}

TEST_F(MenuInput, AWindowMayBeRemovedByItsOwnAction) {
    file_Replace("new.mnx",
                 "{ACTION: REPLACE TYPE: WINDOW SCREEN: S NAME: TOP PARENT: OTHER <WINDOW TYPE=X NAME=NEW><X>}");
    const std::string button =
        test_Window("BUTTON", "GO", {0, 0, 50, 50},
                    Action("WINDOW STATE=HIDE", "NEW") + Action("MNX", "new.mnx") + "<HOTKEY>g</HOTKEY>");
    menu.Open("S", test_Window("PLAIN", "OTHER", {}) + test_Window("PLAIN", "TOP", {0, 0, 800, 600}, button));
    menu.Click(20, 20);
    ASSERT_TRUE(menu.Get("NEW") && !menu.Get("TOP"));
    EXPECT_FALSE(menu.Get("NEW")->IsVisible());
    EXPECT_FALSE(menu->PressHotKey('g', HOTKEY_CHARACTER));
    EXPECT_EQ(menu->DebugLine(), "menu:S");
}

TEST_F(MenuInput, RadioButtonsUncheckTheirSiblingsAndButtonsToggleTheirText) {
    const std::string group = "<GROUP>2</GROUP>";
    menu.Open("S", Page(test_Window("RADIO CHECKED", "A", {}, group) + test_Window("RADIO", "B", {}, group) +
                        test_Window("RADIO CHECKED", "ALONE", {}) +
                        test_Window("BUTTON", "T", {0, 0, 50, 50},
                                    "<STRING>On</STRING><TOGGLE_STRING>Off</TOGGLE_STRING>" +
                                        test_Window("RADIO CHECKED", "NEPHEW", {}, group))));
    menu.Get<_RadioWnd>("B")->SetChecked(true);
    menu.Get<_RadioWnd>("B")->SetChecked(true);
    EXPECT_EQ(Heard(), Lines{"B"});
    EXPECT_FALSE(menu.Get<_RadioWnd>("A")->IsChecked());
    EXPECT_TRUE(menu.Get<_RadioWnd>("ALONE")->IsChecked() && menu.Get<_RadioWnd>("NEPHEW")->IsChecked());
    menu.Click(20, 20);
    EXPECT_STREQ(menu.Get("T")->GetValue(), "Off");
}

TEST_F(MenuInput, AClickSoundsAtTheMenusVolumeAlsoAfterAFlush) {
    SoundRecorder recorder;
    menu.Open("S", Page(test_Window("BUTTON", "A", {0, 0, 50, 50},
                                    "<SOUND STATE=SELECTED TRIGGER=GUN_EMPTY>game.sbk</SOUND>")));
    auto peakOfAClick = [&] {
        mnu_FlushCaches();
        recorder.Take(1);
        menu.Click(20, 20);
        return recorder.Take(0.3).Peak();
    };
    const int loud = peakOfAClick();
    EXPECT_GT(loud, 200);
    menu->SetSoundVolume(32);
    EXPECT_LT(peakOfAClick(), loud / 2);
    mnu_FlushCaches();
}
