/*
 * Text helpers for comparing, searching, matching, editing, splitting, number reading, dumps and
 * table lookup. Most pairs of exact and case-blind functions share one worker that takes a
 * character comparison, Same or SameNoCase, so a rule changed in the worker holds for both. A
 * missing text is distinct from an empty one: the equality, prefix, suffix and wildcard tests fail
 * for it. Where a size is passed, it counts a closing NUL, so at most size - 1 characters are
 * kept.
 */
#include "vexa/text/str.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include <algorithm>
#include <cstring>

// Only a to z change; bytes outside ASCII stay as they are.
static char Upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c; }
static bool Same(char a, char b) { return a == b; }
static bool SameNoCase(char a, char b) { return name_Lower(a) == name_Lower(b); }
static bool IsDigit(char c) { return c >= '0' && c <= '9'; }
static bool IsLetter(char c) { return name_Lower(c) >= 'a' && name_Lower(c) <= 'z'; }
static bool IsWord(char c) { return IsDigit(c) || IsLetter(c) || c == '_'; }
// The range from tab to carriage return also holds line feed, vertical tab and form feed.
static bool IsSpace(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

using Alike = bool (*)(char, char);

// ---- Copying and comparing ----

void VexaStr::CopyN(char* destination, VexaText source, size_t size) {
    if (!destination || size < 1) return;
    size_t length = std::min(source.size(), size - 1);
    // The ranges may overlap.
    std::char_traits<char>::move(destination, source.data(), length);   // takes a missing text, unlike memmove
    destination[length] = 0;
}

size_t VexaStr::AppendN(char* destination, VexaText source, size_t size) {
    if (!destination || size < 1) return 0;
    // Looks no further than size - 1, so a buffer without a NUL gets one in its last byte. With
    // size 8, "hello" and "world" make "hellowo", and the result is 7.
    size_t length = strnlen(destination, size - 1);
    CopyN(destination + length, source, size - length);
    return std::strlen(destination);
}

// A missing text equals nothing, not even another missing one.
bool VexaStr::Equal(VexaText a, VexaText b) { return !a.Missing() && !b.Missing() && a == b; }
bool VexaStr::EqualNoCase(VexaText a, VexaText b) {
    return !a.Missing() && !b.Missing() && a.size() == b.size() && CompareNoCase(a, b) == 0;
}

int VexaStr::CompareNoCase(VexaText a, VexaText b) {
    for (size_t i = 0; i < std::min(a.size(), b.size()); ++i) {
        // Through uint8_t, so that bytes above 127 sort after ASCII whatever the sign of char.
        // Only the sign of the result has a meaning.
        int difference = static_cast<uint8_t>(name_Lower(a[i])) - static_cast<uint8_t>(name_Lower(b[i]));
        if (difference) return difference;
    }
    // When one text begins with the other, the shorter comes first.
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

static bool Starts(VexaText text, VexaText prefix, std::string_view* rest, Alike alike) {
    // The size test keeps std::equal from reading past the text. An empty prefix is found in any
    // text that is not missing.
    bool found = !text.Missing() && !prefix.Missing() && prefix.size() <= text.size() &&
                 std::equal(prefix.begin(), prefix.end(), text.begin(), alike);
    // Without a match the rest is the whole text, so a caller may hand in its own view as `rest`
    // and try one prefix after another, as TakeName does.
    if (rest) *rest = text.substr(found ? prefix.size() : 0);
    return found;
}

static bool Ends(VexaText text, VexaText suffix, std::string_view* rest, Alike alike) {
    bool found = !text.Missing() && !suffix.Missing() && suffix.size() <= text.size() &&
                 std::equal(suffix.rbegin(), suffix.rend(), text.rbegin(), alike);
    // Here the rest is what stands before the suffix.
    if (rest) *rest = text.substr(0, text.size() - (found ? suffix.size() : 0));
    return found;
}

bool VexaStr::StartsWith(VexaText t, VexaText prefix, std::string_view* rest) { return Starts(t, prefix, rest, Same); }
bool VexaStr::StartsWithNoCase(VexaText t, VexaText prefix, std::string_view* rest) {
    return Starts(t, prefix, rest, SameNoCase);
}
bool VexaStr::EndsWith(VexaText t, VexaText suffix, std::string_view* rest) { return Ends(t, suffix, rest, Same); }
bool VexaStr::EndsWithNoCase(VexaText t, VexaText suffix, std::string_view* rest) {
    return Ends(t, suffix, rest, SameNoCase);
}

size_t VexaStr::Find(VexaText text, VexaText part) { return text.find(part); }
size_t VexaStr::FindLast(VexaText text, VexaText part) { return text.rfind(part); }

size_t VexaStr::FindNoCase(VexaText text, VexaText part) {
    auto found = std::search(text.begin(), text.end(), part.begin(), part.end(), SameNoCase);
    // An empty part is found at 0. In an empty text that is also the end, hence the second test.
    return found == text.end() && !part.empty() ? text.npos : static_cast<size_t>(found - text.begin());
}

size_t VexaStr::FindLastNoCase(VexaText text, VexaText part) {
    auto found = std::find_end(text.begin(), text.end(), part.begin(), part.end(), SameNoCase);
    // An empty part is found at the end of the text, just as rfind reports it.
    return found == text.end() && !part.empty() ? text.npos : static_cast<size_t>(found - text.begin());
}

// ---- Wildcards ----

// A later star takes over from an earlier one: what lies between them has its first possible place already, so the
// work never grows beyond text times pattern, whoever wrote the pattern.
static bool Matches(std::string_view text, std::string_view pattern, Alike alike) {
    // `star` is the pattern position after the latest star, and `from` the text position up to
    // which that star reaches.
    size_t t = 0, p = 0, star = pattern.npos, from = 0;
    auto one = [&](char c, char wanted) {
        // "?" stands for any character, "#" for a digit, "@" for a letter.
        return wanted == '?' || (wanted == '#' ? IsDigit(c) : wanted == '@' ? IsLetter(c) : alike(c, wanted));
    };
    for (;;) {
        if (p < pattern.size() && (pattern[p] == '*' || pattern[p] == '+')) {
            // "+" is a star that must take at least one character; with none left no other attempt
            // can help.
            if (pattern[p] == '+' && t++ == text.size()) return false;
            star = ++p;
            from = t;
        } else if (p < pattern.size() && t < text.size() && one(text[t], pattern[p])) {
            ++t;
            ++p;
        } else if (p == pattern.size() && t == text.size()) {
            return true;
        } else if (star != pattern.npos && from < text.size()) {
            // The star takes one more character and the pattern resumes behind it. With "*ab" on
            // "aab" the first try fails at the second "a"; then the star takes one "a" and the
            // rest fits. Because `from` only grows, the loop ends.
            t = ++from;
            p = star;
        } else {
            return false;
        }
    }
}

bool VexaStr::Match(VexaText t, VexaText pattern) {
    // The wildcard characters cannot be escaped, so a pattern cannot ask for a literal star.
    return !t.Missing() && !pattern.Missing() && Matches(t, pattern, Same);
}
bool VexaStr::MatchNoCase(VexaText t, VexaText pattern) {
    return !t.Missing() && !pattern.Missing() && Matches(t, pattern, SameNoCase);
}

// ---- Changing ----

void VexaStr::ToUpper(std::string* text) { std::transform(text->begin(), text->end(), text->begin(), Upper); }
void VexaStr::ToLower(std::string* text) { std::transform(text->begin(), text->end(), text->begin(), name_Lower); }
// Only spaces go, not tabs. In a text of spaces alone the search gives npos, which erases
// everything.
void VexaStr::TrimLeft(std::string* text) { text->erase(0, text->find_first_not_of(' ')); }
void VexaStr::TrimRight(std::string* text) {
    if (text->size() > 1) text->erase(text->find_last_not_of(' ') + 1);
}

// Cuts from the last dot on: "save.tar.gz" becomes "save.tar". Without a dot the text stays.
void VexaStr::CutExtension(std::string* text) { text->resize(std::min(text->rfind('.'), text->size())); }
// The backslash goes too; a path without one becomes empty.
void VexaStr::CutFileName(std::string* path) { path->resize(path->rfind('\\') == path->npos ? 0 : path->rfind('\\')); }
// Without a backslash npos + 1 wraps to 0, and the whole path is the name.
std::string VexaStr::FileNamePart(VexaText path) { return std::string(path.substr(path.rfind('\\') + 1)); }

bool VexaStr::CutSuffix(std::string* text, VexaText suffix) {
    bool found = EndsWith(*text, suffix);
    if (found) text->resize(text->size() - suffix.size());
    return found;
}

static int Replace(std::string* text, VexaText find, VexaText replace, Alike alike, bool words) {
    int count = 0;
    // An empty text would be found everywhere without moving forward, and the loop would not end.
    if (find.empty()) return 0;
    std::string out;
    size_t at = 0;
    // Goes once from left to right and does not search what it has put in: "aa" to "b" turns "aaa"
    // into "ba", one replacement.
    while (at < text->size()) {
        size_t end = at + find.size();
        bool found =
            end <= text->size() && std::equal(find.begin(), find.end(), text->begin() + static_cast<long>(at), alike);
        // As a word it must not touch a letter, digit or underscore on either side: "cat" is found
        // in "cat concat" once.
        if (found && words)
            found = (at == 0 || !IsWord((*text)[at - 1])) && (end == text->size() || !IsWord((*text)[end]));
        if (found) {
            out += replace;
            at = end;
            ++count;
        } else {
            out += (*text)[at++];
        }
    }
    // The original stays untouched until here, so its characters remain readable for the neighbour
    // tests throughout.
    if (count) *text = std::move(out);
    return count;
}

int VexaStr::ReplaceAll(std::string* text, VexaText find, VexaText replace) {
    return Replace(text, find, replace, Same, /*words=*/false);
}
int VexaStr::ReplaceAllNoCase(std::string* text, VexaText find, VexaText replace) {
    return Replace(text, find, replace, SameNoCase, /*words=*/false);
}
int VexaStr::ReplaceWord(std::string* text, VexaText find, VexaText replace) {
    return Replace(text, find, replace, Same, /*words=*/true);
}
int VexaStr::ReplaceWordNoCase(std::string* text, VexaText find, VexaText replace) {
    return Replace(text, find, replace, SameNoCase, /*words=*/true);
}

void VexaStr::Delete(std::string* text, int position, int count) {
    // A position outside the text is ignored; a count that reaches past the end stops there.
    if (position >= 0 && static_cast<size_t>(position) < text->size() && count > 0)
        text->erase(static_cast<size_t>(position), static_cast<size_t>(count));
}

void VexaStr::Insert(std::string* text, size_t size, int position, VexaText insert) {
    // The position may equal the length, which appends.
    if (size < 1 || insert.empty() || position < 0 || static_cast<size_t>(position) > text->size()) return;
    text->insert(static_cast<size_t>(position), insert);
    // What no longer fits is lost from the end: "XYZ" put at 2 into "abcdef" with size 8 leaves
    // "abXYZcd".
    text->resize(std::min(text->size(), size - 1));
}

void VexaStr::ReplaceAt(std::string* text, size_t size, int position, int count, VexaText insert) {
    // With an empty insert only this deletion happens, and the text is not cut to the size.
    Delete(text, position, count);
    Insert(text, size, position, insert);
}

// ---- Lines and words ----

int VexaStr::ReadLine(std::string_view text, std::string_view* rest, std::string* line, size_t size) {
    if (size < 1) return -1;
    *rest = text;
    // An empty text is told apart from an empty line; `line` is left as it was.
    if (text.empty()) return -2;
    // Whichever comes first: a line end, the end of the text or the room in the line. A line cut
    // for lack of room goes on in `rest`.
    size_t length = std::min({text.find_first_of("\r\n"), text.size(), size - 1});
    line->assign(text.substr(0, length));
    // "\r\n" sets both flags, so two characters are passed over; a lone "\r" or "\n" sets only
    // `end`.
    bool pair = text.substr(length).starts_with("\r\n");
    bool end = length < text.size() && (text[length] == '\r' || text[length] == '\n');
    *rest = text.substr(length + pair + end);
    return static_cast<int>(length + pair);
}

std::vector<std::string> VexaStr::Tokenize(VexaText line) {
    std::vector<std::string> words;
    bool open = false, quoted = false;
    for (char c : line) {
        // Inside quotes white space belongs to the word, and an unclosed quote runs to the end of
        // the line.
        if (IsSpace(c) && !quoted) {
            open = false;
            continue;
        }
        // A quote opens a word as well, so "" gives an empty word. Quotes may also stand within
        // one: a"b c"d is the single word ab cd.
        if (!open) words.emplace_back();
        open = true;
        if (c == '"')
            quoted = !quoted;
        else
            words.back() += c;
    }
    return words;
}

int VexaStr::NextWord(std::string_view text, std::string_view* rest, std::string* word, size_t size) {
    static constexpr std::string_view SPACE = "\t\n\f\r ";
    size_t start = std::min(text.find_first_not_of(SPACE), text.size());
    size_t end = std::min(text.find_first_of(SPACE, start), text.size());
    *rest = text.substr(end);
    // Only white space was left: the word is not written and `rest` is empty.
    if (start == text.size()) return -1;
    // A word too long for the size loses its tail, since `rest` already starts behind the whole
    // word.
    word->assign(text.substr(start, std::min(end - start, size > 0 ? size - 1 : 0)));
    return 0;
}

// ---- Numbers ----

bool VexaText::ParseNumber(VexaText text, int32_t* value, size_t* length) {
    // Unsigned and shared by the lambdas below. Large values wrap into the 32 bits: "4294967295"
    // comes out as -1.
    uint32_t number = 0;
    // Gives NUL past the end, so the tests below can look ahead without checking the size.
    auto next = [&](size_t at) { return at < text.size() ? name_Lower(text[at]) : '\0'; };
    auto read = [&](size_t from, uint32_t base) {   // where the digits end
        // Starts from 0 again, since each form tried reads the text anew.
        number = 0;
        for (;; ++from) {
            char c = next(from);
            // 99 lies above every base used and so ends the digits.
            uint32_t digit = IsDigit(c)             ? static_cast<uint32_t>(c - '0')
                             : c >= 'a' && c <= 'f' ? static_cast<uint32_t>(c - 'a' + 10)
                                                    : 99;
            if (digit >= base) return from;
            number = number * base + digit;
        }
    };
    auto done = [&](size_t end) {
        *value = static_cast<int32_t>(number);
        if (length) *length = end;
        return true;
    };
    // Nothing that makes it another form or an address may follow; the form's own letter may.
    auto ends = [&](size_t end, char mark) {
        return next(end) == mark || (next(end) != '.' && !IsDigit(next(end)) && !IsLetter(next(end)));
    };
    size_t end;

    // A quoted character gives its byte value: 'A' is 65, with length 3.
    if (text.size() >= 3 && text[0] == '\'' && text[2] == '\'') {
        number = static_cast<uint8_t>(text[1]);
        return done(3);
    }
    // The index behind a "$" or "0x"; 0 means no prefix and skips the attempt.
    if (size_t from = next(0) == '$' ? 1 : next(0) == '0' && next(1) == 'x' ? 2 : 0) {
        if (end = read(from, 16); end > from && ends(end, 'h')) return done(end);
    }
    // Tried before binary and decimal because "b" and "d" are hex digits too: "1bh" is 27, but the
    // binary form would stop at "1b" and give 1.
    if (end = read(0, 16); end > 0 && next(end) == 'h') return done(end + 1);
    // A leading 0 with another octal digit means octal: "017" is 15. "019" stops before the 9 and
    // falls through to decimal 19, as does a lone "0".
    if (end = read(0, 8); end > 1 && text[0] == '0' && next(end) != '.' && !IsDigit(next(end)))
        return done(end + (next(end) == 'o'));
    if (end > 0 && next(end) == 'o') return done(end + 1);
    // "%101" is 5, with length 4.
    if (end = read(1, 2); next(0) == '%' && end > 1 && ends(end, 'b')) return done(end + (next(end) == 'b'));
    if (end = read(0, 2); end > 0 && next(end) == 'b') return done(end + 1);
    // Last, when no other form claimed the text: "12" and "12d" are both 12. There is no form with
    // a sign, so "-5" fails, and a failure writes neither value nor length.
    if (end = read(0, 10); end > 0 && ends(end, 'd')) return done(end + (next(end) == 'd'));
    return false;
}

// ---- Dumps ----

std::string VexaStr::HexDump(std::span<const uint8_t> bytes, int limit) {
    // A negative limit means all bytes.
    if (limit >= 0) bytes = bytes.first(std::min(bytes.size(), static_cast<size_t>(limit)));
    std::string out;
    for (uint8_t b : bytes) out += text_Format(out.empty() ? "%02x" : " %02x", b);
    return out;
}

std::string VexaStr::HexDumpLines(VexaText prefix, std::span<const uint8_t> bytes, int firstOffset, int perLine,
                                  bool characters, bool hexOffsets) {
    std::string out;
    // At least one byte per line, or the loop would not move forward.
    auto each = static_cast<size_t>(std::max(perLine, 1));
    for (size_t at = 0; at < bytes.size(); at += each) {
        auto line = bytes.subspan(at, std::min(each, bytes.size() - at));
        out += prefix;
        out += text_Format(hexOffsets ? "$%8.8x : " : "%8.8d : ", firstOffset + static_cast<int>(at));
        for (uint8_t b : line) out += text_Format("%02x ", b);
        if (characters) {
            // Each byte missing from a short last line is made up with three spaces, the width of
            // "xx ", so the brackets line up.
            out.append((each - line.size()) * 3 + 4, ' ');
            out += '[';
            // Whatever is not printable ASCII shows as a dot.
            for (uint8_t b : line) out += b >= 32 && b < 127 ? static_cast<char>(b) : '.';
            out += ']';
        }
        out += "\r\n";
    }
    return out;
}

// ---- Tables ----

template <typename Row, typename Test> static const Row* FindRow(const Row* rows, Test test) {
    // A row without text ends the table, so every table needs one. A null table counts as empty.
    for (; rows && rows->text; ++rows)
        if (test(*rows)) return rows;
    return nullptr;
}

const VexaTextRow* VexaTable::FindText(const VexaTextRow* rows, VexaText text) {
    return FindRow(rows, [text](const VexaTextRow& row) { return VexaStr::EqualNoCase(row.text, text); });
}

const VexaTableRow* VexaTable::FindByKey(const VexaTableRow* rows, int32_t key) {
    return FindRow(rows, [key](const VexaTableRow& row) { return row.key == key; });
}

const VexaTableRow* VexaTable::FindByName(const VexaTableRow* rows, VexaText name) {
    return FindRow(rows, [name](const VexaTableRow& row) { return VexaStr::EqualNoCase(row.text, name); });
}

const VexaTableRow* VexaTable::RowAt(const VexaTableRow* rows, int index) {
    // Counts down while walking instead of indexing, so an index past the end meets the closing
    // row and gives null. For index 2 the third row is the first to see 0.
    return index < 0 ? nullptr : FindRow(rows, [&index](const VexaTableRow&) { return index-- == 0; });
}

std::string VexaTable::KeyToText(const VexaTableRow* rows, int32_t key) {
    const VexaTableRow* row = FindByKey(rows, key);
    // An unknown key still gives something readable: 7 becomes "<7>".
    return row ? row->text : text_Format("<%d>", key);
}
