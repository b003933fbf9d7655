// The values of one line of a ".ptl" file, "key = value, value;", read from left to right into fields.
// A field for which the line has no value keeps what it had.
#pragma once
#include "worldrender/particles/defs/keys.h"
#include <optional>
#include <span>

struct AsciiLine;

inline constexpr size_t PTL_NAME_LENGTH = 63;

class LineValues {
public:
    explicit LineValues(const AsciiLine& line) : line_(line) {}

    std::optional<std::string> Next();
    bool ReadText(std::string* text, size_t longest);   // false: no value. A longer one is cut
    bool Read(int* value);
    void Read(float* value);
    void Read(Vec3* value);
    void Read(ParticleFunc* func);
    uint32_t ReadKeywords(std::span<const ParticleKeyword> words);
    ParticleBlend ReadBlend();

    const char* fault = nullptr;   // what was wrong with a value, and was mended

private:
    const AsciiLine& line_;
    int next_ = 1;
    bool ended_ = false;
};
