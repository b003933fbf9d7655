// The operating system: timers, locks between programs, started programs, and how a program ends.
#include "platform/system/crash.h"
#include "platform/system/machine.h"
#include "platform/system/process.h"
#include "platform/system/timer.h"
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

// Shared between the timer's thread and the test's, hence atomic. The callbacks capture nothing
// and so reach their counters here: `calls` counts finished calls, `inside` is 1 while the first
// test's callback sleeps. Tests that compare them reset them before they start the timer.
std::atomic<int> calls, inside;

// Tests of how a program ends run it anew, since other tests have left threads behind.
struct Ending : testing::Test {
    // In this style the child process runs the test's body again up to its EXPECT_EXIT, so
    // whatever stands before that happens in both processes.
    Ending() { GTEST_FLAG_SET(death_test_style, "threadsafe"); }
};

TEST(Timer, CallsBackOnItsOwnThreadAndStopsAfterARunningCall) {
    // Static, since the callback has no captures. It is read after timer_Stop, when no call can be
    // writing it.
    static std::thread::id caller;
    calls = inside = 0;
    ASSERT_TRUE(timer_Start(5, [] {
        caller = std::this_thread::get_id();
        ++inside;
        // Twice the period of 5 ms, so that a call is easily caught while it runs.
        std::this_thread::sleep_for(10ms);
        --inside;
        ++calls;
    }));
    while (calls < 3) std::this_thread::sleep_for(1ms);
    while (!inside) std::this_thread::yield();
    // The loop above has seen a call inside, so stopping has to wait for it: were it merely to
    // cancel later calls, `inside` would still be 1.
    timer_Stop();
    EXPECT_EQ(inside, 0);
    EXPECT_NE(caller, std::this_thread::get_id());
    int after = calls;
    // Six periods, in which a timer that still ran would show itself.
    std::this_thread::sleep_for(30ms);
    EXPECT_EQ(calls, after);
}

TEST(Timer, KeepsItsRate) {
    calls = 0;
    auto start = std::chrono::steady_clock::now();
    timer_Start(10, [] { ++calls; });
    while (calls < 30) std::this_thread::sleep_for(1ms);
    timer_Stop();
    // Thirty calls have 29 gaps of 10 ms between them, which is 290 ms even if the first call
    // comes at once.
    EXPECT_GE(std::chrono::steady_clock::now() - start, 290ms);   // never faster; a loaded machine may be late
}

// The exit code has to come through: a hang or a crash while the timer's thread is still calling
// back would change it.
TEST_F(Ending, TheProgramMayExitWhileTheTimerRuns) {
    EXPECT_EXIT(
        {
            timer_Start(1, [] { ++calls; });
            std::exit(3);
        },
        testing::ExitedWithCode(3), "");
}

// Runs `child` in a process of its own; it holds what it took until it is killed.
struct Child {
    // 0 once the process has been waited for; Kill() then does nothing.
    pid_t id;
    explicit Child(bool (*child)()) {
        int pipes[2];
        (void)!pipe(pipes);
        // The pipe makes the parent wait until child() has run, so a lock is taken or refused by
        // the time the constructor returns.
        id = fork();
        if (id == 0) {
            char done = child();
            (void)!write(pipes[1], &done, 1);
            // The copy must not return from here, or it would go on with the tests as a second
            // runner.
            for (;;) pause();
        }
        char done = 0;
        (void)!read(pipes[0], &done, 1);
        close(pipes[0]);
        close(pipes[1]);
        EXPECT_TRUE(done);
    }
    void Kill() {
        // SIGKILL leaves the holder no chance to tidy up. Waiting for it makes sure that it is
        // gone before the test tries its lock.
        if (id) kill(id, SIGKILL), waitpid(id, nullptr, 0);
        id = 0;
    }
    ~Child() { Kill(); }
};

struct Instances : testing::Test {
    // Gives the tests a runtime folder of their own, open to its owner alone as XDG_RUNTIME_DIR
    // has to be. It is set before a Child is forked, so that both processes look in the same
    // place.
    Instances() {
        std::filesystem::create_directory("runtime");
        std::filesystem::permissions("runtime", std::filesystem::perms::owner_all);
        setenv("XDG_RUNTIME_DIR", std::filesystem::absolute("runtime").c_str(), 1);
    }
    ~Instances() override { unsetenv("XDG_RUNTIME_DIR"); }
};

