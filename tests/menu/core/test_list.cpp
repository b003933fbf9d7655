// The list window and its scroll bar.
#include "core/input/mouse.h"
#include "heard.h"
#include "menu/widgets/lists/list.h"
#include "platform/desktop/input.h"

struct MenuList : MenuTest {
    // Three rows of 30 in a height of 100.
    _ListWnd* OpenList(const std::string& items, int count) {
        menu.Open("S",
                  test_Window("LIST", "LIST", {0, 100, 200, 200}, "<MIN_ITEM_HEIGHT>30</MIN_ITEM_HEIGHT>" + items));
        menu->AddHandler("S", "LIST", HEAR_ITEMS, [](MenuEvent event, const WindowEvent& data, int) {
            const auto& item = data.As<ListItemEvent>();
            heard.push_back((event == EVENT_ITEM_ACTIVATED ? "twice " : "") + std::to_string(item.value));
        });
        auto* list = menu.Get<_ListWnd>("LIST");
        for (int i = 0; i < count; ++i) list->InsertItemValue("Item", 100 + i);
        return list;
    }
};

TEST_F(MenuList, APressFindsTheItemAmongTheShownOnes) {
    _ListWnd* list = OpenList("", 10);
    list->ShowItem(2, false);
    list->ShowItem(5, false);
    list->EnableItem(8, false);
    list->ScrollTo(6);
    EXPECT_EQ(list->GetFirstRow(), 4);
    menu.Click(10, 135);
    menu.Click(10, 165);   // disabled
    menu.Click(10, 195);   // below the last row
    menu.Press(10, 135, /*clicks=*/2);
    menu.Release(10, 135);
    EXPECT_EQ(Heard(), (Lines{"107", "twice 107"}));
    EXPECT_EQ(list->GetSelectedValue(), 107);

    list->SelectItemByValue(109);
    EXPECT_EQ(list->GetFirstRow(), 5);
    EXPECT_EQ(list->CountSelected(), 1);
    menu.Click(190, 105);   // the arrow
    EXPECT_EQ(list->GetFirstRow(), 4);
    EXPECT_EQ(Heard(), Lines{});

    list->DeleteItem(LIST_ALL);
    list->InsertItemValue("Only", 1);
    EXPECT_EQ(list->GetFirstRow(), 0);
    EXPECT_FALSE(list->GetScrollBar().IsVisible());
}

TEST_F(MenuList, TheWheelScrollsTheListUnderThePointer) {
    _ListWnd* list = OpenList("", 10);
    auto turn = [&](int x, int notches) {
        mouse_OnInput({.action = MouseAction::Wheel, .x = x, .y = 135, .wheel = notches});
        return list->GetFirstRow();
    };
    EXPECT_EQ(turn(10, -1), 3);
    EXPECT_EQ(turn(190, -2), 7);   // over the bar; the list ends there
    EXPECT_EQ(turn(300, 1), 7);
    EXPECT_EQ(turn(10, 1), 4);
}

TEST_F(MenuList, MultipleSelectionTogglesAndUncheckingClearsIt) {
    _ListWnd* list = OpenList("<ITEMS MULTISELECT></ITEMS>", 3);
    for (int y : {105, 135, 165, 105}) menu.Click(10, y);
    EXPECT_EQ(list->CountSelected(), 2);
    EXPECT_EQ(list->GetFirstSelected(), 1);
    list->SetChecked(false);
    EXPECT_EQ(list->CountSelected(), 0);
}

TEST_F(MenuList, PairsAndSorting) {
    _ListWnd* list = OpenList("<ITEMS><ITEM PAIRS_LIST>N=10&A=12;A=5;n=abc&N=x&a=x1;N=;N=9</ITEM></ITEMS>", 0);
    list->SelectItem(0);
    EXPECT_EQ(list->GetSelectedValue(), 12);
    EXPECT_FALSE(list->GetValue());
    list->SelectItem(1);
    auto sorted = [&](ListSort type, bool ascending) {
        list->Sort(type, ascending);
        std::string texts;
        for (int i = 0; i < list->GetItemCount(); ++i) texts.append(list->GetItemText(i)).append(",");
        return texts;
    };
    EXPECT_EQ(sorted(LIST_SORT_NUMBERS, true), "9,10,abc,,");
    EXPECT_EQ(sorted(LIST_SORT_NUMBERS, false), "10,9,abc,,");
    EXPECT_EQ(sorted(LIST_SORT_TEXT, false), "abc,9,10,,");
    EXPECT_STREQ(list->GetValue(), "x1");
}

TEST_F(MenuList, TheShuttleIsDraggedAndTheTrackPages) {
    menu.Open("S", test_Window("SCROLL", "BAR", {50, 100, 70, 320}));
    auto* bar = menu.Get<_ScrollWnd>("BAR");
    bar->SetPage(9);
    bar->SetRange(0, 30);
    bar->SetPos(10);
    EXPECT_EQ(menu.Get("SCROLLWND_SHUTTLE")->GetRect(), (MenuRect{0, 65, 20, 110}));

    menu.Press(60, 170);
    menu.Move(300, 170 + 45);
    EXPECT_EQ(bar->GetPos(), 20);
    menu.Move(300, -500);
    EXPECT_EQ(bar->GetPos(), 0);
    menu.Release(300, -500);
    menu.Click(60, 280);
    EXPECT_EQ(bar->GetPos(), 9);
    menu.Click(60, 310);
    EXPECT_EQ(bar->GetPos(), 10);
    bar->SetRange(5, 2);
    EXPECT_EQ(bar->GetPos(), 0);
}
