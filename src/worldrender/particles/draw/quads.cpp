#include "worldrender/particles/draw/quads.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/device/log.h"
#include "gfx/ghw/resource/buffers.h"
#include "worldrender/particles/draw/blends.h"
#include <cstring>
#include <utility>

static constexpr uint32_t VERTEX_FORMAT = FVF_XYZ | FVF_DIFFUSE | FVF_SPECULAR | FVF_TEX1;
static constexpr uint16_t QUAD_INDICES[] = {0, 1, 2, 2, 3, 0};

static GDynamicVB vertexBuffer;
static GDynamicIB indexBuffer;

bool ptl_InitQuadBuffers() {
    if (!Ghw::GetDevice()) return false;
    if (vertexBuffer.Init(VERTEX_FORMAT, sizeof(ParticleVertex), 4 * PTL_BATCH_QUADS) != 0)
        Ghw::Log("_ParticleManager::InitGfx()  failed to create vertex buffer\n");
    else if (indexBuffer.Init(6 * PTL_BATCH_QUADS) != 0)
        Ghw::Log("_ParticleManager::InitGfx()  failed to create index buffer\n");
    else
        return true;
    return false;
}

void ptl_ReleaseQuadBuffers() {
    if (indexBuffer.created) indexBuffer.Release();
    if (vertexBuffer.created) vertexBuffer.Release();
}

void QuadPass::Begin(const Mat4& view, float detailScale, bool thermalView) {
    Mat4 place = math_InvertFloatMatrix(view);
    camera = {{place.m[0][0], place.m[0][1], place.m[0][2]}, math_GetMatrixUp(place), math_GetMatrixForward(place)};
    eye = math_GetMatrixPosition(place);
    divisor = static_cast<unsigned>(std::max(ptl_ToInt(1 / detailScale), 1));
    thermal = thermalView;
    page = nullptr;
    quads = draw_calls = quads_drawn = 0;
    if (!vertices) vertices = std::make_unique_for_overwrite<ParticleVertex[]>(4 * PTL_BATCH_QUADS);
}

static void DrawQuads(GpuDevice& gpu, const ParticleVertex* vertices, int count) {
    auto quads = static_cast<uint32_t>(count);
    uint32_t firstVertex, firstIndex;
    void* memory;
    if (vertexBuffer.Lock(4 * quads, &firstVertex, &memory) != 0) return;
    std::memcpy(memory, vertices, 4 * quads * sizeof(ParticleVertex));
    vertexBuffer.Unlock();

    if (indexBuffer.Lock(6 * quads, &firstIndex, &memory) != 0) return;
    auto* index = static_cast<uint16_t*>(memory);
    for (uint32_t quad = 0; quad < quads; ++quad)
        for (uint16_t corner : QUAD_INDICES) *index++ = static_cast<uint16_t>(4 * quad + corner);
    indexBuffer.Unlock();

    gpu.SetFVF(VERTEX_FORMAT);
    gpu.SetStreamSource(vertexBuffer.buffer, 0, sizeof(ParticleVertex));
    gpu.SetIndices(indexBuffer.buffer);
    gpu.DrawIndexedPrimitive(PT_TRIANGLELIST, static_cast<int>(firstVertex), 0, 4 * count, static_cast<int>(firstIndex),
                             2 * count);
}

void QuadPass::Flush() {
    int count = std::exchange(quads, 0);
    if (count == 0) return;
    ++draw_calls;
    quads_drawn += count;
    if (GpuDevice* gpu = Ghw::GetDevice()) {
        ptl_SelectPage(page, thermal);
        DrawQuads(*gpu, vertices.get(), count);
    }
}
