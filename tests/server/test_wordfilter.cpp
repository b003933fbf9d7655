// The word filter: what gets past it, and what must.
#include "core/files/files.h"
#include "server/admin/wordfilter.h"
#include "support/support.h"
#include <gtest/gtest.h>

static int Hits(WordFilter& filter, std::string_view text) {
    WordCounts counts;
    filter.Check(text, &counts);
    return counts.o + counts.r + counts.s;
}

TEST(WordFilter, HearsAWordHoweverItIsSpelled) {
    WordFilter filter;
    filter.AddWord("fumblewort", WORD_O);
    filter.AddWord("gribblenok", WORD_R);
    filter.AddWord("... !", WORD_S);   // without sounds: it must not end the list
    filter.AddWord("bogfin", WORD_S);
    for (const char* text : {"fumblewort", "You FUMBLEWORT!", "phumblewort", "fumblew0rt", "ffummbblleewwortt",
                             "fum blew ort", "gr1bblenok", "gr|bblen0ck", "b0gphin", "a bogfin\r\n"})
        EXPECT_GT(Hits(filter, text), 0) << text;
    for (const char* text : {"", "fumble", "the worth of a fumble", "grab the flag", "big fins", "foggy bin"})
        EXPECT_EQ(Hits(filter, text), 0) << text;
}

TEST(WordFilter, AnExclusionExcusesOnlyWhatItCoversWhole) {
    WordFilter filter;
    filter.AddWord("bogfin", WORD_S);
    filter.AddExclusion("bogfinch");
    filter.AddExclusion("gfi");
    EXPECT_EQ(Hits(filter, "two bogfinches"), 0);
    EXPECT_GT(Hits(filter, "two bogfins"), 0);
    EXPECT_GT(Hits(filter, "a bogfinch and a bogfin"), 0);
}

TEST(WordFilter, ReadsItsFileAndRefusesTheServersChat) {
    std::string text = "[WORDS]\r\nITEM fumblewort, zO\r\nITEM snorkfudge\r\nITEM gribblenok,\r\nITEM bogfin, F\r\n"
                       "[EXCLUSIONS]\r\nITEM fumbleworts, x\r\n";
    ASSERT_TRUE(file_Replace("filter.txt", text));
    server_LoadWordFilter();
    EXPECT_TRUE(server_ChatIsFiltered("fumblewort"));
    EXPECT_FALSE(server_ChatIsFiltered("fumbleworts"));
    EXPECT_FALSE(server_ChatIsFiltered("snorkfudge gribblenok"));   // no letters, no word
    EXPECT_FALSE(server_ChatIsFiltered("bogfin"));                  // only F, which changes nothing
    EXPECT_FALSE(WordFilter_LoadFile("nothing.txt"));
    EXPECT_FALSE(server_ChatIsFiltered("fumblewort"));
}

TEST(WordFilter, AFullListReportsWhatFindsNoSpace) {
    WordFilter filter;
    ProblemLog problems;
    for (int i = 0; i < 5000; ++i) filter.AddWord("b" + std::string(1, "dfgjklmnprstvz"[i % 14]), WORD_O);
    EXPECT_EQ(filter.CountPatterns(), PatternTable::MOST);
    EXPECT_TRUE(problems.Mentions("finds no space"));
    EXPECT_GT(Hits(filter, "bd"), 0);
}
