/*
 * Asks the system for facts about memory, processor, locale and host, and wraps its calls for
 * random bytes and whole pages. Facts are read afresh at each call, and most that cannot be had
 * come back as zero or empty text. Random bytes are the exception: failure there ends the process.
 * page_IsReadable alone keeps something between calls, a small file in memory and the page size,
 * which the crash handler relies on.
 */
#include "platform/system/machine.h"
#include <algorithm>
#include <cerrno>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <langinfo.h>
#include <malloc.h>
#include <sys/mman.h>
#include <sys/random.h>
#include <sys/syscall.h>
#include <unistd.h>
#if defined(__x86_64__) || defined(__i386__)
#include <cpuid.h>
#endif

// A line "Name:   123 kB" of one of the system's tables, in bytes.
static uint64_t ReadProcBytes(const char* table, const char* name) {
    uint64_t amount = 0;
    if (std::FILE* file = std::fopen(table, "re")) {
        char line[256];
        size_t length = std::strlen(name);
        // The colon keeps a name from matching a longer one that starts the same. "MemTotal:  2048
        // kB" gives 2048 * 1024 = 2097152; a missing table or line leaves 0.
        while (!amount && std::fgets(line, sizeof line, file))
            if (std::strncmp(line, name, length) == 0 && line[length] == ':')
                amount = std::strtoull(line + length + 1, nullptr, 10) * 1024;
        std::fclose(file);
    }
    return amount;
}

MemoryStatus machine_Memory() {
    static constexpr const char* TABLE = "/proc/meminfo";
    MemoryStatus status{};
    status.physical = ReadProcBytes(TABLE, "MemTotal");
    status.physicalFree = ReadProcBytes(TABLE, "MemAvailable");
    status.pageFile = status.physical + ReadProcBytes(TABLE, "SwapTotal");
    status.pageFileFree = status.physicalFree + ReadProcBytes(TABLE, "SwapFree");
    // 3 GiB for a 32-bit process, 128 TiB for a 64-bit one: fixed figures, not measured.
    status.address = sizeof(void*) == 4 ? 3ull << 30 : 1ull << 47;
    // The smaller of the two is subtracted, so the unsigned result cannot wrap below zero.
    status.addressFree = status.address - std::min(status.address, ReadProcBytes("/proc/self/status", "VmSize"));
    // With 8 GiB in all and 2 GiB free this is 100 - 25 = 75. An unreadable table gives physical 0
    // and must not be divided by.
    if (status.physical) status.loadPercent = static_cast<int>(100 - status.physicalFree * 100 / status.physical);
    return status;
}

int machine_PhysicalMB() { return static_cast<int>(machine_Memory().physical >> 20); }

CpuFacts machine_Cpu() {
    CpuFacts facts;
    // sysconf answers -1 for what it does not know, which becomes 0 here.
    auto cacheKB = [](int name) { return static_cast<int>(std::max(0L, sysconf(name)) / 1024); };
    facts.count = static_cast<int>(std::max(1L, sysconf(_SC_NPROCESSORS_ONLN)));
    facts.codeCacheKB = cacheKB(_SC_LEVEL1_ICACHE_SIZE);
    facts.dataCacheKB = cacheKB(_SC_LEVEL1_DCACHE_SIZE);
    facts.level2KB = cacheKB(_SC_LEVEL2_CACHE_SIZE);
#if defined(__x86_64__) || defined(__i386__)
    unsigned a, b, c, d;
    // __get_cpuid returns 0 for a leaf the processor lacks; the defaults then stay.
    if (__get_cpuid(0, &a, &b, &c, &d)) {
        // The vendor's twelve letters lie in the order b, d, c and have no closing zero, hence the
        // explicit length.
        unsigned name[3] = {b, d, c};
        facts.vendor.assign(reinterpret_cast<const char*>(name), sizeof name);
    }
    if (__get_cpuid(1, &a, &b, &c, &d)) {
        facts.stepping = a & 15;
        facts.model = a >> 4 & 15;
        facts.family = a >> 8 & 15;
        facts.type = a >> 12 & 3;
        // Must come before the family is extended, since it tests the base family. For a = 0x906EA
        // the model is 0xE + (9 << 4) = 0x9E, family 6, stepping 10.
        if (facts.family == 6 || facts.family == 15) facts.model += static_cast<int>(a >> 16 & 15) << 4;
        if (facts.family == 15) facts.family += static_cast<int>(a >> 20 & 255);
        facts.mmx = d >> 23 & 1;
        facts.sse = d >> 25 & 1;
    }
    if (__get_cpuid(0x80000001, &a, &b, &c, &d)) facts.amd3d = d >> 31 & 1;
#endif
    return facts;
}

