/*
 * Answers web requests from a script, without ever waiting on a socket. `Tick` accepts whoever is
 * there and gives each client one turn in `Serve`, which gathers the request, picks an answer once
 * it is whole and sends a piece of it. `TestClock` apart from that replaces the program's time
 * with a counter that only the test moves.
 */
#include "support/online/scriptedserver.h"
#include "core/text/format.h"
#include "platform/system/timer.h"
#include "vexa/text/address.h"
#include <algorithm>
#include <cstdlib>
#include <utility>

// The blank line follows `headLines` directly, so each of those must bring its own line end.
ScriptedAnswer test_WebPage(std::string_view body, std::string_view headLines) {
    return {text_Format("HTTP/1.0 200 OK\r\nContent-Length: %zu\r\n", body.size()) + std::string(headLines) + "\r\n" +
            std::string(body)};
}

ScriptedServer::ScriptedServer(uint32_t address) : listener_(tcp_Listen(address, 0, 64)) {
    socket_GetBound(listener_, &address_, &port_);
}

ScriptedServer::~ScriptedServer() {
    for (Client& client : clients_) socket_Close(&client.socket);
    socket_Close(&listener_);
}

std::string ScriptedServer::Url(std::string_view path) const {
    return "http://" + VexaNet::AddrPortToText(address_, port_) + std::string(path);
}

// The head, and as much behind it as it says.
static bool IsWhole(std::string_view request) {
    const size_t head = request.find("\r\n\r\n");
    if (head == request.npos) return false;
    // Looks in the head only, lest the same words in a body count. The 16 skips the name with its
    // colon and space.
    const size_t length = request.substr(0, head).find("Content-Length: ");
    const long body = length == request.npos ? 0 : std::atol(request.data() + length + 16);
    return request.size() >= head + 4 + static_cast<size_t>(body);
}

bool ScriptedServer::Serve(Client* client) {
    char buffer[16384];
    int count;
    while ((count = tcp_Receive(client->socket, buffer, sizeof buffer)) > 0)
        client->heard.append(buffer, static_cast<size_t>(count));
    if (count != SOCKET_NOTHING) return false;
    if (!client->answer) {
        if (!IsWhole(client->heard)) return true;
        // Moving the text out empties `heard`. A request without an answer is thus recorded once
        // and not looked up again, even if an answer is added later.
        requests.push_back(std::exchange(client->heard, {}));
        const std::string_view target = std::string_view(requests.back()).substr(requests.back().find(' ') + 1);
        // "GET /page?x=1 HTTP/1.0" looks up "/page". This happens before `onRequest` runs, so an
        // answer added in there counts from the next request on.
        const auto found = answers.find(target.substr(0, target.find_first_of(" ?")));
        if (onRequest) client->answer = onRequest(requests.back());
        if (!client->answer && found != answers.end()) client->answer = found->second;
        if (!client->answer) return true;
    }
    const std::string_view rest = std::string_view(client->answer->bytes).substr(client->sent);
    const size_t piece = std::min(rest.size(), client->answer->bytes_a_tick);
    const int sent = piece > 0 ? tcp_Send(client->socket, rest.data(), static_cast<int>(piece)) : 0;
    if (sent > 0) client->sent += static_cast<size_t>(sent);
    // 100 bytes at 40 a tick leave as 40, 40 and 20, and the third turn ends the connection unless
    // it stays open.
    return client->sent < client->answer->bytes.size() || client->answer->stays_open;
}

void ScriptedServer::Tick() {
    for (int socket; (socket = tcp_Accept(listener_, nullptr, nullptr)) >= 0;) clients_.push_back({socket, {}});
    std::erase_if(clients_, [this](Client& client) {
        if (Serve(&client)) return false;
        socket_Close(&client.socket);
        return true;
    });
}

static uint64_t testMicroseconds;

TestClock::TestClock() {
    static constexpr TimeSource SOURCE = {[] { return testMicroseconds; },
                                          [](int milliseconds) { Pass(milliseconds); }};
    testMicroseconds = 1000000;
    time_SetSource(&SOURCE);
}
TestClock::~TestClock() { time_SetSource(nullptr); }
// Widened before multiplying, as long spans in microseconds do not fit an int.
void TestClock::Pass(int milliseconds) { testMicroseconds += static_cast<uint64_t>(milliseconds) * 1000; }
