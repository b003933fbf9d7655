// Actions and the keys that are bound to them.
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/input/mouse.h"
#include "game/actions/action_list.h"
#include "game/actions/actions.h"
#include "support/support.h"
#include <filesystem>
#include <gtest/gtest.h>
#include <map>
#include <set>

TEST(Actions, NumbersAndNamesStandOnce) {
    std::set<int> numbers;
    std::set<std::string> names;
    for (int i = 0; i < ACTION_LIST_COUNT; ++i) {
        const ActionRow& row = ACTION_LIST[i];
        EXPECT_TRUE(numbers.insert(row.command).second) << row.command;
        // Several actions may go without a name, but a name that is there must be the only one.
        EXPECT_TRUE(!*row.name || names.insert(row.name).second) << row.name;
        InputAction action;
        EXPECT_TRUE(inp_ParseBinding(row.keys, &action)) << row.name;
    }
}

TEST(Actions, ANewPlayersKeysMeanOneThingInEachPlace) {
    for (uint32_t place : {AF_ON_FOOT, AF_IN_VEHICLE}) {
        std::map<std::pair<int, int>, std::string> taken;
        for (int i = 0; i < ACTION_LIST_COUNT; ++i) {
            const ActionRow& row = ACTION_LIST[i];
            InputAction action;
            if (!(row.flags & place) || !inp_ParseBinding(row.keys, &action)) continue;
            // Mouse buttons and joystick buttons are moved up by 1000 and 5000 to keep them apart
            // from the keys: button 3 becomes 1003, joystick button 12 becomes 5012.
            std::vector<std::pair<int, int>> keys = {{action.key[0], action.modifier[0]},
                                                     {action.key[1], action.modifier[1]},
                                                     {action.mouse + 1000, action.modifier[2]},
                                                     {action.joystick + 5000, 0}};
            for (auto key : keys) {
                // An unset key is 0, and an unset button becomes 1000 or 5000, so all three divide
                // by 1000. They are skipped, or two actions without a key would clash.
                if (key.first % 1000 == 0) continue;
                // The map keeps the first owner of a key, so the message can name both actions.
                EXPECT_TRUE(taken.emplace(key, row.name).second) << row.name << " and " << taken[key];
            }
        }
    }
}

TEST(Actions, KeysAreFoundByTheirNames) {
    std::string name, display;
    int named = 0;
    // Codes without a name are passed over; each that has one must be found again by it.
    for (int code = 0; code < KEY_CODES; ++code)
        if (inp_GetKeyName(code, &name, &display)) {
            ++named;
            EXPECT_EQ(inp_FindKey(name), code) << name;
        }
    // Without this the loop would also pass if no key had a name.
    EXPECT_GT(named, 100);
    EXPECT_EQ(inp_FindKey("NOKEY"), 0);
}

TEST(Actions, BindingsReadAndShow) {
    InputAction action;
    // Two keys, a mouse button and a joystick button fit into one binding. The modifiers follow
    // the same order, so that of the mouse is at 2.
    ASSERT_TRUE(inp_ParseBinding("ctrl-r PadEnter Shift-Mouse3 JOY12", &action));
    EXPECT_EQ(action.key[0], 'R');
    EXPECT_EQ(action.modifier[0], KEY_CTRL);
    EXPECT_EQ(action.key[1], KEY_PAD_ENTER);
    EXPECT_EQ(action.mouse, BUTTON_MIDDLE);
    EXPECT_EQ(action.modifier[2], KEY_SHIFT);
    EXPECT_EQ(action.joystick, 12);
    EXPECT_EQ(inp_FormatBinding(action), "Ctrl-R or Pad Enter or Shift-Middle Mouse or Joystick 12");
    for (const char* wrong : {"R S T", "JOY0", "JOY161", "CTRL-", "MOUSE9"}) {
        SCOPED_TRACE(wrong);
        EXPECT_FALSE(inp_ParseBinding(wrong, &action));
        // A refused text must leave the action as it was, here still with the R from above.
        EXPECT_EQ(action.key[0], 'R');
    }
}

TEST(Actions, AMissionsTextsNameThePlayersKeys) {
    // Starts from the default keys, from which the button for $scope$ comes.
    inp_ResetActions();
    inp_ParseBinding("ARROWUP W", &inp_GetAction(ACTION_FORWARD));
    inp_ParseBinding("EXTRA", &inp_GetAction(ACTION_USE));   // the font would take it for a tag
    EXPECT_EQ(inp_NameKeys("$walk_forward$ walks, $scope$ aims, $use_item$ opens"),
              "Up Arrow walks, Right Mouse aims, \\< opens");
    // A dollar sign alone, or a pair around something that is no action, stays in the text as it
    // is.
    EXPECT_EQ(inp_NameKeys("It costs 5$, or $nothing$ or 6$"), "It costs 5$, or $nothing$ or 6$");
    inp_ResetActions();
}

TEST(Actions, AKeyListReplacesTheKeysOfItsActions) {
    ASSERT_TRUE(file_Replace("keylist.def", "reload CTRL-L\r\nfly F\r\njump\r\n"));
    test_UseContent();   // with an archive open, the disk is not searched by itself
    ProblemLog problems;
    inp_ResetActions();
    // The list replaces what it names: reload moves to L, and jump, which stands there without
    // keys, loses its own. Walking forward is not in the list and keeps W.
    EXPECT_EQ(inp_GetAction(ACTION_RELOAD).key[0], 'L');
    EXPECT_EQ(inp_GetDefaultAction(ACTION_JUMP).key[0], 0);
    EXPECT_EQ(inp_GetAction(ACTION_FORWARD).key[0], 'W');
    EXPECT_EQ(problems.Lines().size(), 1u);
    // The file must go before the last reset, which would otherwise take its keys again and hand
    // them to the tests that follow.
    std::filesystem::remove("keylist.def");
    pff_CloseAll();
    inp_ResetActions();
}
