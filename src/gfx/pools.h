// The geometry of all models lies in a few large device buffers. A model level takes blocks out of them when it is
// first drawn, and may lose them in any frame: blocks that nobody has drawn for a while make space, and blocks move to
// keep the buffers dense. The owner is told, and uploads again when it is next drawn.
//
// The graphics manager calls pool_Configure once, and creates and releases the buffers with the device objects. The
// frame calls pool_Tick once.
#pragma once
#include "gfx/ghw/resource/buffers.h"
#include <string>

enum PoolKind { POOL_SYSTEM_VERTICES = 1, POOL_VERTICES = 2, POOL_INDICES = 3, POOL_SYSTEM_INDICES = 4 };
inline constexpr int POOL_KINDS = 5;   // with an unused 0
inline constexpr int MAX_POOL_BUFFERS = 32, MAX_POOL_BLOCKS = 8192;

struct PoolBlock;
struct PoolBuffer;

// Who holds blocks. Without a handler the reference to a block that is taken away is cleared.
struct PoolOwner {
    void (*released)(PoolOwner* owner, PoolBlock* block) = nullptr;
    PoolBlock* blocks[4] = {};
};

struct PoolList {
    PoolBlock *first = nullptr, *last = nullptr;
    int count = 0;
};
struct PoolBlock {
    int start = 0, end = 0;     // bytes
    int lastUsed = 0;           // the frame in which it was last drawn
    int releaseCountdown = 0;   // above 0: taken away, but the device may still read it
    PoolOwner* owner = nullptr;
    PoolBuffer* buffer = nullptr;   // none while it is free
    PoolBlock *prev = nullptr, *next = nullptr;
};
struct PoolBuffer {
    int kind = 0, size = 0;
    GStaticVB vertices;   // the one that fits the kind is created
    GStaticIB indices;
    PoolList blocks;   // by rising start
    GStaticBuffer& Buffer();
};

struct PoolConfig {
    struct Share {
        int count = 0, size = 0;   // buffers, bytes of each
    } systemVertices, vertices, indices, systemIndices;
};
void pool_Configure(const PoolConfig& config);
void pool_CreateBuffers();
void pool_ReleaseBuffers();

PoolBlock* pool_Alloc(int kind, int size, int alignment, PoolOwner* owner);   // null: no space now
void pool_Touch(PoolBlock* block);                                            // whenever its owner draws with it
void pool_FreeOwner(PoolOwner* owner);                                        // gives everything back
void pool_Tick();
void pool_DropAllBlocks();   // after a device reset
std::string pool_Report(int kind);
