#include "menu/web/http/requests.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "core/text/names.h"
#include "menu/core/grid.h"
#include "menu/web/client.h"
#include "menu/web/http/http.h"
#include "menu/web/http/resolver.h"
#include "platform/socket.h"
#include "platform/system/timer.h"
#include <algorithm>
#include <memory>
#include <utility>

// What a server may cost: time, and memory.
static constexpr uint32_t MOST_SILENT_MS = 30000, MOST_MS = 120000;
static constexpr size_t MOST_HEAD_BYTES = 64 << 10, MOST_BODY_BYTES = 16 << 20;
static constexpr int MOST_REDIRECTS = 10;
static constexpr int MOST_REQUESTS_A_STEP = 5;
static constexpr int BYTES_A_READ = 16384,
                     MOST_READS_A_STEP = 8;   // 8 MB a second; five such requests take a millisecond

enum RequestState { REQUEST_RESOLVING, REQUEST_CONNECTING, REQUEST_SENDING, REQUEST_RECEIVING, REQUEST_DONE };

struct WebRequest {
    std::string address;   // as it was queued: the name by which it is cancelled
    WebCallback callback;
    uint32_t flags = 0;

    std::string target;   // the last redirect's
    WebAsked asked;
    int redirects = 0;
    bool by_stranger = false;   // one of them was a stranger's
    RequestState state = REQUEST_RESOLVING;
    int socket = SOCKET_FAILED;
    std::string text;   // as it is sent
    size_t sent = 0;
    WebHead head;
    bool has_head = false;
    std::string received;   // the body, once the head has been taken off
    bool has_grown = false;
    std::string fault;                      // why it failed
    uint32_t silent_ms = 0, total_ms = 0;   // counted in steps, not while others are before it
    WebPageMask mask;

    WebRequest() = default;
    WebRequest(const WebRequest&) = delete;
    WebRequest& operator=(const WebRequest&) = delete;
    ~WebRequest() { socket_Close(&socket); }
};

static std::vector<std::shared_ptr<WebRequest>> queue;

// ---- Queueing ----

// False, and the request as it was: this is no "http" address.
static bool Aim(WebRequest* request, std::string_view address) {
    WebUrl url = web_SplitUrl(address);
    if (!name_Same(url.scheme, "http") || url.host.empty() || web_HasControlCharacters(address)) return false;
    request->target = address;
    request->asked.url = std::move(url);
    return true;
}

static std::string Shown(std::string_view address) {
    constexpr size_t LONGEST = 300;
    return text_Printable(mnu_WithoutSecret(address).substr(0, LONGEST));
}

static void ReportFailure(std::string_view address, const std::string& reason) {
    log_Problem("%s: %s", Shown(address).c_str(), reason.c_str());
}

static int Queue(std::string_view address, std::shared_ptr<WebRequest> request) {
    request->address = address;
    if (!Aim(request.get(), address)) {
        ReportFailure(address, "this is no http address");
        return MENU_FAILED;
    }
    queue.push_back(std::move(request));
    return MENU_OK;
}

int web_QueueGet(std::string_view address, int64_t modified, const WebCallback& callback, uint32_t flags) {
    auto request = std::make_shared<WebRequest>();
    request->callback = callback;
    request->flags = flags;
    request->asked.modified = modified;
    return Queue(address, std::move(request));
}

int web_QueuePost(std::string_view address, std::string_view form, const WebCallback& callback) {
    auto request = std::make_shared<WebRequest>();
    request->callback = callback;
    request->flags = FETCH_EXCLUSIVE;
    request->asked.form = form;
    return Queue(address, std::move(request));
}

void web_CancelRequests(std::string_view address) {
    std::erase_if(queue, [&](const auto& request) { return name_Same(request->address, address); });
}

void web_ClearRequests() { queue.clear(); }

// ---- Steps: each false when the request has to wait, or has ended ----

static bool Fail(WebRequest* request, std::string reason) {
    request->fault = std::move(reason);
    request->state = REQUEST_DONE;
    return false;
}

static bool Finish(WebRequest* request) {
    mnu_Log("SOCKET CLOSED BY CLIENT\n", WITH_STAMP);
    request->state = REQUEST_DONE;
    return false;
}

static bool Resolve(WebRequest* request) {
    const WebStep result = web_Resolve(request->asked.url.host, &request->asked.host_address);
    if (result == WEB_FAILED) return Fail(request, "there is no such host");
    if (result == WEB_DONE) request->state = REQUEST_CONNECTING;
    return result == WEB_DONE;
}

