/*
 * Converts between key/value text and fixed records. kv_Parse carries one record along: a header
 * sets its game and category, and each value is stored as a copy of it, so values before the first
 * header have both empty. kv_Write goes the other way and repeats a header only when it changes.
 */
#include "core/text/keyvalue.h"
#include <algorithm>
#include <cstdlib>

// Cuts the text to N - 1 characters, 31 for these fields; copy returns how many it took, which is
// where the NUL belongs.
template <size_t N> static void Copy(char (&out)[N], std::string_view text) { out[text.copy(out, N - 1)] = '\0'; }

int kv_Parse(std::string_view text, KvList* list) {
    static constexpr std::string_view SEPARATORS = "&;\r\n \t";
    list->count = 0;
    KvRecord next{};
    while (!text.empty()) {
        if (SEPARATORS.find(text[0]) != text.npos) {
            text.remove_prefix(1);
        } else if (text[0] == '[') {
            size_t end = text.find(']');
            // Records stored before the error stay in the list and in its count.
            if (end == text.npos) return -1;
            std::string_view header = text.substr(1, end - 1);
            size_t point = std::min(header.size(), header.find('.'));
            Copy(next.game, header.substr(0, point));
            Copy(next.category, header.substr(std::min(header.size(), point + 1)));
            text.remove_prefix(end + 1);
        } else {
            size_t end = std::min(text.size(), text.find_first_of("&;\r\n["));
            std::string_view item = text.substr(0, end);
            size_t equals = item.find('=');
            if (equals == item.npos) return -1;
            Copy(next.name, item.substr(0, equals));
            next.value = static_cast<int32_t>(std::strtol(std::string(item.substr(equals + 1)).c_str(), nullptr, 10));
            if (list->count < list->capacity) list->records[list->count++] = next;
            text.remove_prefix(end);
        }
    }
    return 0;
}

std::string kv_Write(const KvList& list) {
    std::string out, header;
    for (int i = 0; i < list.count; ++i) {
        const KvRecord& record = list.records[i];
        std::string own = std::string("[") + record.game + (record.category[0] ? "." : "") + record.category + "]";
        out += own == header ? "&" : own;
        out += std::string(record.name) + "=" + std::to_string(record.value);
        header = own;
    }
    return out;
}
