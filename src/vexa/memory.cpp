#include "vexa/memory.h"
#include "core/text/format.h"
#include "platform/system/machine.h"
#include "platform/system/timer.h"
#include "vexa/files/file.h"
#include "vexa/keys.h"
#include <algorithm>
#include <cstdlib>
#include <cstring>

// | VexaMemBlock | gap | front guard | data | back guard | tag, NUL |
// The gap keeps the data aligned. A pool is blocks from end to end, so the next one begins behind the payload; the
// C heap's blocks are a list.
struct VexaMemBlock {
    VexaLibContext* owner;
    VexaMemBlock *previous, *next;   // on the C heap only
    uint32_t payload;                // bytes behind this head
    uint32_t size;                   // of the data
    int32_t serial;                  // 0: a free block of a pool
    uint32_t id;
    uint32_t tick;   // when it was made
    uint32_t inPool;
};
static_assert(sizeof(VexaMemBlock) == 48);

static constexpr uint32_t GUARD = 0xDEADBEEF;
static constexpr uint32_t FRONT = 16;           // gap and front guard
static constexpr uint32_t POOL_RESERVE = 100;   // of a pool's size, never handed out
static constexpr uint32_t SMALLEST_POOL = 109;
static constexpr uint32_t SMALLEST_REST = 56;   // a free rest that is smaller stays with its block

static uint8_t* DataOf(VexaMemBlock* block) { return reinterpret_cast<uint8_t*>(block + 1) + FRONT; }
static VexaMemBlock* BlockOf(const void* data) {
    return reinterpret_cast<VexaMemBlock*>(static_cast<uint8_t*>(const_cast<void*>(data)) - FRONT) - 1;
}
static VexaMemBlock* Behind(VexaMemBlock* block) {
    return reinterpret_cast<VexaMemBlock*>(reinterpret_cast<uint8_t*>(block + 1) + block->payload);
}
static bool GuardHolds(const uint8_t* at) { return std::memcmp(at, &GUARD, sizeof GUARD) == 0; }
static bool FrontHolds(VexaMemBlock* block) { return GuardHolds(DataOf(block) - sizeof GUARD); }
static bool BackHolds(VexaMemBlock* block) { return GuardHolds(DataOf(block) + block->size); }
static const char* TagOf(VexaMemBlock* block) {
    return reinterpret_cast<char*>(DataOf(block) + block->size + sizeof GUARD);
}
static VexaMutex* MutexOf(VexaLibContext* context) {
    return context && context->flags & VexaLibContext::LOCKED ? &context->mutex : nullptr;
}

static int32_t NextSerial(VexaLibContext* context) {
    return context->serial = context->serial == -1 ? 1 : context->serial + 1;
}

// ---- Pools ----

static VexaMemBlock* First(const VexaMemPool& pool) { return reinterpret_cast<VexaMemBlock*>(pool.start); }
static bool IsEnd(const VexaMemPool& pool, VexaMemBlock* block) {
    return reinterpret_cast<uint8_t*>(block) + POOL_RESERVE > pool.start + pool.size;
}

static VexaMemBlock* TakeFrom(const VexaMemPool& pool, uint32_t payload) {
    for (VexaMemBlock* block = First(pool); !IsEnd(pool, block); block = Behind(block)) {
        if (block->serial != 0 || block->payload < payload) continue;
        if (block->payload > payload + SMALLEST_REST) {
            uint32_t rest = block->payload - payload - static_cast<uint32_t>(sizeof(VexaMemBlock));
            block->payload = payload;
            *Behind(block) = {.owner = block->owner, .payload = rest, .inPool = 1};
        }
        return block;
    }
    return nullptr;
}

uint8_t* VexaLibContext::AddPool(uint32_t size) {
    VexaLock lock(MutexOf(this));
    size = std::max(size, SMALLEST_POOL);
    auto* start = static_cast<uint8_t*>(page_Alloc(size));
    if (!start) return nullptr;
    pools.push_back({start, size});
    *First(pools.back()) = {.owner = this, .payload = (size - POOL_RESERVE) & ~15u, .inPool = 1};
    return start;
}

static VexaMemBlock* TakeFromPools(VexaLibContext* context, uint32_t payload) {
    if (context->poolSize < payload + POOL_RESERVE) return nullptr;
    for (const VexaMemPool& pool : context->pools)
        if (VexaMemBlock* block = TakeFrom(pool, payload)) return block;
    bool more = context->poolLimit == 0 || context->pools.size() < static_cast<size_t>(context->poolLimit);
    return more && context->AddPool(context->poolSize) ? TakeFrom(context->pools.back(), payload) : nullptr;
}

// Free neighbours become one.
static void ReturnToPool(VexaMemBlock* freed) {
    freed->serial = 0;
    auto& pools = freed->owner->pools;
    auto pool =
        std::find_if(pools.begin(), pools.end(), [at = reinterpret_cast<uint8_t*>(freed)](const VexaMemPool& p) {
            return at >= p.start && at < p.start + p.size;
        });
    if (pool == pools.end()) return;
    for (VexaMemBlock* block = First(*pool); !IsEnd(*pool, block); block = Behind(block))
        while (block->serial == 0 && !IsEnd(*pool, Behind(block)) && Behind(block)->serial == 0)
            block->payload += Behind(block)->payload + static_cast<uint32_t>(sizeof(VexaMemBlock));
}

