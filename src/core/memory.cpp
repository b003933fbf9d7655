/*
 * Serves tagged blocks from byte-counted heaps. A header before the caller's bytes names the heap
 * and links the block into its list, which is how freeing, resizing and reporting work from the
 * pointer alone. Allocation checks the limit, then links the new block; release unlinks it before
 * the storage goes back. One lock guards lists and counters, and the helpers that touch them
 * expect the caller to hold it.
 */
#include "core/memory.h"
#include "core/log/log.h"
#include "core/text/format.h"
#include "platform/desktop/window.h"
#include "platform/files/diskfile.h"
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>

// Stands before every block. The heaps count bytes and leave the placing to the standard allocator, so that the
// sanitizers see each block's bounds.
struct alignas(16) MemBlock {
    // Set at allocation and kept for life, so a block returns to its own heap whichever one is
    // selected by then.
    MemHeap* heap;
    MemBlock *previous, *next;
    // The caller's bytes; the header is not counted against the limit.
    size_t size;
    int group;
    char tag[28];   // a copy: callers pass texts that may go away
};

struct MemHeap {
    size_t limit = 0;   // bytes; 0: none
    size_t used = 0;
    int group = -1;   // of blocks that name none
    MemBlock* newest = nullptr;
};

static struct {
    // Recursive, because logging runs under the lock and may come back here for memory on the same
    // thread.
    std::recursive_mutex lock;
    MemHeap main, temp;
    MemHeap* current = &main;
    MemHeap* remembered = &main;
} memory;

// Valid just for pointers handed out by Allocate or mem_Realloc.
static MemBlock* Head(void* block) { return static_cast<MemBlock*>(block) - 1; }

// Reads heap and size, so both must be set before.
static void Link(MemBlock* block) {
    MemHeap* heap = block->heap;
    block->previous = nullptr;
    block->next = heap->newest;
    if (heap->newest) heap->newest->previous = block;
    heap->newest = block;
    heap->used += block->size;
}

static void Unlink(MemBlock* block) {
    MemHeap* heap = block->heap;
    (block->previous ? block->previous->next : heap->newest) = block->next;
    if (block->next) block->next->previous = block->previous;
    heap->used -= block->size;
}

// The first test keeps header plus size from overflowing. given is what a block being resized
// already holds: with a limit of 100, 90 used and 40 given, up to 50 bytes fit. The minimum stops
// the subtraction from wrapping when more is used than the limit allows.
static bool Fits(const MemHeap* heap, size_t size, size_t given) {
    if (size > SIZE_MAX - sizeof(MemBlock)) return false;
    return heap->limit == 0 || size <= heap->limit - std::min(heap->limit, heap->used - given);
}

static void SetTag(MemBlock* block, const char* tag) {
    // Longer tags are cut to 27 characters; null becomes an empty tag.
    std::snprintf(block->tag, sizeof block->tag, "%s", tag ? tag : "");
}

// Callers go on without what they asked for, so the log must say why something is missing. An owned heap is its
// owner's business.
static void ReportFull(const MemHeap* heap, size_t size, const char* tag) {
    const char* name = heap == &memory.main ? "main" : heap == &memory.temp ? "temporary" : nullptr;
    if (name)
        log_Problem("The %s heap of %zu bytes has no space for %zu more: %s", name, heap->limit, size, tag ? tag : "");
}

static void* Allocate(MemHeap* heap, size_t size, const char* tag, int group) {
    std::lock_guard guard(memory.lock);
    if (!heap || !Fits(heap, size, 0)) {
        if (heap) ReportFull(heap, size, tag);
        return nullptr;
    }
    // The header makes even a request for 0 bytes a real block with its own address.
    auto* block = static_cast<MemBlock*>(std::malloc(sizeof(MemBlock) + size));
    if (!block) return nullptr;
    block->heap = heap;
    block->size = size;
    block->group = group;
    SetTag(block, tag);
    Link(block);
    return block + 1;
}

static void FreeAll(MemHeap* heap) {
    // Unlink moves newest on, which is what ends the loop.
    while (MemBlock* block = heap->newest) {
        Unlink(block);
        std::free(block);
    }
}

// Sets the limits and leaves existing blocks alone.
void mem_Init(size_t mainSize, size_t tempSize) {
    std::lock_guard guard(memory.lock);
    memory.main.limit = mainSize;
    memory.temp.limit = tempSize;
}

void mem_Shutdown() {
    std::lock_guard guard(memory.lock);
    for (MemHeap* heap : {&memory.main, &memory.temp}) {
        // Reports before freeing, since the tags are stored in the blocks themselves.
        for (MemBlock* block = heap->newest; block; block = block->next)
            err_Log(text_Format("Still in use: %zu bytes \"%s\"", block->size, block->tag));
        FreeAll(heap);
    }
}

