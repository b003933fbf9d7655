// Sounds: reads a text as the word filter hears it. The table below has the letter groups in the order in which they
// are tried; where a group can be read in two ways, each reading takes one of them.
#include "server/admin/sounds.h"
#include "core/text/names.h"
#include <algorithm>
#include <array>
#include <cstring>

// When a group counts. "Next" is the next letter or digit that sounds, over whatever stands between.
enum Condition : uint16_t {
    AFTER_BLANK = 0x1,
    NOT_AFTER_BLANK = 0x2,
    AFTER_CONSONANT = 0x4,
    OPEN_SYLLABLE = 0x8,   // a consonant is next, and then a vowel
    AT_END = 0x10,
    NOT_AT_END = 0x20,
    BEFORE_E_I = 0x40,
    NOT_BEFORE_E_I = 0x80,
    ONLY_IN_TEXTS = 0x100,   // not in listed words
    CHOICE = 0x200,          // taken or passed over
    TEXT_CHOICE = 0x400,     // likewise, but in listed words always taken
};

struct LetterGroup {
    const char* letters;
    const char* sound;   // "": silent
    uint16_t conditions = 0;
};

static constexpr LetterGroup GROUPS[] = {
    // clang-format off
    {"1", "I", OPEN_SYLLABLE}, {"1e", "E", NOT_AT_END}, {"1", "i"}, {"|", "I", OPEN_SYLLABLE},
    {"|e", "E", NOT_AT_END}, {"|", "i"}, {"0", "O", OPEN_SYLLABLE}, {"00", "U"}, {"0u", "U", AT_END}, {"0u", "ow"},
    {"0w", "ow"}, {"0", "o"}, {"ai", "A"}, {"ay", "A", AFTER_CONSONANT}, {"ah", "u", CHOICE},
    {"a", "A", OPEN_SYLLABLE | CHOICE}, {"a", "a"}, {"e", "E", OPEN_SYLLABLE}, {"e", "", AFTER_CONSONANT | AT_END},
    {"ey", "A", AFTER_CONSONANT}, {"ei", "E", NOT_AT_END}, {"ei", "A", AT_END}, {"e", "E", CHOICE}, {"e", "e"},
    {"i", "I", OPEN_SYLLABLE | CHOICE}, {"ie", "E"}, {"i", "i"}, {"o", "O", OPEN_SYLLABLE}, {"oo", "U"},
    {"ou", "U", AT_END}, {"ou", "ow"}, {"ow", "ow"}, {"o", "o"}, {"u", "U", OPEN_SYLLABLE | CHOICE}, {"u", "u"},
    {"y", "E", NOT_AFTER_BLANK | CHOICE}, {"y", "y", NOT_AFTER_BLANK}, {"b", "b"}, {"ch", "ch", TEXT_CHOICE},
    {"c", "k", NOT_BEFORE_E_I}, {"ck", "k"}, {"c", "s", BEFORE_E_I | CHOICE}, {"c", "k"}, {"d", "d"}, {"f", "f"},
    {"gg", "g"}, {"g", "g"}, {"h", "", CHOICE | ONLY_IN_TEXTS}, {"h", "h"}, {"j", "j"}, {"k", "k"}, {"ll", "l"},
    {"l", "l"}, {"m", "m"}, {"ng", "ng", CHOICE}, {"n", "n"}, {"ph", "f"}, {"p", "p"}, {"q", "k"}, {"r", "r"},
    {"sh", "sh", TEXT_CHOICE}, {"sch", "sh", CHOICE}, {"s", "s"}, {"th", "th", CHOICE}, {"tch", "ch", CHOICE},
    {"t", "t"}, {"v", "v"}, {"wh", "wh"}, {"w", "w"}, {"x", "x"}, {"y", "y", AFTER_BLANK}, {"z", "z"},
    // clang-format on
};

static constexpr int GROUP_COUNT = std::size(GROUPS);

// --- What the readings share

