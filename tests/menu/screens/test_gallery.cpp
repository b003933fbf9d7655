// Edit boxes, check box, spin list, combo box, table, radio edit and marquee, as a player uses them on gallery.mnu.
#include "core/input/keyboard.h"
#include "menu/widgets/buttons/check.h"
#include "menu/widgets/buttons/radioedit.h"
#include "menu/widgets/lists/combo.h"
#include "menu/widgets/lists/spinlist.h"
#include "menu/widgets/table/table.h"
#include "menu/widgets/text/marquee.h"
#include "menu/widgets/text/multiedit.h"
#include "support/program.h"
#include "support/support.h"
#include <gtest/gtest.h>

// Works each kind of widget on one page with the mouse and the keyboard, then reads back its
// value, its variable and the events it sent. The fixture installs the gallery and starts a
// program on it for every test, so each begins with an untouched page. Hear registers a handler
// that writes into this list, which is shared by all tests and emptied only there; a test has to
// call Hear before it looks at it. Points given as numbers fit the layout of gallery.mnu.
static std::vector<MenuEvent> heard;

// Called from the initializer of the fixture's program, which makes sure that the files are in
// place before the program starts.
static const char* InstalledGallery() {
    test_InstallGallery();
    return "gallery";
}

class Gallery : public testing::Test {
protected:
    void Hear(const char* window, uint32_t mask) {
        heard.clear();
        // The handler captures nothing, which is why the events go to a list outside the class. An
        // empty window name listens to the whole page.
        mnu_Menu->AddHandler("STARTUP", window, mask,
                             [](MenuEvent event, const WindowEvent&, int) { heard.push_back(event); });
    }
    std::string TextOf(const char* window) { return program.Find<_StaticWnd>(window)->GetText(); }
    _TableWnd& Table() { return *program.Find<_TableWnd>("TABLE"); }

    ProblemLog problems;
    MenuProgram program{0, 0, InstalledGallery()};
};

static constexpr MenuPoint NAME_HEADER{500, 76}, PING_HEADER{690, 76};

TEST_F(Gallery, WhatIsTypedOnceReadsBackSo) {
    program.Click("NAME");
    program.Type("a<b\\c");
    EXPECT_EQ(TextOf("NAME"), "a<b\\c");
    // From the end of a<b\c: Left and Backspace take out the backslash, Home goes to the front,
    // where Left does nothing, Delete takes the a, and Right steps over the <. The x then makes it
    // <xbc.
    for (int key : {KEY_LEFT, KEY_BACKSPACE, KEY_HOME, KEY_LEFT, KEY_DELETE, KEY_RIGHT}) program.Key(key);
    program.Type("x\r");
    EXPECT_EQ(TextOf("NAME"), "<xbc");
    EXPECT_STREQ(mnu_Menu->GetVariable("name"), "<xbc");

    Hear("NAME", HEAR_EDIT);
    program.Key(KEY_ENTER);
    program.Type("y");
    // Two keys but one event: the y after Enter is not heard as an edit.
    EXPECT_EQ(heard, std::vector{EVENT_TEXT_ENTERED});
    EXPECT_EQ(problems.Lines(), std::vector<std::string>{});
}

TEST_F(Gallery, LimitsRefuseAndStillReport) {
    program.Click("NAME");
    program.Key(KEY_TAB);
    Hear("SECRET", HEAR_EDIT);
    program.Type("123456");
    // The box holds eight characters and already has abc, so the 6 finds no room. It is reported
    // all the same, hence six events.
    EXPECT_EQ(TextOf("SECRET"), "12345abc");
    EXPECT_EQ(heard.size(), 6u);

    program.Click("COUNT");
    program.Key(KEY_END);
    program.Type("x00");
    EXPECT_EQ(TextOf("COUNT"), "100");
}

TEST_F(Gallery, TheMultiLineBoxScrollsAndKeepsItsCaretInside) {
    auto* notes = program.Find<_MEditWnd>("NOTES");
    EXPECT_FALSE(program.Find("MEDITWND_SCROLL")->IsVisible());
    program.Click("NOTES");
    for (int key : {KEY_END, KEY_ENTER, KEY_ENTER, KEY_ENTER, KEY_ENTER, KEY_ENTER}) program.Key(key);
    EXPECT_TRUE(program.Find("MEDITWND_SCROLL")->IsVisible());
    // The new text is shorter than where the caret stood. The c must land at its end and not
    // beyond it.
    notes->SetText("ab");
    program.Type("c");
    EXPECT_EQ(notes->GetText(), "abc");
    EXPECT_FALSE(program.Find("MEDITWND_SCROLL")->IsVisible());
}