void* mem_Alloc(size_t size, int, int, const char* tag) {
    return Allocate(memory.current, size, tag, memory.current->group);
}
void* mem_AllocId(size_t size, int, int, const char* tag, int group) {
    return Allocate(memory.current, size, tag, group);
}
void* mem_AllocUntagged(size_t size, int alignment, int flags) { return mem_Alloc(size, alignment, flags, ""); }

void* mem_Realloc(void* block, size_t size, int alignment) {
    if (!block) return mem_AllocUntagged(size, alignment, 0);
    std::lock_guard guard(memory.lock);
    MemBlock* old = Head(block);
    // Checked against the heap the block came from, not the selected one. A refusal here is not
    // logged.
    if (!Fits(old->heap, size, old->size)) return nullptr;
    // realloc may move the header, which would leave the neighbours pointing at freed memory; the
    // old size also has to leave the count before it is overwritten.
    Unlink(old);
    auto* moved = static_cast<MemBlock*>(std::realloc(old, sizeof(MemBlock) + size));
    if (!moved) {
        // A failed realloc keeps the old block, so it goes back on the list, now as the newest.
        Link(old);
        return nullptr;
    }
    moved->size = size;
    // Heap, group and tag moved along with the header.
    Link(moved);
    return moved + 1;
}

// The null result lets a caller free and clear a pointer in one assignment.
std::nullptr_t mem_Free(void* block) {
    if (!block) return nullptr;
    std::lock_guard guard(memory.lock);
    Unlink(Head(block));
    std::free(Head(block));
    return nullptr;
}

void mem_SetBlockId(void* block, int group) {
    if (block) Head(block)->group = group;
}
void mem_SetTag(void* block, const char* tag) {
    if (block) SetTag(Head(block), tag);
}

void* GetTempMem(size_t size) { return Allocate(&memory.temp, size, "GetTempMem", -1); }
void mem_FreeTemp(void* block) { mem_Free(block); }

// A second call before mem_RestoreHeap would remember the temporary heap itself, and restoring
// would then stay there.
void mem_SelectTempMem() {
    memory.remembered = memory.current;
    memory.current = &memory.temp;
}
void mem_RestoreHeap() { memory.current = memory.remembered; }

MemHeap* mem_InitHeap(int tag, size_t size, const char*) {
    auto* heap = new MemHeap;
    heap->limit = size;
    // A tag of 0 becomes group 1.
    heap->group = tag ? tag : 1;
    return heap;
}

// Frees the blocks still in the heap without reporting them; pointers to them die with it.
void mem_ShutdownHeap(MemHeap* heap) {
    if (!heap) return;
    std::lock_guard guard(memory.lock);
    FreeAll(heap);
    delete heap;
}

void* mem_HeapAlloc(MemHeap* heap, size_t size, int, int, const char* tag) {
    return Allocate(heap, size, tag, heap ? heap->group : 0);
}
// An existing block is resized in its own heap; the heap argument counts just for a null block.
void* mem_HeapRealloc(MemHeap* heap, void* block, size_t size, int alignment) {
    return block ? mem_Realloc(block, size, alignment) : mem_HeapAlloc(heap, size, alignment, 0, "");
}
void mem_HeapFree(MemHeap*, void* block) { mem_Free(block); }

size_t mem_GetUsed() { return memory.main.used; }

static void Report(std::FILE* file, const char* title, const MemHeap& heap) {
    struct Sum {
        size_t blocks, bytes;
    };
    std::map<std::pair<std::string, int>, Sum> tags;
    for (const MemBlock* block = heap.newest; block; block = block->next) {
        // A new entry starts at zero. The map also sorts the report by tag, then group.
        Sum& sum = tags[{block->tag, block->group}];
        ++sum.blocks;
        sum.bytes += block->size;
    }
    std::fprintf(file, "%s\r\n%10zu bytes in use of %zu\r\n", title, heap.used, heap.limit);
    for (auto& [kind, sum] : tags) {
        const auto& [tag, group] = kind;
        std::string suffix = group == -1 ? "" : text_Format(" (group %d)", group);
        std::fprintf(file, "%10zu bytes in %6zu blocks  %s%s\r\n", sum.bytes, sum.blocks, tag.c_str(), suffix.c_str());
    }
    std::fprintf(file, "\r\n");
}

void mem_DumpStatsToFile(const char* path) {
    std::lock_guard guard(memory.lock);
    // Binary mode, so that the \r\n written by Report is not translated again.
    std::FILE* file = disk_Open(path, "wb");
    if (!file) {
        win_ShowMessage("mem_DumpStatsToFile", "Could not open file for writing");
        return;
    }
    Report(file, "[MEMMGR]", memory.main);
    Report(file, "[TEMPMEM]", memory.temp);
    std::fclose(file);
}
