// The texts of HTTP/1.0: requests as they are sent, the head of an answer, and both as the log may show them.
#pragma once
#include "menu/web/cookies.h"
#include "menu/web/http/address.h"
#include <optional>
#include <vector>

struct WebAsked {
    WebUrl url;
    uint32_t host_address = 0;
    int64_t modified = 0;              // for If-Modified-Since; 0: none
    std::optional<std::string> form;   // it is a post
};
std::string web_BuildRequest(const WebAsked& asked);

// The first blank line ends a head, whatever line ends the server uses. 0: it has not come yet.
size_t web_HeadLength(std::string_view text);

struct WebHead {
    int status = 0;
    std::optional<uint64_t> body_length;
    std::string location;   // of a redirect
    int64_t modified = 0;   // without a date: now
    std::vector<WebCookie> cookies;
};
WebHead web_ParseHeaders(std::string_view head);

// With "*" for the values of cookies and forms.
std::string web_MaskHead(std::string_view head);
std::string web_MaskForm(std::string_view form);

// The same for a page that comes in pieces, whose inputs have values too.
class WebPageMask {
public:
    std::string Mask(std::string_view piece);

private:
    size_t matched_ = 0;      // of VALUE=
    std::string_view ends_;   // what ends the value; none: not in one
    bool at_start_ = false;   // of a value: a quote may follow
};