// ---- The C heap ----

static VexaMemBlock* TakeFromHeap(VexaLibContext* context, uint32_t payload) {
    auto* block = static_cast<VexaMemBlock*>(std::malloc(sizeof(VexaMemBlock) + payload));
    if (!block) return nullptr;
    *block = {.owner = context, .payload = payload};
    if (!context) return block;
    block->previous = context->newest;
    (context->newest ? context->newest->next : context->oldest) = block;
    context->newest = block;
    ++context->heapBlocks;
    return block;
}

static void ReturnToHeap(VexaMemBlock* block) {
    if (VexaLibContext* context = block->owner) {
        (block->previous ? block->previous->next : context->oldest) = block->next;
        (block->next ? block->next->previous : context->newest) = block->previous;
        --context->heapBlocks;
    }
    std::free(block);
}

// ---- Blocks ----

static void Count(VexaMemBlock* block, int sign) {
    VexaLibContext* context = block->owner;
    context->bytesInUse += sign * int64_t{block->size};
    context->peakBytes = std::max(context->peakBytes, context->bytesInUse);
    if (context->flags & VexaLibContext::METRICS && context->metrics)
        context->metrics->Add(TagOf(block), sign, sign * static_cast<int>(block->size));
}

void* VexaMem::Alloc(VexaLibContext* context, int size, int flags, VexaText tag) {
    auto bytes = static_cast<uint32_t>(std::max(size, 0));
    uint64_t payload = (uint64_t{bytes} + FRONT + sizeof GUARD + tag.size() + 1 + 15) & ~uint64_t{15};
    if (payload > INT32_MAX) return nullptr;
    VexaLock lock(MutexOf(context));
    uint32_t started = time_TickMs();
    if (context && context->forcePools) flags |= POOLS_FIRST;
    VexaMemBlock* block = context && flags & (POOLS_FIRST | POOLS_ONLY)
                              ? TakeFromPools(context, static_cast<uint32_t>(payload))
                              : nullptr;
    if (!block && !(flags & POOLS_ONLY)) block = TakeFromHeap(context, static_cast<uint32_t>(payload));
    if (!block) return nullptr;

    block->size = bytes;
    block->id = 0;
    block->tick = started;
    uint8_t* data = DataOf(block);
    std::memcpy(data - sizeof GUARD, &GUARD, sizeof GUARD);
    std::memcpy(data + bytes, &GUARD, sizeof GUARD);
    VexaStr::CopyN(reinterpret_cast<char*>(data + bytes + sizeof GUARD), tag, tag.size() + 1);
    if (context) {
        block->serial = NextSerial(context);
        Count(block, 1);
        context->longestAllocation = std::max(context->longestAllocation, time_TickMs() - started);
    }
    if (flags & ZEROED) std::memset(data, 0, bytes);
    return data;
}

static std::string Line(VexaMemBlock* block) {
    return text_Format("#%4d: $%8.8zx %8u bytes [%3uK], id=%u, \"%s\" ", block->serial,
                       reinterpret_cast<uintptr_t>(DataOf(block)), block->size, (block->size + 1023) / 1024, block->id,
                       TagOf(block));
}

static void ReportDamage(VexaMemBlock* block) {
    VexaLibContext* context = block->owner;
    bool under = !FrontHolds(block);
    if (!(context->flags & VexaLibContext::REPORTS) || context->reportFile.empty() || context->reporting ||
        (!under && BackHolds(block)))
        return;
    context->reporting = true;
    uint8_t* data = DataOf(block);
    VexaFile::AppendLine(context->reportFile,
                         VexaTime::NowText() + " " + Line(block) +
                             text_Format("MEMORY BUFFER %sRUN!!! (at $%8.8zx!!!)", under ? "UNDER" : "OVER",
                                         reinterpret_cast<uintptr_t>(under ? data : data + block->size)));
    size_t most = block->payload - FRONT;
    VexaFile::AppendHexDump(context->reportFile, "    ", {data, std::min<size_t>(block->size + 8, most)}, 0, 32,
                            /*characters=*/true);
    context->reporting = false;
}

void VexaMem::Free(void* data) {
    if (!data) return;
    VexaMemBlock* block = BlockOf(data);
    VexaLock lock(MutexOf(block->owner));
    if (block->inPool && block->serial == 0) return;   // it is free already
    if (block->owner) {
        ReportDamage(block);
        Count(block, -1);
    }
    block->inPool ? ReturnToPool(block) : ReturnToHeap(block);
}

int VexaMem::Resize(void** data, int size) {
    if (!*data || size < 0) return -1;
    VexaMemBlock* old = BlockOf(*data);
    if (old->size == static_cast<uint32_t>(size)) return 0;
    void* fresh = Alloc(old->owner, size, ZEROED, TagOf(old));
    if (!fresh) return -1;
    std::memcpy(fresh, *data, std::min(old->size, static_cast<uint32_t>(size)));
    Free(std::exchange(*data, fresh));
    return 0;
}

