/*
 * Hands out byte ranges of a few large device buffers and takes them back when space runs short. A
 * record in use sits in its buffer's list, and the free space is what lies between neighbours.
 * pool_Configure has to run before pool_CreateBuffers, which needs its counts and sizes.
 * pool_Alloc tries gaps first and then blocks not drawn lately, while pool_Tick evicts or moves a
 * little per frame. It also raises the frame counter by which ages are measured, so owners have to
 * call pool_Touch as they draw.
 */
#include "gfx/pools.h"
#include "core/log/assert.h"
#include "core/text/format.h"
#include <algorithm>
#include <array>
#include <utility>

// Age is counted in frames: drawn in frame 10, a block is still fresh at 13 and may be evicted or
// reused from 14 on.
static constexpr int FRESH_FRAMES = 3;   // blocks drawn so lately are left alone
static constexpr int MOVE_SLACK = 128;   // bytes that a moved block may need beyond its own
static constexpr int COUNTDOWN = 4;      // passes until a moved block's old place is free

static struct {
    std::array<PoolBlock, MAX_POOL_BLOCKS> blocks;
    std::array<PoolBuffer, MAX_POOL_BUFFERS> buffers[POOL_KINDS];
    int counts[POOL_KINDS] = {};
    PoolList free;
    int frame = 0;
} pools;

static std::span<PoolBuffer> BuffersOf(int kind) {
    return {pools.buffers[kind].data(), static_cast<size_t>(pools.counts[kind])};
}
static bool HoldsVertices(int kind) { return kind == POOL_SYSTEM_VERTICES || kind == POOL_VERTICES; }
GStaticBuffer& PoolBuffer::Buffer() {
    if (HoldsVertices(kind)) return vertices;
    return indices;
}

// ---- Lists ----

static void Link(PoolList& list, PoolBlock* block, PoolBlock* before) {
    block->next = before;
    block->prev = before ? before->prev : list.last;
    (block->prev ? block->prev->next : list.first) = block;
    (before ? before->prev : list.last) = block;
    ++list.count;
}

static void Unlink(PoolList& list, PoolBlock* block) {
    (block->prev ? block->prev->next : list.first) = block->next;
    (block->next ? block->next->prev : list.last) = block->prev;
    --list.count;
}

static void Free(PoolBlock* block) {
    // Unlinking comes first, since the reset wipes the buffer pointer and the links that it needs.
    Unlink(block->buffer->blocks, block);
    *block = {};
    Link(pools.free, block, /*before=*/nullptr);
}

// Tells the owner, but leaves the block in its buffer's list, so the range stays occupied until
// Free or reuse. The owner is cleared before the handler runs, and a second call for the same
// block does nothing.
static void TakeAway(PoolBlock* block) {
    PoolOwner* owner = std::exchange(block->owner, nullptr);
    if (!owner) return;
    if (owner->released)
        owner->released(owner, block);
    else
        std::replace(std::begin(owner->blocks), std::end(owner->blocks), block, static_cast<PoolBlock*>(nullptr));
}

// ---- Buffers ----

void pool_Configure(const PoolConfig& c) {
    // Runs with the old counts still in place, so that all old buffers are reached and owners hear
    // of their loss before the records are wiped.
    pool_ReleaseBuffers();
    pools.free = {};
    for (PoolBlock& block : pools.blocks) {
        block = {};
        Link(pools.free, &block, /*before=*/nullptr);
    }
    const PoolConfig::Share shares[POOL_KINDS] = {{}, c.systemVertices, c.vertices, c.indices, c.systemIndices};
    for (int kind = 1; kind < POOL_KINDS; ++kind) {
        pools.counts[kind] = std::clamp(shares[kind].count, 0, MAX_POOL_BUFFERS);
        for (PoolBuffer& buffer : BuffersOf(kind)) {
            buffer.kind = kind;
            buffer.size = shares[kind].size;
            buffer.blocks = {};
        }
    }
    pools.frame = 0;
}

void pool_CreateBuffers() {
    for (int kind = 1; kind < POOL_KINDS; ++kind)
        for (PoolBuffer& buffer : BuffersOf(kind)) {
            bool system = kind == POOL_SYSTEM_VERTICES || kind == POOL_SYSTEM_INDICES;
            if (HoldsVertices(kind))
                buffer.vertices.Init(static_cast<uint32_t>(buffer.size), system);
            else
                buffer.indices.Init(static_cast<uint32_t>(buffer.size), system);
        }
}

