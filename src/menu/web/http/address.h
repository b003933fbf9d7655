// Web addresses, and the dates of HTTP.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// "http://host:port/path;parameters?query#fragment". The last three keep their first character.
struct WebUrl {
    std::string scheme, host, port, path, parameters, query, fragment;

    bool IsRelative() const { return !path.starts_with('/'); }
};
WebUrl web_SplitUrl(std::string_view address);
bool web_HasControlCharacters(std::string_view text);   // they could end a line of a request

// Seconds since 1970, UTC. All three forms that HTTP knows are read; the first is written.
int64_t web_ParseHttpDate(std::string_view text);   // "Sun, 06 Nov 1994 08:49:37 GMT"
std::string web_FormatHttpDate(int64_t seconds);
