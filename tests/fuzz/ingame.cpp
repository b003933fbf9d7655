// The running missions of the rows that need one. To load it for every input would take all the time. So the fuzzer has
// a keeper for each mission: a process that has loaded it, and copies itself for every input. The copy plays it and
// ends. Its coverage counters come back with it, and are the fuzzer's own from there on.
#include "core/files/files.h"
#include "fuzz/readers.h"
#include "game/game.h"
#include "support/game.h"
#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <map>
#include <sys/mman.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

enum CopyStatus { ACCEPTED = 40, REFUSED };   // the sanitizers have others

// What both sides see.
struct Exchange {
    size_t size;
    uint8_t input[1 << 20], counters[1 << 20];
};
static Exchange* shared;   // null: no keepers

static const FuzzRow* row;
static std::span<uint8_t> counters;
static void (*beginKeeper)();
static PlayedGame* standing;   // in a copy

void fuzz_KeepGames(const FuzzRow& chosen, std::span<uint8_t> coverage, void (*onBegin)()) {
    void* memory = mmap(nullptr, sizeof *shared, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (memory == MAP_FAILED || coverage.size() > sizeof shared->counters) std::abort();
    shared = static_cast<Exchange*>(memory);
    row = &chosen;
    counters = coverage;
    beginKeeper = onBegin;
}

[[noreturn]] static void PlayCopy(PlayedGame* game) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    standing = game;
    std::ranges::fill(counters, 0);
    bool accepted = fuzz_Run(*row, Bytes(shared->input, shared->input + shared->size));
    std::ranges::copy(counters, shared->counters);
    _exit(accepted ? ACCEPTED : REFUSED);
}

[[noreturn]] static void Keep(int line, const std::string& mission, const FuzzPlay& prepare) {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    beginKeeper();
    file_SetPreferDisk(false);
    PlayedGame game(mission, 0, 0);
    if (!game.ok || (prepare && !prepare(game))) _exit(EXIT_FAILURE);
    for (char asked; read(line, &asked, 1) == 1;) {
        pid_t copy = fork();
        if (copy == 0) PlayCopy(&game);
        int status = -1;
        waitpid(copy, &status, 0);
        if (write(line, &status, sizeof status) != sizeof status) break;
    }
    _exit(EXIT_SUCCESS);
}

// A copy made while another thread allocates would find its heap locked for ever. The fuzzer has just started one.
static void AwaitOtherThreads() {
    for (bool busy = true; busy; usleep(1000)) {
        busy = false;
        for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task")) {
            std::string facts;
            std::getline(std::ifstream(thread.path() / "stat"), facts);
            busy |= thread.path().filename() != std::to_string(gettid()) && facts.find(") S") == facts.npos;
        }
    }
}

static int StartKeeper(const std::string& mission, const FuzzPlay& prepare) {
    int ends[2];
    if (socketpair(AF_UNIX, SOCK_STREAM, 0, ends) != 0) std::abort();
    AwaitOtherThreads();
    if (fork() == 0) {
        close(ends[0]);
        Keep(ends[1], mission, prepare);
    }
    close(ends[1]);
    return ends[0];
}

// A copy that ended badly has said why; this process ends as well, so that the fuzzer keeps the input.
static bool AskKeeper(const std::string& mission, const FuzzPlay& prepare) {
    static std::map<std::string, int> keepers;
    auto [keeper, isNew] = keepers.try_emplace(mission, -1);
    if (isNew) keeper->second = StartKeeper(mission, prepare);
    int status = -1;
    bool answered = write(keeper->second, "", 1) == 1;
    ssize_t got;
    do got = read(keeper->second, &status, sizeof status);
    while (got < 0 && errno == EINTR);   // the fuzzer's clock
    answered &= got == sizeof status;
    if (!answered || !WIFEXITED(status) || (WEXITSTATUS(status) != ACCEPTED && WEXITSTATUS(status) != REFUSED))
        std::abort();
    for (size_t i = 0; i < counters.size(); ++i) counters[i] = std::max(counters[i], shared->counters[i]);
    return WEXITSTATUS(status) == ACCEPTED;
}

bool fuzz_InGame(const std::string& mission, const FuzzPlay& play, const FuzzPlay& prepare) {
    if (standing) {
        file_SetPreferDisk(false);
        return play(*standing);
    }
    if (shared) return AskKeeper(mission, prepare);
    return fuzz_WithGame([&] {
        game_Start.loose_file = false;   // the last input may have joined an author's mission
        PlayedGame game(mission, 0, 0);
        return game.ok && (!prepare || prepare(game)) && play(game);
    });
}

void fuzz_ShareInput(const Bytes& bytes) {
    if (!shared) return;
    shared->size = std::min(bytes.size(), sizeof shared->input);
    std::copy_n(bytes.begin(), shared->size, shared->input);
}