TEST_F(Instances, ALockEndsWithItsHolder) {
    Child holder([] { return process_Lock("semaphore:GAME/X:1"); });
    EXPECT_FALSE(process_Lock("semaphore:GAME/X:1"));
    // The whole name counts: another number at its end is another lock.
    EXPECT_TRUE(process_Lock("semaphore:GAME/X:2"));
    holder.Kill();
    EXPECT_TRUE(process_Lock("semaphore:GAME/X:1"));
}

TEST_F(Instances, TheFirstHearsThatItShallComeToTheFront) {
    EXPECT_FALSE(process_AskToRaise("raise:1"));   // nobody there
    Child first([] {
        // The request made before this process existed must have left nothing behind.
        bool locked = process_Lock("raise:1") && !process_RaiseAsked();
        // A thread watches for the request, since the main one goes on to report to the parent and
        // then pauses.
        std::thread([] {
            int waits = 0;
            while (!process_RaiseAsked() && ++waits < 5000) std::this_thread::sleep_for(1ms);
            // 42 means asked exactly once. It is 1 if some five seconds passed without a request,
            // or if the request could be read a second time.
            _exit(waits == 5000 || process_RaiseAsked() ? 1 : 42);   // once for each time
        }).detach();
        return locked;
    });
    EXPECT_TRUE(process_AskToRaise("raise:1"));
    int status = 0;
    // This child ends by itself. Its id is cleared afterwards, so that the destructor does not
    // signal a number that may belong to another process by then.
    waitpid(first.id, &status, 0);
    first.id = 0;
    EXPECT_EQ(WEXITSTATUS(status), 42);
}

void AskTwice() {
    process_CatchTerminate();
    raise(SIGTERM);
    bool first = process_TerminateAsked();
    bool again = process_TerminateAsked();
    raise(SIGINT);
    // raise() returns after the handler has run, so there is nothing to wait for. 7 needs yes, no,
    // yes: reading a request uses it up, and a later signal makes a new one.
    std::exit(first && !again && process_TerminateAsked() ? 7 : 1);
}

TEST_F(Ending, TerminateIsARequest) {
    EXPECT_EXIT(AskTwice(), testing::ExitedWithCode(7), "");
    // Here nobody reads the request between the two signals, and the second one ends the process.
    EXPECT_EXIT(
        {
            process_CatchTerminate();
            raise(SIGINT);
            raise(SIGINT);
        },
        testing::KilledBySignal(SIGINT), "");
}

void AskByHangingUp(bool withNohup) {
    // nohup starts a program with SIGHUP ignored, which is what SIG_IGN stands in for. The second
    // call to process_CatchTerminate must not be misled by what the first has set.
    signal(SIGHUP, withNohup ? SIG_IGN : SIG_DFL);
    for (int time = 0; time < 2; ++time) process_CatchTerminate();   // as the program and its window do
    raise(SIGHUP);
    std::exit(process_TerminateAsked() ? 7 : 8);
}

TEST_F(Ending, SoIsTheEndOfTheTerminalButNotAfterNohup) {
    EXPECT_EXIT(AskByHangingUp(/*withNohup=*/false), testing::ExitedWithCode(7), "");
    EXPECT_EXIT(AskByHangingUp(/*withNohup=*/true), testing::ExitedWithCode(8), "");
}

// As SDL's copy for a message box does when the display ends.
void ExitInACopy() {
    // fork() copies just the thread that calls it. A copy that waited for the timer's thread at
    // its exit would wait for ever.
    timer_Start(1, [] {});
    // write() has no buffer, so the copy cannot inherit text that is not yet out, and the order on
    // stderr is the real one.
    std::atexit([] { (void)!write(STDERR_FILENO, "closed ", 7); });
    process_GuardFromCopies();
    pid_t copy = fork();
    if (copy == 0) {
        // Should the exit hang, the alarm kills the copy; WIFEXITED is then false and the result
        // 8.
        alarm(10);
        std::exit(0);
    }
    int status = 0;
    waitpid(copy, &status, 0);
    (void)!write(STDERR_FILENO, "waited ", 7);
    std::exit(WIFEXITED(status) ? 7 : 8);
}

TEST_F(Ending, ACopyThatExitsClosesNothingAndWaitsForNobody) {
    // The pattern covers all of stderr: "closed" comes once, from the parent, after it has waited.
    EXPECT_EXIT(ExitInACopy(), testing::ExitedWithCode(7), "^waited closed $");
}

