/*
 * Copies a caller's vertices, and indices if any, into one shared pair of dynamic buffers and
 * draws them from there. c4fx_CreateBuffers has to run before the first draw. A draw goes through
 * Put first and reaches Prepare, which counts statistics and binds the vertices, only if that
 * worked.
 */
#include "gfx/system/c4fx.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/resource/buffers.h"
#include "gfx/system/gsys.h"
#include <cstring>

static GDynamicVB vertexBuffer;
static GDynamicIB indexBuffer;

void c4fx_CreateBuffers() {
    c4fx_ReleaseBuffers();
    vertexBuffer.Init(C4FX_FORMAT, sizeof(C4fxVertex), C4FX_VERTICES);
    indexBuffer.Init(C4FX_INDICES);
}
void c4fx_ReleaseBuffers() {
    if (indexBuffer.created) indexBuffer.Release();
    if (vertexBuffer.created) vertexBuffer.Release();
}

// 6 vertices make 3 lines, 5 pieces of a line strip, 2 separate triangles or 4 in a strip or fan.
static int PrimitiveCount(uint32_t type, int n) {
    switch (type) {
    case PT_LINELIST:
        return n / 2;
    case PT_LINESTRIP:
        return n - 1;
    case PT_TRIANGLELIST:
        return n / 3;
    case PT_TRIANGLESTRIP:
    case PT_TRIANGLEFAN:
        return n - 2;
    default:
        return 0;
    }
}

// Copies into a shared buffer; the first element's number there, or -1.
template <class Buffer> static int Put(Buffer& buffer, const void* data, int count) {
    uint32_t first = 0;
    void* out = nullptr;
    // Lock is tried last, so a bad call takes no room in the buffer; any result but 0 is a
    // refusal.
    if (!data || count <= 0 || !Ghw::GetDevice() || buffer.Lock(static_cast<uint32_t>(count), &first, &out) != 0)
        return -1;
    std::memcpy(out, data, static_cast<size_t>(count) * buffer.stride);
    buffer.Unlock();
    return static_cast<int>(first);
}

// Uses the device unchecked, so call it only after Put, which tests for one, has succeeded.
static GpuDevice& Prepare(int vertices, int primitives) {
    DrawStats& stats = gsys_State.stats;
    ++stats.draws;
    stats.vertices += vertices;
    stats.primitives += primitives;
    GpuDevice& gpu = *Ghw::GetDevice();
    gpu.SetVertexShader(nullptr);
    gpu.SetFVF(C4FX_FORMAT);
    gpu.SetStreamSource(vertexBuffer.buffer, 0, sizeof(C4fxVertex));
    return gpu;
}

static int Draw(uint32_t type, const C4fxVertex* vertices, int count) {
    int first = Put(vertexBuffer, vertices, count), primitives = PrimitiveCount(type, count);
    return first < 0 ? -1 : Prepare(count, primitives).DrawPrimitive(type, first, primitives);
}
void c4fx_DrawPrimitive(uint32_t type, const C4fxVertex* vertices, int count) { Draw(type, vertices, count); }
int c4fx_DrawFan(int count, const C4fxVertex* vertices) { return Draw(PT_TRIANGLEFAN, vertices, count); }

void c4fx_DrawIndexed(uint32_t type, const C4fxVertex* vertices, int vertexCount, const uint16_t* indices,
                      int indexCount) {
    int first = Put(vertexBuffer, vertices, vertexCount),
        start = first < 0 ? -1 : Put(indexBuffer, indices, indexCount);
    if (start < 0) return;
    int primitives = PrimitiveCount(type, indexCount);
    GpuDevice& gpu = Prepare(vertexCount, primitives);
    gpu.SetIndices(indexBuffer.buffer);
    // `first` is added to every index, so callers number their vertices from 0: with `first` 500,
    // index 3 reads vertex 503.
    gpu.DrawIndexedPrimitive(type, first, 0, vertexCount, start, primitives);
}
