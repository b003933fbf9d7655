// Decoded tiles on the graphics device. Each level of detail has one vertex and one index buffer, cut into slots of
// one tile each; the least recently used slot gives way. The file's side is data/polydata.h.
#pragma once
#include "gfx/ghw/resource/buffers.h"
#include "world/terrain/data/polydata.h"
#include <span>

// What to draw for a tile; the stride is that of LodVertex.
struct LodDraw {
    GpuBufferRef vertices, indices;
    int baseVertex, vertexCount;
    int startIndex, indexCount;
    bool strip;
};

void lod_SetDetailFactor(float factor);   // 0 to 1.25: how many tiles each level holds; makes the buffers anew
// Gets the tiles ready, loading `limit` at most; the number loaded.
int lod_FillLevel(int level, std::span<const uint32_t> keys, int limit);
// Bands 0 to 15 from near to far pick one of the tile's meshes. False: the tile is not ready.
bool lod_GetTileDraw(int level, uint32_t key, int band, LodDraw* out);
void lod_InvalidateAll();   // after a device reset
void lod_ReleaseAll();      // before one, and at the end
