/*
 * Runs nginx as a child process on the loopback address for the life of an object, and reads back
 * from its log what it was asked. The constructor writes the configuration, starts the process and
 * returns once a connection succeeds; Put then fills the folder it serves. Requests parses the log
 * by the format that Configuration sets, so those two have to change together. A process_ of 0
 * means that no server runs.
 */
#include "support/online/webserver.h"
#include "core/text/format.h"
#include "platform/socket.h"
#include "support/places.h"
#include <chrono>
#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// nginx reads a body when it passes the request on, so the server passes it to itself: /login goes
// to /form/login.
const std::string TestWebServer::TAKE_FORM = "proxy_pass http://127.0.0.1:$server_port/form$uri;";

static constexpr auto PATIENCE = 10s;

// The fields of a line of the log stand between bytes that no request holds.
static constexpr char FIELD_END = '\x1F';

// "daemon off" and "master_process off" keep nginx in the very process that was forked, which
// waitpid and kill have to reach. The map keeps the inner /form/ requests out of the log, or a
// form would count twice. "escape=none" leaves the fields as they came.
static std::string Configuration(int port, const std::string& locations) {
    return text_Format(R"(daemon off; master_process off; pid nginx.pid;
events { worker_connections 256; }
http {
    log_format fields escape=none "$request%c$status%c$http_cookie%c$http_if_modified_since%c$request_body";
    map $uri $is_asked { default 1; ~^/form/ 0; }
    access_log access.log fields if=$is_asked;
    client_body_temp_path temp; proxy_temp_path temp; fastcgi_temp_path temp; uwsgi_temp_path temp; scgi_temp_path temp;
    client_body_in_single_buffer on; client_body_buffer_size 1m; client_max_body_size 1m;
    types { text/html html; image/png png; }
    server {
        listen 127.0.0.1:%d;
        root web;
        location /form/ { return 200; }
        )",
                       FIELD_END, FIELD_END, FIELD_END, FIELD_END, port) +
           locations + "\n    }\n}\n";
}

// Port 0 lets the system choose. The socket is closed again so that nginx can bind the port.
static int FindFreePort() {
    uint32_t address;
    int port = 0, socket = tcp_Listen(ADDRESS_SELF, 0, 1);
    socket_GetBound(socket, &address, &port);
    socket_Close(&socket);
    return port;
}

// The connection is made in the background: the state stays SOCKET_NOTHING until it is decided,
// and 0 means connected.
static bool Answers(int port) {
    int socket = tcp_Connect(ADDRESS_SELF, port), state;
    while ((state = tcp_ConnectState(socket)) == SOCKET_NOTHING) std::this_thread::sleep_for(1ms);
    socket_Close(&socket);
    return state == 0;
}

static int StartServer(const std::string& program, const std::string& folder) {
    const std::string log = folder + "/errors.txt";
    int id = fork();
    if (id) return id;
    prctl(PR_SET_PDEATHSIG, SIGKILL);   // whatever becomes of the test, nothing is left running
    int errors = open(log.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
    dup2(errors, STDERR_FILENO);
    // With -p the relative names of the configuration lie in the test's folder. -e sends early
    // errors to stderr too, which is errors.txt by now, for the constructor to show.
    execl(program.c_str(), "nginx", "-p", folder.c_str(), "-c", "nginx.conf", "-e", "stderr", nullptr);
    // Reached if execl fails. _exit leaves out the exit handlers and buffers that the child has
    // copied from the test.
    _exit(127);
}

TestWebServer::TestWebServer(const std::string& locations) {
    const std::string program = test_SourcePath("build/nginx/usr/sbin/nginx");
    if (!fs::exists(program)) {
        ADD_FAILURE() << "There is no web server: scripts/nginx.sh fetches it";
        return;
    }
    static int servers = 0;
    // Numbered, so that several servers of one program do not share a folder. Clearing it also
    // drops the log of an earlier run, which Requests would count.
    folder_ = fs::absolute("nginx" + std::to_string(++servers));
    fs::remove_all(folder_);
    fs::create_directories(folder_ + "/web");
    // Somebody else may take the port in between.
    for (const auto until = std::chrono::steady_clock::now() + PATIENCE; std::chrono::steady_clock::now() < until;) {
        // A new port and configuration are needed just when no process is left from the round
        // before.
        if (!process_) {
            port_ = FindFreePort();
            std::ofstream(folder_ + "/nginx.conf") << Configuration(port_, locations);
            process_ = StartServer(program, folder_);
        }
        // With WNOHANG this is 0 while nginx runs. Otherwise it has ended, for one because the
        // port was taken, and the next round tries another.
        if (waitpid(process_, nullptr, WNOHANG) != 0)
            process_ = 0;
        else if (Answers(port_))
            return;
        std::this_thread::sleep_for(10ms);
    }
    ADD_FAILURE() << "The web server does not start: " << std::ifstream(folder_ + "/errors.txt").rdbuf();
}

TestWebServer::~TestWebServer() {
    if (!process_) return;
    kill(process_, SIGTERM);
    // Collects the process, so that it is gone when the destructor returns.
    waitpid(process_, nullptr, 0);
}

std::string TestWebServer::Url(std::string_view path) const {
    return text_Format("http://127.0.0.1:%d/", port_).append(path);
}

// Makes the folders in between as well, so "a/b.html" works. The time goes through from_sys
// because the file clock may count from another start than 1970.
void TestWebServer::Put(const std::string& file, std::string_view text, int64_t modified) {
    const fs::path path = folder_ + "/web/" + file;
    fs::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << text;
    if (modified)
        fs::last_write_time(path, fs::file_time_type::clock::from_sys(std::chrono::sys_seconds(modified * 1s)));
}

std::vector<TestWebRequest> TestWebServer::Requests(size_t atLeast) const {
    std::vector<TestWebRequest> requests;
    // Reads the whole log anew in each round. When the time is up it returns what there is, so the
    // caller has to check the number.
    for (const auto until = std::chrono::steady_clock::now() + PATIENCE;;) {
        requests.clear();
        std::ifstream log(folder_ + "/access.log");
        for (std::string line; std::getline(log, line);) {
            std::istringstream fields(line);
            TestWebRequest request;
            std::string status;
            std::getline(fields, request.line, FIELD_END);
            std::getline(fields, status, FIELD_END);
            std::getline(fields, request.cookies, FIELD_END);
            std::getline(fields, request.modified_since, FIELD_END);
            // The form is the last field and takes the rest of the line.
            std::getline(fields, request.form);
            request.status = std::atoi(status.c_str());
            requests.push_back(request);
        }
        if (requests.size() >= atLeast || std::chrono::steady_clock::now() > until) return requests;
        std::this_thread::sleep_for(5ms);
    }
}