int VexaMem::ReplaceString(VexaLibContext* context, char** text, VexaText tag, VexaText replacement) {
    if (*text && !replacement.Missing() && std::strlen(*text) == replacement.size()) {
        VexaStr::CopyN(*text, replacement, replacement.size() + 1);
        return 0;
    }
    char* fresh = nullptr;
    if (!replacement.Missing()) {
        fresh = static_cast<char*>(Alloc(context, static_cast<int>(replacement.size()) + 1, 0, tag));
        if (!fresh) return -1;
        VexaStr::CopyN(fresh, replacement, replacement.size() + 1);
    }
    Free(std::exchange(*text, fresh));
    return 0;
}

uint32_t VexaMem::GetId(const void* data) { return data ? BlockOf(data)->id : 0; }
void VexaMem::SetId(void* data, uint32_t id) {
    if (data) BlockOf(data)->id = id;
}
bool VexaMem::HasUnderrun(const void* data) { return data && !FrontHolds(BlockOf(data)); }
bool VexaMem::HasOverrun(const void* data) { return data && !BackHolds(BlockOf(data)); }

// ---- Contexts ----

void VexaLibContext::RemovePool(const uint8_t* start) {
    VexaLock lock(MutexOf(this));
    auto pool = std::ranges::find(pools, start, &VexaMemPool::start);
    if (pool == pools.end()) return;
    for (VexaMemBlock* block = First(*pool); !IsEnd(*pool, block); block = Behind(block))
        if (block->serial != 0) Count(block, -1);
    page_Free(pool->start, pool->size);
    pools.erase(pool);
}

void VexaLibContext::FreeAll() {
    VexaLock lock(MutexOf(this));
    while (!pools.empty()) RemovePool(pools.back().start);
    while (newest) VexaMem::Free(DataOf(newest));
}

int32_t VexaLibContext::NextId() {
    VexaLock lock(MutexOf(this));
    return ++lastId;
}

int VexaLibContext::CheckAll(std::string* problem) {
    VexaLock lock(MutexOf(this));
    std::string tag = "-none-";
    // A link that was written over leads anywhere: look whether memory is there before following it.
    auto check = [&tag](VexaMemBlock* block) {
        if (!page_IsReadable(block, sizeof *block) || !page_IsReadable(block, sizeof *block + block->payload))
            return -1;
        if (block->payload < FRONT || block->size > block->payload - FRONT) return -1;
        tag = std::string_view(
            TagOf(block),
            strnlen(TagOf(block), block->payload - FRONT - std::min(block->size + 4, block->payload - FRONT)));
        return !FrontHolds(block) ? -2 : !BackHolds(block) ? -3 : 0;
    };
    int result = 0;
    for (VexaMemBlock* block = oldest; block; block = block->next) {
        result = check(block);
        if (result != 0) break;   // its link cannot be read, or not be believed
    }
    for (const VexaMemPool& pool : pools)
        for (VexaMemBlock* block = First(pool); result == 0 && !IsEnd(pool, block); block = Behind(block)) {
            if (block->serial != 0) result = check(block);
            if (result != 0) break;
        }

    static constexpr const char* KINDS[] = {"BUFFERSCANCRASH", "BUFFERUNDERRUN", "BUFFEROVERRUN"};
    if (problem)
        *problem =
            result == 0 ? "" : text_Format("VexaMem buffer problem!!!! %s [%s]", KINDS[-result - 1], tag.c_str());
    return result;
}

int VexaLibContext::DumpStats(VexaText path) {
    VexaLock lock(MutexOf(this));
    std::string text = VexaTime::NowText() + " \"" + std::string(path) + "\" - " + name + "\r\n\r\n";
    text += text_Format("Number of memory blocks currently allocated : %d\r\n", heapBlocks);
    text += text_Format("Number of memory blocks allocated in total  : %d\r\n", serial);
    text += text_Format("Number of bytes currently allocated         : %lld bytes / %lld bytes max\r\n",
                        static_cast<long long>(bytesInUse), static_cast<long long>(peakBytes));
    text += text_Format("Last ID Number                              : %d\r\n", lastId);
    if (oldest) text += "\r\n";
    for (VexaMemBlock* block = oldest; block; block = block->next)
        text += Line(block) +
                (!FrontHolds(block)  ? "MEMORY UNDERRUN!!!"
                 : !BackHolds(block) ? "MEMORY OVERRUN!!!"
                                     : "") +
                "\r\n";
    return path.empty() ? -1 : VexaFile::WriteAll(path, text);
}

int VexaLib::Init(VexaText banner) { return VexaStr::Equal(banner, VEXA_BANNER) ? 0 : -1; }

// Never ended: workers and static records may free to it until the process is gone.
VexaLibContext* VexaLib::Global() {
    static auto* context = new VexaLibContext("VexaMemManagerGlobal", VexaLibContext::LOCKED);
    return context;
}
