#include "menu/web/utilities.h"
#include "core/bytes/crc.h"
#include "core/files/files.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "vexa/text/str.h"
#include <charconv>

bool web_ReadLocalFile(std::string_view name, std::string* text) {
    Bytes file;
    if (!file_ReadAll(name, &file)) return false;
    text->assign(file.begin(), file.end());
    return true;
}

uint32_t web_Crc32(std::string_view bytes) { return crc_Compute(bytes.data(), bytes.size()); }

bool web_WildcardMatch(std::string_view text, std::string_view pattern) {
    return VexaStr::MatchNoCase(std::string(text), std::string(pattern) + "*");
}

std::string web_UrlEncode(std::string_view text) {
    std::string encoded;
    for (char c : text) {
        bool letterOrDigit = (name_Lower(c) >= 'a' && name_Lower(c) <= 'z') || (c >= '0' && c <= '9');
        if (letterOrDigit || c == '-' || c == '.' || c == '_' || c == '~')
            encoded += c;
        else
            encoded += text_Format("%%%02X", static_cast<unsigned char>(c));
    }
    return encoded;
}

std::string web_UrlDecode(std::string_view text) {
    std::string decoded;
    while (!text.empty()) {
        unsigned code = 0;
        const char* digits = text.data() + 1;
        const bool isEscape =
            text.size() >= 3 && text[0] == '%' && std::from_chars(digits, digits + 2, code, 16).ptr == digits + 2;
        decoded += isEscape ? static_cast<char>(code) : text[0];
        text.remove_prefix(isEscape ? 3 : 1);
    }
    return decoded;
}

std::string_view web_FindHeaderValue(std::string_view text, std::string_view name) {
    for (; text.size() >= name.size(); text.remove_prefix(1))
        if (name_Begins(text, name)) return text;
    return {};
}
