/*
 * Turns definition text into tokens, one line at a time, and hands each line to a handler. Both
 * file readers end in ascii_ParseText, which cuts the text at line feeds, has ascii_TokenizeLine
 * split each piece and stops at the first non-zero result. One store serves all lines of a text,
 * so a handler must copy a token that it wants to keep after it returns.
 */
#include "core/text/ascii.h"
#include "core/bytes/scramble.h"
#include "core/files/files.h"
#include "core/memory.h"
#include <algorithm>

// A comment mark within a word ends the line but not the word: after ";" the rest of the line stays attached to it,
// so that "12;seconds" reads as the number 12.
void ascii_TokenizeLine(std::string_view text, AsciiLine* line, std::string* store) {
    *line = {};
    text = text.substr(0, std::min({text.size(), text.find('\0'), ASCII_LINE}));
    store->clear();
    // Each token adds one NUL and the rest is copied from the text, so the store stays within this
    // size and is not moved while pointers are taken.
    store->reserve(text.size() + ASCII_TOKENS);   // the tokens point into it
    bool inToken = false, quoted = false;
    auto begin = [&] {
        if (inToken) return true;
        if (line->count == ASCII_TOKENS) return false;
        line->token[static_cast<size_t>(line->count++)] = store->data() + store->size();
        return inToken = true;
    };
    for (size_t i = 0; i < text.size(); ++i) {
        char c = text[i];
        // A quote opens a token even with nothing in it, so "" gives an empty one; within a word
        // it splits nothing: ab"c d" is the single token abc d.
        if (c == '"') {
            quoted = !quoted;
            if (!begin()) break;
        } else if (!quoted && (c == ' ' || c == '\t' || c == ',')) {
            if (inToken) store->push_back('\0');
            inToken = false;
        } else if (!quoted && c == '/' && text.substr(i, 2) == "//") {
            break;
        } else if (!quoted && c == ';') {
            if (inToken) store->append(text.substr(i));
            break;
        } else {
            if (!begin()) break;
            store->push_back(c);
        }
    }
    if (inToken) store->push_back('\0');
}

int ascii_ParseText(std::string_view text, const AsciiHandler& handler) {
    AsciiLine line;
    std::string store;
    int number = 1;
    for (; !text.empty(); ++number) {
        size_t end = text.find('\n');
        std::string_view one = text.substr(0, end);
        text.remove_prefix(end == text.npos ? text.size() : end + 1);
        if (one.ends_with('\r')) one.remove_suffix(1);
        ascii_TokenizeLine(one, &line, &store);
        if (line.count == 0 || line.token[0][0] == '/') continue;
        if (int result = handler(&line, number)) return result;
    }
    // The number is one past the last line's, and this call's result becomes the result of the
    // whole reading.
    return handler(nullptr, number);
}

int ParseASCIIFile(std::string_view name, const AsciiHandler& handler, uint32_t key) {
    int size = file_GetSize(name);
    if (size < 0) return 1;
    auto* buffer = static_cast<char*>(GetTempMem(static_cast<size_t>(size)));
    if (!buffer) return 2;
    mem_SetTag(buffer, "ParseASCIIFile Temp");
    int result = 1;
    if (file_LoadInto(name, buffer) == size) {
        std::string_view text(buffer, static_cast<size_t>(size));
        // Without the mark the text is read as it stands, whatever the key.
        if (key != 0 && text.starts_with(SCRAMBLED_MARK)) {
            text.remove_prefix(SCRAMBLED_MARK.size());
            asc_Descramble(buffer + SCRAMBLED_MARK.size(), text.size(), key);
        }
        result = ascii_ParseText(text, handler);
    }
    mem_FreeTemp(buffer);
    return result;
}

int ascii_ParseDiskFile(std::string_view path, const AsciiHandler& handler) {
    Bytes data;
    if (!file_ReadDiskAll(path, &data)) return 1;
    return ascii_ParseText({reinterpret_cast<const char*>(data.data()), data.size()}, handler);
}
