/*
 * Converts text one character at a time by way of its Unicode number. A Take function removes one
 * character from the front of the input, a Put function appends it to the output, and each
 * conversion is a loop over such a pair. The Take functions remove at least one unit even from
 * broken input, so the loops end. The 8-bit side needs no Take function, as each byte is a
 * character.
 */
#include "platform/files/textcode.h"

// 0x80 to 0x9F; everything else is the character of the same number. Five places are unassigned and stay so.
static constexpr uint16_t HIGH[32] = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                      0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                      0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                      0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};
// A correct text may contain this character too, so getting it back doesn't prove an error;
// text_IsUtf8 tells the two apart.
static constexpr uint32_t BROKEN = 0xFFFD;

// U+0100 to U+017F without their accents.
static constexpr std::string_view PLAIN_LATIN =
    "AaAaAaCcCcCcCcDdDdEeEeEeEeEeGgGgGgGgHhHhIiIiIiIiIiIiJjKkkLlLlLlLlLlNnNnNnnNn"
    "OoOoOoOoRrRrRrSsSsSsSsTtTtTtUuUuUuUuUuUuWwYyYZzZzZzs";

uint32_t text_AnsiToUnicode(uint8_t character) {
    return character >= 0x80 && character < 0xA0 ? HIGH[character - 0x80] : character;
}

uint8_t text_UnicodeToAnsi(uint32_t unicode) {
    if (unicode < 0x80 || (unicode >= 0xA0 && unicode < 0x100)) return static_cast<uint8_t>(unicode);
    // The table comes before PLAIN_LATIN, so U+0160 gives 0x8A and keeps its accent instead of
    // becoming "S".
    for (unsigned i = 0; i < 32; ++i)
        if (HIGH[i] == unicode) return static_cast<uint8_t>(0x80 + i);
    return unicode >= 0x100 && unicode < 0x180 ? static_cast<uint8_t>(PLAIN_LATIN[unicode - 0x100]) : 0;
}

// Expects at most 0x10FFFF. The first byte tells the length and the others carry six bits each:
// U+20AC becomes E2 82 AC.
static void PutUtf8(std::string* out, uint32_t c) {
    auto put = [out](uint32_t byte) { out->push_back(static_cast<char>(byte)); };
    if (c < 0x80) return put(c);
    if (c < 0x800) {
        put(0xC0 | c >> 6);
    } else if (c < 0x10000) {
        put(0xE0 | c >> 12);
        put(0x80 | (c >> 6 & 0x3F));
    } else {
        put(0xF0 | c >> 18);
        put(0x80 | (c >> 12 & 0x3F));
        put(0x80 | (c >> 6 & 0x3F));
    }
    put(0x80 | (c & 0x3F));
}

// Takes one character off the front. A broken sequence costs its first byte and gives BROKEN.
static uint32_t TakeUtf8(std::string_view* text) {
    auto at = [text](size_t i) { return static_cast<uint8_t>((*text)[i]); };
    uint32_t first = at(0);
    // 0xC0 and 0xC1 could only begin forms that are too long, and from 0xF5 up the number would
    // pass 0x10FFFF. Those, and bytes from the middle of a sequence, get length 0.
    size_t length = first < 0x80                    ? 1
                    : first >= 0xC2 && first < 0xE0 ? 2
                    : first >= 0xE0 && first < 0xF0 ? 3
                    : first >= 0xF0 && first < 0xF5 ? 4
                                                    : 0;
    uint32_t c = length == 1 ? first : length == 2 ? first & 0x1F : length == 3 ? first & 0x0F : first & 0x07;
    // Checked before the loop, so that it can't read past the end.
    bool good = length > 0 && length <= text->size();
    for (size_t i = 1; good && i < length; ++i) {
        good = (at(i) & 0xC0) == 0x80;
        c = c << 6 | (at(i) & 0x3F);
    }
    // The least number that needs each length. E0 80 80 would give 0, which is below 0x800, so it
    // is refused.
    static constexpr uint32_t LEAST[5] = {0, 0, 0x80, 0x800, 0x10000};
    if (!good || c < LEAST[length] || c > 0x10FFFF || (c >= 0xD800 && c < 0xE000)) {
        // Only one byte goes, so the next character survives: C3 41 gives BROKEN and then "A".
        text->remove_prefix(1);
        return BROKEN;
    }
    text->remove_prefix(length);
    return c;
}

static uint32_t TakeUtf16(std::u16string_view* text) {
    uint32_t c = text->front();
    text->remove_prefix(1);
    if (c < 0xD800 || c >= 0xE000) return c;
    // Half a pair is broken wherever it stands. The unit after it stays in the text and is read
    // next.
    if (c >= 0xDC00 || text->empty() || text->front() < 0xDC00 || text->front() >= 0xE000) return BROKEN;
    // D83D DE00 gives 0x10000 + 0xF400 + 0x200 = 0x1F600.
    c = 0x10000 + ((c - 0xD800) << 10) + (text->front() - 0xDC00u);
    text->remove_prefix(1);
    return c;
}

static void PutUtf16(std::u16string* out, uint32_t c) {
    if (c >= 0x10000) {
        out->push_back(static_cast<char16_t>(0xD800 + ((c - 0x10000) >> 10)));
        // The low ten bits can be taken without subtracting 0x10000, which has none of them set.
        c = 0xDC00 + (c & 0x3FF);
    }
    out->push_back(static_cast<char16_t>(c));
}

static void PutAnsi(std::string* out, uint32_t c) {
    uint8_t ansi = text_UnicodeToAnsi(c);
    // 0 stands for "not in the code page" but is also the right result for character 0, so that is
    // asked for separately.
    out->push_back(ansi || c == 0 ? static_cast<char>(ansi) : '?');
}

std::string text_AnsiToUtf8(std::string_view text) {
    std::string out;
    for (char c : text) PutUtf8(&out, text_AnsiToUnicode(static_cast<uint8_t>(c)));
    return out;
}

std::string text_Utf8ToAnsi(std::string_view text) {
    std::string out;
    while (!text.empty()) PutAnsi(&out, TakeUtf8(&text));
    return out;
}

std::u16string text_AnsiToUtf16(std::string_view text) {
    std::u16string out;
    for (char c : text) PutUtf16(&out, text_AnsiToUnicode(static_cast<uint8_t>(c)));
    return out;
}

std::string text_Utf16ToAnsi(std::u16string_view text) {
    std::string out;
    while (!text.empty()) PutAnsi(&out, TakeUtf16(&text));
    return out;
}

std::u16string text_Utf8ToUtf16(std::string_view text) {
    std::u16string out;
    while (!text.empty()) PutUtf16(&out, TakeUtf8(&text));
    return out;
}

bool text_IsUtf8(std::string_view text) {
    while (!text.empty()) {
        // Looked at before TakeUtf8 removes it: these three bytes are U+FFFD properly written, not
        // an error.
        bool written = text.starts_with("\xEF\xBF\xBD");
        if (TakeUtf8(&text) == BROKEN && !written) return false;
    }
    return true;
}