static bool Connect(WebRequest* request) {
    constexpr int HTTP_PORT = 80;
    if (request->socket == SOCKET_FAILED) {
        const std::string& port = request->asked.url.port;
        const int number = port.empty() ? HTTP_PORT : static_cast<uint16_t>(std::strtoul(port.c_str(), nullptr, 10));
        request->socket = tcp_Connect(request->asked.host_address, number);
    }
    const int result =
        request->socket == SOCKET_FAILED ? static_cast<int>(SOCKET_FAILED) : tcp_ConnectState(request->socket);
    if (result == SOCKET_NOTHING) return false;
    if (result != 0) return Fail(request, "the server refuses the connection");

    request->text = web_BuildRequest(request->asked);
    request->sent = 0;
    if (mnu_IsLogOpen()) {
        const size_t head = web_HeadLength(request->text);
        mnu_Log("SENT DATA\n", WITH_STAMP);
        mnu_LogHex(web_MaskHead(request->text.substr(0, head)) + web_MaskForm(request->text.substr(head)));
    }
    request->state = REQUEST_SENDING;
    return true;
}

static bool Send(WebRequest* request) {
    while (request->sent < request->text.size()) {
        const std::string_view rest = std::string_view(request->text).substr(request->sent);
        const int count = tcp_Send(request->socket, rest.data(), static_cast<int>(rest.size()));
        if (count == SOCKET_NOTHING) return false;
        if (count < 0) return Fail(request, "the connection broke while the request was sent");
        request->sent += static_cast<size_t>(count);
        request->silent_ms = 0;
    }
    request->state = REQUEST_RECEIVING;
    return true;
}

static bool Redirect(WebRequest* request) {
    const std::string target = web_ResolveUrl(request->target, request->head.location);
    if (request->head.location.empty()) return Fail(request, "the server redirects to nowhere");
    if (++request->redirects > MOST_REDIRECTS) return Fail(request, "the server redirects without end");
    request->by_stranger |= !web_IsOfService(request->target);
    request->asked = {};
    if (!Aim(request, target))
        return Fail(request, "the server redirects to " + Shown(target) + ", which is no http address");
    socket_Close(&request->socket);
    request->received.clear();
    request->head = {};
    request->has_head = false;
    request->state = REQUEST_RESOLVING;
    return true;
}

static bool IsHttp(const WebRequest& request) { return name_Begins(request.received, "HTTP"); }

// Everything that the head decides. False: the request has ended, or begins anew.
static bool TakeHead(WebRequest* request, size_t length) {
    mnu_Log("FOUND MIME HEADER\n", WITH_STAMP);
    if (mnu_IsLogOpen()) mnu_LogHex(web_MaskHead(request->received.substr(0, length)));
    request->head = web_ParseHeaders(std::string_view(request->received).substr(0, length));
    request->received.erase(0, length);
    request->has_head = true;

    const WebHead& head = request->head;
    const bool hasNoBody = head.status == 204 || head.status == 304;
    if (head.status == 301 || head.status == 302) {
        Redirect(request);
        return false;
    }
    if (head.status != 304)
        for (const WebCookie& cookie : head.cookies) web_ParseSetCookie(request->asked.url.host, cookie);
    if (head.status < 100 || head.status >= 400)
        return Fail(request, text_Format("the server answers %d", head.status));
    if (hasNoBody) return Finish(request);
    if (head.body_length.value_or(0) > MOST_BODY_BYTES) return Fail(request, "the answer is larger than 16 MB");
    request->received.reserve(head.body_length.value_or(0));
    return true;
}

static bool OnClosed(WebRequest* request) {
    mnu_Log("SOCKET CLOSED BY SERVER\n", WITH_STAMP);
    request->state = REQUEST_DONE;
    if (!request->has_head && IsHttp(*request)) return Fail(request, "the answer ends in its head");
    if (!request->has_head && request->received.empty()) return Fail(request, "the server closes without an answer");
    if (request->head.body_length.value_or(0) > request->received.size())
        return Fail(request, "the answer is cut short");
    return false;
}