void pool_ReleaseBuffers() {
    pool_DropAllBlocks();
    for (int kind = 1; kind < POOL_KINDS; ++kind)
        for (PoolBuffer& buffer : BuffersOf(kind)) {
            if (HoldsVertices(kind))
                buffer.vertices.Release();
            else
                buffer.indices.Release();
        }
}

// ---- Finding space ----

namespace {
// Lower codes win when buffers are compared: a gap is better than the free end, and both are
// better than taking a block from its owner.
enum Code { CODE_NONE, CODE_INSERT, CODE_APPEND, CODE_REUSE };
struct Place {
    Code code = CODE_NONE;
    int leftover = 0;
    PoolBlock* block = nullptr;   // the one to insert before, or to reuse
};
}   // namespace

static int Age(const PoolBlock& block) { return pools.frame - block.lastUsed; }

// A gap before the first block is taken at once; among those between neighbours the smallest that
// holds `need` wins.
static Place FindGap(const PoolBuffer& buffer, int size, int need) {
    PoolBlock* first = buffer.blocks.first;
    // An empty buffer places the block at 0, which suits every alignment, so the bare size is
    // enough.
    if (!first) return size <= buffer.size ? Place{CODE_APPEND} : Place{};
    if (first->start >= need) return {CODE_INSERT, first->start - need, first};
    Place best;
    for (PoolBlock* b = first; b->next; b = b->next) {
        int leftover = b->next->start - b->end - need;
        if (leftover >= 0 && (best.code == CODE_NONE || leftover < best.leftover))
            best = {CODE_INSERT, leftover, b->next};
    }
    if (best.code == CODE_NONE && buffer.blocks.last->end + need < buffer.size) best.code = CODE_APPEND;
    return best;
}

static Place FindStale(const PoolBuffer& buffer, int need) {
    Place best;
    for (PoolBlock* b = buffer.blocks.first; b; b = b->next) {
        if (b->releaseCountdown || Age(*b) <= FRESH_FRAMES) continue;
        int end = b->next ? b->next->start : buffer.size;
        // An inner block offers the space from its previous neighbour's end to its next one's
        // start; the first and last count from their own start.
        int leftover = end - (b->prev && b->next ? b->prev->end : b->start) - need;
        if (leftover >= 0) best = {CODE_REUSE, leftover, b};
    }
    return best;
}

static Place FindSpace(const PoolBuffer& buffer, int size, int alignment) {
    // Rounding the start up costs less than one alignment, so this is ample: size 100 at alignment
    // 32 asks for 164 bytes, and after a neighbour ending at 70 the block takes 96 to 196.
    int need = size + 2 * alignment;
    Place place;
    // A gap needs a spare record; with none left, only reuse is possible, as it keeps the old
    // block's record.
    if (pools.free.first) place = FindGap(buffer, size, need);
    return place.code == CODE_NONE ? FindStale(buffer, need) : place;
}

PoolBlock* pool_Alloc(int kind, int size, int alignment, PoolOwner* owner) {
    ASSERT(kind >= 1 && kind < POOL_KINDS && alignment > 0);
    if (kind < 1 || kind >= POOL_KINDS || size <= 0 || alignment <= 0) return nullptr;
    Place best;
    PoolBuffer* in = nullptr;
    for (PoolBuffer& buffer : BuffersOf(kind)) {
        Place place = FindSpace(buffer, size, alignment);
        if (place.code == CODE_NONE) continue;
        bool better = !in || place.code < best.code || (place.code == best.code && place.leftover < best.leftover);
        if (better) best = place, in = &buffer;
        // A gap or free end in the first buffer ends the search, which packs the geometry towards
        // the front.
        if (&buffer == pools.buffers[kind].data() && place.code != CODE_REUSE) break;
        best.leftover *= 2;   // later buffers may leave a little more
    }
    if (!in) return nullptr;

    PoolBlock* block = best.block;
    if (best.code == CODE_REUSE) {
        // The record keeps its place in the list, so the order by start still holds once the new
        // range is set.
        TakeAway(block);
    } else {
        block = pools.free.first;
        Unlink(pools.free, block);
        Link(in->blocks, block, best.block);
    }
    int from = block->prev ? block->prev->end : 0;
    block->start = (from + alignment - 1) / alignment * alignment;
    block->end = block->start + size;
    block->lastUsed = pools.frame;
    block->releaseCountdown = 0;
    block->owner = owner;
    block->buffer = in;
    return block;
}

void pool_Touch(PoolBlock* block) {
    if (block) block->lastUsed = pools.frame;
}

