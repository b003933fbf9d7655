#include "menu/web/http/http.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "platform/system/timer.h"
#include <algorithm>
#include <charconv>
#include <ctime>

static constexpr std::string_view LINE_ENDS = "\r\n", BLANKS = " \t";

// ---- Requests ----

static std::string EscapeBlanks(std::string_view text) {
    std::string escaped;
    for (char c : text) escaped += c == ' ' ? "%20" : std::string(1, c);
    return escaped;
}

// The two numbers differ from request to request, so that no cache on the way answers.
static std::string GetLine(const WebAsked& asked) {
    if (asked.url.path.empty()) return "GET / HTTP/1.0\r\n";
    const std::string query = EscapeBlanks(asked.url.query);
    return "GET " + EscapeBlanks(asked.url.path) + query +
           text_Format("%cnocachefix=%d%d HTTP/1.0\r\n", query.empty() ? '?' : '&', static_cast<int>(time_TickMs()),
                       static_cast<int>(asked.host_address));
}

std::string web_BuildRequest(const WebAsked& asked) {
    const std::string host = "Host: " + asked.url.host + "\r\n";
    const std::string agent = "Accept-Language: en\r\nUser-Agent: Quillmark Webloom 2.0\r\n";
    const std::string cookies = web_CookieHeaderForUrl(asked.url.host);
    if (asked.form)
        return "POST " + (asked.url.path.empty() ? "/" : EscapeBlanks(asked.url.path)) + " HTTP/1.0\r\n" + host +
               "Accept: text/html\r\n" + agent + text_Format("Content-Length: %zu\r\n", asked.form->size()) +
               "Content-type: application/x-www-form-urlencoded\r\n" + cookies + "\r\n" + *asked.form;
    const std::string condition =
        asked.modified ? "If-Modified-Since: " + web_FormatHttpDate(asked.modified) + "\r\n" : "";
    return GetLine(asked) + host + "Accept: image/jpeg, image/x-pcx, image/pcx, image/png, text/html\r\n" + agent +
           condition + "Pragma: no-cache\r\n" + cookies + "\r\n";
}

// ---- Answers ----

size_t web_HeadLength(std::string_view text) {
    size_t end = text.npos, length = 0;
    for (std::string_view blankLine : {"\r\n\r\n", "\n\r\n\r", "\r\r", "\n\n"})
        if (const size_t found = text.find(blankLine); found < end) {
            end = found;
            length = found + blankLine.size();
        }
    return length;
}

static std::string_view TakeLine(std::string_view* text) {
    const std::string_view line = text->substr(0, text->find_first_of(LINE_ENDS));
    text->remove_prefix(line.size());
    text->remove_prefix(std::min(text->find_first_not_of(LINE_ENDS), text->size()));
    return line;
}

static std::string_view SkipBlanks(std::string_view text) {
    return text.substr(std::min(text.find_first_not_of(BLANKS), text.size()));
}

// The value of the line, when it begins with this name and a colon.
static std::optional<std::string_view> ValueOf(std::string_view line, std::string_view name) {
    if (!name_Begins(line, name)) return std::nullopt;
    const std::string_view rest = SkipBlanks(line.substr(name.size()));
    if (!rest.starts_with(':')) return std::nullopt;
    return SkipBlanks(rest.substr(1));
}

// A negative length, or none that is a number, is none.
static std::optional<uint64_t> ParseLength(std::string_view text) {
    uint64_t length = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), length);
    if (error == std::errc::result_out_of_range) return UINT64_MAX;
    return error == std::errc() ? std::optional(length) : std::nullopt;
}

WebHead web_ParseHeaders(std::string_view text) {
    WebHead head;
    const std::string_view first = TakeLine(&text);
    const std::string_view status = SkipBlanks(first.substr(std::min(first.find_first_of(BLANKS), first.size())));
    std::from_chars(status.data(), status.data() + status.size(), head.status);
    head.modified = std::time(nullptr);
    while (!text.empty()) {
        const std::string_view line = TakeLine(&text);
        if (auto length = ValueOf(line, "CONTENT-LENGTH"); length && !head.body_length)
            head.body_length = ParseLength(*length);
        else if (auto location = ValueOf(line, "LOCATION"); location && head.location.empty())
            head.location = location->substr(0, location->find_first_of(BLANKS));
        else if (auto date = ValueOf(line, "LAST-MODIFIED"))
            head.modified = web_ParseHttpDate(*date);
        else if (auto cookie = ValueOf(line, "SET-COOKIE"))
            if (auto parsed = web_ParseCookieAttributes(*cookie)) head.cookies.push_back(std::move(*parsed));
    }
    return head;
}

// ---- For the log ----

// "name=value" with "*" for the value, up to one of these characters.
static std::string MaskValue(std::string_view pair, std::string_view ends) {
    const size_t value = std::min(pair.find('='), pair.size());
    const size_t end = std::min(pair.find_first_of(ends, value), pair.size());
    return std::string(pair.substr(0, value)) + (value < pair.size() ? "=*" : "") + std::string(pair.substr(end));
}

std::string web_MaskHead(std::string_view head) {
    std::string masked;
    while (!head.empty()) {
        std::string_view rest = head;
        const std::string_view line = TakeLine(&rest);
        if (ValueOf(line, "COOKIE"))
            masked += MaskValue(line, "");   // the program's own may hold any character
        else
            masked += ValueOf(line, "SET-COOKIE") ? MaskValue(line, ";") : std::string(line);
        masked += head.substr(line.size(), head.size() - line.size() - rest.size());
        head = rest;
    }
    return masked;
}

std::string web_MaskForm(std::string_view form) {
    std::string masked;
    while (!form.empty()) {
        const std::string_view field = form.substr(0, form.find('&', 1));
        masked += MaskValue(field, "");
        form.remove_prefix(field.size());
    }
    return masked;
}

std::string WebPageMask::Mask(std::string_view piece) {
    constexpr std::string_view NAME = "value=";
    std::string masked;
    for (char c : piece) {
        if (at_start_ && (c == '"' || c == '\'')) {
            ends_ = c == '"' ? "\"" : "'";
            at_start_ = false;
            masked += c;
            continue;
        }
        at_start_ = false;
        if (!ends_.empty() && ends_.find(c) == ends_.npos) continue;
        if (!ends_.empty()) masked += '*';
        ends_ = {};
        masked += c;
        matched_ = name_Lower(c) == NAME[matched_] ? matched_ + 1 : name_Lower(c) == NAME[0];
        if (matched_ < NAME.size()) continue;
        matched_ = 0;
        ends_ = " \t\r\n>";
        at_start_ = true;
    }
    return masked;
}
