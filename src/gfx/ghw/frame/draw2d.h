// 2D drawing in pixels: lines, quads, and arrays of ready-made screen vertices.
// Lines choose a material themselves; everything else draws with the material selected last.
// Pixel centres lie on whole numbers: a quad from (10, 10) to (20, 20) fills the pixels 10 to 19.
#pragma once
#include <cstdint>

// Vertex format 0x2C4.
struct GhwVertex2D {
    float x, y;          // pixels
    float z;             // depth, 0 to 1
    float rhw;           // reciprocal w
    uint32_t diffuse;    // ARGB, half range under a texture
    uint32_t specular;   // ARGB
    float u0, v0, u1, v1;
};
static_assert(sizeof(GhwVertex2D) == 40);
inline constexpr uint32_t VERTEX2D_FORMAT = 0x2C4;

struct GhwPoint {
    int32_t x, y;
};
struct GhwRectF {
    float left, top, right, bottom;
};

namespace Ghw {

int MoveTo(int x, int y);
int MoveTo(GhwPoint p);
int DrawLine(GhwPoint a, GhwPoint b);
int DrawLineXY(int x1, int y1, int x2, int y2);
int LineTo(GhwPoint p);   // from where the last line or MoveTo ended
int LineToXY(int x, int y);

int DrawQuad(const GhwRectF& textureRect, const GhwRectF& screenRect);

// Types: GpuPrimitive. Indexed: triangles only.
int DrawPrimitive(uint32_t type, const GhwVertex2D* vertices, int count);
int DrawIndexedPrimitive(uint32_t type, const GhwVertex2D* vertices, int vertexCount, const uint16_t* indices,
                         int indexCount);

}   // namespace Ghw
