/*
 * Builds printf-style texts of whatever length they need, and replaces or escapes characters that
 * would disturb a text where it is shown.
 */
#include "core/text/format.h"
#include <algorithm>
#include <cstdio>

std::string text_FormatList(const char* format, va_list arguments) {
    // Measuring uses up an argument list, so the first pass gets a copy. An empty result or a
    // format error gives an empty text.
    va_list again;
    va_copy(again, arguments);
    int length = std::vsnprintf(nullptr, 0, format, again);
    va_end(again);
    std::string text(length > 0 ? static_cast<size_t>(length) : 0, '\0');
    if (length > 0) std::vsnprintf(text.data(), text.size() + 1, format, arguments);
    return text;
}

std::string text_Format(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string text = text_FormatList(format, arguments);
    va_end(arguments);
    return text;
}

std::string text_Printable(std::string_view text) {
    std::string out(text);
    // The cast keeps bytes from 128 up, which are negative where char is signed.
    for (char& c : out)
        if (static_cast<unsigned char>(c) < 32 || c == 127) c = '?';
    return out;
}

std::string text_Quotable(std::string_view text) {
    std::string out = text_Printable(text);
    std::ranges::replace(out, '"', '\'');
    return out;
}

std::string text_Literal(std::string_view text) {
    std::string out;
    for (char c : text) {
        if (c == '<' || c == '\\') out += '\\';
        out += c;
    }
    return out;
}
