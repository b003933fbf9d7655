// Texts: names, definition files, scrambled files, string tables and settings.
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/files/pff.h"
#include "core/memory.h"
#include "core/text/ascii.h"
#include "core/text/cfg.h"
#include "core/text/keyvalue.h"
#include "core/text/names.h"
#include "core/text/textres.h"
#include "support/support.h"
#include <algorithm>
#include <cstring>
#include <gtest/gtest.h>

namespace {

// The tokens of each line as "number:one|two", then "end:number".
std::vector<std::string> Lines(std::string_view text) {
    std::vector<std::string> lines;
    // The handler is called for each line that has tokens, then once with a null line for the end.
    // Returning 0 keeps the reading going.
    ascii_ParseText(text, [&](const AsciiLine* line, int number) {
        std::string all = (line ? "" : "end:") + std::to_string(number);
        for (int i = 0; line && i < line->count; ++i)
            all += (i ? "|" : ":") + std::string(line->token[static_cast<size_t>(i)]);
        lines.push_back(all);
        return 0;
    });
    return lines;
}

TEST(Names, AreComparedWithoutRegardToCase) {
    EXPECT_TRUE(name_Same("Wpn_M4", "WPN_m4") && name_Same("", ""));
    // Each of these pairs differs only by 0x20, as upper and lower case letters do, so folding by
    // that bit alone would make them equal.
    EXPECT_FALSE(name_Same("tree", "tree2") || name_Same("[", "{") || name_Same("\xC4", "\xE4"));   // A to Z only
    EXPECT_TRUE(name_Begins("Index_12", "INDEX_") && !name_Begins("IND", "INDEX_"));
    std::vector<std::string> names = {"\xC4st", "b_", "Tree", "B2", "b", "tr"};
    std::sort(names.begin(), names.end(), NameOrder());
    // Bytes compare as unsigned, so \xC4 comes after the letters, and a name comes before a longer
    // one that it begins.
    EXPECT_EQ(names, (std::vector<std::string>{"b", "B2", "b_", "tr", "Tree", "\xC4st"}));
}

TEST(AsciiFile, CutsLinesIntoTokens) {
    // The end is numbered one past the last line, whether or not a line break closes the text. A
    // semicolon starts a comment only where a token would start: "12;metres" is one token, while
    // "12 ;metres" loses its second half.
    struct {
        const char* text;
        std::vector<std::string> lines;
    } cases[] = {
        {"one two,three\tfour\r\n", {"1:one|two|three|four", "end:2"}},
        {"name \"two words\" ,, 3", {"1:name|two words|3", "end:2"}},
        {"a\r\n\r\n  \t,\r\nb\r\n", {"1:a", "4:b", "end:5"}},   // empty lines count
        {"// comment\r\n/single\r\n; other\r\nx // y\r\nz", {"4:x", "5:z", "end:6"}},
        {"\"http://x;y\" 1", {"1:http://x;y|1", "end:2"}},                           // marks within quotes are text
        {"speed 12;metres a second\r\n", {"1:speed|12;metres a second", "end:2"}},   // reads as the number 12
        {"speed 12 ;metres\r\n", {"1:speed|12", "end:2"}},
        {"\"\" x", {"1:|x", "end:2"}},
        {"\"open end", {"1:open end", "end:2"}},
        {"a\nb", {"1:a", "2:b", "end:3"}},   // written by another editor
        {"", {"end:1"}},
    };
    for (auto& c : cases) EXPECT_EQ(Lines(c.text), c.lines) << c.text;
}

TEST(AsciiFile, LimitsTokensAndLength) {
    std::string many, store;
    for (int i = 0; i < 40; ++i) many += "x ";
    AsciiLine line;
    ascii_TokenizeLine(many, &line, &store);
    // Of the 40 tokens the surplus is dropped without an error.
    EXPECT_EQ(line.count, ASCII_TOKENS);
    ascii_TokenizeLine(std::string(3000, 'y'), &line, &store);
    EXPECT_EQ(std::strlen(line.token[0]), ASCII_LINE);
    EXPECT_STREQ(line.token[2], "");   // handlers read ahead
}

TEST(AsciiFile, AHandlerStopsTheReadingAndItsResultComesBack) {
    int calls = 0;
    EXPECT_EQ(ascii_ParseText("a\nb\nc", [&](auto*, int n) { return ++calls, n == 2 ? 7 : 0; }), 7);
    // The 7 from the second line ends the reading, so neither the third line nor the end reaches
    // the handler.
    EXPECT_EQ(calls, 2);
    // The result of the call for the end comes back as well.
    EXPECT_EQ(ascii_ParseText("a", [](auto* line, int) { return line ? 0 : 9; }), 9);
}

TEST(AsciiFile, ReadsScrambledFilesWithTheirKey) {
    std::string text = "weapon 5\r\n";
    asc_Scramble(text.data(), text.size(), KEY_WEAPONS);
    // The mark goes in front after scrambling and stays readable, since it is what tells a
    // scrambled file from a plain one.
    file_Replace("hidden.def", "SCR\1" + text);
    file_Replace("plain.def", "weapon 5\r\n");
    // Gives 5 only if the text became readable, so 0 below means that the file was read but made
    // no sense.
    auto handler = [](auto* line, int) { return line && std::strcmp(line->token[0], "weapon") == 0 ? 5 : 0; };
    EXPECT_EQ(ParseASCIIFile("hidden.def", handler, KEY_WEAPONS), 5);
    // A wrong key is not noticed as an error; the handler just sees other tokens.
    EXPECT_EQ(ParseASCIIFile("hidden.def", handler, KEY_DEFINITIONS), 0);
    EXPECT_EQ(ParseASCIIFile("hidden.def", handler, 0), 0);
    // A key given for a file without the mark does no harm, so callers need not know which kind
    // they have.
    EXPECT_EQ(ParseASCIIFile("plain.def", handler, KEY_WEAPONS), 5);
    // 1 is the answer for a file that cannot be found, so a handler that returns 1 itself could
    // not be told apart from it.
    EXPECT_EQ(ParseASCIIFile("missing.def", handler, 0), 1);
    // The name on disk is plain.def, so the search does not regard case.
    EXPECT_EQ(ascii_ParseDiskFile("Plain.DEF", handler), 5);
}

TEST(Scrambler, TurnsLettersWithinTheirCaseAndBack) {
    char text[] = "Name=Tarn 7\nzZ";
    // The ending zero is left out of the length and must stay as it is for the string checks
    // below.
    txtscr_Scramble(text, sizeof text - 1, "key");
    EXPECT_STRNE(text, "Name=Tarn 7\nzZ");
    // Blank, digit and line break pass unchanged; only letters are turned.
    EXPECT_EQ(std::string(text).substr(9, 3), " 7\n");
    EXPECT_TRUE(text[0] >= 'A' && text[0] <= 'Z' && text[1] >= 'a' && text[1] <= 'z');
    txtscr_Descramble(text, sizeof text - 1, "key");
    EXPECT_STREQ(text, "Name=Tarn 7\nzZ");
    txtscr_Descramble(nullptr, 5, "key");
}

// OK stands in two sections, one label holds a blank and one text is empty. The tests also count
// on this order for the entry numbers.
const std::vector<TextSource> TEXTS = {
    {"Misc", "OK", "Fine"}, {"Misc", "CANCEL", "Back"}, {"Menu", "OK", "Onwards"}, {"Menu", "Two Words", ""}};

TEST(StringTable, FindsLabelsInTheirSectionInAnyCase) {
    file_Replace("a.bin", txt_Build(TEXTS));
    TextResource* table = txt_LoadResource("a.bin");
    ASSERT_TRUE(table);
    EXPECT_STREQ(txt_FindLabel(table, "MENU", "ok"), "Onwards");
    EXPECT_STREQ(txt_FindLabel(table, "misc", "Cancel"), "Back");
    // A label with an empty text gives "", while a label missing from its section gives null, even
    // if another section has it.
    EXPECT_STREQ(txt_FindLabel(table, "Menu", "two words"), "");
    EXPECT_EQ(txt_FindLabel(table, "Menu", "Cancel"), nullptr);
    EXPECT_EQ(txt_FindLabel(nullptr, "Menu", "OK"), nullptr);
    EXPECT_EQ(txt_GetCount(table), 4);
    // Entries are numbered from 0 across the sections, so 2 is the first of Menu.
    EXPECT_STREQ(txt_GetEntry(table, 2), "Onwards");
    EXPECT_EQ(txt_GetEntry(table, 4), nullptr);

    file_Replace("b.bin", txt_Build({{"Menu", "OK", "Replaced"}, {"New", "X", "Only here"}}));
    ASSERT_TRUE(txt_LoadOverride("b.bin"));
    // The override wins even though the lookup names the other table.
    EXPECT_STREQ(txt_FindLabel(table, "Menu", "OK"), "Replaced");
    EXPECT_STREQ(txt_FindLabelAll("new", "x"), "Only here");
    // The override has no Misc section, so the search goes on to the table loaded before.
    EXPECT_STREQ(txt_FindLabelAll("Misc", "OK"), "Fine");
    // Null takes the override away, and the table's own text shows again below.
    EXPECT_EQ(txt_LoadOverride(nullptr), nullptr);
    EXPECT_STREQ(txt_FindLabel(table, "Menu", "OK"), "Onwards");
    txt_FreeResource(table);
}

TEST(StringTable, RefusesDamagedFiles) {
    // Compared at the end, to show that refused tables leave no block behind.
    size_t before = mem_GetUsed();
    auto load = [](const Bytes& file) {
        void* block = mem_Alloc(file.size(), 4, 0, "test");
        std::copy(file.begin(), file.end(), static_cast<uint8_t*>(block));
        // Takes over the block: on refusal the lambda frees nothing, yet the count of used bytes
        // must come back to its start.
        TextResource* table = txt_RelocateResource(block, file.size());
        // A null table counts 0 entries, so the loop is skipped for it. For the others it shows
        // that the texts end within the file.
        for (int i = 0; i < txt_GetCount(table); ++i) EXPECT_LT(std::strlen(txt_GetEntry(table, i)), file.size());
        txt_FindLabel(table, "Menu", "OK");
        if (table) txt_FreeResource(table);
        return table != nullptr;
    };
    Bytes good = txt_Build(TEXTS);
    EXPECT_TRUE(load(good));
    // A single missing byte at the end is enough for refusal, while a table without entries is
    // valid.
    EXPECT_FALSE(load(Bytes(good.begin(), good.end() - 1)));
    EXPECT_TRUE(load(txt_Build({})));
    test_DamagedCopies(good, 400, 3000, load);
    EXPECT_EQ(mem_GetUsed(), before);

    ProblemLog problems;
    file_Replace("c.bin", "no table at all");
    EXPECT_EQ(txt_LoadResource("c.bin"), nullptr);
    EXPECT_TRUE(problems.Mentions("c.bin is damaged"));
}

TEST(StringTable, TheStarterContentHasItsTables) {
    test_UseContent();
    for (const char* name : {"gametext.bin", "gameerr.bin", "vmacros.bin", "keyhelp.bin"}) {
        TextResource* table = txt_LoadResource(name);
        EXPECT_GT(txt_GetCount(table), 0) << name;
        txt_FreeResource(table);
    }
    pff_CloseAll();   // the other tests read the disk
}

TEST(TextFiller, FillsWhatItKnowsAndLeavesTheRest) {
    // Percent marks take the arguments in order, and $A, $B pick them by letter. An argument knows
    // its own kind, so a text given to %d is simply written. Marks that are unknown, too wide or
    // without an argument stay in the text as they are.
    struct {
        const char* format;
        std::vector<TextArg> args;
        const char* text;
    } cases[] = {
        {"%s has %d of %i", {"Ann", 3, 5}, "Ann has 3 of 5"},
        {"%02i:%02ld 100%%", {7, 4}, "07:04 100%"},
        {"[%5d|%-5s|%x]", {42, "ab", 255}, "[   42|ab   |ff]"},
        {"$B after $A, $B", {"one", 2}, "2 after one, 2"},
        {"%n%p%1$s %f", {"x"}, "%n%p%1$s %f"},   // never read from or written to memory
        {"%s %s %d", {"only"}, "only %s %d"},
        {"%d %s", {"text", 9}, "text 9"},
        {"%999999d", {1}, "%999999d"},
        {"50% sure, $5, 5%", {1}, "50% sure, $5, 5%"},
    };
    for (auto& c : cases) EXPECT_EQ(txt_Fill(c.format, c.args), c.text) << c.format;
}

// Mixes blanks and commas, quotes, letter cases and both kinds of comment, and holds a value with
// // inside it, which must not be cut.
constexpr const char* CONFIG = "; soldiers\r\n"
                               "[CHARACTER1]\r\n"
                               "STEALTH 1.5\r\n"
                               "attributes Medic, Nothing AutoScope\r\n"
                               "[Credits]\r\n"
                               "TEXT \"Two words\",small\r\n"
                               "SPACE 7\r\n"
                               "// TEXT not this\r\n"
                               "TEXT http://x big\r\n"
                               "[EMPTY]\r\n";

// Run on the parsed text and again on its compiled form, so both must answer alike. The record is
// not const because finding a label moves its reading position.
void ExpectConfig(CfgRecord* record) {
    float stealth = 0;
    int number = 5;
    char text[32];
    EXPECT_TRUE(cfg_GetLabelItem("Character1", "stealth", nullptr, 0, &stealth, CFG_FLOAT, 1, record));
    EXPECT_EQ(stealth, 1.5f);
    EXPECT_TRUE(cfg_GetLabelItem("CHARACTER1", "ATTRIBUTES", text, sizeof text, nullptr, CFG_TEXT, 3, record));
    // Values are counted from 1 after the element's name, and comma and blank both separate:
    // Medic, Nothing, AutoScope.
    EXPECT_STREQ(text, "AutoScope");
    EXPECT_FALSE(cfg_GetLabelItem("CHARACTER1", "ATTRIBUTES", text, sizeof text, nullptr, CFG_TEXT, 4, record));
    EXPECT_FALSE(cfg_GetLabelItem("CHARACTER1", "SPACE", nullptr, 0, &number, CFG_INT, 1, record));
    // SPACE belongs to another section, and a failed lookup leaves the caller's number untouched.
    EXPECT_EQ(number, 5);
    EXPECT_FALSE(cfg_FindLabel("CHARACTER2", record));

    std::string credits;
    ASSERT_TRUE(cfg_FindLabel("CREDITS", record));
    // Moves on to the next TEXT of the section found above, passing over SPACE, and gives its
    // first value. Despite its name, cfg_GetNextItem then reads a second value of that same
    // element, not of the next one.
    while (cfg_GetItem("TEXT", text, sizeof text, nullptr, CFG_TEXT, 1, record)) {
        credits += std::string(text) + "|";
        EXPECT_TRUE(cfg_GetNextItem("TEXT", text, sizeof text, nullptr, CFG_TEXT, 2, record));
        credits += std::string(text) + "|";
    }
    EXPECT_EQ(credits, "Two words|small|http://x|big|");
}

TEST(Config, ReadsElementsByNameAndInTheirOrder) {
    CfgRecord record;
    ASSERT_TRUE(cfg_Parse(CONFIG, &record));
    ExpectConfig(&record);
    Bytes compiled = cfg_Compile(record);
    file_Replace("compiled.def", compiled);
    CfgRecord again;
    ASSERT_TRUE(cfg_Load("compiled.def", &again));
    ExpectConfig(&again);

    ProblemLog problems;
    // Results are ignored here, since a change may hit a harmless byte. What counts is that
    // loading ends normally and that damage is reported at least once.
    test_DamagedCopies(compiled, 200, 500, [&](const Bytes& file) {
        file_Replace("damaged.def", file);
        cfg_Load("damaged.def", &again);
    });
    EXPECT_TRUE(problems.Mentions("damaged.def is damaged"));
}

TEST(Config, TheDefaultRecordGivesWholeValues) {
    file_Replace("filter.txt", "[WORDS]\nITEM darn it,RS\nITEM x\n[OTHER]\nITEM no\n");
    // Just large enough for "darn it" and its zero. The whole value is "darn it,RS", as this call
    // does not split at blanks or commas.
    char text[8];
    EXPECT_FALSE(cfg_ReloadDefault("missing.txt"));
    ASSERT_TRUE(cfg_ReloadDefault("filter.txt"));
    ASSERT_TRUE(cfg_FindLabelDefault("words"));
    EXPECT_TRUE(cfg_NextElementDefault("ITEM", text, sizeof text, 0));
    EXPECT_STREQ(text, "darn it");   // cut to the buffer
    EXPECT_TRUE(cfg_NextElementDefault("ITEM", text, sizeof text, 0));
    // The section has two items; the third ITEM in the file stands under [OTHER] and must not be
    // reached.
    EXPECT_FALSE(cfg_NextElementDefault("ITEM", text, sizeof text, 0));
    cfg_FreeDefault();
    // Asking without a record is allowed and finds nothing.
    EXPECT_FALSE(cfg_FindLabelDefault("words"));
}

TEST(KeyValue, ReadsAndWritesRecords) {
    KvRecord records[3];
    // The count comes first, then the room in the array that the caller owns.
    KvList list{0, 3, records};
    ASSERT_EQ(kv_Parse("[QFX.TKOTH]\r\nKILLS=12\r\nDEATHS=-3\r\n[FQ]KILLS=7;MORE=1", &list), 0);
    // The text holds four pairs for three records; MORE is dropped and parsing still succeeds.
    ASSERT_EQ(list.count, 3);
    EXPECT_STREQ(records[1].game, "QFX");
    EXPECT_STREQ(records[1].category, "TKOTH");
    EXPECT_STREQ(records[1].name, "DEATHS");
    EXPECT_EQ(records[1].value, -3);
    // The heading is written once for a run of records with the same game and category. Pairs are
    // joined by &, not by the line breaks or semicolons they were read with.
    EXPECT_EQ(kv_Write(list), "[QFX.TKOTH]KILLS=12&DEATHS=-3[FQ]KILLS=7");
    EXPECT_NE(kv_Parse("[FQ", &list), 0);
    EXPECT_NE(kv_Parse("no value", &list), 0);
    EXPECT_EQ(kv_Parse("", &list), 0);
    // Parsing starts the list afresh, so an empty text leaves none of the earlier records counted.
    EXPECT_EQ(list.count, 0);
    ASSERT_EQ(kv_Parse("[" + std::string(90, 'g') + "]" + std::string(90, 'n') + "=1", &list), 0);
    // A name of 90 characters is cut to 31, again without an error.
    EXPECT_EQ(std::strlen(records[0].name), 31u);
}

}   // namespace
