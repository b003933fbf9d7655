// A worker thread with a polite stop: its function polls StopRequested() and returns soon after.
#pragma once
#include <atomic>
#include <thread>

class VexaThread {
public:
    using Function = void (*)(VexaThread* thread, void* argument);

    ~VexaThread() { Stop(); }
    int Start(Function function, void* argument);   // ends a running one first. 0, or -1: no thread to be had
    void AskToStop() { stop_ = true; }
    void Stop();   // and waits until the function has returned
    bool Running() const { return running_; }
    bool StopRequested() const { return stop_; }

private:
    std::thread thread_;
    std::atomic<bool> running_ = false, stop_ = false;
};