TEST_F(Gallery, ACheckBoxGoesFromUndefinedToOffToOn) {
    _Window* check = program.Find("CHECK");
    check->SetValue("yes");
    // A value the box does not know makes it undefined. The first click from there leads to off,
    // and from then on the clicks alternate.
    EXPECT_STREQ(check->GetValue(), "UNDEF");
    for (const char* value : {"UNCHECKED", "CHECKED", "UNCHECKED"}) {
        program.Click("CHECK");
        EXPECT_STREQ(check->GetValue(), value);
    }
}

TEST_F(Gallery, ASpinListStepsPastWhatIsDisabled) {
    auto* spin = program.Find<_SpinListWnd>("SPIN");
    EXPECT_STREQ(mnu_Menu->GetVariable("SPIN"), "1");
    program.Click("SPIN");
    EXPECT_EQ(spin->GetCurrentValue(), 2);
    EXPECT_STREQ(mnu_Menu->GetVariable("SPIN"), "2");
    // Takes an item out by its place, not by its value. The step down from 2 then goes past it to
    // 3.
    spin->SetItemEnabled(0, false);
    program.Click("SPINLISTWND_DOWN");
    EXPECT_EQ(spin->GetCurrentValue(), 3);
    program.Click("SPINLISTWND_UP");
    EXPECT_EQ(spin->GetCurrentValue(), 2);
    EXPECT_EQ(spin->SelectValue(9), 3);
    EXPECT_EQ(spin->GetCurrentText(), "One");
}

TEST_F(Gallery, AChoiceInTheComboBoxDoesNotReachTheButtonUnderIt) {
    _ListWnd& list = program.Find<_ComboWnd>("COMBO")->GetList();
    Hear("COMBO", HEAR_ITEMS);
    program.Click("COMBO");
    EXPECT_TRUE(list.IsVisible());
    // A click beside the open list closes it without choosing, so nothing is heard.
    program.Click({300, 20});
    EXPECT_FALSE(list.IsVisible());
    EXPECT_TRUE(heard.empty());

    program.Click("COMBO");
    // A press and a release in the same spot, over a row of the open list that hides the button.
    // The row is chosen, and the button must get neither, or BOX would open.
    program.Drag(program.Middle("COVERED"), program.Middle("COVERED"));
    EXPECT_EQ(list.GetSelectedValue(), 2);
    EXPECT_EQ(heard, std::vector{EVENT_ITEM_SELECTED});
    program.Click("COMBO");
    program.Click("COVERED");
    EXPECT_FALSE(list.IsVisible());
    EXPECT_FALSE(program.Find("BOX")->IsVisible());

    // Now no list lies over the button, so BOX opens. As it is modal, the click on CHECK after it
    // must change nothing.
    program.Click("COVERED");
    program.Click("CHECK");   // beside the modal box
    EXPECT_TRUE(program.Find("BOX")->IsVisible());
    EXPECT_STREQ(program.Find("CHECK")->GetValue(), "UNCHECKED");
}

TEST_F(Gallery, ARadioEditIsHeardOnce) {
    Hear("", HEAR_PRESS);
    program.Click("SLOT");
    // Counts the presses alone, as other events may be heard from the page too.
    EXPECT_EQ(std::ranges::count(heard, EVENT_PRESSED), 1);
}

TEST_F(Gallery, ARadioEditIsChosenThenEdited) {
    program.Click("SLOT");
    EXPECT_FALSE(program.Find<_RadioWnd>("RADIO")->IsChecked());
    // The first click only chose the slot, so this text must go nowhere. The second click starts
    // the editing, and " 1" is added to "Slot".
    program.Type("no");
    program.Click("SLOT");
    program.Key(KEY_END);
    program.Type(" 1");
    program.Key(KEY_ENTER);
    EXPECT_EQ(TextOf("RADIOEDIT_RADIO"), "Slot 1");
    EXPECT_TRUE(program.Find("RADIOEDIT_RADIO")->IsVisible());
    program.Click("RADIO");
    EXPECT_FALSE(program.Find<_RadioWnd>("RADIOEDIT_RADIO")->IsChecked());
}

TEST_F(Gallery, TheCreditsAreRead) {
    const std::vector<CreditEntry>& entries = program.Find<_MarqueeWnd>("ROLL")->GetEntries();
    ASSERT_GT(entries.size(), 2u);
    EXPECT_EQ(entries[2].text, "PROGRAM, ISLAND, SOUND AND MUSIC");
    EXPECT_EQ(entries[2].offset, 4 * 24);
    EXPECT_NE(entries[2].color, entries[1].color);
}