// With what has just come. False: the request has ended, or begins anew.
static bool OnReceived(WebRequest* request, size_t count) {
    if (!request->has_head && IsHttp(*request)) {
        const size_t length = web_HeadLength(request->received);
        if ((length ? length : request->received.size()) > MOST_HEAD_BYTES)
            return Fail(request, "the answer's head is longer than 64 KB");
        if (!length) return true;
        if (!TakeHead(request, length)) return false;
        count = request->received.size();
    }
    if (mnu_IsLogOpen()) {
        mnu_Log("RECEIVED DATA\n", WITH_STAMP);
        mnu_LogHex(request->mask.Mask(std::string_view(request->received).substr(request->received.size() - count)));
    }
    if (request->received.size() > MOST_BODY_BYTES) return Fail(request, "the answer is larger than 16 MB");
    request->has_grown |= request->has_head && count > 0;
    const bool isWhole = request->has_head && request->received.size() >= request->head.body_length.value_or(SIZE_MAX);
    return isWhole ? Finish(request) : true;
}

static bool Receive(WebRequest* request) {
    static char buffer[BYTES_A_READ];
    for (int reads = 0; reads < MOST_READS_A_STEP; ++reads) {
        const int count = tcp_Receive(request->socket, buffer, sizeof buffer);
        if (count == SOCKET_NOTHING) return false;
        if (count == SOCKET_ENDED) return OnClosed(request);
        if (count < 0) return Fail(request, "the connection broke");
        request->silent_ms = 0;
        request->received.append(buffer, static_cast<size_t>(count));
        if (!OnReceived(request, static_cast<size_t>(count))) return request->state == REQUEST_RESOLVING;
    }
    return false;
}

static bool Step(WebRequest* request) {
    switch (request->state) {
    case REQUEST_RESOLVING:
        return Resolve(request);
    case REQUEST_CONNECTING:
        return Connect(request);
    case REQUEST_SENDING:
        return Send(request);
    case REQUEST_RECEIVING:
        return Receive(request);
    case REQUEST_DONE:
        break;
    }
    return false;
}

static void CheckTime(WebRequest* request) {
    if (request->silent_ms >= MOST_SILENT_MS)
        Fail(request, "the server says nothing for 30 seconds");
    else if (request->total_ms >= MOST_MS)
        Fail(request, "the answer takes longer than 2 minutes");
}

// ---- The queue ----

static void Complete(const std::shared_ptr<WebRequest>& request) {
    std::erase(queue, request);
    WebResponseInfo info{.status = 500, .done = true, .by_stranger = request->by_stranger};
    if (request->fault.empty()) {
        info.status = request->has_head ? request->head.status : 100;
        info.modified = request->head.modified;
        if (info.status != 304) info.body = &request->received;
    } else {
        mnu_Log("SOCKET ERROR:" + request->fault + "\n", WITH_STAMP);
        ReportFailure(request->target, request->fault);
    }
    request->callback(request->target, info);
}

static void Advance(const std::shared_ptr<WebRequest>& request, uint32_t passed) {
    request->silent_ms += passed;
    request->total_ms += passed;
    request->has_grown = false;
    while (Step(request.get())) {
    }
    if (request->state != REQUEST_DONE) CheckTime(request.get());
    if (request->state == REQUEST_DONE)
        Complete(request);
    else if (request->has_grown && (request->flags & FETCH_PROGRESS))
        request->callback(request->target, {request->head.status, request->head.modified, &request->received});
}

// One place is kept for the exclusive requests: pictures from a slow server must not hold up the next page.
static std::vector<std::shared_ptr<WebRequest>> Chosen() {
    std::vector<std::shared_ptr<WebRequest>> chosen;
    auto isExclusive = [](const auto& request) { return (request->flags & FETCH_EXCLUSIVE) != 0; };
    const auto page = std::ranges::find_if(queue, isExclusive);
    int others = MOST_REQUESTS_A_STEP - (page != queue.end());
    for (auto i = queue.begin(); i != queue.end(); ++i)
        if (i == page || (!isExclusive(*i) && others-- > 0)) chosen.push_back(*i);
    return chosen;
}

// Since the last step. No server is to blame for the time that the menus were closed for a game.
static uint32_t PassedMs() {
    constexpr uint32_t LONGEST_TICK_MS = 1000;
    static uint32_t last;
    const uint32_t now = time_TickMs();
    return std::min(now - std::exchange(last, now), LONGEST_TICK_MS);
}

// Callbacks queue and cancel meanwhile, and one that waits for something runs whole steps of its own.
void web_StepRequests() {
    const uint32_t passed = PassedMs();
    for (const auto& request : Chosen())
        if (std::ranges::find(queue, request) != queue.end()) Advance(request, passed);
}
