// Facts about this machine and program under the library's names.
// The game itself does not call PageAlloc, PageFree and GetMemoryStatus.
#pragma once
#include "platform/system/machine.h"
#include "platform/system/process.h"

struct VexaMemStatus {   // bytes
    uint64_t physical, physicalUsed, physicalFree;
    uint64_t pageFile, pageFileUsed, pageFileFree;
    uint64_t address, addressUsed, addressFree;
    int loadPercent;
};

namespace VexaSys {

inline std::string ProgramFileName() { return process_ProgramName(); }
inline void* PageAlloc(size_t size) { return page_Alloc(size); }
inline void PageFree(void* pages, size_t size) { page_Free(pages, size); }
inline VexaMemStatus GetMemoryStatus() {
    MemoryStatus m = machine_Memory();
    return {m.physical,   m.physical - m.physicalFree, m.physicalFree,
            m.pageFile,   m.pageFile - m.pageFileFree, m.pageFileFree,
            m.address,    m.address - m.addressFree,   m.addressFree,
            m.loadPercent};
}

}   // namespace VexaSys
