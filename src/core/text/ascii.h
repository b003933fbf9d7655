// Definition files: text, line by line, in tokens. Blanks, tabs and commas separate; double quotes group; "//"
// and ";" start a comment. A file may be stored scrambled (its first bytes are S, C, R, 1).
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

inline constexpr int ASCII_TOKENS = 30;
inline constexpr size_t ASCII_LINE = 1000;

// The first three tokens are always valid texts, empty beyond the count.
struct AsciiLine {
    int count = 0;
    const char* token[ASCII_TOKENS] = {};
};

// Called for every line with a token; a non-zero result stops the reading. Called once more at the end with a
// null line: every handler must accept that.
using AsciiHandler = int (*)(const AsciiLine* line, int lineNumber);

// 1: no such file, 2: no memory, else the last handler's result. Key 0: the file is not scrambled.
int ParseASCIIFile(std::string_view name, AsciiHandler handler, uint32_t key);
int ascii_ParseDiskFile(std::string_view path, AsciiHandler handler);
int ascii_ParseText(std::string_view text, AsciiHandler handler);

// Splits one line; the texts live in `store` until the next call with it.
void ascii_TokenizeLine(std::string_view text, AsciiLine* line, std::string* store);
