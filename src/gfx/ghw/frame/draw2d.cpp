/*
 * Draws screen-space vertices through the shared vertex and index buffers. The path is the same
 * throughout: lock room, write, unlock, bind the buffer, then draw from the offset that the lock
 * returned. If no room can be locked, the two array functions draw straight from the caller's
 * memory, while lines and quads are left out. Lines also share a pen position in the state record,
 * which lets LineTo continue from the last end point.
 */
#include "gfx/ghw/frame/draw2d.h"
#include "gfx/ghw/device/device.h"
#include "gfx/ghw/material/material.h"
#include "gfx/ghw/resource/buffers.h"
#include <cstring>

namespace {

// Triangles and lines that `count` vertices or indices make; 0 for an unknown type.
int PrimitiveCount(uint32_t type, int count) {
    switch (type) {
    case PT_LINELIST:
        return count / 2;
    case PT_LINESTRIP:
        return count - 1;
    case PT_TRIANGLELIST:
        // A remainder is dropped: 7 vertices make 2 triangles.
        return count / 3;
    case PT_TRIANGLESTRIP:
    case PT_TRIANGLEFAN:
        // Two vertices give 0 and one gives -1, which is why callers test for "at most 0".
        return count - 2;
    }
    return 0;
}

void UseFormat() {
    Ghw::device.device->SetVertexShader(nullptr);
    Ghw::device.device->SetFVF(VERTEX2D_FORMAT);
}

void UseMainVertices() {
    UseFormat();
    Ghw::device.device->SetStreamSource(Ghw::mainVertices.buffer, 0, sizeof(GhwVertex2D));
}

// Null without a device or when the lock fails. After a success the caller must unlock before it
// draws; `first` is where its vertices begin in the buffer.
GhwVertex2D* LockVertices(int count, uint32_t* first) {
    void* data = nullptr;
    if (!Ghw::device.device || Ghw::mainVertices.Lock(static_cast<uint32_t>(count), first, &data) != 0) return nullptr;
    return static_cast<GhwVertex2D*>(data);
}

}   // namespace

int Ghw::MoveTo(int x, int y) {
    state.penX = x;
    state.penY = y;
    return 0;
}
int Ghw::MoveTo(GhwPoint p) { return MoveTo(p.x, p.y); }

int Ghw::DrawLine(GhwPoint a, GhwPoint b) {
    uint32_t first;
    if (GhwVertex2D* v = LockVertices(2, &first)) {
        // The texture coordinate u runs from 0 to 1, so a textured material stretches once along
        // the line.
        auto end = [](GhwPoint p, float u) -> GhwVertex2D {
            return {static_cast<float>(p.x),
                    static_cast<float>(p.y),
                    state.drawDepth,
                    1,
                    state.drawColor,
                    0xff000000,
                    u,
                    0,
                    0,
                    0};
        };
        v[0] = end(a, 0);
        v[1] = end(b, 1);
        mainVertices.Unlock();
        if (state.material)
            SelectMaterial(state.material, 0);
        else
            SelectMaterial(GetDefaultMaterial(MATERIAL_OPAQUE), MODE_OVER_ALL);
        // Comes after the material is selected, so that the vertex setup made here is the one in
        // force for the draw.
        UseMainVertices();
        device.device->DrawPrimitive(PT_LINELIST, static_cast<int>(first), 1);
    }
    // The pen moves even if nothing could be drawn, so a chain of LineTo calls keeps its shape.
    return MoveTo(b);
}
int Ghw::DrawLineXY(int x1, int y1, int x2, int y2) { return DrawLine({x1, y1}, {x2, y2}); }
int Ghw::LineTo(GhwPoint p) { return DrawLine({state.penX, state.penY}, p); }
int Ghw::LineToXY(int x, int y) { return LineTo({x, y}); }

int Ghw::DrawQuad(const GhwRectF& t, const GhwRectF& s) {
    uint32_t first;
    GhwVertex2D* v = LockVertices(4, &first);
    if (!v) return 0;
    for (int i = 0; i < 4; ++i) {
        // Bit 0 of i picks right over left, bit 1 bottom over top. That gives top left, top right,
        // bottom left, bottom right: the order in which a strip of two triangles fills the
        // rectangle.
        float x = i & 1 ? s.right : s.left, y = i & 2 ? s.bottom : s.top;
        float u = i & 1 ? t.right : t.left, w = i & 2 ? t.bottom : t.top;
        v[i] = {x, y, state.drawDepth, 1, state.drawColor, 0xff000000, u, w, u, w};
    }
    mainVertices.Unlock();
    UseMainVertices();
    device.device->DrawPrimitive(PT_TRIANGLESTRIP, static_cast<int>(first), 2);
    return 0;
}

int Ghw::DrawPrimitive(uint32_t type, const GhwVertex2D* vertices, int count) {
    if (!device.device) return GHW_NOT_STARTED;
    int primitives = PrimitiveCount(type, count);
    // Too few vertices or an unknown type is not an error; it returns before anything is locked.
    if (primitives <= 0) return 0;
    uint32_t first;
    if (GhwVertex2D* v = LockVertices(count, &first)) {
        std::memcpy(v, vertices, static_cast<size_t>(count) * sizeof *v);
        mainVertices.Unlock();
        UseMainVertices();
        device.device->DrawPrimitive(type, static_cast<int>(first), primitives);
        return 0;
    }
    UseFormat();   // too many for the buffer, or there is none
    return device.device->DrawPrimitiveUP(type, primitives, vertices, sizeof(GhwVertex2D));
}

int Ghw::DrawIndexedPrimitive(uint32_t type, const GhwVertex2D* vertices, int vertexCount, const uint16_t* indices,
                              int indexCount) {
    if (!device.device) return GHW_NOT_STARTED;
    // Relies on the line types having smaller values than PT_TRIANGLELIST; they count as nothing
    // to draw.
    int primitives = type >= PT_TRIANGLELIST ? PrimitiveCount(type, indexCount) : 0;
    if (primitives <= 0 || vertexCount <= 0) return 0;
    uint32_t firstVertex, firstIndex;
    void* locked = nullptr;
    GhwVertex2D* v = LockVertices(vertexCount, &firstVertex);
    // The index buffer is locked only once the vertices have room, so a failure here leaves at
    // most the vertex lock open.
    if (v && mainIndices.Lock(static_cast<uint32_t>(indexCount), &firstIndex, &locked) == 0) {
        std::memcpy(v, vertices, static_cast<size_t>(vertexCount) * sizeof *v);
        std::memcpy(locked, indices, static_cast<size_t>(indexCount) * sizeof *indices);
        mainVertices.Unlock();
        mainIndices.Unlock();
        UseMainVertices();
        device.device->SetIndices(mainIndices.buffer);
        // The indices are copied unchanged because the base vertex shifts them: with firstVertex
        // 100, index 3 reads vertex 103.
        device.device->DrawIndexedPrimitive(type, static_cast<int>(firstVertex), 0, vertexCount,
                                            static_cast<int>(firstIndex), primitives);
        return 0;
    }
    // Only the index lock failed, so the vertex lock must still be ended, with nothing written,
    // before drawing from the caller's arrays.
    if (v) mainVertices.UnlockUsed(0);
    UseFormat();
    return device.device->DrawIndexedPrimitiveUP(type, 0, vertexCount, primitives, indices, vertices,
                                                 sizeof(GhwVertex2D));
}
