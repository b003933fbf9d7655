// Text helpers that everyone shares: comparing in any letter case (ASCII letters only, whatever the locale),
// wildcards, replacing, lines and words. Positions are std::string positions; npos means not found.
// The game itself calls only Missing, ParseNumber, CopyN, Equal, EqualNoCase, CompareNoCase, MatchNoCase, ReplaceAll,
// ReplaceAllNoCase, ReadLine, Tokenize, HexDump and HexDumpLines.
#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A text, or none: a null pointer is a missing text, which equals nothing and holds nothing.
struct VexaText : std::string_view {
    constexpr VexaText() = default;
    constexpr VexaText(const char* text) : std::string_view(text ? std::string_view(text) : std::string_view()) {}
    VexaText(const std::string& text) : std::string_view(text) {}
    constexpr VexaText(std::string_view text) : std::string_view(text) {}
    bool Missing() const { return !data(); }

    // A number at the front of the text: 'x' (its character code), $1F 0x1F 1Fh, 017 17o, %101 101b, 12 12d. A
    // point behind a digit means an address, not a number. The characters used go to `length`.
    static bool ParseNumber(VexaText text, int32_t* value, size_t* length = nullptr);
};

namespace VexaStr {

// Fixed text fields: always terminated, cut when too long.
void CopyN(char* destination, VexaText source, size_t size);
size_t AppendN(char* destination, VexaText source, size_t size);   // the new length
template <size_t N> void CopyN(char (&destination)[N], VexaText source) { CopyN(destination, source, N); }

bool Equal(VexaText a, VexaText b);
bool EqualNoCase(VexaText a, VexaText b);
int CompareNoCase(VexaText a, VexaText b);   // negative, 0 or positive

// What follows the prefix, or comes before the suffix, goes to `rest`.
bool StartsWith(VexaText text, VexaText prefix, std::string_view* rest = nullptr);
bool StartsWithNoCase(VexaText text, VexaText prefix, std::string_view* rest = nullptr);
bool EndsWith(VexaText text, VexaText suffix, std::string_view* rest = nullptr);
bool EndsWithNoCase(VexaText text, VexaText suffix, std::string_view* rest = nullptr);

size_t Find(VexaText text, VexaText part);
size_t FindNoCase(VexaText text, VexaText part);
size_t FindLast(VexaText text, VexaText part);
size_t FindLastNoCase(VexaText text, VexaText part);

// The pattern covers the whole text: * any run, + one or more, ? one character, # a digit, @ a letter.
bool Match(VexaText text, VexaText pattern);
bool MatchNoCase(VexaText text, VexaText pattern);

void ToUpper(std::string* text);
void ToLower(std::string* text);
void TrimLeft(std::string* text);    // blanks only
void TrimRight(std::string* text);   // blanks only; a single character stays
void CutExtension(std::string* text);
void CutFileName(std::string* path);   // with the backslash before it
bool CutSuffix(std::string* text, VexaText suffix);
std::string FileNamePart(VexaText path);

// The number of replacements; what was put in is not searched again.
int ReplaceAll(std::string* text, VexaText find, VexaText replace);
int ReplaceAllNoCase(std::string* text, VexaText find, VexaText replace);
int ReplaceWord(std::string* text, VexaText find, VexaText replace);   // whole words only
int ReplaceWordNoCase(std::string* text, VexaText find, VexaText replace);
void Delete(std::string* text, int position, int count);
void Insert(std::string* text, size_t size, int position, VexaText insert);   // cut to size - 1 characters
void ReplaceAt(std::string* text, size_t size, int position, int count, VexaText insert);

// The next line, at most size - 1 characters of it; `rest` moves behind it. The characters used (a lone line end
// not counted), -1 for a size below 1, -2 at the end of the text.
int ReadLine(std::string_view text, std::string_view* rest, std::string* line, size_t size);
// Words between white space. Double quotes group, anywhere in a word, and are left out: say "a b" gives two.
std::vector<std::string> Tokenize(VexaText line);
int NextWord(std::string_view text, std::string_view* rest, std::string* word, size_t size);   // -1: only white space

std::string HexDump(std::span<const uint8_t> bytes, int limit = -1);   // "0a 1b"; a negative limit: all bytes
// Lines of offset, bytes and, if asked for, characters; each ends in CR LF.
std::string HexDumpLines(VexaText prefix, std::span<const uint8_t> bytes, int firstOffset, int perLine, bool characters,
                         bool hexOffsets = false);

}   // namespace VexaStr

// Rows that end with one whose second field is null.
struct VexaTableRow {
    int32_t key;
    const char* text;
};

// Rows that end with one without a text.
struct VexaTextRow {
    const char* text;
    int32_t value;
};

namespace VexaTable {

const VexaTextRow* FindText(const VexaTextRow* rows, VexaText text);   // in any letter case
const VexaTableRow* FindByKey(const VexaTableRow* rows, int32_t key);
const VexaTableRow* FindByName(const VexaTableRow* rows, VexaText name);   // in any letter case
const VexaTableRow* RowAt(const VexaTableRow* rows, int index);
std::string KeyToText(const VexaTableRow* rows, int32_t key);   // "<12>" without a row

}   // namespace VexaTable
