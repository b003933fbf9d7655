#include "menu/web/http/address.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "menu/web/client.h"
#include <algorithm>
#include <array>
#include <charconv>
#include <chrono>

// ---- Addresses ----

static bool IsSchemeCharacter(char c) {
    return (name_Lower(c) >= 'a' && name_Lower(c) <= 'z') || c == '+' || c == '-' || c == '.';
}

// Takes what stands in front of the first of these characters, or everything.
static std::string TakeTo(std::string_view* rest, std::string_view ends) {
    const std::string_view taken = rest->substr(0, rest->find_first_of(ends));
    rest->remove_prefix(taken.size());
    return std::string(taken);
}

// Cuts off everything from this character on.
static std::string CutFrom(std::string_view* rest, char first) {
    const size_t found = std::min(rest->find(first), rest->size());
    const std::string_view tail = rest->substr(found);
    rest->remove_suffix(tail.size());
    return std::string(tail);
}

WebUrl web_SplitUrl(std::string_view address) {
    WebUrl url;
    url.fragment = CutFrom(&address, '#');
    const auto schemeEnd = std::find_if_not(address.begin(), address.end(), IsSchemeCharacter);
    if (schemeEnd != address.end() && *schemeEnd == ':') {
        url.scheme.assign(address.begin(), schemeEnd);
        address.remove_prefix(url.scheme.size() + 1);
    }
    url.query = CutFrom(&address, '?');
    if (address.starts_with("//")) {
        address.remove_prefix(2);
        if (!name_Same(url.scheme, "file")) {
            url.host = TakeTo(&address, "/:");
            if (address.starts_with(':')) {
                address.remove_prefix(1);
                url.port = TakeTo(&address, "/");
            }
        } else if (!url.query.empty() && address.find('/') != address.npos) {   // only now its folder stands for a host
            url.host = address.substr(0, address.rfind('/'));
            address.remove_prefix(url.host.size());
        }
    }
    url.parameters = CutFrom(&address, ';');
    url.path = address;
    return url;
}

bool web_HasControlCharacters(std::string_view text) {
    return std::any_of(text.begin(), text.end(), [](char c) { return (c >= 0 && c < ' ') || c == '\x7F'; });
}

static std::string Site(const WebUrl& url) {
    return url.port.empty() || url.host.empty() ? url.host : url.host + ":" + url.port;
}

std::string web_SiteOf(std::string_view address) {
    const WebUrl url = web_SplitUrl(address);
    return url.host.empty() || !name_Same(url.scheme, "http") ? "" : "http://" + Site(url);
}

std::string web_ResolveUrl(std::string_view base, std::string_view address) {
    if (base.empty()) return std::string(address);
    if (address.empty()) return std::string(base);
    const WebUrl from = web_SplitUrl(base), url = web_SplitUrl(address);
    if (!url.scheme.empty()) return std::string(address);

    const std::string root = from.host.empty() && url.host.empty() ? "" : "/";
    if (url.path.empty() && url.host.empty())
        return from.scheme + "://" + Site(from) + from.path +
               (url.parameters.empty() ? from.parameters : url.parameters) +
               (url.query.empty() ? from.query : url.query);
    return from.scheme + "://" + Site(url.host.empty() ? from : url) + (url.IsRelative() ? root : "") + url.path +
           url.parameters + url.query;
}

// ---- Dates ----

static constexpr std::array<std::string_view, 12> MONTHS = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                                            "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
static constexpr std::array<std::string_view, 7> WEEKDAYS = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};

static int Number(std::string_view text) {
    int number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return std::clamp(number, 0, 9999);
}

static unsigned MonthNumber(std::string_view name) {
    auto found = std::find_if(MONTHS.begin(), MONTHS.end(), [&](auto month) { return name_Begins(name, month); });
    return found == MONTHS.end() ? 1 : static_cast<unsigned>(found - MONTHS.begin()) + 1;
}

int64_t web_ParseHttpDate(std::string_view text) {
    constexpr std::string_view SEPARATORS = " \t,-:";
    std::array<std::string_view, 7> words;
    for (std::string_view& word : words) {
        text.remove_prefix(std::min(text.find_first_not_of(SEPARATORS), text.size()));
        word = text.substr(0, text.find_first_of(SEPARATORS));
        text.remove_prefix(word.size());
    }
    // "Sun, 06 Nov 1994 08:49:37", "Sunday, 06-Nov-94 08:49:37", or "Sun Nov  6 08:49:37 1994"
    const bool monthFirst = !words[1].empty() && name_Lower(words[1][0]) >= 'a';
    if (monthFirst) words = {words[0], words[2], words[1], words[6], words[3], words[4], words[5]};

    int year = Number(words[3]);
    if (year < 100) year += year < 70 ? 2000 : 1900;
    using namespace std::chrono;
    const sys_days firstOfMonth = std::chrono::year(std::max(year, 1970)) / month(MonthNumber(words[2])) / 1;
    const sys_seconds time = firstOfMonth + days(Number(words[1]) - 1) + hours(Number(words[4])) +
                             minutes(Number(words[5])) + seconds(Number(words[6]));
    return time.time_since_epoch().count();
}

std::string web_FormatHttpDate(int64_t time) {
    using namespace std::chrono;
    const sys_seconds when{seconds(time)};
    const sys_days day = floor<days>(when);
    const year_month_day date(day);
    const hh_mm_ss clock(when - day);
    return text_Format("%s, %02u %s %04d %02d:%02d:%02d GMT", WEEKDAYS[weekday(day).c_encoding()].data(),
                       static_cast<unsigned>(date.day()), MONTHS[static_cast<unsigned>(date.month()) - 1].data(),
                       static_cast<int>(date.year()), static_cast<int>(clock.hours().count()),
                       static_cast<int>(clock.minutes().count()), static_cast<int>(clock.seconds().count()));
}
