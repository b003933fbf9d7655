// A web server for tests of the online pages: nginx on a free port of 127.0.0.1, which scripts/nginx.sh fetches. It
// serves the folder "web" of the test's folder, and ends with the test.
//
//     TestWebServer server("location = /slow { limit_rate 20k; }");
//     server.Put("page.html", "<TITLE>Hello</TITLE>");
//     web_Fetch("", server.Url("page.html"), ...);
//     EXPECT_EQ(server.Requests(1)[0].line, "GET /page.html HTTP/1.0");
//
// nginx answers a POST to a file with 405. A location with TAKE_FORM reads the form, for the log, and then goes on with
// the answer of the server's location /form/..., which needs a `return`:
//
//     "location = /login { " + TestWebServer::TAKE_FORM + " } location = /form/login { return 302 /lobby.html; }"
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct TestWebRequest {
    std::string line;   // "GET /page.html?nocachefix=... HTTP/1.0"
    int status = 0;
    std::string cookies;          // "A=1;; B=2;"
    std::string modified_since;   // the header's date
    std::string form;             // with TAKE_FORM; has no line end
};

class TestWebServer {
public:
    static const std::string TAKE_FORM;

    explicit TestWebServer(const std::string& locations = "");   // lines of nginx's "server { }"
    ~TestWebServer();
    TestWebServer(const TestWebServer&) = delete;
    TestWebServer& operator=(const TestWebServer&) = delete;

    bool Runs() const { return process_ != 0; }   // if not, the test has failed already
    int Port() const { return port_; }
    std::string Url(std::string_view path = "") const;                                // "http://127.0.0.1:PORT/path"
    void Put(const std::string& file, std::string_view text, int64_t modified = 0);   // seconds since 1970; 0: now

    // All that were answered so far. Waits a while until there are so many: nginx logs a request after its last byte.
    std::vector<TestWebRequest> Requests(size_t atLeast = 0) const;

private:
    std::string folder_;
    int port_ = 0, process_ = 0;
};
