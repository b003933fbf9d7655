// Facts about this machine, its memory, and random bytes that nobody can guess.
// The game itself does not call page_Free.
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>

struct MemoryStatus {   // bytes
    uint64_t physical, physicalFree;
    uint64_t pageFile, pageFileFree;   // physical memory and swap space together
    uint64_t address, addressFree;     // what this process can address
    int loadPercent;
};
MemoryStatus machine_Memory();
int machine_PhysicalMB();

struct CpuFacts {
    std::string vendor;   // "GenuineIntel", "AuthenticAMD" ...
    int count = 1;
    int type = 0, family = 0, model = 0, stepping = 0;
    bool mmx = false, amd3d = false, sse = false;
    int codeCacheKB = 0, dataCacheKB = 0, level2KB = 0;   // 0: unknown
};
CpuFacts machine_Cpu();

// The same at every start and nowhere else: what the system keeps for that, or else the host's name.
std::string machine_Id();

void machine_RandomBytes(void* out, size_t count);
uint32_t machine_Random32();

// In English, from the user's locale; empty when it names none.
std::string machine_CountryName();
std::string machine_LanguageName();
int machine_TimeZoneBias();   // minutes: UTC minus local standard time

// What was freed goes back to the system. The heap keeps its holes, so that a program which loads much again and again
// would grow. Takes some milliseconds.
void machine_ReturnFreeMemory();

void* page_Alloc(size_t size);   // zeroed, readable and writable; null when there is no space
void page_Free(void* block, size_t size);
bool page_IsReadable(const void* address, size_t size);