// The next pointer is read before `f` runs, because `f` may free the block and wipe its links.
template <class F> static void ForEachBlock(F&& f) {
    for (int kind = 1; kind < POOL_KINDS; ++kind)
        for (PoolBuffer& buffer : BuffersOf(kind))
            for (PoolBlock* b = buffer.blocks.first; b;) f(std::exchange(b, b->next));
}

void pool_FreeOwner(PoolOwner* owner) {
    ForEachBlock([owner](PoolBlock* b) {
        if (b->owner == owner) Free(b);
    });
    std::fill(std::begin(owner->blocks), std::end(owner->blocks), nullptr);
}

void pool_DropAllBlocks() {
    ForEachBlock([](PoolBlock* b) {
        TakeAway(b);
        Free(b);
    });
}

// ---- Keeping order ----

struct Usage {
    int64_t used = 0, recent = 0, fragments = 0, size = 0;
};
static Usage Measure(int kind) {
    Usage u;
    for (const PoolBuffer& buffer : BuffersOf(kind)) {
        u.size += buffer.size;
        for (const PoolBlock* b = buffer.blocks.first; b; b = b->next) {
            u.used += b->end - b->start;
            if (Age(*b) <= FRESH_FRAMES) u.recent += b->end - b->start;
            // A gap of 200 bytes adds 72; the space before the first block and after the last adds
            // nothing.
            if (b->next) u.fragments += std::max(b->next->start - b->end - MOVE_SLACK, 0);
        }
    }
    return u;
}

static bool EvictOldest(int kind) {
    PoolBlock* oldest = nullptr;
    for (PoolBuffer& buffer : BuffersOf(kind))
        for (PoolBlock* b = buffer.blocks.first; b; b = b->next)
            if (Age(*b) > FRESH_FRAMES && (!oldest || Age(*b) > Age(*oldest))) oldest = b;
    if (!oldest) return false;
    TakeAway(oldest);
    Free(oldest);
    return true;
}

// The block of a later buffer that fills a gap best.
static PoolBlock* FindFiller(int kind, const PoolBuffer* after, int gap) {
    PoolBlock* best = nullptr;
    int bestLeft = 0;
    for (PoolBuffer& buffer : BuffersOf(kind)) {
        if (&buffer <= after) continue;
        for (PoolBlock* b = buffer.blocks.first; b; b = b->next) {
            int left = gap - (b->end - b->start + MOVE_SLACK);
            if (b->releaseCountdown || left < 0 || (best && left >= bestLeft)) continue;
            best = b, bestLeft = left;
        }
    }
    return best;
}

// Copies nothing: the owner loses the block, and its next pool_Alloc can use the gap.
static void MoveOneForward(int kind) {
    for (PoolBuffer& buffer : BuffersOf(kind))
        for (PoolBlock* b = buffer.blocks.first; b; b = b->next)
            if (PoolBlock* filler = FindFiller(kind, &buffer, (b->next ? b->next->start : buffer.size) - b->end)) {
                TakeAway(filler);
                // Maintain counts down in the same pass, so 4 becomes 3 at once and the block is
                // freed three ticks later.
                filler->releaseCountdown = COUNTDOWN;
                return;
            }
}

static void Maintain(int kind) {
    Usage u = Measure(kind);
    int64_t reserve = HoldsVertices(kind) ? 0x100000 : 300 * 1024;
    // With 8 MB of vertices, eviction starts above 4 MB used and moving above 2 MB. In a small
    // pool the reserve decides: 1.5 MB evicts once more than 0.5 MB is used.
    bool evicted = (u.used > u.size / 2 || u.size - u.used < reserve) && EvictOldest(kind);
    if (!evicted && u.used > u.size / 4) MoveOneForward(kind);
    for (PoolBuffer& buffer : BuffersOf(kind))
        for (PoolBlock* b = buffer.blocks.first; b;) {
            PoolBlock* block = std::exchange(b, b->next);
            if (block->releaseCountdown && --block->releaseCountdown == 0) Free(block);
        }
}

void pool_Tick() {
    for (int kind : {POOL_SYSTEM_VERTICES, POOL_SYSTEM_INDICES, POOL_VERTICES, POOL_INDICES}) Maintain(kind);
    ++pools.frame;
}

std::string pool_Report(int kind) {
    Usage u = kind > 0 && kind < POOL_KINDS ? Measure(kind) : Usage{};
    auto k = [](int64_t bytes) { return static_cast<long>(bytes / 1024); };
    return text_Format("Active %ldk  Used %ldk  Fragments %ldk  Alloc %ldk\n", k(u.recent), k(u.used), k(u.fragments),
                       k(u.size));
}
