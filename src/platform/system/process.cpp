#include "platform/system/process.h"
#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <memory>
#include <spawn.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

// ---- Instance locks ----
//
// A lock is a locked file in the user's runtime folder, which no other user can enter. The socket beside it takes
// the requests to raise the window.

static int raiseSocket = -1;   // of the lock taken last

static bool IsOurs(const std::string& folder) {
    struct stat info;
    return lstat(folder.c_str(), &info) == 0 && S_ISDIR(info.st_mode) && info.st_uid == getuid() &&
           !(info.st_mode & 022);
}

static std::string RuntimeFolder() {
    if (const char* given = std::getenv("XDG_RUNTIME_DIR"); given && *given == '/' && IsOurs(given)) return given;
    std::string folder = "/tmp/tarnwatch-" + std::to_string(getuid());
    mkdir(folder.c_str(), 0700);
    return IsOurs(folder) ? folder : std::string();
}

static std::string LockPath(std::string_view name) {
    std::string folder = RuntimeFolder(), file(name);
    std::replace(file.begin(), file.end(), '/', '_');
    return folder.empty() ? folder : folder + '/' + file;
}

static bool SocketAddress(std::string_view name, sockaddr_un* address) {
    std::string path = LockPath(name) + ".raise";
    *address = {};
    address->sun_family = AF_UNIX;
    if (path.size() >= sizeof address->sun_path) return false;
    std::memcpy(address->sun_path, path.c_str(), path.size() + 1);
    return true;
}

bool process_Lock(std::string_view name) {
    std::string path = LockPath(name);
    int file = path.empty() ? -1 : open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file < 0) return true;   // nowhere to keep locks: callers that try number after number must come to an end
    if (flock(file, LOCK_EX | LOCK_NB) != 0) {
        close(file);
        return false;
    }
    sockaddr_un address;
    if (!SocketAddress(name, &address)) return true;
    if (raiseSocket >= 0) close(raiseSocket);
    unlink(address.sun_path);   // left by a holder that is gone
    raiseSocket = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    if (raiseSocket >= 0 && bind(raiseSocket, reinterpret_cast<sockaddr*>(&address), sizeof address) != 0) {
        close(raiseSocket);
        raiseSocket = -1;
    }
    return true;   // the file stays open, and locked, until the process ends
}

bool process_AskToRaise(std::string_view name) {
    sockaddr_un address;
    if (!SocketAddress(name, &address)) return false;
    int sender = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0);
    bool sent = sender >= 0 && sendto(sender, "R", 1, 0, reinterpret_cast<sockaddr*>(&address), sizeof address) == 1;
    if (sender >= 0) close(sender);
    return sent;
}

bool process_RaiseAsked() {
    char message;
    return raiseSocket >= 0 && recv(raiseSocket, &message, 1, 0) == 1;
}

// ---- Being asked to end ----

static volatile std::sig_atomic_t terminateAsked = 0;

void process_CatchTerminate() {
    struct sigaction action {};
    action.sa_handler = [](int) { terminateAsked = 1; };
    action.sa_flags = SA_RESTART;
    sigaction(SIGTERM, &action, nullptr);
    // The terminal was closed. Who started us with nohup wants us to go on.
    struct sigaction hangUp {};
    bool goesOn = sigaction(SIGHUP, nullptr, &hangUp) == 0 && hangUp.sa_handler == SIG_IGN;
    if (!goesOn) sigaction(SIGHUP, &action, nullptr);
    action.sa_flags |= static_cast<int>(SA_RESETHAND);
    sigaction(SIGINT, &action, nullptr);
    signal(SIGPIPE, SIG_IGN);   // a peer that closes its connection is an error of that connection
}

bool process_TerminateAsked() {
    if (!terminateAsked) return false;
    terminateAsked = 0;
    return true;
}

// ---- Copies ----

static pid_t original;

void process_GuardFromCopies() {
    original = getpid();
    // Each time, since the last one given runs first.
    std::atexit([] {
        if (getpid() != original) _exit(EXIT_FAILURE);
    });
}

// ---- Who we are, what we start ----

static std::string ProgramPath() {
    std::unique_ptr<char, void (*)(void*)> path(realpath("/proc/self/exe", nullptr), std::free);
    return path ? path.get() : "";
}

std::string process_ProgramFolder() {
    std::string path = ProgramPath();
    return path.substr(0, path.rfind('/'));
}

std::string process_ProgramName() {
    std::string path = ProgramPath();
    return path.substr(path.rfind('/') + 1);
}

uint32_t process_Id() { return static_cast<uint32_t>(getpid()); }
bool process_IsMainThread() { return gettid() == getpid(); }

bool process_Start(const std::vector<std::string>& arguments, const std::string& outputFile) {
    if (arguments.empty()) return false;
    std::vector<char*> list;
    for (const std::string& argument : arguments) list.push_back(const_cast<char*>(argument.c_str()));
    list.push_back(nullptr);
    posix_spawnattr_t how;
    posix_spawnattr_init(&how);
    sigset_t defaults;
    sigemptyset(&defaults);
    sigaddset(&defaults, SIGPIPE);
    posix_spawnattr_setsigdefault(&how, &defaults);
    posix_spawnattr_setflags(&how, POSIX_SPAWN_SETSIGDEF);
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    if (!outputFile.empty())
        posix_spawn_file_actions_addopen(&files, STDOUT_FILENO, outputFile.c_str(), O_RDWR | O_CREAT | O_TRUNC, 0600);
    pid_t child;
    bool started = posix_spawnp(&child, list[0], &files, &how, list.data(), environ) == 0;
    posix_spawn_file_actions_destroy(&files);
    posix_spawnattr_destroy(&how);
    return started;
}

bool process_OpenAddress(const std::string& url) {
    bool web = url.starts_with("http://") || url.starts_with("https://");
    return web && process_Start({"xdg-open", url});
}
