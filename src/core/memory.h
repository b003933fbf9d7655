// Tagged memory: blocks from a main and a temporary heap, each with a tag that memory reports print.
// For data whose size a report should name, and for what a caller frees with mem_Free. Code of our own that
// needs neither uses the standard containers.
// mem_Init is the first thing that start-up calls; a heap refuses what would take it past its size.
// The game itself does not call mem_SelectTempMem, mem_RestoreHeap and what works on a caller's own heap.
#pragma once
#include <cstddef>
#include <cstdint>

inline constexpr size_t MAIN_HEAP_SIZE = 16u << 20;
inline constexpr size_t TEMP_HEAP_SIZE = 2u << 20;

void mem_Init(size_t mainSize = MAIN_HEAP_SIZE, size_t tempSize = TEMP_HEAP_SIZE);   // 0: no limit
void mem_Shutdown();   // reports what is still in use to the error log, then frees it

// The alignment is at least 16 whatever is asked; the flags are not used.
void* mem_Alloc(size_t size, int alignment, int flags, const char* tag);
void* mem_AllocId(size_t size, int alignment, int flags, const char* tag, int group);
void* mem_AllocUntagged(size_t size, int alignment, int flags);
void* mem_Realloc(void* block, size_t size, int alignment);   // null leaves the block as it was
std::nullptr_t mem_Free(void* block);                         // any heap; null is ignored
void mem_SetBlockId(void* block, int group);
void mem_SetTag(void* block, const char* tag);

void* GetTempMem(size_t size);
void mem_FreeTemp(void* block);
void mem_SelectTempMem();   // what follows comes from the temporary heap ...
void mem_RestoreHeap();     // ... until here (one level)

// A heap that a caller owns.
struct MemHeap;
MemHeap* mem_InitHeap(int tag, size_t size, const char* label);
void mem_ShutdownHeap(MemHeap* heap);
void* mem_HeapAlloc(MemHeap* heap, size_t size, int alignment, int flags, const char* tag);
void* mem_HeapRealloc(MemHeap* heap, void* block, size_t size, int alignment);
void mem_HeapFree(MemHeap* heap, void* block);

size_t mem_GetUsed();                         // bytes in use in the main heap
void mem_DumpStatsToFile(const char* path);   // "[MEMMGR]" and "[TEMPMEM]": a line for each tag and group
