/*
 * Finds the processor's clock rate by counting cycles against the steady clock, and writes the
 * processor and memory lines of the report. The rate is measured once and kept, so the report, the
 * adapter record and the frequency query all agree.
 */
#include "gfx/ghw/machine/cpu.h"
#include "core/text/format.h"
#include "gfx/ghw/device/records.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include <chrono>

// Counts the processor's cycles for five milliseconds, which the clock's nanoseconds make exact enough: each start
// waits for it. A measurement during which another program ran is repeated.
static int MeasureMHz() {
    using Clock = std::chrono::steady_clock;
    // GRACE is how far the last look at the clock may overshoot the window before the attempt
    // counts as disturbed. After ten such attempts the last figure stands.
    constexpr std::chrono::microseconds WINDOW{5'000}, GRACE{28};
    double mhz = 0;
    for (int attempt = 0; attempt < 10; ++attempt) {
        uint64_t cycles = time_CycleCounter();
        auto start = Clock::now(), end = start;
        while (end - start < WINDOW) end = Clock::now();
        cycles = time_CycleCounter() - cycles;
        // Cycles per microsecond are megahertz: 15,000,000 cycles in 5,000 microseconds give 3000.
        mhz = static_cast<double>(cycles) / std::chrono::duration<double, std::micro>(end - start).count();
        if (end - start - WINDOW < GRACE) break;
    }
    // Drops the fraction and adds one: 2999.6 becomes 3000, but exactly 3000 becomes 3001.
    return static_cast<int>(mhz) + 1;
}

static int MHz() {
    // The first caller pays for the measurement, later ones get the kept value.
    static const int mhz = MeasureMHz();
    return mhz;
}

// Widened before multiplying, since 3000 x 1,000,000 does not fit in 32 bits.
int64_t Ghw::GetCpuMHz() { return int64_t{MHz()} * 1'000'000; }

bool Ghw::HasModernCpu() {
#ifdef __x86_64__
    return __builtin_cpu_supports("avx2");
#else
    return true;
#endif
}

std::string Ghw::ReportCpu() {
    const CpuFacts cpu = machine_Cpu();
    const MemoryStatus memory = machine_Memory();
    bool amd = cpu.vendor == "AuthenticAMD";
    auto mb = [](uint64_t bytes) { return static_cast<int>(bytes >> 20); };
    device.info.cpuVendor = amd;
    device.info.cpuMHz = MHz();
    device.info.memoryMB = mb(memory.physical);

    std::string text =
        text_Format("CPU class: %s ~%iMhz (%i)  with:%s%s%s\n", cpu.vendor.c_str(), MHz(), cpu.count,
                    cpu.mmx ? " MMX" : " -", amd && cpu.amd3d ? " 3DNOW" : " -", cpu.sse ? " SIMD" : " -");
    text += text_Format("           %i/%i/%i/%i\n", cpu.type, cpu.family, cpu.model, cpu.stepping);
    // One known size is enough to print all three, the unknown ones as 0.
    if (cpu.codeCacheKB || cpu.dataCacheKB || cpu.level2KB)
        text += text_Format("           L1 chip cache: %iK/%iK (code/data)\n           L2 chip cache: %iK\n",
                            cpu.codeCacheKB, cpu.dataCacheKB, cpu.level2KB);
    else
        text += "           chip cache: unknown\n";
    text +=
        text_Format("Memory:    Physical:  %4iMb  (%iMb available)\n", mb(memory.physical), mb(memory.physicalFree));
    text +=
        text_Format("           Page File: %4iMb  (%iMb available)\n", mb(memory.pageFile), mb(memory.pageFileFree));
    return text;
}
