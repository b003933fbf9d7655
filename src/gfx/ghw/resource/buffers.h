// Vertex and index buffers. The dynamic ones are filled anew many times a frame: each lock appends, and starts over
// with fresh memory when the buffer is full. The static ones are filled once.
// A device reset empties them all; their owners fill the static ones again.
#pragma once
#include "platform/gpu/gpu.h"

struct GDynamicBuffer {
    GpuBufferRef buffer;     // callers may lock it themselves
    uint32_t capacity = 0;   // vertices or indices
    uint32_t stride = 0;     // bytes of one
    uint32_t position = 0;   // the next free one
    bool locked = false;
    bool discardNext = false;   // the next lock starts over
    uint32_t lockCount = 0;
    bool created = false;

    // All return 0 or -1. `first` is the index to draw from.
    int Lock(uint32_t count, uint32_t* first, void** data);
    int LockRemaining(uint32_t* count, uint32_t* first, void** data);   // at least 16
    int Unlock();
    int UnlockUsed(uint32_t used);   // gives the rest of the lock back

protected:
    int Reserve(uint32_t flags, uint32_t count, uint32_t* first, void** data);
};

struct GDynamicVB : GDynamicBuffer {
    GDynamicVB();
    ~GDynamicVB();
    int Init(uint32_t format, uint32_t vertexBytes, uint32_t count);   // the format is the caller's own affair
    int Release();
    static void PreResetCB();
    static void PostResetCB();
    GDynamicVB* next = nullptr;
};

struct GDynamicIB : GDynamicBuffer {
    GDynamicIB();
    ~GDynamicIB();
    int Init(uint32_t count);
    int Release();
    static void PreResetCB();
    static void PostResetCB();
    GDynamicIB* next = nullptr;
};

struct GStaticBuffer {
    GpuBufferRef buffer;
    uint32_t size = 0;   // bytes
    bool locked = false;
    bool created = false;
    bool systemMemory = false;
    bool dynamic = false;   // asked for; honoured on adapters that need it

    int Lock(uint32_t offset, uint32_t bytes, void** data);
    int Unlock();
    bool IsDynamic() const;
};

struct GStaticVB : GStaticBuffer {
    ~GStaticVB();
    int Init(uint32_t bytes, bool inSystemMemory, bool asDynamic = false);
    int Release();
    static void PreResetCB();
    static void PostResetCB();
    GStaticVB* next = nullptr;
};

struct GStaticIB : GStaticBuffer {
    ~GStaticIB();
    int Init(uint32_t bytes, bool inSystemMemory, bool asDynamic = false);
    int Release();
    static void PreResetCB();
    static void PostResetCB();
    GStaticIB* next = nullptr;
};

namespace Ghw {

// The pair that all 2D drawing shares.
extern GDynamicVB mainVertices;
extern GDynamicIB mainIndices;
int CreateMainBuffers();
void ReleaseMainBuffers();

}   // namespace Ghw
