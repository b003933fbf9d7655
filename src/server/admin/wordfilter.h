// Word filter: keeps chat lines with a listed word from the other players. Words are compared by their sounds, so that
// "ph" for "f", digits for letters and doubled letters do not get past it. "filter.txt" lists the words, and harmless
// ones that sound like them.
// The game itself does not call CountPatterns.
#pragma once
#include "server/admin/sounds.h"
#include <array>

enum WordFlag : uint8_t { WORD_O = 1, WORD_R = 2, WORD_S = 4, WORD_F = 8 };   // the last changes nothing

struct WordCounts {
    int o = 0, r = 0, s = 0;
};

// The sounds of one way to read a word. What a table cannot hold is reported when it is read.
struct SoundPattern {
    static constexpr size_t MOST = 16;   // sounds; a longer word counts by its first so many
    std::array<uint8_t, MOST> sounds = {};
    uint8_t length = 0;
    uint8_t flags = 0;   // WordFlag
    uint16_t order = 0;
};

// Patterns, found by their first two sounds.
class PatternTable {
public:
    static constexpr size_t MOST = 4096;
    // Each way to read it, as a listed word or as it may stand in a line. False: there was no space for all.
    bool Add(std::string_view text, uint8_t flags, SoundMode mode);
    void Clear() { *this = {}; }
    size_t Count() const { return patterns_.size(); }

    // Calls `take` for every pattern that the sounds begin with; at least SoundPattern::MOST zeros follow them.
    template <typename Take> void Match(const uint8_t* sounds, Take take) const {
        if (starts_.empty()) return;
        for (int second : {0, int{sounds[1]}}) {
            size_t key = KeyOf(sounds[0], second);
            for (size_t i = starts_[key]; i < starts_[key + 1]; ++i)
                if (IsAt(patterns_[i], sounds)) take(patterns_[i]);
            if (!sounds[1]) break;
        }
    }
    void Sort();   // after the last Add, before Match

private:
    static size_t KeyOf(int first, int second) { return static_cast<size_t>(first * (SOUNDS_MOST + 1) + second); }
    static bool IsAt(const SoundPattern& pattern, const uint8_t* sounds) {
        for (size_t i = 2; i < pattern.length; ++i)
            if (pattern.sounds[i] != sounds[i]) return false;
        return true;
    }

    std::vector<SoundPattern> patterns_;
    std::vector<uint16_t> starts_;
};

class WordFilter {
public:
    bool Load(std::string_view fileName);   // false: there is no such file, and nothing is filtered
    void AddWord(std::string_view text, uint8_t flags);
    void AddExclusion(std::string_view text);
    size_t CountPatterns() const { return words_.Count(); }

    // How often words of each flag occur, over all ways to read the text; which comes back without its line end.
    std::string Check(std::string_view text, WordCounts* counts);

private:
    PatternTable words_, exclusions_;
    bool sorted_ = true;
};

void WordFilter_SetLimit(int choices);   // of each reading, and readings of each text: at most 16, as at the start
bool WordFilter_LoadFile(std::string_view fileName);   // into the server's filter
std::string WordFilter_Check(std::string_view text, WordCounts* counts);

void server_LoadWordFilter();                        // at program start
bool server_ChatIsFiltered(std::string_view text);   // true: it is not passed on. Ask about the text as it is relayed
