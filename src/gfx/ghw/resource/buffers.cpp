/*
 * Creates, locks, counts and rebuilds vertex and index buffers. A dynamic buffer is filled as a
 * ring: each lock takes the next free range, and when too little is left it starts again at 0 with
 * fresh memory. A static one is locked by byte range. Around a device reset, PreResetCB drops the
 * device's buffers but keeps sizes and flags, and PostResetCB makes new ones from these. Init may
 * be repeated on one object, since it releases the earlier buffer first.
 */
#include "gfx/ghw/resource/buffers.h"
#include "core/log/assert.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/resource/object.h"
#include <utility>

// Memory statistics (AddStat). Those of system memory are not kept.
enum { STAT_OF_VERTICES = 8, STAT_OF_INDICES = 9, STAT_OF_SYSTEM_VERTICES = 10, STAT_OF_SYSTEM_INDICES = 11 };

static constexpr uint32_t INDEX_BYTES = 2;
static constexpr uint32_t MAIN_VERTICES = 1600, MAIN_INDICES = 8192;

// Dynamic buffers are listed as long as the object lives, static ones from Init to Release.
static GList<GDynamicVB> dynamicVertices;
static GList<GDynamicIB> dynamicIndices;
static GList<GStaticVB> staticVertices;
static GList<GStaticIB> staticIndices;

// Defined after the lists, which their constructors and destructors use: the order here is the
// order of construction, and destruction runs backwards.
GDynamicVB Ghw::mainVertices;
GDynamicIB Ghw::mainIndices;

// ---- Dynamic buffers ----

int GDynamicBuffer::Reserve(uint32_t flags, uint32_t count, uint32_t* first, void** data) {
    lockCount = count;
    if (buffer->Lock(static_cast<int>(position * stride), static_cast<int>(count * stride), flags | LOCK_NOSYSLOCK,
                     data) != GPU_OK ||
        !*data) {
        *data = nullptr;
        return GHW_FAILED;
    }
    locked = true;
    *first = position;
    position += count;
    return 0;
}

int GDynamicBuffer::Lock(uint32_t count, uint32_t* first, void** data) {
    *first = 0;
    *data = nullptr;
    if (count > capacity || locked || !buffer) return GHW_FAILED;
    // With 1600 vertices and position 1500, 100 more just fit; 200 start again at 0. LOCK_DISCARD
    // gives other memory while the device may still read the old; LOCK_NOOVERWRITE promises not to
    // touch ranges handed out before.
    bool restart = discardNext || position + count > capacity;
    if (restart) discardNext = false, position = 0;
    return Reserve(restart ? LOCK_DISCARD : LOCK_NOOVERWRITE, count, first, data);
}

int GDynamicBuffer::LockRemaining(uint32_t* count, uint32_t* first, void** data) {
    *count = *first = 0;
    *data = nullptr;
    if (locked || !buffer) return GHW_FAILED;
    // With fewer than 16 left it starts again: of 8192, position 8176 still gives 16, while 8177
    // gives the whole buffer. End such a lock with UnlockUsed, as plain Unlock uses up all the
    // rest.
    bool restart = discardNext || position + 16 > capacity;
    if (restart) discardNext = false, position = 0;
    uint32_t left = capacity - position;
    int result = Reserve(restart ? LOCK_DISCARD : LOCK_NOOVERWRITE, left, first, data);
    if (result == 0) *count = left;
    return result;
}

int GDynamicBuffer::Unlock() { return UnlockUsed(lockCount); }

int GDynamicBuffer::UnlockUsed(uint32_t used) {
    ASSERT(used <= lockCount);
    if (!locked || !buffer) return GHW_FAILED;
    locked = false;
    // A lock of 1000 at 200 put the position at 1200; with 300 used it goes back to 500, where the
    // next lock begins.
    if (used < lockCount) position -= lockCount - used;
    return buffer->Unlock() == GPU_OK ? 0 : int{GHW_FAILED};
}

