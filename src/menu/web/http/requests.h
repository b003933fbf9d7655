// The HTTP client's queue. web_Update advances at most five requests a tick, exclusive ones strictly one by one in
// their order. Redirects are followed inside a request, which keeps its place.
#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

struct WebResponseInfo {
    int status = 0;                      // 100: an answer without a head
    int64_t modified = 0;                // seconds since 1970
    const std::string* body = nullptr;   // null: it failed, or 304
    bool done = false;                   // false: more will come
    bool by_stranger = false;            // a stranger's server has redirected on the way
};
// With the address that has answered: the last one of a chain of redirects. Never called from inside web_Queue....
using WebCallback = std::function<void(std::string_view address, const WebResponseInfo& info)>;

// MENU_OK, or MENU_FAILED with one line in the log: it is no "http" address. Flags: WebFetchFlags.
int web_QueueGet(std::string_view address, int64_t modified, const WebCallback& callback, uint32_t flags);
int web_QueuePost(std::string_view address, std::string_view form, const WebCallback& callback);
void web_CancelRequests(std::string_view address);   // those that were queued for it, wherever they are by now
void web_ClearRequests();
void web_StepRequests();
