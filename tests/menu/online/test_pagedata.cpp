// The service's pages and hidden form fields, without a server.
#include "menu/web/client.h"
#include "reveal.h"
#include "support/support.h"
#include <gtest/gtest.h>

static PageBlocks Read(std::string_view text) {
    PageBlocks page;
    EXPECT_TRUE(web_ParsePage(text, &page));
    return page;
}

// "NAME=text|..." of what a page has for its template.
static std::string Substitutions(std::string_view text) {
    std::string all;
    for (const MenuSubstitution& each : Read(text).substitutions) all += each.placeholder + "=" + each.text + "|";
    return all;
}

TEST(PageData, HasTitleRefreshTemplateFormsAndVariables) {
    const PageBlocks page = Read("<html>no title<!-- HTTP-EQUIV=REFRESH --><Title>Caf&eacute; &AMP; &#66;ar</title>\n"
                                 "<META HTTP-EQUIV=\"Refresh\" CONTENT=\"30; url='/next?a=1'\">"
                                 "<WL3_TEMPLATE FILE=old.mnx><WL3_TEMPLATE FILE= 'new page.mnx' >"
                                 "<INPUT NAME=LOST VALUE=1><WL3_FORM VALUE=2><FORM NAME=F ACTION=/go>"
                                 "<INPUT NAME=A VALUE=1><i><input name=B value=\"two words\" checked></WL3_FORM>"
                                 "<WL3_GLOBAL NAME=NEWS>all &lt;new&gt;</WL3_GLOBAL><WL3_GLOBAL>nameless</WL3_GLOBAL>");
    EXPECT_EQ(page.title, "Caf\xE9 & Bar");
    EXPECT_EQ(page.refresh_seconds, 30);
    EXPECT_EQ(page.refresh_address, "/next?a=1");
    EXPECT_EQ(page.template_file, "new page.mnx");
    ASSERT_EQ(page.forms.size(), 1u);
    EXPECT_EQ(page.forms[0].index, 2);
    ASSERT_EQ(page.forms[0].inputs.size(), 3u);   // <i> is an input without anything
    EXPECT_EQ(page.forms[0].inputs[0].name + page.forms[0].inputs[0].value, "Btwo words");
    ASSERT_EQ(page.globals.size(), 1u);
    EXPECT_EQ(page.globals[0].value, "all <new>");

    const PageBlocks later = Read("<META HTTP-EQUIV=REFRESH CONTENT='5;URL=/a'><META HTTP-EQUIV=REFRESH CONTENT=9>");
    EXPECT_EQ(later.refresh_seconds, 9);
    EXPECT_EQ(later.refresh_address, "");
}

TEST(PageData, SubstitutionsComeFromTextsFormsAndConditions) {
    const struct {
        const char *page, *expected;
    } CASES[] = {
        {"lost<WL3_SUBST NAME=@A@>one<BR>two</WL3_SUBST>lost", "@A@=onetwo|"},
        {"</WL3_SUBST><WL3_SUBST NAME=@A@></WL3_SUBST><WL3_SUBST NAME=@B@>never closed", "@A@=|"},
        {"<WL3_SUBST NAME=@A@>&nbsp;&Auml;&AUML;&#7;&#999;& &lt</WL3_SUBST>", "@A@= \xC4&AUML;\x07&#999;& &lt|"},
        {"<WL3_SUBST NAME=out>a<WL3_SUBST NAME=in>b</WL3_SUBST>c</WL3_SUBST>", "out=c|in=b|"},
        {"<WL3_FORM VALUE=1><FORM NAME=F ACTION=/go><INPUT NAME=X VALUE=1><INPUT NAME=X VALUE=2></WL3_FORM>"
         "<WL3_DEFINE NAME=a SOURCE=f><WL3_DEFINE NAME=x SOURCE=x><WL3_DEFINE NAME=n SOURCE=nobody>",
         "a=/go|x=2|"},
        {"<P NAME=NEWS><WL3_COND NAME=a IF=\"exists news\" THEN=yes ELSE=no>"
         "<WL3_COND NAME=b IF=\"EXISTS later\" THEN=yes ELSE=no><P NAME=later><WL3_COND NAME=c THEN=yes ELSE=no>",
         "a=yes|b=no|c=no|"},
        {"<WL3_SUBST NAME=\"never ends", ""},
    };
    for (const auto& [page, expected] : CASES) EXPECT_EQ(Substitutions(page), expected) << page;
}

// Half a million tags must not hold the game.
TEST(PageData, ALargePageIsReadAtOnceOrRefused) {
    std::string page = "<WL3_FORM VALUE=1>";
    while (page.size() < (1 << 20) - 40) page += "<P><I NAME=a><WL3_DEFINE NAME=b SOURCE=c></P>";
    EXPECT_LE(Read(page).forms[0].inputs.size(), 1000u);
    ProblemLog problems;
    PageBlocks blocks;
    EXPECT_FALSE(web_ParsePage(page + std::string(100, ' '), &blocks));
    EXPECT_TRUE(problems.Mentions("larger than 1 MB"));
}

TEST(PageData, DamagedPagesAreReadToTheirEnd) {
    const Bytes page = test_ReadSource("../tests/support/online/site/index.html");
    ASSERT_FALSE(page.empty());
    test_DamagedCopies(page, 600, 400, [](const Bytes& copy) {
        Read({reinterpret_cast<const char*>(copy.data()), copy.size()});
    });
}

// ---- Hidden fields ----

// 3233 = 61 * 53; 17 and 2753 undo each other.
TEST(HiddenFields, AreReadByTheServiceAlone) {
    const std::string secret = "rosebud \xFF\x01";
    for (const char* pad : {"", "a", "pad: of the day", "even"}) {
        const std::string letters = web_FormScramble(secret, std::string("17:3233:") + pad);
        EXPECT_EQ(letters.size(), secret.size() * 8);
        EXPECT_EQ(letters.find_first_not_of("ABCDEFGHIJKLMNOP"), letters.npos);
        EXPECT_EQ(test_Reveal(letters, 2753, 3233, pad), secret) << pad;
    }
    EXPECT_EQ(web_FormScramble("a", "1:1000:"), "GDAAAAAA");   // 99, the high half of a byte first
    for (const char* bad : {"", "17", "17:3233", "0:3233:", "17:258:", "x:y:z", "-1:3233:"})
        EXPECT_EQ(web_FormScramble(secret, bad), "") << bad;
    EXPECT_EQ(web_FormScramble(std::string(32769, 'a'), "17:3233:"), "");
}
