// Sounds: what the word filter makes of a text. Each sound is a number from 1 to SOUNDS_MOST; repeated ones are one.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

inline constexpr int SOUNDS_MOST = 63;

enum SoundMode { READ_WORD, READ_TEXT };   // a listed word, or a line that is checked

class SoundReader {
public:
    void Open(std::string_view text);
    // One of the ways to read it: bit n of `reading` passes over the n-th of at most `limit` choices. How many choices
    // were taken; after a reading that took none there is no further one.
    int Read(uint32_t reading, SoundMode mode, int limit, std::vector<uint8_t>* sounds);

private:
    char At(size_t position) const { return position < text_.size() ? text_[position] : 0; }
    bool Fits(int group, size_t at, bool afterBlank) const;

    std::string text_;           // in lower case
    std::vector<size_t> next_;   // from each position the next letter or digit that sounds, or the end
    SoundMode mode_ = READ_TEXT;
};
