// The protocol library's texts, times and addresses.
#include "vexa/keys.h"
#include "vexa/system/time.h"
#include "vexa/text/address.h"
#include "vexa/text/guid.h"
#include "vexa/text/scramble.h"
#include <gtest/gtest.h>

namespace {

// A null that has the type const char*, so that calls treat it as a text and not as a bare
// nullptr.
const char* const NONE = nullptr;

// Prefix or suffix chooses the base: $, 0x and h for 16, a leading zero or o for 8, % and b for 2.
// A space may end a number, so "12 men" gives 12 with length 2, but "12x" is no number at all.
// 4294967295 fills 32 bits and comes back as -1.
TEST(VexaText, ReadsNumbersInManyForms) {
    static constexpr struct {
        const char* text;
        int value;
        size_t length;   // 0: no number
    } CASES[] = {
        {"'A'", 65, 3}, {"$1F", 31, 3},    {"0x1f", 31, 4}, {"0x1Fh", 31, 4},       {"1Fh", 31, 3},
        {"017", 15, 3}, {"17o", 15, 3},    {"%101", 5, 4},  {"101b", 5, 4},         {"12", 12, 2},
        {"12d", 12, 3}, {"12 men", 12, 2}, {"0", 0, 1},     {"4294967295", -1, 10}, {"1.2", 0, 0},
        {"0x", 0, 0},   {"0x1.", 0, 0},    {"12x", 0, 0},   {"%102", 0, 0},         {"", 0, 0},
        {"h", 0, 0},    {"'A", 0, 0},
    };
    for (const auto& c : CASES) {
        // Both start at zero and have to be zero after a text that holds no number.
        int value = 0;
        size_t length = 0;
        EXPECT_EQ(VexaText::ParseNumber(c.text, &value, &length), c.length > 0) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
        EXPECT_EQ(length, c.length) << c.text;
    }
}

TEST(VexaStr, ComparesAndSearches) {
    // Two nulls do not count as equal, though two empty texts do.
    EXPECT_FALSE(VexaStr::Equal(NONE, NONE));
    EXPECT_TRUE(VexaStr::Equal("", ""));
    EXPECT_FALSE(VexaStr::EqualNoCase("ab", "abc"));
    EXPECT_TRUE(VexaStr::EqualNoCase("Ab[", "aB["));
    EXPECT_FALSE(VexaStr::EqualNoCase("[", "{"));   // 32 apart like a letter's two cases
    std::string_view rest;
    // On success rest gets what remains beside the match: the tail after a prefix, the head before
    // an ending. The failed search further down leaves it as it was.
    EXPECT_TRUE(VexaStr::StartsWithNoCase("KICKbyname", "kick", &rest));
    EXPECT_EQ(rest, "byname");
    EXPECT_TRUE(VexaStr::EndsWith("kick.cfg", ".cfg", &rest));
    EXPECT_EQ(rest, "kick");
    EXPECT_FALSE(VexaStr::StartsWith("kick", "kicks", &rest));
    EXPECT_EQ(rest, "kick");
    EXPECT_EQ(VexaStr::FindNoCase("one One", "ONE"), 0u);
    EXPECT_EQ(VexaStr::FindLastNoCase("one One", "ONE"), 4u);
    EXPECT_EQ(VexaStr::FindNoCase("one", "two"), std::string::npos);
}

// A star stands for any number of characters, even none, + for at least one, ? for exactly one, @
// for a letter and # for a digit. So "*+*+?" needs three characters and fails on ab. For "*abd" in
// abcabd the star has to try again after the first ab leads to a c.
TEST(VexaStr, MatchesWildcards) {
    static constexpr struct {
        const char *text, *pattern;
        bool match;
    } CASES[] = {{"abc", "a+", true}, {"a", "a+", false},   {"a1", "@#", true},       {"1a", "@#", false},
                 {"", "*", true},     {"abc", "a?", false}, {"abcabd", "*abd", true}, {"aXbXc", "a*X+", true},
                 {"ab", "AB", false}, {"ab", "*+*+", true}, {"ab", "*+*+?", false},   {"", "", true},
                 {"a", "", false}};
    for (const auto& c : CASES) EXPECT_EQ(VexaStr::Match(c.text, c.pattern), c.match) << c.text << " " << c.pattern;
    EXPECT_TRUE(VexaStr::MatchNoCase("Maps01", "mAPS##"));
    // A pattern from outside cannot make it work for ever.
    EXPECT_FALSE(VexaStr::Match(std::string(5000, 'a'), "*a*a*a*a*a*a*a*a*a*a*a*a*b"));
}

TEST(VexaStr, ChangesTexts) {
    char field[8] = "x";
    VexaStr::CopyN(field, "0123456789");
    // Seven characters and the closing zero fill the eight bytes; the rest is cut.
    EXPECT_STREQ(field, "0123456");
    VexaStr::CopyN(field, "ab");
    // The size is that of the whole field, not of the room left: ab and five more characters make
    // 7, which is also the length returned.
    EXPECT_EQ(VexaStr::AppendN(field, "cdefgh", sizeof field), 7u);
    EXPECT_STREQ(field, "abcdefg");
    // Copying a null empties the field instead of leaving the old text.
    VexaStr::CopyN(field, NONE);
    EXPECT_STREQ(field, "");

    // The text comes in by value, so each case changes a copy of its own. The change may be a
    // lambda or simply the name of a library function.
    auto changed = [](std::string text, auto change) {
        change(&text);
        return text;
    };
    // Only whole words are replaced, so catalog stays and the count is 2.
    EXPECT_EQ(changed("cat catalog cat", [](auto* t) { EXPECT_EQ(VexaStr::ReplaceWord(t, "cat", "dog"), 2); }),
              "dog catalog dog");
    // The new text contains the one searched for. The search must go on behind what it has put in,
    // or it would never end.
    EXPECT_EQ(changed("aaa", [](auto* t) { EXPECT_EQ(VexaStr::ReplaceAllNoCase(t, "A", "aa"), 3); }), "aaaaaa");
    // An empty search text would match everywhere, so it replaces nothing.
    EXPECT_EQ(changed("aaa", [](auto* t) { EXPECT_EQ(VexaStr::ReplaceAll(t, "", "x"), 0); }), "aaa");
    EXPECT_EQ(changed("  two ", VexaStr::TrimLeft), "two ");
    EXPECT_EQ(changed("two  ", VexaStr::TrimRight), "two");
    EXPECT_EQ(changed(" ", VexaStr::TrimRight), " ");
    EXPECT_EQ(changed("a.b.c", VexaStr::CutExtension), "a.b");
    EXPECT_EQ(changed("maps\\one.bms", VexaStr::CutFileName), "maps");
    // Without a backslash the whole text is the file name, and nothing remains.
    EXPECT_EQ(changed("one.bms", VexaStr::CutFileName), "");
    EXPECT_EQ(VexaStr::FileNamePart("maps\\one.bms"), "one.bms");
    // The size of 7 counts the closing zero. The full result abXYZcd would need 8, so its last
    // letter is lost.
    EXPECT_EQ(changed("abcd", [](auto* t) { VexaStr::Insert(t, 7, 2, "XYZ"); }), "abXYZc");
    EXPECT_EQ(changed("abcd", [](auto* t) { VexaStr::ReplaceAt(t, 10, 1, 2, "-"); }), "a-d");
    // Position 5 lies behind the end of a text of 4, so nothing is inserted.
    EXPECT_EQ(changed("abcd", [](auto* t) { VexaStr::Insert(t, 10, 5, "x"); }), "abcd");
}

TEST(VexaStr, SplitsLinesAndWords) {
    std::string_view rest = "ab\r\ncd\rlonger\n\n";
    std::string line;
    // A size of 6 holds five characters and the zero, so "longer" comes in two pieces, longe and
    // r. The returned length is not always the line's own: it is 3 for ab before a return and line
    // feed, but 2 for cd before a lone return.
    for (auto [length, text] : {std::pair{3, "ab"}, {2, "cd"}, {5, "longe"}, {1, "r"}, {0, ""}}) {
        EXPECT_EQ(VexaStr::ReadLine(rest, &rest, &line, 6), length);
        EXPECT_EQ(line, text);
    }
    // At the end of the text the result is -2, which a caller can tell from the 0 of an empty
    // line.
    EXPECT_EQ(VexaStr::ReadLine(rest, &rest, &line, 6), -2);

    using Words = std::vector<std::string>;
    EXPECT_EQ(VexaStr::Tokenize("  a\t\"b c\"  d "), (Words{"a", "b c", "d"}));
    // Quotes join with what touches them, so "a b"c is one word, and an empty pair gives an empty
    // word.
    EXPECT_EQ(VexaStr::Tokenize("say \"a b\"c \"\""), (Words{"say", "a bc", ""}));
    EXPECT_EQ(VexaStr::Tokenize(NONE), Words{});
    // The word is cut to two characters and a zero, but rest moves past all of it, so its tail
    // does not turn up as the next word.
    EXPECT_EQ(VexaStr::NextWord(" one two", &rest, &line, 3), 0);
    EXPECT_EQ(line, "on");
    EXPECT_EQ(rest, " two");
    EXPECT_EQ(VexaStr::NextWord("  ", &rest, &line, 3), -1);
}

TEST(VexaStr, DumpsBytes) {
    const uint8_t bytes[] = {'A', 0, 0xFF, 'b', 'c'};
    EXPECT_EQ(VexaStr::HexDump(bytes), "41 00 ff 62 63");
    // The start of 8 is printed in decimal, and four bytes a line make the next one 12. A short
    // last line is padded so that the column of characters stays aligned, and bytes without a
    // printable form show as dots.
    EXPECT_EQ(VexaStr::HexDumpLines("> ", bytes, 8, 4, true), "> 00000008 : 41 00 ff 62     [A..b]\r\n"
                                                              "> 00000012 : 63              [c]\r\n");
}

TEST(VexaTable, FindsRows) {
    static constexpr VexaTableRow ROWS[] = {{3, "three"}, {7, "seven"}, {0, nullptr}};
    EXPECT_EQ(VexaTable::FindByName(ROWS, "SEVEN"), &ROWS[1]);
    EXPECT_EQ(VexaTable::KeyToText(ROWS, 3), "three");
    // An unknown key gives its number in brackets, so a message built from it can still be read.
    EXPECT_EQ(VexaTable::KeyToText(ROWS, -4), "<-4>");
    EXPECT_EQ(VexaTable::RowAt(ROWS, 1), &ROWS[1]);
    // The row with the null name ends the table and is not handed out as a row.
    EXPECT_EQ(VexaTable::RowAt(ROWS, 2), nullptr);
}

TEST(VexaScramble, RestoresEveryLengthUnderEveryKey) {
    for (const char* key : {"", "k", "x1", VEXA_DATAGRAM_KEY, VEXA_SETTINGS_KEY}) {
        // 255, 256 and 257 lie around the point where a count kept in one byte wraps.
        for (size_t length : {1u, 2u, 46u, 255u, 256u, 257u, 1300u}) {
            Bytes plain(length);
            for (size_t i = 0; i < length; ++i) plain[i] = static_cast<uint8_t>(i * 7);
            Bytes bytes = plain;
            VexaScramble::Encode(bytes.data(), static_cast<int>(length), key);
            // One or two bytes could come out unchanged by chance, so a difference is asked for
            // from three on.
            EXPECT_TRUE(length < 3 || bytes != plain);
            VexaScramble::Decode(bytes.data(), static_cast<int>(length), key);
            EXPECT_EQ(bytes, plain) << key << " " << length;
        }
    }
}

// Peers and stored files rely on these bytes: the steps one at a time, without the ready-made key.
TEST(VexaScramble, FollowsItsStepsToTheLetter) {
    // Works out the expected bytes independently of the library, so any change to Encode that
    // breaks old data fails here even if Decode were changed to match.
    for (std::string key : {"abc", "abd"}) {   // one of them turns the order around
        // The state starts from the key's length and a seed, then takes in the square of each
        // character and its index. The two keys end 199 apart, since 100 squared is 10000 and 99
        // squared 9801, so one state is odd and the other even.
        uint32_t state = static_cast<uint32_t>(key.size()) + VEXA_KEY_SEED;
        for (size_t i = 0; i < key.size(); ++i)
            state += static_cast<uint32_t>(key[i] * key[i]) + static_cast<uint32_t>(i);
        // Each draw stores the new state and returns it, so the order of draws matters: three for
        // the whole text first, then one for each byte.
        auto draw = [&state] { return state = (state * VEXA_RAND_MULTIPLIER + 1) % 65536; };
        uint32_t g1 = draw(), g2 = draw(), g3 = draw();
        Bytes expected(300, 5);
        for (size_t i = 0; i < expected.size(); ++i)
            expected[i] = static_cast<uint8_t>(5 + i + static_cast<size_t>(key[i % key.size()]));
        // The turn comes after the key is added and before the running sum, so neither step may be
        // moved across it.
        if (g3 & 1) std::reverse(expected.begin(), expected.end());
        // The sum starts at the first draw and grows by the second with every byte, wrapping at
        // 256; the index is added on top.
        uint8_t a = static_cast<uint8_t>(g1);
        for (size_t i = 0; i < expected.size(); ++i, a = static_cast<uint8_t>(a + g2))
            expected[i] = static_cast<uint8_t>(expected[i] + a + i);
        for (uint8_t& b : expected) b = static_cast<uint8_t>(b + draw());

        Bytes bytes(300);
        for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<uint8_t>(5 + i);
        VexaScramble::Encode(bytes.data(), 300, key);
        EXPECT_EQ(bytes, expected) << key;
    }
}

TEST(VexaScramble, WritesTextsThatOnlyTheirKeysOpen) {
    EXPECT_EQ(VexaScramble::EncodeText("abc", NONE), "BGCGDG");
    std::string text = VexaScramble::EncodeText("secret", "one:two");
    // Eight bytes are added to the six of the text, and each byte is written as two letters, which
    // makes 28.
    EXPECT_EQ(text.size(), (6 + 8) * 2u);
    Bytes data;
    // A line break inside, as from a text that was wrapped, must not matter.
    std::string broken = text.substr(0, 5) + "\r\n" + text.substr(5);
    EXPECT_EQ(VexaScramble::DecodeText(broken, &data, "one:two"), 0);
    EXPECT_EQ(std::string(data.begin(), data.end()), "secret");
    EXPECT_EQ(VexaScramble::DecodeText(text, &data, "two:one"), -1);
    // Puts in another letter that is allowed, so the refusal has to come from the check on the
    // contents and not from the alphabet.
    text[3] = text[3] == 'A' ? 'B' : 'A';
    EXPECT_EQ(VexaScramble::DecodeText(text, &data, "one:two"), -1);
    for (const char* bad : {"ABC", "ABQA", "AB"}) EXPECT_EQ(VexaScramble::DecodeText(bad, &data, "k"), -1) << bad;

    text = VexaScramble::EncodeText1(Bytes{1, 2, 3}, "k");
    EXPECT_EQ(VexaScramble::DecodeText1(text, &data, "k"), 0);
    EXPECT_EQ(data, (Bytes{1, 2, 3}));
    EXPECT_EQ(VexaScramble::DecodeText1(text, &data, "j"), -1);

    std::string name, password;
    text = VexaScramble::EncodePair("Vic", "pass word", "k");
    EXPECT_EQ(VexaScramble::DecodePair(text, &name, &password, "k"), 0);
    EXPECT_EQ(name + "/" + password, "Vic/pass word");
    // A pair that is too long gives an empty text, not one cut short.
    EXPECT_EQ(VexaScramble::EncodePair(std::string(32766, 'x'), "", "k"), "");
}

TEST(VexaScramble, LettersStayLetters) {
    std::string text = "Zebra 42!", letters = text, both = text;
    VexaScramble::EncodeLetters(letters, "key");
    EXPECT_NE(letters, text);
    // Zebra fills places 0 to 4; space, digits and exclamation mark pass through this form
    // unchanged. The form used further down scrambles digits too, but still leaves the mark at
    // place 8.
    EXPECT_EQ(letters.substr(5), " 42!");
    VexaScramble::DecodeLetters(letters, "key");
    EXPECT_EQ(letters, text);
    VexaScramble::EncodeAlnum(both, NONE);
    EXPECT_EQ(both[8], '!');
    VexaScramble::DecodeAlnum(both, NONE);
    EXPECT_EQ(both, text);
    // The customary check text for checksums. This value belongs to the CRC-32 that takes its bits
    // highest first and is not inverted at the end; the one known from zlib gives CBF43926.
    EXPECT_EQ(VexaCrc32("123456789", 9), 0x0376E6E7u);
}

TEST(VexaNet, ReadsAndWritesAddresses) {
    uint32_t address = VexaNet::ResolveHost("10.0.0.1", false);
    // The first part of the address lies in the lowest byte, so 10 appears as 0A at the right end.
    EXPECT_EQ(address, 0x0100000Au);
    EXPECT_EQ(VexaNet::AddrPortToText(address, 4096), "10.0.0.1:4096");
    EXPECT_EQ(VexaNet::AddrPortToPaddedText(address, 70000), "010.000.000.001:65536");
    // All ones is a proper address here. Failure is reported as 0, as for a name when looking up
    // is not allowed, or a part above 255.
    EXPECT_EQ(VexaNet::ResolveHost("255.255.255.255", false), 0xFFFFFFFF);
    EXPECT_EQ(VexaNet::ResolveHost("localhost", false), 0u);
    EXPECT_EQ(VexaNet::ResolveHost("266.0.0.1", false), 0u);
    EXPECT_EQ(VexaNet::ResolveHost("localhost", true), 0x0100007Fu);
    // Of an address that begins with 192 and one that begins with 10, the latter is chosen though
    // it stands second. Between two that begin with 192, the first wins.
    EXPECT_EQ(VexaNet::PickHostAddress({0x000000C0, 0x0100000A}), 0x0100000Au);
    EXPECT_EQ(VexaNet::PickHostAddress({0x000000C0, 0x010000C0}), 0x000000C0u);
    int port;
    // The port is read like other numbers of the library, so $1000 is hexadecimal and means 4096.
    EXPECT_EQ(VexaNet::ParseHostPort("10.0.0.1:$1000", false, &address, &port), 0);
    EXPECT_EQ(port, 4096);
    EXPECT_EQ(VexaNet::ParseHostPort(std::string(512, '1'), false, &address, &port), -1);
    for (auto [host, domain] : {std::pair{"192.168.0.1", "192.168.0.1"},
                                {"a.b.example.org", "example.org"},
                                {"www.example.org", "example.org"},
                                {"example.org", "example.org"},
                                {"host", "host"}}) {
        std::string text = host;
        VexaNet::HostToDomain(&text);
        EXPECT_EQ(text, domain);
    }
}

// A first port above 65535 is brought down to it, a last one below the first is raised to it, and
// a step of 0 becomes 1. With a count of 100, the range 4096 to 4296 is cut to its hundredth port,
// 4195, while 4096 to 4196 is left alone.
TEST(VexaNet, PutsPortRangesInOrder) {
    static constexpr struct {
        int first, last, step, count, firstOut, lastOut;
    } CASES[] = {{70000, 5, 0, 0, 65535, 65535},
                 {4096, 4296, 1, 100, 4096, 4195},
                 {4096, 4196, 1, 100, 4096, 4196},
                 {4096, 4000, 1, 0, 4096, 4096}};
    for (auto c : CASES) {
        VexaNet::NormalizePortRange(&c.first, &c.last, &c.step, c.count);
        EXPECT_EQ(c.first, c.firstOut);
        EXPECT_EQ(c.last, c.lastOut);
        EXPECT_EQ(c.step, 1);
    }
}

TEST(VexaGuid, TextAndBack) {
    VexaGuid guid = VexaGuid::FromParts(0xB074D646, 0x81F9, 0x475F, {0x92, 0xDA, 0xDE, 0xA7, 0x24, 0x7F, 0x14, 0x68});
    EXPECT_EQ(guid.ToText(), "B074D646-81F9-475F-92DA-DEA7247F1468");
    // The first part is stored lowest byte first, so B074D646 begins with 46 in memory though the
    // text begins with B0.
    EXPECT_EQ(guid.bytes[0], 0x46);
    EXPECT_EQ(VexaGuid::FromText("{b074d646-81f9-475f-92da-dea7247f1468}"), guid);
    EXPECT_TRUE(VexaGuid().IsNull());
    EXPECT_LT(VexaGuid(), guid);
}

TEST(VexaTime, DatesAndDurations) {
    VexaDateTime when{3, 2, 2004, 14, 5, 9, 2};
    EXPECT_EQ(when.ToText(), "Tue Mar 02, 2004 02:05:09pm");
    EXPECT_EQ(VexaDateTime::Parse(when.ToText()).ToText(), when.ToText());
    // A minute of 61 is brought down to 59, and the weekday, which the text lacks, is worked out
    // from the date.
    EXPECT_EQ(VexaDateTime::Parse("jul 4, 1999 12:61:0am").ToText(), "Sun Jul 04, 1999 12:59:00am");
    // One day is 86400000 ms; the 3661001 left over are one hour, one minute, one second and one
    // millisecond.
    EXPECT_EQ(VexaTime::ElapsedText(90061001), "1 01:01:01.001");
    int h, m, s;
    VexaTime::ParseHms(" 30 : 5", &h, &m, &s);
    // Blanks around the numbers do not matter and missing seconds count as 0: 30 times 3600 and 5
    // times 60 make 108300. Hours are not turned into days, so 30 comes back below as well.
    EXPECT_EQ(VexaTime::JoinSeconds(h, m, s), 108300);
    VexaTime::SplitSeconds(108301, &h, &m, &s);
    EXPECT_EQ(VexaTime::HmsText(h, m, s), "30:05:01");
}

}   // namespace
