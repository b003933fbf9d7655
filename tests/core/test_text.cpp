#include "core/text/textres.h"
#include "support/support.h"
#include <gtest/gtest.h>

namespace {

TEST(Text, TheStarterContentHasTexts) {
    test_UseContent();
    TextResource* table = txt_LoadResource("GameText.bin");
    ASSERT_TRUE(table);
    EXPECT_STREQ(txt_FindLabel(table, "misc", "ok"), "OK");
    txt_FreeResource(table);
}

} // namespace
