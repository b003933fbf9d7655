#include "render/models/debugview.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/material/material.h"
#include "render/models/graphics.h"

static constexpr uint32_t FORMAT = FVF_XYZ | FVF_NORMAL | FVF_DIFFUSE | FVF_TEX2;
static constexpr uint32_t CAPACITY = 200;   // vertices and indices

struct DebugVertex {
    Vec3 position, normal;
    uint32_t color;
    float u0, v0, u1, v1;
};
static_assert(sizeof(DebugVertex) == 44);

static GDynamicVB vertices;
static GDynamicIB indices;

void modelgpm_ReleaseDebugBuffers() {
    if (indices.created) indices.Release();
    if (vertices.created) vertices.Release();
}
void modelgpm_CreateDebugBuffers() {
    modelgpm_ReleaseDebugBuffers();
    vertices.Init(FORMAT, sizeof(DebugVertex), CAPACITY);
    indices.Init(CAPACITY);
}

static uint32_t ColorOf(int surface) {
    static constexpr uint32_t COLORS[] = {0x404040, 0x806000, 0x80FF80, 0xFFFFFF, 0xE0E0E8, 0xFF4040, 0x806000,
                                          0x0000FF, 0x00FFFF, 0xC0A020, 0xE0E0FF, 0xFFD8A0, 0xC0C0DC, 0xFFE0C0,
                                          0xD0D8FF, 0xC0C0FF, 0xC0C0C0, 0x80FF80, 0xD0D8FF};
    uint32_t color = surface < static_cast<int>(std::size(COLORS)) ? COLORS[surface] : 0;
    return color | (surface == 15 || surface == 16 ? 0x80000000 : 0xff000000);
}

int modelgpm_DrawCollisionDebug(const GpmModel& model, const Mat4& world) {
    GpuDevice* gpu = Ghw::GetDevice();
    if (!gpu) return GHW_NOT_STARTED;
    gpu->SetVertexShader(nullptr);
    gpu->SetTransform(TS_WORLD, world);
    Ghw::SelectMaterial(Ghw::GetDefaultMaterial(MATERIAL_OPAQUE), MODE_NO_LIGHTING);
    gpu->SetFVF(FORMAT);
    gpu->SetStreamSource(vertices.buffer, 0, sizeof(DebugVertex));

    uint32_t available = 0, first = 0, used = 0;
    DebugVertex* out = nullptr;
    auto lock = [&] {
        used = 0;
        return vertices.LockRemaining(&available, &first, reinterpret_cast<void**>(&out));
    };
    auto draw = [&] {
        vertices.UnlockUsed(used);
        gpu->DrawPrimitive(PT_TRIANGLELIST, static_cast<int>(first), static_cast<int>(used / 3));
    };
    int result = lock();
    if (result != 0) return result;
    const CModel& c = model.collision;
    for (const CObject& o : c.objects)
        for (int f = o.firstFace; f < o.firstFace + o.faceCount; ++f) {
            const CFace& face = c.faces[static_cast<size_t>(f)];
            for (int i = 2; i >= 0; --i) {
                const CVertex& v = c.vertices[static_cast<size_t>(o.firstVertex + face.vertex[i])];
                out[used++] = {Vec3{-static_cast<float>(v.y), static_cast<float>(v.z), static_cast<float>(v.x)} *
                                   (1.0f / 256),
                               {},
                               ColorOf(face.surface)};
            }
            if (available - used >= 6) continue;
            draw();
            if ((result = lock()) != 0) return result;
        }
    draw();
    return 0;
}