namespace {

constexpr uint32_t DYNAMIC = USAGE_DYNAMIC | USAGE_WRITEONLY;

int MakeBuffer(bool indices, uint32_t bytes, uint32_t usage, GpuBufferRef* out) {
    out->reset();
    if (!Ghw::device.device) return GPU_FAILED;
    if (bytes > INT32_MAX) return GPU_BAD_CALL;
    GpuDevice& gpu = *Ghw::device.device;
    return indices ? gpu.CreateIndexBuffer(static_cast<int>(bytes), usage, out)
                   : gpu.CreateVertexBuffer(static_cast<int>(bytes), usage, out);
}

int MakeVertices(GDynamicVB* b, const char* who) {
    int result = MakeBuffer(/*indices=*/false, b->capacity * b->stride, DYNAMIC, &b->buffer);
    if (result == GPU_OK) return 0;
    Ghw::LogF("GDynamicVB::%s() failed!  (%u,%u)  [%08x]\n", who, b->capacity, b->stride,
              static_cast<unsigned>(result));
    return GHW_FAILED;
}

int MakeIndices(GDynamicIB* b, const char* who) {
    int result = MakeBuffer(/*indices=*/true, b->capacity * INDEX_BYTES, DYNAMIC, &b->buffer);
    if (result == GPU_OK) return 0;
    Ghw::LogF("GDynamicIB::%s() failed!  (%u)  [%08x]\n", who, b->capacity, static_cast<unsigned>(result));
    return GHW_FAILED;
}

// Its bytes count from Init to here, also while a reset has taken the device's buffer away.
template <class T> int ReleaseDynamic(T* b, int stat) {
    if (b->created) Ghw::SubStat(stat, int64_t{b->capacity} * b->stride);
    b->created = b->locked = false;
    // The failure only says that there was no buffer, as on a second Release or during a reset;
    // the object is cleared all the same.
    return std::exchange(b->buffer, nullptr) ? 0 : int{GHW_FAILED};
}

template <class T> void StartDynamic(T* b, uint32_t stride, uint32_t count) {
    // Must come before the new size is stored, because Release subtracts the old size from the
    // statistics.
    if (b->created) b->Release();
    b->stride = stride;
    b->capacity = count;
    b->position = 0;
    b->locked = false;
    b->discardNext = true;
}

// `created` and the sizes stay, as PostResetCB rebuilds from them. With `locked` cleared, an
// Unlock that comes after this fails instead of calling a buffer that is gone.
template <class T> void LetGo(T* b) {
    b->buffer = nullptr;
    b->locked = false;
}

}   // namespace

GDynamicVB::GDynamicVB() { dynamicVertices.Add(this); }
GDynamicVB::~GDynamicVB() { dynamicVertices.Remove(this); }
GDynamicIB::GDynamicIB() { dynamicIndices.Add(this); }
GDynamicIB::~GDynamicIB() { dynamicIndices.Remove(this); }

int GDynamicVB::Init(uint32_t, uint32_t vertexBytes, uint32_t count) {
    StartDynamic(this, vertexBytes, count);
    // On failure `created` stays false, so nothing enters the statistics and a reset does not try
    // to make the buffer.
    if (MakeVertices(this, "Init") != 0) return GHW_FAILED;
    Ghw::AddStat(STAT_OF_VERTICES, int64_t{count} * vertexBytes);
    created = true;
    return 0;
}

int GDynamicIB::Init(uint32_t count) {
    StartDynamic(this, INDEX_BYTES, count);
    if (MakeIndices(this, "Init") != 0) return GHW_FAILED;
    Ghw::AddStat(STAT_OF_INDICES, int64_t{count} * INDEX_BYTES);
    created = true;
    return 0;
}

int GDynamicVB::Release() { return ReleaseDynamic(this, STAT_OF_VERTICES); }
int GDynamicIB::Release() { return ReleaseDynamic(this, STAT_OF_INDICES); }

void GDynamicVB::PreResetCB() { dynamicVertices.ForEach(LetGo<GDynamicVB>); }
void GDynamicIB::PreResetCB() { dynamicIndices.ForEach(LetGo<GDynamicIB>); }

void GDynamicVB::PostResetCB() {
    dynamicVertices.ForEach([](GDynamicVB* b) {
        // The list also holds buffers without Init. If this fails, `created` stays set: locks
        // fail, and the next reset tries again.
        if (b->created) MakeVertices(b, "PostResetCB");
    });
}
void GDynamicIB::PostResetCB() {
    dynamicIndices.ForEach([](GDynamicIB* b) {
        if (b->created) MakeIndices(b, "PostResetCB");
    });
}

// ---- Static buffers ----

bool GStaticBuffer::IsDynamic() const { return dynamic && Ghw::device.quirks.noStaticBuffers; }

int GStaticBuffer::Lock(uint32_t offset, uint32_t bytes, void** data) {
    *data = nullptr;
    // Subtracts instead of adding, so a large sum cannot wrap: with size 100 and offset 90, 20
    // bytes are refused. The offset is tested first, or size - offset itself would wrap.
    if (locked || !buffer || offset > size || bytes > size - offset) return GHW_FAILED;
    // LOCK_NOOVERWRITE goes with buffers made as dynamic, so this asks the same question as
    // MakeStatic.
    uint32_t flags = IsDynamic() ? LOCK_NOOVERWRITE : LOCK_PLAIN;
    if (buffer->Lock(static_cast<int>(offset), static_cast<int>(bytes), flags, data) != GPU_OK || !*data) {
        *data = nullptr;
        return GHW_FAILED;
    }
    locked = true;
    return 0;
}