static bool IsConsonant(char c) { return c > 'a' && c <= 'z' && !std::strchr("eiou", c); }
static bool IsVowel(char c) { return c && std::strchr("01|aeiou", c); }

struct SoundTable {
    std::array<uint8_t, GROUP_COUNT> sounds = {};             // a number for each sound; 0: silent
    std::array<std::array<uint8_t, 12>, 128> byLetter = {};   // groups that begin with it, counted from 1
};

static SoundTable MakeTable() {
    SoundTable table;
    std::vector<std::string_view> known = {""};
    for (int i = 0; i < GROUP_COUNT; ++i) {
        auto found = std::ranges::find(known, GROUPS[i].sound);
        table.sounds[i] = static_cast<uint8_t>(found - known.begin());
        if (found == known.end()) known.emplace_back(GROUPS[i].sound);
        auto& list = table.byLetter[static_cast<unsigned char>(GROUPS[i].letters[0])];
        *std::ranges::find(list, 0) = static_cast<uint8_t>(i + 1);
    }
    return table;
}
static const SoundTable TABLE = MakeTable();

void SoundReader::Open(std::string_view text) {
    text_.resize(text.size());
    std::ranges::transform(text, text_.begin(), name_Lower);
    next_.resize(text.size() + 1);
    size_t next = next_[text.size()] = text.size();
    for (size_t i = text.size(); i-- > 0; next_[i] = next)
        if (IsConsonant(text_[i]) || IsVowel(text_[i])) next = i;
}

// --- One reading

bool SoundReader::Fits(int group, size_t at, bool afterBlank) const {
    const LetterGroup& row = GROUPS[group];
    size_t length = std::strlen(row.letters);
    if (text_.compare(at, length, row.letters) != 0) return false;
    uint16_t wanted = row.conditions;
    if ((wanted & ~(CHOICE | TEXT_CHOICE)) == 0) return true;

    char before = at ? text_[at - 1] : 0;
    size_t first = next_[at + length], second = next_[std::min(first + 1, text_.size())];
    char next = At(first);
    bool isEI = next == 'e' || next == 'i';
    bool isOpen = IsConsonant(next) && IsVowel(At(second));
    uint16_t holds = 0;
    if (afterBlank) holds |= AFTER_BLANK;
    if (!afterBlank) holds |= NOT_AFTER_BLANK;
    if (!afterBlank && IsConsonant(before)) holds |= AFTER_CONSONANT;
    if (isOpen) holds |= OPEN_SYLLABLE;
    holds |= next ? NOT_AT_END : AT_END;
    holds |= isEI ? BEFORE_E_I : NOT_BEFORE_E_I;
    if (mode_ == READ_TEXT) holds |= ONLY_IN_TEXTS;
    return (wanted & ~(CHOICE | TEXT_CHOICE) & ~holds) == 0;
}

int SoundReader::Read(uint32_t reading, SoundMode mode, int limit, std::vector<uint8_t>* sounds) {
    mode_ = mode;
    sounds->clear();
    int choices = 0, taken = 0;
    bool afterBlank = false;
    // Whether this reading takes the group, when that is a matter of choice.
    auto takes = [&](uint16_t conditions) {
        bool isChoice = (conditions & CHOICE) || ((conditions & TEXT_CHOICE) && mode == READ_TEXT);
        if (!isChoice || choices >= limit) return true;
        bool passed = reading >> choices++ & 1;
        taken += !passed;
        return !passed;
    };
    for (size_t at = 0; at < text_.size();) {
        size_t length = 1;
        bool isBlank = text_[at] == ' ';
        for (uint8_t number : TABLE.byLetter[text_[at] & 127]) {
            if (!number) break;
            int group = number - 1;
            if (!Fits(group, at, afterBlank) || !takes(GROUPS[group].conditions)) continue;
            uint8_t sound = TABLE.sounds[group];
            if (sound && (sounds->empty() || sounds->back() != sound)) sounds->push_back(sound);
            length = std::strlen(GROUPS[group].letters);
            break;
        }
        at += length;
        afterBlank = isBlank;
    }
    return taken;
}