TEST_F(Gallery, HeadersSortTheTable) {
    ASSERT_EQ(Table().GetRowCount(), 2000);
    Table().SetCellText(7, "n/a", 1);
    Table().SetCellText(8, "-3", 1);
    program.Click(PING_HEADER);   // the first click turns every column to descending
    // The row data still tells which row it was before sorting. A text that is no number comes
    // before all numbers when descending.
    EXPECT_EQ(Table().GetRowData(0), 7);
    EXPECT_EQ(Table().GetCellText(1, 1), "1999");
    program.Click(PING_HEADER);
    EXPECT_EQ(Table().GetCellText(0, 1), "-3");
    // -3 comes first and 0 to 10 follow, which puts 10 in row 11. Sorted as text, 10 would stand
    // right after 1.
    EXPECT_EQ(Table().GetCellText(11, 1), "10");
    program.Click(NAME_HEADER);
    EXPECT_EQ(Table().GetCellText(0, 0), "Server 1999");
}

TEST_F(Gallery, TheShuttleScrollsAndAClickSelectsWhatIsShownThere) {
    // The drawing lays out the table, so the shuttle is in its place before it is dragged.
    Table().Draw();
    program.Drag({763, 95}, {763, 590});
    int first = Table().GetScrollBar().GetPos();
    EXPECT_EQ(first, 2000 - Table().GetVisibleRowCount());
    Table().SetRowVisible(0, true);   // no change, so no layout
    Hear("TABLE", HEAR_ITEMS);
    program.Click({500, 115});
    // The row at 95 is the first in view and the one at 115 the second. Had the call above
    // scrolled the table back, this would be row 1.
    EXPECT_EQ(Table().GetSelectedRow(), first + 1);
    EXPECT_EQ(heard, std::vector{EVENT_ITEM_SELECTED});

    // The # takes the 0 of Server 0007 as well as the 1 of Server 0017, and capitals do not
    // matter. A row must pass the filters of both columns: 17 fits by name but not by ping, and is
    // back once the filter of column 1 is cleared.
    Table().AddTextFilter("server 00#7", 0);
    Table().AddNumberFilter(1000, TEST_GE, 1);
    program.Click({500, 95});
    EXPECT_EQ(Table().GetSelectedRow(), 7);
    EXPECT_EQ(Table().CountSelectedRows(), 1);
    EXPECT_FALSE(Table().IsRowShown(17));   // its ping is 628
    Table().ClearFilters(1);
    EXPECT_TRUE(Table().IsRowShown(17));
}

TEST_F(Gallery, APagesNumbersAreNotBelieved) {
    const char* page = R"(<SCREEN><NAME>ODD</NAME><WINDOW TYPE=WINDOW>%PAGE%
        <WINDOW TYPE=TABLE NAME=T>%WHOLE_SCREEN% <MIN_ITEM_HEIGHT>0</MIN_ITEM_HEIGHT>
            <COLUMN COUNT=2000000000 SPACING=-2000000000><HEADER COLUMN=-5 PRIMARY_SORT>a</HEADER>
                <HEADER COLUMN=0 WIDTH=2000000000>b</HEADER><BODY COLUMN=300 CUSTOM_DRAW></BODY></COLUMN>
            <ITEMS><ROW><ITEM COLUMN=9>x</ITEM><ITEM COLUMN=-1>y</ITEM></ROW><ROW></ROW></ITEMS></WINDOW>
        <WINDOW TYPE=EDIT NAME=E MAXCHAR=-4><FONT><NAME>nofont</NAME></FONT><STRING EDGE=99999>text</STRING></WINDOW>
        <WINDOW TYPE=COMBOBOX><STRING></STRING></WINDOW><WINDOW TYPE=SPINLIST NAME=S><ITEMS></ITEMS></WINDOW>
        </WINDOW></SCREEN>)";
    // Here the page itself is handed over as text, not the name of a file.
    ASSERT_EQ(mnu_Menu->LoadScreenFile(page, {}, PAGE_TEXT), MENU_OK);
    mnu_Menu->ActivateScreen("ODD", WITHOUT_HISTORY);
    for (int y : {2, 17, 300}) program.Click({10, y});
    // The list has no items, so there is nothing to step to.
    program.Find<_SpinListWnd>("S")->Prev();
    // Neither the place far behind the end nor the negative MAXCHAR may do harm: the text stays as
    // it was.
    program.Find<_EditWnd>("E")->InsertText("more", INT_MAX);
    mnu_Menu->Draw();
    EXPECT_EQ(TextOf("E"), "text");
    EXPECT_EQ(program.Find<_TableWnd>("T")->GetColumnCount(), 1);
    // The item for column 9 ends up in the one column there is, and the one for column -1 does not
    // replace it.
    EXPECT_EQ(program.Find<_TableWnd>("T")->GetCellText(0, 0), "x");
    EXPECT_TRUE(problems.Mentions("256 columns"));
}