int GStaticBuffer::Unlock() {
    if (!locked || !buffer) return GHW_FAILED;
    locked = false;
    return buffer->Unlock() == GPU_OK ? 0 : int{GHW_FAILED};
}

namespace {

int MakeStatic(GStaticBuffer* b, bool indices, const char* who) {
    uint32_t usage = USAGE_WRITEONLY;
    if (b->systemMemory) usage |= USAGE_SOFTWAREPROCESSING;
    if (b->IsDynamic()) usage |= USAGE_DYNAMIC;
    int result = MakeBuffer(indices, b->size, usage, &b->buffer);
    if (result == GPU_OK) return 0;
    auto text = [](bool v) { return v ? "TRUE" : "FALSE"; };
    Ghw::LogF("%s::%s() failed!  (%u,%s,%s)  [%08x]\n", indices ? "GStaticIB" : "GStaticVB", who, b->size,
              text(b->systemMemory), text(b->dynamic), static_cast<unsigned>(result));
    return GHW_FAILED;
}

struct StaticStats {
    int video, system;
    int Of(const GStaticBuffer& b) const { return b.systemMemory ? system : video; }
};
constexpr StaticStats VERTEX_STATS{STAT_OF_VERTICES, STAT_OF_SYSTEM_VERTICES};
constexpr StaticStats INDEX_STATS{STAT_OF_INDICES, STAT_OF_SYSTEM_INDICES};

template <class T>
int InitStatic(T* b, GList<T>* list, StaticStats stats, bool indices, uint32_t bytes, bool inSystemMemory,
               bool asDynamic) {
    // Takes the old buffer off the list and out of the statistics while its size and memory kind
    // still stand.
    if (b->created) b->Release();
    b->size = bytes;
    b->locked = false;
    b->systemMemory = inSystemMemory;
    b->dynamic = asDynamic;
    if (MakeStatic(b, indices, "Init") != 0) return GHW_FAILED;
    Ghw::AddStat(stats.Of(*b), bytes);
    b->created = true;
    // Listed only on success, so PostResetCB needs no test of `created`.
    list->Add(b);
    return 0;
}

template <class T> int ReleaseStatic(T* b, GList<T>* list, StaticStats stats) {
    if (b->created) {
        list->Remove(b);
        Ghw::SubStat(stats.Of(*b), b->size);
    }
    b->created = b->locked = false;
    return std::exchange(b->buffer, nullptr) ? 0 : int{GHW_FAILED};
}

}   // namespace

// An owner that forgets Release must not leave its address on the list.
GStaticVB::~GStaticVB() { staticVertices.Remove(this); }
GStaticIB::~GStaticIB() { staticIndices.Remove(this); }

int GStaticVB::Init(uint32_t bytes, bool inSystemMemory, bool asDynamic) {
    return InitStatic(this, &staticVertices, VERTEX_STATS, /*indices=*/false, bytes, inSystemMemory, asDynamic);
}
int GStaticIB::Init(uint32_t bytes, bool inSystemMemory, bool asDynamic) {
    return InitStatic(this, &staticIndices, INDEX_STATS, /*indices=*/true, bytes, inSystemMemory, asDynamic);
}
int GStaticVB::Release() { return ReleaseStatic(this, &staticVertices, VERTEX_STATS); }
int GStaticIB::Release() { return ReleaseStatic(this, &staticIndices, INDEX_STATS); }

void GStaticVB::PreResetCB() { staticVertices.ForEach(LetGo<GStaticVB>); }
void GStaticIB::PreResetCB() { staticIndices.ForEach(LetGo<GStaticIB>); }
void GStaticVB::PostResetCB() {
    // The new buffers do not get the old contents back; these have to be written again.
    staticVertices.ForEach([](GStaticVB* b) { MakeStatic(b, /*indices=*/false, "PostResetCB"); });
}
void GStaticIB::PostResetCB() {
    staticIndices.ForEach([](GStaticIB* b) { MakeStatic(b, /*indices=*/true, "PostResetCB"); });
}

// ---- The main pair ----

int Ghw::CreateMainBuffers() {
    // Both are tried even if the first fails. A half success is reported as failure and keeps the
    // buffer that was made, until ReleaseMainBuffers.
    int vertices = mainVertices.Init(VERTEX2D_FORMAT, sizeof(GhwVertex2D), MAIN_VERTICES);
    int indices = mainIndices.Init(MAIN_INDICES);
    return vertices == 0 && indices == 0 ? 0 : int{GHW_FAILED};
}

void Ghw::ReleaseMainBuffers() {
    // Release without a buffer only returns a failure, which does not matter here.
    mainVertices.Release();
    mainIndices.Release();
}
