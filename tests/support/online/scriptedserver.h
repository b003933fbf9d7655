// A web server inside the test, which answers as the test has written it, however wrong. On loopback; it moves only in
// Tick. What it has no answer for it leaves waiting.
//
//     ScriptedServer server;
//     server.answers["/page"] = {"HTTP/1.0 200 OK\r\nContent-Length: 99\r\n\r\ncut short"};
#pragma once
#include "platform/socket.h"
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct ScriptedAnswer {
    std::string bytes;
    bool stays_open = false;   // after the last byte
    size_t bytes_a_tick = SIZE_MAX;
};
ScriptedAnswer test_WebPage(std::string_view body, std::string_view headLines = "");   // a good one; lines end in CR LF

class ScriptedServer {
public:
    explicit ScriptedServer(uint32_t address = ADDRESS_SELF);
    ~ScriptedServer();
    ScriptedServer(const ScriptedServer&) = delete;
    ScriptedServer& operator=(const ScriptedServer&) = delete;

    std::string Url(std::string_view path = "/") const;
    void Tick();

    std::map<std::string, ScriptedAnswer, std::less<>> answers;                         // by path, without its query
    std::function<std::optional<ScriptedAnswer>(std::string_view request)> onRequest;   // asked before them
    std::vector<std::string> requests;                                                  // whole, as they came

private:
    struct Client {
        int socket;
        std::string heard;
        std::optional<ScriptedAnswer> answer = {};
        size_t sent = 0;
    };
    bool Serve(Client* client);   // false: it is over

    uint32_t address_ = 0;
    int listener_ = SOCKET_FAILED, port_ = 0;
    std::vector<Client> clients_;
};

// The program's clock, in the test's hands.
class TestClock {
public:
    TestClock();
    ~TestClock();
    static void Pass(int milliseconds);
};
