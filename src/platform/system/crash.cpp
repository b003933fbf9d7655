/*
 * Reports fatal signals from memory that was set aside beforehand. crash_Install has to run first:
 * it fixes the report's path, loads early what the handler will need and gives the handler a stack
 * of its own. When a signal comes, OnSignal opens the file and the Write functions send their text
 * wherever crash.file points, first to the report and then to standard error. The registers
 * printed are those the system saved at the fault, not the handler's own.
 */
#include "platform/system/crash.h"
#include "platform/system/machine.h"
#include <algorithm>
#include <climits>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <execinfo.h>
#include <fcntl.h>
#include <iterator>
#include <ucontext.h>
#include <unistd.h>

// Everything below Write runs in a process whose memory may be damaged: no allocation, no locks, no streams.

static struct {
    char path[PATH_MAX];
    const char* (*note)() = nullptr;
    // Set once and not cleared: a different fault inside the handler skips the report and goes
    // straight to the default action.
    volatile std::sig_atomic_t running = 0;
    int file = -1;
    alignas(16) char stack[128 * 1024];   // a crash may come from a full stack
} crash;

static void Write(const char* text) { (void)!write(crash.file, text, std::strlen(text)); }

// Fills from the last digit backwards, so 0x2F with 4 digits gives "002F". The buffer holds 16
// digits and the closing zero; digits must not exceed 16.
static void WriteHex(uint64_t value, int digits) {
    char text[17];
    for (int i = digits - 1; i >= 0; --i, value >>= 4) text[i] = "0123456789ABCDEF"[value & 15];
    text[digits] = 0;
    Write(text);
}

// Prints count items of `each` bytes, a new row with its address every 32 bytes. Each item is
// probed before it is read, so the dump ends at the first unreadable one instead of faulting
// again. The sanitizer is off because a raw stack dump also crosses bytes it has marked as
// forbidden.
[[gnu::no_sanitize_address]] static void WriteBytes(const char* title, uint64_t address, int count, int each) {
    Write(title);
    for (int i = 0; i < count; ++i) {
        const char* at = reinterpret_cast<const char*>(address + static_cast<uint64_t>(i * each));
        if (!page_IsReadable(at, static_cast<size_t>(each))) break;
        if (i * each % 32 == 0) {
            Write("\n");
            WriteHex(address + static_cast<uint64_t>(i * each), 16);
            Write(": ");
        }
        uint64_t value = 0;
        // From the highest byte down, as a little-endian number is read: the bytes 78 56 34 12
        // print as 12345678.
        for (int b = each - 1; b >= 0; --b)
            value = value << 8 | static_cast<unsigned char>(static_cast<const volatile char*>(at)[b]);
        WriteHex(value, each * 2);
        Write(" ");
    }
    Write("\n\n");
}

static void WriteContext(const ucontext_t& context) {
#if defined(__x86_64__)
    static constexpr struct {
        const char* name;
        int index;
    } REGISTERS[] = {{"RAX ", REG_RAX}, {"RBX ", REG_RBX}, {"RCX ", REG_RCX}, {"RDX ", REG_RDX}, {"RSI ", REG_RSI},
                     {"RDI ", REG_RDI}, {"RBP ", REG_RBP}, {"RSP ", REG_RSP}, {"R8  ", REG_R8},  {"R9  ", REG_R9},
                     {"R10 ", REG_R10}, {"R11 ", REG_R11}, {"R12 ", REG_R12}, {"R13 ", REG_R13}, {"R14 ", REG_R14},
                     {"R15 ", REG_R15}, {"RIP ", REG_RIP}, {"EFL ", REG_EFL}};
    const greg_t* values = context.uc_mcontext.gregs;
    Write("Registers:\n");
    for (size_t i = 0; i < std::size(REGISTERS); ++i) {
        Write(REGISTERS[i].name);
        WriteHex(static_cast<uint64_t>(values[REGISTERS[i].index]), 16);
        Write(i % 3 == 2 ? "\n" : "  ");
    }
    // The 18 registers fill rows of three, so the last row has already ended and this line feed
    // leaves an empty line.
    WriteBytes("\nCode:", static_cast<uint64_t>(values[REG_RIP]), 32, 1);
    WriteBytes("Stack:", static_cast<uint64_t>(values[REG_RSP]), 64, 8);
#elif defined(__aarch64__)
    const auto& values = context.uc_mcontext;
    Write("Registers:\n");
    for (int i = 0; i < 31; ++i) {
        WriteHex(values.regs[i], 16);
        Write(i % 4 == 3 ? "\n" : "  ");
    }
    // 31 registers in rows of four leave the last row open: one line feed ends it, the second
    // makes the empty line.
    WriteBytes("\n\nCode:", values.pc, 8, 4);
    WriteBytes("Stack:", values.sp, 64, 8);
#else
    (void)context;
#endif
}

static void OnSignal(int number, siginfo_t* info, void* context) {
    if (!crash.running) {
        crash.running = 1;
        crash.file = open(crash.path, O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0644);
        Write("Fatal exception: ");
        Write(number == SIGSEGV  ? "memory that is not there"
              : number == SIGBUS ? "memory that cannot be read"
              : number == SIGFPE ? "arithmetic"
              : number == SIGILL ? "not an instruction"
                                 : "the program gave up");
        Write("\nAddress: ");
        // An abort has no faulting address; si_addr would show other data of the signal.
        WriteHex(number == SIGABRT ? 0 : reinterpret_cast<uint64_t>(info->si_addr), 16);
        Write("\n");
        // Runs after the cause and the address are written, so a fault in the note cannot lose
        // them.
        if (crash.note) Write(crash.note());
        Write("\n");
        WriteContext(*static_cast<const ucontext_t*>(context));
        Write("Calls:\n");
        void* calls[64];
        // This variant writes straight to the file; backtrace_symbols would allocate its result.
        backtrace_symbols_fd(calls, backtrace(calls, 64), crash.file);
        close(crash.file);
        crash.file = STDERR_FILENO;
        Write("The program crashed; where and how stands in ");
        Write(crash.path);
        Write("\n");
    }
    // Without this the raised signal would enter this handler again.
    signal(number, SIG_DFL);
    raise(number);   // arrives when this handler returns, and ends the process as the fault would have
}

void crash_Install(const char* where, const char* (*note)()) {
    char folder[PATH_MAX];
    if (!getcwd(folder, sizeof folder)) return;
    // The full path is built now, so a later change of folder does not move the report. At most
    // PATH_MAX - 210 characters of folder, a slash, 200 of `where` and the closing zero always
    // fit.
    std::snprintf(crash.path, sizeof crash.path, "%.*s/%.200s", PATH_MAX - 210, folder, where);
    crash.note = note;
    void* call;
    backtrace(&call, 1);   // loads what it needs while that is still possible
    // The first call creates the probe file and asks for the page size, so the handler finds both
    // ready.
    page_IsReadable(&call, 1);
    stack_t stack{};
    stack.ss_sp = crash.stack;
    stack.ss_size = sizeof crash.stack;
    sigaltstack(&stack, nullptr);
    struct sigaction action {};
    action.sa_sigaction = OnSignal;
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (int number : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT}) sigaction(number, &action, nullptr);
}