TEST(Process, StartedProgramsGetTheirArgumentsAsTheyAre) {
    std::filesystem::remove("args.txt");
    // The second "sh" is $0 and the odd text is $1. The file is written under another name and
    // then moved, so that the loop below cannot find it half written.
    ASSERT_TRUE(process_Start({"sh", "-c", "printf %s \"$1\" >args.new; mv args.new args.txt", "sh", "a b;$HOME `x`"}));
    while (!std::filesystem::exists("args.txt")) std::this_thread::sleep_for(1ms);
    std::string text;
    std::getline(std::ifstream("args.txt"), text);
    EXPECT_EQ(text, "a b;$HOME `x`");
    // That the program is missing has to reach the caller as a plain failure.
    EXPECT_FALSE(process_Start({"no-such-program-anywhere"}));
    EXPECT_FALSE(process_OpenAddress("file:///etc/passwd"));
    EXPECT_FALSE(process_OpenAddress("--help"));
    EXPECT_EQ(process_ProgramName(), "test_platform");
    EXPECT_TRUE(std::filesystem::exists(process_ProgramFolder() + "/test_platform"));
}

// A file that is missing gives an empty string, in which no part is found.
std::string Dump() {
    std::ifstream file("SYSDUMP.TXT");
    return {std::istreambuf_iterator<char>(file), {}};
}

TEST_F(Ending, ACrashIsDumpedAndTheProcessStillDiesOfIt) {
    std::filesystem::remove("SYSDUMP.TXT");
    EXPECT_EXIT(
        {
            crash_Install("SYSDUMP.TXT", [] { return "state Game Loop"; });
            raise(SIGSEGV);
        },
        testing::KilledBySignal(SIGSEGV), "SYSDUMP.TXT");
    // The child wrote the dump in the folder that both processes share.
    std::string dump = Dump();
    for (const char* part :
         {"Fatal exception", "state Game Loop", "Registers", "Code:", "Stack:", "Calls:", "test_platform"})
        EXPECT_NE(dump.find(part), dump.npos) << part << " in\n" << dump;
}

TEST_F(Ending, GivingUpIsDumpedToo) {
    std::filesystem::remove("SYSDUMP.TXT");
    EXPECT_EXIT(
        {
            crash_Install("SYSDUMP.TXT");
            std::abort();
        },
        testing::KilledBySignal(SIGABRT), "SYSDUMP.TXT");
    EXPECT_NE(Dump().find("gave up"), std::string::npos);
}

TEST(Machine, MemoryCanBeAskedBeforeItIsRead) {
    size_t page = static_cast<size_t>(sysconf(_SC_PAGESIZE));
    auto* block = static_cast<char*>(page_Alloc(3 * page));
    ASSERT_TRUE(block);
    EXPECT_TRUE(page_IsReadable(block, 3 * page));
    // Leaves a hole between two readable pages; an allocation may be freed page by page.
    page_Free(block + page, page);
    EXPECT_TRUE(page_IsReadable(block, page));
    // Two bytes, of which the second lies in the hole.
    EXPECT_FALSE(page_IsReadable(block + page - 1, 2));
    // Both ends are readable here, so looking at the first and last byte is not enough.
    EXPECT_FALSE(page_IsReadable(block, 3 * page));
    EXPECT_FALSE(page_IsReadable(nullptr, 1));
    // Start plus length wraps round to 6, which must not pass for a small range.
    EXPECT_FALSE(page_IsReadable(reinterpret_cast<void*>(UINTPTR_MAX - 1), 8));
    page_Free(block, page);
    page_Free(block + 2 * page, page);
    EXPECT_EQ(page_Alloc(SIZE_MAX / 2), nullptr);
}

TEST(Machine, FactsAreInTheirBounds) {
    MemoryStatus memory = machine_Memory();
    EXPECT_GT(machine_PhysicalMB(), 16);
    EXPECT_LT(memory.physicalFree, memory.physical);
    EXPECT_LE(memory.physical, memory.pageFile);
    EXPECT_GE(machine_Cpu().count, 1);
    EXPECT_NE(machine_Random32(), machine_Random32());   // fails once in four thousand million runs
    uint64_t cycles = time_CycleCounter();
    uint32_t tick = time_TickMs();
    std::this_thread::sleep_for(20ms);
    // The difference is unsigned and so holds across a wrap of the counter.
    EXPECT_GE(time_TickMs() - tick, 19u);
    EXPECT_GT(time_CycleCounter(), cycles);
    setenv("TZ", "EST5EDT", 1);
    // EST5 is five hours behind UTC: 5 * 60 minutes, counted positive to the west. It is 300 in
    // summer, too, so daylight saving is left out.
    EXPECT_EQ(machine_TimeZoneBias(), 300);
    unsetenv("TZ");
}

}   // namespace
