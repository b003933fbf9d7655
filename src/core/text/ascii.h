// Definition files: text, line by line, in tokens. Blanks, tabs and commas separate; double quotes group; "//"
// and ";" start a comment. A file may be stored scrambled (its first bytes are S, C, R, 1).
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

inline constexpr int ASCII_TOKENS = 30;
inline constexpr size_t ASCII_LINE = 1000;   // characters; the rest of a longer line is dropped

// Every token is a valid text, empty beyond the count.
struct AsciiLine {
    AsciiLine() { token.fill(""); }
    int count = 0;
    std::array<const char*, ASCII_TOKENS> token;
};

// Called for every line with a token, unless that begins with "/"; a non-zero result stops the reading. Called
// once more at the end with a null line: every handler must accept that.
using AsciiHandler = std::function<int(const AsciiLine* line, int lineNumber)>;

// 1: no such file, 2: no memory, else the last handler's result. Key 0: the file is not scrambled.
int ParseASCIIFile(std::string_view name, const AsciiHandler& handler, uint32_t key);
int ascii_ParseDiskFile(std::string_view path, const AsciiHandler& handler);
int ascii_ParseText(std::string_view text, const AsciiHandler& handler);

// Splits one line; the texts live in `store` until the next call with it.
void ascii_TokenizeLine(std::string_view text, AsciiLine* line, std::string* store);
