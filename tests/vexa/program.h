// A second program for the tests of the network: runs a function in a process of its own.
#pragma once
#include <csignal>
#include <functional>
#include <sys/wait.h>
#include <unistd.h>

class OtherProgram {
public:
    explicit OtherProgram(const std::function<bool()>& run) : id_(fork()) {
        if (id_ == 0) _exit(run() ? 0 : 1);
    }
    ~OtherProgram() {
        if (id_ > 0) kill(id_, SIGKILL), waitpid(id_, nullptr, 0);
    }
    OtherProgram(const OtherProgram&) = delete;
    OtherProgram& operator=(const OtherProgram&) = delete;

    // Waits for its end; false when it failed.
    bool Succeeded() {
        int status = 0;
        waitpid(id_, &status, 0);
        id_ = 0;
        return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    }

private:
    pid_t id_;
};
