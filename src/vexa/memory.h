// The library's memory. Its records come from a context, each with a tag that names it, a serial number and a guard
// word at either end; the context counts what is in use and says where a guard was written over. Start-up calls
// VexaLib::Init once; one global context serves the whole program, worker threads included.
// The game itself does not call RemovePool, FreeAll, NextId, CheckAll, DumpStats, Resize, ReplaceString, GetId, SetId,
// HasUnderrun and HasOverrun.
#pragma once
#include "vexa/data/samplers.h"
#include "vexa/system/mutex.h"
#include "vexa/text/str.h"
#include <new>
#include <utility>
#include <vector>

struct VexaMemBlock;

// One region of pages, tiled with blocks. A pool stays when it is empty.
struct VexaMemPool {
    uint8_t* start;
    uint32_t size;
};

struct VexaLibContext {
    enum Flags {
        LOCKED = 1,    // every operation takes the mutex
        METRICS = 2,   // each tag is counted
        REPORTS = 4,   // damaged guards go to the report file
    };

    // A pool smaller than its smallest block means no pools: everything comes from the C heap.
    explicit VexaLibContext(VexaText contextName = {}, int contextFlags = 0, uint32_t sizeOfPools = 0,
                            int mostPools = 0, VexaMetricManager* metricManager = nullptr)
        : name(contextName), flags(contextFlags), poolSize(sizeOfPools), poolLimit(mostPools), metrics(metricManager) {}
    ~VexaLibContext() { FreeAll(); }
    VexaLibContext(const VexaLibContext&) = delete;
    VexaLibContext& operator=(const VexaLibContext&) = delete;

    uint8_t* AddPool(uint32_t size);         // its start, or null
    void RemovePool(const uint8_t* start);   // its blocks go with it
    void FreeAll();
    int32_t NextId();
    int CheckAll(std::string* problem = nullptr);   // 0, -1 not readable, -2 front guard damaged, -3 back guard
    int DumpStats(VexaText path);                   // every heap block, oldest first; 0 or -1

    std::string name, reportFile;
    int flags;
    uint32_t poolSize;
    int poolLimit;   // 0: none
    bool forcePools = false;
    VexaMetricManager* metrics;

    // Counted by VexaMem.
    int32_t serial = 0;   // of the last block, and how many there were
    int32_t lastId = 0;
    int64_t bytesInUse = 0, peakBytes = 0;
    uint32_t longestAllocation = 0;   // milliseconds
    int heapBlocks = 0;
    VexaMemBlock *oldest = nullptr, *newest = nullptr;   // on the C heap
    std::vector<VexaMemPool> pools;
    VexaMutex mutex;
    bool reporting = false;   // a damaged block that is met while one is reported is not reported too
};

namespace VexaLib {

int Init(VexaText banner);   // VEXA_BANNER, or -1: the caller was built against another library
VexaLibContext* Global();

}   // namespace VexaLib

namespace VexaMem {

enum Flags { ZEROED = 1, POOLS_FIRST = 2, POOLS_ONLY = 4 };

// Aligned to 16. Null: no memory. Without a context nothing is counted.
void* Alloc(VexaLibContext* context, int size, int flags, VexaText tag);
void Free(void* data);
int Resize(void** data, int size);   // keeps what fits, the rest is zero; 0 or -1
int ReplaceString(VexaLibContext* context, char** text, VexaText tag, VexaText replacement);   // a missing one frees it
uint32_t GetId(const void* data);
void SetId(void* data, uint32_t id);
bool HasUnderrun(const void* data);
bool HasOverrun(const void* data);

}   // namespace VexaMem

// Makes and ends a record of the library; null when there is no memory.
template <typename T, typename... Arguments>
T* VexaNew(VexaLibContext* context, VexaText tag, Arguments&&... arguments) {
    void* block = VexaMem::Alloc(context, sizeof(T), 0, tag);
    return block ? new (block) T(std::forward<Arguments>(arguments)...) : nullptr;
}

// The owner's pointer is good until the end: callbacks on the way may look at it.
template <typename T> void VexaDelete(T** record) {
    T* old = *record;
    if (!old) return;
    old->~T();
    VexaMem::Free(old);
    *record = nullptr;
}