void machine_RandomBytes(void* out, size_t count) {
    for (auto* at = static_cast<unsigned char*>(out); count > 0;) {
        ssize_t got = getrandom(at, count, 0);
        if (got < 0 && errno != EINTR) std::abort();   // keys that could be guessed must not go out
        // Interrupted by a signal: ask again for the same bytes. A short answer moves on and the
        // loop fetches the rest.
        if (got <= 0) continue;
        at += got;
        count -= static_cast<size_t>(got);
    }
}

uint32_t machine_Random32() {
    uint32_t value;
    machine_RandomBytes(&value, sizeof value);
    return value;
}

static std::string LocaleFact(nl_item item) {
    std::string fact;
    if (locale_t user = newlocale(LC_ALL_MASK, "", nullptr)) {
        // The text belongs to the locale, so it is copied before freelocale. The process's own
        // locale stays as it is.
        fact = nl_langinfo_l(item, user);
        freelocale(user);
    }
    return fact;
}

std::string machine_CountryName() { return LocaleFact(_NL_IDENTIFICATION_TERRITORY); }
std::string machine_LanguageName() { return LocaleFact(_NL_IDENTIFICATION_LANGUAGE); }

int machine_TimeZoneBias() {
    tzset();
    // `timezone` holds seconds west of UTC without summer time: one hour east is -3600, so -60.
    return static_cast<int>(timezone / 60);
}

std::string machine_Id() {
    char id[256] = "";
    if (std::FILE* file = std::fopen("/etc/machine-id", "re")) {
        if (!std::fgets(id, sizeof id, file)) id[0] = '\0';
        std::fclose(file);
    }
    // One byte less than the buffer, so a name cut short still ends in a zero.
    if (!id[0]) gethostname(id, sizeof id - 1);
    return id;
}

void* page_Alloc(size_t size) {
    void* block = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    return block == MAP_FAILED ? nullptr : block;
}

// size must be the one given to page_Alloc, as the block does not record it.
void page_Free(void* block, size_t size) {
    if (block) munmap(block, size);
}

void machine_ReturnFreeMemory() {
#ifdef __GLIBC__
    malloc_trim(0);
#endif
}

// The system copies a byte of every page into a file in memory and says whether it could. The direct call keeps
// the sanitizers from looking at that byte first.
bool page_IsReadable(const void* address, size_t size) {
    static const int probe = memfd_create("readable", MFD_CLOEXEC);
    static const uintptr_t page = static_cast<uintptr_t>(sysconf(_SC_PAGESIZE));
    auto first = reinterpret_cast<uintptr_t>(address);
    // An empty range counts as readable; one that runs past the end of the address space does not.
    if (size == 0 || first + size < first) return size == 0;
    // One byte per page is enough. With pages of 4096, address 4090 and size 10 probe 4090 and
    // 4096, then stop at 8192.
    for (uintptr_t at = first; at < first + size; at = (at / page + 1) * page) {
        if (syscall(SYS_pwrite64, probe, at, 1, 0) != 1) return false;
        // After the last page the next step would wrap to address 0 and go on from there.
        if (at / page == UINTPTR_MAX / page) break;
    }
    return true;
}
