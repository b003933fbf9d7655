/*
 * Decides who may connect to the administration console and with which rights, from the lines of
 * its configuration. admin_ParseConfigLine fills an AdminAccounts one line at a time; MayConnect
 * then tests an address against the patterns, and Find tests a name and password.
 */
#include "server/admin/console/accounts.h"
#include "core/log/log.h"
#include "core/text/names.h"
#include <algorithm>
#include <charconv>
#include <cstdlib>

static constexpr int ADDRESS_PARTS = 4;

static std::vector<std::string_view> Parts(std::string_view pattern) {
    std::vector<std::string_view> parts;
    while (!pattern.empty()) {
        size_t dot = pattern.find('.');
        parts.push_back(pattern.substr(0, dot));
        // A dot at the end adds no part, so "192.168." is the same as "192.168". An empty part in
        // the middle is kept, and ReadPart refuses it.
        pattern = dot == pattern.npos ? std::string_view() : pattern.substr(dot + 1);
    }
    return parts;
}

// The uint8_t sets the range: "256" and "-1" fail, as does "12x".
static bool ReadPart(std::string_view part, uint8_t* out) {
    auto [end, error] = std::from_chars(part.data(), part.data() + part.size(), *out);
    return error == std::errc() && end == part.data() + part.size();
}

bool admin_IsAddressPattern(std::string_view pattern) {
    std::vector<std::string_view> parts = Parts(pattern);
    uint8_t number = 0;
    return parts.size() <= ADDRESS_PARTS && std::ranges::all_of(parts, [&](std::string_view part) {
               return part.starts_with('*') || ReadPart(part, &number);
           });
}

// A star stands for its number and all that follow, and so does the pattern's end.
bool admin_MatchAddress(std::string_view pattern, uint32_t address) {
    for (std::string_view part : Parts(pattern)) {
        uint8_t number = 0;
        if (part.starts_with('*')) return true;
        if (!ReadPart(part, &number) || number != (address & 0xFF)) return false;
        address >>= 8;
    }
    return true;
}

bool AdminAccounts::MayConnect(uint32_t address) const {
    // Restricted without a single good pattern lets nobody in.
    return !restricted ||
           std::ranges::any_of(patterns, [&](const std::string& p) { return admin_MatchAddress(p, address); });
}

const AdminAccount* AdminAccounts::Find(std::string_view name, std::string_view password) const {
    auto found = std::ranges::find_if(accounts, [&](const AdminAccount& a) { return name_Same(a.name, name); });
    return found != accounts.end() && found->password == password ? &*found : nullptr;
}

// The second word of a restriction is not read: it is the "=".
int admin_ParseConfigLine(const AsciiLine* line, int number, AdminAccounts* out) {
    if (!line) return 0;
    const auto& word = line->token;
    // Testing only the beginning keeps a misspelt "ip_restricted" from being taken for an account
    // of that name.
    if (name_Begins(word[0], "ip_restrict")) {
        out->restricted = true;   // a faulty line must not open the console to everybody
        if (name_Same(word[0], "ip_restrict") && line->count >= 3 && admin_IsAddressPattern(word[2]))
            out->patterns.emplace_back(word[2]);
        else
            log_Problem("admin.cfg, line %d: this is no \"ip_restrict = ADDRESS\", and lets nobody in", number);
    } else if (line->count >= 3) {
        // "7F" gives every right up to RIGHT_SERVER but not RIGHT_PRANKS. A word that is no
        // hexadecimal number gives 0, an account without rights.
        out->accounts.push_back({word[0], word[1], static_cast<uint32_t>(std::strtoul(word[2], nullptr, 16))});
    }
    return 0;
}
