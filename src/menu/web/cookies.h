// The cookie store, as the HTTP client uses it; the menus' part stands in client.h. A cookie never expires by itself.
#pragma once
#include <optional>
#include <string>
#include <string_view>

struct WebCookie {
    std::string name, value, expires, path;
    // Who gets it: one host, ".example.org" with every host below it, or, when the program has set it, the service's.
    std::string domain;
    bool secure = false;
};

std::optional<WebCookie> web_ParseCookieAttributes(std::string_view text);   // what follows "Set-Cookie:"
void web_ParseSetCookie(std::string_view host, WebCookie cookie);            // from that host
std::string web_CookieHeaderForUrl(std::string_view host);                   // its lines of a request
void web_FreeCookies();
