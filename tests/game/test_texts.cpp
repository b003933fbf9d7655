// The game's texts, and the lines of messages.
#include "game/text/gametext.h"
#include "game/text/messages.h"
#include <gtest/gtest.h>

TEST(Messages, LongTextsWrapAndOldLinesLeave) {
    hud_ClearMessages();
    std::string text;
    while (text.size() < 200) text += "word ";
    hud_AddChatMessage(text + "end", 0x1234, 930);
    EXPECT_EQ(hud_ChatLog.lines[1].text.substr(0, 9), "word word");
    EXPECT_LE(hud_ChatLog.lines[1].text.size(), LOG_LINE_LENGTH);
    EXPECT_EQ(hud_ChatLog.lines[0].text.substr(0, 6), "  word");
    EXPECT_EQ(hud_ChatLog.lines[0].text.substr(hud_ChatLog.lines[0].text.size() - 8), "word end");
    hud_AddChatMessage("", 0, 930);
    EXPECT_NE(hud_ChatLog.lines[0].text, "");
    hud_AddChatMessage(std::string(500, 'x'), 0, 930);   // without a blank to break at
    EXPECT_EQ(hud_ChatLog.lines[4].text.size(), LOG_LINE_LENGTH);
    hud_AddChatMessage(std::string(LOG_LINE_LENGTH - 1, 'x') + "\\<b>", 0, 930);
    EXPECT_EQ(hud_ChatLog.lines[0].text, "  \\<b>") << "it is no tag";
    for (int i = 0; i < 100; ++i) hud_AddChatMessage("line " + std::to_string(i), 0, 1);
    EXPECT_EQ(hud_ChatLog.lines[39].text, "line 60");
}

TEST(Messages, ALineStaysLongerThanTheOneBeforeIt) {
    hud_ClearMessages();
    hud_AddSystemMessage("first", -1, 930);
    for (int i = 0; i < 10; ++i) hud_TickMessages();
    hud_AddSystemMessage("second", -1, 100);
    EXPECT_EQ(hud_SystemLog.lines[0].life, 920 + 186);
    EXPECT_EQ(hud_SystemLog.lines[1].life, 920);
}

TEST(GameText, PlaceholdersTakeTheirArguments) {
    EXPECT_EQ(main_ExpandPlaceholders("$A hit $b, $C $", "Ann", "Bob"), "Ann hit Bob, $C $");
    EXPECT_EQ(main_ExpandPlaceholders("100% $a%s", "$B"), "100% $B%s");
}
